// The list of a vehicle's laps: how many it has room for, and what is asked of it.
#include <algorithm>

#include "game/game.h"
#include "game/physicsthread.h"
#include "racecontrol/rules/laptimes.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"

int CountLapRecords() {
    constexpr float shortestLap = 8;  // s
    const bool race = game->IsRaceSession();
    const float length =
        race ? steward->times.raceTimeLimit : steward->times.phaseEnd - steward->times.phaseStart;
    const float room = std::clamp(length / shortestLap + 0.5f, 0.f, float(LapRecord::mostKept));
    const int limit = std::clamp(steward->lapLimit, 0, LapRecord::mostKept) + (race ? LapRecord::spare : 0);
    return std::min(RoundFloatToInt(room), limit);
}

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
    Expect(HoldsSteps());
    if (LapRecord* record = FindLapRecord(lap)) record->time = time;
}
