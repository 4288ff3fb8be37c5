// Images in the processor's memory: pixel formats, conversion, scaling and filling.
#include <cmath>

#include "platform/graphics/private.h"

#define STB_DXT_IMPLEMENTATION
#define STB_DXT_STATIC
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb/stb_dxt.h>
#pragma GCC diagnostic pop

namespace platform {

// The table is built on the first call and shared afterwards. A format that is not set below keeps
// zero bytes, which CreateSystemImage and CanConvert take as a format they can't handle.
const FormatInfo& GetFormatInfo(SurfaceFormat format) {
    static const auto table = [] {
        std::array<FormatInfo, size_t(SurfaceFormat::count)> t{};
        // Each letter in traits switches on one flag: b for block-compressed, d for depth, f for
        // floating point, a for alpha. For the block formats, bytes is the size of a block of 4 x
        // 4 pixels, not of one pixel.
        const auto set = [&](SurfaceFormat f, int bytes, const char* traits = "") {
            const std::string_view has = traits;
            // The order here must match the order of the fields in FormatInfo, since the values
            // are assigned by position.
            t[size_t(f)] = {bytes, has.find('b') != has.npos, has.find('d') != has.npos,
                            has.find('f') != has.npos, has.find('a') != has.npos};
        };
        using enum SurfaceFormat;
        set(r8g8b8, 3), set(a8r8g8b8, 4, "a"), set(x8r8g8b8, 4), set(r5g6b5, 2), set(x1r5g5b5, 2);
        set(a1r5g5b5, 2, "a"), set(a4r4g4b4, 2, "a"), set(a2r10g10b10, 4, "a"), set(a16b16g16r16, 8, "a");
        set(a8, 1, "a"), set(p8, 1), set(a8p8, 2, "a"), set(l8, 1), set(l16, 2), set(a4l4, 1, "a");
        set(a8l8, 2, "a"), set(v8u8, 2), set(v16u16, 4);
        set(dxt1, 8, "ba"), set(dxt2, 16, "ba"), set(dxt3, 16, "ba"), set(dxt4, 16, "ba"),
            set(dxt5, 16, "ba");
        set(r16f, 2, "f"), set(g16r16f, 4, "f"), set(a16b16g16r16f, 8, "fa");
        set(r32f, 4, "f"), set(g32r32f, 8, "f"), set(a32b32g32r32f, 16, "fa");
        set(d16, 2, "d"), set(d24x8, 4, "d"), set(d24s8, 4, "d"), set(d32, 4, "d"), set(d32f, 4, "d");
        set(df16, 2, "d"), set(df24, 4, "d");
        return t;
    }();
    // A value at or past count would index beyond the table, so it falls back on entry 0.
    return table[format < SurfaceFormat::count ? size_t(format) : 0];
}

// Sizes of block formats are rounded up to whole blocks: a dxt1 level of 5 x 5 pixels is 2 x 2
// blocks of 8 bytes, 32 in all. Pitch, SlicePitch and LevelBytes derive from this, so the rounding
// rule lives in one place.
int64_t GetLevelBytes(SurfaceFormat format, int width, int height) {
    const FormatInfo& info = GetFormatInfo(format);
    if (info.block) width = (width + 3) / 4, height = (height + 3) / 4;
    // Widening the first factor makes the whole product 64 bits wide, so large images don't
    // overflow an int.
    return int64_t(width) * height * info.bytes;
}

// --- layout in memory -----------------------------------------------------------------------------

DeviceImage::DeviceImage(const ImageDescription& wanted) {
    // Works out the number of levels and where each one starts, then reserves memory for them in
    // one piece.
    description = wanted;
    const int largest = std::max({wanted.width, wanted.height, wanted.depth});
    // The full chain runs down to one pixel along the largest side. For 256 the shifts reach zero
    // at nine, which gives the nine levels 256, 128 and so on to 1.
    int full = 1;
    while (largest >> full) ++full;
    // A count of zero or less asks for the full chain, and a larger count than the chain has is
    // cut to it.
    levels = wanted.levels > 0 ? std::min(wanted.levels, full) : full;
    faces = wanted.shape == ImageShape::cube ? 6 : 1;
    // The description keeps the real count, so later readers don't see the zero that may have been
    // asked for.
    description.levels = levels;
    size_t offset = 0;
    // Faces are the outer loop, so the levels of one face lie together and the offset of a level
    // sits at index face * levels + level.
    for (int face = 0; face < faces; ++face)
        for (int level = 0; level < levels; ++level) {
            offsets.push_back(offset);
            offset += LevelBytes(level);
        }
    // Images in video memory get their offsets but no bytes here. CopyPixels and FillPixels
    // recognise them by the empty pixels and refuse them.
    if (!InVideo()) pixels.resize(offset);
}

// The bytes from one row to the next, found as the size of a level one pixel high. For block
// formats this is a row of blocks and so covers four rows of pixels: ten pixels of dxt1 make 3
// blocks, 24 bytes.
int DeviceImage::Pitch(int level) const { return int(GetLevelBytes(description.format, GetWidth(level), 1)); }
int DeviceImage::SlicePitch(int level) const {
    return int(GetLevelBytes(description.format, GetWidth(level), GetHeight(level)));
}
// Covers every depth slice of the level, whereas SlicePitch is the size of a single slice.
size_t DeviceImage::LevelBytes(int level) const {
    return size_t(GetLevelBytes(description.format, GetWidth(level), GetHeight(level))) *
           size_t(GetDepth(level));
}
bool DeviceImage::Contains(const Surface& surface) const {
    return surface.level >= 0 && surface.level < levels && surface.face >= 0 && surface.face < faces;
}

// Returns null for a side below one or a format without a size. The memory kind in the description
// is overridden, so the caller's choice has no effect here.
ImageRef CreateSystemImage(const ImageDescription& description) {
    if (description.width < 1 || description.height < 1 || description.depth < 1 ||
        GetFormatInfo(description.format).bytes == 0)
        return nullptr;
    ImageDescription system = description;
    system.memory = ImageMemory::system;
    return std::make_shared<DeviceImage>(system);
}

// --- pixels to colours and back -------------------------------------------------------------------
namespace {

float HalfToFloat(uint16_t half) {
    // A half has one sign bit, five bits of exponent and ten of mantissa. Exponent 0 means no
    // hidden leading one, and 31 stands for infinity or, with a mantissa, for no number.
    const int exponent = half >> 10 & 31, mantissa = half & 1023;
    // The hidden one is added as 1024, so the exponent is lowered by 25: the bias of 15 plus the
    // ten mantissa bits. 0x3C00 has exponent 15 and mantissa 0, and so gives 1024 * 2^-10 = 1.
    const float magnitude = exponent == 0    ? std::ldexp(float(mantissa), -24)
                            : exponent == 31 ? (mantissa ? NAN : INFINITY)
                                             : std::ldexp(float(mantissa + 1024), exponent - 25);
    return half & 0x8000 ? -magnitude : magnitude;
}
uint16_t FloatToHalf(float value) {
    const uint16_t sign = std::signbit(value) ? 0x8000 : 0;
    const float magnitude = std::fabs(value);
    if (std::isnan(value)) return sign | 0x7E00;
    // The largest finite half is 65504 and the next step would be 65536. From their midpoint 65520
    // on, values round to infinity.
    if (magnitude >= 65520) return sign | 0x7C00;
    // Below 2^-14 a half counts in steps of 2^-24. Rounding up to 1024 is harmless, because 0x0400
    // is just the smallest normal half.
    if (magnitude < 6.1035156e-5f) return sign | uint16_t(std::lrint(std::ldexp(magnitude, 24)));
    int exponent;
    const float fraction = std::frexp(magnitude, &exponent);  // 0.5 to 1
    // The scaled fraction lies between 1024 and 2048 and still contains the hidden one, which adds
    // one to the exponent field; hence 13 and not 14. For 1.0, frexp gives 0.5 and exponent 1, so
    // 14 << 10 plus 1024 is 0x3C00. The sum, unlike an or, also lets a fraction rounded up to 2048
    // carry into the next exponent.
    return uint16_t(sign + ((exponent + 13) << 10) + std::lrint(std::ldexp(fraction, 11)));
}

// Takes a field out of a packed pixel and maps it to 0 to 1, with the largest field value becoming
// exactly 1. Pack is the reverse.
float Part(uint32_t value, int shift, int bits) {
    const uint32_t mask = (1u << bits) - 1;
    return float(value >> shift & mask) / float(mask);
}
uint32_t Pack(float value, int shift, int bits) {
    const float top = float((1u << bits) - 1);
    // The order of the arguments to max matters: a comparison with NaN is false, so the first
    // argument, 0, is returned. Adding a half rounds to the nearest step: 0.5 in 8 bits is 127.5 +
    // 0.5, stored as 128.
    return uint32_t(std::min(std::max(0.0f, value), 1.0f) * top + 0.5f) << shift;  // 0 for what is no number
}
template <class T>
T Load(const uint8_t* from, int index = 0) {
    T value;
    // Copying bytes avoids reading through a cast pointer, as pixel data need not be aligned for
    // T. The index counts in elements of T, not in bytes.
    std::memcpy(&value, from + size_t(index) * sizeof(T), sizeof(T));
    return value;
}
template <class T>
void Store(uint8_t* to, T value, int index = 0) {
    std::memcpy(to + size_t(index) * sizeof(T), &value, sizeof(T));
}

// Reads one pixel at p. Colour channels that a format lacks come out as 1 in the float and signed
// formats and as 0 in a8, and a missing alpha is 1. Block formats don't belong here: they pass
// through DecodeBlock first.
Color Decode(SurfaceFormat format, const uint8_t* p) {
    switch (format) {
        using enum SurfaceFormat;
        case r8g8b8:
            // The bytes lie in memory as blue, green, red, since the format's name lists them from
            // the highest byte down and the lowest is stored first.
            return {float(p[2]) / 255, float(p[1]) / 255, float(p[0]) / 255, 1};
        case a8r8g8b8:
            return {float(p[2]) / 255, float(p[1]) / 255, float(p[0]) / 255, float(p[3]) / 255};
        case x8r8g8b8:
            return {float(p[2]) / 255, float(p[1]) / 255, float(p[0]) / 255, 1};
        case r5g6b5: {
            const uint32_t v = Load<uint16_t>(p);
            return {Part(v, 11, 5), Part(v, 5, 6), Part(v, 0, 5), 1};
        }
        case x1r5g5b5:
        case a1r5g5b5: {
            const uint32_t v = Load<uint16_t>(p);
            // The top bit of x1r5g5b5 is padding, so it is ignored and the pixel counts as opaque.
            return {Part(v, 10, 5), Part(v, 5, 5), Part(v, 0, 5), format == a1r5g5b5 ? Part(v, 15, 1) : 1};
        }
        case a4r4g4b4: {
            const uint32_t v = Load<uint16_t>(p);
            return {Part(v, 8, 4), Part(v, 4, 4), Part(v, 0, 4), Part(v, 12, 4)};
        }
        case a2r10g10b10: {
            const uint32_t v = Load<uint32_t>(p);
            return {Part(v, 20, 10), Part(v, 10, 10), Part(v, 0, 10), Part(v, 30, 2)};
        }
        case a16b16g16r16: {
            // Red is the lowest of the four 16-bit values here, so the channels are read in order
            // and not swapped as in the 8-bit formats.
            const auto channel = [&](int i) { return float(Load<uint16_t>(p, i)) / 65535; };
            return {channel(0), channel(1), channel(2), channel(3)};
        }
        case a8:
            return {0, 0, 0, float(p[0]) / 255};
        case l8:
            return {float(p[0]) / 255, float(p[0]) / 255, float(p[0]) / 255, 1};
        case l16: {
            const float v = float(Load<uint16_t>(p)) / 65535;
            return {v, v, v, 1};
        }
        case a4l4: {
            const float v = Part(p[0], 0, 4);
            return {v, v, v, Part(p[0], 4, 4)};
        }
        case a8l8:
            return {float(p[0]) / 255, float(p[0]) / 255, float(p[0]) / 255, float(p[1]) / 255};
        case v8u8:
            // Signed channels run from -1 to 1. Dividing by 127 makes 127 exactly 1, while -128
            // comes out slightly below -1; Encode clamps that back to -127.
            return {float(Load<int8_t>(p, 0)) / 127, float(Load<int8_t>(p, 1)) / 127, 1, 1};
        case v16u16:
            return {float(Load<int16_t>(p, 0)) / 32767, float(Load<int16_t>(p, 1)) / 32767, 1, 1};
        case r16f:
            return {HalfToFloat(Load<uint16_t>(p)), 1, 1, 1};
        case g16r16f:
            return {HalfToFloat(Load<uint16_t>(p)), HalfToFloat(Load<uint16_t>(p, 1)), 1, 1};
        case a16b16g16r16f:
            return {HalfToFloat(Load<uint16_t>(p)), HalfToFloat(Load<uint16_t>(p, 1)),
                    HalfToFloat(Load<uint16_t>(p, 2)), HalfToFloat(Load<uint16_t>(p, 3))};
        case r32f:
            return {Load<float>(p), 1, 1, 1};
        case g32r32f:
            return {Load<float>(p), Load<float>(p, 1), 1, 1};
        case a32b32g32r32f:
            return {Load<float>(p), Load<float>(p, 1), Load<float>(p, 2), Load<float>(p, 3)};
        default:
            return {};
    }
}

// The counterpart of Decode for one pixel. Integer formats clamp to their range, while the float
// formats take values outside 0 to 1 as well. Formats without a case leave the bytes at p
// untouched.
void Encode(SurfaceFormat format, const Color& c, uint8_t* p) {
    switch (format) {
        using enum SurfaceFormat;
        case r8g8b8:
            p[0] = uint8_t(Pack(c.b, 0, 8)), p[1] = uint8_t(Pack(c.g, 0, 8)), p[2] = uint8_t(Pack(c.r, 0, 8));
            break;
        case a8r8g8b8:
        case x8r8g8b8:
            // Padding in place of alpha is written as all ones, so the pixel also reads as opaque
            // when its bytes are taken as a8r8g8b8.
            Store(p, Pack(format == x8r8g8b8 ? 1 : c.a, 24, 8) | Pack(c.r, 16, 8) | Pack(c.g, 8, 8) |
                         Pack(c.b, 0, 8));
            break;
        case r5g6b5:
            // Store writes as many bytes as its argument's type has. Without the cast, the 32-bit
            // result of Pack would spill over the next pixel.
            Store(p, uint16_t(Pack(c.r, 11, 5) | Pack(c.g, 5, 6) | Pack(c.b, 0, 5)));
            break;
        case x1r5g5b5:
        case a1r5g5b5:
            Store(p, uint16_t(Pack(format == x1r5g5b5 ? 1 : c.a, 15, 1) | Pack(c.r, 10, 5) | Pack(c.g, 5, 5) |
                              Pack(c.b, 0, 5)));
            break;
        case a4r4g4b4:
            Store(p, uint16_t(Pack(c.a, 12, 4) | Pack(c.r, 8, 4) | Pack(c.g, 4, 4) | Pack(c.b, 0, 4)));
            break;
        case a2r10g10b10:
            Store(p, Pack(c.a, 30, 2) | Pack(c.r, 20, 10) | Pack(c.g, 10, 10) | Pack(c.b, 0, 10));
            break;
        case a16b16g16r16:
            Store(p, uint16_t(Pack(c.r, 0, 16)), 0), Store(p, uint16_t(Pack(c.g, 0, 16)), 1);
            Store(p, uint16_t(Pack(c.b, 0, 16)), 2), Store(p, uint16_t(Pack(c.a, 0, 16)), 3);
            break;
        case a8:
            p[0] = uint8_t(Pack(c.a, 0, 8));
            break;
        case l8:
        case l16:
        case a4l4:
        case a8l8: {
            // The weights add up to 1, so greys keep their value and white stays 1.
            const float luminance = 0.2125f * c.r + 0.7154f * c.g + 0.0721f * c.b;
            if (format == l8) p[0] = uint8_t(Pack(luminance, 0, 8));
            if (format == l16) Store(p, uint16_t(Pack(luminance, 0, 16)));
            if (format == a4l4) p[0] = uint8_t(Pack(c.a, 4, 4) | Pack(luminance, 0, 4));
            if (format == a8l8) p[0] = uint8_t(Pack(luminance, 0, 8)), p[1] = uint8_t(Pack(c.a, 0, 8));
            break;
        }
        case v8u8:
            // Clamping comes before the cast because the scaled value must fit the narrow signed
            // type; -1 becomes -127 and -128 is never written.
            Store(p, int8_t(std::lrint(std::clamp(c.r, -1.0f, 1.0f) * 127)), 0);
            Store(p, int8_t(std::lrint(std::clamp(c.g, -1.0f, 1.0f) * 127)), 1);
            break;
        case v16u16:
            Store(p, int16_t(std::lrint(std::clamp(c.r, -1.0f, 1.0f) * 32767)), 0);
            Store(p, int16_t(std::lrint(std::clamp(c.g, -1.0f, 1.0f) * 32767)), 1);
            break;
        case r16f:
            Store(p, FloatToHalf(c.r));
            break;
        case g16r16f:
            Store(p, FloatToHalf(c.r)), Store(p, FloatToHalf(c.g), 1);
            break;
        case a16b16g16r16f:
            Store(p, FloatToHalf(c.r)), Store(p, FloatToHalf(c.g), 1);
            Store(p, FloatToHalf(c.b), 2), Store(p, FloatToHalf(c.a), 3);
            break;
        case r32f:
            Store(p, c.r);
            break;
        case g32r32f:
            Store(p, c.r), Store(p, c.g, 1);
            break;
        case a32b32g32r32f:
            Store(p, c.r), Store(p, c.g, 1), Store(p, c.b, 2), Store(p, c.a, 3);
            break;
        default:
            break;
    }
}

// Tells which formats can pass through Color. Palette formats hold indices that mean nothing
// without their palette, and depth formats have no case in Decode. Block formats pass, because
// ReadPicture and WritePicture handle them a block at a time.
bool CanConvert(SurfaceFormat format) {
    const FormatInfo& info = GetFormatInfo(format);
    return info.bytes > 0 && !info.depth && format != SurfaceFormat::p8 && format != SurfaceFormat::a8p8;
}

// One block of 4 x 4 pixels as 0xAARRGGBB, row by row.
void DecodeBlock(SurfaceFormat format, const uint8_t* block, uint32_t (&out)[16]) {
    // In dxt1 the block is just 8 bytes of colour. The other formats put 8 bytes of alpha in front
    // of them, either four plain bits for each pixel or two end values with 3-bit codes.
    uint32_t alpha[16];
    std::fill(std::begin(alpha), std::end(alpha), 255u);
    const bool plainAlpha = format == SurfaceFormat::dxt2 || format == SurfaceFormat::dxt3;
    const bool colorOnly = format == SurfaceFormat::dxt1;
    if (plainAlpha) {
        const uint64_t bits = Load<uint64_t>(block);
        // Multiplying by 17 spreads four bits over the full byte: 15 becomes 255 and 8 becomes
        // 136.
        for (int i = 0; i < 16; ++i) alpha[i] = uint32_t(bits >> (4 * i) & 15) * 17;
    } else if (!colorOnly) {
        // The two end values take the lowest 16 bits; the 48 bits left hold sixteen codes of three
        // bits.
        const uint64_t bits = Load<uint64_t>(block) >> 16;
        const uint32_t a0 = block[0], a1 = block[1];
        for (int i = 0; i < 16; ++i) {
            const uint32_t code = uint32_t(bits >> (3 * i) & 7);
            // Codes 0 and 1 are the end values. If the first is larger, the other six are steps
            // between them: with 255 and 0, code 2 is 6 * 255 / 7 = 218 and code 7 is 36.
            // Otherwise there are four steps, and codes 6 and 7 mean 0 and 255.
            if (code < 2)
                alpha[i] = code ? a1 : a0;
            else if (a0 > a1)
                alpha[i] = ((8 - code) * a0 + (code - 1) * a1) / 7;
            else
                alpha[i] = code == 6 ? 0 : code == 7 ? 255 : ((6 - code) * a0 + (code - 1) * a1) / 5;
        }
    }
    if (!colorOnly) block += 8;
    const uint32_t c0 = Load<uint16_t>(block, 0), c1 = Load<uint16_t>(block, 1);
    // Index 1 counts in 32-bit units, so this reads the four bytes after the two 16-bit colours.
    const uint32_t codes = Load<uint32_t>(block, 1);
    const auto expand = [](uint32_t c) {
        const uint32_t r = c >> 11 & 31, g = c >> 5 & 63, b = c & 31;
        // Repeating the top bits in the low ones stretches 5 or 6 bits to 8, so that 31 becomes
        // 255 and not 248, and 0 stays 0.
        return std::array<uint32_t, 3>{r << 3 | r >> 2, g << 2 | g >> 4, b << 3 | b >> 2};
    };
    const auto p0 = expand(c0), p1 = expand(c1);
    // The order of the two colours matters in dxt1 alone. Equal colours count as the palette with
    // three colours and a transparent entry.
    const bool fourColors = !colorOnly || c0 > c1;
    for (int i = 0; i < 16; ++i) {
        const uint32_t code = codes >> (2 * i) & 3;
        uint32_t rgb = 0;
        for (size_t k = 0; k < 3; ++k) {
            uint32_t v = code == 0 ? p0[k] : p1[k];
            // With four colours, codes 2 and 3 lie a third and two thirds of the way from the
            // first to the second. With three, code 2 is the midpoint and code 3 is black, made
            // transparent below.
            if (code == 2) v = fourColors ? (2 * p0[k] + p1[k]) / 3 : (p0[k] + p1[k]) / 2;
            if (code == 3) v = fourColors ? (p0[k] + 2 * p1[k]) / 3 : 0;
            rgb = rgb << 8 | v;
        }
        if (code == 3 && !fourColors) alpha[i] = 0;
        out[i] = alpha[i] << 24 | rgb;
    }
}

// Compresses 16 colours, given row by row, into 8 bytes for dxt1 and 16 for the others. The
// channels are first cut to bytes in the order red, green, blue, alpha that stb_dxt reads.
void EncodeBlock(SurfaceFormat format, const Color (&colors)[16], uint8_t* block) {
    uint8_t rgba[64];
    bool holes = false;
    for (size_t i = 0; i < 16; ++i) {
        const float channels[4] = {colors[i].r, colors[i].g, colors[i].b, colors[i].a};
        for (size_t k = 0; k < 4; ++k) rgba[i * 4 + k] = uint8_t(Pack(channels[k], 0, 8));
        // One bit is all that dxt1 has for alpha, so pixels under 128 count as fully transparent
        // and the rest as opaque.
        holes |= rgba[i * 4 + 3] < 128;
    }
    if (format == SurfaceFormat::dxt1) {
        stb_compress_dxt_block(block, rgba, 0, STB_DXT_HIGHQUAL);
        if (!holes) return;
        // The order of the two colours selects the palette whose last entry is transparent.
        const uint16_t a = Load<uint16_t>(block, 0), b = Load<uint16_t>(block, 1);
        // The compressor's block uses four colours, so its codes must be translated to the
        // three-colour palette that DecodeBlock reads when the first colour isn't larger.
        uint32_t codes = Load<uint32_t>(block, 1), changed = 0;
        const bool swapped = a > b;
        for (int i = 0; i < 16; ++i) {
            // Both thirds, codes 2 and 3, become the midpoint, code 2. If the two colours change
            // places below, codes 0 and 1 change with them: a pixel with code 1 used the second
            // colour, which is now the first. Transparent pixels then take code 3 whatever they
            // had.
            uint32_t code = codes >> (2 * i) & 3;
            if (code > 1)
                code = 2;
            else if (swapped)
                code ^= 1;
            if (rgba[i * 4 + 3] < 128) code = 3;
            changed |= code << (2 * i);
        }
        Store(block, std::min(a, b), 0), Store(block, std::max(a, b), 1), Store(block, changed, 1);
    } else if (format == SurfaceFormat::dxt2 || format == SurfaceFormat::dxt3) {
        uint64_t alpha = 0;
        // Explicit alpha is rounded to four bits for each pixel, with the first pixel in the
        // lowest bits, as DecodeBlock expects.
        for (int i = 0; i < 16; ++i) alpha |= uint64_t(Pack(colors[i].a, 0, 4)) << (4 * i);
        Store(block, alpha);
        stb_compress_dxt_block(block + 8, rgba, 0, STB_DXT_HIGHQUAL);
    } else {
        // With its alpha argument set, the compressor writes the 8 bytes of alpha and then the 8
        // of colour by itself.
        stb_compress_dxt_block(block, rgba, 1, STB_DXT_HIGHQUAL);
    }
}

struct Picture {  // of one depth slice
    // The colours lie row by row without gaps, so the vector must hold width * height of them. At
    // doesn't check its arguments.
    int width, height;
    std::vector<Color> colors;
    Color& At(int x, int y) { return colors[size_t(y) * size_t(width) + size_t(x)]; }
};

// Here pixels is the start of one depth slice and part is in pixels of that level. The part's top
// left corner becomes pixel 0, 0 of the result.
Picture ReadPicture(DeviceImage& image, int level, const uint8_t* pixels, const Rect& part) {
    const SurfaceFormat format = image.GetDescription().format;
    const FormatInfo& info = GetFormatInfo(format);
    const int pitch = image.Pitch(level);
    Picture picture{part.Width(), part.Height(), {}};
    picture.colors.resize(size_t(picture.width) * size_t(picture.height));
    if (!info.block) {
        for (int y = 0; y < picture.height; ++y) {
            const uint8_t* row =
                pixels + size_t(part.top + y) * size_t(pitch) + size_t(part.left * info.bytes);
            for (int x = 0; x < picture.width; ++x) picture.At(x, y) = Decode(format, row + x * info.bytes);
        }
        return picture;
    }
    uint32_t block[16];
    // Visits the blocks that the part touches, even those it cuts. A part from 6 to 10 across
    // needs blocks 1 and 2.
    for (int by = part.top / 4; by * 4 < part.bottom; ++by)
        for (int bx = part.left / 4; bx * 4 < part.right; ++bx) {
            DecodeBlock(format, pixels + size_t(by) * size_t(pitch) + size_t(bx * info.bytes), block);
            for (int i = 0; i < 16; ++i) {
                const int x = bx * 4 + i % 4 - part.left, y = by * 4 + i / 4 - part.top;
                // Pixels of a cut block that lie outside the part are dropped. In the example
                // above, block 1 starts at x = 4 - 6 = -2, so its first two columns are skipped.
                if (x < 0 || y < 0 || x >= picture.width || y >= picture.height) continue;
                // DecodeBlock's 0xAARRGGBB value, with its lowest byte first in memory, has the
                // byte layout of a8r8g8b8, so Decode can read it directly.
                picture.At(x, y) = Decode(SurfaceFormat::a8r8g8b8, reinterpret_cast<uint8_t*>(&block[i]));
            }
        }
    return picture;
}

// The reverse of ReadPicture; the picture must have the size of the part.
void WritePicture(DeviceImage& image, int level, uint8_t* pixels, const Rect& part, Picture& picture) {
    const SurfaceFormat format = image.GetDescription().format;
    const FormatInfo& info = GetFormatInfo(format);
    const int pitch = image.Pitch(level);
    if (!info.block) {
        for (int y = 0; y < picture.height; ++y) {
            uint8_t* row = pixels + size_t(part.top + y) * size_t(pitch) + size_t(part.left * info.bytes);
            for (int x = 0; x < picture.width; ++x) Encode(format, picture.At(x, y), row + x * info.bytes);
        }
        return;
    }
    Color block[16];
    for (int by = part.top / 4; by * 4 < part.bottom; ++by)
        for (int bx = part.left / 4; bx * 4 < part.right; ++bx) {
            // A block needs 16 colours even where the picture is smaller, as in a level of 2 x 2
            // pixels. Clamping repeats the nearest edge pixel there, so no foreign colours affect
            // the block's palette.
            for (int i = 0; i < 16; ++i)
                block[i] = picture.At(std::clamp(bx * 4 + i % 4 - part.left, 0, picture.width - 1),
                                      std::clamp(by * 4 + i / 4 - part.top, 0, picture.height - 1));
            EncodeBlock(format, block, pixels + size_t(by) * size_t(pitch) + size_t(bx * info.bytes));
        }
}

// --- scaling --------------------------------------------------------------------------------------

// The pixels that one target pixel is made of, along one axis: a tent around its place.
struct Taps {
    // The source pixel that the first weight belongs to; the other weights follow for the pixels
    // after it.
    int first = 0;
    std::vector<float> weights;
};
std::vector<Taps> MakeTaps(int from, int to, Filter filter) {
    std::vector<Taps> taps(static_cast<size_t>(to));
    const float scale = float(from) / float(to);
    // When shrinking, the triangle filter widens its tent to cover the source pixels that fall
    // into a target pixel. Otherwise the tent reaches one source pixel to each side, which blends
    // neighbours linearly.
    const float radius = filter == Filter::triangle ? std::max(scale, 1.0f) : 1.0f;
    for (int i = 0; i < to; ++i) {
        Taps& tap = taps[size_t(i)];
        // Pixels are measured at their centres, hence the halves. From 8 to 4 pixels, target 1
        // lies at 1.5 * 2 = 3 in the source.
        const float centre = (float(i) + 0.5f) * scale;
        if (filter == Filter::none || from == to) {
            // A single pixel is taken whole. The limit guards against a centre that rounding
            // pushes onto the end of the source.
            tap.first = std::min(int(centre), from - 1);
            tap.weights = {1};
            continue;
        }
        const int low = int(std::floor(centre - radius)), high = int(std::ceil(centre + radius));
        tap.first = std::max(low, 0);
        const int last = std::min(high, from - 1);
        tap.weights.assign(size_t(last - tap.first + 1), 0.0f);
        float sum = 0;
        for (int k = low; k <= high; ++k) {
            const float weight = std::max(0.0f, 1 - std::fabs(float(k) + 0.5f - centre) / radius);
            // Weights that fall outside the source are added to the edge pixel, as if the edge
            // went on. From 8 to 4 pixels, target 1 gives pixels 1 to 4 the weights 0.25, 0.75,
            // 0.75 and 0.25, and pixel 5 gets 0.
            tap.weights[size_t(std::clamp(k, tap.first, last) - tap.first)] += weight;
            sum += weight;
        }
        // Dividing by the sum makes the weights add up to 1, so an even colour keeps its
        // brightness. The example becomes 1/8, 3/8, 3/8 and 1/8.
        for (float& weight : tap.weights) weight /= sum;
    }
    return taps;
}

// Scales in two passes, first across and then down, through a picture that has the new width and
// the old height. A target pixel thus costs the sum of the two tap counts and not their product.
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
    // The taps are looped outside x, so the inner loop runs along rows that are contiguous in
    // memory.
    for (int y = 0; y < height; ++y)
        for (size_t k = 0; k < rows[size_t(y)].weights.size(); ++k)
            for (int x = 0; x < width; ++x)
                add(result.At(x, y), narrow.At(x, rows[size_t(y)].first + int(k)),
                    rows[size_t(y)].weights[k]);
    return result;
}

// The usual formats of pictures: a byte each of blue, green and red, and perhaps alpha behind them.
bool IsPlain(SurfaceFormat format) {
    // CopyPlainRow and HalvePlainRows work on these in whole numbers, without the detour through
    // Color.
    return format == SurfaceFormat::r8g8b8 || format == SurfaceFormat::x8r8g8b8 ||
           format == SurfaceFormat::a8r8g8b8;
}
template <int inBytes, int outBytes>
void CopyPlainPixels(bool writesAlpha, uint8_t* out, bool readsAlpha, const uint8_t* in, int count,
                     uint32_t colorKey) {
    constexpr uint32_t opaque = 0xFF000000;
    // These masks force alpha to 255 where a format has none: on reading, so that undefined
    // padding can't spoil the comparison with the key, and on writing, so that the padding is
    // always filled.
    const uint32_t readAlpha = readsAlpha ? 0 : opaque, writtenAlpha = writesAlpha ? 0 : opaque;
    for (; count > 0; --count, in += inBytes, out += outBytes) {
        uint32_t color = readAlpha;
        color |= inBytes == 4 ? Load<uint32_t>(in) : uint32_t(in[0] | in[1] << 8 | in[2] << 16);
        // The key is compared as 0xAARRGGBB, so for a source without alpha it must have 255 at the
        // top. A key of 0 means none. A match becomes transparent black, or opaque black if the
        // target has no alpha.
        if (colorKey && color == colorKey) color = 0;
        color |= writtenAlpha;
        // For three bytes this copies blue, green and red, the low bytes of the value, and leaves
        // the alpha out.
        std::memcpy(out, &color, outBytes);
    }
}
void CopyPlainRow(SurfaceFormat toFormat, uint8_t* out, SurfaceFormat fromFormat, const uint8_t* in,
                  int count, uint32_t colorKey) {
    const bool to3 = toFormat == SurfaceFormat::r8g8b8, from3 = fromFormat == SurfaceFormat::r8g8b8;
    // The pixel sizes are chosen once for the row as template arguments, so the loop over pixels
    // has fixed sizes. Whether four-byte pixels have alpha is passed as a flag.
    const auto copy = from3 ? (to3 ? CopyPlainPixels<3, 3> : CopyPlainPixels<3, 4>)
                            : (to3 ? CopyPlainPixels<4, 3> : CopyPlainPixels<4, 4>);
    copy(toFormat == SurfaceFormat::a8r8g8b8, out, fromFormat == SurfaceFormat::a8r8g8b8, in, count,
         colorKey);
}

// A picture of half the size, as MIP levels need it. Each pixel takes 1, 3, 3 and 1 parts of four pixels in a
// row, and so of four rows: the weights of the triangle filter, in whole numbers.
void HalvePlainRows(SurfaceFormat toFormat, uint8_t* out, int outPitch, SurfaceFormat fromFormat,
                    const uint8_t* in, int inPitch, int width, int height, uint32_t colorKey) {
    const int sourceWidth = 2 * width, sourceHeight = 2 * height;
    const size_t channels = size_t(width) * 4;
    // The row has room for one more pixel at each end, so the four taps never need a check at the
    // edges.
    std::vector<uint8_t> row(size_t(sourceWidth + 2) * 4), made(channels);
    std::vector<uint16_t> narrow[4];  // the last four rows, half as wide
    for (auto& one : narrow) one.resize(channels);
    // Adds one source row to the ring, halved across but not yet divided. The key is applied here,
    // before any blending, so that the key colour doesn't bleed into its neighbours.
    const auto addRow = [&](int y) {
        uint8_t* const pixels = row.data() + 4;  // the first and the last one stand for their neighbours too
        CopyPlainRow(SurfaceFormat::a8r8g8b8, pixels, fromFormat, in + ptrdiff_t(y) * inPitch, sourceWidth,
                     colorKey);
        std::memcpy(row.data(), pixels, 4);
        std::memcpy(pixels + sourceWidth * 4, pixels + (sourceWidth - 1) * 4, 4);
        uint16_t* const sums = narrow[y & 3].data();
        for (int x = 0; x < width; ++x)
            for (int i = 0; i < 4; ++i) {
                // Because of the extra pixel in front, 8 bytes per target pixel lead to source
                // pixel 2x - 1, and the four read are 2x - 1 to 2x + 2. For x = 0 the first is the
                // repeated edge.
                const uint8_t* const first = &row[size_t(x * 8 + i)];
                // The weights add up to 8, so a sum is at most 8 * 255 = 2040 and fits 16 bits.
                sums[x * 4 + i] = uint16_t(first[0] + 3 * (first[4] + first[8]) + first[12]);
            }
    };
    int next = 0;
    for (int y = 0; y < height; ++y, out += outPitch) {
        // Target row y needs source rows 2y - 1 to 2y + 2, limited to the picture. Four successive
        // rows have four different values of y & 3, and no row past the last one needed is added
        // yet, so none in use is overwritten.
        const int last = std::min(2 * y + 2, sourceHeight - 1);
        while (next <= last) addRow(next++);
        const uint16_t *const a = narrow[std::max(2 * y - 1, 0) & 3].data(),
                              *const b = narrow[2 * y & 3].data(), *const c = narrow[(2 * y + 1) & 3].data(),
                              *const d = narrow[last & 3].data();
        // Across and down together the weights make 64; adding 32 before the shift rounds to the
        // nearest. Full white is 8 * 2040 + 32 = 16352, which shifts down to 255.
        for (size_t i = 0; i < channels; ++i) made[i] = uint8_t((a[i] + 3 * (b[i] + c[i]) + d[i] + 32) >> 6);
        // The key was already applied in addRow, so none is passed here.
        CopyPlainRow(toFormat, out, SurfaceFormat::a8r8g8b8, made.data(), width, 0);
    }
}

// An empty or reversed part is refused too, so the copying code can count on at least one pixel
// each way.
bool FitsLevel(const DeviceImage& image, int level, const Rect& part) {
    return part.left >= 0 && part.top >= 0 && part.right > part.left && part.bottom > part.top &&
           part.right <= image.GetWidth(level) && part.bottom <= image.GetHeight(level);
}

}  // namespace

