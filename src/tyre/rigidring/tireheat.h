// The heat of the realtime tyre: its columns of rubber, stepped an eighth of the circumference at a time, and
// the gas inside, whose pressure follows.
#pragma once

#include <array>
#include <cstdint>

#include "tyre/quasistatic/realtimeparameters.h"
#include "tyre/quasistatic/rigidringlookup.h"
#include "tyre/rigidring/lateralzones.h"

struct InflationGas {
    double amount = 0;       // mol
    double temperature = 0;  // K
    double pressure = 0;     // Pa, absolute

    double GaugePressure() const { return pressure - tyre_physics::airPressure; }
};

struct ThermalSection {
    static constexpr size_t count = 8, angles = ringAngles / count;

    double carcassHeat = 0;  // kg K: masses times temperatures
    double pendingHeat = 0;  // J of the ring's damping, of which this section gets its share
};

struct TireHeat {
    LateralZones zones;
    std::array<std::array<ThermalColumn, lateralZones>, ringAngles> columns;
    std::array<ThermalSection, ThermalSection::count> sections;
    InflationGas gas;
    double inverseCarcassMass = 0;  // 1/kg
    double carcassTemperature = 0;  // K, the mean at the step's start
    uint32_t phase = 0;             // the section that was stepped last, times 65536, and the way to the next
};

// x to the power of y, quick for an x near 1.
double PowNearOne(double x, double y);
