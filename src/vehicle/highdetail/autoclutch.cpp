// The clutch where the driver leaves it to the car: moving off, stalling, and the wait for the green light.
#include <algorithm>

#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "vehicle/highdetail/highdetailvehicle.h"

// Opens the clutch where the engine would stall, and closes it smoothly when the car moves off.
void HighDetailVehicle::WorkClutch(const StepInput& input, double previous) {
    if (gearbox.gear == 0) {
        driverClutch = 1;
        return;
    }
    if (engine.speed < engine.idleLow)
        driverClutch = 1;
    else if (engine.speed < engine.idleHigh)
        driverClutch =
            std::max({driverClutch, 1 - throttle, (engine.idleHigh - engine.speed) * engine.inverseIdleSpan});

    const double wheelSide = -gearbox.GetRatio(gearbox.gear) * MeanDrivenSpin();
    const bool movesOff = gearbox.gear < 0 || (gearbox.gear == 1 && engine.speed > wheelSide);
    if (movesOff && previous > driverClutch && engine.speed > drivetrain.speed) {
        const double rate =
            (engine.speed - engine.idleLow) / std::max(engine.limiterHigh - engine.idleLow, 1.0);
        driverClutch = std::max(driverClutch, previous - drivetrain.clutchEngageRate * std::max(rate, 0.0));
    }
    if (input.aids[aidShiftMode] > 0 && IsHeldForStart()) driverClutch = 1;
}

// Whether the clutch stays open at the start of a race, so that the car may rev but does not creep before the
// lights go out.
bool HighDetailVehicle::IsHeldForStart() const {
    if (!game || !game->IsRaceSession() || !playerFile->holdClutchOnStart || !steward) return false;
    constexpr double reaction = 0.33;  // s
    const int phase = game->GetSessionPhase();
    return phase == SessionPhase::countdown ||
           (phase == SessionPhase::green && steward->startType != StartType::rolling &&
            simTime < steward->times.phaseStart + reaction);
}
