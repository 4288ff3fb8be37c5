// What a car's pit crew may do at a stop and how long it takes, from the vehicle file's [PITMENU] section.
#pragma once

#include <array>

struct PitParams {
    // Which entries the pit menu shows.
    bool StopGo = true, Fuel = true, AllTires = false;
    std::array<bool, 2> FrontRearTires{true, true}, LeftRightTires{};
    std::array<bool, 4> IndividualTires{};
    std::array<bool, 2> FenderFlare{};
    bool FrontWing = true, RearWing = false, Driver = true, Wedge = false, Radiator = false, TrackBar = false;
    std::array<bool, 4> Pressure{}, SpringRubber{};
    bool damageEntry = true;

    bool StopGoSimultaneous = false;  // other work may be done while a penalty is served
    bool PressureOnTheFly = false;    // pressures change without changing the tyre
    bool DamagedTiresOnly = false;
    int CompoundRestrictions = 0;  // 1: dry compounds as in qualifying, 2: front and rear compounds match
    int Damage = 1;                // most that is repaired: 0 nothing, 1 the body, 2 all

    // From here on times are in s. A share tells how much of a job can be done beside others.

    // How long a request lasts, and how long the crew takes to get ready. A vehicle that comes sooner waits
    // for a share of the time that is missing, but no longer than the last value.
    std::array<float, 4> Preparation{150, 25, 0.5f, 4.5f};
    // Litres/s, longest random delay, delay before the flow, extra time after it, share.
    std::array<float, 5> FuelTime{12, 2, 1, 0.5f, 1};
    // For one or two wheels, for more, random time of each wheel, share.
    std::array<float, 4> TireTime{5.5f, 5.5f, 2, 1};
    float FenderFlareTime = 3.5f;
    std::array<float, 2> FrontWingTime{8, 8}, RearWingTime{8, 33};  // adjusting, replacing
    // Fixed time, random time, time for damaged aerodynamics, share.
    std::array<float, 4> DriverTime{11, 1.5f, 4, 1};
    float WedgeTime = 3.5f, RadiatorTime = 5, TrackBarTime = 3.5f, PressureTime = 2.5f, SpringRubberTime = 3;
    // Time for the body, random time, time for each unit of mechanical damage, share.
    std::array<float, 4> DamageTime{8.5f, 1, 90, 1};

    void SetDefaults() { *this = PitParams(); }
};
