#include "multiplayer/dedicated/sessionend.h"

#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/netvehicles.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

namespace {

bool IsFasterThan(const VehicleSlot& slot, float speed) { return slot.vehicle->GetSpeed() > speed; }
bool IsRunning(const VehicleSlot& slot) { return slot.scoring->IsRunning(); }
bool IsStillDriving(const VehicleSlot& slot) { return IsRunning(slot) && IsFasterThan(slot, 1); }

bool IsRaceComplete() {
    const auto slots = field::Slots();
    if (std::ranges::none_of(slots, IsRunning)) return true;
    const VehicleScoring* winner = nullptr;
    for (const VehicleSlot& slot : slots)
        if (slot.scoring->finishStatus == finishedVehicle &&
            (!winner || slot.scoring->finishTime < winner->finishTime))
            winner = slot.scoring.get();

    if (winner) {
        const float lap = std::clamp(winner->bestLap, 30.f, 600.f);  // s
        const float lapsAllowed = std::ranges::any_of(slots, IsStillDriving) ? 2.5f : 0.5f;
        // A finish time counts from the start of the race.
        return field::Now() > steward->times.phaseStart + winner->finishTime + lapsAllowed * lap;
    }
    constexpr float longestWait = 300, creeping = 0.25f;  // s, m/s
    return field::Now() > longestWait && std::ranges::none_of(slots, [](const VehicleSlot& slot) {
               return slot.scoring->laps != 0 || IsFasterThan(slot, creeping);
           });
}

bool MayCompleteHotlap() {
    const int32_t session = game->GetSession();
    const int bit =
        session == SessionNumber::warmup ? 5 : std::clamp(session - SessionNumber::practice, 0, 4);
    return mpFile->allowHotlapCompletion >> bit & 1;
}

// How many seconds a lap that was begun before the session's end may go on after it.
float GetExtraTime() {
    constexpr float noLap = 1e18f, longest = 600;  // s
    float best = noLap;
    bool onHotlap = false;
    for (const VehicleSlot& slot : field::Slots()) {
        if (slot.scoring->bestLap > 0) best = std::min(best, slot.scoring->bestLap);
        onHotlap |= slot.scoring->lapTiming == lapTimed && IsStillDriving(slot);
    }
    if (!onHotlap || !MayCompleteHotlap()) return 0;
    return best == noLap ? longest : std::min(3 * best, std::max(best + 15, longest));
}

}  // namespace

int CountClients() { return std::max(netComm->GetPlayerInfoCount() - 1, 0); }
int CountHumanVehicles() { return netComm->vehicles->CountDriven() - netComm->opponents->GetAICount(); }

bool IsLastRace() {
    return game->IsRaceSession() &&
           game->GetSession() - SessionNumber::warmup >= playerFile->Current().numRaceSessions;
}

std::vector<VehicleSlot*> ListByGridPlace() {
    std::vector<VehicleSlot*> slots;
    for (VehicleSlot& slot : field::Slots()) slots.push_back(&slot);
    std::ranges::stable_sort(slots, {}, &VehicleSlot::gridNumber);
    return slots;
}

bool SessionEndWatch::IsSessionComplete() {
    if (game->IsRaceSession()) return IsRaceComplete();
    if (IsTimedSessionComplete()) return true;
    if (netComm->IsSessionActive() || CountHumanVehicles() > 0) return false;
    TRACE(1, "Session is not open, and no human vehicles are reported ...");
    return true;
}

bool SessionEndWatch::IsTimedSessionComplete() {
    constexpr double traceInterval = 1.5;  // s
    const double now = game->GetSimTime(), end = steward->times.phaseEnd;
    if (now <= end || now <= end + GetExtraTime()) return false;
    if (std::fabs(now - lastTraceTime) > traceInterval) {
        TRACE(1, "Steward EndET=%.3f, vidmanET=%.3f, numHumanVehicles=%d, numClients=%d", end, now,
              CountHumanVehicles(), CountClients());
        lastTraceTime = now;
    }
    return true;
}

SessionEndWatch::Verdict SessionEndWatch::AutoSessionChange() {
    const int clients = CountClients(), before = std::exchange(previousClients, clients);
    const bool pauses = mpFile->pauseWhileZeroPlayers, race = game->IsRaceSession();
    const bool idle = pauses && (clients == 0 || dynMan->GetActiveCount() == 0);
    if (idle != game->IsPaused()) game->SetPaused(idle);

    const bool deserted = pauses && before > 0 && clients == 0;
    timer = IsSessionComplete() || deserted ? timer + Game::stepLength : 0;
    const double delay = mpFile->delayBetweenSessions + (race ? mpFile->delayAfterRace.current : 0);
    const bool nobodyToWaitFor = clients == 0 && (race || pauses);
    if (timer <= (nobodyToWaitFor ? 0 : delay)) return goOn;

    timer = 0;
    TRACE(1, "Auto-changing session=%d, clp=%d, ctp=%d, nhv=%d", game->GetSession(), before, clients,
          CountHumanVehicles());
    if (IsLastRace()) return nextEvent;
    return pauses && CountHumanVehicles() == 0 ? restartWeekend : nextSession;
}
