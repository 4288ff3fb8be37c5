// The way of a frame to the screen: its beginning, which waits for the frame before, and presenting it; a
// lost device and its restoring; the gamma ramp.
#include "foundation/tracelog.h"
#include "render/device/devicequery.h"
#include "render/font.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "render/textures/textureresources.h"
#include "scene/scene.h"

namespace {
constexpr std::string_view shownFrame = "ShownFrameQ";
}

// True while the graphics card still works on the frame that was marked.
bool RenderDevice::IsStillDrawing() {
    DeviceQuery* query = FindQuery(shownFrame);
    return query && query->issued && !query->GetResult(true);
}
void RenderDevice::MarkShownFrame() {
    DeviceQuery* query = FindQuery(shownFrame);
    if (!query) query = CreateQuery(shownFrame, platform::QueryKind::event);
    if (query && query->Begin() == 0) query->End();
}

namespace {
constexpr std::string_view flushQuery = "FlushQ";
constexpr double longestFlush = 0.5;  // s
}  // namespace

void RenderDevice::BeginScene(bool force) {
    if (inFrame && !force) return;
    if (!graphics) inFrame = true;
    if (!drawing || !drawing->BeginScene()) return;
    inFrame = true;
    if (!flushQueries) return;
    // Waits until the frame before has been drawn, so that input does not run ahead of the picture.
    DeviceQuery* query = FindQuery(flushQuery);
    if (!query) {
        flushQueries = CreateQuery(flushQuery, platform::QueryKind::event) != nullptr;
    } else if (query->issued) {
        RestartEngineTimer(1);
        while (!query->GetResult(true) && GetEngineTimerTime(1) <= longestFlush) {
        }
    }
}

void RenderDevice::EndScene(bool force) {
    if (!inFrame && !force) return;
    if (!graphics) inFrame = false;
    if (!drawing || !drawing->EndScene()) return;
    inFrame = false;
    if (!flushQueries) return;
    if (DeviceQuery* query = FindQuery(flushQuery); query && !query->issued && query->Begin() == 0)
        query->End();
}

// --- presenting ------------------------------------------------------------------------------------

int RenderDevice::Present(bool wait) {
    if (!drawing) return 0;
    if (flags & presentOverlays)
        for (Polygon* polygon : overlayPolygons)
            if (polygon->Draw(backBuffer, nullptr) != 0) TRACE(2, "A present overlay could not be drawn");
    UpdateMemoryMonitor();
    EndScene();
    const bool skipped = !wait && !IsDeviceLost() && IsStillDrawing();
    const platform::PresentResult result = skipped ? platform::PresentResult::failed : drawing->Present();
    framePresented = result == platform::PresentResult::shown;
    if (framePresented && !wait) MarkShownFrame();
    lost |= result == platform::PresentResult::lost;
    // The flag is still set when an earlier reset could not restore everything: try again.
    if (lost && drawing->GetState() != platform::DeviceState::lost) return ResetLostDevice();
    wasReset = false;
    UpdateGammaFade();
    ++frameNumber;
    return 0;
}

// --- loss -----------------------------------------------------------------------------------------

int RenderDevice::ResetLostDevice() {
    TRACE(1, "The graphics device was lost: resetting it");
    ReleaseVideoResources({});
    ForgetStates();
    if (!drawing->Reset(drawing->GetPresentParameters())) {
        SetEngineError(-2, "Device lost ;o - error 0x%X", unsigned(drawing->GetState()));
        return -1;
    }
    if (SetupHWDevice(true) != 0 || CreateScreenTargets(0, 0) != 0) return -1;
    lost = false;
    wasReset = true;
    if (RestoreVideoResources() != 0) TRACE(1, "%s", GetEngineError().text.c_str());
    return -2;
}

bool RenderDevice::IsDeviceLost() {
    if (drawing && drawing->GetState() != platform::DeviceState::ready) lost = true;
    return lost;
}

bool RenderDevice::WasDeviceReset() {
    if (drawing && drawing->GetState() != platform::DeviceState::ready) wasReset = false;
    return wasReset;
}

