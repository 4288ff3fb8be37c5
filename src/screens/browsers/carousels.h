// The carousels of vehicles, venues, mods and showrooms. Leaving the page chooses the item in the middle,
// unless it is a venue.
#pragma once

#include "screens/lists/carousel.h"

class Options_VEHScrollBox : public Options_MouselessScrollBox {
  public:
    void Apply() override;
    void Update() override;
    void Rebuild() override;
    void SetCurrentItem(int index) override;
    int OnMouseRelease() override;

    bool SelectCurrentVehicle();  // false when the player's vehicle is not among the items

  private:
    std::vector<std::string> files;  // one for each item
    std::string shownVehicle;
    int unchosenIndex = -1;  // the item that stands in the middle though the player has not chosen it
};

// The venues. This carousel only names the one in its middle, in `SelectedVenueName`: a list of that venue's
// layouts chooses the track.
class Options_TrackScrollBox : public Options_MouselessScrollBox {
  public:
    void SetCurrentItem(int index) override;
    void Rebuild() override;

    void SelectCurrentVenue();
};

class Options_KVNScrollBox : public Options_MouselessScrollBox {
  public:
    void Apply() override;
    void Update() override;
    void Rebuild() override;

    void SelectCurrentMod();

  private:
    void PublishHighlight();

    int highlightedIndex = -1;
    int ownIndex = -1;       // the loaded mod: leaving the page does not load it anew
    int fallbackIndex = -1;  // the mod that is loaded when the chosen one cannot be
};

class Options_ShowroomScrollBox : public Options_MouselessScrollBox {
  public:
    void Apply() override;
    void Rebuild() override;

    void SelectCurrentShowroom();
};
