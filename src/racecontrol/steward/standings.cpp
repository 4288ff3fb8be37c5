// The standings: how far each vehicle has come, and who is in which place.
#include "foundation/boundedlist.h"
#include "game/physicsthread.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "racecontrol/steward/pitexitlight.h"
#include "vehicle/vehicle.h"

namespace {

constexpr int stepsPerRefresh = Game::stepsPerSecond / 4;
constexpr int scoreBoardHead = 10;  // bytes: the participants and the leader's three times
constexpr float SessionScore::*bestTimes[] = {&SessionScore::bestSector1, &SessionScore::bestSector2,
                                              &SessionScore::bestLap};

// --- orders: the lesser key comes first -----------------------------------------------------------
bool IsDisqualified(const VehicleSlot& slot) { return slot.scoring->finishStatus == disqualifiedVehicle; }

auto GetPracticeKey(const VehicleSlot& slot) {
    const VehicleScoring& score = *slot.scoring;
    const float time = score.bestLap > 0 && !IsDisqualified(slot) ? score.bestLap : neverTime;
    return std::tuple(!slot.inSession, IsDisqualified(slot), time, score.place, slot.index);
}

auto GetGridKey(const VehicleSlot& slot) { return std::tuple(!slot.inSession, slot.gridNumber, slot.index); }

// At equal laps a finished vehicle ranks behind one that still runs: it was flagged off a lap down.
auto GetRaceKey(const VehicleSlot& slot) {
    const VehicleScoring& score = *slot.scoring;
    struct Progress {
        int32_t laps = 0;
        bool finished = false, waiting = false;
        int32_t sector = 0;
        float rest = 0;
        auto operator<=>(const Progress&) const = default;
    } progress;
    if (score.finishStatus == finishedVehicle)
        progress = {.laps = -score.laps, .finished = true, .rest = score.finishTime};
    else if (!IsDisqualified(slot))
        progress = {.laps = -score.laps,
                    .waiting = score.laps == 0 && score.lapTiming == lapNotTimed,
                    .sector = -score.sector,
                    .rest = -score.lapDistance};
    return std::tuple(!slot.inSession, IsDisqualified(slot), progress, score.place, slot.index);
}

using Ranking = BoundedList<VehicleSlot*, VehicleSlot::fieldCount>;

Ranking Rank() {
    Ranking ranking;
    for (VehicleSlot& slot : field::Slots()) ranking.push_back(&slot);
    const auto sortBy = [&](auto getKey) {
        std::ranges::sort(ranking, {}, [&](const VehicleSlot* slot) { return getKey(*slot); });
    };
    if (!game->IsRaceSession())
        sortBy(GetPracticeKey);
    else if (IsSessionUnderway())
        sortBy(GetRaceKey);
    else
        sortBy(GetGridKey);
    return ranking;
}

// --- times as three bytes of milliseconds, the highest first --------------------------------------
void PutTime(GameEvent& event, int at, float seconds) {
    constexpr float largest = 8388600;
    const int32_t value = int32_t(std::lround(std::clamp(seconds * 1000, -largest, largest)));
    for (int i = 0; i < 3; ++i) event.Put(at + i, uint8_t(value >> (16 - 8 * i)));
}

float GetTime(const GameEvent& event, int at) {
    return float(event.Get<int8_t>(at) * 65536 + event.Get<uint8_t>(at + 1) * 256 +
                 event.Get<uint8_t>(at + 2)) /
           1000;
}

}  // namespace

// --- questions ------------------------------------------------------------------------------------
int32_t Steward::GetSlotInPlace(int32_t index) const {
    const int slot =
        size_t(index) < standings.order.size() ? standings.order[size_t(index)] : Standings::nobody;
    if (field::Find(slot)) return slot;
    if (slot != Standings::nobody)  // the vehicle has just left: the next one moves up
        for (const VehicleSlot& other : field::Slots())
            if (other.scoring->place == index + 2) return other.index;
    const VehicleSlot* first = dynMan->GetSlot(0);
    return first ? first->index : 0;
}

VehicleSlot& Steward::GetLeader() const { return dynMan->slots[size_t(GetSlotInPlace(0))]; }
int32_t Steward::GetLeaderLaps() const { return GetLeader().scoring->laps; }
float Steward::GetLeaderProgress() const {
    return dynMan->GetActiveCount() > 0 ? GetLeader().scoring->lapProgress : 0;
}

int32_t Steward::GetPlaceOf(const VehicleSlot& slot) const {
    if (game->IsRaceSession()) return slot.scoring->place;
    const auto isAhead = [own = GetPracticeKey(slot)](const VehicleSlot& other) {
        return GetPracticeKey(other) < own;
    };
    return 1 + int32_t(std::ranges::count_if(field::Slots(), isAhead));
}

// --- upkeep ---------------------------------------------------------------------------------------
void Steward::UpdateSectorLeader(int32_t sector, const VehicleSlot& slot) {
    Expect(HoldsSteps());
    if (size_t(sector) >= std::size(bestTimes)) return;
    uint8_t& best = standings.sectorLeaders[size_t(sector)];
    const VehicleSlot* holder = field::Find(best);
    const float time = *slot.scoring.*bestTimes[sector];
    if (!holder || (time > 0 && time <= *holder->scoring.*bestTimes[sector])) best = uint8_t(slot.index);
}

