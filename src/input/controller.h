// The control assignments and device settings, kept in a controller file beside the player's profile.
#pragma once

#include <string_view>

#include "foundation/engineerror.h"
#include "game/settings/settings.h"

class Controller : public GameComponent {
  public:
    SettingsList settings{SettingsList::openStart};

    PFLong autoReverse{"Auto Reverse", 0, 0, 1,
                       "If auto-shifting and holding brakes, will shift into reverse and reverse "
                       "throttle/brake temporarily"};
    PFFloat steerRatioSpeed{"Steer Ratio Speed", 20, 0, 9999,
                            "Speed at which low speed steering lock override ends (for pit navigation, units "
                            "are meters/sec, 0.0 to disable)"};
    PFFloat speedSensitiveSteering{"Speed Sensitive Steering", 0, 0, 1};
    PFBool alternateNeutralActivation{
        "Alternate Neutral Activation", false,
        "whether to select neutral if shift up & shift down are pressed simultaneously"};
    PFLong stopSequentialIfNeutral{"Stop Sequential if Neutral Configured", 0, 0, 3,
                                   "whether configuring neutral prevents sequential shifts into neutral from "
                                   "1=1st, 2=reverse, 3=both, or 0=neither"};
    PFBool holdFlapButton{"Hold Flap Button", false,
                          "whether you need to hold the flap button (as opposed to it acting as a toggle)"};
    PFFloat offRoadMultiplier{"Off-road multiplier", 0.15f, 0, 2};
    PFBool rangeFromVehicle{"Range From Vehicle", true,
                            "Whether the Steering Wheel Range is automatically set based on the vehicle's "
                            "TurnsLockToLock parameter"};
    PFLong steeringWheelRange{"Steering Wheel Range", 270, 40, 1440,
                              "Degrees of steering wheel rotation, both visual and physical (if available)"};

    bool IsNeutralConfigured() const;  // a control is assigned to it

    void LoadForProfile(std::string_view folder);
    bool CreateFile(std::string_view folder, std::string_view name, bool reset);
    bool LoadForDevice();
    bool Save(std::string_view path = {});  // without a path the current file
};

inline Controller* controller = nullptr;
