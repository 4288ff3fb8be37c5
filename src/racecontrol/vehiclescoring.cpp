// The scoring record from session to session, its lap records, and its finish.
#include "racecontrol/vehiclescoring.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "foundation/keyvalue.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

namespace {

constexpr int32_t lastSector = 2;

// Where the pit exit lies.
int32_t GetNonRaceStartSector() {
    const KeyValueNode* key = FindSeasonKey("NonRaceStartSector");
    return key && key->value ? std::clamp(std::atoi(key->value->c_str()), 0, lastSector) : 0;
}

int CountLapRecords() {
    constexpr float shortestLap = 8;  // s
    const bool race = game->IsRaceSession();
    const float length =
        race ? steward->times.raceTimeLimit : steward->times.phaseEnd - steward->times.phaseStart;
    const float room = std::clamp(length / shortestLap + 0.5f, 0.f, float(LapRecord::mostKept));
    const int limit = std::clamp(steward->lapLimit, 0, LapRecord::mostKept) + (race ? LapRecord::spare : 0);
    return std::min(RoundFloatToInt(room), limit);
}

}  // namespace

float GetVehicleSpeed(const Vehicle& vehicle) { return vehicle.velocity.Length(); }

// --- life -----------------------------------------------------------------------------------------

void VehicleScoring::Init() {
    pitValue = 0;
    slot->penaltyMass = 0;
    ForgetWeekend();
}

void VehicleScoring::ForgetWeekend() {
    qualifyingCompounds.fill(noCompound);
    weekend = {};
}

void VehicleScoring::PrepareForSlotLoad() {
    finishStatus = runningVehicle;
    serverScored = slot->inSession = true;
}

void VehicleScoring::ClearSession(bool start) {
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
    ClearSession(true);
    if (slot->IsInUse()) slot->pitState->SetStopGoEntry(false);
    // Neither list moves when it grows, for the displays read them without a lock.
    lapRecords.reserve(LapRecord::mostKept);
    lapRecords.resize(size_t(CountLapRecords()));
    driverNames.reserve(VehicleSlot::driverCount);
}

void VehicleScoring::Reset() {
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

LapRecord* VehicleScoring::FindLapRecord(int lap) {
    return lap >= 0 && lap < int(lapRecords.size()) ? &lapRecords[size_t(lap)] : nullptr;
}

const LapRecord* VehicleScoring::FindLapRecord(int lap) const {
    return const_cast<VehicleScoring*>(this)->FindLapRecord(lap);
}

float VehicleScoring::GetLapStart(int lap) const {
    const LapRecord* record = FindLapRecord(lap);
    return record && lap <= laps ? record->start : -1;
}

float VehicleScoring::GetLapTime(int lap) const {
    const LapRecord* record = FindLapRecord(lap);
    return record && lap < laps ? record->time : -1;
}

void VehicleScoring::SetLapTime(int lap, float time) {
    if (LapRecord* record = FindLapRecord(lap)) record->time = time;
}

void VehicleScoring::InvalidateLapInPitLane() {
    if (!game->IsRaceSession() && slot->pitState->inPitLane && lapTiming == lapTimed) lapTiming = lapInvalid;
}

void VehicleScoring::AddPitLap() {
    const auto unused = std::ranges::find(pitLaps, -1);
    if (unused != pitLaps.end()) *unused = laps;
}

int32_t VehicleScoring::GetPitLap(int i) const { return i >= 0 && i < pitLapCount ? pitLaps[size_t(i)] : -1; }

// --- the end of its session -----------------------------------------------------------------------

void VehicleScoring::SetFinished() {
    if (finishStatus == disqualifiedVehicle) return;
    if (slot->IsPlayer() && IsDrivenHere(*slot)) {  // not for a driver with whom the player rides along
        if (IsFollowingSafetyCar()) CheckFormationRules(0, FormationCheck::beforeFinish);
        JudgePitSpeeding();
    }
    if (finishStatus != disqualifiedVehicle) finishStatus = finishedVehicle;  // by one of these two
}
