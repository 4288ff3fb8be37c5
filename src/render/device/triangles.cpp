// Draws of a run of triangles with one shader, as fonts and overlay polygons need them.
#include "render/renderdevice.h"

namespace {

// Bits of the callers' blend flags.
constexpr uint32_t blended = 0x20, extraBlendBit = 0x40;
// Bits of the callers' texture flags. The two for addressing clamp when they are set.
constexpr uint32_t alphaTexture = 0x80, clampU = 0x400, clampVW = 0x800, pointFiltered = 0x400000;

void SetAddressing(SamplerCache& sampler, uint32_t textureFlags) {
    // 0x400 alone clamps U and wraps V and W, which share one flag.
    const int u = textureFlags & clampU ? SamplerCache::clamp : SamplerCache::wrap;
    const int v = textureFlags & clampVW ? SamplerCache::clamp : SamplerCache::wrap;
    sampler.SetAddressU(u);
    sampler.SetAddressV(v);
    sampler.SetAddressW(v);
}

}  // namespace

void RenderDevice::DrawTexturedTriangles(const TriangleDraw& draw, Texture* texture, uint32_t textureFlags) {
    // Without a texture both spans are empty, which leads DrawIndexedTriangles to its branch for
    // untextured triangles. The spans point at this method's parameters and are valid only during
    // the call.
    const size_t count = texture ? 1 : 0;
    DrawIndexedTriangles(draw, {&texture, count}, {&textureFlags, count},
                         draw.blendFlags & blended ? translucentBlend : opaqueBlend);
}

// Sets up one stage and sampler for each texture, then the blending, the shader's first pass and
// the buffer, and draws. The depth test is changed for the draw and put back on both ways out
// after that. A draw without shader, passes or buffer is dropped before any state changes.
void RenderDevice::DrawIndexedTriangles(const TriangleDraw& draw, std::span<Texture* const> textures,
                                        std::span<const uint32_t> textureFlags, uint32_t blendWord) {
    if (!drawing || !draw.shader || !draw.buffer || draw.shader->passes.empty()) return;
    const bool inWorld = draw.buffer->kinds & worldVertices;
    const uint32_t depthTestBefore = GetRenderState(platform::RenderState::depthTest);
    // Vertices in the world are tested against the depth buffer; others, as for overlays, are
    // drawn over what is there.
    SetRenderState(platform::RenderState::depthTest, inWorld ? 1u : 0u);

    const bool isBlended = draw.blendFlags & blended;
    uint32_t blend =
        gouraudShading | (isBlended ? alphaBlending : 0u) | (draw.blendFlags & extraBlendBit ? 0x400u : 0u);
    const int count = int(std::min({textures.size(), size_t(PixelShader::maxStages)}));
    const PixelShader* const pixel = draw.shader->passes[0].pixel;
    for (int i = 0; i < count; ++i) {
        Texture* const texture = textures[size_t(i)];
        // A null texture counts as loaded and passes; a real one that can't be loaded cancels the
        // whole draw.
        if (!LoadTextureToVideo(texture)) {
            SetRenderState(platform::RenderState::depthTest, depthTestBefore);
            return;
        }
        // The texture's own alpha flag is joined with the caller's flags, and a texture beyond the
        // end of textureFlags gets 0 for the latter.
        const uint32_t stageFlags = (texture ? texture->flags & alphaTexture : 0u) |
                                    (size_t(i) < textureFlags.size() ? textureFlags[size_t(i)] : 0u);
        TextureStageCache& stage = GetTextureStage(i);
        // Only a shader of level 1 takes the presets from its own stages; otherwise the colour is
        // modulated.
        const bool byShader = draw.shader->level == 1 && pixel && size_t(i) < pixel->stages.size();
        const StagePresets presets = byShader ? BlendModeFactors(pixel->stages[size_t(i)].blend)
                                              : StagePresets{.color = ColorPreset::modulate};
        stage.SetColorMode(presets.color);
        stage.SetAlphaMode(presets.alpha);
        if (stageFlags & alphaTexture) stage.SetAlphaMode(AlphaPreset::texture), blend |= alphaTest;
        // This must follow the line above: for a blended draw modulation replaces the texture's
        // alpha, while the alphaTest bit stays set.
        if (isBlended) stage.SetAlphaMode(AlphaPreset::modulate);
        stage.SetTexCoordIndex(i);
        SamplerCache& sampler = GetSampler(i);
        sampler.SetTexture(texture);
        SetAddressing(sampler, stageFlags);
        sampler.SetFilter(stageFlags & pointFiltered ? SamplerCache::pointFilter : SamplerCache::trilinear);
        sampler.SetSRGB(false);
    }
    if (count == 0) {
        GetTextureStage(0).SetColorMode(ColorPreset::disabled);
        if (isBlended) GetTextureStage(0).SetAlphaMode(AlphaPreset::modulate);
    }
    // In Direct3D's fixed pipeline a disabled stage ends the chain, so stages left over from
    // earlier draws have no effect. Stage 0 stays on without textures, as it was set up just
    // above.
    GetTextureStage(std::max(count, 1)).Disable();
    SetBlendMode(blend, blendWord, draw.alphaReference);

    const ShaderPass pass = SelectShaderPass(*draw.shader, 0);
    SetVertexBuffers(draw.buffer);
    if (!inWorld) {
        if (pass.vertex) ApplyVertexConstants(*pass.vertex, nullptr, nullptr);
        if (pass.pixel) ApplyPixelConstants(*pass.pixel, nullptr, nullptr);
    }
    // The last argument counts triangles, not vertices: a quad is a fan with fanCount 2, or a list
    // of 6 vertices, 6 / 3 = 2. Vertices left over from a division by three aren't drawn.
    if (draw.fanCount > 0)
        drawing->Draw(platform::Primitive::triangleFan, draw.firstVertex, draw.fanCount);
    else
        drawing->Draw(platform::Primitive::triangles, draw.firstVertex, draw.vertexCount / 3);

    // Point filtering from this draw must not carry over to the next user of these samplers.
    for (int i = 0; i < count; ++i) {
        GetTextureStage(i).SetTexCoordIndex(i);
        GetSampler(i).SetFilter(SamplerCache::trilinear);
    }
    SetRenderState(platform::RenderState::depthTest, depthTestBefore);
}
