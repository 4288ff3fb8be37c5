// Render states, blending, the textures and samplers of materials, and fog: each sent only when it changes.
#include <bit>

#include "render/renderdevice.h"
#include "render/textures/texturestage.h"
#include "scene/material.h"
#include "scene/scene.h"

using platform::RenderState;

void RenderDevice::SetRenderState(RenderState state, uint32_t value) {
    // Without a device nothing is recorded either, unlike in the texture stage cache, so a value
    // set too early has to be set again.
    if (!drawing || renderStates[size_t(state)] == value) return;
    renderStates[size_t(state)] = value;
    drawing->SetState(state, value);
}
void RenderDevice::SetRenderState(RenderState state, float value) {
    // Floats are compared as bits too: 1.0 is kept as 0x3F800000, and 0.0 and -0.0 count as
    // different values.
    SetRenderState(state, std::bit_cast<uint32_t>(value));
}
uint32_t RenderDevice::GetRenderState(RenderState state) const {
    return drawing ? renderStates[size_t(state)] : 0;
}

void RenderDevice::SetCullMode(platform::CullMode mode) {
    // A second record on top of renderStates. Setting RenderState::cullMode directly would leave
    // it behind, and the next call with the old mode would be dropped here.
    if (!drawing || mode == cullMode) return;
    cullMode = mode;
    SetRenderState(RenderState::cullMode, mode);
}

void RenderDevice::SetColorWriteMask(uint32_t mask) {
    if (!drawing) return;
    colorWriteMask = mask;
    // The device gets the low four bits, one for each colour channel, while the whole mask is kept
    // for GetColorWriteMask: 0x1F is sent as 15 and read back as 0x1F.
    SetRenderState(RenderState::colorWrite, mask & 15);
}
uint32_t RenderDevice::GetColorWriteMask() const { return drawing ? colorWriteMask : 15; }

void RenderDevice::SetBlendMode(uint32_t wanted, uint32_t word, uint32_t reference) {
    if (!drawing) return;
    // A blend word holds the source factor in its low 16 bits and the destination factor in its
    // high 16. Going from 0x00010002 to 0x00010005, the exclusive or is 7, so only the source
    // factor is sent, as 5.
    const auto setFactors = [&](uint32_t to) {
        if ((to ^ blendWord) & 0xFFFF) SetRenderState(RenderState::sourceBlend, to & 0xFFFF);
        if ((to ^ blendWord) >> 16) SetRenderState(RenderState::destinationBlend, to >> 16);
        blendWord = to;
    };
    const uint32_t changed = wanted ^ blendMode, added = wanted & changed;
    if (changed & alphaBlending) {
        SetRenderState(RenderState::alphaBlend, (wanted & alphaBlending) ? 1u : 0u);
        setFactors(wanted & alphaBlending ? word : opaqueBlend);
    }
    if (changed & alphaTest) SetRenderState(RenderState::alphaTest, wanted & alphaTest);
    // Runs after the alpha step and so replaces its factors with one and one. When additive goes
    // away, blending is switched off only if alpha blending isn't wanted either.
    if (added & additiveBlending) {
        SetRenderState(RenderState::alphaBlend, 1u);
        setFactors(BlendWord(platform::blendOne, platform::blendOne));
    } else if ((changed & additiveBlending) && !(wanted & alphaBlending)) {
        SetRenderState(RenderState::alphaBlend, 0u);
        setFactors(opaqueBlend);
    }
    // Shading reacts only to flags that were just added; clearing a flag leaves the shade mode
    // alone. If both kinds are added in one call, the gouraud line below comes last and wins.
    if (added & (flatShading | alsoFlatShading))
        SetRenderState(RenderState::shadeMode, uint32_t(platform::shadeFlat));
    if (added & gouraudShading) SetRenderState(RenderState::shadeMode, uint32_t(platform::shadeGouraud));
    if ((wanted & alphaTest) && reference != blendAlphaReference) {
        SetRenderState(RenderState::alphaReference, reference);
        blendAlphaReference = reference;
    }
    // Catches a new word while the flags stay the same, and restores the word when additive has
    // ended but alpha goes on. With both flags set, word has the last say over one and one.
    if ((wanted & alphaBlending) && word != blendWord) setFactors(word);
    blendMode = wanted;
}

