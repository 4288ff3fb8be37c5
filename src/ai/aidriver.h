// The AI driver of a slot.
#pragma once

class AIDriver {
  public:
    AIDriver();
    ~AIDriver();

    // Simulation thread, every eighth step, in this order for all slots.
    void ClearWaypointOccupancy();
    bool UpdatePathPosition();  // false when the driver is stopped or retired
    void RegisterWaypointOccupancy();
    void Update();
};
