// The teams of the vehicles that may race in a weekend, each as a picture that holds its drivers.
#pragma once

#include "screens/career/teamdata.h"
#include "ui/widgets/scrollbox.h"

inline constexpr std::string_view defaultIcon = "DFCarIcon.bmp";

class Options_TeamSelectScrollBox : public Options_ScrollBox {
  public:
    void Initialize() override;
    void OnPageEnter() override;

    int FindTeam(std::string_view team) const;  // -1 without it

  private:
    void AddVehicle(const VehicleEntry& vehicle);
    OptionsSurface* LoadIcon(const std::string& file);
};