void Steward::UpdateLapProgress() {
    for (VehicleSlot& slot : field::Slots()) UpdateLapProgress(slot);
}

// A lap ends at the line, which is not quite where the path begins again. Between the two, the distance stays
// at the end of the old lap or at the beginning of the new one.
void Steward::UpdateLapProgress(VehicleSlot& slot) {
    constexpr int32_t firstSector = 0, lastSector = 2;
    constexpr float almostALap = 0.9999f;
    VehicleScoring& score = *slot.scoring;
    if (score.finishStatus == retiredVehicle && score.retiredLapDistance != VehicleScoring::notRetired) {
        score.lapDistance = score.retiredLapDistance;
    } else if (const Waypoint* waypoint = slot.vehicle->GetNearestWaypoint()) {
        if (score.sector == lastSector && waypoint->sectorId == firstSector)
            score.lapDistance = field::LapLength();
        else if (score.sector == firstSector && waypoint->sectorId == lastSector)
            score.lapDistance = 0;
        else
            score.lapDistance = slot.vehicle->GetLapDistance();
    }
    if (!std::isfinite(score.lapDistance)) score.lapDistance = 0;
    const float progress =
        float(score.laps) + std::clamp(score.lapDistance / field::LapLength(), 0.0f, almostALap);
    score.lapProgress = std::max(0.0f, std::min(progress, float(lapLimit)));
}

void Steward::CountParticipants() {
    standings.participants = int32_t(std::ranges::count(field::Slots(), true, &VehicleSlot::inSession));
}

void Steward::UpdateStandings() {
    constexpr int refreshesPerRepeat = 16;
    const bool refresh = --standings.stepsToRefresh <= 0;
    UpdateLapProgress();
    // While a yellow is pending, everything turns on who leads at this very moment.
    if (!refresh && caution.state != YellowState::pending) return;
    const bool changed = SortStandings();
    if (game->IsRaceSession()) PostSpeedCompensation();
    if (!refresh) return;
    standings.stepsToRefresh = stepsPerRefresh;
    if (!rules.privateSession) WatchPitExit();
    if (standings.refreshCount++ % refreshesPerRepeat == 0 || changed) PostScoreBoard();
}

bool Steward::SortStandings() {
    CountParticipants();
    standings.order.fill(Standings::nobody);
    bool changed = false;
    int32_t place = 0;
    for (const VehicleSlot* slot : Rank()) {
        standings.order[size_t(place)] = uint8_t(slot->index);
        changed |= slot->scoring->place != ++place;
    }
    return changed;
}

void Steward::GivePlaces() {
    SortStandings();
    for (int i = 0; i < dynMan->GetActiveCount(); ++i)
        dynMan->slots[standings.order[size_t(i)]].scoring->SetPlace(i + 1);
    standings.stepsToRefresh = standings.refreshCount = 0;  // the next step tells everybody
}

void Steward::PostScoreBoard() const {
    const int count = dynMan->GetActiveCount();
    const EventHandle event = field::Post(Delivery::repeated, EventCategory::system, SystemEvent::ScoreBoard,
                                          scoreBoardHead + count);
    event->Put(0, uint8_t(standings.participants));
    for (int i = 0; i < 3; ++i) PutTime(*event, 1 + 3 * i, *GetLeader().scoring.*bestTimes[i]);
    for (int i = 0; i < count; ++i) event->Put(scoreBoardHead + i, standings.order[size_t(i)]);
}

// --- events ---------------------------------------------------------------------------------------
void Steward::ApplyScoreBoard(const GameEvent& event) {
    Expect(HoldsSteps());
    const int count = event.payloadLength - scoreBoardHead, participants = event.Get<uint8_t>(0);
    if (count < 0 || count > VehicleSlot::fieldCount) return;
    const bool client = !game->HasAuthority();
    standings.order.fill(Standings::nobody);
    VehicleSlot* ahead = nullptr;
    for (int i = 0; i < count; ++i) {
        const uint8_t index = event.Get<uint8_t>(scoreBoardHead + i);
        if (index >= VehicleSlot::fieldCount) continue;
        standings.order[size_t(i)] = index;
        VehicleSlot& slot = dynMan->slots[index];
        if (client) slot.inSession = i < participants;
        slot.scoring->SetPlace(i + 1);
        slot.scoring->ahead = slot.scoring->behind = nullptr;
        if (i >= participants || !slot.IsInUse()) continue;
        slot.scoring->ahead = ahead;
        if (ahead) ahead->scoring->behind = &slot;
        ahead = &slot;
    }
    if (!client || count == 0) return;
    standings.participants = std::min(participants, count);
    constexpr float rounding = 0.00075f;  // s: the client's own value may be the more exact one
    // A client that has just joined may not have the leader's vehicle yet. Then the times are dropped, since
    // they belong to no other vehicle.
    const VehicleSlot* leader = field::Find(standings.order.front());
    for (int i = 0; leader && i < 3; ++i) {
        float& own = *leader->scoring.*bestTimes[i];
        const float sent = GetTime(event, 1 + 3 * i);
        if (sent > 0 && std::abs(sent - own) > rounding) own = sent;
    }
}
