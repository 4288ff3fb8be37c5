// A driver hands his vehicle to a co-driver who rides along. The old one sends its state; the new one then
// says that he drives it, and the old one becomes his passenger. Under the step lock.
#pragma once

#include <optional>

#include "game/events/gameevent.h"

class VehicleSlot;

class DriverChanges {
  public:
    [[nodiscard]] static int GetCoDriverNodeID(int driver);  // -1 without one
    [[nodiscard]] bool SendDriverChange(int driver, bool testOnly);
    [[nodiscard]] static bool SendDriverChangeNotify(int driver, float time);
    // Tells a player who wants to hand over, while the AI drives, why nothing happens.
    static void ExplainRefusal(const VehicleSlot& slot);

    // System::DriverChange and System::DriverChangeNotify, on the host and on the co-driver's node.
    void HandleDriverChange(const GameEvent& event);
    void HandleDriverChangeNotify(const GameEvent& event);
    // Loads the vehicle's setup, or this driver's own when none was sent. Main thread, before the slot is
    // driven here.
    void LoadSetup(VehicleSlot& slot) const;
    void Update();  // several times a second
    void Reset();

    std::optional<float> handOverTime;  // s, when this node is to take over; only kept, nothing waits for it

  private:
    void FinishGivingUp();
    void FinishTakingOver();

    std::optional<float> givenUpTime;  // s
    std::optional<GameEvent> offer;    // until this node has become the vehicle's owner
};
