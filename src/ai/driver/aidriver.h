// The AI driver of a slot.
#pragma once

class VehicleSlot;

class AIDriver {
  public:
    AIDriver();
    ~AIDriver();

    VehicleSlot* slot = nullptr;
    void Restart(bool reload);

    // Simulation thread, every eighth step, in this order for all slots.
    void ClearWaypointOccupancy();
    bool UpdatePathPosition();  // false when the driver is stopped or retired
    void RegisterWaypointOccupancy();
    void Update();
};

// A single AI car alone with the player learns the track: it drives through everything.
[[nodiscard]] bool IsTrackLearningMode();
