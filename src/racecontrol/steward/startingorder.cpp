// Which vehicles take part in a qualifying session or a race, and from which place they start.
#include "foundation/random.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/departeddriver.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/netopponents.h"
#include "racecontrol/field.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/steward.h"

namespace {

// A slot, or a driver who has left the server and keeps a claim to a place.
struct Candidate {
    VehicleSlot* slot;  // none for a driver who has left
    WeekendResults* weekend;
    double key = 0;
};
using Candidates = std::vector<Candidate>;

Candidates ListSlots() {
    Candidates list;
    for (VehicleSlot& slot : field::Slots()) list.push_back({&slot, &slot.scoring->weekend});
    return list;
}

Candidates ListEverybody() {
    Candidates list = ListSlots();
    for (DepartedDriver& driver : departedDrivers)
        if (driver.active) list.push_back({nullptr, &driver.weekend});
    return list;
}

// Missing times come last: no time, then absent, then disqualified.
double GetTimeKey(float time) { return time > 0 ? time : (1.0 - time) * 1e6; }

double GetBestKey(std::span<const float> times) {
    return std::ranges::min(times | std::views::transform(GetTimeKey));
}

void Sort(Candidates& list) {
    std::ranges::stable_sort(list, {}, [](const Candidate& one) {
        // A vehicle without a number (-1) comes last.
        return std::pair(one.key, uint32_t(one.weekend->qualifyingNumber));
    });
}

void KeyByQualifying(Candidates& list) {
    for (Candidate& one : list) one.key = GetBestKey(one.weekend->qualifyingBests);
}

// Whether the grid is drawn by lot, because there is no qualifying. In a season the practice times decide
// instead, when anybody has one.
bool IsDrawnByLot(const Candidates& list) {
    if (playerFile->Current().numQualSessions > 0) return false;
    return game->GameMode() == grandPrixMode ||
           (game->GameMode() == championshipMode &&
            std::ranges::none_of(list, [](const Candidate& one) { return one.weekend->practiceBest > 0; }));
}

// The player gets the place that he has chosen, or in a season any place. The others are drawn by lot.
void KeyByChance(Candidates& list) {
    constexpr double aheadKey = 0, playerKey = 2, behindKey = 4;
    const int count = int(list.size());
    const int chosen = game->GameMode() == championshipMode ? 0 : playerFile->startingPos.current;
    int toDraw = chosen != 0 ? chosen - 1 : RunTimeRandom() % count;
    for (int i = 0; i < count; ++i) {
        Candidate& one = list[size_t(i)];
        one.key = playerKey;
        if (one.slot->IsPlayer()) continue;
        const bool ahead = RunTimeRandom() % std::max(1, count - i - 1) < toDraw;
        toDraw -= ahead;
        one.key = (ahead ? aheadKey : behindKey) + NextRandomUnit();
    }
}

void OrderByQualifying() {
    Candidates list = ListSlots();
    if (list.empty()) return;
    IsDrawnByLot(list) ? KeyByChance(list) : KeyByQualifying(list);
    Sort(list);
    for (int place = 0; const Candidate& one : list) one.slot->gridNumber = ++place;
}

bool IsTarget(const VehicleSlot* slot, int32_t target) {
    return slot && (target < 0 || slot->index == target);
}

// The field is dealt out to the heats in the order of qualifying.
void FormHeat(int32_t heat, int32_t heats, int32_t target) {
    Candidates list = ListEverybody();
    KeyByQualifying(list);
    Sort(list);
    const int count = int(list.size());
    for (int i = 0; i < count; ++i) {
        VehicleSlot* slot = list[size_t(i)].slot;
        if (!IsTarget(slot, target)) continue;
        slot->inSession = i % heats == heat;
        const int setBack = slot->inSession ? 0 : i % heats == heat + 1 ? count : 2 * count;
        slot->gridNumber = (i + setBack) / heats + 1;
    }
}

// The rank of each heat, from 0: the quicker its winner, the lower.
std::array<int, SessionNumber::ofAKind> RankHeats(const Candidates& list, int32_t heats) {
    std::array<int, SessionNumber::ofAKind> ranks{0, 1, 2, 3};
    std::vector<std::pair<double, size_t>> winners;
    for (size_t heat = 0; heat < size_t(heats); ++heat) {
        const auto winner =
            std::ranges::find(list, 1, [&](const Candidate& one) { return one.weekend->racePlaces[heat]; });
        if (winner == list.end()) return ranks;
        winners.emplace_back(GetTimeKey(winner->weekend->raceTimes[heat]), heat);
    }
    std::ranges::sort(winners);
    for (int rank = 0; const auto& [time, heat] : winners) ranks[heat] = rank++;
    return ranks;
}

// The winners of the heats start first, then those who came second, and so on.
void FormFinal(int32_t heats, int32_t target) {
    constexpr int ranNoHeat = SessionNumber::ofAKind * VehicleSlot::fieldCount;  // beyond every other key
    Candidates list = ListEverybody();
    const auto ranks = RankHeats(list, heats);
    for (Candidate& one : list) {
        one.key = ranNoHeat;
        for (size_t heat = 0; heat < size_t(heats); ++heat)
            if (const int place = one.weekend->racePlaces[heat])
                one.key = heats * (place - 1) + ranks[heat] + 1;
    }
    Sort(list);

    float starters =
        IsNetworkGame() ? GetRuleFloat("FinalRaceMulti", 30) : GetRuleFloat("FinalRaceSingle", 48);
    starters = starters <= 1 ? std::round(starters * float(list.size())) : std::floor(starters);
    for (int place = 0; const Candidate& one : list) {
        ++place;
        if (!IsTarget(one.slot, target)) continue;
        one.slot->gridNumber = place;
        one.slot->inSession =
            float(place) <= starters && place <= VehicleSlot::fieldCount && one.key < ranNoHeat;
    }
}

void ChooseParticipants(int32_t target) {
    const int32_t session = game->GetSession();
    const int32_t groups = playerFile->Current().numQualSessions,
                  heats = playerFile->Current().numRaceSessions - 1;
    for (VehicleSlot& slot : field::Slots())
        if (IsTarget(&slot, target))
            slot.inSession =
                !IsQualifyingSession() || groups < 1 ||
                slot.scoring->weekend.qualifyingNumber % groups == session - SessionNumber::qualifying;
    const int32_t race = session - SessionNumber::race;
    if (heats < 1 || race < 0) return;
    if (race < heats) FormHeat(race, heats, target);
    if (race == heats) FormFinal(heats, target);
}

struct SessionOutcome {
    bool tookPart, disqualified;
    float bestLap, finishTime;
    int32_t place;
};

void Store(const SessionOutcome& outcome, WeekendResults& weekend) {
    const int32_t session = game->GetSession();
    const float time = outcome.disqualified  ? WeekendResults::disqualified
                       : !outcome.tookPart   ? WeekendResults::absent
                       : outcome.bestLap > 0 ? outcome.bestLap
                                             : WeekendResults::noTime;
    if (session < SessionNumber::qualifying) {
        if (time > 0 && (weekend.practiceBest <= 0 || time < weekend.practiceBest))
            weekend.practiceBest = time;
    } else if (session < SessionNumber::warmup) {
        weekend.qualifyingBests[size_t(session - SessionNumber::qualifying)] = time;
    } else if (session >= SessionNumber::race && session < SessionNumber::count) {
        // A vehicle that sat this race out may still have a result in it from before the weekend was
        // restarted, so that is cleared.
        const auto race = size_t(session - SessionNumber::race);
        weekend.racePlaces[race] = uint8_t(outcome.tookPart ? std::max(outcome.place, 0) : 0);
        weekend.raceTimes[race] = outcome.tookPart ? outcome.finishTime : WeekendResults::noTime;
    }
}

}  // namespace

