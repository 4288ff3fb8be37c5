// The sounds of a vehicle.
#pragma once

class VehicleSlot;

class VehicleSound {
  public:
    VehicleSlot* slot = nullptr;
    void TriggerEffect(int slot, int priority, float gain, float pitch);
    void TriggerBackfire();
};
