/*
 * Sends texture stage and sampler settings to the graphics device while remembering the last ones
 * given, so that a repeated value can be dropped before it gets there. On the stage side a preset
 * number picks a row of a table, and the row's operation and arguments pass one by one through a
 * value comparison. On the sampler side each setter keeps its own record and compares against that
 * before it sends. The records are trusted instead of reading the device back, so state changed on
 * the device by another route goes unnoticed here. Sampler setters work on the number given at
 * initialisation, which therefore comes first.
 */
#include "render/device/statecache.h"

#include <bit>

#include "render/renderdevice.h"
#include "render/textures/textureresources.h"

using platform::SamplerState;
using platform::StageState;

namespace {

platform::GraphicsDevice* GetDevice() { return renderDevice ? renderDevice->GetD3DDevice() : nullptr; }

constexpr int keep = -1;  // an argument that a preset leaves as it is

// One row holds an operation and up to three arguments. Arguments left out default to keep, so the
// stage goes on using whatever an earlier preset put there.
struct Preset {
    int operation, argument1 = keep, argument2 = keep, argument0 = keep;
};
constexpr int alphaOfDiffuse = platform::argumentDiffuse | platform::argumentAlphaReplicate;

// The row's position is the preset number, so rows can't be moved or removed without changing what
// callers get. Row 3 is keep throughout: choosing it records the number but sends nothing.
constexpr Preset colorPresets[] = {
    {platform::stageDisable},
    {platform::stageSelect1, platform::argumentTexture},
    {platform::stageAdd, platform::argumentTexture, platform::argumentCurrent},
    {keep},
    {platform::stageModulate, platform::argumentTexture, platform::argumentCurrent},
    {platform::stageModulate, platform::argumentCurrent, platform::argumentFactor},
    {platform::stageModulate, platform::argumentTexture, platform::argumentFactor},
    {platform::stageModulate, platform::argumentTexture, platform::argumentCurrent},
    {platform::stageLerp, platform::argumentTexture, platform::argumentCurrent, platform::argumentFactor},
    {platform::stageDotProduct3, platform::argumentTexture, platform::argumentSpecular},
    {platform::stageModulate, platform::argumentCurrent, platform::argumentDiffuse},
    {platform::stageModulate, platform::argumentCurrent, platform::argumentTexture},
    {platform::stageModulate, platform::argumentTexture, platform::argumentCurrent},
    {platform::stageMultiplyAdd, platform::argumentTexture, platform::argumentSpecular,
     platform::argumentCurrent},
    {platform::stageModulate, platform::argumentCurrent, platform::argumentDiffuse},
    {platform::stageDotProduct3, platform::argumentTexture, platform::argumentSpecular},
    {platform::stageMultiplyAdd, platform::argumentTexture, platform::argumentTexture,
     platform::argumentDiffuse},
    {platform::stageBlendFactorAlpha, platform::argumentTexture, platform::argumentCurrent},
    {platform::stageLerp, platform::argumentCurrent, platform::argumentTexture, alphaOfDiffuse},
    {platform::stageAddSmooth, platform::argumentTexture, platform::argumentCurrent},
};
// Numbered by position like the colour rows, but separately: 2 here multiplies texture by current,
// while colour row 2 adds them. Each row names an operation, which is why SetAlphaMode sends it
// without a test for keep.
constexpr Preset alphaPresets[] = {
    {platform::stageDisable},
    {platform::stageModulate, platform::argumentTexture, platform::argumentFactor},
    {platform::stageModulate, platform::argumentTexture, platform::argumentCurrent},
    {platform::stageSelect1, platform::argumentTexture},
    {platform::stageSelect1, platform::argumentFactor},
    {platform::stageSelect1, platform::argumentTexture},
    {platform::stageModulate, platform::argumentCurrent, platform::argumentDiffuse},
    {platform::stageSelect1, platform::argumentCurrent},
    {platform::stageAddSmooth, platform::argumentTexture, platform::argumentCurrent},
    {platform::stageSelect1, platform::argumentDiffuse},
};

}  // namespace

// --- texture stages -------------------------------------------------------------------------------

