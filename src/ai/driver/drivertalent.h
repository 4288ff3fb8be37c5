// How good an AI driver is and how it likes to drive: the values of its talent file.
#pragma once

#include <array>

// The line that a driver follows. Ids from `first` on are the path's named lines. The others lie beside
// those, or, for `fastestCopy`, on the first of them.
struct LineId {
    enum : int { fastestCopy = 0, farInside = 1, inside = 2, outside = 3, first = 4, left = 5, right = 6 };
};

struct DriverTalent {
    float speed = 1;  // 0 to 1, already multiplied by the AI strength
    float speedCeiling = 1;
    float wetSpeed = 1;
    float startSkill = 0;  // 0 for the best starters, about 1 for the worst
    float aggression = 0;  // 0 to 1
    float reputation = 1;
    float composure = 0;  // percent
    float composureRate = 0.005f;
    float corneringCaution = 0.5f;
    float minRacingSkill = 0.88f;
    float crash = 0, completedLaps = 90;  // percent
    float steeringLock = 1;               // share of the car's steering lock
    int drivingLine = LineId::first, blockingLine = 0;

    // The driver looks one step distance further ahead with each of the step speeds that it has reached.
    float stepDistance = 5.5f;                                           // m
    std::array<float, 8> stepSpeeds{21, 30, 50, 65, 90, 120, 140, 170};  // m/s

    // How much the track lets the talent count, each 0 to 1.
    float accelerationEffect = 1, maxSpeedEffect = 1, cornerEffect = 1;
};
