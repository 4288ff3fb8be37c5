// The tree of tracks by their venues.
#pragma once

#include "screens/browsers/pathtree.h"

// A click makes the track the current one. When the page is left, the profile takes it over, unless the
// choice is cancelled or goes to the next page.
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
