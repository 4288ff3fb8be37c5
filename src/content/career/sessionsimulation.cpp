#include "content/career/sessionsimulation.h"

#include "ai/driver/aidriver.h"
#include "ai/path/aidatabase.h"
#include "ai/path/drivenlap.h"
#include "foundation/random.h"
#include "game/events/raceevents.h"
#include "game/settings/failurerate.h"
#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

namespace {

constexpr int32_t lapsOfRun = 3;  // outside races a run has three laps: out, timed, in
// How much longer a driven lap takes than the estimate, which assumes later braking than any driver manages.
// Measured in driven sessions on both of the example's tracks, at all strengths.
constexpr float drivenShare = 1.033f;
constexpr float dayForm = 0.01f;  // spread of a driver's lap times from one session to another

int32_t PickFailureReason() {
    using Reason = RetirementReason;
    constexpr struct {
        float below;
        int32_t reason;
    } shares[] = {{0.3f, Reason::engine},       {0.45f, Reason::gearbox}, {0.6f, Reason::clutch},
                  {0.75f, Reason::suspension},  {0.89f, Reason::brakes},  {0.91f, Reason::clutch2},
                  {0.93f, Reason::electronics}, {0.96f, Reason::fuel}};
    const float lot = NextRandomUnit();
    for (const auto& [below, reason] : shares)
        if (lot < below) return reason;
    return Reason::none;
}

void Retire(VehicleSlot& slot, int32_t reason) {
    const EventHandle event =
        field::PostDecision(SystemEvent::DNF, DNF{uint8_t(reason), slot.scoring->lapDistance}, slot.index);
    slot.scoring->ApplyDNFEvent(*event);
}

bool IsScored(const VehicleSlot& slot) { return slot.scoring->serverScored && slot.inSession; }

// When the driver crossed the line for the last time. For a driver who has finished, that includes his time
// penalties.
float GetLastCrossing(const VehicleScoring& score) {
    return score.finishStatus == finishedVehicle ? steward->times.phaseStart + score.finishTime
                                                 : float(score.lapStart);
}

bool Beats(const VehicleSlot& slot, const VehicleSlot& rival) {
    const VehicleScoring &own = *slot.scoring, &other = *rival.scoring;
    if (!IsScored(rival)) return true;
    if (game->IsRaceSession())
        return other.laps < own.laps ||
               (other.laps == own.laps && GetLastCrossing(other) > GetLastCrossing(own));
    return own.bestLap > 0 && (other.bestLap <= 0 || other.bestLap > own.bestLap);
}

// Records that the slot's lap ends at that moment of the session.
void CrossLine(VehicleScoring& score, float moment) {
    score.lapStart = std::max(0.f, moment);
    score.finishTime = moment - steward->times.phaseStart;
}

// How much longer, in s, a stop for fuel takes than driving past the pits.
float EstimateStopTime(float pace) {
    constexpr float service = 13;
    float lane = 0;  // m
    for (const Waypoint& waypoint : aiDatabase->InUse())
        if (waypoint.branchId == Waypoint::firstPitLane) lane = std::max(lane, waypoint.pitLaneDistance);
    return service + std::max(lane / std::max(steward->rules.pitSpeedLimit, 1.f) - lane / pace, 0.f);
}

}  // namespace

SessionSimulation::SessionSimulation(float sessionEnd) : time(field::Now()), endTime(sessionEnd) {
    const int32_t rate = playerFile->Current().failureRate;
    failuresOn = rate == normalFailures || rate == timeScaledFailures;
    // Normal failures are as frequent for each lap as in a race of full length, so a shorter race has fewer.
    if (rate == normalFailures && game->IsRaceSession()) failureFactor = 1 / steward->rules.raceTimeScale;
    // Even a race that has no limit must end here.
    lapLimit = std::min(steward->lapLimit, int32_t(LapRecord::mostKept));
    for (const VehicleSlot& slot : field::Slots()) {
        Lap& lap = laps[size_t(slot.index)];
        lap.expected = EstimateDrivenLapTime(*slot.aiDriver) * drivenShare * (1 + dayForm * RandomNormal());
        lap.fuel = slot.vehicle->fuel;
        game->IsRaceSession() ? GoOnFromHere(slot, lap) : GoOnWithRun(slot, lap);
    }
}

