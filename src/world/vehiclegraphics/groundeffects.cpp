// What a vehicle leaves behind it: skid marks, smoke, dust and sparks.
#include "collision/trackheight.h"
#include "game/game.h"
#include "game/vehicleslot.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "sound/vehicle/soundslots.h"
#include "vehicle/vehicle.h"
#include "world/effects/effectsclock.h"
#include "world/effects/reaction.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/groundunder.h"
#include "world/vehiclegraphics/vehiclefittings.h"
#include "world/weather/weathersample.h"

namespace {

constexpr size_t firstRimEmitter = 12;  // index in the vehicle's emitters: those of its floor come first

// Whether the keys are held that make the viewed car smoke: makers of tracks look at their smoke that way.
bool IsSmokeAskedFor() {
    return GetFrameControlValue(CC_TCOverride) >= 0.5f &&
           (IsKeyDownInFrame(ScanCode::leftCtrl) || IsKeyDownInFrame(ScanCode::rightCtrl));
}

// Turns what a wheel does to the ground into the amounts of its clouds and marks. A rolling wheel raises only
// dust and spray, and a wet road takes no rubber.
void TakeWheelEffects(const VehicleEffects::Wheel& effects, const TerrainMaterial& surface, bool touches,
                      WheelEmitter& emitter, WheelSkids& skids) {
    constexpr float fullSpray = 0.25f;  // surface water, 0 to 1, that makes the most spray
    const auto water = float(touches ? GetShownWeather().GetSurfaceWater() : 0);
    emitter.dust.amount = effects.slideSpeed;
    emitter.dirt.amount = effects.squeal;
    const float burning = surface.secondSound == SoundSlot::wetSkid ? 0 : effects.skid;
    emitter.tireSmoke.amount = burning;
    emitter.spray = std::min(water / fullSpray, 1.f);
    constexpr float firstMark = 0.25f;  // a light slide leaves none on the road
    const float mark = std::max(0.f, (burning - firstMark) / (1 - firstMark));
    skids.opacities = {mark, effects.squeal, emitter.spray};
}

void LaySkidMarks(VehicleGraphics& graphics) {
    constexpr float touching = 0.1f;  // m below the tyre
    constexpr float lift = 0.02f;     // m: the ground that is drawn is not smoothed, and may lie higher
    for (size_t i = 0; i < graphics.wheels.size(); ++i) {
        const WheelGraphics& wheel = graphics.wheels[i];
        const Vec3 hub = graphics.ToWorld(wheel.tyre.position);
        const GroundUnder ground = FindGroundUnder(hub, tyreRange);
        if (!ground.surface) continue;
        WheelSkids& skids = graphics.fittings->skids[i];
        TakeWheelEffects(graphics.effects.wheels[i], *ground.surface,
                         hub.y - wheel.tyreBounds.maximum.y - ground.height < touching,
                         graphics.fittings->wheelEmitters[i], skids);
        skids.halfWidth = wheel.markWidth;
        specialFX->UpdateSkids(skids, *ground.surface, {hub.x, ground.height + lift, hub.z}, ground.normal);
    }
}

void TakeBodyEffects(VehicleGraphics& graphics) {
    const auto& [white, black, flames] = graphics.effects.exhaust;
    EngineEmitter& engine = graphics.fittings->engineEmitter;
    engine.whiteSmoke.amount = white, engine.blackSmoke.amount = black, engine.flames.amount = flames;
    const float scraping = graphics.fittings->scrapeIntensity;
    graphics.fittings->floorEmitter.dirt.amount = scraping;  // it raises dust as a sliding tyre does
    SparkEmitter& floor = graphics.fittings->sparkEmitters.back();
    floor.source.amount = scraping;
    floor.velocity = graphics.velocity * 0.5f + Vec3{0, 3, 0};
    floor.until = scraping > 0 ? std::numeric_limits<double>::max() : 0;
}

// Where the sparks of an emitter begin, from the body's origin.
Vec3 GetSparkPoint(const VehicleGraphics& graphics, size_t emitter) {
    if (emitter < firstRimEmitter) return graphics.slot->vehicle->undertray[emitter] - graphics.originOffset;
    const size_t wheel = emitter - firstRimEmitter;
    return wheel < graphics.wheels.size() ? graphics.wheels[wheel].tyre.position
                                          : graphics.fittings->floorPoint - graphics.originOffset;
}

// Emits the particles of a moment a little before now, from where the vehicle was then.
void EmitParticles(const VehicleGraphics& graphics, double time, double now) {
    const Vec3 back = graphics.velocity * float(time - now);
    const auto at = [&](const Vec3& point) {
        return SpecialFX::Emission{time, graphics.ToWorld(point) + back, graphics.velocity,
                                   graphics.slot->index};
    };
    const auto onGround = [&](WheelEmitter& emitter, const Vec3& point, double range) {
        const SpecialFX::Emission emission = at(point);
        if (const GroundUnder ground = FindGroundUnder(emission.point, range); ground.surface)
            specialFX->EmitTireEffects(emitter, *ground.surface, emission);
    };
    for (size_t i = 0; i < graphics.wheels.size(); ++i)
        onGround(graphics.fittings->wheelEmitters[i], graphics.wheels[i].tyre.position, tyreRange);
    specialFX->EmitEngineEffects(graphics.fittings->engineEmitter,
                                 at(graphics.slot->vehicle->exhaustPosition - graphics.originOffset));
    onGround(graphics.fittings->floorEmitter, graphics.fittings->floorPoint - graphics.originOffset,
             floorRange);
    for (size_t i = 0; i < graphics.fittings->sparkEmitters.size(); ++i) {
        SparkEmitter& sparks = graphics.fittings->sparkEmitters[i];
        const bool ofRim = i >= firstRimEmitter && i < firstRimEmitter + graphics.wheels.size();
        if (time >= sparks.until || !(ofRim || graphics.fittings->info.bodySparks)) continue;
        SpecialFX::Emission emission = at(GetSparkPoint(graphics, i));
        const GroundUnder ground = FindGroundUnder(emission.point, floorRange);
        if (!ground.surface) continue;
        emission.point.y = ground.height;
        sparks.Emit(*ground.surface, emission);
    }
}

}  // namespace

