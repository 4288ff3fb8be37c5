/*
 * Translates blend presets, filter modes and address modes into device states, and remembers what
 * was set to leave out repeated calls. For a stage, a preset picks a table row whose operation and
 * arguments go through SetState, which records each value and forwards it if the stage is active.
 * For a sampler, the setters record the mode and pass the device's value to Send. The record is
 * updated even when there is no device, so it must be started afresh with Reset or Setup when it
 * no longer matches the device. Bound textures also carry a mask of the samplers that hold them,
 * which SetTexture keeps up to date.
 */
#include "render/device/samplerstates.h"

#include <bit>

#include "render/renderdevice.h"
#include "render/textures/textureresources.h"

using platform::SamplerState;
using platform::StageState;

namespace {

constexpr int keep = -1;  // an argument that a preset leaves as it is

// Arguments that a row leaves out stay at keep, so a row such as stageSelect1 with one argument
// does not touch the others.
struct Preset {
    int operation, argument1 = keep, argument2 = keep, argument0 = keep;
};
// The replicate flag spreads the diffuse alpha over all channels. As argument 0 of the lerp it is
// the weight of argument 1: an alpha of 0.25 gives a quarter of the current colour and three
// quarters of the texture.
constexpr int alphaOfDiffuse = platform::argumentDiffuse | platform::argumentAlphaReplicate;

// The preset's value is the index, from disabled at 0 to blendByDiffuseAlpha at 7. The value
// unchanged is -1 and has no row, so SetColorMode must return before the lookup.
constexpr Preset colorPresets[] = {
    // in the order of `ColorPreset`
    {platform::stageDisable},
    {platform::stageSelect1, platform::argumentTexture},
    {platform::stageAdd, platform::argumentTexture, platform::argumentCurrent},
    {platform::stageModulate, platform::argumentTexture, platform::argumentCurrent},
    {platform::stageModulate, platform::argumentTexture, platform::argumentFactor},
    {platform::stageMultiplyAdd, platform::argumentTexture, platform::argumentTexture,
     platform::argumentDiffuse},
    {platform::stageBlendFactorAlpha, platform::argumentTexture, platform::argumentCurrent},
    {platform::stageLerp, platform::argumentCurrent, platform::argumentTexture, alphaOfDiffuse},
};
// SetAlphaMode sends only arguments 1 and 2, so an argument0 written in a row here would have no
// effect.
constexpr Preset alphaPresets[] = {
    // in the order of `AlphaPreset`
    {platform::stageDisable},
    {platform::stageSelect1, platform::argumentTexture},
    {platform::stageModulate, platform::argumentTexture, platform::argumentCurrent},
    {platform::stageSelect1, platform::argumentFactor},
    {platform::stageSelect1, platform::argumentCurrent},
};

}  // namespace

// --- texture stages -------------------------------------------------------------------------------

void TextureStageCache::SetState(StageState state, uint32_t value) {
    if (values[size_t(state)] == value) return;
    // The value is recorded for an inactive stage too, and setting the same value again later is
    // then skipped.
    values[size_t(state)] = value;
    if (platform::GraphicsDevice* device = GetGraphicsDevice(); device && active)
        device->SetStageState(stage, state, value);
}

void TextureStageCache::SetColorMode(ColorPreset preset) {
    // Only the mode is compared. Arguments changed directly through SetState are not restored by
    // setting the same preset again.
    if (preset == ColorPreset::unchanged || preset == colorMode) return;
    colorMode = preset;
    const Preset& p = colorPresets[size_t(preset)];
    SetState(StageState::colorOperation, uint32_t(p.operation));
    if (p.argument1 != keep) SetState(StageState::colorArgument1, uint32_t(p.argument1));
    if (p.argument2 != keep) SetState(StageState::colorArgument2, uint32_t(p.argument2));
    if (p.argument0 != keep) SetState(StageState::colorArgument0, uint32_t(p.argument0));
}

void TextureStageCache::SetAlphaMode(AlphaPreset preset) {
    if (preset == AlphaPreset::unchanged || preset == alphaMode) return;
    alphaMode = preset;
    const Preset& p = alphaPresets[size_t(preset)];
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
    // Both modes must be unchanged before the presets are set. A stage that was already at
    // modulate would otherwise return early and keep the zeroed values.
    colorMode = ColorPreset::unchanged, alphaMode = AlphaPreset::unchanged;
    SetColorMode(ColorPreset::modulate);
    SetAlphaMode(AlphaPreset::modulate);
}

void TextureStageCache::Disable() {
    SetColorMode(ColorPreset::disabled);
    SetState(StageState::alphaOperation, platform::stageDisable);
    // SetState does not know the mode, so it is written by hand. Without this, a later
    // SetAlphaMode with the earlier preset would be skipped and the alpha would stay disabled.
    alphaMode = AlphaPreset::disabled;
}

