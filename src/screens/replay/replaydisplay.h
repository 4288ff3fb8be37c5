// A window on the running session or replay, through the current camera.
//
// With CAPTION1 "MIN" the Enter key leads to the page REPLAY_FULLSCREEN. With "MAX" it leads back, and Delete
// hides or shows the pointer. A new session of a network game leads back too.
#pragma once

#include "ui/widgets/picture.h"

class Options_ReplayDisplay : public Options_Picture {
  public:
    void Draw() override;
    void OnPageEnter() override;
    void Apply() override { ShowCursor(true); }
    void UpdatePicture() override;

  private:
    MenuRect GetViewRect() const;
    void ShowCursor(bool on);

    double sessionTime = 0;  // s, at the last frame
    bool cursorHidden = false;
};
