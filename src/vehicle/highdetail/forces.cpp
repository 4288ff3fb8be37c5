// All forces of one integration stage. Afterwards every body has what the constraints are solved against.
//
// Forces act at offsets in world axes from their body's centre.
#include "foundation/units.h"
#include "game/game.h"
#include "game/vehicleslot.h"
#include "input/controller.h"
#include "input/devices/keyboard.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "vehicle/groundpoint.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "world/terrainmaterial.h"

void HighDetailVehicle::ComputeForces() {
    model.ClearForces();
    ApplyTestTorques();
    ComputeContactForces();
    ComputeSuspensionForces();
    AddAirForces();
    ApplyPushAssist();
    for (pmModelBody& body : model.bodies) body.force.y -= gravity * body.mass;
    tank.AddForces(*chassis);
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
    if (!owner || !owner->vehicle->IsPartOff(Vehicle::frontWingPart)) {
        const Vec3d point = chassis->position + chassis->orientation * aero.frontWing.centre;
        const auto ground = FindGroundBelowChassis(point);
        aero.frontWingHeight = ground ? point.y - ground->height : aero.highestFrontWing;
    }
    const bool onSlipCurves = UsesSlipCurves();
    for (HighDetailWheel& wheel : wheels) wheel.ComputeForce(onSlipCurves, simTime + stepLength, owner);
    floor.AddForces(*chassis, owner ? owner->vehicle.get() : nullptr);
}

void HighDetailVehicle::AddAirForces() {
    CarAerodynamics::Surroundings around;
    for (size_t i = 0; i < around.floorHeights.size(); ++i) around.floorHeights[i] = floor.points[i].height;
    around.centreOfMass = referencePoint;
    around.frontAxle = AxleCentre(true).z, around.rearAxle = AxleCentre(false).z;
    if (owner) {
        const Vehicle& vehicle = *owner->vehicle;
        around.windFront = Vec3d(vehicle.windFront), around.windRear = Vec3d(vehicle.windRear);
        around.frontWingOff = vehicle.IsPartOff(Vehicle::frontWingPart);
        around.rearWingOff = vehicle.IsPartOff(Vehicle::rearWingPart);
    }
    aero.AddForces(*chassis, around);
    engine.ramSpeed = aero.FindRamSpeed(*chassis, intake, intakeDraftMult);
}

// --- suspension -----------------------------------------------------------------------------------

void HighDetailVehicle::ComputeSuspensionForces() {
    for (HighDetailWheel& wheel : wheels) {
        if (wheel.springDetached) continue;
        const pmModelBody& carrier = *wheel.carrier;
        wheel.suspensionOffset = carrier.orientation * wheel.springOnSuspension;
        wheel.chassisOffset = chassis->orientation * wheel.springOnChassis;
        const Vec3d along =
            carrier.position + wheel.suspensionOffset - chassis->position - wheel.chassisOffset;
        wheel.springLength = along.Length();
        wheel.springDirection = along.Normalized();
        wheel.springTravel = wheel.springRestLength - wheel.springLength;
        wheel.springSpeed =
            -Dot(carrier.GetVelocityAt(wheel.suspensionOffset) - chassis->GetVelocityAt(wheel.chassisOffset),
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
        wheel.carrier->AddForceAtPoint(wheel.suspensionOffset, force);
        chassis->SubtractForceAtPoint(wheel.chassisOffset, force);
    }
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
