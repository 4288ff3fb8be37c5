// What is known of the current track, and what the player has achieved on all tracks.
#pragma once

#include "ui/widgets/scrollingselect.h"

struct TrackEntry;
struct TrackStats;

class Options_TrackStatsText : public Options_ScrollingSelect {
  public:
    Options_TrackStatsText();

    void OnPageEnter() override;
    void Update() override;

  private:
    const TrackEntry* shownTrack = nullptr;  // only compared, since the track may be gone
};

// Columns: a margin, class, laps, best lap, best in qualifying, best in a race.
class Options_TextValuePlayerTrackStats : public Options_ScrollingSelect {
  public:
    void Initialize() override;
    void OnPageEnter() override { Initialize(); }
    void Update() override;

  private:
    void AddTrack(const TrackStats& track);

    float sinceRefresh = 0;  // s
};
