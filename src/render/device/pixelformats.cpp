// Pixel formats: the engine's codes and the platform's, and the ones that suit this adapter.
#include "render/renderdevice.h"

using platform::SurfaceFormat;

namespace {

// One row serves both directions, from code to format and back. Searches run from the top and the
// first match wins, so a second row with the same code or format would be hidden in part or whole.
struct Known {
    int code;
    const char* name;
    SurfaceFormat format;
    int bits;   // of a pixel, as callers are told; 1 for formats that are compressed in blocks
    int depth;  // bits that a caller of `ToD3DFormat` may ask for with this code; 0: any
};
// `bits` and `depth` differ where the real size is not what callers ask for: FP_16 has 16 bits but
// is requested with 32, and FP_32323232 has 128 and is also requested with 32. The -1 of NULLRT
// means that an ordinary depth does not find it, while a depth of 0 does.
constexpr Known table[] = {
    {rgb4444, "RGB_4444", SurfaceFormat::a4r4g4b4, 16, 16},
    {palette8, "8BIT", SurfaceFormat::p8, 8, 8},
    {rgb555, "RGB_555", SurfaceFormat::a1r5g5b5, 16, 16},
    {rgb565, "RGB_565", SurfaceFormat::r5g6b5, 16, 16},
    {rgb888, "RGB_888", SurfaceFormat::r8g8b8, 24, 24},
    {rgb8888, "RGB_8888", SurfaceFormat::a8r8g8b8, 32, 32},
    {dxt1, "DXT1", SurfaceFormat::dxt1, 1, 0},
    {dxt2, "DXT2", SurfaceFormat::dxt2, 1, 0},
    {dxt3, "DXT3", SurfaceFormat::dxt3, 1, 0},
    {dxt4, "DXT4", SurfaceFormat::dxt4, 1, 0},
    {dxt5, "DXT5", SurfaceFormat::dxt5, 1, 0},
    {rgbX888, "RGB_X888", SurfaceFormat::x8r8g8b8, 32, 32},
    {rgb2101010, "RGB_2101010", SurfaceFormat::a2r10g10b10, 32, 32},
    {rgb16161616, "RGB_16161616", SurfaceFormat::a16b16g16r16, 64, 64},
    {float16, "FP_16", SurfaceFormat::r16f, 16, 32},
    {float32, "FP_32", SurfaceFormat::r32f, 32, 32},
    {float1616, "FP_1616", SurfaceFormat::g16r16f, 32, 32},
    {float3232, "FP_3232", SurfaceFormat::g32r32f, 64, 32},
    {float16161616, "FP_16161616", SurfaceFormat::a16b16g16r16f, 64, 32},
    {float32323232, "FP_32323232", SurfaceFormat::a32b32g32r32f, 128, 32},
    {alpha8, "ALPHA_8", SurfaceFormat::a8, 8, 8},
    {luminance8, "LUMINANCE_8", SurfaceFormat::l8, 8, 8},
    {luminance16, "LUMINANCE_16", SurfaceFormat::l16, 16, 16},
    {alphaLuminance8, "ALPHALUM_8", SurfaceFormat::a4l4, 8, 8},
    {alphaLuminance16, "ALPHALUM_16", SurfaceFormat::a8l8, 16, 16},
    {bump16, "BUMPUV_16", SurfaceFormat::v8u8, 16, 16},
    {bump32, "BUMPUV_32", SurfaceFormat::v16u16, 32, 32},
    {depth16, "DEPTH_16", SurfaceFormat::d16, 16, 16},
    {depth24X8, "DEPTH_24X8", SurfaceFormat::d24x8, 32, 32},
    {depth24S8, "DEPTH_24S8", SurfaceFormat::d24s8, 32, 32},
    {depth32, "DEPTH_32", SurfaceFormat::d32f, 32, 32},
    {depth16Fetch, "DEPTH_16I", SurfaceFormat::df16, 16, 16},
    {depth24Fetch, "DEPTH_24I", SurfaceFormat::df24, 24, 24},
    {nullTarget, "NULLRT", SurfaceFormat::nullTarget, 0, -1},
};

// The format whose code this one shares, or the format itself.
SurfaceFormat Canonical(SurfaceFormat format) {
    // These three formats have no row of their own and would otherwise be unknown. The way back
    // differs: x1r5g5b5 becomes the code `rgb555`, which turns into a1r5g5b5.
    switch (format) {
        case SurfaceFormat::x1r5g5b5:
            return SurfaceFormat::a1r5g5b5;
        case SurfaceFormat::a8p8:
            return SurfaceFormat::p8;
        case SurfaceFormat::d32:
            return SurfaceFormat::d32f;
        default:
            return format;
    }
}

}  // namespace

