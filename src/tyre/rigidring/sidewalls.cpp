// The sidewalls: springs and dampers between the tyre's ring and the rim.
#include "physics/freerotation.h"
#include "tyre/rigidring/rigidringtire.h"

namespace {

Vec3d Scaled(const Vec3d& v, const Vec3d& factors) {
    return {v.x * factors.x, v.y * factors.y, v.z * factors.z};
}

}  // namespace

void RigidRingTire::ApplyRimCoupling(pTavik::pmRigidBody& rim, double step) {
    const Matrix33d& wheel = rim.orientation;
    Matrix33d twist;
    // The turn that takes the rim's orientation to the ring's. Like the shift and the speeds, it
    // is then expressed in the wheel's axes, where x is the axle and the stiffnesses hold.
    twist.SetProductTransposed(ring.orientation, wheel);
    const Vec3d offset = ring.position - rim.position;
    const Vec3d shift = wheel.TransposeTimes(offset), turn = wheel.TransposeTimes(RotationVector(twist));
    const Vec3d speed = wheel.TransposeTimes(ring.velocity - rim.velocity);
    const Vec3d turning = wheel.TransposeTimes(ring.angularVelocity - rim.angularVelocity);

    const RingStiffness k = RingStiffness::Of(block);
    // Serves for force and torque alike. Along and about the axle only x counts. The terms between
    // y and z change sign from one line to the other, so that the response is the same whichever
    // way the wheel has rolled.
    const auto spring = [&](double xByX, double xByTurn, double yByY, double yByZ, double yByTurnY,
                            double yByTurnZ) {
        return Vec3d(xByX * shift.x + xByTurn * turn.x,
                     yByY * shift.y + yByZ * shift.z + yByTurnY * turn.y + yByTurnZ * turn.z,
                     yByY * shift.z - yByZ * shift.y + yByTurnY * turn.z - yByTurnZ * turn.y);
    };
    const Vec3d dampingForce = Scaled(speed, shiftDamping), dampingTorque = Scaled(turning, turnDamping);
    const Vec3d force = wheel * (dampingForce + spring(k.forceXByX, k.forceXByTurnX, k.forceYByY, k.forceYByZ,
                                                       k.forceYByTurnY, k.forceYByTurnZ));
    const Vec3d torque = wheel * (dampingTorque + spring(k.torqueXByX, k.torqueXByTurnX, k.torqueYByY,
                                                         k.torqueYByZ, k.torqueYByTurnY, k.torqueYByTurnZ));
    // Only the dampers turn work into heat; what the springs take up they give back.
    powers.ringDamping = Dot(dampingForce, speed) + Dot(dampingTorque, turning);
    // Each section gets the whole energy, because `StepSectionThermal` divides it by the sidewall
    // columns of the entire ring. It adds up here until the section's turn comes.
    for (ThermalSection& section : heat.sections) section.pendingHeat += powers.ringDamping * step;

    // Added to what the rim's accumulators already hold. The ring gets the exact opposite.
    rim.force += force;
    rim.torque += torque;
    ring.force -= force;
    // Without the cross product, the pair of forces on two separate centres would create angular
    // momentum from nothing.
    ring.torque += Cross(offset, force) - torque;  // the force acts at the rim's centre
}
