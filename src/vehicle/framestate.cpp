// Fills the copy of a vehicle's state from which graphics and sound work.
#include <numbers>

#include "game/dynman.h"
#include "game/game.h"
#include "multiplayer/netcomm.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

constexpr int samplesPerStep = 8;

// Returns the place in the ring for the samples of this step; the oldest ones make room for them.
size_t AdvanceSamples(FrameWheelRecord& wheel) {
    constexpr int count = FrameWheelRecord::sampleCount;
    static_assert(count % samplesPerStep == 0);
    wheel.samples.resize(count);
    const int place = (wheel.firstSample + wheel.usedSamples) % count;
    if (wheel.usedSamples < count)
        wheel.usedSamples += samplesPerStep;
    else
        wheel.firstSample = (wheel.firstSample + samplesPerStep) % count;
    return size_t(place);
}

void FillFromModel(FrameState& frame, const AdvancedVehicleModelBase& model) {
    frame.headPose = model.GetDriverHeadPose();
    frame.throttleCut = 4 * float(model.GetThrottleCut());
    frame.drivenWheelSpeed = float(model.GetDrivenWheelSpeed());
    frame.drivetrainTorque = float(model.GetDrivetrainTorque());
    frame.clutch = float(model.GetClutch());
    for (int i = 0; i < 4; ++i) {
        FrameWheelRecord& wheel = frame.wheels[size_t(i)];
        wheel.pose = model.GetWheelPose(i);
        wheel.ring = model.GetTireRingPose(i);
        wheel.pickup = float(model.GetTirePickup(i));
        wheel.springSpeed = float(model.GetSpringSpeed(i));
        const size_t place = AdvanceSamples(wheel);
        model.GetTireContactSamples(i, int(place), std::span(wheel.samples).subspan(place, samplesPerStep));
    }
}

void FillFromSimplified(FrameState& frame, Vehicle& car, bool moved) {
    frame.headPose = {};
    frame.throttleCut = car.controlMode == aiKinematic ? car.tractionCut : 0;
    frame.drivenWheelSpeed = frame.drivetrainTorque = frame.clutch = 0;
    for (size_t i = 0; i < car.wheels.size(); ++i) {
        VehicleWheelState& wheel = car.wheels[i];
        if (car.controlMode == remoteVehicle)
            wheel.spinAngle = std::fmod(wheel.spinAngle + wheel.spinSpeed * float(Game::stepLength),
                                        2 * std::numbers::pi_v<float>);
        FrameWheelRecord& shown = frame.wheels[i];
        if (moved || car.controlMode == remoteVehicle) {
            shown.pose = wheel.GetPose();
            shown.ring = {};
            shown.ring.loadedRadius = wheel.rollingRadius;
            shown.pickup = shown.springSpeed = 0;
        }
        const size_t place = AdvanceSamples(shown);
        std::fill_n(shown.samples.begin() + ptrdiff_t(place), samplesPerStep,
                    uint16_t((1 - wheel.tread) * 31 + 0.5f));
    }
}

}  // namespace

WheelPose VehicleWheelState::GetPose() const {
    WheelPose pose;
    pose.position = Vec3d(wheelPosition + Vec3(1 - steerCos, 0, steerSin) * steeringAxisOffset);
    pose.upright.SetRotationYZ(steerAngle, staticCamber);
    pose.orientation = pose.upright;
    pose.orientation.RotateX(spinAngle);
    pose.spin = spinSpeed;
    return pose;
}

void Vehicle::FillFrameState() {
    FrameState& frame = frameState;
    const bool moved =
        frame.time != lastStepTime || frame.position != position || frame.controlMode != controlMode;
    frame.controlMode = int8_t(controlMode);
    if (controlMode == replayPlayback) return FillWheelEffects();  // the replay writes the rest

    CopyPoseToRecord(position, orientation, velocity, lastStepTime, frame);
    frame.angularVelocity = angularVelocity;
    frame.localAcceleration = localAcceleration;
    frame.gear = gear, frame.engineSpeed = engineSpeed;
    frame.steering = steering, frame.throttle = throttle, frame.brake = brake;
    frame.headlightsOn = headlightsOn, frame.brakeLightsOn = brakeActive;
    frame.frontFlapOpen = frontFlapOpen, frame.rearFlapOpen = rearFlapOpen;
    frame.rearFlapState = uint8_t(dynMan->GetRearFlapState(*slot));
    frame.partStates = partStates;
    frame.scrapeIntensity = scrape.intensity, frame.scrapePoint = scrape.point;
    for (size_t i = 0; i < wheels.size(); ++i) frame.wheels[i].compound = wheels[i].compound;
    if (controlMode != remoteVehicle) {  // for a remote vehicle its messages set the values below
        frame.pitLimiterOn = IsSpeedLimiterOn();
        frame.driverShown = true;
        frame.warningLight = slot->ShowsWarningLight();
        frame.fadeDistance = frame.fadeAmount = 0;
    }
    if (controlMode == localPhysics)
        FillFromModel(frame, *model);
    else
        FillFromSimplified(frame, *this, moved);
    CollectSurfaceEffects(dynMan->GetViewedSlot() == slot);
    if (moved || controlMode == localPhysics) FillWheelEffects();
}
