// Draws of depth alone, for the depth target and the shadow maps, and of projected textures over the parts
// that they fall on.
#include "render/renderdevice.h"
#include "render/textures/texturestage.h"
#include "scene/effects/projector.h"
#include "scene/material.h"
#include "scene/scene.h"

using State = platform::RenderState;

namespace {

constexpr int passMatrixRegister = 40;  // vertex constant: the view or projector matrix of the pass
constexpr int castingBool = 1;

// Switches one vertex shader constant that outlasts the draw. Whoever turns it on must turn it off
// again, as both users below do at their end.
void SetCasting(bool on) { SetVertexShaderBoolConstants(castingBool, &on, 1); }

}  // namespace

void RenderDevice::DepthPrePass(Scene& scene, View& view, std::span<Shader* const> depthShaders,
                                Texture& target) {
    if (!drawing) return;
    SetRenderState(State::depthCompare, uint32_t(platform::compareLessEqual));
    SetRenderTarget(&target, &view);
    // Where no mesh is drawn, the target keeps the highest value in all channels.
    Clear(0xFFFFFFFF, nullptr, true);
    SetVertexShaderConstants(passMatrixRegister, view.viewProjection.Data(), 4);
    // Of these two registers the shaders read only the view's far distance.
    const float values[8] = {0, 0, view.farClip, 0, 0, 0, 0, 0};
    SetPixelShaderConstants(10, values, 2);
    // The first list is drawn without textures and the second with them. As blend is false, the
    // second one uses the alpha test.
    DrawDepthCasters(view, scene.prePassOther, scene.prePassPlain, depthShaders, false);
    SetRenderTarget(nullptr, &view);
}

// Draws the two lists with one shader each: the first of the pair for solid, the second for
// textured. Render states are left at fixed values at the end, not at those found on entry.
void RenderDevice::DrawDepthCasters(View& view, std::vector<Mesh*>& solid, std::vector<Mesh*>& textured,
                                    std::span<Shader* const> shaderPair, bool blend) {
    if (!drawing) return;
    // Material textures may repeat across a mesh, so both directions have to wrap.
    SamplerCache& sampler = GetSampler(0);
    sampler.SetAddressU(SamplerCache::wrap);
    sampler.SetAddressV(SamplerCache::wrap);
    SetRenderState(State::depthTest, 1u);
    SetZWrite(true);
    SetCasting(true);
    std::vector<Mesh*>* const lists[] = {&solid, &textured};
    for (size_t n = 0; n < std::size(lists); ++n) {
        // The pair may be shorter than two or hold nulls; a list without a shader is skipped.
        const Shader* const shader = n < shaderPair.size() ? shaderPair[n] : nullptr;
        if (lists[n]->empty() || !shader) continue;
        const bool withTextures = n == 1;
        // Solid meshes need neither blending nor the alpha test. Textured ones use one of the two,
        // so that the alpha of their textures shapes what is drawn.
        if (!withTextures)
            SetBlendMode(gouraudShading, 0, 127);
        else if (blend)
            SetBlendMode(gouraudShading | alphaBlending, translucentBlend, 63);
        else
            SetBlendMode(gouraudShading | alphaTest, 0, 63);
        // Casters are drawn with the opposite culling to the one set again after the loop.
        SetCullMode(platform::cullCounterClockwise);
        DrawDepthList(view, *lists[n], *shader, withTextures);
    }
    sampler.SetLodBias(0);
    SetCullMode(platform::cullClockwise);
    SetRenderState(State::depthCompare, uint32_t(platform::compareLessEqual));
    SetCasting(false);
}

// Sorts the caller's own list, so its order is changed on return. The shader must have at least
// one pass.
void RenderDevice::DrawDepthList(View& view, std::vector<Mesh*>& meshes, const Shader& shader,
                                 bool withTextures) {
    // Meshes that share a buffer follow each other.
    std::sort(meshes.begin(), meshes.end(), [](const Mesh* a, const Mesh* b) {
        // For pointers to unrelated objects std::greater guarantees a total order, which the sort
        // needs; the bare operator does not.
        return std::greater<>()(a->vertexBuffer, b->vertexBuffer);
    });
    SelectShaderPass(shader, 0);
    for (Mesh* const mesh : meshes) {
        if (!CreateMeshBuffers(*mesh)) continue;
        for (MeshPart& part : mesh->parts) {
            // Comes before the test for a vertex buffer, since a deformable part gets its current
            // vertices here.
            if (part.flags & MeshPart::deformable) CreateMeshPartBuffers(part, refillDynamic);
            if (!part.vertexBuffer) continue;
            // The choice starts anew for each part, so a vertex shader taken from one part's own
            // shader does not carry over to the next.
            VertexShader* vertex = shader.passes[0].vertex;
            // A part whose own shader moves its vertices casts the shadow of the moved ones.
            if (part.shader && !part.shader->passes.empty() &&
                part.shader->passes[0].vertex->constants & userDefinedConstants)
                vertex = part.shader->passes[0].vertex;
            SetVertexShader(vertex);
            if (vertex->callback) vertex->callback(*vertex, &view, &part);
            ApplyVertexConstants(*vertex, &view, &part, viewProjConstants);
            if (withTextures && part.material) BindMaterialTextures(*part.material, &part, true);
            BindMeshPartStreams(part);
            DrawPart(part, part.baseVertex);
        }
    }
}

