// The gear and the revs that go with a speed, where nobody tells them.
#pragma once

#include <cstdint>

class Vehicle;

struct RollingGear {
    int32_t gear = 0;
    float engineSpeed = 0;  // rad/s
};

// At a forward speed in m/s and the driven wheels' spin in rad/s, which is negative forwards.
[[nodiscard]] RollingGear FindRollingGear(const Vehicle& car, float speed, float drivenWheelSpeed);