bool SessionSimulation::IsEligible(const VehicleSlot& slot) const {
    const VehicleScoring& score = *slot.scoring;
    const Lap& lap = laps[size_t(slot.index)];
    if (slot.IsPlayer() || !slot.inSession || !score.IsRunning() || lap.expected <= 0) return false;
    if (game->IsRaceSession()) return true;
    // A run that would end too late is not begun.
    const bool endsInTime = endTime <= 0 || lap.end - lap.time < endTime;
    if (!endsInTime) return false;
    // A driver who was on his way when the rest of the session was skipped still gets a lap time.
    if (IsQualifyingSession() && score.bestLap <= 0) return score.laps < lapLimit;
    return score.laps <= lapLimit - lapsOfRun &&
           (IsQualifyingSession() || score.laps <= slot.aiDriver->GetPlannedPitLap());
}

void SessionSimulation::BeginLap(const VehicleSlot& slot, Lap& lap, float moment) {
    // At least 1 s, since a damaged path file could otherwise keep the menus waiting.
    lap.time = std::max(DrawLapTime(slot, lap.expected), 1.f);
    const bool race = game->IsRaceSession();
    lap.end = moment + (race ? 0 : lap.time) + lap.time;
    lap.crossings = race ? 1 : lapsOfRun;
}

// Goes on with the run that a driver has begun. On his way out of the pits, or on his timed lap, he has a
// part of it behind him already.
void SessionSimulation::GoOnWithRun(const VehicleSlot& slot, Lap& lap) {
    BeginLap(slot, lap, time);
    const VehicleScoring& score = *slot.scoring;
    if (slot.pitState->inPitLane || slot.pitState->WantsStop() || score.bestLap > 0) return;
    lap.end -= lap.time * std::clamp(score.lapDistance / field::LapLength(), 0.f, 1.f);
    if (score.lapTiming != lapTimed) return;
    lap.end -= lap.time;
    --lap.crossings;
}

// Goes on with the lap that a driver is on in a race. He has a part of it behind him already.
void SessionSimulation::GoOnFromHere(const VehicleSlot& slot, Lap& lap) {
    constexpr float placeGap = 0.3f;  // s from one place of the grid to the next once the field is under way
    BeginLap(slot, lap, time);
    const VehicleScoring& score = *slot.scoring;
    if (!IsSessionUnderway()) {
        lap.end += placeGap * float(std::max(slot.gridNumber, 0));
        return;
    }
    const bool beforeFirstLine = score.laps == 0 && score.lapTiming == lapNotTimed;
    const float share = score.lapDistance / field::LapLength() - float(beforeFirstLine);
    lap.end -= lap.time * std::min(share, 1.f);
    lap.fuel += slot.aiDriver->plan.fuelPerLap * std::clamp(share, 0.f, 1.f);
    lap.time = lap.end - float(score.lapStart);
}

VehicleSlot* SessionSimulation::FindNextAtLine() const {
    VehicleSlot* next = nullptr;
    for (VehicleSlot& slot : field::Slots())
        if (IsEligible(slot) && (!next || laps[size_t(slot.index)].end < laps[size_t(next->index)].end))
            next = &slot;
    return next;
}

bool SessionSimulation::Step() {
    time += stepLength;
    game->SetSimTime(game->GetSimTime() + stepLength);
    VehicleSlot* next = nullptr;
    while ((next = FindNextAtLine()) && laps[size_t(next->index)].end <= time) EndLap(*next);
    if (next) return true;
    Finish();
    return false;
}

void SessionSimulation::EndLap(VehicleSlot& slot) {
    Lap& lap = laps[size_t(slot.index)];
    if (const Incident incident = CheckIncident(slot); incident != none)
        return Retire(slot, incident == accident ? int32_t(RetirementReason::accident) : PickFailureReason());
    CompleteLap(slot, lap);
    if (IsAtFlag(slot, lap.end)) return slot.scoring->SetFinished();
    BeginLap(slot, lap, lap.end + (game->IsRaceSession() ? 0 : lap.time + PitPlan::restBetweenRuns));
    if (game->IsRaceSession()) StopForFuel(slot, lap);
}

