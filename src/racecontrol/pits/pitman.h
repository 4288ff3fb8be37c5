// Keeps AI drivers from crowding the pit lane: tells each when he may drive off into it.
#pragma once

#include <array>

#include "foundation/engineerror.h"

class VehicleSlot;

class PitMan : public GameComponent {
  public:
    void Init();
    void Restart();

    void SetHeadingIntoPits(VehicleSlot& slot, bool heading);
    // Whether an AI driver may drive off from his stall or garage into the pit lane now. Outside races the
    // answer spreads the field's runs over the session, partly by chance.
    [[nodiscard]] bool MayEnterPits(VehicleSlot& slot);

  private:
    bool IsLaneBlocked(VehicleSlot& slot);
    bool TakeTurn(float now);

    std::array<VehicleSlot*, 104> headingIntoPits{};  // by slot index
    float nextTurn = 0;                               // s of simulation time
};

inline PitMan* pitMan = nullptr;
