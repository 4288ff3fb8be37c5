// What is kept of each lap that a vehicle drives.
#pragma once

#include <cstdint>

struct LapRecord {
    static constexpr uint8_t noDriver = 127;
    static constexpr int mostKept = 1536;  // laps of a vehicle in a session
    static constexpr int spare = 5;        // room beyond the laps of a race

    float start = -1;                  // s of simulation time
    float sector1 = -1, sector2 = -1;  // s from the start to each sector line
    float time = -1;                   // s
    int8_t place = 105;                // when the lap ended
    uint8_t driver = noDriver;         // in `VehicleScoring::driverNames`
    bool pitStop = false;
    uint8_t fuel = 255;           // the lowest level seen, in 255ths of the tank
    uint32_t controlAndAids = 0;  // who drove and with which aids, as in `VehicleSlot::statusBits`
};

// A lap's time with the times from its start to the two sector lines; s, -1 where there is none.
struct LapTimes {
    float sector1 = -1, sector2 = -1, lap = -1;
};