void RenderDevice::BindMaterialTextures(Material& material, MeshPart* part, bool singleStage, int first,
                                        int count) {
    if (!drawing) return;
    if (singleStage)
        count = 1;
    else if (count == 0)  // as many as the shader reads
        count = currentPass.pixel && !currentPass.pixel->stages.empty()
                    ? int(currentPass.pixel->stages.size())
                    : PixelShader::maxStages;
    // Stage and sampler share the index: first 2 and count 3 fill samplers 2, 3 and 4. The first
    // stage the material lacks ends the loop, while a stage without a texture only clears its
    // sampler.
    for (int i = first; i < first + count && i < int(samplers.size()); ++i) {
        TextureStage* stage = material.GetStage(i);
        if (!stage) break;
        SamplerCache& sampler = samplers[size_t(i)];
        Texture* texture = material.GetStageTexture(part, *stage);
        if (!texture) {
            sampler.ClearTexture();
            continue;
        }
        // The load must come first, because SetTexture hands the device the image that the texture
        // has at that moment.
        if (LoadTextureToVideo(texture)) sampler.SetTexture(texture);
        sampler.SetMipMode(stage->mipMode);
        sampler.SetLodBias(lodBias + (singleStage ? stage->mipBias : stage->lodBias));
        // A stage's own anisotropy goes before the general one that SetTextureFilter left in
        // textureFilter. Either being nonzero selects the anisotropic filter, unless the stage
        // asks for bilinear.
        const int anisotropy = stage->anisotropy != 0 ? int(stage->anisotropy) : textureFilter;
        sampler.SetMaxAnisotropy(anisotropy);
        sampler.SetFilter(stage->bilinear   ? SamplerCache::bilinear
                          : anisotropy != 0 ? SamplerCache::anisotropic
                                            : SamplerCache::trilinear);
        sampler.SetAddressU(stage->addressU);
        sampler.SetAddressV(stage->addressV);
        sampler.SetAddressW(stage->addressW);
        sampler.SetSRGB(texture->srgb && (flags & srgbDrawing) && !singleStage);
    }
}

void RenderDevice::SetTextureFilter(int level, int sampler) {
    if (!drawing) return;
    const bool mips = (flags & linearMips) != 0;
    // With linear mips and a maximum of 8, level 16 gives anisotropic at 8 and level 1 gives
    // trilinear at 1. Without linear mips, each level from 1 up gives trilinear at 0.
    int filter = SamplerCache::trilinear, anisotropy = 0;
    if (level < 0)
        filter = SamplerCache::pointFilter;
    else if (level == 0)
        filter = SamplerCache::bilinear, anisotropy = 1;
    else if (level == 1)
        anisotropy = mips ? 1 : 0;
    else if (mips)
        filter = SamplerCache::anisotropic, anisotropy = std::min(level, maxAnisotropy);
    for (int i = 0; i < int(samplers.size()); ++i)
        if (sampler < 0 || sampler == i) {
            samplers[size_t(i)].SetFilter(filter);
            samplers[size_t(i)].SetMaxAnisotropy(anisotropy);
        }
    // Stored even if only one sampler was changed, so it also applies to the stages that
    // BindMaterialTextures binds later.
    textureFilter = anisotropy;
    textureFilterLevel = level;
}

void RenderDevice::SetLodBias(float bias) {
    // Only remembered here; BindMaterialTextures adds it to each stage's own bias, so samplers
    // already bound keep theirs until then.
    if (drawing) lodBias = bias;
}

void RenderDevice::ResetSamplerStates() {
    if (!drawing) return;
    for (SamplerCache& sampler : samplers) sampler.ClearTexture();
}

void RenderDevice::SetFog(const Scene& scene) {
    if (!drawing) return;
    fog.mode = scene.GetFogMode();
    fog.enabled = fog.mode != Scene::fogNone;
    // With fog off, the colour, range and density keep the values of the last scene that had fog,
    // so enabled has to be looked at first.
    if (!fog.enabled) return;
    fog.color = scene.GetFogColorRGB();
    fog.start = scene.GetFogIn(), fog.end = scene.GetFogOut();
    fog.density = scene.GetFogDensity();
}
