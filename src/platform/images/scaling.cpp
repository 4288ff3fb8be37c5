// Copies between images, also of other formats and sizes, as the smaller copies of a texture are made.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/images/pixelformats.h"

namespace platform {

namespace {

// The pixels that one target pixel is made of, along one axis: a tent around its place.
struct Taps {
    // The source pixel that `weights[0]` belongs to. `weights[k]` belongs to pixel `first + k`,
    // and all of these lie inside the source.
    int first = 0;
    std::vector<float> weights;
};
// Needs `from` and `to` above zero. Halving 4 pixels with the triangle filter gives scale 2 and
// radius 2. Target pixel 0 has its centre at 1, so the pixels at -1, 0, 1 and 2 weigh 0.25, 0.75,
// 0.75 and 0.25. After folding at the edge and dividing by the sum of 2, pixels 0 to 2 get 0.5,
// 0.375 and 0.125.
std::vector<Taps> MakeTaps(int from, int to, Filter filter) {
    std::vector<Taps> taps(static_cast<size_t>(to));
    const float scale = float(from) / float(to);
    // When the triangle filter shrinks, the tent grows with the scale so that no source pixel is
    // skipped. Otherwise it reaches one pixel to each side, which mixes the two nearest.
    const float radius = filter == Filter::triangle ? std::max(scale, 1.0f) : 1.0f;
    for (int i = 0; i < to; ++i) {
        Taps& tap = taps[size_t(i)];
        const float centre = (float(i) + 0.5f) * scale;
        // Takes the one pixel under the centre: from 5 to 2 the centres 1.25 and 3.75 give pixels
        // 1 and 3. At equal sizes each pixel gives itself, whatever the filter.
        if (filter == Filter::none || from == to) {
            tap.first = std::min(int(centre), from - 1);
            tap.weights = {1};
            continue;
        }
        // The range may reach a pixel beyond the tent. Such pixels get weight 0 below.
        const int low = int(std::floor(centre - radius)), high = int(std::ceil(centre + radius));
        tap.first = std::max(low, 0);
        const int last = std::min(high, from - 1);
        tap.weights.assign(size_t(last - tap.first + 1), 0.0f);
        float sum = 0;
        for (int k = low; k <= high; ++k) {
            const float weight = std::max(0.0f, 1 - std::fabs(float(k) + 0.5f - centre) / radius);
            // Places outside the source count for its edge pixel, as if that were repeated.
            // Without this the border would take in less colour or read out of range.
            tap.weights[size_t(std::clamp(k, tap.first, last) - tap.first)] += weight;
            sum += weight;
        }
        // The weights now add up to 1, so an even area keeps its colour.
        for (float& weight : tap.weights) weight /= sum;
    }
    return taps;
}

// Works along one axis at a time, first across and then down. A target pixel thus costs the sum of
// the two tap counts instead of their product.
Picture Scale(Picture& source, int width, int height, Filter filter) {
    const auto add = [](Color& sum, const Color& c, float weight) {
        sum.r += c.r * weight, sum.g += c.g * weight, sum.b += c.b * weight, sum.a += c.a * weight;
    };
    const std::vector<Taps> columns = MakeTaps(source.width, width, filter);
    Picture narrow{width, source.height, std::vector<Color>(size_t(width) * size_t(source.height))};
    for (int y = 0; y < source.height; ++y)
        for (int x = 0; x < width; ++x) {
            const Taps& taps = columns[size_t(x)];
            for (size_t k = 0; k < taps.weights.size(); ++k)
                add(narrow.At(x, y), source.At(taps.first + int(k), y), taps.weights[k]);
        }
    const std::vector<Taps> rows = MakeTaps(source.height, height, filter);
    Picture result{width, height, std::vector<Color>(size_t(width) * size_t(height))};
    // The innermost loop runs along x, so memory is walked row by row although the mixing goes
    // down the columns.
    for (int y = 0; y < height; ++y)
        for (size_t k = 0; k < rows[size_t(y)].weights.size(); ++k)
            for (int x = 0; x < width; ++x)
                add(result.At(x, y), narrow.At(x, rows[size_t(y)].first + int(k)),
                    rows[size_t(y)].weights[k]);
    return result;
}

// The usual formats of pictures: a byte each of blue, green and red, and perhaps alpha behind them.
bool IsPlain(SurfaceFormat format) {
    return format == SurfaceFormat::r8g8b8 || format == SurfaceFormat::x8r8g8b8 ||
           format == SurfaceFormat::a8r8g8b8;
}
// Handles a pixel as one number, 0xAARRGGBB, whose lowest byte is blue and comes first in memory.
template <int inBytes, int outBytes>
void CopyPlainPixels(bool writesAlpha, uint8_t* out, bool readsAlpha, const uint8_t* in, int count,
                     uint32_t colorKey) {
    constexpr uint32_t opaque = 0xFF000000;
    // A source without alpha reads as opaque whatever its fourth byte holds: 0x00123456 in
    // x8r8g8b8 becomes 0xFF123456. A colour key for such a source must therefore have 0xFF on top
    // to match.
    const uint32_t readAlpha = readsAlpha ? 0 : opaque, writtenAlpha = writesAlpha ? 0 : opaque;
    for (; count > 0; --count, in += inBytes, out += outBytes) {
        uint32_t color = readAlpha;
        color |= inBytes == 4 ? Load<uint32_t>(in) : uint32_t(in[0] | in[1] << 8 | in[2] << 16);
        // Key 0 means that there is none. A match becomes transparent black, which the next step
        // turns into opaque black if the target has no alpha.
        if (colorKey && color == colorKey) color = 0;
        color |= writtenAlpha;
        std::memcpy(out, &color, outBytes);
    }
}
// Both formats must pass `IsPlain`: any other would be taken for one of four bytes a pixel. The
// sizes are chosen once for the row, so the loop over its pixels need not ask for them.
void CopyPlainRow(SurfaceFormat toFormat, uint8_t* out, SurfaceFormat fromFormat, const uint8_t* in,
                  int count, uint32_t colorKey) {
    const bool to3 = toFormat == SurfaceFormat::r8g8b8, from3 = fromFormat == SurfaceFormat::r8g8b8;
    const auto copy = from3 ? (to3 ? CopyPlainPixels<3, 3> : CopyPlainPixels<3, 4>)
                            : (to3 ? CopyPlainPixels<4, 3> : CopyPlainPixels<4, 4>);
    copy(toFormat == SurfaceFormat::a8r8g8b8, out, fromFormat == SurfaceFormat::a8r8g8b8, in, count,
         colorKey);
}

// A picture of half the size, as MIP levels need it. Each pixel takes 1, 3, 3 and 1 parts of four pixels in a
// row, and so of four rows: the weights of the triangle filter, in whole numbers.
void HalvePlainRows(SurfaceFormat toFormat, uint8_t* out, int outPitch, SurfaceFormat fromFormat,
                    const uint8_t* in, int inPitch, int width, int height, uint32_t colorKey) {
    // The source part must be exactly twice as wide and as high as the target, since the rows and
    // pixels read follow from the target size alone.
    const int sourceWidth = 2 * width, sourceHeight = 2 * height;
    const size_t channels = size_t(width) * 4;
    std::vector<uint8_t> row(size_t(sourceWidth + 2) * 4), made(channels);
    std::vector<uint16_t> narrow[4];  // the four rows added most recently, half as wide
    for (auto& one : narrow) one.resize(channels);
    // Brings one source row into a8r8g8b8 and adds it up across. The colour key is applied here,
    // before pixels are mixed, as a mixed colour would no longer match it.
    const auto addRow = [&](int y) {
        uint8_t* const pixels = row.data() + 4;  // room for a copy of the first pixel before it
        CopyPlainRow(SurfaceFormat::a8r8g8b8, pixels, fromFormat, in + ptrdiff_t(y) * inPitch, sourceWidth,
                     colorKey);
        // The first and last pixels are repeated outside the row, so the sums at both ends need no
        // special case.
        std::memcpy(row.data(), pixels, 4);
        std::memcpy(pixels + sourceWidth * 4, pixels + (sourceWidth - 1) * 4, 4);
        // Row `y` goes into slot `y & 3`. Any four rows in succession have different slots, and a
        // new row replaces the one four before it.
        uint16_t* const sums = narrow[y & 3].data();
        for (int x = 0; x < width; ++x)
            for (int i = 0; i < 4; ++i) {
                // Because of the pixel put in front, this is source pixel 2x - 1, and the other
                // three follow it. A sum is at most 8 * 255 = 2040.
                const uint8_t* const first = &row[size_t(x * 8 + i)];
                sums[x * 4 + i] = uint16_t(first[0] + 3 * (first[4] + first[8]) + first[12]);
            }
    };
    int next = 0;
    for (int y = 0; y < height; ++y, out += outPitch) {
        // Target row y needs the source rows 2y - 1 to 2y + 2, held within the source. With 4
        // source rows, y = 0 uses 0, 0, 1, 2 and y = 1 uses 1, 2, 3, 3. `next` goes on from row to
        // row, so each source row is added just once.
        const int last = std::min(2 * y + 2, sourceHeight - 1);
        while (next <= last) addRow(next++);
        const uint16_t *const a = narrow[std::max(2 * y - 1, 0) & 3].data(),
                              *const b = narrow[2 * y & 3].data(), *const c = narrow[(2 * y + 1) & 3].data(),
                              *const d = narrow[last & 3].data();
        // The weights of both directions add up to 8 * 8 = 64, hence the shift by 6. Adding 32
        // rounds to the nearest, and 255 everywhere stays 255.
        for (size_t i = 0; i < channels; ++i) made[i] = uint8_t((a[i] + 3 * (b[i] + c[i]) + d[i] + 32) >> 6);
        // No key here: it was applied when the source rows were read.
        CopyPlainRow(toFormat, out, SurfaceFormat::a8r8g8b8, made.data(), width, 0);
    }
}

// The right and bottom edges are exclusive, so a part may end exactly at the size of the level.
// Empty and reversed parts are refused.
bool FitsLevel(const DeviceImage& image, int level, const Rect& part) {
    return part.left >= 0 && part.top >= 0 && part.right > part.left && part.bottom > part.top &&
           part.right <= image.GetWidth(level) && part.bottom <= image.GetHeight(level);
}

}  // namespace

// Tries the cheapest way first: moving bytes, then the loops for plain formats, then decoding to
// colours. A null part stands for the whole level.
bool CopyPixels(const Surface& target, const Rect* targetPart, const Surface& source, const Rect* sourcePart,
                Filter filter, uint32_t colorKey) {
    if (!target || !source) return false;
    DeviceImage &to = Get(target.image), &from = Get(source.image);
    if (!to.Contains(target) || !from.Contains(source) || to.pixels.empty() || from.pixels.empty())
        return false;
    const Rect whole{0, 0, to.GetWidth(target.level), to.GetHeight(target.level)};
    const Rect sourceWhole{0, 0, from.GetWidth(source.level), from.GetHeight(source.level)};
    const Rect into = targetPart ? *targetPart : whole, outOf = sourcePart ? *sourcePart : sourceWhole;
    if (!FitsLevel(to, target.level, into) || !FitsLevel(from, source.level, outOf)) return false;
    to.changed = true;

    const SurfaceFormat toFormat = to.GetDescription().format, fromFormat = from.GetDescription().format;
    uint8_t* out = to.Pixels(target.level, target.face);
    const uint8_t* in = from.Pixels(source.level, source.face);
    const int depth = to.GetDepth(target.level), sourceDepth = from.GetDepth(source.level);
    const bool sameSize = into.Width() == outOf.Width() && into.Height() == outOf.Height();
    // Only then are the stored bytes already the result. A colour key rules this out, as each
    // pixel must be looked at.
    if (toFormat == fromFormat && sameSize && depth == sourceDepth && !colorKey) {
        const FormatInfo& info = GetFormatInfo(toFormat);
        if (into == whole && outOf == sourceWhole) {
            // Source and target may be the same memory, which `memcpy` would not allow. Whole
            // levels can be moved like this in block formats and with several slices too.
            std::memmove(out, in, to.LevelBytes(target.level));
            return true;
        }
        // In a block format a pixel has no address of its own, so parts of such images go on to
        // the conversion below.
        if (!info.block && depth == 1) {
            for (int y = 0; y < into.Height(); ++y)
                std::memmove(out + size_t(into.top + y) * size_t(to.Pitch(target.level)) +
                                 size_t(into.left * info.bytes),
                             in + size_t(outOf.top + y) * size_t(from.Pitch(source.level)) +
                                 size_t(outOf.left * info.bytes),
                             size_t(into.Width() * info.bytes));
            return true;
        }
    }
    if (!CanConvert(toFormat) || !CanConvert(fromFormat)) return false;
    // Only an exact halving in both directions has the fixed weights of `HalvePlainRows`. A width
    // of 5 made into 2 goes through `Scale`.
    const bool half = filter == Filter::triangle && outOf.Width() == 2 * into.Width() &&
                      outOf.Height() == 2 * into.Height();
    if (IsPlain(toFormat) && IsPlain(fromFormat) && (sameSize || half) && depth == 1) {
        const int outPitch = to.Pitch(target.level), inPitch = from.Pitch(source.level);
        uint8_t* outRow =
            out + size_t(into.top) * size_t(outPitch) + size_t(into.left * GetFormatInfo(toFormat).bytes);
        const uint8_t* inRow =
            in + size_t(outOf.top) * size_t(inPitch) + size_t(outOf.left * GetFormatInfo(fromFormat).bytes);
        if (half)
            HalvePlainRows(toFormat, outRow, outPitch, fromFormat, inRow, inPitch, into.Width(),
                           into.Height(), colorKey);
        else
            for (int y = 0; y < into.Height(); ++y, outRow += outPitch, inRow += inPitch)
                CopyPlainRow(toFormat, outRow, fromFormat, inRow, into.Width(), colorKey);
        return true;
    }
    for (int slice = 0; slice < depth; ++slice) {
        // Slices are picked, not mixed: from 4 to 2 slices, 0 and 2 are taken.
        const int sourceSlice = slice * sourceDepth / depth;
        Picture picture = ReadPicture(
            from, source.level, in + size_t(sourceSlice) * size_t(from.SlicePitch(source.level)), outOf);
        // The key is compared in a8r8g8b8 whatever the source format, and before scaling, so that
        // the key colour does not bleed into its neighbours.
        if (colorKey)
            for (Color& c : picture.colors) {
                uint32_t packed;
                Encode(SurfaceFormat::a8r8g8b8, c, reinterpret_cast<uint8_t*>(&packed));
                if (packed == colorKey) c = {};
            }
        if (!sameSize) picture = Scale(picture, into.Width(), into.Height(), filter);
        WritePicture(to, target.level, out + size_t(slice) * size_t(to.SlicePitch(target.level)), into,
                     picture);
    }
    return true;
}

}  // namespace platform
