// What a scene has gathered for one view, turned into draws: pass by pass, shader by shader, material by
// material, part by part.
#include "render/device/bufferpools.h"
#include "render/renderdevice.h"
#include "render/textures/textureresources.h"
#include "render/textures/texturestage.h"
#include "scene/material.h"
#include "scene/scene.h"

using platform::RenderState;

// --- streams, shaders and the draw itself: all through caches ------------------------------------------

void RenderDevice::SetVertexBuffers(VertexBuffer* buffer) {
    if (!drawing) return;
    if (!buffer) {
        if (currentVertices) drawing->SetStream(0, nullptr, 0, 0);
        currentVertices = nullptr;
        return;
    }
    buffer->lastUsedFrame = frameNumber;
    const void* object =
        buffer->interleaved && buffer->interleaved->buffer ? buffer->interleaved->buffer.get() : nullptr;
    if (buffer == currentVertices && object == currentVertexObject) return;
    currentVertices = buffer;
    currentVertexObject = object;
    const auto bind = [&](const VertexStream* stream) {
        if (stream && stream->buffer) drawing->SetStream(stream->index, stream->buffer, 0, stream->stride);
    };
    bind(buffer->interleaved.get());
    for (const auto& component : buffer->components) bind(component.get());
    drawing->SetVertexLayout(buffer->layout);
}

void RenderDevice::SetIndexBuffer(IndexBuffer* buffer) {
    if (!drawing) return;
    if (buffer) buffer->lastUsedFrame = frameNumber;
    const platform::Buffer* object = buffer ? buffer->buffer.get() : nullptr;
    if (object == currentIndexObject) return;
    currentIndexObject = object;
    drawing->SetIndices(object ? buffer->buffer : nullptr);
}

void RenderDevice::SetVertexShader(const VertexShader* shader) {
    const auto* code = shader ? &shader->code : nullptr;
    if (!drawing || (code ? code->get() : nullptr) == currentVertexCode) return;
    currentVertexCode = code ? code->get() : nullptr;
    drawing->SetVertexShader(code ? *code : nullptr);
}
void RenderDevice::SetPixelShader(const PixelShader* shader) {
    const auto* code = shader ? &shader->code : nullptr;
    if (!drawing || (code ? code->get() : nullptr) == currentPixelCode) return;
    currentPixelCode = code ? code->get() : nullptr;
    drawing->SetPixelShader(code ? *code : nullptr);
}

ShaderPass RenderDevice::SelectShaderPass(const Shader& shader, int pass) {
    const ShaderPass* wanted = shader.GetPass(pass);
    currentPass = wanted ? *wanted : ShaderPass();
    SetVertexShader(currentPass.vertex);
    SetPixelShader(currentPass.pixel);
    return currentPass;
}

void RenderDevice::BindMeshPartStreams(const MeshPart& part) {
    if (part.indexBuffer) SetIndexBuffer(part.indexBuffer);
    if (part.vertexBuffer && part.vertexBuffer->interleaved) SetVertexBuffers(part.vertexBuffer);
}

void RenderDevice::DrawPart(const MeshPart& part, int baseVertex) {
    drawing->DrawIndexed(platform::Primitive(part.drawMode), baseVertex, part.vertexCount, part.startIndex,
                         part.primitiveCount);
}

// --- one part -------------------------------------------------------------------------------------

// Draws a part. One with a mirror image is drawn twice: first the image, whose triangles are turned round,
// then the part itself.
void RenderDevice::DrawBothSides(const ShaderPass& pass, View& view, MeshPart& part, uint32_t modes) {
    if ((modes & drawMirrored) && (part.flags & MeshPart::mirrored)) {
        if (pass.vertex) ApplyVertexConstants(*pass.vertex, &view, &part, mirroredDraw);
        SetRenderState(RenderState::cullMode, uint32_t(platform::cullCounterClockwise));
        DrawPart(part, part.baseVertex);
        SetRenderState(RenderState::cullMode, uint32_t(cullMode));
    }
    if (!(modes & drawFront)) return;
    const bool bothSides = part.flags & MeshPart::noCulling;
    if (pass.vertex) ApplyVertexConstants(*pass.vertex, &view, &part);
    if (bothSides) SetRenderState(RenderState::cullMode, uint32_t(platform::cullNone));
    DrawPart(part, part.baseVertex);
    if (bothSides) SetRenderState(RenderState::cullMode, uint32_t(cullMode));
}

