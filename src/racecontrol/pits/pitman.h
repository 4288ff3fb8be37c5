// Pit stops: the component that spaces out the AI's ways through the pit lane.
#pragma once

#include <array>

#include "foundation/engineerror.h"

class VehicleSlot;

class PitMan : public GameComponent {
  public:
    void Init();
    void Restart();

    void SetHeadingIntoPits(VehicleSlot& slot, bool heading);
    // Whether an AI driver may take the pit lane now. Outside races the answer spreads the field's runs
    // over the session, partly by chance.
    [[nodiscard]] bool MayEnterPits(VehicleSlot& slot);

  private:
    bool IsLaneBlocked(VehicleSlot& slot);
    bool TakeTurn(float now);

    std::array<VehicleSlot*, 104> headingIntoPits{};  // by slot index
    float nextTurn = 0;                               // s of simulation time
};

inline PitMan* pitMan = nullptr;
