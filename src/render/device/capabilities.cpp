// What the graphics card can do, and the level of shaders that follows from it.
#include "render/device/bufferpools.h"
#include "render/renderdevice.h"
#include "render/shaders/shadersystem.h"

using platform::FormatUse;
using platform::SurfaceFormat;

// Turns the two versions into levels, lowers them to the limit in the flags and accepts only the
// pairs in the list below. The result is stored only when a pair matches; otherwise shaderCaps
// keeps its old value and -1 comes back. Versions 0x300 and 0x300 give 16 and 2048, so the profile
// is 2064.
int RenderDevice::SetShaderVersions(int vertexVersion, int pixelVersion) {
    if (!graphics) return 0;
    ShaderCaps caps;
    caps.vertexLevel = vertexVersion >= 0x300   ? 16
                       : vertexVersion >= 0x200 ? 8
                       : vertexVersion >= 0x101 ? 2
                                                : 1;
    caps.pixelLevel = pixelVersion >= 0x300   ? 2048
                      : pixelVersion >= 0x200 ? 1024
                      : pixelVersion >= 0x101 ? 512
                                              : 256;
    // A limit can only lower a level: a card at vertex level 2 stays at 2 under a limit of 8.
    const auto limit = [&](int vertex, int pixel) {
        caps.vertexLevel = std::min(caps.vertexLevel, vertex),
        caps.pixelLevel = std::min(caps.pixelLevel, pixel);
    };
    // When both limit flags are set, the one for model 2 wins.
    if (flags & shaderModel2Limit)
        limit(8, 1024);
    else if (flags & shaderModel3Limit)
        limit(16, 2048);
    // Level 8 beside pixel level 256 is in no pair, so the vertex side drops to 1 and the profile
    // becomes 257. Other uneven pairs, such as 16 with 1024, end in the error.
    if (caps.vertexLevel == 8 && caps.pixelLevel == 256) caps.vertexLevel = 1;
    // A profile needs the same model for vertex and pixel shaders.
    for (const auto& [vertex, pixel] : {std::pair(1, 256), {2, 512}, {8, 1024}, {16, 2048}})
        if (caps.vertexLevel == vertex && caps.pixelLevel == pixel) {
            // The sum differs for each of the four pairs, so this one number identifies the model.
            // SetDriverDefines compares it with 2064.
            caps.profile = vertex + pixel;
            shaderCaps = caps;
            return 0;
        }
    SetEngineError(-1, "Programmable shader support at some whack level I can't handle.");
    return -1;
}

ShaderCaps RenderDevice::GetShaderCaps() const { return graphics ? shaderCaps : ShaderCaps(); }

// Replaces the limit bits and leaves the other flags alone. The levels change only when
// SetShaderVersions runs again, as it does in CreateDevice.
void RenderDevice::SetShaderModelLimit(uint32_t limits) {
    if (graphics) flags = (flags & ~uint32_t(shaderModelLimits)) | (limits & shaderModelLimits);
}

// Needs a created device, since the sample count is read through drawing.
void RenderDevice::ReadCapabilities(const VideoDriver& driver) {
    const platform::Capabilities can = graphics->GetCapabilities(driver.adapter);
    // Clears a flag as well as setting it, so no ability of an earlier device stays behind.
    const auto set = [&](uint32_t flag, bool on) { flags = on ? flags | flag : flags & ~flag; };
    set(linearMips, can.linearMip);
    set(anisotropicMinification, can.anisotropicMinification);
    set(anisotropicMagnification, can.anisotropicMagnification);
    maxAnisotropy = can.maxAnisotropy;
    depthTestDefault = 1;
    set(mipMapping, can.mipMaps);
    // The index pools are lowered to the highest vertex index of the card, but never raised.
    pools->staticIndexSize = std::min(pools->staticIndexSize, can.maxVertexIndex);
    pools->dynamicIndexSize = std::min(pools->dynamicIndexSize, can.maxVertexIndex);
    set(blockCompression, graphics->SupportsFormat(SurfaceFormat::dxt1, FormatUse::texture) &&
                              graphics->SupportsFormat(SurfaceFormat::dxt5, FormatUse::texture));

    // The candidates stand in order of preference: the first supported one wins, and none is the
    // answer if all fail.
    const auto depthTexture = [&](std::initializer_list<SurfaceFormat> candidates) {
        for (const SurfaceFormat format : candidates)
            if (graphics->SupportsFormat(format, FormatUse::depthTexture)) return format;
        return SurfaceFormat::none;
    };
    formats.depthTexture24 = depthTexture({SurfaceFormat::d24x8, SurfaceFormat::d24s8, SurfaceFormat::df24});
    formats.depthTexture16 = depthTexture({SurfaceFormat::d16, SurfaceFormat::df16});
    set(depthTextures, driver.flags & VideoDriver::depthTextures);
    set(shadowCompareTextures, driver.flags & VideoDriver::shadowCompare);
    set(depth24Textures, driver.flags & VideoDriver::depth24Fetch);
    set(nullTargets, driver.flags & VideoDriver::nullTargets);

    const bool hdr = graphics->SupportsFormat(SurfaceFormat::a16b16g16r16f, FormatUse::targetTexture);
    // At most one of the next two flags is set: with 4 samples only the multisampled one can be,
    // with 0 or 1 only the plain one.
    const int samples = drawing->GetPresentParameters().samples;
    set(hdrTargets, hdr && samples <= 1);
    set(multisampledHdrTargets,
        hdr && samples > 1 && graphics->SupportsSamples(SurfaceFormat::a16b16g16r16f, samples));
    if (!hdr) flags |= hdrBackBuffer;
    streamCount = 1;
    targetCount = can.maxTargets;
}

// Tells the shaders what the driver can do.
void RenderDevice::SetDriverDefines(const VideoDriver& driver) {
    // Starts from an empty list, so that no define of an earlier driver survives. CreateDevice
    // calls this before it sets up the shaders, which are built with these defines.
    shaders->defines.defines.clear();
    shaderFlags = 0;
    const auto define = [&](const char* name, const char* value) { SetShaderDefine(name, value, true); };
    constexpr int model3 = 2064;
    const bool compares = driver.flags & VideoDriver::shadowCompare;
    // Without depth textures no profile flag is set, and SHADERPROFILE then stays undefined.
    if (driver.flags & VideoDriver::depthTextures) {
        shaderFlags |= shaderCaps.profile == model3 ? profile3 : compares ? pixelProfile2a : pixelProfile2b;
        // Comparison in hardware comes first: FETCH4 is defined only for a driver that lacks it.
        if (compares)
            define("HARD_PCF", "1");
        else if (driver.flags & VideoDriver::depth24Fetch)
            define("FETCH4", "1");
        define("BILINEARSAMPLES", "1");
    }
    define("NUMSHADOWMAPS", driver.flags & VideoDriver::depthTextures ? "1" : "0");
    if (shaderFlags & profile3)
        define("SHADERPROFILE", "30");
    else if (shaderFlags & pixelProfile2a)
        define("SHADERPROFILE", "21");
    else if (shaderFlags & pixelProfile2b)
        define("SHADERPROFILE", "22");
    for (const char* name : {"SKIP_REF_MAP", "SKIP_WIND", "HDR"}) define(name, "1");
}
