// All forces of one integration stage. Afterwards every body has what the constraints are solved against.
//
// Forces act at offsets in world axes from their body's centre.
#include "foundation/text.h"
#include "foundation/units.h"
#include "game/game.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "input/controller.h"
#include "input/devices/keyboard.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "vehicle/groundpoint.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "world/terrainmaterial.h"

namespace {

// Points of the chassis look for ground from a little above themselves.
constexpr double probeRise = 0.15, probeRange = 0.35;  // m

std::optional<GroundPoint> ProbeGround(const Vec3d& point) {
    return FindGround(point + Vec3d(0, probeRise, 0), probeRange);
}

Vec3d PointVelocity(const pmModelBody& body, const Vec3d& offset) {
    return body.velocity + Cross(body.angularVelocity, offset);
}

}  // namespace

void HighDetailVehicle::ComputeForces() {
    model.ClearForces();
    ApplyTestTorques();
    ComputeContactForces();
    ComputeSuspensionForces();
    ComputeAeroForces();
    ApplyPushAssist();
    for (pmModelBody& body : model.bodies) body.force.y -= gravity * body.mass;
    ComputeFuelSlosh();
    head.ApplyForces(*chassis);
    chassis->force += aidForce;
    chassis->torque += aidTorque;
    chassis->AddForceAtPoint(chassis->orientation * referencePoint, collisionForce);
    chassis->torque += collisionTorque;
    ApplyLevelForces();
    if (specialControl) ApplySpecialControlForces();
}

// Development keys: with the clutch pressed they roll, turn and tip the car.
void HighDetailVehicle::ApplyTestTorques() {
    if (GetControlValue(CC_ClutchIn) < 0.5f) return;
    struct Test {
        int key, otherKey;  // scan codes
        double torque;      // N m
        int axis;
    };
    constexpr Test tests[] = {{0x1D, 0x9D, 25000, 2}, {0x2A, 0x36, 75000, 1}, {0x38, 0xB8, 50000, 0}};
    // Not a key that the player drives with: by default Alt shifts, and that goes with the clutch.
    const auto isPressed = [](int key) {
        return IsKeyTriggered(key) && !std::ranges::count(controller->assignments, ControlAssignment{0, key},
                                                          &PFController::current);
    };
    for (const Test& test : tests)
        if (isPressed(test.key) || isPressed(test.otherKey))
            chassis->torque += chassis->orientation.Column(test.axis) * test.torque;
}

// --- ground ---------------------------------------------------------------------------------------

void HighDetailVehicle::ComputeContactForces() {
    ProbeFrontWing();
    for (HighDetailWheel& wheel : wheels) ComputeTireForce(wheel, simTime + stepLength);
    for (UndertrayPoint& point : undertray) ComputeUndertrayContact(point);
    if (!anchored) return;
    constexpr double stiffness = 160000, damping = 6500;  // N/m, N s/m
    for (size_t k = 0; k < anchorPoints.size(); ++k) {
        const Vec3d offset = chassis->orientation * undertray[k].place;
        const Vec3d stretch = anchorPoints[k] - chassis->position - offset;
        chassis->AddForceAtPoint(offset, stretch * stiffness - PointVelocity(*chassis, offset) * damping);
    }
}

void HighDetailVehicle::ProbeFrontWing() {
    constexpr size_t frontWingPart = 4;
    if (owner && owner->vehicle->partStates[frontWingPart] == 1) return;
    const Vec3d point = chassis->position + chassis->orientation * frontWing.centre;
    const auto ground = ProbeGround(point);
    frontWingHeight = ground ? point.y - ground->height : defaultFrontWingHeight;
}

void HighDetailVehicle::ComputeUndertrayContact(UndertrayPoint& point) {
    const Vec3d offset = chassis->orientation * point.place, place = chassis->position + offset;
    const auto ground = ProbeGround(place);
    point.surface = ground ? ground->surface : nullptr;
    if (!ground) return;
    point.height = place.y - ground->height;
    if (point.height >= 0) return;
    const Vec3d speed = PointVelocity(*chassis, offset);
    const double away = Dot(speed, ground->normal);
    const double push = undertrayStiffness * point.height + undertrayDamping * away;
    if (push <= 0) return;
    const Vec3d slide = speed - ground->normal * away;
    const double slideSpeed = slide.Length();
    // Below 1 m/s the friction fades with the speed.
    const Vec3d direction = slide / std::max(slideSpeed, 1.0);
    const double friction =
        undertrayFriction * (point.surface ? double(point.surface->collisionFriction) : 0);
    chassis->AddForceAtPoint(offset, (ground->normal - direction * friction) * push);

    if (!point.surface || !point.surface->scraping) return;
    const float intensity = std::min(float(push * slideSpeed / (2048 * 128)), 1.0f);
    if (owner && intensity > owner->vehicle->scrape.intensity)
        owner->vehicle->scrape = {intensity, std::min(float(slideSpeed * 0.01 + 0.5), 2.0f),
                                  Vec3(point.place)};
}

// --- suspension -----------------------------------------------------------------------------------

