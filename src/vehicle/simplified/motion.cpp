// The simplified motion: one rigid body on four sprung wheels, in a few passes for each tick.
#include "ai/path/waypoint.h"
#include "foundation/random.h"
#include "foundation/units.h"
#include "multiplayer/netcomm.h"
#include "vehicle/vehicle.h"
#include "world/terrainmaterial.h"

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
        if (IsPartOff(i)) radius -= (i < 2 ? frontAxle : rearAxle).clearance;  // down to the floor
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

// --- air and help ---------------------------------------------------------------------------------

namespace {

// A level above 0 holds the car back, one below helps it.
void ApplyAssist(Vehicle& car) {
    constexpr float offlineLevel = 128.f / 255, strongest = 50;  // m/s2
    const float level = car.assistLevel - (IsNetworkGame() ? 0 : offlineLevel), strength = level * car.mass;
    car.performance.scale = 1 - 0.2f * level;  // its driver knows it
    const float braking = level > 0 ? 0.01f : 0.04f, driving = level > 0 ? 0.04f : 0.01f;
    car.passForce += car.localVelocity * ((car.brake * braking - car.throttle * driving) * strength);

    const float sideways = -0.3f * strength * std::clamp(car.localAcceleration.x, -strongest, strongest);
    const float back = std::clamp(car.localAcceleration.z, -strongest, strongest);
    float along = (back < 0 ? -0.8f : -0.4f) * strength * back;
    if (car.GetForwardSpeed() > 1 && strength > 0) along += std::fabs(sideways) / 2;
    car.passForce += Vec3(sideways, 0, along);
}

float GetPresentDrag(const Vehicle& car) {
    const float front = car.frontAxle.clearance, rear = car.rearAxle.clearance;
    float drag = car.drag - car.heightDrag + std::fabs(front - rear) * car.dragPerRake +
                 (front + rear) / 2 * car.dragPerHeight;
    for (size_t wing : {0, 1})
        if (car.IsPartOff(Vehicle::frontWingPart + wing)) drag -= car.wingDrag[wing];
    return drag;
}

}  // namespace

void Vehicle::ApplySimplifiedAeroAndAssist() {
    const Vec3 localWind = orientation.TransposeTimes(wind), air = localVelocity - localWind;
    ramAirSpeed = ramDraftScale * localWind.z - localVelocity.z;
    passForce -= orientation.Row(1) * (gravityF * mass);
    passForce.x -= sideDrag * air.x * std::fabs(air.x);
    passForce.y -= verticalDrag * air.y * std::fabs(air.y);

    const float pressure = air.z * air.z;
    if (localVelocity.z < 0) {
        const float back = GetPresentDrag(*this) * pressure, down = downforce * pressure;
        passForce += Vec3(0, -down, back);
        passTorque.x += pressureCentre * down + dragCentreHeight * back;
    } else {
        passForce.z -= drag * pressure;
    }
    performance.scale = 1;
    if (assistLevel != 0) ApplyAssist(*this);
}

// --- suspension -----------------------------------------------------------------------------------

namespace {

// The anti-roll bar and the bump stops.
void CoupleWheels(SimplifiedAxles::Axle& axle, VehicleWheelState& left, VehicleWheelState& right,
                  size_t heightIndex) {
    const float most = std::max(0.f, std::min(left.load, right.load));
    const float transfer = std::clamp((left.travel - right.travel) * axle.antiRoll, -most, most);
    left.load += transfer, right.load -= transfer;

    axle.heights[heightIndex] = axle.unloadedHeight - (left.compression + right.compression) / 2;
    const float depth = axle.packerGap - axle.GetHeight();
    if (depth <= 0) return;
    constexpr float risingDepth = 0.01f;  // m: from there on the rate stays
    const float stop = (axle.bumpStopRising * std::min(risingDepth, depth) + axle.bumpStopRate) * depth;
    left.load += stop, right.load += stop;
}

void UpdateClearance(Vehicle& car, bool front) {
    SimplifiedAxles::Axle& axle = front ? car.frontAxle : car.rearAxle;
    const float rear = car.rearAxle.GetHeight();
    const float clearance = rear + axle.floorFactor * (car.frontAxle.GetHeight() - rear);
    axle.clearance = std::max(clearance, 0.f);

    constexpr float sparkDepth = 0.0033f, sparkSpeed = 5;  // m, m/s
    if (clearance >= -sparkDepth || car.GetSpeed() <= sparkSpeed) return;
    const size_t left = front ? 0 : 2;
    const auto sparks = [&](size_t i) { return car.wheels[i].surface && car.wheels[i].surface->sparks; };
    if (sparks(left) || sparks(left + 1))
        car.TriggerEmitter(left + (NextRandomSigned() > 0), car.velocity * 0.5f + Vec3(0, 3, 0));
}

// What the springs do not carry fades out as the wheel leaves the ground.
float GetDirectLoad(const VehicleWheelState& wheel) {
    constexpr float reach = 0.05f;  // m
    const float share = (std::clamp(wheel.signedCompression, -reach, 0.f) + reach) / reach;
    return wheel.share * wheel.groundNormal.y * share;
}

// Where a wheel is off, its hub and the floor slide over the ground.
void DragCorner(VehicleWheelState& wheel, float speedFactor, const Vec3& contactVelocity,
                const Matrix33& orientation) {
    constexpr float scrapingGrip = 0.3f, seized = 1e6f;  // of the tyre's, N m
    wheel.driveTorque = 0, wheel.brakeTorque = seized;
    wheel.ComputeTyreForce(speedFactor * scrapingGrip, contactVelocity, orientation);
}

}  // namespace

void Vehicle::StepSimplifiedSuspension() {
    for (VehicleWheelState& wheel : wheels) {
        wheel.worldPosition = orientation * wheel.GetMountPoint() + position;
        wheel.velocity = GetPointVelocity(wheel.wheelPosition);
        wheel.UpdateGroundContact(orientation);
    }
    heightIndex = uint8_t((heightIndex + 1) % frontAxle.heights.size());
    CoupleWheels(frontAxle, wheels[0], wheels[1], heightIndex);
    CoupleWheels(rearAxle, wheels[2], wheels[3], heightIndex);
    UpdateClearance(*this, true);
    UpdateClearance(*this, false);

    const float speedFactor = speedSensitivity / (GetSpeed() + speedSensitivity);
    for (size_t i = 0; i < wheels.size(); ++i) {
        VehicleWheelState& wheel = wheels[i];
        if (springsCarryPart) wheel.load += GetDirectLoad(wheel);
        const Vec3 contactVelocity = GetPointVelocity(wheel.contactPoint);
        if (IsPartOff(i))
            DragCorner(wheel, speedFactor, contactVelocity, orientation);
        else
            wheel.ComputeTyreForce(speedFactor, contactVelocity, orientation);
        passForce += wheel.force;
        passTorque += Cross(wheel.contactPoint, wheel.force);
    }
    if (springsCarryPart)
        for (VehicleWheelState& wheel : wheels)
            wheel.share = wheel.shareOf.force * passForce.y + wheel.shareOf.pitch * passTorque.x +
                          wheel.shareOf.roll * passTorque.z;
    for (const VehicleWheelState& wheel : wheels) {
        const Vec3 support = wheel.groundNormal * wheel.load;
        passForce += support;
        passTorque += Cross(wheel.wheelPosition, support);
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
