// The textures of a material and how they are sampled: filters, anisotropy, addressing, bias of the levels.
#include "render/renderdevice.h"
#include "render/textures/texturestage.h"
#include "scene/material.h"

// Sets up the samplers for a draw: a material's stages hand their texture, filter, anisotropy,
// bias and addressing to the sampler of the same index. The device-wide choices of
// SetTextureFilter and SetLodBias come in here. A stage with no anisotropy of its own falls back
// on textureFilter, and lodBias is added to the stage's own bias. Without a drawing device these
// methods return at once and change nothing.
void RenderDevice::BindMaterialTextures(Material& material, MeshPart* part, bool singleStage, int first,
                                        int count) {
    if (!drawing) return;
    if (singleStage)
        count = 1;
    else if (count == 0)  // as many as the shader reads
        count = currentPass.pixel && !currentPass.pixel->stages.empty()
                    ? int(currentPass.pixel->stages.size())
                    : PixelShader::maxStages;
    for (int i = first; i < first + count && i < int(samplers.size()); ++i) {
        TextureStage* stage = material.GetStage(i);
        // A missing stage ends the loop, whereas a stage without a texture empties its sampler, so
        // that nothing bound by an earlier draw shows through.
        if (!stage) break;
        SamplerCache& sampler = samplers[size_t(i)];
        Texture* texture = material.GetStageTexture(part, *stage);
        if (!texture) {
            sampler.ClearTexture();
            continue;
        }
        if (LoadTextureToVideo(texture)) sampler.SetTexture(texture);
        sampler.SetMipMode(stage->mipMode);
        sampler.SetLodBias(lodBias + (singleStage ? stage->mipBias : stage->lodBias));
        const int anisotropy = stage->anisotropy != 0 ? int(stage->anisotropy) : textureFilter;
        sampler.SetMaxAnisotropy(anisotropy);
        // Bilinear wins even where an anisotropy is given; trilinear remains for a stage when both
        // its own value and textureFilter are 0.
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
    int filter = SamplerCache::trilinear, anisotropy = 0;
    // With linearMips set and maxAnisotropy 4, level 8 gives anisotropic filtering at 4. Without
    // linearMips the same level stays trilinear with anisotropy 0.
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
    textureFilter = anisotropy;
    textureFilterLevel = level;
}

// No sampler is touched here: the new bias counts from the next BindMaterialTextures on.
void RenderDevice::SetLodBias(float bias) {
    if (drawing) lodBias = bias;
}

void RenderDevice::ResetSamplerStates() {
    if (!drawing) return;
    for (SamplerCache& sampler : samplers) sampler.ClearTexture();
}
