// Small widgets that only show something.
#pragma once

#include "ui/widgets/checkbox.h"
#include "ui/widgets/picture.h"

// Is checked when the track, the season or the mod has the key.
class Options_ReadOnlyCheckBox : public Options_CheckBox {
  public:
    explicit Options_ReadOnlyCheckBox(std::string_view contentKey) : key(contentKey) {}

    void UpdateCheckBox() override;

  private:
    std::string_view key;
};

// The bar always stands at a half, since no download reports its progress.
class Options_PictureProgressBar : public Options_Picture {
  public:
    void Draw() override;
};
