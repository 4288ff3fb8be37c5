// The carousels that choose the HUD's layout file and the menus' script, and an unfinished one for a mod's
// components.
#pragma once

#include "screens/lists/carousel.h"

class Options_HUDScrollBox : public Options_MouselessScrollBox {
  public:
    void Apply() override;
    void Rebuild() override;

  private:
    void SelectCurrentHUD();
};

class Options_OptionsScrollBox : public Options_MouselessScrollBox {
  public:
    void SetCurrentItem(int index) override;
    void Rebuild() override;

  private:
    void SelectCurrentUIScript();
};

class Options_ComponentScrollBox : public Options_MouselessScrollBox {
  public:
    void Rebuild() override;
};
