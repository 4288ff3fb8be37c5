// The scoring record from session to session.
#include "racecontrol/vehiclescoring.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "foundation/keyvalue.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/rules/laptimes.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

namespace {

constexpr int32_t lastSector = 2;

// The sector in which the pit exit lies, where vehicles begin every session but a race.
int32_t GetNonRaceStartSector() {
    const KeyValueNode* key = FindSeasonKey("NonRaceStartSector");
    return key && key->value ? std::clamp(std::atoi(key->value->c_str()), 0, lastSector) : 0;
}

}  // namespace

float GetVehicleSpeed(const Vehicle& vehicle) { return vehicle.velocity.Length(); }

// --- life -----------------------------------------------------------------------------------------

void VehicleScoring::Init() {
    Expect(HoldsSteps());
    pitValue = 0;
    slot->penaltyMass = 0;
    ForgetWeekend();
}

void VehicleScoring::ForgetWeekend() {
    Expect(HoldsSteps());
    qualifyingCompounds.fill(noCompound);
    weekend = {};
}

void VehicleScoring::PrepareForSlotLoad() {
    Expect(HoldsSteps());
    finishStatus = runningVehicle;
    serverScored = slot->inSession = true;
}

void VehicleScoring::ClearSession(bool start) {
    Expect(HoldsSteps());
    const auto farAway = blueFlag.farAway;
    static_cast<SessionScore&>(*this) = SessionScore();
    blueFlag.farAway = farAway;
    if (!start) return;
    if (game->IsRaceSession()) {
        // From a standing start the first line ahead is the finish line, where the first lap begins.
        const bool atFinishLine = steward->startType == StartType::standing && !steward->rules.startLocation;
        phase = RacePhase::formationLap;
        sector = atFinishLine ? lastSector : 0;
    } else {
        sector = GetNonRaceStartSector();
        lapTiming = lapInvalid;
    }
}

void VehicleScoring::StartSession() {
    Expect(HoldsSteps());
    ClearSession(true);
    if (slot->IsInUse()) slot->pitState->SetStopGoEntry(false);
    // `lapRecords` and `driverNames` get all their room now. They must not move when they grow, because the
    // displays read them without a lock.
    lapRecords.reserve(LapRecord::mostKept);
    lapRecords.resize(size_t(CountLapRecords()));
    driverNames.reserve(VehicleSlot::driverCount);
}

void VehicleScoring::Reset() {
    Expect(HoldsSteps());
    if (IsDrivenHere(*slot) && game->IsRaceSession()) {
        lapTiming = lapNotTimed;
    } else if (IsDrivenHere(*slot)) {
        slot->vehicle->ReturnToGarageAlongPitLane();
        if (lapTiming == lapTimed) lapTiming = lapInvalid;
        current = {};
    }
    pitSpeed = {};
    wallRiding = {};
    conduct = {};
    wrongWayDistance = 0;
    cut.cutting = false;
    cut.count = 0;
    blueFlag.shown = false;
    blueFlag.farAway.reset();
}

// --- laps -----------------------------------------------------------------------------------------

void VehicleScoring::InvalidateLapInPitLane() {
    Expect(HoldsSteps());
    if (!game->IsRaceSession() && slot->pitState->inPitLane && lapTiming == lapTimed) lapTiming = lapInvalid;
}

void VehicleScoring::AddPitLap() {
    Expect(HoldsSteps());
    const auto unused = std::ranges::find(pitLaps, -1);
    if (unused != pitLaps.end()) *unused = laps;
}

int32_t VehicleScoring::GetPitLap(int i) const { return i >= 0 && i < pitLapCount ? pitLaps[size_t(i)] : -1; }
