// Pit stops.
#pragma once

#include "foundation/engineerror.h"

class PitMan : public GameComponent {
  public:
    void Init();
    void Restart();
};

inline PitMan* pitMan = nullptr;
