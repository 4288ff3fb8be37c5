#include "world/sky/sunocclusion.h"

#include "foundation/tracelog.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "render/textures/texturestage.h"
#include "scene/scene.h"
#include "world/sky/skydome.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/weathergfx.h"

namespace {

constexpr float nearPlane = 0.5f, farPlane = 1500;  // m
constexpr const char* layerName = "SunOccludedItensity";

void SetCloudSwitch(bool on) {
    constexpr int cloudsCoverSun = 5;
    SetPixelShaderBoolConstants(cloudsCoverSun, &on, 1);
}

void DrawClouds(View& view, void* weatherGraphics) {
    SkyRenderer* const sky = static_cast<WeatherGfx*>(weatherGraphics)->sky.get();
    if (!sky || !sky->GetAtmosphere()) return;
    constexpr uint32_t allChannels = 15;
    view.Activate(View::activateView | View::activateProjection);
    renderDevice->SetColorWriteMask(allChannels);
    LoadSkyConstants(*sky->GetAtmosphere(), true);
    sky->DrawCloudLayers(view, SkyRenderer::upright);
}

}  // namespace

SunOcclusion* GetSunOcclusion() { return weatherGfx ? weatherGfx->sunOcclusion.get() : nullptr; }

SunOcclusion::~SunOcclusion() {
    SetCloudSwitch(false);
    if (reduction) DestroyPolygon(reduction);
    if (ownsIntensity) ReleaseTexture(intensity);
    if (occluderShader) renderDevice->ReleaseShader(occluderShader);
    if (projector)
        std::erase_if(owner->scene.projectors, [&](const auto& one) { return one.get() == projector; });
}

int SunOcclusion::Init(WeatherGfx& weatherGraphics, Instance* sun) {
    owner = &weatherGraphics;
    sunInstance = sun ? sun : owner->scene.FindInstance("SUN");
    // Without the switch or a device no light is measured, but `Update` still moves the sun's instance.
    if (!owner->switches.sunOcclusion || !renderDevice->GetD3DDevice()) return 0;
    if (CreateProjector() != 0) return 1;
    occluderShader = renderDevice->FindShader("L2OCCLUDERGLOBALDRAWTEX", true);
    if (occluderShader) ++occluderShader->references;

    intensity = FindTexture("SunIntensityTarget");
    if (!intensity) {
        intensity = CreateTexture(
            "SunIntensity", 1, 1, float32323232,
            Texture::renderTarget | Texture::videoTexture | Texture::ownFormat | Texture::noZBuffer);
        if (!intensity) return -1;
        ownsIntensity = true;
    }
    FillClear();
    if (CreateReduction() != 0) return -1;
    ready = true;
    return 0;
}

int SunOcclusion::CreateProjector() {
    constexpr int side = 64;
    constexpr const char* targetName = "SunOcclusionTarget";
    const Projector::Placement upwards{
        .position = {}, .direction = {0, 1, 0}, .offset = 0, .nearClip = nearPlane, .farClip = farPlane};
    Scene& scene = owner->scene;
    projector = FindTexture(targetName)
                    ? scene.CreateProjector("SUNOCCLUSION", upwards, targetName, 1, 0)
                    : scene.CreateRenderTargetProjector("SUNOCCLUSION", upwards, side, side, 0);
    target = projector ? projector->stage->GetTexture(0) : nullptr;
    if (!target) return 1;
    projector->view->SetClearColor(0xFFFFFF);
    projector->AddPreDrawCallback(DrawClouds, owner);
    return 0;
}

int SunOcclusion::CreateReduction() {
    renderDevice->SetShaderDefine("texX", std::to_string(target->width).c_str(), true);
    renderDevice->SetShaderDefine("texY", std::to_string(target->height).c_str(), true);
    Shader* const shader = renderDevice->FindShader("L2OccludedIntensity", true);
    for (const char* define : {"texX", "texY"}) renderDevice->SetShaderDefine(define, nullptr, true);
    if (!shader) TRACE(1, "The shader L2OccludedIntensity is missing: clouds will not hide the sun");
    reduction = shader ? CreatePolygon(Polygon::screen, target, 0, 0, "PolyShader") : nullptr;
    if (!reduction) return -1;
    constexpr float corners[4][2] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
    for (int i = 0; const auto& [u, v] : corners)
        reduction->SetScreenVertex(i++, u - 0.5f, v - 0.5f, 0, u, v, 0xFFFFFFFF);
    reduction->SetLayer(layerName, shader, target, intensity, 0, 0);
    reduction->FindLayer(layerName)->before = [this](Polygon&) { LoadReductionConstants(); };
    return 0;
}

void SunOcclusion::LoadReductionConstants() const {
    const auto width = float(target->width), height = float(target->height);
    const float values[] = {1 / width,      1 / height,         width / 2,          height / 2,
                            intensityScale, shadowMinDiffusion, shadowMaxDiffusion, 0};
    const int loops[] = {target->width, 0, 1, 0, target->height, 0, 1, 0};
    SetPixelShaderConstants(9, values, 2);
    SetPixelShaderConstantsI(0, loops, 2);
}

void SunOcclusion::FillClear() const {
    constexpr float clearSky[] = {1, 1, 0.25f, 0};
    renderDevice->FillTextureProcedural(*intensity, Texture::videoTexture, clearSky,
                                        RenderDevice::generateFourFloats);
}

void SunOcclusion::Update() {
    if (sunInstance) {
        const Vec3& along = sunDirection;
        sunInstance->SetPositionAndOrientation(
            {cameraPosition.x, sunHeight, cameraPosition.z},
            {-std::asin(std::clamp(along.y, -1.0f, 1.0f)), std::atan2(along.x, along.z), 0});
    }
    if (!ready || renderDevice->IsDeviceLost()) return;
    projector->view->SetClipPlanes(nearPlane, farPlane);
    projector->view->SetFOV(aperture, aperture, View::fixedFov);
    projector->SetDirection(-sunDirection, 0);
    projector->SetPosition(cameraPosition);
    const bool drawn = projector->RenderTarget({}, {}, occluderShader) == 0;
    renderDevice->SetRenderTarget(nullptr);
    if (!drawn || reduction->Draw(intensity, nullptr) != 0) FillClear();
}

void SunOcclusion::SetShaderSwitch() const { SetCloudSwitch(ready); }

void SunOcclusion::BindIntensity() const {
    constexpr int intensitySampler = 12;
    SetShaderSwitch();  // each time: a reset device forgets it, and the tone mapping uses its register
    if (!ready || !renderDevice->LoadTextureToVideo(intensity)) return;
    SamplerCache& sampler = renderDevice->GetSampler(intensitySampler);
    sampler.SetFilter(SamplerCache::pointFilter);
    sampler.SetMipMode(0);
    sampler.SetTexture(intensity);
}
