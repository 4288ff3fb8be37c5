// Road events that wait to be shown. Each is blended in over sixteen applications, so that grip and colours
// change gently although a block is told only now and then.
#pragma once

#include <span>
#include <vector>

#include "game/events/gameevent.h"
#include "world/road/roadcell.h"

struct GriplineRecord {
    static constexpr int32_t applications = 16;
    int32_t countdown = applications;
    GameEvent event;
};

inline std::span<const uint8_t> GetPayload(const GameEvent& event) {
    return std::span(event.payload).first(event.payloadLength);
}

// Moves the cells towards the record's values by one part in `weight`.
void ApplyGriplineRecord(std::span<RoadCell> cells, const GriplineRecord& record, int weight);

class GriplineQueue {
  public:
    // Room for a minute. The earliest records are lost only when nobody applies the queue, or when a flood of
    // events comes.
    static constexpr size_t capacity = 256;

    GriplineQueue() { records.reserve(capacity); }

    void Add(const GameEvent& event);
    // For a replay, which jumps and runs backwards, and so meets the same events again.
    void AddReplayed(const GameEvent& event, double replayTime, std::span<RoadCell> cells);
    void ApplyGriplineQueue(double time, std::span<RoadCell> cells);  // the records that are due
    void MakeAllDue();                                                // when the clock starts anew
    void Clear() { records.clear(); }
    size_t Count() const { return records.size(); }

  private:
    std::vector<GriplineRecord> records;  // sorted by time
};