void Steward::StoreSessionBests() {
    Expect(HoldsSteps());
    for (VehicleSlot& slot : field::Slots()) {
        VehicleScoring& score = *slot.scoring;
        Store({slot.inSession, score.finishStatus == disqualifiedVehicle, score.bestLap, score.finishTime,
               score.place},
              score.weekend);
    }
    for (DepartedDriver& driver : departedDrivers)
        Store({driver.active && driver.session == game->GetSession(),
               driver.finishStatus == disqualifiedVehicle, driver.bestLap, driver.finishTime, driver.place},
              driver.weekend);
}

void Steward::AssignQualifyingNumbers() {
    Expect(HoldsSteps());
    Candidates list = ListEverybody();
    std::set<int32_t> taken;
    for (const Candidate& one : list) taken.insert(one.weekend->qualifyingNumber);
    std::erase_if(list, [](const Candidate& one) { return one.weekend->qualifyingNumber >= 0; });
    // Drivers without a practice time keep the order of the grid.
    std::ranges::stable_sort(list, {}, [](const Candidate& one) {
        return one.slot ? one.slot->gridNumber : VehicleSlot::fieldCount + 1;
    });
    for (Candidate& one : list) one.key = GetTimeKey(one.weekend->practiceBest);
    Sort(list);
    for (int32_t number = 0; Candidate & one : list) {
        while (taken.contains(number)) ++number;
        one.weekend->qualifyingNumber = number++;
    }
}

void Steward::BuildStartingGrid(int32_t target) {
    Expect(HoldsSteps());
    if (IsQualifyingOrRaceSession()) AssignQualifyingNumbers();
    // An edited grid keeps its order when a player joins during the warm-up.
    const bool keepsOrder = target >= 0 && netComm->opponents->IsGridEdited();
    if ((game->GetSession() == SessionNumber::warmup && !keepsOrder) || target == byQualifyingTimes)
        OrderByQualifying();
    ChooseParticipants(target);
    CountParticipants();
    if (game->GetState() != GameState::Restart && !game->IsRunning()) return;

    if (VehicleSlot* newcomer = field::Find(target)) {
        // A client may have been told the newcomer's place before his vehicle came, and keeps to that.
        const auto heard = std::ranges::find(standings.order, uint8_t(target));
        const bool isKnown = !game->HasAuthority() && heard != standings.order.end();
        newcomer->scoring->SetPlace(isKnown ? int32_t(heard - standings.order.begin()) + 1
                                            : dynMan->GetActiveCount());
        newcomer->gridNumber = standings.participants;
    }
    if (!game->HasAuthority()) return;
    GivePlaces();
}

void Steward::DropToBackOfGrid(int32_t index) {
    Expect(HoldsSteps());
    VehicleSlot* dropped = field::Find(index);
    if (!dropped) return;
    const int count = dynMan->GetActiveCount();
    for (VehicleSlot& slot : field::Slots())
        if (slot.gridNumber > dropped->gridNumber)
            slot.gridNumber = std::clamp(slot.gridNumber - 1, 1, count);
    dropped->gridNumber = count;
}