void TextureStageCache::SetState(StageState state, uint32_t value) {
    if (values[size_t(state)] == value) return;
    // Stored before the device and active are tested, so a stage that isn't active still records
    // what it was given without sending it.
    values[size_t(state)] = value;
    if (platform::GraphicsDevice* device = GetDevice(); device && active)
        device->SetStageState(stage, state, value);
}

void TextureStageCache::SetColorMode(int preset) {
    if (preset == -1 || preset == colorMode) return;
    // The number is stored before the range check. A number past the table therefore becomes the
    // current mode while the stage states stay as they were.
    colorMode = preset;
    if (preset < 0 || preset >= int(std::size(colorPresets))) return;
    const Preset& p = colorPresets[preset];
    if (p.operation != keep) SetState(StageState::colorOperation, uint32_t(p.operation));
    if (p.argument1 != keep) SetState(StageState::colorArgument1, uint32_t(p.argument1));
    if (p.argument2 != keep) SetState(StageState::colorArgument2, uint32_t(p.argument2));
    if (p.argument0 != keep) SetState(StageState::colorArgument0, uint32_t(p.argument0));
}

void TextureStageCache::SetAlphaMode(int preset) {
    if (preset == -1 || preset == alphaMode) return;
    alphaMode = preset;
    if (preset < 0 || preset >= int(std::size(alphaPresets))) return;
    const Preset& p = alphaPresets[preset];
    SetState(StageState::alphaOperation, uint32_t(p.operation));
    if (p.argument1 != keep) SetState(StageState::alphaArgument1, uint32_t(p.argument1));
    if (p.argument2 != keep) SetState(StageState::alphaArgument2, uint32_t(p.argument2));
}

void TextureStageCache::SetTexCoordIndex(int index) {
    if (index != -1) SetState(StageState::texcoordIndex, uint32_t(index));
}

void TextureStageCache::Reset(int stageNumber) {
    stage = stageNumber;
    std::fill(std::begin(values), std::end(values), 0u);
    // No preset has the number -1, so both calls below run in full. Had the old numbers stayed, a
    // stage already on colour preset 4 would return early and keep the zeros just filled in.
    colorMode = alphaMode = -1;
    SetColorMode(4);
    SetAlphaMode(2);
}

void TextureStageCache::Disable() {
    SetColorMode(0);
    // Goes to SetState directly, so the operation is compared by value and not by preset number.
    // The mode is then set by hand to match, and a later SetAlphaMode(0) returns early.
    SetState(StageState::alphaOperation, platform::stageDisable);
    alphaMode = 0;
}

StagePresets BlendModeFactors(int mode, int defaultMode) {
    constexpr StagePresets presets[] = {{0, 0}, {1, 3}, {2, 7}, {4, 2},  {0, 0}, {17, 2},
                                        {4, 2}, {6, 4}, {1, 2}, {16, 2}, {2, 2}, {18, 2}};
    // Mode 0 stands for the caller's default. With mode 0 and default 3 the result is {4, 2}; a
    // number outside 0 to 11, negative ones included, gives a default-built StagePresets.
    if (mode == 0) mode = defaultMode;
    return mode >= 0 && mode < int(std::size(presets)) ? presets[mode] : StagePresets();
}

// --- samplers -------------------------------------------------------------------------------------

void SamplerCache::Send(SamplerState state, uint32_t value) {
    if (platform::GraphicsDevice* device = GetDevice()) device->SetSamplerState(sampler, state, value);
}

void SamplerCache::SetTexture(Texture* newTexture) {
    // Compares textures, not their images: if a bound texture gets a new image, the device hears
    // of it only after the sampler has been cleared or given another texture.
    if (newTexture == texture) return;
    const uint32_t bit = 1u << sampler;
    // The mask in each texture has one bit per sampler that holds it, so the old texture must lose
    // its bit before the pointer is replaced. For sampler 3 the bit is 8.
    if (texture) texture->samplerMask &= ~bit;
    texture = newTexture;
    if (texture) texture->samplerMask |= bit;
    if (platform::GraphicsDevice* device = GetDevice())
        device->SetTexture(sampler, texture ? GetImage(*texture, texture->Has(Texture::managedTexture)
                                                                     ? Texture::managedTexture
                                                                     : Texture::videoTexture)
                                            : nullptr);
}

