// The sounds of a vehicle.
#pragma once

class VehicleSlot;

class VehicleSound {
  public:
    VehicleSlot* slot = nullptr;
    void TriggerEffect(int slot, int priority, float gain, float pitch);
    void TriggerBackfire();
    float GetEffectVolume(int slot) const;  // that it is asked to play at
    void SetInside(bool on);                // as the driver hears it
};
