// When each vehicle of a recording crossed the timing lines, and what that says about any moment of it.
#pragma once

#include <array>
#include <cstdint>
#include <mutex>
#include <vector>

#include "game/vehicleslot.h"

class VehicleScoring;

// Each is -1 when unknown; times in s.
struct CheckPointInfo {
    int32_t sector = -1;  // by the line that ends it: 1, 2, and 0 for the finish line
    int32_t lap = -1;     // from 1
    float timeIntoSegment = -1, segmentDuration = -1;
    float timeIntoLap = -1, lapTime = -1;
};

// Any thread.
class CheckPointLists {
  public:
    void Add(const GameEvent& checkPoint);
    void Clear();
    [[nodiscard]] CheckPointInfo GetInfo(int slot, float time) const;
    // Gives the vehicle the laps and times that it had at `time`, since nobody else scores a loaded replay.
    void ShowScore(VehicleScoring& score, float time);

  private:
    struct CheckPointEntry {
        int16_t lap, sector;
        float value;  // s since the lap began
        float time;   // s of the session
    };
    using List = std::vector<CheckPointEntry>;
    static void Score(VehicleScoring& score, const List& list, size_t passed);
    static int CountLaps(const List& list, size_t passed);

    mutable std::mutex lock;
    std::array<List, VehicleSlot::fieldCount> lists;
    // For each slot the crossings in its shown score, plus one; 0: no score shown yet.
    std::array<size_t, VehicleSlot::fieldCount> scored{};
};
