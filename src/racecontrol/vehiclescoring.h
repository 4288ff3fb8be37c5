// What race control keeps of a slot: laps, times, place, penalties.
#pragma once

class VehicleScoring {
  public:
    VehicleScoring();
    ~VehicleScoring();

    // Simulation thread, every eighth step.
    void CheckTrackLimits();
    void CheckBlueFlags();
};