namespace {
uint32_t GetBlendWord(const Material& material) {
    return RenderDevice::BlendWord(uint32_t(material.sourceBlend), uint32_t(material.destinationBlend));
}
uint32_t GetAlphaReference(const Material& material) {
    const TextureStage* stage = material.GetStage(0);
    return stage ? stage->parameters[3] : 63;
}
}  // namespace

void RenderDevice::BeginView(Scene& scene, View& view) {
    if (scene.flags & Scene::fogChanged) {
        scene.flags &= ~uint32_t(Scene::fogChanged);
        SetFog(scene);
    }
    SetZWrite(true);
    SetSceneVertexConstants(&scene, &view);
    SetScenePixelConstants(&scene, &view);
}

void RenderDevice::DrawMeshPart(Scene& scene, View& view, MeshPart& part, uint32_t modes) {
    if (!drawing || !part.shader || !part.material) return;
    const float nearClip = view.nearClip, farClip = view.farClip;
    BeginView(scene, view);
    if (part.passList <= RenderPass::blendedSky) SetRenderState(RenderState::depthTest, 0u);
    if (part.passList >= RenderPass::solid && part.passList <= RenderPass::alternate)
        SetRenderState(RenderState::depthTest, depthTestDefault);
    if (part.passList == RenderPass::alternate || part.passList == RenderPass::alternateBlended) {
        view.SetClipPlanes(nearClip + 0.0005f, farClip + 0.001f);
        view.Activate(View::activateProjection | View::activateConstants);
    }
    if (part.passList == RenderPass::blended) SetZWrite(false);

    const ShaderPass pass = SelectShaderPass(*part.shader, part.shader->GetPassRange(&scene));
    if (modes & (drawFront | drawMirrored)) {
        Material& material = *part.material;
        SetBlendMode(material.renderFlags, GetBlendWord(material), GetAlphaReference(material));
        if (part.flags & MeshPart::deformable) CreateMeshPartBuffers(part, refillDynamic);
        if (pass.pixel) ApplyPixelConstants(*pass.pixel, &material, &part);
        BindMaterialTextures(material, &part);
        BindMeshPartStreams(part);
        DrawBothSides(pass, view, part, modes);
    }
    SetBlendMode(0, opaqueBlend, 0);
    SetZWrite(true);
    SetRenderState(RenderState::depthTest, depthTestDefault);
}

// --- one pass -------------------------------------------------------------------------------------

void RenderDevice::DrawScenePass(Scene& scene, View& view, int pass, uint32_t modes, bool consume) {
    if (scene.passLists[size_t(pass)].Empty()) return;
    const bool drawn = drawing && (modes & (drawFront | drawMirrored));
    const bool alphaOnly = modes & drawAlphaOnly;
    if (drawn)
        for (Shader* listed : scene.passLists[size_t(pass)].shaders) {
            const Shader& shader = (view.flags & View::simpleShader) && plainShader ? *plainShader : *listed;
            const ShaderPass objects = SelectShaderPass(shader, shader.GetPassRange(&scene));
            for (Material* material : listed->passMaterials[size_t(pass)]) {
                const std::vector<MeshPart*>& parts = material->passes[size_t(pass)].parts;
                if (parts.empty()) continue;
                uint32_t blendFlags = material->renderFlags, word = GetBlendWord(*material);
                if (alphaOnly) {
                    blendFlags &= ~uint32_t(alphaBlending), word = 0;
                    if (depthAlphaShader) SetPixelShader(depthAlphaShader->passes[0].pixel);
                } else if (pass == RenderPass::fading && parts[0]->fadeState) {
                    blendFlags |= uint32_t(uint16_t(parts[0]->fadeState));
                    word = BlendWord(uint16_t(parts[0]->fadeValue1), uint16_t(parts[0]->fadeValue2));
                }
                SetBlendMode(blendFlags, word, GetAlphaReference(*material));
                BindMaterialTextures(*material, nullptr);
                for (MeshPart* part : parts) DrawListedPart(objects, view, *material, *part, modes);
            }
        }
    if (consume) scene.ClearPassList(pass);
}

