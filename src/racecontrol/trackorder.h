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
    const VehicleSlot* GetFollowedSlot(const VehicleSlot& slot) const;  // none for the first one or outside
};

inline TrackOrder trackOrder;
