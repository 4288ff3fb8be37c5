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

    // Seconds, unless stated.
    std::array<float, 4> Preparation{150, 25, 0.5f, 4.5f};  // life of a request, crew's preparation, factor
                                                            // on what is missing of it, most that is added
    std::array<float, 5> FuelTime{12, 2, 1, 0.5f,
                                  1};  // litres/s, random, delay, extra, share done beside others
    std::array<float, 4> TireTime{5.5f, 5.5f, 2, 1};  // two wheels, more, random per wheel, share
    float FenderFlareTime = 3.5f;
    std::array<float, 2> FrontWingTime{8, 8}, RearWingTime{8, 33};  // adjusting, replacing
    std::array<float, 4> DriverTime{11, 1.5f, 4, 1};                // fixed, random, by choice, share
    float WedgeTime = 3.5f, RadiatorTime = 5, TrackBarTime = 3.5f, PressureTime = 2.5f, SpringRubberTime = 3;
    std::array<float, 4> DamageTime{8.5f, 1, 90, 1};  // the body, random, all per unit of damage, share

    void SetDefaults() { *this = PitParams(); }
};
