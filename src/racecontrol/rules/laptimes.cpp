// What happens when a vehicle crosses a timing line: sector and lap times, bests, and joining the queue of a
// caution.
#include "racecontrol/rules/laptimes.h"

#include <algorithm>
#include <cmath>

#include "ai/path/aidatabase.h"
#include "content/career/career.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventtypes.h"
#include "game/events/raceevents.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/results/results.h"
#include "racecontrol/rules/chequeredflag.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

bool Improves(float time, float best) { return best <= 0 || time < best; }

uint8_t GetFuelLevel(const Vehicle& vehicle) {
    if (!(vehicle.fuelCapacity > 0)) return 0;
    return uint8_t(RoundFloatToInt(std::clamp(vehicle.fuel / vehicle.fuelCapacity, 0.f, 1.f) * 255));
}

void NoteFuelLevel(VehicleScoring& scoring, uint8_t level) {
    if (LapRecord* record = scoring.FindLapRecord(scoring.laps)) record->fuel = std::min(record->fuel, level);
}

// The event is sent only once, but reliably. An instance that missed a sector line's event would lack that
// time in the results, and see the vehicle behind all others that have crossed the line.
void PostCheckPoint(const VehicleScoring& scoring, float elapsed, float time, int32_t point, uint8_t fuel) {
    const VehicleSlot& slot = *scoring.slot;
    const bool withControl = slot.statusBits != scoring.reportedControlAndAids && !game->HasAuthority();
    CheckPoint crossing{elapsed, time, point, scoring.laps, fuel, {}};
    if (withControl) crossing.controlAndAids = slot.statusBits;
    field::PostDecision(SystemEvent::CheckPoint, crossing, slot.index);
}

void RecordWhoDrives(VehicleScoring& scoring) {
    LapRecord* const record = scoring.FindLapRecord(scoring.laps);
    if (!record) return;
    record->controlAndAids = scoring.reportedControlAndAids;
    if (record->driver != LapRecord::noDriver) return;
    std::vector<std::string>& names = scoring.driverNames;
    const std::string& name = scoring.slot->GetDriverName();
    const auto index = size_t(std::ranges::find(names, name) - names.begin());
    if (index >= LapRecord::noDriver) return;
    if (index == names.size()) names.push_back(name);
    record->driver = uint8_t(index);
}

// --- sector lines ---------------------------------------------------------------------------------

void CallPlayerIntoPits(const VehicleScoring& scoring) {
    VehiclePitState& pit = *scoring.slot->pitState;
    const bool penaltyDue = std::ranges::any_of(scoring.penalties, [](const Penalty& penalty) {
        return penalty.kind != longestLinePenalty && penalty.lapsToServe == 1;
    });
    if (penaltyDue && !pit.inPitLane && pit.CanPitNow())
        field::ShowMessage("Enter Pits This Lap To Serve Penalty");
    if (IsQualifyingSession() && steward->lapLimit == scoring.laps + 1 && playerFile->noAIControl)
        field::ShowMessage("Enter Pits To Avoid Exceeding Lap Allowance");
    pit.CheckPlannedStops();
}

void CrossSectorLine(VehicleScoring& scoring, int32_t point, float elapsed) {
    scoring.sector = point;
    if (elapsed > 0) RecordSectorTime(scoring, point, elapsed);
    // A lap that did not begin at the finish line counts, but has no time. The formation lap does not even
    // count.
    const bool formationLap = game->IsRaceSession() && game->GetSessionPhase() == SessionPhase::formationLap;
    if (point == sector1Point && scoring.lapTiming == lapNotTimed && !formationLap)
        scoring.lapTiming = lapInvalid;
    if (IsDrivenByPlayer(*scoring.slot)) CallPlayerIntoPits(scoring);
}

// --- the finish line ------------------------------------------------------------------------------

// While a caution is pending, the leader is the first to join the queue. The others wait until everybody
// ahead has joined it.
bool IsVehicleAheadStillRacing(const VehicleScoring& scoring, int32_t lapsBefore) {
    for (const VehicleSlot& rival : field::Slots()) {
        const VehicleScoring& other = *rival.scoring;
        const bool racing = other.IsRunning() && !other.IsFollowingSafetyCar();
        if (&other != &scoring && other.laps > lapsBefore && racing) return true;
    }
    return false;
}

void JoinRunningOrder(VehicleScoring& scoring, float crossingTime) {
    // The running order needs the laps and the sector that the vehicle will have once this crossing is
    // counted.
    const int32_t laps = scoring.laps;
    if (scoring.lapTiming != lapNotTimed) ++scoring.laps;
    scoring.sector = 0;
    if (IsDrivenHere(*scoring.slot)) trackOrder.Add(*scoring.slot, crossingTime);
    scoring.laps = laps;
}

void CountCautionLap(VehicleScoring& scoring, float crossingTime, int32_t lapsBefore) {
    ++scoring.cautionLaps;
    if (!steward->caution.IsYellowShown()) return scoring.SetFollowing(false);

    const bool wasFollowing = scoring.IsFollowingSafetyCar();
    if (!wasFollowing) --scoring.cautionLaps;
    const bool hasStarted = lapsBefore > 0 || scoring.lapTiming != lapNotTimed;
    const bool pending = steward->caution.state == YellowState::pending;
    if (!hasStarted || (pending && IsVehicleAheadStillRacing(scoring, lapsBefore))) return;

    scoring.SetFollowing(true);
    if (!wasFollowing && !scoring.slot->pitState->inPitLane) JoinRunningOrder(scoring, crossingTime);
    constexpr float settlingTime = 2;  // s before the order is refreshed again
    trackOrder.lastRefresh = field::Now() + settlingTime;
}