void RenderDevice::DrawListedPart(const ShaderPass& pass, View& view, Material& material, MeshPart& part,
                                  uint32_t modes) {
    if (part.flags & MeshPart::deformable) CreateMeshPartBuffers(part, refillDynamic);
    if (part.flags & MeshPart::animatedStages)
        BindMaterialTextures(material, &part);
    else if ((part.flags & MeshPart::hasCubeStage) && material.reflectionStage >= 0)
        BindMaterialTextures(material, &part, false, material.reflectionStage, 1);
    // A mesh that is exempt from some of the view's six planes may reach beyond the far one, so it is drawn
    // without that one.
    const bool far = part.mesh && part.mesh->planeCount < 6 && !(view.flags & View::nearLayer);
    if (far) {
        view.flags |= View::nearLayer;
        view.Activate(View::activateProjection);
    }
    if (pass.pixel) ApplyPixelConstants(*pass.pixel, &material, &part);
    BindMeshPartStreams(part);
    DrawBothSides(pass, view, part, modes);
    if (part.mesh && part.mesh->highlight && !(modes & drawAlphaOnly))
        DrawMeshPartWireframe(part, part.baseVertex, material, false);
    if (far) {
        view.flags &= ~uint32_t(View::nearLayer);
        view.Activate(View::activateProjection);
    }
}

// --- a whole scene --------------------------------------------------------------------------------

namespace {

uint32_t GetModes(uint32_t drawMode) {
    switch (drawMode) {
        case 1:
            return 0;
        case 2:
            return RenderDevice::drawFront;
        case 4:
        case 8:
            return RenderDevice::drawMirrored;
        default:
            return RenderDevice::drawFront | RenderDevice::drawMirrored;
    }
}

constexpr uint32_t withoutAlpha = 7, onlyAlpha = 8;  // masks for `SetColorWriteMask`
constexpr uint32_t activateAll = View::activateView | View::activateProjection | View::activateConstants;
constexpr uint32_t FourCC(const char (&code)[5]) {
    return uint32_t(code[0]) | uint32_t(code[1]) << 8 | uint32_t(code[2]) << 16 | uint32_t(code[3]) << 24;
}

// While set, the view draws without a far clip plane, since the sky lies beyond it. The destructor ends that.
class FarLayer {
  public:
    explicit FarLayer(View& newView) : view(newView) {}
    ~FarLayer() { Set(false); }
    void Set(bool on) {
        if (on == active) return;
        active = on;
        view.SetFlag(View::nearLayer, on);
        view.Activate(activateAll);
    }

  private:
    View& view;
    bool active = false;
};

}  // namespace

