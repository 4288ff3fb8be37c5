// The simplified model's springs, dampers, anti-roll bars and bump stops, from the ground under each wheel to
// the forces on the body.
#include "foundation/random.h"
#include "vehicle/groundpoint.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehiclewheelstate.h"
#include "world/terrainmaterial.h"

namespace {

// Adds the loads of the anti-roll bar and the bump stops, which couple the wheels of an axle.
void CoupleWheels(SimplifiedAxles::Axle& axle, VehicleWheelState& left, VehicleWheelState& right,
                  size_t heightIndex) {
    const float most = std::max(0.f, std::min(left.load, right.load));
    const float transfer = std::clamp((left.travel - right.travel) * axle.antiRoll, -most, most);
    left.load += transfer, right.load -= transfer;

    axle.heights[heightIndex] = axle.unloadedHeight - (left.compression + right.compression) / 2;
    const float depth = axle.packerGap - axle.GetHeight();
    if (depth <= 0) return;
    constexpr float risingDepth = 0.01f;  // m: from this depth on the rate no longer rises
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
    constexpr float scrapingGrip = 0.3f, seized = 1e6f;  // share of the tyre's grip; N m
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

namespace {

struct GroundPlane {
    double height;  // m, below the wheel
    Vec3d normal;
    const TerrainMaterial* surface;
};

// The ground is felt on a fixed net of triangles, so that a wheel finds no steps in it.
std::optional<GroundPlane> FeelGround(const Vec3d& wheel) {
    constexpr double cell = 0.2, half = cell / 2, range = 1.2;  // m
    const Vec3d centre(std::nearbyint(wheel.x / cell) * cell, wheel.y, std::nearbyint(wheel.z / cell) * cell);
    const bool nearHalf = (wheel.x - centre.x) + (wheel.z - centre.z) <= 0;
    const Vec3d offsets[] = {
        {-half, 0, half}, {nearHalf ? -half : half, 0, -half}, {half, 0, nearHalf ? -half : half}};

    std::array<Vec3d, 3> corners;
    const TerrainMaterial* surface = nullptr;
    double nearest = DBL_MAX;
    for (size_t i = 0; i < corners.size(); ++i) {
        Vec3d& corner = corners[i] = centre + offsets[i];
        auto ground = FindGround(corner, range);
        if (!ground) ground = FindGround(corner = centre + offsets[i] * 0.5, range);
        if (!ground) {
            ground = FindGround(wheel, range);
            if (!ground) return {};
            return GroundPlane{ground->height, {0, 1, 0}, ground->surface};
        }
        if (const double distance = (corner - wheel).LengthSquared(); distance <= nearest)
            nearest = distance, surface = ground->surface;
        corner.y = ground->height;
    }
    const Vec3d normal = Cross(corners[2] - corners[0], corners[1] - corners[0]).Normalized();
    const Vec3d away = wheel - corners[0];
    return GroundPlane{corners[0].y - (normal.x * away.x + normal.z * away.z) / normal.y, normal, surface};
}

}  // namespace

void VehicleWheelState::UpdateGroundContact(const Matrix33& orientation) {
    load = compression = travel = 0;
    const auto ground = FeelGround(Vec3d(worldPosition));
    surface = ground ? ground->surface : nullptr;
    if (!ground) {
        constexpr float farAway = -1e37f;
        signedCompression = farAway;
        return;
    }
    groundGrip = surface ? surface->dryGrip : 1;
    groundNormal = orientation.TransposeTimes(Vec3(ground->normal));
    contactPoint = wheelPosition - groundNormal * rollingRadius;
    const auto height = float(double(worldPosition.y) - ground->height);
    signedCompression = rollingRadius - (height - jackLift) * float(ground->normal.y);
    // The wheels of a car on its roof or its side carry nothing.
    if (groundNormal.y <= 0) signedCompression = std::min(signedCompression, -rollingRadius);
    if (signedCompression < 0) return;

    compression = signedCompression;
    travel = travelRatio * groundNormal.y * compression;
    const float extension = Dot(velocity, groundNormal);  // m/s
    const Damper& damper = extension > 0 ? rebound : bump;
    const bool fast = extension > 0 ? extension > damper.knee : extension < damper.knee;
    load =
        springRate * compression - (fast ? damper.fast * extension + damper.offset : damper.slow * extension);
    if (load < 0) load *= negativeForceScale;
}
