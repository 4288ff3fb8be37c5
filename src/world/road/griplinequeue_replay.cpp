// A replay jumps and runs backwards: the road gets wet and dries with it.
#include "world/road/griplinequeue.h"

void GriplineQueue::AddReplayed(const GameEvent& event, double replayTime, std::span<RoadCell> cells) {
    constexpr double reach = 10, justLeft = 15;  // s
    std::erase_if(records, [&](const GriplineRecord& record) {
        // Going backwards, the records lie ahead and never get due: they count as they are left behind.
        const double ahead = record.event.time - replayTime;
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