void RenderDevice::RenderScene(Scene& scene, View& view, uint32_t drawMode, bool consume) {
    if (!drawing) {
        using enum RenderPass::Number;
        for (const int pass : {sky, blendedSky, solid, alphaTested, alternate, alternateBlended, blended})
            DrawScenePass(scene, view, pass, 0, consume);
        return;
    }
    const bool srgb = flags & srgbDrawing;
    if (srgb) SetRenderState(RenderState::srgbWrite, view.flags & View::offscreenTarget ? 0u : 1u);
    BeginView(scene, view);
    SetColorWriteMask(withoutAlpha);
    SetVertexBuffers(nullptr);
    SetIndexBuffer(nullptr);
    const uint32_t modes = GetModes(drawMode ? drawMode : scene.flags & 0xE);
    const auto isListed = [&](int pass) { return !scene.passLists[size_t(pass)].Empty(); };
    const auto draw = [&](int pass) { DrawScenePass(scene, view, pass, modes, consume); };
    const auto drawFrontOnly = [&](int pass) {
        DrawScenePass(scene, view, pass, modes & drawFront, consume);
    };
    const auto drawParticles = [&](const std::vector<std::unique_ptr<ParticleSystem>>& systems) {
        if (view.flags & View::particles)
            for (const auto& system : systems) system->Render(view);
    };
    const auto setCoarse = [&](int level) {
        if (view.flags & View::simpleShader)
            for (int i = 0; i < 8; ++i) GetSampler(i).SetMaxMipLevel(level);
    };
    const auto setJitter = [&](bool on) {
        if (flags & ::screenAfterShadowMaps) SetPixelShaderBoolConstants(1, &on, 1);
    };
    constexpr int coarseLevel = 4;
    setCoarse(coarseLevel);
    {
        FarLayer layer(view);
        for (const int pass : {RenderPass::sky, RenderPass::blendedSky})
            if (isListed(pass)) {
                SetRenderState(RenderState::depthTest, 0u);
                layer.Set(true);
                draw(pass);
            }
    }
    if (scene.shadowMaps) BindShadowMaps(*scene.shadowMaps, view.flags & View::shadowMaps);
    SetRenderState(RenderState::depthTest, depthTestDefault);
    SetZWrite(true);
    for (int pass = RenderPass::firstBeforeSolid; pass <= RenderPass::solid; ++pass) draw(pass);
    if (flags & alphaToCoverage) SetRenderState(RenderState::alphaToCoverage, FourCC("ATOC"));
    draw(RenderPass::alphaTested);
    if (flags & alphaToCoverage) SetRenderState(RenderState::alphaToCoverage, 0u);
    draw(RenderPass::alternate);
    setJitter(false);
    drawFrontOnly(RenderPass::alternateBlended);
    drawParticles(scene.particles);
    draw(RenderPass::blendedSolid);
    SetZWrite(false);
    drawFrontOnly(RenderPass::blended);
    setJitter(true);
    SetZWrite(true);
    for (int pass = RenderPass::firstAfterBlended; pass < RenderPass::firstAfterFading; ++pass) draw(pass);
    setJitter(false);

    DrawFadingPasses(scene, view, modes, consume);
    for (int pass = RenderPass::firstAfterFading; pass < RenderPass::screenReading; ++pass) draw(pass);
    SetZWrite(false);
    drawParticles(scene.blendedParticles);
    SetZWrite(true);

    if (isListed(RenderPass::screenReading)) DrawScreenReadingPass(scene, view, modes, consume);
    setCoarse(0);
    if (view.renderTarget) view.renderTarget->flags |= Texture::inStep;
    if (srgb) SetRenderState(RenderState::srgbWrite, 0u);
}

void RenderDevice::DrawFadingPasses(Scene& scene, View& view, uint32_t modes, bool consume) {
    if (!depthAlphaShader) {
        if (consume) scene.ClearPassList(RenderPass::fading), scene.ClearPassList(RenderPass::fadingBlended);
        return;
    }
    const auto drawOver = [&](int pass) {  // draws over what has the same depth
        SetRenderState(RenderState::depthCompare, uint32_t(platform::compareLessEqual));
        DrawScenePass(scene, view, pass, modes, consume);
        SetRenderState(RenderState::depthCompare, uint32_t(platform::compareLess));
    };
    if (!scene.passLists[RenderPass::fading].Empty()) {
        SetColorWriteMask(onlyAlpha);
        DrawScenePass(scene, view, RenderPass::fading, modes | drawAlphaOnly, false);
        SetColorWriteMask(withoutAlpha);
        drawOver(RenderPass::fading);
    }
    if (scene.passLists[RenderPass::fadingBlended].Empty()) return;
    SetZWrite(false);
    drawOver(RenderPass::fadingBlended);
    SetZWrite(true);
}

// --- reflection mappers ---------------------------------------------------------------------------

void RenderDevice::RenderSceneItems(Scene& scene, View& view, std::span<RenderBucket> buckets, Shader* first,
                                    Shader* second, Mirror mirror) {
    if (!drawing || !first || !second) return;
    BeginView(scene, view);
    const auto isListed = [&](size_t n) { return n < buckets.size() && !buckets[n].Empty(); };
    const auto draw = [&](size_t n, Shader* shader) {
        if (isListed(n)) DrawInstanceList(view, buckets[n], *shader, mirror);
    };
    const auto drawParticles = [&](const std::vector<std::unique_ptr<ParticleSystem>>& systems) {
        for (const auto& system : systems) system->Render(view);
    };
    {
        FarLayer layer(view);
        SetRenderState(RenderState::depthTest, 0u);
        for (const size_t n : {RenderPass::sky, RenderPass::blendedSky})
            if (isListed(n)) {
                layer.Set(true);
                draw(n, first);
            }
    }
    SetRenderState(RenderState::depthTest, depthTestDefault);
    draw(RenderPass::solid, first);
    draw(RenderPass::alphaTested, second);
    draw(RenderPass::alternate, first);
    draw(RenderPass::alternateBlended, first);
    if (isListed(RenderPass::blendedSolid)) drawParticles(scene.particles);
    draw(RenderPass::blendedSolid, first);
    SetZWrite(false);
    draw(RenderPass::blended, first);
    if (view.flags & View::particles) drawParticles(scene.blendedParticles);
    SetBlendMode(0, opaqueBlend, 0);
    SetZWrite(true);
    if (view.renderTarget) view.renderTarget->flags |= Texture::inStep;
}