void HighDetailVehicle::ComputeSuspensionForces() {
    for (HighDetailWheel& wheel : wheels) {
        if (wheel.springDetached) continue;
        const pmModelBody& carrier = *GetCarrier(wheel);
        wheel.suspensionOffset = carrier.orientation * wheel.springOnSuspension;
        wheel.chassisOffset = chassis->orientation * wheel.springOnChassis;
        const Vec3d along =
            carrier.position + wheel.suspensionOffset - chassis->position - wheel.chassisOffset;
        wheel.springLength = along.Length();
        wheel.springDirection = along.Normalized();
        wheel.springTravel = wheel.springRestLength - wheel.springLength;
        wheel.springSpeed = -Dot(
            PointVelocity(carrier, wheel.suspensionOffset) - PointVelocity(*chassis, wheel.chassisOffset),
            wheel.springDirection);
        wheel.springForce = wheel.spring.Force(wheel.springTravel, wheel.springSpeed);
    }
    for (int axle = 0; axle < 2; ++axle) {
        HighDetailWheel &left = At(2 * axle), &right = At(2 * axle + 1);
        if (left.springDetached || right.springDetached) continue;
        const double roll = (right.springLength - left.springLength) * antiSway[size_t(axle)].rate;
        left.springForce += roll;
        right.springForce -= roll;
        if (!hasThirdSprings) continue;
        const double heave = thirdSprings[size_t(axle)].Force((left.springTravel + right.springTravel) / 2,
                                                              (left.springSpeed + right.springSpeed) / 2);
        left.springForce += heave / 2;
        right.springForce += heave / 2;
    }
    for (HighDetailWheel& wheel : wheels) {
        if (wheel.springDetached) continue;
        const Vec3d force = wheel.springDirection * wheel.springForce;
        GetCarrier(wheel)->AddForceAtPoint(wheel.suspensionOffset, force);
        chassis->SubtractForceAtPoint(wheel.chassisOffset, force);
    }
}

// The fuel hangs in the car on a spring.
void HighDetailVehicle::ComputeFuelSlosh() {
    if (!fuelTank) return;
    const double stiffness = fuelTankSpring * fuelTank->mass;
    const double damping = std::sqrt(stiffness * fuelTank->mass) * fuelTankDamping;
    const Vec3d offset = chassis->orientation * fuelTankPoint;
    const Vec3d force = (chassis->position + offset - fuelTank->position) * stiffness +
                        (PointVelocity(*chassis, offset) - fuelTank->velocity) * damping;
    fuelTank->force += force;
    chassis->SubtractForceAtPoint(offset, force);
}

// --- help from outside ----------------------------------------------------------------------------

void HighDetailVehicle::ApplyPushAssist() {
    if (owner && owner->vehicle->pushTimer < 0 && owner->vehicle->pushLevel != 0)
        PushVehicle(owner->vehicle->pushLevel);
}

// Marshals push a stranded car where its driver wants to go, up to a running pace.
void HighDetailVehicle::PushVehicle(float strength) {
    constexpr double runningPace = 7;  // m/s
    const double push = (runningPace - chassis->velocity.Length()) * double(strength) / runningPace;
    if (push <= 0) return;
    double direction = -unfilteredThrottle;
    if (reverseAllowed) {
        PostAddMessageEvent(TranslateText("Use throttle and gear direction to push vehicle"));
        if (currentGear == -1) direction = unfilteredThrottle;
    } else {
        PostAddMessageEvent(TranslateText("Use throttle and shift direction to push vehicle"));
        constexpr float pressed = 0.1f;
        if (const float shiftDown = GetControlValue(CC_ShiftDown); shiftDown > pressed) direction = shiftDown;
    }
    chassis->force += chassis->orientation.Column(2) * (direction * push);
}

namespace {

double ClampAcceleration(float acceleration) { return std::clamp(double(acceleration), -50.0, 50.0); }
// The vehicle goes ahead at more than a walking pace.
bool GoesAhead(const Vehicle& vehicle) { return vehicle.localVelocity.z < -1; }

}  // namespace

// A level above 0 holds the car back, one below helps it.
void HighDetailVehicle::ApplyLevelForces() {
    if (!owner || owner->vehicle->assistLevel == 0) return;
    const Vehicle& vehicle = *owner->vehicle;
    constexpr double offlineLevel = 128.0 / 255;
    const double level = double(vehicle.assistLevel) - (netComm->GetNetworkRole() == 0 ? offlineLevel : 0);
    const double strength = double(vehicle.mass) * level;
    const Vec3d offset = chassis->orientation * referencePoint;
    const double braking = level > 0 ? 0.01 : 0.04, driving = level > 0 ? -0.04 : -0.01;
    chassis->AddForceAtPoint(offset, chassis->velocity * (strength * (brake * braking + throttle * driving)));

    const double sideways = ClampAcceleration(vehicle.localAcceleration.x) * -0.3 * strength;
    const double back = ClampAcceleration(vehicle.localAcceleration.z);
    double along = back * strength * (back < 0 ? -0.8 : -0.4);
    if (GoesAhead(vehicle) && strength > 0) along += 0.5 * std::fabs(sideways);
    chassis->AddForceAtPoint(offset, chassis->orientation * Vec3d(sideways, 0, along));
}

void HighDetailVehicle::ApplySpecialControlForces() {
    if (!owner) return;
    const Vehicle& vehicle = *owner->vehicle;
    const double mass = double(vehicle.mass);
    const Vec3d offset = chassis->orientation * referencePoint;
    chassis->AddForceAtPoint(offset, chassis->velocity * (mass * throttle * 0.035));
    const double sideways = ClampAcceleration(vehicle.localAcceleration.x) * mass * 0.05;
    const double along = GoesAhead(vehicle) ? std::fabs(sideways) : 0;
    chassis->AddForceAtPoint(offset, chassis->orientation * Vec3d(sideways, 0, along));
}
