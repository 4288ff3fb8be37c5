// The driving HUD of the viewed vehicle: stat bar, tachometer and multi-function display, with the keys that
// switch them.
#pragma once

#include <vector>

#include "hud/layout/hudlayout.h"
#include "hud/tvoverlay.h"
#include "world/cockpit/gauges.h"

class TvOverlayPageRaceHUD : public TvOverlayPageBase {
  public:
    TvOverlayPageRaceHUD() { RefreshLayoutPositions(); }

    bool Draw() override;
    void RefreshLayoutPositions();  // builds the needles and gauges anew from the layout

  private:
    void HandlePageKeys();
    void HandleToggleKeys();
    void DrawBox(HudAttachment box, const HudElements& elements, std::vector<BarGauge>& gauges,
                 float narrowing);
    void DrawNeedles(HudAttachment box);

    NeedleGauge tachNeedle, speedNeedle;
    std::vector<BarGauge> statBarGauges, tachGauges;  // one for each gauge in the layout
};

void DrawAutomap();  // a dot for each car along a line
void DrawMfd();      // the selected page of the multi-function display
