// One simulation step of the car: the driver's input, the integration, and what follows from it.
//
// With the slip-curve tyre the step is a midpoint step, cut shorter where the forces change too fast. With
// the rigid-ring tyre it is six semi-implicit ones.
#include "foundation/tracelog.h"
#include "foundation/units.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "input/controller.h"
#include "input/forcefeedback.h"
#include "tyre/rigidring/rigidringtire.h"
#include "vehicle/highdetail/highdetailvehicle.h"

namespace {

constexpr double twoPi = 2 * pi;

}  // namespace

// The tyre model picks the integrator; engine condition, brakes and pickup follow once for the
// whole step. The state is tested twice: first so that NaN or infinite values don't reach those
// updates, then because the updates change it themselves.
void HighDetailVehicle::Step(double targetTime, bool adaptive) {
    if (!chassis) return;
    TakeDevelopmentKeys();
    pushExplained = false;
    if (owner && owner->IsPlayer()) forceFeedback->AddExternalForce(collisionForce, collisionTorque);
    ApplyDriverInput();
    const bool onSlipCurves = UsesSlipCurves();
    if (onSlipCurves) {
        StepMidpoint(adaptive);
        steeringGear.torque = steeringGear.GetBarForce(model, 0) - steeringGear.GetBarForce(model, 1);
    } else {
        StepSixTimes(targetTime);
        for (HighDetailWheel& wheel : wheels) wheel.CaptureContact(*chassis);
    }
    simTime = targetTime;
    if (!IsStateFinite()) return ReturnToLastGoodState();

    UpdateEngineCondition();
    for (HighDetailWheel& wheel : wheels) {
        // The remainder keeps its sign, so a wheel turning backwards holds an angle between minus
        // one turn and 0.
        wheel.spinAngle = std::fmod(wheel.spinAngle, twoPi);
        if (onSlipCurves) wheel.UpdateHeatAndWear(stepLength);
        wheel.UpdateBrake(stepLength);
        wheel.UpdatePickup(stepLength);
    }
    if (!IsStateFinite()) return ReturnToLastGoodState();
    KeepGoodState();
}

// Whether the tyres work on slip curves: if the player has chosen that, or if a tyre has no file for the
// rigid ring, without which it would carry nothing.
bool HighDetailVehicle::UsesSlipCurves() const {
    return playerFile->oldTireModel || !std::all_of(wheels.begin(), wheels.end(), [](const auto& wheel) {
               return wheel.ringTire && wheel.ringTire->IsLoaded();
           });
}

void HighDetailVehicle::UpdateWheelBodies() {
    for (HighDetailWheel& wheel : wheels) wheel.UpdateBody();
}

// --- integration ----------------------------------------------------------------------------------

void HighDetailVehicle::StepMidpoint(bool adaptive) {
    // A crash may take many substeps for a moment; a car that always does would hold up all the others.
    constexpr int64_t fairSubsteps = 32, mostDebt = 20000;
    // Each substep after the first adds one and each call takes off 32. At 40 substeps a call the
    // debt grows by 7, so such a car passes the limit after about 2,860 calls.
    substepDebt = std::max<int64_t>(substepDebt - fairSubsteps, 0);
    const bool tooStiff = substepDebt > mostDebt;
    if (tooStiff && !std::exchange(stiffnessReported, true))
        TRACE(1, "The car is too stiff to be stepped in real time; check its springs, dampers and masses");
    // Over the limit no substep is cut below a 32nd of the step, so a call adds at most 31, less
    // than it pays off, and the debt falls again.
    const double shortest = tooStiff ? stepLength / fairSubsteps : 1.0 / (1 << 18);  // s
    for (double left = stepLength;; ++substepDebt) {
        const double start = simTime;
        // Runs both stages from the state at the start. It needs the forces of that state, and
        // leaves the model at the end of the trial step.
        const auto tryStep = [&](double length) {
            StageMidpointPredict(length / 2);
            simTime = start + length / 2;
            ComputeForces();
            return StageMidpointCorrect(length);
        };
        double length = left;
        ComputeForces();
        double scale = tryStep(length);
        if (adaptive) {
            constexpr double slow = 3;  // m/s: a slower car needs shorter steps
            // Above 3 m/s the step is cut when the raw scale is below a third. A raw 0.2 becomes
            // 0.6 and halves the step; a raw 0.1 becomes 0.3 and leaves 0.2997 of it, unless the
            // floor is longer. The second try is taken whatever scale it returns.
            if (chassis->velocity.LengthSquared() > slow * slow) scale *= 3;
            if (scale < 1) {
                length = std::max(scale > 0.5 ? length / 2 : scale * 0.999 * length, shortest);
                simTime = start;
                // Brings back the forces of the start too, which is why the second try needs no
                // new ComputeForces.
                RestoreStepStart();
                tryStep(length);
            }
        }
        simTime = start + length;
        if (length >= left) return;
        left -= length;
    }
}

