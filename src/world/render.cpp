// The life of the component that draws the world.
#include "world/render.h"

#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/pluginmanager.h"
#include "vehicle/vehicle.h"
#include "world/editor/lightbars.h"
#include "world/postfx/postfx.h"
#include "world/scenemovers.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

namespace {

// Passes the same screen description to each plug-in that is new enough, and holds the plug-in
// lock throughout the calls.
void TellScreenPlugins(void (PluginObject::*operation)(const PluginScreenInfo&)) {
    const PluginScreenInfo screen = pluginManager->FillScreenInfo();
    const std::lock_guard lock(pluginManager->lock);
    for (const auto& plugin : pluginManager->GetPlugins())
        if (plugin->version >= Render::screenPluginVersion) (plugin->object->*operation)(screen);
}

}  // namespace

// Defined here because the header only declares `PostFX` and `SceneMovers`; their owning pointers
// need the complete types to destroy them.
Render::Render() = default;
Render::~Render() = default;

void Render::Setup() { TRACE(2, "Entered Render::Setup()"); }

void Render::Init() {
    TRACE(2, "Entered Render::Init()");
    // Made even without a track scene; only the search for moving parts needs one.
    movers = std::make_unique<SceneMovers>();
    if (Scene* scene = vidMan->trackScene) {
        movers->SetupRotators(*scene);
        movers->FindClockHands(*scene);
    }
    CreatePostFX();
    // A display that doesn't tell its rate must not stop the picture.
    framePeriod = 1.0 / (vidMan->refresh > 0 ? vidMan->refresh : DisplayMode().refresh);
    frameTimer.Restart(true);
    TellScreenPlugins(&PluginObject::ScreenCreated);
}

void Render::Restart() {
    TRACE(2, "Entered Render::Restart()");
    vehicleVisible.fill(true);
    // The array alone changes nothing on the vehicles. Forgetting the count makes the next update
    // apply it to every one.
    ForgetVisibleVehicles();
    for (VehicleSlot& slot : dynMan->slots) slot.vehicle->graphics->SetLodMultiplier(1);
    if (postFX) postFX->Restart();
}

void Render::RestoreAfterReset() {
    // The reset may have lost the measured luminance, so the remembered steps must not refer to
    // it.
    if (postFX) postFX->ResetHistory();
    if (cameraManager->attached) cameraManager->attached->mirror.RestoreAfterReset();
}

void Render::Post() {
    TRACE(2, "Entered Render::Post()");
    TellScreenPlugins(&PluginObject::ScreenReleased);
    movers.reset();
    CloseLightBars();
    // Must come before the pointer is reset, as the layers of the render device still call into
    // the object.
    if (postFX) postFX->Release();
    postFX.reset();
    // Leaves the default for the next session, even if this one ended with drawing switched off.
    drawing = true;
}

void Render::Exit() { TRACE(2, "Entered Render::Exit()"); }