void RenderDevice::ReleaseVideoResources(const VideoResources& which) {
    if (!drawing) return;
    if (which.backBuffer) {
        for (Texture* target : {GetActiveColorTarget(), hdBackBuffer})
            if (target) {
                ReleaseZBuffer(*target);
                SetImage(*target, Texture::videoSurface, nullptr);
            }
        ReleaseZBuffer(*backBuffer);
        SetImage(*backBuffer, Texture::videoSurface, nullptr);
        SetImage(*zBuffer, Texture::videoSurface, nullptr);
        currentTarget = nullptr;
    }
    if (which.core) ReleaseCoreResources();
    for (const auto& frames : GetTextures())
        for (int i = 0; i < frames[0].frameCount; ++i)
            ReleaseTextureVideo(frames[size_t(i)], which.renderTargets);
    ReleasePolygonBuffers();
    ReleaseFontObjects();
    for (const auto& query : queries) query->Release();
    for (const auto& scene : GetSceneList()) {
        if (which.particleSystems)
            for (const auto* list : {&scene->particles, &scene->blendedParticles})
                for (const auto& system : *list) system->ReleaseBuffers();
        if (which.renderTargets)
            for (const auto* list : {&scene->projectors, &scene->projectors2})
                for (const auto& projector : *list) projector->ReleaseTargetVideo();
        for (const auto* list : {&scene->moveables, &scene->statics})
            for (const auto& instance : *list) instance->ReleaseBuffers();
        for (const auto& group : scene->groups)
            for (const auto& instance : group->instances) instance->ReleaseBuffers();
    }
    ReleasePoolBuffers();
    statistics.fullEvictions = 0;
}

int RenderDevice::RestoreVideoResources() {
    if (!drawing) return 0;
    for (const auto& frames : GetTextures())
        for (int i = 0; i < frames[0].frameCount; ++i) {
            Texture& texture = frames[size_t(i)];
            if (!texture.Has(Texture::renderTarget) || GetImage(texture, Texture::videoTexture)) continue;
            // These two are drawn into with the screen's depth.
            const bool sharesDepth = !texture.Has(Texture::noZBuffer) &&
                                     (&texture == hdBackBuffer || &texture == screenTargets[1]);
            if (sharesDepth) texture.flags |= Texture::noZBuffer;
            const int result = CreateTextureResources(texture, texture.levels, uint32_t(texture.msaaMode));
            if (sharesDepth) texture.flags &= ~uint32_t(Texture::noZBuffer);
            if (result != 0) {
                SetEngineError(-1, "Error restoring render target for texture %s", texture.name.c_str());
                return -1;
            }
            FillRect(texture, 0, 0, texture.width, texture.height, 0);
        }
    StartExposure();
    for (const auto& polygon : GetPolygons()) {
        polygon->ResolveTextures();
        polygon->ResolveTargets();
    }
    if (CreateCoreResources() != 0) TRACE(1, "%s", GetEngineError().text.c_str());
    RecreatePoolBuffers();
    for (const auto& scene : GetSceneList()) {
        if (Light* sun = scene->GetSun()) sun->flags |= Light::changeBits;
        scene->PrepareResources(true, true);
    }
    for (size_t i = 0; i < queries.size();)
        if (queries[i]->CreateObject(*drawing) == 0)
            ++i;
        else
            DestroyQuery(queries[i].get());
    SetTextureFilter(textureFilterLevel);
    return 0;
}

// --- gamma ----------------------------------------------------------------------------------------

void RenderDevice::SetGammaRamp(const platform::GammaRamp& ramp) {
    if (drawing && !windowed) drawing->SetGammaRamp(ramp);
}

void RenderDevice::FadeGammaRamp(const platform::GammaRamp& from, const platform::GammaRamp& to,
                                 float seconds, bool wait) {
    if (!drawing || windowed) return;
    gammaFade.from = from, gammaFade.to = to, gammaFade.duration = seconds;
    SetGammaRamp(from);
    gammaFade.clock.Restart(true);
    while (wait && gammaFade.duration > 0) UpdateGammaFade();
}

namespace {
platform::GammaRamp MixGammaRamps(const platform::GammaRamp& from, const platform::GammaRamp& to,
                                  double share) {
    platform::GammaRamp ramp;
    for (size_t i = 0; i < ramp.size(); ++i)
        ramp[i] = uint16_t(from[i] + int((int(to[i]) - int(from[i])) * share));
    return ramp;
}
}  // namespace

void RenderDevice::UpdateGammaFade() {
    if (gammaFade.duration <= 0) return;
    const double time = gammaFade.clock.GetTime();
    if (time < gammaFade.duration)
        return SetGammaRamp(MixGammaRamps(gammaFade.from, gammaFade.to, time / gammaFade.duration));
    SetGammaRamp(gammaFade.to);
    gammaFade.clock.Stop();
    gammaFade.duration = 0;
}
