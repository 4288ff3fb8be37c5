// Particles, as smoke, dust and rain are made of, drawn with a shader of their own.
#include "render/renderdevice.h"
#include "scene/scene.h"

using platform::RenderState;

void RenderDevice::DrawParticleSystem(View& view, ParticleSystem& system) {
    if (!drawing || !system.shader) return;
    MeshPart& part = system.part;
    constexpr uint32_t halfReference = 63;
    uint32_t blendFlags = 0, word = opaqueBlend;
    TextureStage* stage = part.material ? part.material->GetStage(0) : nullptr;
    if (Texture* texture = stage ? part.material->GetStageTexture(&part, *stage) : nullptr) {
        if (!LoadTextureToVideo(texture)) return;
        blendFlags = gouraudShading | (system.flags & ParticleSystem::oneSided ? 0u : 4u);
        if (texture->Has(Texture::stageAlpha)) blendFlags |= alphaTest;
        if (part.material->flags & Material::blended) blendFlags |= alphaBlending, word = translucentBlend;
        SamplerCache& sampler = GetSampler(0);
        sampler.SetTexture(texture);
        sampler.SetAddressU(SamplerCache::wrap);
        sampler.SetAddressV(SamplerCache::wrap);
    }
    constexpr float towardsView = -0.8f;
    const bool biased = system.flags & ParticleSystem::depthBiased;
    if (biased) SetRenderState(RenderState::depthBias, towardsView);
    SetBlendMode(blendFlags, word, halfReference);
    GetSampler(1).ClearTexture();
    const ShaderPass pass = SelectShaderPass(*system.shader, 0);
    BindMeshPartStreams(part);
    if (pass.vertex) ApplyVertexConstants(*pass.vertex, &view, &part);
    const int particles =
        std::min(system.ActiveCount(), part.vertexCount / std::max(system.verticesPerParticle, 1));
    const int base = part.vertexBuffer ? std::max(part.vertexBuffer->fill - part.vertexCount, 0) : 0;
    drawing->DrawIndexed(platform::Primitive::triangles, base, particles * system.verticesPerParticle,
                         part.startIndex, particles * system.indicesPerParticle / 3);
    if (biased) SetRenderState(RenderState::depthBias, 0.0f);
}
