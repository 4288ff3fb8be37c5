// The sounds of a vehicle.
#pragma once

class VehicleSound {
  public:
    void TriggerEffect(int slot, int priority, float gain, float pitch);
    void TriggerBackfire();
};
