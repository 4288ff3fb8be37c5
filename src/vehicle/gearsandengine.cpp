// Changes a vehicle's gear, and starts and stops its engine.
#include "foundation/random.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/vehicleslot.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

namespace {

bool IsRaceStarting() {
    constexpr double span = 1;  // s
    return game->IsRaceSession() && game->GetSessionPhase() == SessionPhase::green &&
           game->GetSimTime() < steward->times.phaseStart + span;
}

}  // namespace

void Vehicle::ShiftToGear(int32_t newGear) {
    Expect(HoldsSteps());
    // During a shift only a request for neutral counts. Any other would break off a launch that the shift has
    // begun.
    if (newGear != 0 && shiftTimer > 0) return;
    launching = false;
    clutchEngagement = 1;
    if (gearboxStuck) return;
    newGear = std::clamp(newGear, -1, forwardGears);
    shiftingUp = newGear != 0 && newGear > gear;
    if (newGear == 0) {
        shiftTimer = 0;
    } else if (shiftingUp) {
        PostShiftSound(true);
        shiftTimer = upshiftTime;
        if (newGear == 1 && gear == 0) {
            if (IsRaceStarting()) shiftTimer = 0.22f + 0.03f * NextRandomSigned();  // the driver's reaction
            launching = true;
            clutchEngagement = 0;
        }
    } else {
        PostShiftSound(false);
        shiftTimer = downshiftTime;
        if (newGear > 0 && brake > 0 && fuel > 0 && engineSpeed > revLimit / 2) PostBackfireEvent();
    }
    requestedGear = newGear;
    gear = shiftTimer > 0 ? 0 : newGear;
}

void Vehicle::StartEngine(bool instant) {
    Expect(HoldsSteps());
    if (controlMode == localPhysics) {
        starterTimer = instant ? 0 : starterOverride > 0 ? starterOverride : 1;
        model->StartEngine(instant);
    } else if (instant || controlMode == replayPlayback) {
        engineSpeed = std::max(engineSpeed, idleSpeed);
    } else if (engineSpeed == 0) {
        const float time = starterTiming[0] + starterTiming[1] * NextRandomSigned() + starterTiming[2];
        starterTimer = std::max(time, FLT_MIN);
    }
}

void Vehicle::StopEngine() {
    Expect(HoldsSteps());
    if (controlMode == localPhysics)
        model->StopEngine();
    else
        engineSpeed = 0;
}
