// What graphics and sound show at the wheels: skids, glowing brakes, sparks. Other players get it too.
#include "camera/replay/replayman.h"
#include "collision/trackheight.h"
#include "foundation/random.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/vehicleslot.h"
#include "multiplayer/netcomm.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/sentsmokeandbrakeglow.h"

namespace {

constexpr float slideThreshold = 2;  // m/s

void FillSimplifiedEffects(VehicleEffects& effects, const Vehicle& car) {
    for (size_t i = 0; i < car.wheels.size(); ++i) {
        const VehicleWheelState& wheel = car.wheels[i];
        VehicleEffects::Wheel& shown = effects.wheels[i];
        const bool loaded = wheel.load > 0 && !car.IsPartOff(i);
        const float sliding = loaded && wheel.saturation < 0.36f ? 1 - wheel.saturation : 0;
        shown.skid = std::clamp((sliding - 0.6f) / 0.3f, 0.f, 1.f);
        shown.squeal = std::clamp((sliding - 0.4f) / 0.5f, 0.f, 1.f);
        shown.squealSteps = 20;
        shown.surface = loaded ? wheel.surface : nullptr;
        shown.slideSpeed = loaded ? wheel.velocity.Length() - slideThreshold : 0;
        shown.brakeGlow = wheel.GetBrakeGlow();
    }
    for (size_t i = 0; i < effects.exhaust.size(); ++i)
        effects.exhaust[i] = std::max(car.engineFailureEffects[i], 0.f);
}

// The effects of a vehicle that this instance moves.
VehicleEffects GetOwnEffects(const Vehicle& car) {
    VehicleEffects effects;
    if (car.controlMode == localPhysics)
        car.model->GetWheelEffects(effects);
    else
        FillSimplifiedEffects(effects, car);
    return effects;
}

void ShowReceivedEffects(FrameState& frame, const Vehicle& car) {
    UnpackGraphicsState(car.graphics->packedState, frame.effects);
    for (size_t i = 0; i < car.wheels.size(); ++i) {
        VehicleEffects::Wheel& shown = frame.effects.wheels[i];
        constexpr double range = 1.2;  // m
        const Vec3 place(frame.wheels[i].pose.position);
        const Vec3d centre(frame.orientation * place + frame.position);
        const GroundHit ground = QueryTrackGroundHeight(centre, range);
        const bool touches = ground && ground.height > centre.y - car.wheels[i].tyreRadius;
        const Vec3 velocity = frame.velocity + frame.orientation * Cross(frame.angularVelocity, place);
        shown.slideSpeed = touches ? velocity.Length() - slideThreshold : 0;
        shown.surface = nullptr;
    }
    frame.scrapeIntensity = 0;  // no message tells of scraping
}

}  // namespace

void Vehicle::FillWheelEffects() {
    if (controlMode == localPhysics || controlMode == aiKinematic)
        frameState.effects = GetOwnEffects(*this);
    else
        ShowReceivedEffects(frameState, *this);
}

void Vehicle::PostTerrainEvent() {
    Expect(HoldsSteps());
    constexpr float shortest = 0.125f, longest = 4;  // s between two events
    const auto now = float(game->GetSimTime());
    const float since = now - graphics->packedStateTime;
    if (since < shortest) return;
    // Frame states are of no use on a server, which fills none, or during an instant replay, when they show
    // the replay's moment.
    const bool shownLive = !netComm->IsServer() && !replayMan->viewActive;
    const VehicleEffects effects = shownLive ? frameState.effects : GetOwnEffects(*this);
    const PackedGraphicsState before = graphics->packedState, &state = graphics->PackState(effects);
    if (since <= longest && state == before) return;
    PostGraphicsState(state, slot->index, now);
    graphics->packedStateTime = now + NextRandomSigned() / 32;
}

void Vehicle::TriggerEmitter(size_t index, const Vec3& sparkVelocity) {
    const std::lock_guard lock(frameStateLock);
    effectEmitters[index] = {15, 10, sparkVelocity};
    emittersChanged = true;
}

void Vehicle::EmitWheelSparks(int wheel, const Vec3& sparkVelocity) {
    TriggerEmitter(undertray.size() + size_t(wheel), sparkVelocity);
}
