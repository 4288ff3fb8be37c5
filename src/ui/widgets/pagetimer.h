// An unseen widget that performs its CLICK actions once its page has been up for CAPTION1 seconds.
#pragma once

#include "ui/basegizmo.h"

class Options_Bouncer : public Options_BaseGizmo {
  public:
    void OnPageEnter() override;
    int OnMousePress() override;  // a press ends the wait
    void Update() override;

  private:
    float elapsed = -1, armedDelay = 0;  // s
};
