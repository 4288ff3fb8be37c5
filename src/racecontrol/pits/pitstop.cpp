// A pit stop from the moment that the vehicle stands in its stall until it is let go: fuel flows, and the
// jacks go up and down.
#include <algorithm>

#include "ai/driver/aidriver.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "racecontrol/pits/pitcrew.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/sessiontypes.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

bool IsPlayerStillChoosing(float now) {
    constexpr float hesitation = 3;  // s
    const std::optional<float> lastChange = GetLastPitMenuChange();
    return lastChange && now - *lastChange < hesitation;
}

// How high the jacks hold each wheel, in m. When both ends or sides get new tyres, the rear or the left side
// has its turn second.
std::array<float, 4> GetJackHeights(const VehiclePitState& pit, float now) {
    constexpr float lift = 0.096f, liftingTime = 0.6f;
    enum Wheel { frontLeft, frontRight, rearLeft, rearRight };
    std::array<float, 4> heights{};
    if (now >= pit.stop.tireWorkEnd) return heights;
    const float time = now - pit.stop.tireWorkStart;
    const float forTwo = pit.params.TireTime[0], forFour = pit.params.TireTime[1];
    const auto jack = [&](std::initializer_list<int> entries, Wheel a, Wheel b, float from, float until) {
        const bool used =
            std::ranges::any_of(entries, [&](int entry) { return pit.stop.serviced[size_t(entry)]; });
        if (used && time > from && time < until)
            heights[a] = heights[b] = lift * std::min((time - from) / liftingTime, 1.f);
    };
    constexpr int tire = PitEntry::firstTire;
    jack({PitEntry::frontTires, PitEntry::allTires}, frontLeft, frontRight, 0.2f, forTwo);
    jack({PitEntry::rearTires, PitEntry::allTires}, rearLeft, rearRight, forFour - forTwo + 1, forFour);
    jack({PitEntry::leftTires, tire + frontLeft, tire + rearLeft}, frontLeft, rearLeft,
         forFour - forTwo + 0.6f, forFour);
    jack({PitEntry::rightTires, tire + frontRight, tire + rearRight}, frontRight, rearRight, 0.6f, forTwo);
    return heights;
}

void PenalizeStopInClosedPits(VehicleScoring& scoring) {
    const int32_t kind = GetRuleInt("ClosedPitPenalty", driveThruPenalty);
    if (kind >= stopGoPenalty && kind <= longestLinePenalty)
        scoring.GivePenalty("Pitted On Closed Pitlane", kind);
}

void EndStop(VehiclePitState& pit, float now) {
    VehicleSlot& slot = *pit.slot;
    VehicleScoring& scoring = *slot.scoring;
    if (IsDrivenByPlayer(slot) && !pit.pitsOpen) PenalizeStopInClosedPits(scoring);
    if (pit.stop.serviced[PitEntry::fuel]) {
        slot.vehicle->SetFuel(pit.stop.fuelTarget);
        if (scoring.retirementReason == RetirementReason::fuel)
            scoring.retirementReason = RetirementReason::none;
    }
    pit.BreakOffStop();
    pit.SetState(PitStatus::leaving);
    pit.stop.lastDuration = now - pit.stop.start;
    slot.aiDriver->plan.fuelAtLapStart = PitPlan::unknownFuel;
    if (slot.GetControlMode() == aiKinematic) {
        slot.aiDriver->FinishPitStop();
        slot.aiDriver->OnRaceEvent(RaceEvent::pitStopDone);
    } else {
        scoring.AddPitLap();
    }
}

}  // namespace

void VehiclePitState::StartPitStop(float now) {
    Expect(HoldsSteps());
    constexpr float standing = 0.2f;  // m/s
    Vehicle& vehicle = *slot->vehicle;
    bool ready = GetVehicleSpeed(vehicle) <= standing && !IsPlayerStillChoosing(now);
    vehicle.SetHold(true);
    if (slot->GetControlMode() == aiKinematic) {
        vehicle.ShiftToGear(0);
        ready = IsSessionUnderway() && slot->aiDriver->PrepareStopAtPit();
    }
    stop.accepted = ready && IsSessionUnderway();
    if (!stop.accepted) return;

    stop.start = now;
    stop.tenthsShown = -1;
    stop.end = now + ExecutePitStop();
    // The player stops where he likes, so the crew goes there. An AI driver still lines up on the stall,
    // where the crew stands already.
    if (activeCrew && IsDrivenByPlayer(*slot))
        activeCrew->Place(vehicle.GetReferencePosition(), vehicle.angles);
    if (slot->IsPlayer() && !playerFile->noAIControl) pitView = true;
}

void VehiclePitState::StepPitStop(float now) {
    Expect(HoldsSteps());
    if (now >= stop.end) return EndStop(*this, now);
    constexpr float timeToGetReady = 2;  // s
    if (now >= stop.end - timeToGetReady) EndPitView();
    Vehicle& vehicle = *slot->vehicle;
    if (stop.serviced[PitEntry::fuel] && now > stop.fuelFlowStart) {
        const float flowed = (now - stop.fuelFlowStart) * std::max(params.FuelTime[0], 0.f);
        vehicle.SetFuel(std::min(stop.fuelTarget, stop.fuelAtStart + flowed));
    }
    vehicle.SetJackLift(GetJackHeights(*this, now));
}

void VehiclePitState::BreakOffStop() {
    Expect(HoldsSteps());
    if (state != PitStatus::stopped) return;
    slot->vehicle->SetJackLift({});
    slot->vehicle->SetHold(false);
    ShowCrewForStop(false);
}
