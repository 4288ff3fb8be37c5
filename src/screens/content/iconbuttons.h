// Buttons that show an icon of what is chosen, behind their own picture: of the mod, the vehicle or the
// track, whose name becomes their CAPTION2, or of the sessions.
#pragma once

#include <string>
#include <string_view>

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

class Options_KVN_SmallDisplay : public Options_SmallDisplay {
  public:
    void OnPageEnter() override;
    void DrawFrame() override;

    const std::string& GetLabel() const { return label; }

  protected:
    // The icon that belongs to the file, else the default icon with the label on it.
    void ShowIcon(std::string_view ofFile, std::string_view surfaceName, std::string_view defaultLabel);

  private:
    std::string label;  // empty on a real icon
};

// These two see to it that the profile names something that the mod offers.
struct Options_VEH_SmallDisplay : Options_KVN_SmallDisplay {
    void OnPageEnter() override;
};

struct Options_SCN_SmallDisplay : Options_KVN_SmallDisplay {
    void OnPageEnter() override;  // also takes up the track's weather
};
