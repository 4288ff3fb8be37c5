/*
 * Moves a rim with a tyre on it at a set speed, spin and lean, and measures the forces the tyre
 * returns. Mount loads the tyre; Step divides the time into fixed steps for StepOnce, which leaves
 * the results in force and torque. The motion settings are worked out from the rim's velocity and
 * orientation and not stored, so they affect each other.
 */
#include "devtools/tyretool/tiretestrig.h"

#include <utility>

#include "devtools/harness/barbuilder.h"

TireTestRig::TireTestRig() { ResetRim(); }

void TireTestRig::ResetRim() {
    constexpr double loadedRadius = 0.30875, speed = 10;
    rim.Reset();
    rim.SetName("Rim");
    rim.SetMass(11.5);
    rim.SetInertia({0.45, 0.35, 0.35});
    rim.position.y = loadedRadius;
    SetForwardVelocity(speed);
    SetSpin(speed / loadedRadius);
}

void TireTestRig::Mount(const std::string& path) {
    // With too coarse a step the speeds of the tyre grow without end, and those of a free rim with them.
    constexpr double absurdSpin = 1e6;  // rad/s
    // Written as a negated "less than" so that a spin that is not a number also resets the rim.
    if (!(rim.angularVelocity.Length() < absurdSpin)) ResetRim();
    // Both switches are kept across the load, so that loading a tyre does not undo the user's
    // choice.
    const std::pair switches(tire.thermodynamics, tire.ringDynamics);
    tire.LoadFromFile(&rim, path, nominalRadius, staticFriction, slidingFriction, gaugePressure, temperature);
    std::tie(tire.thermodynamics, tire.ringDynamics) = switches;
}

void TireTestRig::Step(double seconds) {
    // The exchange uses up the request, so it yields one step, even while the rig is not running.
    if (std::exchange(singleStepPending, false))
        seconds = 1 / sampleRate;
    else if (runPhysics)
        seconds *= timeMultiplier;
    else
        return;
    clock.Run(seconds, sampleRate, [this] { StepOnce(1 / sampleRate); });
}

// The rig takes the forces off the body that it holds, which therefore keeps its motion.
void TireTestRig::StepOnce(double step) {
    constexpr double searchContactsEveryStep = -1;
    tire.Step(&rim, nullptr, false, step, searchContactsEveryStep);
    pTavik::pmRigidBody& held = tire.ringDynamics ? rim : tire.ring;
    force = std::exchange(held.force, {});
    torque = std::exchange(held.torque, {});
    if (!tire.ringDynamics) {
        tire.ring.IntegrateVelocity(step);
        tire.ring.IntegratePosition(step);
    } else if (freeRolling) {
        const Vec3d axle = rim.orientation.Column(0);
        // Gives back only the torque about the axle: with the axle along x, (3, 4, 0) becomes (3,
        // 0, 0), and the rim spins freely but does not tip.
        rim.torque = axle * Dot(torque, axle);
    }
    rim.IntegrateVelocity(step);
    rim.IntegratePosition(step);
}

double TireTestRig::GetSpin() const { return -Dot(rim.angularVelocity, rim.orientation.Column(0)); }

void TireTestRig::SetSpin(double spin) {
    rim.angularVelocity = rim.orientation.Column(0) * -spin;
    rim.UpdateAngularMomentum();
}

double TireTestRig::GetSlipAngle() const {
    return std::atan2(rim.velocity.x, std::fabs(rim.velocity.z)) * degreesPerRadian;
}

void TireTestRig::SetSlipAngle(double degrees) {
    const double along = std::fabs(rim.velocity.z);
    // The tangent has no usable value at 90 degrees, so the rim moves purely sideways, at 1 m/s or
    // more.
    if (std::fabs(degrees) == 90)
        rim.velocity = {std::copysign(std::max(along, 1.0), degrees), 0, 0};
    else
        rim.velocity = {std::tan(degrees / degreesPerRadian) * along, 0, rim.velocity.z};
}

double TireTestRig::GetSlipRatio() const {
    const double forward = GetForwardVelocity();
    // A surface speed of 11 m/s at 10 m/s forward is 10%. Standing still gives 0 instead of a
    // division by zero.
    return forward == 0 ? 0 : (GetSurfaceSpeed() - forward) * 100 / forward;
}

double TireTestRig::GetCamber() const {
    return std::atan2(rim.orientation[1][0], rim.orientation[0][0]) * degreesPerRadian;
}

void TireTestRig::SetCamber(double degrees) {
    // The spin is measured along the old axle and must be read before the rim turns; SetSpin then
    // lays it along the new one.
    const double spin = GetSpin();
    Matrix33d leaning;
    leaning.SetEuler(0, 0, degrees / degreesPerRadian);
    rim.ReplaceOrientation(leaning);
    SetSpin(spin);
}
