// A vehicle is out of the running: it has retired (DNF), or is disqualified.
#include <algorithm>
#include <cmath>

#include "ai/driver/aidriver.h"
#include "game/events/eventtypes.h"
#include "game/events/raceevents.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"

void VehicleScoring::PostDNF() {
    Expect(HoldsSteps());
    if (!game->IsRaceSession()) return;
    trackOrder.Remove(*slot);
    steward->UpdateLapProgress(*slot);
    field::PostDecision(SystemEvent::DNF, DNF{uint8_t(retirementReason), lapDistance}, slot->index);
}

void VehicleScoring::ApplyDNFEvent(const GameEvent& event) {
    Expect(HoldsSteps());
    if (event.type != SystemEvent::DNF) {
        if (finishStatus == retiredVehicle) finishStatus = runningVehicle;
        retiredLapDistance = notRetired;
    } else if (IsRunning()) {
        finishStatus = retiredVehicle;
        const auto [reason, distance] = DNF::Read(event);
        // For a vehicle that is driven elsewhere, this instance may still have an older reason, a fault that
        // has been mended in the pits since.
        if (retirementReason == RetirementReason::none || !IsDrivenHere(*slot)) retirementReason = reason;
        retiredLapDistance =
            std::isfinite(distance) ? std::clamp(distance, 0.0f, field::LapLength()) : notRetired;
        slot->aiDriver->Retire();
    }
    if (game->HasAuthority()) trackOrder.Remove(*slot);
}

void VehicleScoring::Disqualify(std::string_view reason) {
    Expect(HoldsSteps());
    // In spite of its name, the setting has to be on for any rule to disqualify.
    if (finishStatus == disqualifiedVehicle || playerFile->disableDisqualificationTriggers == 0) return;
    finishStatus = disqualifiedVehicle;
    constexpr int longestText = 63;
    if (!reason.empty() && IsDrivenByPlayer(*slot)) TellPlayer("Disqualified:", reason, longestText);
    trackOrder.Remove(*slot);
    (void)PostSlotEvent(*slot, EventCategory::system, SystemEvent::Disqualify);
}

void VehicleScoring::ApplyDisqualifyEvent() {
    Expect(HoldsSteps());
    finishStatus = disqualifiedVehicle;
    if (IsQualifyingSession()) weekend.qualifyingBests.fill(WeekendResults::noTime);
    if (game->HasAuthority()) trackOrder.Remove(*slot);
}

std::string_view VehicleScoring::GetDNFReasonName(int32_t reason) {
    constexpr std::string_view names[] = {"DNF",    "Engine",   "Gearbox", "Clutch",      "Suspension",
                                          "Brakes", "Accident", "Clutch",  "Electronics", "Fuel"};
    return names[reason > 0 && reason < int(std::size(names)) ? reason : 0];
}
