// Lists of vehicles, a row of text for each: those of a team, to choose one, and those that a person may
// drive.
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

    std::optional<std::string> classFilter;  // used instead of all classes until the page is next entered

  private:
    const std::string& GetWantedTeam() const;
    void ListTeam();
    bool MakeSelectionCurrent();

    bool multiplayer;
    bool chosen = false;  // the selection was clicked, or another browser named its team or vehicle
    std::string shownTeam, shownVehicle;
    std::vector<std::string> files;  // one for each row, since other widgets fill the shared list anew
};

// The vehicles of the shared list that a person may drive.
class Options_ChoiceList : public Options_ScrollingSelect {
  public:
    void Initialize() override;
    void OnPageEnter() override { shownFilter.reset(); }
    void Update() override;

  private:
    std::optional<std::string> shownFilter;
};