void RenderDevice::DrawInstanceList(View& view, RenderBucket& bucket, Shader& shader, Mirror mirror) {
    if (!drawing || shader.passes.empty()) return;
    const bool mirrored = mirror == Mirror::mirrored;
    const uint32_t culling = mirrored ? platform::cullCounterClockwise : platform::cullClockwise;
    SetRenderState(RenderState::cullMode, culling);
    currentPass = shader.passes[0];
    SetPixelShader(currentPass.pixel);
    for (const RenderBucket::Item& item : bucket.meshes) {
        if (!CreateMeshBuffers(*item.mesh)) continue;
        for (MeshPart& part : item.mesh->parts) {
            if (part.flags & MeshPart::deformable) CreateMeshPartBuffers(part, refillDynamic);
            if (!part.vertexBuffer || !part.material) continue;
            const ShaderPass* own = part.shader ? part.shader->GetPass(0) : nullptr;
            VertexShader* vertex = own && own->vertex && (own->vertex->constants & userDefinedConstants)
                                       ? own->vertex
                                       : shader.passes[0].vertex;
            SetVertexShader(vertex);
            if (vertex) ApplyVertexConstants(*vertex, &view, &part, mirrored ? mirroredDraw : 0);
            const Material& material = *part.material;
            SetBlendMode(material.renderFlags, GetBlendWord(material), GetAlphaReference(material));
            BindMeshPartStreams(part);
            BindMaterialTextures(*part.material, &part, true);
            const bool bothSides = part.flags & MeshPart::noCulling;
            if (bothSides) SetRenderState(RenderState::cullMode, uint32_t(platform::cullNone));
            DrawPart(part, part.baseVertex);
            if (bothSides) SetRenderState(RenderState::cullMode, culling);
        }
    }
    SetRenderState(RenderState::cullMode, uint32_t(cullMode));
}

// --- shadow maps ----------------------------------------------------------------------------------

void RenderDevice::BindShadowMaps(CascadedShadowMap& maps, bool enabled) {
    if (!drawing || !enabled) return;
    constexpr int firstSampler = 8, cascadesOfPage = 4;
    const bool hardware = maps.flags & CascadedShadowMap::hardwareDepth;
    const int pages = maps.flags & CascadedShadowMap::atlas ? (maps.cascadeCount - 1) / cascadesOfPage + 1
                                                            : maps.cascadeCount;
    int sampler = firstSampler;
    const auto bind = [&](Texture* texture) {
        if (sampler >= int(samplers.size())) return;
        SamplerCache& cache = GetSampler(sampler++);
        if (!texture || !LoadTextureToVideo(texture)) return;
        cache.SetFilter(hardware && !(flags & depth24Textures) ? SamplerCache::bilinear
                                                               : SamplerCache::pointFilter);
        cache.SetMipMode(0);
        cache.SetLodBias(0);
        cache.SetAddressU(SamplerCache::border);
        cache.SetAddressV(SamplerCache::border);
        cache.SetAddressW(SamplerCache::border);
        cache.SetTexture(texture);
    };
    const auto mapOf = [&](size_t n) {
        Texture* texture = n < maps.textures.size() ? maps.textures[n] : nullptr;
        return texture && hardware && texture->zBuffer ? texture->zBuffer.get() : texture;
    };
    for (int i = 0; i < pages; ++i) bind(mapOf(size_t(i)));
    if (maps.flags & CascadedShadowMap::hasAmbient) {
        bind(mapOf(size_t(pages)));
        // The shaders also read the ambient map's colours. `mapOf` gives its depth texture, if it has one.
        bind(size_t(pages) < maps.textures.size() ? maps.textures[size_t(pages)] : nullptr);
    }
    if ((flags & ::screenAfterShadowMaps) && !screenTargets.empty()) bind(screenTargets[0]);
}
