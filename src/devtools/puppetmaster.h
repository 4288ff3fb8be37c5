// Switches between the editors that work within the running game.
#pragma once

#include "foundation/engineerror.h"

class PuppetMaster : public GameComponent {
  public:
    void Update();  // main thread, every frame
    void Post();
};

inline PuppetMaster* puppetMaster = nullptr;
