// All forces of one integration stage. Afterwards every body has what the constraints are solved against.
//
// Forces act at offsets in world axes from their body's centre.
#include "foundation/units.h"
#include "game/vehicleslot.h"
#include "vehicle/groundpoint.h"
#include "vehicle/highdetail/highdetailvehicle.h"

void HighDetailVehicle::ComputeForces() {
    model.ClearForces();
    ApplyTestTorques();
    ComputeContactForces();
    ComputeSuspensionForces();
    ComputeAeroForces();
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

void HighDetailVehicle::ComputeAeroForces() {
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