// Adds the picture of each projector to a part, one draw per projector, with blending that keeps
// what is there. The list of projectors is emptied at the end, so it must be filled again before
// the next draw.
void RenderDevice::DrawMeshPartProjectors(MeshPart& part, int baseVertex, int sampler) {
    if (part.projectors.empty() || !drawing || !part.material) return;
    SamplerCache& cache = GetSampler(sampler);
    // The loop clamps the sampler, so the address modes are kept here and put back at the end. The
    // texture is not put back.
    const int addressU = cache.GetAddressU(), addressV = cache.GetAddressV(), addressW = cache.GetAddressW();
    const uint32_t blendBefore[] = {GetRenderState(State::alphaBlend), GetRenderState(State::sourceBlend),
                                    GetRenderState(State::destinationBlend)};
    const bool blendedMaterial = part.material->flags & Material::blended;
    uint32_t source = platform::blendSourceAlpha;
    if (!blendedMaterial) {
        // With the inverse destination colour the sum cannot pass 1: 0.5 over 0.8 gives 0.5 * 0.2
        // + 0.8 = 0.9. On the offscreen target the source is multiplied by itself instead: 0.25 +
        // 0.8 = 1.05.
        source =
            IsOffscreenTargetActive() ? platform::blendSourceColor : platform::blendInverseDestinationColor;
        SetRenderState(State::alphaBlend, 1u);
    }
    SetRenderState(State::sourceBlend, source);
    SetRenderState(State::destinationBlend, uint32_t(platform::blendOne));
    constexpr int lightRegister = 2, filterRegister = 9, projectorRegister = 10;
    float light[4], filter[4];
    // Both registers are read first because the passes overwrite them.
    GetPixelShaderConstants(lightRegister, light, 1);
    GetPixelShaderConstants(filterRegister, filter, 1);
    filter[3] = 1;
    SetPixelShaderConstants(filterRegister, filter, 1);
    const bool on = true, off = false;
    SetCasting(true);
    SetPixelShaderBoolConstants(0, &on, 1);
    for (const MeshPart::Projection& projection : part.projectors) {
        const Projector& projector = *projection.projector;
        Texture* const texture = projector.stage ? projector.stage->GetTexture(0) : nullptr;
        if (!projector.view || !texture || !LoadTextureToVideo(texture)) continue;
        cache.SetTexture(texture);
        cache.SetAddressU(SamplerCache::clamp);
        cache.SetAddressV(SamplerCache::clamp);
        cache.SetAddressW(SamplerCache::clamp);
        SetVertexShaderConstants(passMatrixRegister, projector.view->viewProjection.Data(), 4);
        const Vec3& place = projector.worldPosition;
        // Negated, so that adding it to a point in the world gives the vector from the projector
        // to that point.
        const float position[] = {-place.x, -place.y, -place.z, 1};
        const float values[] = {projector.intensity, projector.view->farClip, 0, 0};
        SetPixelShaderConstants(lightRegister, position, 1);
        SetPixelShaderConstants(projectorRegister, values, 1);
        // A projector from the scene file covers the whole part; for the others only the triangles
        // listed in the projection are drawn.
        if (projector.flags & Projector::fromSceneFile) {
            DrawPart(part, baseVertex);
            continue;
        }
        const int count = int(projection.indices.size());
        const IndexRange range = AllocDynamicIndices(nullptr, 0, count);
        if (!range || count == 0) continue;
        // The range counts from the start of the buffer, while data points to the start of the
        // lock: first 600 with a lock at 512 means offset 88.
        std::copy(projection.indices.begin(), projection.indices.end(),
                  range.buffer->data + (range.first - range.buffer->lockStart));
        UnlockIndexBuffer(*range.buffer);
        SetIndexBuffer(range.buffer);
        drawing->DrawIndexed(platform::Primitive::triangles, baseVertex, part.vertexCount, range.first,
                             count / 3);
        // The part's own indices have to be bound again, because a later projector may draw the
        // whole part.
        SetIndexBuffer(part.indexBuffer);
    }
    SetRenderState(State::alphaBlend, blendBefore[0]);
    SetRenderState(State::sourceBlend, blendBefore[1]);
    SetRenderState(State::destinationBlend, blendBefore[2]);
    cache.SetAddressU(addressU);
    cache.SetAddressV(addressV);
    cache.SetAddressW(addressW);
    SetCasting(false);
    SetPixelShaderBoolConstants(0, &off, 1);
    // The fourth component was 1 during the passes. Both registers go back with it at 0, whatever
    // it was before.
    light[3] = filter[3] = 0;
    SetPixelShaderConstants(lightRegister, light, 1);
    SetPixelShaderConstants(filterRegister, filter, 1);
    part.projectors.clear();
}
