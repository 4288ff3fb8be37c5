// A slot's vehicle: whatever moves it, its state as the rest of the game sees it.
#pragma once

#include <cstdint>
#include <mutex>

#include "foundation/vector.h"
class VehicleSlot;

class Vehicle {
  public:
    Vehicle();
    ~Vehicle();

    void LinkSlot(VehicleSlot& owner);
    int32_t controlMode = -1;  // `ControlMode` of its slot

    // Places it; `drop`: onto the ground below.
    void SetReferencePose(const Vec3& angles, const Vec3& position, bool drop);

    // Simulation thread.
    void Step(double time);          // to that simulation time, s
    void ReadModelState();           // from the physics model
    void UpdateWearAndFailures();    // every 200th step
    void UpdateRecovery();           // every 40th step
    void CheckRetirement();          // after it
    void UpdateBrakeTemperatures();  // every 40th step, of vehicles that the AI drives
    void PostTerrainEvent();         // what its wheels stand on, for other instances
    void FillFrameState();           // for the frames; under the frame-state lock
    std::recursive_mutex frameStateLock;
};
