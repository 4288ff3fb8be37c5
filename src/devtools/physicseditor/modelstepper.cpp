/*
 * Advances the model by one time step and measures both the time spent and how well the solver
 * converged. Velocities are integrated under gravity first, then the subsystem and motion
 * iterations correct them, then positions are integrated and the location iterations follow. Row
 * impulses are noted before the last two motion passes and after them, and comparing these notes
 * gives the changes. A model that has flown apart is left untouched.
 */
#include "devtools/physicseditor/modelstepper.h"

#include "devtools/physicseditor/editormodel.h"
#include "foundation/timer.h"

using pTavik::pmBaseConstraint;

void ModelStepper::Step(EditorModel& model) {
    if (model.HasFlownApart()) return;
    active.clear();
    // Normal constraints come after the testing ones, so they have the last word in each pass.
    for (const ConstraintGroup group : {ConstraintGroup::Testing, ConstraintGroup::Normal})
        for (const auto& edited : model.constraints)
            if (edited->group == group) active.push_back(edited->constraint.get());

    const pTavik::pmSystemParameters& parameters = model.parameters;
    const double step = 1 / parameters.SampleRate;
    Stopwatch watch;
    for (const auto& edited : model.bodies) {
        edited->body.force.y += edited->body.mass * parameters.GravityAccel;
        edited->body.IntegrateVelocity(step);
    }
    for (pmBaseConstraint* constraint : active) constraint->PrepareRows();
    prepTime = watch.Lap();

    for (uint32_t pass = 0; pass < parameters.SubsystemIters; ++pass)
        for (const auto& subsystem : model.subsystems) subsystem->Solve();
    subsystemTime = watch.Lap();

    constexpr uint32_t nearlyExact = 10000;
    const uint32_t passes = parameters.MotionIters;
    // Ten passes split into 8, 1 and 1; a convergence test makes the last part 9991. The maxima
    // keep the unsigned subtraction from wrapping at 0 or 1 passes.
    const uint32_t early = std::max(passes, 2u) - 2, allButLast = std::max(passes, 1u) - 1;
    IterateMotion(early);
    NoteImpulses(beforePenultimate);
    IterateMotion(allButLast - early);
    NoteImpulses(beforeLast);
    IterateMotion((std::exchange(testConvergence, false) ? nearlyExact : passes) - allButLast);
    motionTime = watch.Lap();
    NoteImpulses(afterLast);
    penultimate = Compare(beforePenultimate, beforeLast);
    last = Compare(beforeLast, afterLast);
    // Discards the time spent on comparing, so it is not counted as preparation.
    watch.Lap();

    for (const auto& edited : model.bodies) edited->body.IntegratePosition(step);
    prepTime += watch.Lap();

    for (uint32_t pass = 0; pass < parameters.LocationIters; ++pass)
        for (pmBaseConstraint* constraint : active) constraint->IterateLocation();
    locationTime = watch.Lap();
}

void ModelStepper::IterateMotion(uint32_t passes) {
    for (; passes > 0; --passes)
        for (pmBaseConstraint* constraint : active) constraint->IterateMotion();
}

void ModelStepper::NoteImpulses(Impulses& impulses) const {
    impulses.clear();
    for (pmBaseConstraint* constraint : active) {
        // A constraint without a type counts as one row.
        if (constraint->GetRows().empty()) impulses.push_back(0);
        for (const pTavik::pmRow& row : constraint->GetRows()) impulses.push_back(row.impulse);
    }
}

ModelStepper::Change ModelStepper::Compare(const Impulses& before, const Impulses& after) const {
    Change change;
    for (size_t i = 0; i < before.size(); ++i) {
        // From 9 to 11 the mean size is 10 and the difference 2, a share of nearly 0.2 if the
        // threshold is tiny.
        const double size = (std::fabs(before[i]) + std::fabs(after[i])) / 2;
        if (!(size > 0)) continue;
        const double difference = std::fabs(after[i] - before[i]);
        const double share = difference / (minChangeThreshold + size);
        change.impulse += size;
        change.total += difference;
        change.average += share / double(before.size());
        change.maximum = std::max(change.maximum, share);
    }
    if (change.impulse > 0) change.total /= change.impulse + minChangeThreshold;
    return change;
}
