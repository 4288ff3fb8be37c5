// One frame: what must follow it, the scene, and what is drawn over the scene.
#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "game/dynman.h"
#include "game/framelock.h"
#include "game/game.h"
#include "game/osman.h"
#include "game/pluginmanager.h"
#include "hud/onscreen.h"
#include "input/hwinput.h"
#include "render/engine.h"
#include "scene/scene.h"
#include "vehicle/vehicle.h"
#include "world/postfx/postfx.h"
#include "world/render.h"
#include "world/scenemovers.h"
#include "world/terraindebug.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"
#include "world/weather/weather.h"

namespace {

constexpr int debugModeCount = 3;

void CallOverlayPlugins(void (PluginObject::*operation)(const PluginScreenInfo&),
                        const PluginScreenInfo& screen) {
    const std::lock_guard lock(pluginManager->lock);
    for (const auto& plugin : pluginManager->GetPlugins())
        if (plugin->version >= Render::screenPluginVersion &&
            (pluginManager->ShouldCall(*plugin) || game->ArePluginsReady()))
            (plugin->object->*operation)(screen);
}

bool SideViewsLeaveGaps() {
    if (!cameraManager->attached) return false;
    const auto& adjustments = cameraManager->attached->sideViews.adjustments;
    return adjustments[SideViews::left].useAdjust || adjustments[SideViews::right].useAdjust;
}

}  // namespace

void Render::DrawFrame() {
    vidMan->SaveScreenshot();
    HandleDevelopmentKeys();
    HandleFramerateKeys();
    drawing = IsFrameDue();
    postProcessing = postFX && postFX->enabled;
    Update(drawing);
    if (drawing && vidMan->trackScene) vidMan->trackScene->Render(false);
    DrawOverlays(drawing);
    renderDevice->EndScene();

    if (const VehicleSlot* viewed = dynMan->GetViewedSlot(); viewed && terrainDebugMode != 0)
        DrawTerrainDebug(TerrainDebugView(terrainDebugMode), *viewed->vehicle);
    if (const VehicleSlot* player = dynMan->GetPlayerSlot()) {
        AdvancedVehicleModelBase& model = *player->vehicle->model;
        model.DrawEditorOverlay(model.GetEditorMode());
    }
    dynMan->DrawFlowDebug();
}

void Render::HandleDevelopmentKeys() {
    constexpr double shortestInterval = 0.2;  // s
    constexpr uint32_t firstHighlight = 4, secondHighlight = 32;
    for (const uint16_t key : GetFrameTypedKeys()) {
        const auto isControl = [&](uint16_t scanCode) { return key == (TypedKey::ctrl | scanCode); };
        const double now = vidMan->realTimeSinceRestart;
        if (isControl(ScanCode::w) && vidMan->trackScene &&
            std::abs(now - sceneDebugStamp) > shortestInterval) {
            sceneDebugMode = (sceneDebugMode + 1) % debugModeCount;
            sceneDebugStamp = now;
            vidMan->trackScene->SetMeshHighlight(firstHighlight, sceneDebugMode == 1, 0);
            vidMan->trackScene->SetMeshHighlight(secondHighlight, sceneDebugMode == 2, 0);
        }
        if (isControl(ScanCode::g)) WriteVidmemReport(*renderDevice);
        if (isControl(ScanCode::h)) terrainDebugMode = (terrainDebugMode + 1) % debugModeCount;
    }
}

void Render::Update(bool live) {
    if (!displayPlugins.empty() && cameraManager->GetActiveView() && game->ArePluginsReady()) {
        const std::lock_guard lock(pluginManager->lock);
        displayPlugins.front()->object->ReceiveWindow(pluginManager->FillScreenInfo().window);
    }
    if (!live || !vidMan->trackScene) return;

    weather->UpdateSkyAndRain();
    if (postFX) postFX->Update(vidMan->graphicsStep);
    UpdateGridMarker();
    if (const VehicleSlot* viewed = dynMan->GetViewedSlot()) {
        VehicleGraphics& graphics = *viewed->vehicle->graphics;
        vidMan->trackScene->SetFocusInstance(graphics.body.instance);
        if (ReadBetweenSteps([&] { return viewed->IsInUse(); })) graphics.UpdateCockpitDisplay();
    }
    UpdateVisibleVehicles();
    for (int i = 0; i < dynMan->GetActiveCount(); ++i) dynMan->GetSlot(i)->vehicle->graphics->UpdateFade();
    if (movers) {
        movers->UpdateRotators(vidMan->graphicsStep);
        movers->UpdateClockHands(weather->GetDisplayedClock());
    }
    if (SideViewsLeaveGaps()) renderDevice->Clear(0);
}

void Render::DrawOverlays(bool withPlugins) {
    const PluginScreenInfo screen = pluginManager->FillScreenInfo();
    if (withPlugins) CallOverlayPlugins(&PluginObject::BeforeOverlays, screen);
    onScreen->DrawFrame();
    if (withPlugins) CallOverlayPlugins(&PluginObject::AfterOverlays, screen);
}
