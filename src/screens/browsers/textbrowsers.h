// The plain browsers: a row of text for each vehicle, track or opponent.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "ui/widgets/scrollingselect.h"

// The vehicles of `VehicleListTeam`. A click makes one current; it is the player's when the page is left.
class Options_VehicleList : public Options_ScrollingSelect {
  public:
    explicit Options_VehicleList(bool forMultiplayer) : multiplayer(forMultiplayer) {}

    void OnPageEnter() override;
    void Apply() override;
    int OnMousePress() override;
    void Update() override;

    void FillList();

    std::optional<std::string> classFilter;  // in place of all classes, until its page is next entered

  private:
    void ListTeam();
    bool MakeSelectionCurrent();

    bool multiplayer;
    std::string shownTeam;
    std::vector<std::string> files;  // of the rows: others build the shared list anew as they please
};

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

// The opponents who may race under the filter that the shared list was last built with.
class Options_OpponentsList : public Options_ScrollingSelect {
  public:
    void OnPageEnter() override { shownFilter.reset(); }
    void Initialize() override;
    void Update() override;

  private:
    std::optional<std::string> shownFilter;
};