// Copies one level, converting and scaling as needed, and returns false if it can't. It tries raw
// bytes first, then whole-number rows for plain formats, and last the general way through Color. A
// null part means the whole level.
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
    // Equal formats need no conversion, so this also serves the depth and palette formats that
    // CanConvert refuses. A colour key rules it out, since the pixels then have to be looked at.
    if (toFormat == fromFormat && sameSize && depth == sourceDepth && !colorKey) {
        const FormatInfo& info = GetFormatInfo(toFormat);
        if (into == whole && outOf == sourceWhole) {
            // Source and target may be the same level, which memcpy would not allow.
            std::memmove(out, in, to.LevelBytes(target.level));
            return true;
        }
        // A part of a block format may cut through blocks, so it goes the long way through
        // ReadPicture and WritePicture.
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
    // Halving by the triangle filter has fixed weights, the same 1, 3, 3, 1 that MakeTaps finds,
    // so it can be done without floats.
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
        // Slices are picked and not blended: 4 slices from 8 take 0, 2, 4 and 6, while 4 from 2
        // take 0, 0, 1 and 1.
        const int sourceSlice = slice * sourceDepth / depth;
        Picture picture = ReadPicture(
            from, source.level, in + size_t(sourceSlice) * size_t(from.SlicePitch(source.level)), outOf);
        if (colorKey)
            for (Color& c : picture.colors) {
                uint32_t packed;
                // The key is compared in 8-bit form whatever the source format is. Decode gives
                // alpha 1 where there is none, so the key needs 255 at the top here as well.
                // Clearing comes before Scale to keep the key colour out of the blend.
                Encode(SurfaceFormat::a8r8g8b8, c, reinterpret_cast<uint8_t*>(&packed));
                if (packed == colorKey) c = {};
            }
        if (!sameSize) picture = Scale(picture, into.Width(), into.Height(), filter);
        WritePicture(to, target.level, out + size_t(slice) * size_t(to.SlicePitch(target.level)), into,
                     picture);
    }
    return true;
}

