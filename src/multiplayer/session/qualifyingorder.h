// The order in which the vehicles start a race: the host settles it, and its clients place theirs by it.
#pragma once

#include <cstdint>
#include <vector>

struct GameEvent;

class QualifyingOrder {
  public:
    void Clear() { order.clear(); }
    void BuildQualifyingOrder();
    void ApplyServerQualifyingOrder() const;
    // Called on a client once the race is under way: the drivers of the grid keep their places, and those who
    // have come since follow them.
    void NumberLatecomers(int newcomer) const;
    [[nodiscard]] bool Lists(int slot) const;

    [[nodiscard]] GameEvent MakeSyncNotify() const;  // with an empty order outside races
    void ReadSyncNotify(const GameEvent& event);

  private:
    std::vector<uint8_t> order;  // slots; one outside the field for a driver without a vehicle
};
