// What pit stops keep of a slot.
#pragma once

struct GameEvent;
class VehicleSlot;

class VehiclePitState {
  public:
    VehiclePitState();
    ~VehiclePitState();

    void ApplyPitStateEvent(const GameEvent& event);
    void ApplyQualCompoundsEvent(const GameEvent& event);

    VehicleSlot* slot = nullptr;
};
