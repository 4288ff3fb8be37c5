// Buttons that show an icon of the player's mod, vehicle or track. Its name becomes their CAPTION2.
#pragma once

#include <string>
#include <string_view>

#include "screens/general/smalldisplay.h"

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
