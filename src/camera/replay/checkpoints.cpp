#include "camera/replay/checkpoints.h"

void CheckPointLists::Add(const GameEvent& checkPoint) {
    constexpr int lapBits = 14;
    const auto word = checkPoint.Get<uint16_t>(8);
    const CheckPointEntry entry{uint16_t(word & ((1 << lapBits) - 1)), uint16_t(word >> lapBits),
                                checkPoint.Get<float>(0), checkPoint.Get<float>(4)};
    if (checkPoint.slot >= lists.size() || !std::isfinite(entry.value + entry.time)) return;
    const std::lock_guard held(lock);
    std::vector<CheckPointEntry>& list = lists[checkPoint.slot];
    while (!list.empty() && list.back().time >= entry.time) list.pop_back();
    list.push_back(entry);
}

void CheckPointLists::Clear() {
    constexpr size_t room = 256;  // for most sessions: their steps do not allocate
    const std::lock_guard held(lock);
    for (auto& list : lists) list.clear(), list.reserve(room);
}

CheckPointInfo CheckPointLists::GetInfo(int slot, float time) const {
    constexpr float lead = 1;  // s before its beginning from which a sector or lap is shown
    constexpr int sectorCount = 3;
    CheckPointInfo info;
    if (size_t(slot) >= lists.size()) return info;
    const std::lock_guard held(lock);
    const std::vector<CheckPointEntry>& list = lists[size_t(slot)];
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
