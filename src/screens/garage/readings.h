// What the garage shows beside the setup: the temperatures and pressures of the tyres, the estimates for the
// car, and which setup is loaded.
#pragma once

#include "ui/widgets/scrollingselect.h"
#include "ui/widgets/text.h"
#include "vehicledata/setup/garagesetup.h"

// A tyre as it was when the car last left the track.
class Options_GarageDataDisplay : public Options_ScrollingSelect {
  public:
    enum Reading { leftTread, middleTread, rightTread, wholeTread, pressure };
    Options_GarageDataDisplay(int ofWheel, Reading shown) : wheel(ofWheel), reading(shown) {}

    void OnPageEnter() override { Update(); }
    void Update() override;

  private:
    std::vector<std::string> FormatRows() const;

    int wheel;
    Reading reading;
};

class Options_TextValueGarageStatsHeader : public Options_Text {
  public:
    explicit Options_TextValueGarageStatsHeader(size_t which) : estimate(which) {}
    void Update() override { SetText(PlayerGarageSetup.estimateLabels[estimate]); }

  private:
    size_t estimate;
};

class Options_TextValueGarageStatsData : public Options_Text {
  public:
    explicit Options_TextValueGarageStatsData(size_t which) : estimate(which) {}
    void OnPageEnter() override { PlayerGarageSetup.UpdateEstimates(); }
    void Update() override { SetText(PlayerGarageSetup.estimates[estimate]); }

  private:
    size_t estimate;
};

[[nodiscard]] std::string DescribeFavoriteSetup();
[[nodiscard]] std::string DescribeCurrentSetup();
