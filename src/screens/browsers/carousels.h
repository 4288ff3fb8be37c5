// The carousels of vehicles, venues, mods and showrooms. What stands in the middle is taken when the page is
// left.
#pragma once

#include "screens/lists/carousel.h"

class Options_VEHScrollBox : public Options_MouselessScrollBox {
  public:
    void Apply() override;
    void Update() override;
    void Rebuild() override;
    void SetCurrentItem(int index) override;
    int OnMouseRelease() override;

    bool SelectCurrentVehicle();  // false when it is not among the items

  private:
    std::vector<std::string> files;  // of the items
    std::string shownVehicle;
    int unchosenIndex = -1;  // that stands in the middle by itself
};

// It only names the venue, in `SelectedVenueName`: a list of that venue's layouts chooses the track.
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
    int ownIndex = -1;       // the player's: leaving the page does not load it anew
    int fallbackIndex = -1;  // is loaded when the chosen one cannot be
};

class Options_ShowroomScrollBox : public Options_MouselessScrollBox {
  public:
    void Apply() override;
    void Rebuild() override;

    void SelectCurrentShowroom();
};
