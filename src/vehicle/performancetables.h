// How well a vehicle brakes, drives and corners, condensed for the AI drivers and race control.
#pragma once

#include <array>

struct PerformanceTables {
    struct Table {
        std::array<float, 15> values{};
        float scale = 0;  // entries for each unit of the value that is looked up

        float At(float value) const;  // beyond the last entry it goes on in a straight line
    };
    // The force in N that the tyres give at a vertical load in N.
    Table brakingGrip, corneringGrip1, corneringGrip2, tractionGrip;
    Table cornerSpeed;                            // m/s in a bend, by its curvature in 1/m
    std::array<float, 32> brakingDeceleration{};  // m/s2, every 3 m/s
    float topGearDeceleration = 0;                // m/s2
    float drivenWheelRadius = 0;                  // m
    float effectiveDrag = 0, specificPower = 0;   // N s2/m2, W/kg
    float strength = 1, scale = 1;                // of the AI driver; a factor of every answer

    float GetBrakingDeceleration(float speed) const;
};
