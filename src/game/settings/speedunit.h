// The units in which players read speeds.
#pragma once

struct SpeedUnit {
    double perMeterPerSecond;
    const char* name;  // in English
};
inline constexpr SpeedUnit kilometersPerHour{3.6, "kph"}, milesPerHour{2.236936292054402, "mph"};

[[nodiscard]] const SpeedUnit& GetSpeedUnit();  // the unit that the player has chosen
