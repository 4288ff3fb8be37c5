#include "camera/replay/checkpoints.h"

#include "game/events/raceevents.h"
#include "racecontrol/rules/laptimes.h"
#include "racecontrol/vehiclescoring.h"

namespace {

constexpr int sectorCount = 3;

}  // namespace

void CheckPointLists::Add(const GameEvent& checkPoint) {
    const CheckPoint crossing = CheckPoint::Read(checkPoint);
    const CheckPointEntry entry{int16_t(crossing.laps), int16_t(crossing.point), crossing.elapsed,
                                crossing.time};
    if (checkPoint.slot >= lists.size() || entry.sector >= sectorCount ||
        !std::isfinite(entry.value + entry.time))
        return;
    const std::lock_guard held(lock);
    List& list = lists[checkPoint.slot];
    while (!list.empty() && list.back().time >= entry.time) list.pop_back();
    list.push_back(entry);
}

void CheckPointLists::Clear() {
    constexpr size_t room = 256;  // enough for most sessions, so that their steps do not allocate
    const std::lock_guard held(lock);
    for (List& list : lists) list.clear(), list.reserve(room);
    scored = {};
}

CheckPointInfo CheckPointLists::GetInfo(int slot, float time) const {
    constexpr float lead = 1;  // s before its beginning from which a sector or lap is shown
    CheckPointInfo info;
    if (size_t(slot) >= lists.size()) return info;
    const std::lock_guard held(lock);
    const List& list = lists[size_t(slot)];
    const auto next = std::ranges::upper_bound(list, time, {}, &CheckPointEntry::time);
    if (next == list.end()) return info;

    const bool followsOn = next != list.begin() && next[-1].lap == next->lap &&
                           (next[-1].sector + 1) % sectorCount == next->sector;
    if (next->value > 0 && (next->sector == 1 || followsOn)) {
        const float duration = next->value - (next->sector == 1 ? 0 : next[-1].value);
        if (const float into = time - (next->time - duration); into > -lead)
            info.sector = next->sector, info.segmentDuration = duration,
            info.timeIntoSegment = std::max(into, 0.f);
    }
    if (time > next->time - next->value - lead) info.lap = next->lap + 1;

    const auto last = next + std::min<ptrdiff_t>(sectorCount + 1, list.end() - next);
    const auto finish = std::ranges::find(next, last, 0, &CheckPointEntry::sector);
    if (finish == last || finish->value <= 0) return info;
    if (const float into = time - (finish->time - finish->value); into > -lead)
        info.lapTime = finish->value, info.timeIntoLap = std::max(into, 0.f);
    return info;
}

void CheckPointLists::ShowScore(VehicleScoring& score, float time) {
    const auto slot = size_t(score.slot->index);
    if (slot >= lists.size()) return;
    const std::lock_guard held(lock);
    const List& list = lists[slot];
    const auto passed =
        size_t(std::ranges::upper_bound(list, time, {}, &CheckPointEntry::time) - list.begin());
    if (std::exchange(scored[slot], passed + 1) != passed + 1) Score(score, list, passed);
    score.laps = CountLaps(list, passed);  // without the laps that a penalty has taken away
}

// The completed laps after so many crossings of timing lines. The next crossing tells their number: the end
// of a formation lap is a crossing of the finish line too, but no lap is completed.
int CheckPointLists::CountLaps(const List& list, size_t passed) {
    if (passed < list.size()) return list[passed].lap;
    return passed == 0 ? 0
                       : list.back().lap + (list.back().sector == finishLinePoint && list.back().value > 0);
}

void CheckPointLists::Score(VehicleScoring& score, const List& list, size_t passed) {
    const SessionScore unscored;
    score.lapTiming = unscored.lapTiming, score.current = unscored.current;
    score.fastest = unscored.fastest, score.bestLapStart = unscored.bestLapStart;
    score.bestSector1 = score.bestSector2 = score.bestLap = -1;
    score.lapRecords.assign(LapRecord::mostKept, {});
    score.sector = list.empty() ? 0 : (list.front().sector + sectorCount - 1) % sectorCount;
    for (size_t i = 0; i < passed; ++i) {
        const CheckPointEntry& line = list[i];
        score.laps = line.lap, score.sector = line.sector;
        if (line.sector != finishLinePoint) {
            if (line.value > 0) RecordSectorTime(score, line.sector, line.value);
            continue;
        }
        RecordLapTime(score, line.value);
        score.laps = CountLaps(list, i + 1);
        if (i + 1 == list.size() || list[i + 1].value > 0)
            BeginTimedLap(score, line.time);
        else
            score.lapTiming = score.laps > 0 ? lapInvalid : lapNotTimed;
    }
}
