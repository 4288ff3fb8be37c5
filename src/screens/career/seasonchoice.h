// The way into a season: which one, with which vehicle, against how many.
#pragma once

#include <string>
#include <vector>

#include "ui/widgets/clickbutton.h"
#include "ui/widgets/scrollingselect.h"
#include "ui/widgets/spinbox.h"

// The seasons: name, whether it can be entered, entry fee. A click loads the mod with the season of the row.
class Options_SeasonList : public Options_ScrollingSelect {
  public:
    void OnPageEnter() override;
    int OnMousePress() override;
};

// While its page is shown, the profile's vehicle is the chosen one.
class Options_SeasonVehicleList : public Options_ScrollingSelect {
  public:
    void OnPageEnter() override;
    int OnMousePress() override;
    void Apply() override;

  private:
    void Choose(int row) const;

    std::vector<int32_t> vehicleIDs;  // by row
    std::string savedVehicle, savedLivery;
};

class Options_CH_SelectSeason : public Options_ClickButton {
  public:
    enum Purpose { resume, create };
    explicit Options_CH_SelectSeason(Purpose what) : purpose(what) {}

    int OnClick() override;
    void UpdateButton() override;

  private:
    Purpose purpose;
};

class Options_CH_SelectVehicle : public Options_ClickButton {
  public:
    void UpdateButton() override;
};

class Options_CH_NewSeason : public Options_ClickButton {
  public:
    int OnClick() override;
    void Apply() override;
};

class Options_CH_ResumeSeason : public Options_ClickButton {
  public:
    int OnClick() override;
    void UpdateButton() override;
};

class Options_Spinbox_CH_NumOpponents : public Options_SpinBox {
  public:
    void Step(bool up) override;
    void OnPageEnter() override;
    void UpdateInput() override { RefreshValueText(); }  // another widget may have chosen another season

  private:
    void RefreshValueText();
};

void LoadSeason(const std::string& name);  // loads the profile's mod with that season; "" for none
