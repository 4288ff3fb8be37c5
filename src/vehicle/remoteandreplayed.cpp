// Moves another player's vehicle, or shows one in a replay, as its last message or the recording has it:
// pose, wheels, lights and lost parts.
#include "game/dynman.h"
#include "game/events/locationstate.h"
#include "game/physicsthread.h"
#include "game/vehicleslot.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/soundcues.h"
#include "vehicle/vehicle.h"

namespace {

void PoseWheel(VehicleWheelState& wheel, const Vehicle& car, const LocationState& state, size_t i) {
    wheel.wheelPosition.y = wheel.restHeight + state.suspensionTravel[i];
    wheel.spinSpeed = state.wheelSpin[i];
    if (i < 2) wheel.SetSteerAngle(car.steeringLock * state.steering + wheel.staticSteer);
}

void MoveRemoteVehicle(Vehicle& car, const LocationState& state, int32_t gear) {
    car.ApplyRemoteState(state, gear);
    for (size_t i = 0; i < car.wheels.size(); ++i) PoseWheel(car.wheels[i], car, state, i);
    car.ApplyRemoteEngineState(state.engineSpeed, state.throttle, state.brake);
    car.SetSteering(state.steering);
    car.headlightsOn = state.headLights;
    car.slot->scoring->formation.inPlace = state.inPlace;
    car.frontFlapOpen = state.frontFlap, car.rearFlapOpen = state.rearFlap > 0;
}

// Writes only what the frames show: the vehicle itself stays where the live session has it.
void ShowReplayedVehicle(Vehicle& car, const LocationState& state, int32_t gear, double time) {
    FrameState& frame = car.frameState;
    constexpr double longestStep = 0.25;  // s: a jump in the replay does not turn the wheels
    const double step = std::fabs(time - frame.time) < longestStep ? time - frame.time : 0;
    Matrix33 orientation;
    orientation.SetEuler(state.angles);
    CopyPoseToRecord(state.position, orientation, state.velocity, time, frame);
    frame.controlMode = replayPlayback;
    frame.angularVelocity = state.angularVelocity;
    frame.localAcceleration = frame.orientation.TransposeTimes(state.acceleration);
    frame.headPose = {};
    frame.gear = gear, frame.engineSpeed = state.engineSpeed;
    const Vehicle::DriveValues drive = car.ComputeRemoteDriveForce(state, gear != 0);
    frame.drivetrainTorque = drive.torque, frame.drivenWheelSpeed = drive.drivenValue;
    frame.steering = state.steering, frame.throttle = state.throttle, frame.brake = state.brake;
    frame.throttleCut = frame.clutch = 0;
    frame.headlightsOn = state.headLights, frame.brakeLightsOn = state.brake > Vehicle::brakeLightPedal;
    frame.frontFlapOpen = state.frontFlap, frame.rearFlapOpen = state.rearFlap > 0;
    for (size_t part = 0; part < frame.partStates.size(); ++part)
        frame.partStates[part] = car.partStates[part] == Vehicle::partAbsent
                                     ? uint8_t(Vehicle::partAbsent)
                                     : uint8_t(state.partFlags >> part & 1);
    for (size_t i = 0; i < car.wheels.size(); ++i) {
        VehicleWheelState wheel = car.wheels[i];
        PoseWheel(wheel, car, state, i);
        const Matrix33d& turned = frame.wheels[i].pose.orientation;
        const Matrix33d& upright = frame.wheels[i].pose.upright;
        const Vec3d top = upright.TransposeTimes(turned.Column(1));
        wheel.spinAngle = float(std::atan2(top.z, top.y) + wheel.spinSpeed * step);
        frame.wheels[i].pose = wheel.GetPose();
        frame.wheels[i].pickup = frame.wheels[i].springSpeed = 0;  // a recording does not hold these
    }
    frame.cues.clear();
    if (dynMan->GetViewedSlot() == car.slot) AddWindNoise(frame, state.velocity.Length());
    car.FillWheelEffects();
}

}  // namespace

void VehicleSlot::ApplyState(const GameEvent& event, double time) {
    Expect(HoldsSteps());
    const ControlMode mode = GetControlMode();
    if (event.payloadLength != LocationState::size || (mode != remoteVehicle && mode != replayPlayback))
        return;
    const LocationState state = LocationState::Read(event);
    if (!state.position.IsFinite() || !state.angles.IsFinite()) return;
    const int32_t gear = std::clamp(LocationState::GearOfType(event.type), -1, Vehicle::mostGears);

    const std::lock_guard lock(vehicle->frameStateLock);
    locationFlag = state.onPitLane;
    wiperState = state.wiperState;
    FrameState& frame = vehicle->frameState;
    frame.driverShown = state.driverShown, frame.pitLimiterOn = state.pitLimiter;
    frame.warningLight = state.warningLight;
    frame.fadeDistance = state.fadeDistance, frame.fadeAmount = state.fadeAmount;
    if (mode == replayPlayback) return ShowReplayedVehicle(*vehicle, state, gear, time);

    MoveRemoteVehicle(*vehicle, state, gear);
    // Events report at once when a part is lost or put back. This makes up for events that did not arrive.
    constexpr double partsInterval = 15;  // s
    if (std::fabs(time - partsTime) < partsInterval) return;
    partsTime = time;
    for (int part = 0; part < partCount; ++part)
        if (state.partFlags >> part & 1)
            vehicle->DetachPart(part);
        else
            vehicle->ReattachPart(part);
}
