// Draws one frame: updates what must keep up with it, then draws the scene, then what lies over the scene.
#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "game/dynman.h"
#include "game/framelock.h"
#include "game/game.h"
#include "game/pluginmanager.h"
#include "hud/onscreen.h"
#include "input/hwinput.h"
#include "render/renderdevice.h"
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

// Without an attached camera there are no side views to ask, and the answer is false. One adjusted
// side is enough for true.
bool SideViewsLeaveGaps() {
    if (!cameraManager->attached) return false;
    const auto& adjustments = cameraManager->attached->sideViews.adjustments;
    return adjustments[SideViews::left].useAdjust || adjustments[SideViews::right].useAdjust;
}

}  // namespace

// Whether this frame is drawn is decided once, in `drawing`, and handed to Update and
// DrawOverlays, so that they agree. When it is not due, the scene and the overlay plug-ins are
// left out, but the displays are still drawn and EndScene is still called. The keys come first, so
// a new terrainDebugMode already counts in this frame.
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

// The window is passed on even in frames that are not drawn; the rest needs both a frame to draw
// and a scene.
void Render::Update(bool live) {
    if (!displayPlugins.empty() && cameraManager->GetActiveView() && game->ArePluginsReady()) {
        const std::lock_guard lock(pluginManager->lock);
        // Of the plug-ins that Enter has collected, just the first is told.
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
        // Rotators move on by the frame's time step, while the clock hands are set from the
        // displayed time.
        movers->UpdateRotators(vidMan->graphicsStep);
        movers->UpdateClockHands(weather->GetDisplayedClock());
    }
    // The scene is drawn after this, so the clear takes away the old picture where the adjusted
    // side views cover nothing.
    if (SideViewsLeaveGaps()) renderDevice->Clear(0);
}
