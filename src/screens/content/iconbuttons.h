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

// Shows which sessions the weekend has. The icon is the frame with the number 5, plus 4 with a race, plus 2
// with qualifying, plus 1 with practice.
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

// On entering the page, makes sure that the profile names a vehicle that the mod offers.
struct Options_VEH_SmallDisplay : Options_KVN_SmallDisplay {
    void OnPageEnter() override;
};

// On entering the page, makes sure that the profile names a track that the mod offers, and takes up the
// track's weather.
struct Options_SCN_SmallDisplay : Options_KVN_SmallDisplay {
    void OnPageEnter() override;
};