// Lets the driver stop for fuel when the tank would not last for another lap.
void SessionSimulation::StopForFuel(VehicleSlot& slot, Lap& lap) const {
    const float perLap = slot.aiDriver->plan.fuelPerLap;
    lap.fuel -= perLap;
    float lapsToGo = float(lapLimit - slot.scoring->laps);
    if (endTime > 0) lapsToGo = std::min(lapsToGo, (endTime - lap.end) / lap.time + 2);
    if (lap.fuel >= std::min(1 + PitPlan::reserve, lapsToGo) * perLap ||
        !slot.pitState->ArePitStopsAvailable())
        return;
    lap.fuel = slot.vehicle->fuelCapacity;
    ++slot.scoring->pitStops;
    slot.scoring->AddPitLap();
    const float stopTime = EstimateStopTime(field::LapLength() / lap.time);
    lap.time += stopTime;
    lap.end += stopTime;
}

// Whether the driver's race ends as he crosses the line. The first to finish is the one who has run all laps
// or, when the time is up, the leader. After him, everybody finishes at the line.
bool SessionSimulation::IsAtFlag(const VehicleSlot& slot, float moment) const {
    if (!game->IsRaceSession()) return false;
    const auto hasFinished = [](const VehicleSlot& other) {
        return other.scoring->finishStatus == finishedVehicle;
    };
    const auto leads = [&](const VehicleSlot& other) {
        return IsEligible(other) && other.scoring->place < slot.scoring->place;
    };
    return slot.scoring->laps >= lapLimit || std::ranges::any_of(field::Slots(), hasFinished) ||
           (endTime > 0 && moment >= endTime && std::ranges::none_of(field::Slots(), leads));
}

float SessionSimulation::DrawLapTime(const VehicleSlot& slot, float expectedLapTime) {
    constexpr float greatestLoss = 0.04f;  // as a share of the lap time
    const float mistakes = float(RunTimeRandom() % 40 - 1) * 0.01f;
    const float weakness = std::pow(std::clamp(1 - slot.aiDriver->talent.speed + mistakes, 0.f, 1.f), 1.334f);
    const float luck = 0.5f + float(RunTimeRandom() % 50) * 0.01f;
    return expectedLapTime * (1 + greatestLoss * luck * weakness);
}

SessionSimulation::Incident SessionSimulation::CheckIncident(const VehicleSlot& slot) const {
    if (!game->IsRaceSession()) return none;
    const Vehicle& car = *slot.vehicle;
    for (size_t wheel = 0; wheel < car.wheels.size(); ++wheel)
        if (car.IsPartOff(wheel)) return accident;
    if (car.damageState == Vehicle::majorDamage) return failure;
    if (playerFile->Current().failureRate == scriptedFailures) return none;
    const DriverTalent& talent = slot.aiDriver->talent;
    if (NextRandomUnit() <= talent.crash * 0.01f / float(lapLimit)) return accident;
    const float failureChance = (1 - talent.completedLaps * 0.01f) / float(lapLimit) * failureFactor;
    return failuresOn && NextRandomUnit() <= failureChance ? failure : none;
}

void SessionSimulation::CompleteLap(VehicleSlot& slot, const Lap& lap) const {
    VehicleScoring& score = *slot.scoring;
    score.SetLapTime(score.laps + (lap.crossings == lapsOfRun ? 1 : 0), lap.time);
    score.laps = std::min(score.laps + lap.crossings, lapLimit);
    if (score.bestLap <= 0 || lap.time < score.bestLap) score.bestLap = lap.time;
    CrossLine(score, lap.end);
    MoveUpAfterLap(slot);
}

void SessionSimulation::MoveUpAfterLap(VehicleSlot& slot) {
    if (!IsScored(slot)) return;
    const int32_t oldPlace = slot.scoring->place;
    int32_t newPlace = oldPlace;
    for (const VehicleSlot& other : field::Slots())
        if (other.scoring->place < newPlace && Beats(slot, other)) newPlace = other.scoring->place;
    for (VehicleSlot& other : field::Slots())
        if (other.scoring->place >= newPlace && other.scoring->place < oldPlace) ++other.scoring->place;
    slot.scoring->SetPlace(newPlace);
}

void SessionSimulation::Finish() {
    steward->halfDistance = true;
    for (VehicleSlot& slot : field::Slots())
        if (slot.scoring->IsRunning()) slot.scoring->SetFinished();
    for (const VehicleSlot& slot : field::Slots())
        if (const auto index = size_t(slot.scoring->place - 1); index < steward->standings.order.size())
            steward->standings.order[index] = uint8_t(slot.index);
    eventQueues->Clear();
}