// Calls the generator for each pixel of every face, level and slice. The smaller levels are
// computed afresh at their own pixel centres, not reduced from the larger ones.
bool FillPixels(const ImageRef& target, TexelGenerator generator, const void* data) {
    if (!target || Get(target).pixels.empty() || !CanConvert(target->GetDescription().format)) return false;
    DeviceImage& image = Get(target);
    const bool cube = image.faces == 6;
    for (int face = 0; face < image.faces; ++face)
        for (int level = 0; level < image.levels; ++level) {
            const int width = image.GetWidth(level), height = image.GetHeight(level),
                      depth = image.GetDepth(level);
            // The size of one pixel in coordinates from 0 to 1, which the generator gets along
            // with the place; it grows from level to level.
            const float size[3] = {1.0f / float(width), 1.0f / float(height), 1.0f / float(depth)};
            for (int slice = 0; slice < depth; ++slice) {
                Picture picture{width, height, std::vector<Color>(size_t(width) * size_t(height))};
                for (int y = 0; y < height; ++y)
                    for (int x = 0; x < width; ++x) {
                        const float u = (float(x) + 0.5f) * size[0], v = (float(y) + 0.5f) * size[1];
                        const float s = u * 2 - 1, t = 1 - v * 2;  // right and up on the face
                        // One row for each face, in the order +x, -x, +y, -y, +z, -z. The
                        // directions aren't normalised: the face's own axis is 1 or -1 and the
                        // other two stay within that range. The middle of the first face gives 1,
                        // 0, 0.
                        const float directions[6][3] = {{1, t, -s}, {-1, t, s}, {s, 1, -t},
                                                        {s, -1, t}, {s, t, 1},  {-s, t, -1}};
                        // For images that aren't cubes the generator gets a position at the
                        // pixel's centre: the first of 4 pixels across lies at 0.125.
                        const float place[3] = {u, v, (float(slice) + 0.5f) * size[2]};
                        picture.At(x, y) = generator(cube ? directions[face] : place, size, data);
                    }
                WritePicture(image, level,
                             image.Pixels(level, face) + size_t(slice) * size_t(image.SlicePitch(level)),
                             {0, 0, width, height}, picture);
            }
        }
    image.changed = true;
    return true;
}

}  // namespace platform
