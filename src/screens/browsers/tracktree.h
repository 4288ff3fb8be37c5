// The tree of tracks by their venues.
#pragma once

#include "screens/browsers/pathtree.h"

// A click makes the track current; it is the player's when the page is left.
class Options_TrackListTreeScrollBox : public Options_PathTreeScrollBox {
  public:
    void OnPageEnter() override;
    void Update() override;
    void Apply() override;

    void FillTree();

  private:
    void OnLeafSelected(const Row& leaf) override;
    void OnHeaderPressed(int index) override;

    bool chosen = false;  // the track was clicked here, or handed over by the last page
    std::string shownTrack;
};
