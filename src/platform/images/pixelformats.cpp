// Images in the processor's memory, and their pixel formats.
#include <cmath>

#include "platform/images/pixelformats.h"

#define STB_DXT_IMPLEMENTATION
#define STB_DXT_STATIC
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb/stb_dxt.h>
#pragma GCC diagnostic pop

namespace platform {

// The table is built once, on the first call, and stays for the life of the program, so callers
// may keep the returned reference. Formats that are not set below keep zero bytes, which
// CreateSystemImage and CanConvert take as "not supported".
const FormatInfo& GetFormatInfo(SurfaceFormat format) {
    static const auto table = [] {
        std::array<FormatInfo, size_t(SurfaceFormat::count)> t{};
        // Each letter in `traits` turns on one flag: b for block compressed, d for depth, f for
        // floating point, a for alpha. `bytes` counts one pixel, or one block of 4 x 4 pixels when
        // b is given, so dxt1 has 8 and dxt5 has 16.
        const auto set = [&](SurfaceFormat f, int bytes, const char* traits = "") {
            const std::string_view has = traits;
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
    // A value at or past `count` would index outside the array, so it gets the first entry
    // instead.
    return table[format < SurfaceFormat::count ? size_t(format) : 0];
}

// Gives the bytes of a single slice, with rows packed and no padding between them. Depth is left
// to LevelBytes.
int64_t GetLevelBytes(SurfaceFormat format, int width, int height) {
    const FormatInfo& info = GetFormatInfo(format);
    // Block formats are measured in whole blocks, rounded up: a 5 x 5 level in dxt1 takes 2 x 2
    // blocks of 8 bytes, 32 in all, and even a 1 x 1 level takes a full block.
    if (info.block) width = (width + 3) / 4, height = (height + 3) / 4;
    // Widening the first factor makes the whole product 64 bits wide, so large images don't
    // overflow an int here.
    return int64_t(width) * height * info.bytes;
}

// --- layout in memory -----------------------------------------------------------------------------

DeviceImage::DeviceImage(const ImageDescription& wanted) {
    // The description has to be stored first, because LevelBytes below reads the format from it.
    description = wanted;
    const int largest = std::max({wanted.width, wanted.height, wanted.depth});
    // Counts the levels of a full chain, halving the largest side until it reaches 1: a side of
    // 256 gives 9 levels, a side of 1 gives 1. The sides must be positive, which CreateSystemImage
    // checks before it gets here.
    int full = 1;
    while (largest >> full) ++full;
    // Zero or a negative number asks for the full chain, and a number beyond the full chain is cut
    // down to it.
    levels = wanted.levels > 0 ? std::min(wanted.levels, full) : full;
    faces = wanted.shape == ImageShape::cube ? 6 : 1;
    // Written back so that the description tells the real number of levels, not the one asked for.
    description.levels = levels;
    // All faces and levels share one buffer: the levels of face 0 from the largest down, then
    // those of face 1, and so on. The offset of a level is therefore entry face * levels + level,
    // and the slices of a level lie one after another.
    size_t offset = 0;
    for (int face = 0; face < faces; ++face)
        for (int level = 0; level < levels; ++level) {
            offsets.push_back(offset);
            offset += LevelBytes(level);
        }
    // Offsets are worked out either way, but an image for which InVideo() holds has no pixels
    // here. FillPixels recognises such an image by the empty buffer.
    if (!InVideo()) pixels.resize(offset);
}

// The height of 1 rounds up to one row of blocks, so for block formats this is the distance
// between rows of blocks, not of pixels: 16 pixels of dxt1 give 4 * 8 = 32 bytes.
int DeviceImage::Pitch(int level) const { return int(GetLevelBytes(description.format, GetWidth(level), 1)); }
int DeviceImage::SlicePitch(int level) const {
    return int(GetLevelBytes(description.format, GetWidth(level), GetHeight(level)));
}
// Covers all slices of the level, but one face only; the constructor adds it once for each face.
size_t DeviceImage::LevelBytes(int level) const {
    return size_t(GetLevelBytes(description.format, GetWidth(level), GetHeight(level))) *
           size_t(GetDepth(level));
}
bool DeviceImage::Contains(const Surface& surface) const {
    return surface.level >= 0 && surface.level < levels && surface.face >= 0 && surface.face < faces;
}

// Returns null when a side is below 1 or the format has no size in the table. The memory kind in
// the description is overruled on a copy, so the caller's description stays as it was.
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

// An exponent of 0 means a zero or a subnormal, counted in steps of 2^-24. Otherwise the hidden
// bit is added as 1024: 0x3C00 has exponent 15 and mantissa 0, which gives 1024 * 2^-10 = 1. The
// sign goes on last, so a negative zero survives.
float HalfToFloat(uint16_t half) {
    const int exponent = half >> 10 & 31, mantissa = half & 1023;
    const float magnitude = exponent == 0    ? std::ldexp(float(mantissa), -24)
                            : exponent == 31 ? (mantissa ? NAN : INFINITY)
                                             : std::ldexp(float(mantissa + 1024), exponent - 25);
    return half & 0x8000 ? -magnitude : magnitude;
}
uint16_t FloatToHalf(float value) {
    const uint16_t sign = std::signbit(value) ? 0x8000 : 0;
    const float magnitude = std::fabs(value);
    // This comes before the range checks because every comparison with a NaN is false and it would
    // fall through to `frexp`.
    if (std::isnan(value)) return sign | 0x7E00;
    // 65520 lies halfway between the largest half, 65504, and the next step, 65536, so from here
    // on values round to infinity.
    if (magnitude >= 65520) return sign | 0x7C00;
    // Below 2^-14 the result is a plain count of 2^-24 steps. If it rounds up to 1024, the bits
    // are those of the smallest normal half, so no special case is needed.
    if (magnitude < 6.1035156e-5f) return sign | uint16_t(std::lrint(std::ldexp(magnitude, 24)));
    int exponent;
    const float fraction = std::frexp(magnitude, &exponent);  // 0.5 to 1
    // The scaled fraction runs from 1024 to 2048 and still holds the hidden bit, which adds one to
    // the exponent field; hence 13 and not 14. For 1 the fraction is 0.5 and the exponent 1: 14 *
    // 1024 + 1024 = 0x3C00. Adding instead of or-ing also lets a fraction rounded up to 2048 carry
    // into the exponent.
    return uint16_t(sign + ((exponent + 13) << 10) + std::lrint(std::ldexp(fraction, 11)));
}

// Dividing by the mask makes a field of all ones exactly 1, whatever its width: 31 of 5 bits and
// 63 of 6 bits both give 1.
float Part(uint32_t value, int shift, int bits) {
    const uint32_t mask = (1u << bits) - 1;
    return float(value >> shift & mask) / float(mask);
}
// The reverse of Part, clamped to 0 to 1 and rounded to the nearest step: 0.5 in 8 bits is 127.5 +
// 0.5 = 128. The result fits its field, so callers can join fields with `|`.
uint32_t Pack(float value, int shift, int bits) {
    const float top = float((1u << bits) - 1);
    return uint32_t(std::min(std::max(0.0f, value), 1.0f) * top + 0.5f) << shift;  // `max` turns a NaN into 0
}
// `index` counts elements of T, not bytes, and T comes from the argument, so the casts at the
// calls decide how many bytes are written. The copy by `memcpy` allows unaligned addresses.
template <class T>
void Store(uint8_t* to, T value, int index = 0) {
    std::memcpy(to + size_t(index) * sizeof(T), &value, sizeof(T));
}

// Reads one pixel. Alpha that a format lacks becomes 1, and so do the missing colours of the
// signed and float formats, while a8 gives black. Block, depth and palette formats end in the
// default and give an empty Color; blocks have to go through DecodeBlock first.
Color Decode(SurfaceFormat format, const uint8_t* p) {
    switch (format) {
        using enum SurfaceFormat;
        case r8g8b8:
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
            // The lowest byte, -128, comes out slightly below -1. Encode clamps first, so it
            // writes -127 at the lowest.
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

// One block of 4 x 4 pixels as 0xAARRGGBB, row by row.
void DecodeBlock(SurfaceFormat format, const uint8_t* block, uint32_t (&out)[16]) {
    // Alpha starts opaque, which is what dxt1 keeps except for its transparent entry. In the other
    // formats the first 8 bytes replace it.
    uint32_t alpha[16];
    std::fill(std::begin(alpha), std::end(alpha), 255u);
    const bool plainAlpha = format == SurfaceFormat::dxt2 || format == SurfaceFormat::dxt3;
    const bool colorOnly = format == SurfaceFormat::dxt1;
    if (plainAlpha) {
        const uint64_t bits = Load<uint64_t>(block);
        // Four bits of alpha per pixel; times 17 spreads 0 to 15 over 0 to 255 exactly.
        for (int i = 0; i < 16; ++i) alpha[i] = uint32_t(bits >> (4 * i) & 15) * 17;
    } else if (!colorOnly) {
        // The first two bytes are the end values, so shifting them out leaves sixteen codes of 3
        // bits.
        const uint64_t bits = Load<uint64_t>(block) >> 16;
        const uint32_t a0 = block[0], a1 = block[1];
        // Codes 0 and 1 are the end values themselves. With a0 > a1 the other six are steps
        // between them: for 240 and 100, code 2 gives (6 * 240 + 100) / 7 = 220. Otherwise there
        // are only four steps, and codes 6 and 7 stand for 0 and 255.
        for (int i = 0; i < 16; ++i) {
            const uint32_t code = uint32_t(bits >> (3 * i) & 7);
            if (code < 2)
                alpha[i] = code ? a1 : a0;
            else if (a0 > a1)
                alpha[i] = ((8 - code) * a0 + (code - 1) * a1) / 7;
            else
                alpha[i] = code == 6 ? 0 : code == 7 ? 255 : ((6 - code) * a0 + (code - 1) * a1) / 5;
        }
    }
    // The colour half has the same layout in all these formats; only dxt1 has no alpha half before
    // it.
    if (!colorOnly) block += 8;
    const uint32_t c0 = Load<uint16_t>(block, 0), c1 = Load<uint16_t>(block, 1);
    const uint32_t codes = Load<uint32_t>(block, 1);
    const auto expand = [](uint32_t c) {
        const uint32_t r = c >> 11 & 31, g = c >> 5 & 63, b = c & 31;
        // Repeating the top bits at the bottom makes 31 become 248 + 7 = 255, where a shift alone
        // would never reach full white.
        return std::array<uint32_t, 3>{r << 3 | r >> 2, g << 2 | g >> 4, b << 3 | b >> 2};
    };
    const auto p0 = expand(c0), p1 = expand(c1);
    // Only dxt1 gives the order of the two colours a meaning: when the first is not the larger,
    // code 2 is the midpoint and code 3 is transparent black.
    const bool fourColors = !colorOnly || c0 > c1;
    for (int i = 0; i < 16; ++i) {
        const uint32_t code = codes >> (2 * i) & 3;
        uint32_t rgb = 0;
        for (size_t k = 0; k < 3; ++k) {
            uint32_t v = code == 0 ? p0[k] : p1[k];
            if (code == 2) v = fourColors ? (2 * p0[k] + p1[k]) / 3 : (p0[k] + p1[k]) / 2;
            if (code == 3) v = fourColors ? (p0[k] + 2 * p1[k]) / 3 : 0;
            rgb = rgb << 8 | v;
        }
        if (code == 3 && !fourColors) alpha[i] = 0;
        out[i] = alpha[i] << 24 | rgb;
    }
}

// Writes 8 bytes for dxt1 and 16 for the others. Channels are cut to 8 bits first, since the
// compressor takes RGBA bytes.
void EncodeBlock(SurfaceFormat format, const Color (&colors)[16], uint8_t* block) {
    uint8_t rgba[64];
    bool holes = false;
    for (size_t i = 0; i < 16; ++i) {
        const float channels[4] = {colors[i].r, colors[i].g, colors[i].b, colors[i].a};
        for (size_t k = 0; k < 4; ++k) rgba[i * 4 + k] = uint8_t(Pack(channels[k], 0, 8));
        // A dxt1 pixel is either opaque or transparent, with the border at half: an alpha of 0.5
        // packs to 128 and stays opaque.
        holes |= rgba[i * 4 + 3] < 128;
    }
    if (format == SurfaceFormat::dxt1) {
        stb_compress_dxt_block(block, rgba, 0, STB_DXT_HIGHQUAL);
        if (!holes) return;
        // The order of the two colours selects the palette whose last entry is transparent.
        const uint16_t a = Load<uint16_t>(block, 0), b = Load<uint16_t>(block, 1);
        uint32_t codes = Load<uint32_t>(block, 1), changed = 0;
        // The smaller colour has to come first for the transparent palette. If that exchanges the
        // two, codes 0 and 1 must be exchanged as well, or the pixels would take the opposite
        // colour. Codes 2 and 3, the two thirds, both become the midpoint 2, which frees 3 for
        // transparent pixels.
        const bool swapped = a > b;
        for (int i = 0; i < 16; ++i) {
            uint32_t code = codes >> (2 * i) & 3;
            if (code > 1)
                code = 2;
            else if (swapped)
                code ^= 1;
            if (rgba[i * 4 + 3] < 128) code = 3;
            changed |= code << (2 * i);
        }
        // The colours are 16-bit elements 0 and 1, and the codes are 32-bit element 1, which is
        // bytes 4 to 7.
        Store(block, std::min(a, b), 0), Store(block, std::max(a, b), 1), Store(block, changed, 1);
    } else if (format == SurfaceFormat::dxt2 || format == SurfaceFormat::dxt3) {
        uint64_t alpha = 0;
        // The compressor's own alpha is the interpolated kind, so the 4-bit alpha is packed here,
        // pixel 0 in the lowest bits, and only the colour half is left to it.
        for (int i = 0; i < 16; ++i) alpha |= uint64_t(Pack(colors[i].a, 0, 4)) << (4 * i);
        Store(block, alpha);
        stb_compress_dxt_block(block + 8, rgba, 0, STB_DXT_HIGHQUAL);
    } else {
        // The 1 asks for the alpha half too, so this call fills all 16 bytes for dxt4 and dxt5.
        stb_compress_dxt_block(block, rgba, 1, STB_DXT_HIGHQUAL);
    }
}

}  // namespace

// The counterpart of Decode for one pixel. Formats without a case leave the memory untouched, and
// that includes the block formats, which WritePicture sends to EncodeBlock.
void Encode(SurfaceFormat format, const Color& c, uint8_t* p) {
    switch (format) {
        using enum SurfaceFormat;
        case r8g8b8:
            p[0] = uint8_t(Pack(c.b, 0, 8)), p[1] = uint8_t(Pack(c.g, 0, 8)), p[2] = uint8_t(Pack(c.r, 0, 8));
            break;
        case a8r8g8b8:
        case x8r8g8b8:
            // The unused byte of x8r8g8b8 is filled with ones, so the pixel is also opaque when
            // read as a8r8g8b8.
            Store(p, Pack(format == x8r8g8b8 ? 1 : c.a, 24, 8) | Pack(c.r, 16, 8) | Pack(c.g, 8, 8) |
                         Pack(c.b, 0, 8));
            break;
        case r5g6b5:
            Store(p, uint16_t(Pack(c.r, 11, 5) | Pack(c.g, 5, 6) | Pack(c.b, 0, 5)));
            break;
        case x1r5g5b5:
        case a1r5g5b5:
            // With a single bit, rounding sets alpha from 0.5 upwards.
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
            // The weights add up to 1, so a grey that Decode spread over all three channels
            // returns to its own value.
            const float luminance = 0.2125f * c.r + 0.7154f * c.g + 0.0721f * c.b;
            if (format == l8) p[0] = uint8_t(Pack(luminance, 0, 8));
            if (format == l16) Store(p, uint16_t(Pack(luminance, 0, 16)));
            if (format == a4l4) p[0] = uint8_t(Pack(c.a, 4, 4) | Pack(luminance, 0, 4));
            if (format == a8l8) p[0] = uint8_t(Pack(luminance, 0, 8)), p[1] = uint8_t(Pack(c.a, 0, 8));
            break;
        }
        case v8u8:
            Store(p, int8_t(std::lrint(std::clamp(c.r, -1.0f, 1.0f) * 127)), 0);
            Store(p, int8_t(std::lrint(std::clamp(c.g, -1.0f, 1.0f) * 127)), 1);
            break;
        case v16u16:
            Store(p, int16_t(std::lrint(std::clamp(c.r, -1.0f, 1.0f) * 32767)), 0);
            Store(p, int16_t(std::lrint(std::clamp(c.g, -1.0f, 1.0f) * 32767)), 1);
            break;
        case r16f:
            // Float formats are not clamped to 0 to 1; a half too large for its range becomes
            // infinity.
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

// Block formats pass, as ReadPicture and WritePicture unpack them. The two formats named here have
// a size in the table but no case in Decode or Encode.
bool CanConvert(SurfaceFormat format) {
    const FormatInfo& info = GetFormatInfo(format);
    return info.bytes > 0 && !info.depth && format != SurfaceFormat::p8 && format != SurfaceFormat::a8p8;
}

// `pixels` points to the start of one slice of this level, and `part` is in pixels within it.
// Nothing is checked here, so `part` must lie inside the level and the format should pass
// CanConvert.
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
    // Visits each block that `part` touches, even partly: columns 5 to 8 need blocks 1 and 2.
    for (int by = part.top / 4; by * 4 < part.bottom; ++by)
        for (int bx = part.left / 4; bx * 4 < part.right; ++bx) {
            DecodeBlock(format, pixels + size_t(by) * size_t(pitch) + size_t(bx * info.bytes), block);
            for (int i = 0; i < 16; ++i) {
                const int x = bx * 4 + i % 4 - part.left, y = by * 4 + i / 4 - part.top;
                // Drops the pixels of a block that fall outside `part`. With left at 5, the first
                // column of block 1 gives x = -1 and is skipped.
                if (x < 0 || y < 0 || x >= picture.width || y >= picture.height) continue;
                // On a little-endian processor 0xAARRGGBB lies in memory as blue, green, red,
                // alpha, just as Decode reads a8r8g8b8.
                picture.At(x, y) = Decode(SurfaceFormat::a8r8g8b8, reinterpret_cast<uint8_t*>(&block[i]));
            }
        }
    return picture;
}

// The picture must have the size of `part`: plain formats loop over the picture, block formats
// over the blocks that `part` touches.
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
            // Blocks are written whole, so places outside the picture take the nearest edge pixel.
            // In a level 2 pixels wide, columns 2 and 3 repeat column 1, which keeps stray colours
            // out of the block's palette. Pixels of a block that lie outside `part` are
            // overwritten too.
            for (int i = 0; i < 16; ++i)
                block[i] = picture.At(std::clamp(bx * 4 + i % 4 - part.left, 0, picture.width - 1),
                                      std::clamp(by * 4 + i / 4 - part.top, 0, picture.height - 1));
            EncodeBlock(format, block, pixels + size_t(by) * size_t(pitch) + size_t(bx * info.bytes));
        }
}

// Calls `generator` once for every pixel of every face, level and slice, and passes `data` on
// unread. Returns false, with nothing written, for a null image, one without pixels in this
// memory, or a format that can't be converted.
bool FillPixels(const ImageRef& target, TexelGenerator generator, const void* data) {
    if (!target || Get(target).pixels.empty() || !CanConvert(target->GetDescription().format)) return false;
    DeviceImage& image = Get(target);
    const bool cube = image.faces == 6;
    for (int face = 0; face < image.faces; ++face)
        for (int level = 0; level < image.levels; ++level) {
            const int width = image.GetWidth(level), height = image.GetHeight(level),
                      depth = image.GetDepth(level);
            // The size of one pixel when the whole level measures 1, so it grows from level to
            // level.
            const float size[3] = {1.0f / float(width), 1.0f / float(height), 1.0f / float(depth)};
            for (int slice = 0; slice < depth; ++slice) {
                Picture picture{width, height, std::vector<Color>(size_t(width) * size_t(height))};
                for (int y = 0; y < height; ++y)
                    for (int x = 0; x < width; ++x) {
                        // The half moves the sample to the pixel's centre: in a level 4 wide, the
                        // first is at 0.125.
                        const float u = (float(x) + 0.5f) * size[0], v = (float(y) + 0.5f) * size[1];
                        const float s = u * 2 - 1, t = 1 - v * 2;  // right and up on the face
                        // One row per face, in the order +x, -x, +y, -y, +z, -z. The face's own
                        // axis stays at 1 or -1 and the vector is not normalised, so the generator
                        // gets a point on the cube, not a unit direction.
                        const float directions[6][3] = {{1, t, -s}, {-1, t, s}, {s, 1, -t},
                                                        {s, -1, t}, {s, t, 1},  {-s, t, -1}};
                        // An image with a depth of 1 gets 0.5 as its third coordinate.
                        const float place[3] = {u, v, (float(slice) + 0.5f) * size[2]};
                        picture.At(x, y) = generator(cube ? directions[face] : place, size, data);
                    }
                // The slice is addressed by moving the start pointer, since WritePicture only
                // knows rows and columns.
                WritePicture(image, level,
                             image.Pixels(level, face) + size_t(slice) * size_t(image.SlicePitch(level)),
                             {0, 0, width, height}, picture);
            }
        }
    // Reached only after all the pixels are written; the early return leaves the flag as it was.
    image.changed = true;
    return true;
}

}  // namespace platform
