#include "content/career/sessionsimulation.h"

#include "ai/driver/aidriver.h"
#include "foundation/random.h"
#include "game/settings/failurerate.h"
#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

namespace {

constexpr int32_t lapsOfRun = 3;  // outside races: out, timed, in

int32_t DrawFailureReason() {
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
    const EventHandle event = field::PostDecision(SystemEvent::DNF, 5, slot.index);
    event->Put(0, uint8_t(reason));
    event->Put(1, slot.scoring->lapDistance);
    slot.scoring->ApplyDNFEvent(*event);
}

bool IsScored(const VehicleSlot& slot) { return slot.scoring->serverScored && slot.inSession; }

// When it has come to its last lap's end, with the penalties that a finish has cost.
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

// The slot's lap ends at that moment of the session.
void CrossLine(VehicleScoring& score, float moment) {
    score.lapStart = std::max(0.f, moment);
    score.finishTime = moment - steward->times.phaseStart;
}

}  // namespace

void SessionSimulation::SetUp(float sessionEnd) {
    isSetUp = true;
    time = field::Now();
    endTime = sessionEnd;
    const int32_t rate = playerFile->Current().failureRate;
    failuresOn = rate == normalFailures || rate == timeScaledFailures;
    // The chances are those of a whole race.
    if (rate == normalFailures && game->IsRaceSession()) failureFactor = 1 / steward->rules.raceTimeScale;
    for (const VehicleSlot& slot : field::Slots())
        laps[size_t(slot.index)].expected = slot.aiDriver->estimates.predictedLapTime;
}

bool SessionSimulation::IsEligible(const VehicleSlot& slot) const {
    const VehicleScoring& score = *slot.scoring;
    if (slot.IsPlayer() || !slot.inSession || !score.IsRunning()) return false;
    if (laps[size_t(slot.index)].expected <= 0) return false;
    if (game->IsRaceSession()) return score.laps < lapLimit;
    return score.laps <= lapLimit - lapsOfRun &&
           (IsQualifyingSession() || score.laps <= slot.aiDriver->GetPlannedPitLap());
}

bool SessionSimulation::Step(float sessionEnd) {
    const bool race = game->IsRaceSession();
    // A race without any limit must end as well.
    lapLimit = std::min(steward->lapLimit, int32_t(LapRecord::mostKept));
    const bool running = endTime <= 0 || time < endTime;
    const bool leaderFinished = race && std::ranges::any_of(field::Slots(), [](const VehicleSlot& slot) {
                                    return slot.scoring->finishStatus == finishedVehicle;
                                });
    if (!isSetUp) SetUp(sessionEnd);
    time += stepLength;

    bool anyActive = false, flagShown = false;
    for (VehicleSlot& slot : field::Slots()) {
        if (!running) break;
        Lap& lap = laps[size_t(slot.index)];
        lap.clock += stepLength;
        if (!IsEligible(slot)) continue;
        anyActive = true;
        if (lap.time < 0) lap.time = DrawLapTime(slot, lap.expected);
        if (lap.clock <= lap.time) continue;

        if (const Incident incident = CheckIncident(slot); incident != none) {
            Retire(slot, incident == accident ? int32_t(RetirementReason::accident) : DrawFailureReason());
        } else {
            CompleteLap(slot, lap);
            if (slot.scoring->laps >= lapLimit || leaderFinished) {
                slot.scoring->SetFinished();
                flagShown = race;
            }
            lap.clock -= lap.time;
        }
        lap.time = -1;
    }
    game->SetSimTime(game->GetSimTime() + stepLength);
    if (anyActive && !flagShown) return true;
    Finish();
    return false;
}

float SessionSimulation::DrawLapTime(const VehicleSlot& slot, float expectedLapTime) {
    constexpr float greatestLoss = 0.25f;  // of the lap time
    constexpr float greatestGain = 0.25f;  // s
    const float mistakes = float(RunTimeRandom() % 40 - 1) * 0.01f;
    const float weakness = std::pow(std::clamp(1 - slot.aiDriver->talent.speed + mistakes, 0.f, 1.f), 1.334f);
    const float luck = 0.5f + float(RunTimeRandom() % 50) * 0.01f;
    return expectedLapTime + expectedLapTime * greatestLoss * luck * weakness - greatestGain;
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
    const bool race = game->IsRaceSession();
    score.SetLapTime(score.laps + (race ? 0 : 1), lap.time);
    score.laps += race ? 1 : lapsOfRun;
    if (score.bestLap <= 0 || lap.time < score.bestLap) score.bestLap = lap.time;
    CrossLine(score, time - (lap.clock - lap.time));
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
    for (VehicleSlot& slot : field::Slots()) {
        VehicleScoring& score = *slot.scoring;
        const Lap& lap = laps[size_t(slot.index)];
        if (!score.IsRunning()) continue;
        if (lap.time >= 0) {
            ++score.laps;
            CrossLine(score, time + lap.time - lap.clock);
            MoveUpAfterLap(slot);
        }
        score.SetFinished();
    }
    for (const VehicleSlot& slot : field::Slots())
        if (const auto index = size_t(slot.scoring->place - 1); index < steward->standings.order.size())
            steward->standings.order[index] = uint8_t(slot.index);
    eventQueues->Clear();
}
