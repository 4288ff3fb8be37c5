// Puts a vehicle somewhere else, and stops it or gives it a speed; and how high it is over the ground.
#include "ai/path/aidatabase.h"
#include "collision/trackheight.h"
#include "game/physicsthread.h"
#include "game/vehicleslot.h"
#include "vehicle/rollinggear.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehiclecollision.h"

namespace {

// How high a point is above the ground, in m. None when the ground is further away than the range, above or
// below.
std::optional<float> MeasureHeight(const Vec3& point, float range) {
    // The result is negative for a point below the ground.
    const GroundHit hit = QueryTrackGroundHeight(Vec3d(point), range);
    if (!hit || point.y - hit.height > range) return {};
    return float(point.y - hit.height);
}

// Lowers the car until its first wheel touches the ground; the others reach down as far as they can.
void DropToGround(Vehicle& car) {
    constexpr float range = 1.2f, squash = 0.01f;  // m
    std::array<std::optional<float>, 4> heights;
    float lowest = FLT_MAX;
    for (size_t i = 0; i < heights.size(); ++i) {
        const VehicleWheelState& wheel = car.wheels[i];
        // The test point is the lowest the wheel reaches, in the car's axes; the orientation and
        // position then bring it into the world.
        const Vec3 bottom(wheel.wheelPosition.x, wheel.lowestPoint, wheel.wheelPosition.z);
        heights[i] = MeasureHeight(car.orientation * bottom + car.position, range);
        lowest = std::min(lowest, heights[i].value_or(FLT_MAX));
    }
    // With no ground in range under any wheel, the car stays where it was put.
    if (lowest == FLT_MAX) return;
    // A negative height, from a wheel under the ground, lifts the car instead.
    car.position.y -= lowest;
    for (size_t i = 0; i < heights.size(); ++i) {
        VehicleWheelState& wheel = car.wheels[i];
        if (!heights[i]) continue;
        // The heights were measured before the car came down, so `lowest` is taken off to get the
        // gap that is left. With a lowest point of -0.40, a radius of 0.33 and a gap of 0.02, the
        // wheel centre goes to -0.10; a rest height of -0.08 would stop it there.
        const float onGround = wheel.lowestPoint + wheel.tyreRadius - squash - (*heights[i] - lowest);
        wheel.wheelPosition.y = std::max(wheel.restHeight, onGround);
    }
}

}  // namespace

Vec3 Vehicle::GetReferenceOffset() const { return nose; }

// The same sum as in SetReferencePose, for angles the car need not have: it moves nothing and
// leaves out the drop to the ground.
Vec3 Vehicle::GetPositionForReference(const Vec3& atAngles, const Vec3& reference) const {
    Matrix33 turned;
    turned.SetEuler(atAngles);
    return reference - turned * nose;
}

// The order matters: the orientation turns the nose offset, and the drop may still change the
// height, so the waypoint search, the collision body and the model come after both. The velocity
// is left as it was.
void Vehicle::SetReferencePose(const Vec3& newAngles, const Vec3& reference, bool drop) {
    Expect(HoldsSteps());
    orientation.SetEuler(angles = newAngles);
    position = reference - orientation * nose;
    if (drop) DropToGround(*this);
    // The old suspension load belongs to the old place.
    for (VehicleWheelState& wheel : wheels) wheel.compression = wheel.share = 0;
    settling = true;
    lastPlacedPosition = nearestWaypointPosition = position;
    nearestWaypoint = aiDatabase->FindNearestWaypoint(position, nullptr);
    SyncCollisionBody();
    if (controlMode == localPhysics) model->Place(Vec3d(position), Vec3d(angles));
}

// This is the middle of the body's box, found from its six sides and not from the axles;
// bodyOrigin shifts it into the car's axes before it is turned.
Vehicle::Pose Vehicle::GetWheelbaseCentre() const {
    const GraphicsLayout& body = graphicsLayout;
    const Vec3 centre =
        Vec3(body.bodyLeft + body.bodyRight, body.bodyBottom + body.bodyTop, body.bodyFront + body.bodyRear) /
        2;
    return {orientation * (centre + bodyOrigin) + position, angles};
}

