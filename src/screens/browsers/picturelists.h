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
    std::vector<int> vehicles;  // of the items, by the catalogue's order
};

// All but the selected picture are grey. Its track is the player's when the page is left, if one was chosen.
class Options_TrackPictureList : public Options_DynamicPictureList {
  public:
    enum Kind { layouts, venues };  // those of `SelectedVenueName`; the first track of each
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
    bool chosen = false;  // a picture by a click, or the venue
    std::string shownVenue, shownTrack;
    std::vector<std::string> trackNames;  // of the items
};
