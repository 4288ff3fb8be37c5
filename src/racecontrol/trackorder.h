// The running order behind the safety car and in the formation lap.
#pragma once

struct GameEvent;
class VehicleSlot;

class TrackOrder {
  public:
    void ApplyBroadcast(const GameEvent& event);
    void Add(VehicleSlot& slot, float key);
    void Remove(VehicleSlot& slot);
    void MoveToBack(VehicleSlot& slot);
    void BuildFromGrid();
};

inline TrackOrder trackOrder;
