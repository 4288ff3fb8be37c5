// What a view gets before its scene: fog, the sky, and the cloud layers.
#include "game/game.h"
#include "game/physicsthread.h"
#include "render/renderdevice.h"
#include "scene/scene.h"
#include "world/render.h"
#include "world/sky/skydome.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/sunocclusion.h"
#include "world/sky/weathergfx.h"

namespace {

constexpr uint32_t hdrFlags = View::offscreenTarget | View::postProcess;

// Called when the mirror's view has been drawn. Its picture is exposed later, with the view that shows the
// mirror, so the flags that would expose it now are cleared. Without them the view does not leave the
// offscreen target by itself, so that is done here.
void ClearHdrFlags(View& view, void*) {
    view.SetFlag(hdrFlags, false);
    renderDevice->UseOffscreenTarget(false);
}

void SetCloudIntensity(Mesh& mesh, float intensity) {
    for (const MeshPart& part : mesh.parts) {
        Material& material = *part.material;
        if (material.flags & Material::useLightingFactor && material.lightingFactor == intensity) continue;
        material.flags |= Material::useLightingFactor | Material::relight;
        material.lightingFactor = intensity;
    }
}

}  // namespace

void SkyDrawCallback(View& view, void*) {
    // A view keeps its callbacks, so it may outlive the object that it was hooked with.
    if (!weatherGfx) return;
    if (weatherGfx->sunOcclusion) weatherGfx->sunOcclusion->BindIntensity();
    if (weatherGfx->sky) weatherGfx->sky->DrawSky(view);
}

void SkyRenderer::HookView(View& view, View* second) {
    mainView = &view;
    if (!enabled) return;
    view.SetFlag(View::offscreenTarget, owner.IsHdr());
    view.SetFlag(View::postProcess, render->postProcessing);
    view.AddPreDrawCallback(SkyDrawCallback, &owner);
    for (const auto& child : view.children) {  // side screens, mirror
        child->AddPreDrawCallback(SkyDrawCallback, &owner);
        if (child->renderTarget) continue;
        for (const uint32_t flag : {View::offscreenTarget, View::postProcess})
            child->SetFlag(flag, view.flags & flag);  // else a side screen's colours would differ
    }
    if (second) {
        secondView = second;
        second->SetFlag(hdrFlags, owner.IsHdr());
        if (owner.IsHdr()) second->AddPostDrawCallback(ClearHdrFlags, nullptr);
        second->AddPreDrawCallback(SkyDrawCallback, &owner);
    }
    for (const auto& mapper : scene.reflectionMappers)
        if (mapper->flags & (ReflectionMapper::isPlanar | ReflectionMapper::isCubic))
            mapper->SetViewBit(owner.IsHdr());
}

bool SkyRenderer::IsReflection(const View& view) const {
    return std::ranges::any_of(scene.reflectionMappers, [&](const auto& mapper) {
        return mapper->flags & ReflectionMapper::isPlanar && !mapper->views.empty() &&
               mapper->views.front().get() == &view;
    });
}

void SkyRenderer::DrawSky(View& view) {
    Expect(!physicsThread->IsCurrentThread());
    using platform::RenderState;
    if (!enabled || !atmosphere) return;
    const bool hdr = view.flags & View::offscreenTarget;
    if (atmosphere->IsToneMapping() == hdr) {
        atmosphere->SetToneMapping(!hdr);
        ApplyLightColors();
    }
    view.Activate(View::activateView | View::activateProjection);
    // The fog takes the colour of the horizon ahead. Side screens take the main screen's colour: otherwise
    // hills and sky would not match where the screens meet.
    View& ahead = view.parent && !view.renderTarget ? *view.parent : view;
    SetCameraAndDraw(&ahead, false);
    ApplyFog(ahead);
    if (!renderDevice->GetD3DDevice()) return;
    LoadAmbientConstant(&scene.GetAmbientColor());

    const uint32_t srgbBefore = renderDevice->GetRenderState(RenderState::srgbWrite);
    renderDevice->SetRenderState(RenderState::srgbWrite, renderDevice->flags & srgbDrawing && !hdr ? 1u : 0u);
    const uint32_t maskBefore = renderDevice->GetColorWriteMask();
    constexpr uint32_t withoutAlpha = 7;
    renderDevice->SetColorWriteMask(withoutAlpha);
    SetCameraAndDraw(&view, true);
    DrawCloudLayers(view, IsReflection(view) ? reflected : upright);
    renderDevice->SetColorWriteMask(maskBefore);
    renderDevice->SetRenderState(RenderState::srgbWrite, srgbBefore == 1 ? 1u : 0u);
}