StagePresets BlendModeFactors(int mode) {
    using Color = ColorPreset;
    using Alpha = AlphaPreset;
    // The blend operation is the index: 7 gives modulateFactor with the alpha factor. For -1 or
    // 12, outside the twelve rows, both presets come back as unchanged and the setters ignore
    // them.
    constexpr StagePresets presets[] = {
        {Color::disabled, Alpha::disabled}, {Color::texture, Alpha::texture},
        {Color::add, Alpha::before},        {Color::modulate, Alpha::modulate},
        {Color::disabled, Alpha::disabled}, {Color::blendByFactorAlpha, Alpha::modulate},
        {Color::modulate, Alpha::modulate}, {Color::modulateFactor, Alpha::factor},
        {Color::texture, Alpha::modulate},  {Color::squarePlusDiffuse, Alpha::modulate},
        {Color::add, Alpha::modulate},      {Color::blendByDiffuseAlpha, Alpha::modulate},
    };
    return mode >= 0 && mode < int(std::size(presets)) ? presets[mode] : StagePresets();
}

// --- samplers -------------------------------------------------------------------------------------

void SamplerCache::Send(SamplerState state, uint32_t value) {
    if (platform::GraphicsDevice* device = GetGraphicsDevice())
        device->SetSamplerState(sampler, state, value);
}

void SamplerCache::SetTexture(Texture* newTexture) {
    if (newTexture == texture) return;
    // Each sampler owns one bit of the mask, so a texture bound to samplers 0 and 3 has the mask
    // 9. The old texture loses this bit before the new one gains it.
    const uint32_t bit = 1u << sampler;
    if (texture) texture->samplerMask &= ~bit;
    texture = newTexture;
    if (texture) texture->samplerMask |= bit;
    if (platform::GraphicsDevice* device = GetGraphicsDevice())
        device->SetTexture(sampler, texture ? GetImage(*texture, texture->Has(Texture::managedTexture)
                                                                     ? Texture::managedTexture
                                                                     : Texture::videoTexture)
                                            : nullptr);
}

void SamplerCache::SetFilter(int mode) {
    // Point filtering is sent again even when it is already recorded; other modes are skipped when
    // repeated.
    if (mode == filter && mode != pointFilter) return;
    filter = mode;
    if (mode < pointFilter || mode > anisotropic) return;
    using namespace platform;
    // Without a render device no capability is known, and anisotropic filtering then becomes
    // linear.
    const uint32_t flags = renderDevice ? renderDevice->flags : 0;
    // Each direction is decided by its own flag: a device with only anisotropicMinification gets
    // anisotropic minification and linear magnification.
    const auto smooth = [&](DeviceFlag canFilter) {
        return mode == pointFilter                          ? filterPoint
               : mode == anisotropic && (flags & canFilter) ? filterAnisotropic
                                                            : filterLinear;
    };
    // SetMipMode writes this same state, so the later call that is not skipped decides how mip
    // levels are blended.
    Send(SamplerState::mip, mode == pointFilter ? filterNone : mode == bilinear ? filterPoint : filterLinear);
    Send(SamplerState::minification, smooth(anisotropicMinification));
    Send(SamplerState::magnification, smooth(anisotropicMagnification));
}

void SamplerCache::SetMipMode(int mode) {
    if (mode == mipMode || mode > 2) return;
    mipMode = mode;
    Send(SamplerState::mip, mode > 0 ? platform::filterLinear : platform::filterNone);
}

void SamplerCache::SetAddress(SamplerState state, int& stored, int mode) {
    // This value bypasses the comparison and sends wrap even if wrap is already recorded, which
    // brings the device back in line with the record.
    if (mode == unknownAddress) {
        stored = wrap;
        Send(state, platform::addressWrap);
        return;
    }
    if (mode == stored || mode < wrap || mode > border) return;
    stored = mode;
    // Indexed by AddressMode from wrap at 0 to border at 3; the range check above keeps other
    // numbers out.
    constexpr uint32_t modes[] = {platform::addressWrap, platform::addressClamp, platform::addressMirror,
                                  platform::addressBorder};
    Send(state, modes[mode]);
    if (mode == border) Send(SamplerState::borderColor, 0xFFFFFFFF);
}

void SamplerCache::SetLodBias(float bias) {
    if (bias == lodBias) return;
    lodBias = bias;
    // The device takes each state as 32 bits, so the float is passed by its bit pattern and not
    // converted: 1.0 is sent as 0x3F800000.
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
    if (!GetGraphicsDevice()) return;
    // The texture is released while sampler still holds the old number, because SetTexture uses it
    // for the mask bit and for the device call.
    ClearTexture();
    sampler = number;
    SetFilter(trilinear);
    SetMipMode(0);
    SetAddressU(wrap);
    SetAddressV(wrap);
    SetAddressW(clamp);
    // Bias and sRGB are only recorded here; they reach the device when a later setter call brings
    // a different value.
    lodBias = bias;
    srgb = srgbRead;
}

void SamplerCache::Setup(int number, bool srgbRead) {
    // Clearing must come before the assignment, which forgets the pointer and would leave this
    // sampler's bit set in the texture's mask.
    ClearTexture();
    *this = SamplerCache();
    Init(number, 0, srgbRead);
    // A new SamplerCache already records clamp for W, so SetAddressW in Init is skipped and the
    // device has to be told directly.
    Send(SamplerState::addressW, platform::addressClamp);
}
