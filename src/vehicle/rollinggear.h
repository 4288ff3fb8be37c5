// Finds the gear and engine speed that fit a car's speed, where neither is known.
#pragma once

#include <cstdint>

class Vehicle;

struct RollingGear {
    int32_t gear = 0;
    float engineSpeed = 0;  // rad/s
};

// The speed is along the car, in m/s; the driven wheels' spin is in rad/s, and negative when they roll
// forwards.
[[nodiscard]] RollingGear FindRollingGear(const Vehicle& car, float speed, float drivenWheelSpeed);
