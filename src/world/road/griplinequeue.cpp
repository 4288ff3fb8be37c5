/*
 * Keeps road events sorted by time and blends each into the cells over repeated calls. Events
 * enter through Add, or through AddReplayed, which also drops distant records and restarts the
 * blend of a payload already queued. Each call of ApplyGriplineQueue is one step for the due
 * records, so the pace follows the calls, not the time passed.
 */
#include "world/road/griplinequeue.h"

#include <algorithm>
#include <limits>

#include "world/road/griplinemessage.h"

void ApplyGriplineRecord(std::span<RoadCell> cells, const GriplineRecord& record, int weight) {
    GriplinePayload payload(GetPayload(record.event), cells.size());
    while (const GriplineBlock* block = payload.Next())
        block->ForEachValue(cells.size(), [&](size_t k, size_t vertex, size_t channel) {
            uint8_t& byte = cells[vertex][channel];
            const int sent = block->values[k];
            // Half the weight is added for rounding. As the weight falls from 16 to 1, a cell at 0
            // that is sent 160 first gains (160 + 8) / 16 = 10; weight 1 lands exactly on the
            // value sent.
            if (sent != byte) byte = uint8_t(byte + (sent + weight / 2 - byte) / weight);
        });
}

void GriplineQueue::Add(const GameEvent& event) {
    if (records.size() == capacity) records.erase(records.begin());
    // Events of equal time keep their order of arrival.
    const auto later = std::ranges::upper_bound(
        records, event.time, {}, [](const GriplineRecord& record) { return record.event.time; });
    event.CopyTo(records.emplace(later)->event);
}

void GriplineQueue::ApplyGriplineQueue(double time, std::span<RoadCell> cells) {
    constexpr double delay = 0.5;  // s, in which an event reaches everybody
    for (GriplineRecord& record : records) {
        if (record.event.time > time - delay) break;
        ApplyGriplineRecord(cells, record, record.countdown--);
    }
    // Erasing inside the loop would invalidate its iterators.
    std::erase_if(records, [](const GriplineRecord& record) { return record.countdown == 0; });
}

void GriplineQueue::MakeAllDue() {
    // One equal time for all keeps the records sorted.
    for (GriplineRecord& record : records) record.event.time = std::numeric_limits<float>::lowest();
}

void GriplineQueue::AddReplayed(const GameEvent& event, double replayTime, std::span<RoadCell> cells) {
    constexpr double reach = 10, justLeft = 15;  // s between an event and the replay's present
    std::erase_if(records, [&](const GriplineRecord& record) {
        // When a replay runs backwards, the records lie ahead of it and never become due. Each is applied
        // when the replay has left it behind.
        const double ahead = record.event.time - replayTime;
        // A record 12 s ahead is applied in full, then dropped; one 40 s ahead, after a jump, is
        // only dropped.
        if (ahead > reach && ahead < justLeft) ApplyGriplineRecord(cells, record, 1);
        return std::abs(ahead) > reach;
    });
    const auto known = std::ranges::find_if(records, [&](const GriplineRecord& record) {
        return std::ranges::equal(GetPayload(record.event), GetPayload(event));
    });
    if (known != records.end())
        known->countdown = GriplineRecord::applications;
    else
        Add(event);
}