// A depth of 0 accepts any row with the code; another value must match the row's `depth`, unless
// that is 0. So `float16` with 32 gives r16f, with 16 nothing, and `dxt1` is found with any depth.
std::optional<SurfaceFormat> RenderDevice::ToD3DFormat(int pixelFormat, int depth) const {
    if (graphics)
        for (const Known& known : table)
            if (known.code == pixelFormat && (depth == 0 || known.depth == 0 || known.depth == depth))
                return known.format;
    // No `graphics` and no matching row look the same to the caller, who has to test the result
    // before using it.
    return std::nullopt;
}

// The size returned is `bits`, not the depth that `ToD3DFormat` compares: for a16b16g16r16f it is
// 64, not 32. Without a match the result is a default `FormatCode`.
RenderDevice::FormatCode RenderDevice::FromD3DFormat(SurfaceFormat format) const {
    if (graphics)
        for (const Known& known : table)
            if (known.format == Canonical(format)) return {known.bits, known.code};
    return {};
}

// A screen format with unused alpha bits is reported as `rgb8888`, so callers see one code for
// both 32-bit layouts.
int RenderDevice::GetScreenFormat(SurfaceFormat format) const {
    const int code = FromD3DFormat(format).pixelFormat;
    return code == rgbX888 ? int(rgb8888) : code;
}

// An empty name means that there is no `graphics`; a code without a row gives "Unknown" instead.
std::string RenderDevice::GetFormatName(int pixelFormat) const {
    if (!graphics) return {};
    for (const Known& known : table)
        if (known.code == pixelFormat) return known.name;
    return "Unknown";
}

// `formats` holds platform formats, so the choice is translated back into an engine code. Sizes
// other than 16 and 32, such as 24, give `unknownFormat`.
int RenderDevice::GetTextureFormat(int bits, bool alpha) const {
    if (bits == 16) return FromD3DFormat(alpha ? formats.textureAlpha16 : formats.texture565).pixelFormat;
    if (bits == 32) return FromD3DFormat(alpha ? formats.texture8888 : formats.textureX888).pixelFormat;
    return unknownFormat;
}
int RenderDevice::GetRenderTargetFormat16(bool floating) const {
    return FromD3DFormat(floating ? formats.targetR16F : formats.target16).pixelFormat;
}
int RenderDevice::GetRenderTargetFormat32(bool floating) const {
    return FromD3DFormat(floating ? formats.targetR32F : formats.target32).pixelFormat;
}
// The first class is replaced by one of the other two, according to the back buffer. A 16-bit back
// buffer such as `rgb565` leads to `target16`, or to `targetR16F` when `floating` is set.
int RenderDevice::GetRenderTargetFormat(int depthClass, bool floating) const {
    enum DepthClass { likeBackBuffer = 1, of16Bits = 2, of32Bits = 3 };
    if (depthClass == likeBackBuffer) {
        // `backBufferFormat` is an engine code, and the size comes only with the translation from
        // a platform format, hence the way there and back.
        const auto format = ToD3DFormat(backBufferFormat);
        const int bits = format ? FromD3DFormat(*format).bits : 0;
        // A back buffer of another size, or one without a known format, leaves 0, which ends as
        // `unknownFormat` below.
        depthClass = bits == 16 ? of16Bits : bits == 32 ? of32Bits : 0;
    }
    return depthClass == of16Bits   ? GetRenderTargetFormat16(floating)
           : depthClass == of32Bits ? GetRenderTargetFormat32(floating)
                                    : unknownFormat;
}
