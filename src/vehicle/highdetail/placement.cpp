// Places, moves, stops and holds the car, and takes the force of a collision.
#include "game/vehicleslot.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

// Puts the car somewhere, halts it and gathers the forces of collisions. Place and MoveBy both go
// through MoveChassis, which also resets the ring tyres after the move. They test chassis for null
// first, because MoveChassis uses it unchecked.
void HighDetailVehicle::MoveChassis(const Vec3d& position, const Vec3d& angles) {
    constexpr bool everyBody = false;
    model.MoveConnected(*chassis, position, angles, everyBody);
    for (HighDetailWheel& wheel : wheels) wheel.ResetRing();
}

void HighDetailVehicle::Place(const Vec3d& position, const Vec3d& angles) {
    if (!chassis) return;
    Matrix33d orientation;
    orientation.SetEuler(angles);
    // position is where the reference point should land, so its offset, turned with the car, is
    // taken off to find the chassis position.
    MoveChassis(position - orientation * referencePoint, angles);
    for (HighDetailWheel& wheel : wheels)
        wheel.anchorTime = wheel.saved.anchorTime = HighDetailWheel::noAnchor;
    pathWaypoint = recoveryWaypoint = {};
    besideLine = 0;
    KeepGoodState();
}

void HighDetailVehicle::MoveBy(const Vec3d& offset, const Matrix33d& rotation) {
    // Multiplied from the right, rotation turns the car about its own axes, not the world's.
    if (chassis) MoveChassis(chassis->position + offset, (chassis->orientation * rotation).GetEuler());
}

void HighDetailVehicle::StopMotion() {
    for (pmModelBody& body : model.bodies) {
        body.velocity = {};
        body.SetAngularVelocity({});
    }
    for (HighDetailWheel& wheel : wheels) {
        wheel.spinRate = 0;
        wheel.ResetRing();
    }
    ClearCollisionForce();
    aidForce = aidTorque = {};
}

void HighDetailVehicle::AddCollisionForceAtPoint(const Vec3d& point, const Vec3d& force) {
    if (!chassis) return;
    collisionForce += force;
    // A force that acts away from the chassis position also turns the car; its lever arm is
    // measured from there.
    collisionTorque += Cross(point - chassis->position, force);
}

void HighDetailVehicle::SetAnchors(const std::array<double, 4>& heights) {
    if (chassis) floor.SetAnchors(*chassis, heights);
}