void CountLap(VehicleScoring& scoring, float elapsed, float crossingTime, int32_t lapsBefore) {
    scoring.laps = lapsBefore + 1;
    if (scoring.slot->IsPlayer()) TRACE(2, "The player has completed lap %d", scoring.laps);
    constexpr float awardPerMetre = 0.15f;
    if (IsDrivenByPlayer(*scoring.slot) && elapsed > 0 && career.session.lapsDue)
        game->RunOnMainThread([] { career.AwardLap(awardPerMetre * field::LapLength()); });
    if (game->IsRaceSession())
        JudgeRaceLap(scoring, crossingTime);
    else
        JudgePracticeLap(scoring, crossingTime);
    // Half of the session's laps are over. Without a lap limit a race goes by the clock instead
    // (sessionphases.cpp), and in any other session one lap counts as half.
    if (steward->lapLimit == noLapLimit ? !game->IsRaceSession()
                                        : scoring.laps >= (steward->lapLimit + 1) / 2)
        steward->halfDistance = true;
}

void CrossFinishLine(VehicleScoring& scoring, float elapsed, double exactTime, int32_t lapsBefore) {
    const auto crossingTime = float(exactTime);
    if (scoring.phase == RacePhase::started) scoring.phase = RacePhase::racing;
    CountCautionLap(scoring, crossingTime, lapsBefore);
    scoring.sector = 0;
    RecordLapTime(scoring, elapsed);
    if (scoring.lapTiming != lapNotTimed) CountLap(scoring, elapsed, crossingTime, lapsBefore);
    if (game->GetSessionPhase() != SessionPhase::formationLap) BeginTimedLap(scoring, exactTime);
    scoring.InvalidateLapInPitLane();
}

}  // namespace

void RecordSectorTime(VehicleScoring& scoring, int32_t point, float elapsed) {
    const bool first = point == sector1Point;
    float& best = first ? scoring.bestSector1 : scoring.bestSector2;
    if (Improves(elapsed, best)) best = elapsed;
    (first ? scoring.current.sector1 : scoring.current.sector2) = elapsed;
    if (LapRecord* record = scoring.FindLapRecord(scoring.laps))
        (first ? record->sector1 : record->sector2) = elapsed;
    steward->UpdateSectorLeader(point - 1, *scoring.slot);
}

void RecordLapTime(VehicleScoring& scoring, float elapsed) {
    scoring.current.lap = elapsed;
    if (elapsed > 0) {
        scoring.SetLapTime(scoring.laps, elapsed);
        if (Improves(elapsed, scoring.bestLap)) {
            scoring.bestLapStart = float(scoring.lapStart);
            scoring.bestLap = elapsed;
            steward->UpdateSectorLeader(2, *scoring.slot);
            if (IsQualifyingSession())
                scoring.weekend.qualifyingBests[size_t(game->GetSession() - SessionNumber::qualifying)] =
                    elapsed;
        }
        if (Improves(elapsed, scoring.fastest.lap)) scoring.fastest = scoring.current;
    }
    if (LapRecord* record = scoring.FindLapRecord(scoring.laps))
        record->place = int8_t(steward->GetPlaceOf(*scoring.slot));
}

void BeginTimedLap(VehicleScoring& scoring, double time) {
    scoring.lapTiming = lapTimed;
    scoring.lapStart = time;
    if (LapRecord* record = scoring.FindLapRecord(scoring.laps)) record->start = float(time);
}

void VehicleScoring::CrossTimingLine(double crossingTime, int32_t point) {
    Expect(HoldsSteps());
    if (!IsDrivenHere(*slot) || wrongWayDistance > wrongWayNoticed) return;
    if (point == finishLinePoint) wallRiding.thisLap = 0;
    constexpr int32_t lineCount = 3;
    if (point != (sector + 1) % lineCount || !RulesApply(FlagRules::none)) return;

    // In qualifying, laps after the flag still count towards the lap allowance, but get no time any more.
    const bool timed = lapTiming == lapTimed && finishStatus != finishedVehicle;
    const float elapsed = timed ? float(crossingTime - lapStart) : -1;
    const uint8_t fuel = GetFuelLevel(*slot->vehicle);
    PostCheckPoint(*this, elapsed, float(crossingTime), point, fuel);
    reportedControlAndAids = slot->statusBits;
    if (point == finishLinePoint) slot->statusBits = 0;
    NoteFuelLevel(*this, fuel);
    CompleteLap(elapsed, crossingTime, point, laps);
}

void VehicleScoring::ApplyCheckPointEvent(const GameEvent& event) {
    Expect(HoldsSteps());
    const CheckPoint crossing = CheckPoint::Read(event);
    if (event.payloadLength < CheckPoint::length || crossing.point > sector2Point ||
        !std::isfinite(crossing.elapsed + crossing.time))
        return;
    if (crossing.controlAndAids) reportedControlAndAids = *crossing.controlAndAids;
    NoteFuelLevel(*this, crossing.fuel);
    CompleteLap(crossing.elapsed, crossing.time, crossing.point, crossing.laps);
}

void VehicleScoring::CompleteLap(float elapsed, double crossingTime, int32_t point, int32_t lapsBefore) {
    Expect(HoldsSteps());
    RecordWhoDrives(*this);
    if (point == finishLinePoint)
        CrossFinishLine(*this, elapsed, crossingTime, lapsBefore);
    else
        CrossSectorLine(*this, point, elapsed);
    AddResultsStreamEntry("Score", {},
                          FormatText("%s(%d) lap=%d point=%d t=%.3f et=%.3f", slot->GetDriverName().c_str(),
                                     slot->index, laps, point, double(elapsed), crossingTime));
}