void EmitGroundEffects(VehicleGraphics& graphics) {
    constexpr double longestGap = 0.25, emissionsPerSecond = 50;
    const double now = GetEffectsTime();
    const double before = std::exchange(graphics.fittings->effectsTime, now);
    const double last = std::max(before, now - longestGap);
    if (now < before)  // time has jumped back: old sparks would go on until their time comes again
        for (SparkEmitter& sparks : graphics.fittings->sparkEmitters) sparks.until = 0;
    if (now <= last || netComm->IsServer()) return;

    if (graphics.IsViewed() && IsSmokeAskedFor())
        for (VehicleEffects::Wheel& wheel : graphics.effects.wheels) wheel.skid = 1;
    if (graphics.controlMode == remoteVehicle || graphics.controlMode == replayPlayback)
        PlayGroundSounds(graphics);
    if (specialFX->reactions.empty()) return;
    LaySkidMarks(graphics);
    TakeBodyEffects(graphics);
    for (int64_t n = std::llrint(last * emissionsPerSecond); n < std::llrint(now * emissionsPerSecond); ++n)
        EmitParticles(graphics, double(n) / emissionsPerSecond, now);
}

// Parts that have begun to scrape since the last frame give off sparks for a moment.
void TakeSparks(Vehicle& car, VehicleGraphics::Fittings& fittings) {
    if (!std::exchange(car.emittersChanged, false)) return;
    for (size_t i = 0; i < car.effectEmitters.size(); ++i) {
        Vehicle::Emitter& source = car.effectEmitters[i];
        if (source.state == 0) continue;
        SparkEmitter& sparks = fittings.sparkEmitters[i];
        sparks.until = GetEffectsTime() + source.counter * Game::stepLength;
        sparks.velocity = source.velocity;
        sparks.source.amount = 1;
        source.state = 0;
    }
}
