// Buttons that show an icon of what is chosen, behind their own picture.
#pragma once

#include "ui/widgets/clickbutton.h"

// Offset pairs: 0 and 1 the icon while the button rests, 2 and 3 in its other states.
class Options_SmallDisplay : public Options_ClickButton {
  public:
    void DrawFrame() override;
    void Draw() override {}

    OptionsSurface* icon = nullptr;
};

// The sessions of the weekend: frames 5 to 12, with 4 for a race, 2 for qualifying and 1 for practice.
class Options_Options_SmallDisplay : public Options_SmallDisplay {
  public:
    void OnPageEnter() override;
};
