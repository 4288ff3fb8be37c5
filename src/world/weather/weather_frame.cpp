// The weather in a frame: passes it on to the sky, the clouds, the lamps and the lightning. Rain and fog:
// rainandfog.cpp.
#include "camera/cameramanager.h"
#include "game/dynman.h"
#include "game/framelock.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/vehicleslot.h"
#include "scene/scene.h"
#include "sound/vehicle/soundslots.h"
#include "vehicle/vehicle.h"
#include "world/editor/weatherbars.h"
#include "world/road/gripline.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/sunocclusion.h"
#include "world/sky/weathergfx.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"
#include "world/weather/weatherparts.h"

namespace {

void Exchange(int32_t& sound, int32_t from, int32_t to) {
    if (sound == from) sound = to;
}

}  // namespace

void Weather::UpdateFrame() {
    Expect(!physicsThread->IsCurrentThread());
    if (!gfx) return;
    const double now = vidMan->graphicsTime;
    RefreshKitTime();
    SampleTimeline(frameSample, parts->frameCursor, now);
    const double scaledTime = timeScale * now;
    HandleWeatherBarsKey(*gfx);

    const bool dark = ComputeLightLevel(frameSample, scaledTime) < parts->climate.NightLightThreshold;
    parts->nightLights.Update(gfx->scene, dark, now);
    parts->lightning.Update(gfx->scene);
    UpdateGraphics(scaledTime);
    parts->dayAndNight.Update(*gfx);
    SwitchSurfaceSounds();
    gripline->UploadVertexBytes();
}

// Gives the sky a new time of day when the authority has sent one. The date stays.
void Weather::RefreshKitTime() {
    const float start = parts->receivedStartTime.exchange(Parts::noNews);
    if (start == Parts::noNews) return;
    platform::LocalTime time = gfx->GetTime();
    SetTimeOfDay(time, start);
    gfx->SetTime(time);
}

void Weather::UpdateGraphics(double scaledTime) {
    Expect(!physicsThread->IsCurrentThread());
    if (const View* view = cameraManager->GetActiveView(); view && gfx->sunOcclusion)
        gfx->sunOcclusion->cameraPosition = view->eyePoint;
    gfx->reflectionCentre.instance = nullptr;
    if (const VehicleSlot* viewed = dynMan->GetViewedSlot()) {
        const VehicleGraphics& graphics = *viewed->vehicle->graphics;
        const Vec3 eye =
            ReadBetweenSteps([&] { return graphics.GetDriverEyePoint().position; });  // steps move the seat
        gfx->reflectionCentre = {eye, graphics.body.instance};
    }
    gfx->Update(float(vidMan->graphicsStep), scaledTime);

    SkyRenderer* sky = gfx->sky.get();
    if (!sky) return;
    if (const float received = parts->receivedTimeScale.exchange(Parts::noNews); received != Parts::noNews)
        sky->timeScale = received;
    timeScale = sky->timeScale;  // the sky's tool bar may have changed it
}

void Weather::UpdateSkyAndRain() {
    View* view = cameraManager->GetActiveView();
    if (!gfx || !view) return;
    const Vec3 camera = view->eyePoint;
    if (Instance* box = parts->skyBox) box->SetPosition({camera.x, box->GetPosition().y, camera.z});
    gfx->HookView(*view, gfx->scene.FindView("REARVIEW"));
    if (!gfx->barsShown && !gfx->AreBarsOpen()) UpdateRainAndFog();  // it would undo what is set in the bars
    parts->clouds.PlaceBillboards(frameSample.clouds, camera, gfx->sky.get());
}

ClockTime Weather::GetDisplayedClock() const {
    if (!gfx || !gfx->sky) return ClockTime::Of(timeOfDay);
    const SkyRenderer::Clock clock = gfx->sky->GetDisplayedClock();
    return {clock.hours, clock.minutes, clock.seconds};
}

// Switches the sounds of the tyres when the road gets wet or dry. The simulation steps read these sounds, so
// none may run meanwhile.
void Weather::SwitchSurfaceSounds() {
    constexpr double noticeable = 0.01, splashing = 0.03;
    const double water = frameSample.GetSurfaceWater(), before = parts->lastSurfaceWater;
    if (std::fabs(water - before) <= noticeable) return;
    parts->lastSurfaceWater = water;
    const bool wet = water > splashing;
    if (before >= 0 && wet == (before > splashing)) return;

    game->RunOnMainThread([wet] {
        constexpr int32_t dryRoll = TerrainMaterial::dry, wetRoll = TerrainMaterial::wet;
        constexpr int32_t drySkid = SoundSlot::skid, wetSkid = SoundSlot::wetSkid;
        for (TerrainMaterial& ground : specialFX->materials) {
            Exchange(ground.roadSound, wet ? dryRoll : wetRoll, wet ? wetRoll : dryRoll);
            Exchange(ground.secondSound, wet ? drySkid : wetSkid, wet ? wetSkid : drySkid);
        }
    });
}
