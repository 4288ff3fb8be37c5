// The widget that shows what `ShowGameMessage` was given.
#pragma once

#include "ui/widgets/text.h"

class Options_GameMessage : public Options_Text {
  public:
    enum State { hidden, slidingIn, showing };

    Options_GameMessage() { caption1.clear(); }

    void Update() override;
    void Draw() override;

  private:
    void Show();
    void Hide();

    float shownTime = 0;  // s
};
