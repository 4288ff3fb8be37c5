// The torques of the simplified model's engine, gearbox, differential and brakes at its wheels.
#include "vehicle/vehicle.h"

namespace {

void StepStarter(Vehicle& car) {
    constexpr float walkingPace = 5;  // m/s
    if (car.engineSpeed != 0) {
        car.starterTimer = 0;  // the engine runs, perhaps started without the starter
        return;
    }
    if (car.velocity.LengthSquared() >= walkingPace * walkingPace) return;
    car.brake = 1;
    if (car.starterTimer <= 0) return;
    const float before = car.starterTimer, catches = car.starterTiming[2];
    car.starterTimer -= car.currentPassTime;
    constexpr uint8_t startSound = 63;
    if (before > catches && car.starterTimer <= catches) car.PostSoundEvent(2, 1, startSound, 1);
    if (car.starterTimer <= 0) car.engineSpeed = car.idleSpeed;
}

// True while the limiter cuts the engine.
bool StepHardLimiter(Vehicle& car) {
    if (car.engineSpeed >= car.revLimit) car.limiter.timer = car.limiter.hardTime;
    if (car.limiter.timer <= 0) return false;
    car.limiter.timer -= car.currentPassTime;
    return true;
}

void DriveWheels(Vehicle& car) {
    const float wheelDriven = car.GetGearEngineSpeed(car.gear);
    float torque = car.outputTorque;
    // A slipping clutch drives the slower of engine and wheels, and never brakes it.
    if (car.engineSpeed > wheelDriven) torque = std::max(torque, 0.f);
    if (car.engineSpeed < wheelDriven) torque = std::min(torque, 0.f);
    torque *= -car.GetRatio(car.gear);

    if (car.driveLayout == Vehicle::fourWheelDrive) {
        for (size_t i = 0; i < car.wheels.size(); ++i)
            car.wheels[i].driveTorque = torque * (i < 2 ? car.frontSplit : car.rearSplit);
        return;
    }
    const size_t first = car.driveLayout == Vehicle::frontDrive ? 0 : 2;
    VehicleWheelState &left = car.wheels[first], &right = car.wheels[first + 1];
    const Vehicle::Differential& differential = car.differentials[size_t(car.gear + 1)];
    // Each wheel is brought halfway to the other's speed.
    const float needed = (left.spinSpeed - right.spinSpeed) / 2 * differential.inertia / car.currentPassTime;
    const float locking = std::clamp(needed, -differential.lockingTorque, differential.lockingTorque);
    left.driveTorque = torque / 2 - locking;
    right.driveTorque = torque / 2 + locking;
}

// Late in an upshift the closing clutch pulls the engine down, and with that the car forward.
void CloseClutchAfterUpshift(Vehicle& car) {
    const int32_t next = car.requestedGear;
    const bool closing =
        car.shiftingUp && next >= 2 && car.shiftTimer > 0 && car.shiftTimer < car.upshiftTime / 2;
    if (!closing || car.engineSpeed <= car.GetGearEngineSpeed(next)) return;
    float weakest = FLT_MAX;
    for (size_t i = 0; i < car.wheels.size(); ++i)
        if (car.IsDriven(i)) weakest = std::min(weakest, car.wheels[i].GetUsableTorque());
    const float perWheel = car.GetRatio(next) / car.CountDrivenWheels();
    const float clutchHolds = 1.8f * car.GetEngineTorque(car.engineSpeed, 1, car.ramAirSpeed);
    car.outputTorque = -std::min(std::max(clutchHolds, 0.f), weakest / perWheel);
    for (size_t i = 0; i < car.wheels.size(); ++i)
        if (car.IsDriven(i)) car.wheels[i].driveTorque = car.outputTorque * perWheel;
}

}  // namespace

// Between two gears the throttle brings the engine to the speed of the next one.
void Vehicle::StepGearShift() {
    shiftTimer -= currentPassTime;
    if (shiftTimer <= 0) {
        gear = requestedGear;
        return;
    }
    const float target = requestedGear == 1 && launching ? launchSpeed : GetGearEngineSpeed(requestedGear);
    constexpr float band = 100;  // rad/s from no throttle to full
    throttle = std::clamp((target - engineSpeed) / band + 0.5f, 0.f, 1.f);
}

void Vehicle::StepSimplifiedDriveline() {
    StepStarter(*this);
    for (size_t i = 0; i < wheels.size(); ++i) {
        wheels[i].brakeTorque = brake * GetBrake(i).torque + GetBrake(i).friction;
        wheels[i].driveTorque = 0;
    }
    if (fuel <= 0) throttle = 0;
    const bool cut = StepHardLimiter(*this);
    outputTorque = RunEngine(cut ? 0 : throttle, ramAirSpeed, fuel > 0 ? 1 : 0) * clutchEngagement;
    if (gear != 0 && engineSpeed > 0)
        DriveWheels(*this);
    else
        CloseClutchAfterUpshift(*this);
}
