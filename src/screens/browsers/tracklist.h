// The list of tracks, a row of text for each.
#pragma once

#include "ui/widgets/scrollingselect.h"

// A click chooses the track at once.
class Options_TrackList : public Options_ScrollingSelect {
  public:
    void OnPageEnter() override;
    int OnMousePress() override;
    void Update() override;

    void SelectProfileTrack();
    void SyncSelection();

  private:
    float untilSync = 0;  // s
};
