// Switches between the editors that work within the running game.
#pragma once

#include "foundation/engineerror.h"

class PuppetMaster : public GameComponent {
  public:
    void Update();  // main thread, every frame
    void Post();

    // Where a new tool bar of that size covers none of the open ones; in pixels.
    struct BarPosition {
        int x = 0, y = 0;
    };
    [[nodiscard]] BarPosition FindFreeBarPosition(int width, int height) const;
};

inline PuppetMaster* puppetMaster = nullptr;