void SamplerCache::SetFilter(int mode) {
    // Point filtering is sent again even when it is already recorded; the other modes are skipped
    // when unchanged.
    if (mode == filter && mode != pointFilter) return;
    filter = mode;
    if (mode < pointFilter || mode > anisotropic) return;
    using namespace platform;
    const uint32_t flags = renderDevice ? renderDevice->flags : 0;
    const auto smooth = [&](DeviceFlag canFilter) {
        return mode == pointFilter                          ? filterPoint
               : mode == anisotropic && (flags & canFilter) ? filterAnisotropic
                                                            : filterLinear;
    };
    // The mip filter is also written by SetMipMode, which has a separate record, so whichever of
    // the two sends last decides. Bilinear gives linear within a level and point between levels;
    // anisotropic gives linear between levels, and falls back to linear within them where the
    // device lacks the flag.
    Send(SamplerState::mip, mode == pointFilter ? filterNone : mode == bilinear ? filterPoint : filterLinear);
    Send(SamplerState::minification, smooth(anisotropicMinification));
    Send(SamplerState::magnification, smooth(anisotropicMagnification));
}

void SamplerCache::SetMipMode(int mode) {
    // Modes above 2 are refused before anything is stored. Of the rest, 1 and 2 both give linear,
    // while 0 and below turn mip levels off.
    if (mode == mipMode || mode > 2) return;
    mipMode = mode;
    Send(SamplerState::mip, mode > 0 ? platform::filterLinear : platform::filterNone);
}

void SamplerCache::SetAddress(SamplerState state, int& stored, int mode) {
    // An unknown mode becomes wrap and is sent without a comparison, even if wrap is already
    // recorded.
    if (mode == unknownAddress) {
        stored = wrap;
        Send(state, platform::addressWrap);
        return;
    }
    if (mode == stored || mode < wrap || mode > border) return;
    stored = mode;
    // Indexed by the mode itself, so the entries must stay in the order of the mode numbers. The
    // range check above keeps the index inside the table.
    constexpr uint32_t modes[] = {platform::addressWrap, platform::addressClamp, platform::addressMirror,
                                  platform::addressBorder};
    Send(state, modes[mode]);
    if (mode == border) Send(SamplerState::borderColor, 0xFFFFFFFF);
}

void SamplerCache::SetLodBias(float bias) {
    if (bias == lodBias) return;
    lodBias = bias;
    // The device takes each state as a 32-bit word, so the float's bits are passed unchanged: 0.5
    // is sent as 0x3F000000. A numeric conversion would give 0.
    Send(SamplerState::lodBias, std::bit_cast<uint32_t>(bias));
}
void SamplerCache::SetMaxMipLevel(int level) {
    if (level == maxMipLevel) return;
    maxMipLevel = level;
    Send(SamplerState::maxMipLevel, uint32_t(level));
}
void SamplerCache::SetMaxAnisotropy(int value) {
    if (value == maxAnisotropy) return;
    maxAnisotropy = value;
    Send(SamplerState::maxAnisotropy, uint32_t(value));
}
void SamplerCache::SetSRGB(bool on) {
    if (on == srgb) return;
    srgb = on;
    Send(SamplerState::srgbTexture, on);
}

void SamplerCache::Init(int number, float bias, bool srgbRead) {
    if (!GetDevice()) return;
    // Has to come before the new number is stored, because the bit in the texture's mask is worked
    // out from the old one.
    ClearTexture();
    sampler = number;
    SetFilter(trilinear);
    SetMipMode(0);
    SetAddressU(wrap);
    SetAddressV(wrap);
    SetAddressW(clamp);
    // These two values are only recorded here; SetLodBias and SetSRGB send once they are given
    // something different.
    lodBias = bias;
    srgb = srgbRead;
}

void SamplerCache::Setup(int number, bool srgbRead) {
    // The texture is let go first, since the assignment below wipes the pointer to it and its mask
    // bit could no longer be cleared.
    ClearTexture();
    *this = SamplerCache();
    Init(number, 0, srgbRead);
    // Sent directly, because SetAddress drops a mode that equals the stored one, and a fresh cache
    // may already hold clamp.
    Send(SamplerState::addressW, platform::addressClamp);
}
