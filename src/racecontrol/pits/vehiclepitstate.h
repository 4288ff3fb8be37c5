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

    void RaiseDamageRepair(int level);  // the next stop repairs: 1 the body, 2 all
    // The compound, or the one that the pit menu offers in its place.
    int LegalizeCompound(int wheel, int compound) const;
};