// Also stores the result, kept within 7.5 cm of centreHeight: with 0.30, a measured 0.50 becomes
// 0.375. Without ground in range the stored height stays.
std::optional<float> Vehicle::QueryRideHeight(const Vec3& point) {
    constexpr float range = 2, travel = 0.075f;  // m
    const auto height = MeasureHeight(point, range);
    if (!height) return {};
    return rideHeight = std::clamp(*height, centreHeight - travel, centreHeight + travel);
}

// Estimates when the contact began, from the speed of the body at that point along the normal. A
// depth of 0.02 m at 4 m/s puts it 0.005 s before the last step. It goes back one tick at most,
// and a speed of 0 is caught before the division.
double Vehicle::GetContactStep(const Vec3& point, const Vec3& normal, float depth) const {
    const pTavik::pmRigidBody& body = collision->rigidBody;
    const Vec3d moving = body.velocity + Cross(body.angularVelocity, Vec3d(point) - body.position);
    const double speed = std::fabs(Dot(Vec3d(normal), moving));
    return speed == 0 ? lastStepTime : lastStepTime - std::clamp(depth / speed, 0.0, double(tickLength));
}

void Vehicle::StopMotion() {
    Expect(HoldsSteps());
    velocity = localVelocity = angularVelocity = {};
    for (VehicleWheelState& wheel : wheels) wheel.spinSpeed = 0;
    drivenWheelSpeed = 0;
    if (controlMode != localPhysics) return ShiftToGear(0);
    constexpr int directChoice = 1;
    model->StopMotion();
    model->RequestGear(0, directChoice);
}

// Wheels that roll forward spin negatively, hence the minus: a ratio of 10 at -60 rad/s gives an
// engine speed of 600. Rolling backward then gives less than idle speed, and so neutral.
RollingGear FindRollingGear(const Vehicle& car, float speed, float drivenWheelSpeed) {
    const auto speedIn = [&](int32_t gear) { return -(car.GetRatio(gear) * drivenWheelSpeed); };
    // The lowest gear that leaves some room to the rev limit: more of it at low speed.
    const float highest = car.revLimit * std::min(0.01f * std::fabs(speed) + 0.45f, 0.85f);
    int32_t gear = 1;
    while (gear < car.forwardGears && speedIn(gear) >= highest) ++gear;
    // The search ends at the top gear even if that is still too fast, so the engine speed needs
    // this cap.
    const float engineSpeed = std::min(speedIn(gear), car.limiter.upper);
    return engineSpeed < car.idleSpeed ? RollingGear{0, car.idleSpeed} : RollingGear{gear, engineSpeed};
}

void Vehicle::SetForwardSpeed(float speed) { SetVelocity(orientation.Column(2) * -speed); }

void Vehicle::SetVelocity(const Vec3& newVelocity) {
    Expect(HoldsSteps());
    velocity = newVelocity;
    localVelocity = orientation.TransposeTimes(velocity);
    angularVelocity = {};
    // Each wheel rolls without slip: -30 m/s on a radius of 0.3 m gives -100 rad/s. The driven
    // wheel speed is taken from these, and the gear from that, so the three steps must keep their
    // order.
    for (VehicleWheelState& wheel : wheels) wheel.spinSpeed = localVelocity.z / wheel.rollingRadius;
    UpdateDrivenWheelSpeed();

    const RollingGear rolling = FindRollingGear(*this, localVelocity.z, drivenWheelSpeed);
    gear = rolling.gear, engineSpeed = rolling.engineSpeed;
    pendingGear = -2;
    shiftTimer = 0;
    if (controlMode == localPhysics) model->SetVelocity(Vec3d(velocity));
}