void HighDetailVehicle::StepSixTimes(double targetTime) {
    constexpr int count = 6;
    const double length = stepLength / count;
    const auto feel = [](const HighDetailWheel& wheel) {
        return wheel.IsOnLooseGround() ? double(controller->offRoadMultiplier) : 1.0;
    };
    // Read before the substeps and held for all six, even if a wheel changes ground meanwhile.
    const double left = feel(At(0)), right = feel(At(1));
    double torque = 0;
    for (int i = 1; i <= count; ++i) {
        for (HighDetailWheel& wheel : wheels) wheel.StepRing(i == count, length);
        ComputeForces();
        StageSemiImplicit(length);
        torque += steeringGear.GetBarForce(model, 0) * left - steeringGear.GetBarForce(model, 1) * right;
        // The last substep takes the target itself, so the rounding of the added lengths doesn't
        // stay in the clock.
        simTime = i == count ? targetTime : simTime + length;
    }
    steeringGear.torque = torque / count;
}

void HighDetailVehicle::StageSemiImplicit(double step) {
    StepDrivetrain(step);
    model.Solve();
    model.ApplyConstraintForces();
    model.StepSemiImplicit(step);
    UpdateWheelBodies();
    GuardUprights();
}

void HighDetailVehicle::StageMidpointPredict(double step) {
    // Saved before the drivetrain and the constraints change anything: StageMidpointCorrect starts
    // from these speeds again, and a retry needs the forces without the constraint forces added.
    savedEngineSpeed = engine.speed, savedDrivelineSpeed = drivetrain.speed;
    for (HighDetailWheel& wheel : wheels)
        wheel.saved = {wheel.spinAngle, wheel.spinRate, wheel.anchorPoint, wheel.anchorTime};
    for (size_t i = 0; i < model.bodies.size(); ++i)
        savedForces[i] = {model.bodies[i].force, model.bodies[i].torque};
    StepDrivetrain(step);
    model.Solve();
    model.ApplyConstraintForces();
    model.StepExplicit(step);
    UpdateWheelBodies();
}

// Goes the full length from the saved start, but with the forces found at the midpoint. The wheel
// states are put back here; the bodies are left to StepFromSaved. From the returned scale
// StepMidpoint decides whether to cut the step.
double HighDetailVehicle::StageMidpointCorrect(double step) {
    RestoreWheelStates();
    StepDrivetrain(step);
    model.Solve();
    model.ApplyConstraintForces();
    const double scale = model.StepFromSaved(step);
    UpdateWheelBodies();
    return scale;
}

void HighDetailVehicle::RestoreWheelStates() {
    engine.speed = savedEngineSpeed, drivetrain.speed = savedDrivelineSpeed;
    for (HighDetailWheel& wheel : wheels) {
        wheel.spinAngle = wheel.saved.spinAngle, wheel.spinRate = wheel.saved.spinRate;
        wheel.anchorPoint = wheel.saved.anchorPoint, wheel.anchorTime = wheel.saved.anchorTime;
    }
}

// Needs StageMidpointPredict to have run, since that fills the wheel states and forces used here.
void HighDetailVehicle::RestoreStepStart() {
    RestoreWheelStates();
    model.RestoreSaved();
    for (size_t i = 0; i < model.bodies.size(); ++i) {
        model.bodies[i].force = savedForces[i].force;
        model.bodies[i].torque = savedForces[i].torque;
    }
}
