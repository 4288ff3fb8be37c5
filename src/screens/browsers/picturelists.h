// Lists of pictures from which a mod, a vehicle or a track is picked. CAPTION1 is an item's "width,height".
#pragma once

#include <string>
#include <vector>

#include "screens/lists/dynamicpictures.h"

// A click loads the mod.
class Options_KVNPictureList : public Options_DynamicPictureList {
  public:
    void Initialize() override;
    void OnPageEnter() override { Initialize(); }
    void AfterUpdate() override;
    void OnSelectionChanged(int index) override;
};

// A click gives the player the vehicle.
class Options_VEHPictureList : public Options_DynamicPictureList {
  public:
    void Initialize() override;
    void OnPageEnter() override { Initialize(); }
    void OnSelectionChanged(int index) override;

  private:
    std::vector<int> vehicles;  // indices in the catalogue, one for each item
};

// Pictures of tracks, grey except for the selected one. Leaving the page gives the player the selected track,
// if he has chosen it here.
class Options_TrackPictureList : public Options_DynamicPictureList {
  public:
    enum Kind { layouts, venues };  // the layouts of `SelectedVenueName`; each venue's first track
    explicit Options_TrackPictureList(Kind listKind);

    void Initialize() override;
    void OnPageEnter() override { Initialize(); }
    void Update() override;
    void Apply() override;
    void OnSelectionChanged(int index) override;

  private:
    std::string GetWantedVenue() const;
    void Highlight(int index);
    void ListVenues(MenuSize size);
    void ListLayouts(MenuSize size);

    Kind kind;
    bool chosen = false;  // the player has clicked a picture, or chosen another venue
    std::string shownVenue, shownTrack;
    std::vector<std::string> trackNames;  // one for each item
};
