// A vehicle that another player drives, or that a replay shows: it takes its state from messages or the
// recording.
#include "game/events/locationstate.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/vehicleslot.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehiclecollision.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

// No message tells whether a remote driver waits for the start on the grid or still in his garage. A driver
// who is wrongly thought to be on the grid would hold up the start, and keep the pit exit closed.
void NoticeWhereItWaits(Vehicle& car, double time) {
    constexpr double lateNews = 5;  // s after the green light
    const bool starting = !IsSessionUnderway() || time < double(steward->times.phaseStart) + lateNews;
    if (!game->IsRaceSession() || !starting || car.slot->IsSafetyCar()) return;
    VehiclePitState& pits = *car.slot->pitState;
    const bool inGarage = car.IsInGarage();
    if (inGarage && !pits.inPitLane)
        pits.SetInGarage();
    else if (!inGarage && pits.inPitLane && pits.state == PitStatus::leaving && !car.slot->locationFlag)
        pits.SetDriving();
}

}  // namespace

void Vehicle::StepRemote(double time) {
    lastStepTime = time;
    GameEvent state;
    const bool known = netComm->UpdateRemoteVehicle(slot->index, float(time), state);
    if (known) slot->ApplyState(state, time);
    if (known) NoticeWhereItWaits(*this, time);
    VehiclePitState& pits = *slot->pitState;
    // An instance that joined after the vehicle had left the pits was not told of that, so it is noticed
    // here.
    if (known && !netComm->IsHosting() && pits.inPitLane && pits.state == PitStatus::leaving &&
        !slot->locationFlag && !IsInGarage())
        pits.LeavePitLane(false);
    activeThisTick = (known || activeThisTick) && remoteCollides && slot->SharesTrack();

    constexpr float longSilence = 10;  // s: the dirt and smoke that were last sent are out of date
    const std::lock_guard lock(frameStateLock);
    if (std::fabs(float(time) - graphics->packedStateTime) > longSilence) {
        graphics->packedState = {};
        graphics->packedStateTime = float(time);
    }
}

void Vehicle::ApplyRemoteState(const LocationState& state, int32_t newGear) {
    Expect(HoldsSteps());
    // The collision body must not sweep through all that lies in the way of a jump.
    constexpr float jump = 1;  // m
    const auto explains = [&](const Vec3& moving) {
        return (position + moving * tickLength - state.position).Length() < jump;
    };
    const Vec3 back = position - state.position;
    if (!explains(state.velocity) && !explains(velocity) && !explains((state.velocity + velocity) / 2) &&
        back.Length() > jump) {
        lastPlacedPosition = position = state.position + back.Normalized() * jump;
        SyncCollisionBody();
    }
    position = state.position;
    orientation.SetEuler(angles = state.angles);
    velocity = state.velocity;
    localVelocity = orientation.TransposeTimes(velocity);
    angularVelocity = state.angularVelocity;
    acceleration = state.acceleration;
    localAcceleration = orientation.TransposeTimes(acceleration);
    gear = newGear;
}

void Vehicle::ApplyRemoteEngineState(float speed, float newThrottle, float newBrake) {
    Expect(HoldsSteps());
    engineSpeed = std::clamp(speed, 0.f, GetTopTableSpeed());
    fuel = fuelCapacity / 2;  // no message tells it
    throttle = newThrottle, brake = newBrake;
    UpdateBrakeLight();
    UpdateDrivenWheelSpeed();
    outputTorque = RunEngine(throttle, GetForwardSpeed(), 1);
}

Vehicle::DriveValues Vehicle::ComputeRemoteDriveForce(const LocationState& state, bool withTorque) const {
    const float speed = std::clamp(state.engineSpeed, 0.f, GetTopTableSpeed());
    return {withTorque ? GetEngineTorque(speed, state.throttle, state.velocity.Length()) : 0,
            MeanOfDriven([&](size_t i) { return state.wheelSpin[i]; }) * finalDrive};
}
