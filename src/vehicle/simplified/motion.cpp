// The simplified motion: one rigid body on four sprung wheels, in a few passes for each tick.
#include "ai/path/waypoint.h"
#include "game/physicsthread.h"
#include "multiplayer/netcomm.h"
#include "vehicle/vehicle.h"

namespace {

Vec3 Product(const Vec3& a, const Vec3& b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }

Vec3 GetAngularAcceleration(const Vehicle& car) {
    return Product(Product(car.torqueStabilisation, car.passTorque), car.inverseInertia);
}

// A parked car needs no passes.
bool IsAsleep(const Vehicle& car) {
    const auto below = [](const Vec3& v, float limit) { return v.LengthSquared() < limit * limit; };
    return car.engineSpeed == 0 && car.starterTimer <= 0 && car.brake == 1 && !car.settling &&
           below(car.localVelocity, 0.0005f) && below(car.angularVelocity, 0.0002f) &&
           below(car.localAcceleration, 0.005f) && below(GetAngularAcceleration(car), 0.002f);
}

float LimitThrottle(const SimplifiedEngine& engine, float throttle) {
    const auto& band = engine.limiter;
    if (engine.engineSpeed >= band.upper) return 0;
    if (engine.engineSpeed <= band.lower) return throttle;
    return std::min(throttle, (band.upper - engine.engineSpeed) / (band.upper - band.lower));
}

}  // namespace

float VehicleMotion::GetInverseEffectiveMass(const Vec3& point, const Vec3& axis) const {
    return 1 / (inverseMass + Dot(axis, Cross(Product(inverseInertia, Cross(point, axis)), point)));
}

void Vehicle::StepSimplified() {
    Expect(HoldsSteps());
    throttleEcho = throttle;
    for (size_t i : {0, 1}) wheels[i].SetSteerAngle(steeringLock * steering + wheels[i].staticSteer);
    UpdateBrakeLight();
    if (IsAsleep(*this)) return;
    settling = false;

    const bool turnsFast = angularVelocity.LengthSquared() > rotationThresholdSq;
    currentPassTime = turnsFast ? passTimeExtra : passTime;
    const Waypoint* const waypoint = GetNearestWaypoint();
    const float roadGrip = waypoint ? GetRoadGrip(waypoint->road) : 1;
    for (VehicleWheelState& wheel : wheels) {
        wheel.passTime = currentPassTime;
        wheel.surfaceGrip = roadGrip;
    }
    for (int pass = passesPerTick + turnsFast; pass > 0; --pass) {
        throttle = LimitThrottle(*this, throttleEcho);
        BeginSimplifiedPass();
        ApplySimplifiedAeroAndAssist();
        StepSimplifiedDriveline();
        StepSimplifiedSuspension();
        IntegrateSimplified();
    }
    angles = orientation.GetEuler();
    for (size_t i = 0; i < wheels.size(); ++i) {
        VehicleWheelState& wheel = wheels[i];
        float radius = wheel.tyreRadius + wheel.radiusGrowth * std::fabs(wheel.spinSpeed) -
                       wheel.radiusDeflection * wheel.load;
        // A car without this wheel rests on its floor there.
        if (IsPartOff(i)) radius -= (i < 2 ? frontAxle : rearAxle).clearance;
        wheel.rollingRadius += (std::max(radius, wheel.rimRadius) - wheel.rollingRadius) / 4;
    }
}

void Vehicle::BeginSimplifiedPass() {
    const Wrench righting = flipDirection != 0 ? ComputeRightingImpulse(false) : Wrench();
    passForce = righting.force, passTorque = righting.torque;
    if (shiftTimer > 0) StepGearShift();
    if (gear == pendingGear) return;

    pendingGear = gear;
    const float ratio = GetRatio(gear), share = rotatingInertia * ratio * ratio / CountDrivenWheels();
    for (size_t i = 0; i < wheels.size(); ++i) {
        if (!IsDriven(i)) continue;
        const size_t like = driveLayout == fourWheelDrive ? i : i & ~size_t(1);
        wheels[i].effectiveInertia = wheels[like].inertia + share;
        wheels[i].inverseInertia = 1 / wheels[i].effectiveInertia;
    }
}

// --- integration ----------------------------------------------------------------------------------

namespace {

// With a slipping clutch the engine runs as the throttle says, until the wheels have caught up.
void StepLaunch(Vehicle& car, float wheelDriven) {
    const float step = car.currentPassTime;
    car.clutchEngagement = std::min(1.f, car.clutchEngagement + car.clutchRate * step);
    const float target = car.idleSpeed + car.throttle * (car.launchSpeed - car.idleSpeed);
    const float braking = std::max(1 - car.throttle, car.clutchEngagement) *
                          car.GetEngineTorque(car.engineSpeed, 0, car.ramAirSpeed);
    const float slowed = car.engineSpeed + braking / car.rotatingInertia * step;
    car.engineSpeed = std::min(std::max(slowed, target), car.upshiftSpeed);
    if (car.engineSpeed > wheelDriven) return;
    car.launching = false;
    car.clutchEngagement = 1;
    car.engineSpeed = wheelDriven;
}

void IntegrateEngine(Vehicle& car) {
    if (car.engineSpeed == 0) return;
    const float change = car.outputTorque / car.rotatingInertia * car.currentPassTime;
    if (car.fuel <= 0) {
        car.engineSpeed = std::max(0.f, car.engineSpeed - std::fabs(change));
        return;
    }
    if (car.gear == 0)
        car.engineSpeed += change;
    else if (car.gear == 1 && car.launching)
        StepLaunch(car, car.GetGearEngineSpeed(1));
    else
        car.engineSpeed = car.GetGearEngineSpeed(car.gear);
    const float highest = car.limiter.upper + float(car.boostLevel) * car.boostEffects[0];
    car.engineSpeed = std::max(std::min(car.engineSpeed, highest), car.idleSpeed);
}

}  // namespace

void Vehicle::IntegrateSimplified() {
    const float step = currentPassTime;
    localAcceleration = passForce * inverseMass;
    acceleration = orientation * localAcceleration;
    position += velocity * step;
    velocity += acceleration * step;
    if (const float rate = angularVelocity.Length(); rate > 0)
        orientation.RotateAxisAngle(rate * step, angularVelocity / rate);
    angularVelocity += GetAngularAcceleration(*this) * step;
    localVelocity = orientation.TransposeTimes(velocity);

    for (VehicleWheelState& wheel : wheels) wheel.IntegrateSpin();
    UpdateDrivenWheelSpeed();
    IntegrateEngine(*this);
}
