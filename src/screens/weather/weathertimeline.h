// A session's weather nodes side by side, each a run of pieces under the picture of its sky. A click makes
// a node the current one.
#pragma once

#include "screens/lists/rowlists.h"
#include "world/weather/weatherschedule.h"

class Options_WeatherSliceScroll : public Options_OvalRacingScrollBox {
  public:
    enum StripFrame {
        startPiece = 6,
        middlePiece,
        endPiece,
        highlightedPieces,  // the first of the highlighted start, middle and end piece
        clearSky = 12,      // the first of five skies, up to overcast
        rainOverlay = 17,
        stormOverlay = 19
    };

    explicit Options_WeatherSliceScroll(WeatherSchedule::List session) : list(session) { vertical = false; }

    void Initialize() override;
    void OnPageEnter() override;
    void Apply() override;
    void OnLostFocus() override;
    int OnMousePress() override;
    void AfterUpdate() override;
    void DrawItems() override;

  private:
    struct Piece;

    void Rebuild();
    void AddPiece(int32_t node, StripFrame frame);
    void HighlightCurrentNode();
    void DrawNode(int32_t node, const MenuRect& place);

    const WeatherSchedule::List list;
    int32_t weatherSeen = 0, changesSeen = 0;
};
