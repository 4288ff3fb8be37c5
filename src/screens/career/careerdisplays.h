// What the menus show of a career: statistics, the season's table and progress, and the money.
#pragma once

#include <optional>
#include <string>

#include "ui/widgets/picture.h"
#include "ui/widgets/scrollingselect.h"
#include "ui/widgets/text.h"

class Options_SelboxCareerStats : public Options_ScrollingSelect {
  public:
    void Initialize() override;
    void OnPageEnter() override { Initialize(); }
    void Update() override;

  private:
    std::string driverName;
};

// The season's table: driver, vehicle, points.
class Options_SelBoxChampStandings : public Options_ScrollingSelect {
  public:
    void Initialize() override;
    void OnPageEnter() override;
};

class Options_TextValueSeason : public Options_Text {
  public:
    void OnPageEnter() override;
    void Update() override;
};

// The career's money. A change is counted from the old amount to the new one.
class Options_TextValueCareer : public Options_Text {
  public:
    void OnPageEnter() override;
    void Update() override;

  private:
    void Count();

    // The widgets of all pages share how far the shown money has run towards its new amount, so that each
    // goes on from the amount that the player has seen last.
    static inline std::string owner;  // the profile and mod whose money is shown
    static inline int32_t shown = 0;
    static inline std::optional<int32_t> countStart;
    static inline int64_t announced = 0;
    static inline float untilTick = 0;  // s
};

// Is shown while the career's experience is too little for the current vehicle.
class Options_LockedPicture : public Options_Picture {
  public:
    void Initialize() override { UpdatePicture(); }
    void UpdatePicture() override;
};