void SkyRenderer::SetCameraAndDraw(View* view, bool draw) {
    if (!atmosphere) return;
    // The view's direction is taken from its transform: side screens are drawn before the main one, whose
    // other matrices are still those of the last frame.
    atmosphere->BeginFrame(view ? RotateVector({0, 0, 1}, view->transform.matrix.InvertRigid())
                                : Vec3{0, 0, 1});
    if (!draw || !view) return;
    Matrix44 viewProjection = view->viewProjection;
    if (IsReflection(*view))
        viewProjection.SetProduct(ReflectMatrix(nullptr, 0, 1, 0, 0), view->viewProjection);
    renderDevice->BeginScene();
    LoadSkyConstants(*atmosphere, false);
    dome->Draw(*atmosphere, viewProjection);
}

void SkyRenderer::ApplyFog(const View& view) {
    if (!atmosphere) return;
    if (fogMode == Scene::fogNone) {
        atmosphere->ClearFog();
        atmosphere->haze = {};
        scene.SetFogMode(Scene::fogNone);
        return;
    }
    platform::Atmosphere::Fog fog = atmosphere->GetOwnFog().value_or(
        platform::Atmosphere::Fog{atmosphere->GetHorizonColor(view.hFovDeg), scene.GetFogDensity()});
    if (const float length = fog.color.Length(); length > 0) {
        const Vec3 hue = fog.color / length, mixed = (hue + (fogOverrideColor - hue) * fogOverride) * length;
        fog.color = {std::max(mixed.x, 0.0f), std::max(mixed.y, 0.0f), std::max(mixed.z, 0.0f)};
        atmosphere->SetFog(fog);
    }
    fogColor = fog.color;
    atmosphere->haze = {fog.color, hazeDepth, fog.density};
    scene.SetFogDensity(float(fog.density));
    scene.SetFogColorF(fog.color);
}

// --- clouds ---------------------------------------------------------------------------------------

CloudLayer* SkyRenderer::CreateCloudLayer() {
    if (!cloudInstance) cloudInstance = scene.CreateEmptyInstance("_CLOUDLAYERS", Instance::moveable);
    if (!cloudInstance || cloudInstance->LoadGMTFile("WCCLOUD.GMT") != 0) return nullptr;
    cloudInstance->Hide();  // `DrawCloudLayers` draws it, not the scene
    Mesh& mesh = *cloudInstance->meshes.back();
    mesh.planeCount = 4;  // only the sides of the view hide it: no distance is too far
    mesh.lodOut = 1.0e12f;
    mesh.flags |= Mesh::hidden;
    mesh.SetDeformable(true);
    mesh.SetReflected(true);
    SetCloudIntensity(mesh, cloudIntensity);
    return &cloudLayers.emplace_back(CloudLayer{.mesh = &mesh});
}

void SkyRenderer::DrawCloudLayers(View& view, CloudMode mode) {
    constexpr float sharper = -2;
    scene.SetFogMode(Scene::fogNone);
    renderDevice->SetLodBias(sharper);
    if (cloudInstance) {
        for (const auto& mesh : cloudInstance->meshes)
            SetCloudIntensity(*mesh, owner.IsHdr() ? 2 * cloudIntensity : cloudIntensity);
        scene.CommitSun();
        const bool wasFar = view.flags & View::nearLayer;
        view.SetFlag(View::nearLayer, true);
        view.Activate(View::activateProjection);
        cloudInstance->Show();
        if (mode == reflected)
            cloudInstance->SetReflected(true, false), cloudInstance->UpdateReflectedMatrix();
        cloudInstance->Draw(view, mode);
        cloudInstance->Hide();
        view.SetFlag(View::nearLayer, wasFar);
        view.Activate(View::activateProjection);
    }
    renderDevice->SetLodBias(0);
    scene.SetFogMode(fogMode);
}
