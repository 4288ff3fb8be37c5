// What pit stops keep of a slot.
#pragma once

class VehicleSlot;

class VehiclePitState {
  public:
    VehiclePitState();
    ~VehiclePitState();

    VehicleSlot* slot = nullptr;
};
