// How fast an AI driver means to go, how it works the pedals, and what goes wrong with that.
#pragma once

#include <array>
#include <cfloat>

#include "foundation/vector.h"

struct Waypoint;

struct DriverControls {
    float steerOut = 0;  // -1 left to 1 right
    float throttleOut = 0, brakeOut = 1;
};

// What the path's speed profile says of the driver's car on its line.
struct PathEstimates {
    float predictedLapTime = -1;  // s; 0 or less: to be computed
    float fuelUsePerLap = 0;
    float minCornerSpeed = 0;  // m/s
};

// All in m/s.
struct SpeedCaps {
    static constexpr float noHardCap = 999999, noSoftCap = 500, lowest = 5;

    float hardSpeedCap = FLT_MAX;
    float softSpeedCap = noSoftCap;  // is braked for gently
    float pitLaneSpeed = noSoftCap;
    float speedFloor = lowest;  // of both caps
    float followSpeed = 0;      // in formation
    float speedFloorTime = 0;   // s, until which the formation is let go faster
};

// The result of looking down the road.
struct SpeedPlan {
    float targetSpeed = 0;     // m/s
    float availableAccel = 0;  // m/s²
    // m/s that the car could be faster and still make every corner; below 0 it has to brake.
    float trackSpeedMargin = 0;
    float initialDecel = 0, initialEffort = 1;  // m/s² and share of the brakes, where the car is
    float brakingPointTime = 0;                 // s
    const Waypoint* firstBrakeWaypoint = nullptr;
    double turnSum = 0, turnSumAtTarget = 0;  // above 0 before a right-hand bend
    double cornerSpeedStep = 0;               // m/s
    bool atSpot = false;                      // has just reached or left its pit spot
};

// Keeps the margin from swinging round 0.
struct MarginFilter {
    enum class Mode { damping, braking, off } mode = Mode::off;
    float previousTrackSpeedMargin = 0;

    float Filter(float margin);
};

// The last three steps.
struct PedalHistory {
    using Ring = std::array<float, 3>;

    Ring marginRing{}, throttleRing{}, brakeRing{};
    std::array<Ring, 4> wheelTraction{{{1, 1, 1}, {1, 1, 1}, {1, 1, 1}, {1, 1, 1}}};
    size_t pedalRingIndex = 0;

    float SmoothMargin(float margin);
    void SmoothPedals(DriverControls& controls);  // ends the step
};

struct PedalControl {
    MarginFilter filter;
    PedalHistory history;
    float brakeEffort = 1;
    float frontGripMax = 0, rearGripMax = 0;                            // 1: all grip is used
    float understeerUntil = 0, oversteerUntil = 0, slideCheckFrom = 0;  // s
    float oversteerYaw = 0;                                             // rad/s when that began
};

struct DriverPace {
    float speedScale = 1;
    float paceDrop = 0;  // by which the scale falls every few seconds during a bad spell
    float lightFactor = 1;
};

// Times in s.
struct DriverMistakes {
    float nextMistakeTime = 0;
    float mistakeWideUntil = -1;
    float mistakeTimer1 = -1, mistakeTimer2 = -1, mistakeTimer3 = -1;  // braking point, throttle, brake
};

enum class RecoveryMode { driving, settling, turningRound, resuming, reversingOut, stopping };

struct DriverRecovery {
    RecoveryMode recoveryMode = RecoveryMode::driving;
    bool recovering = false;
    float recoveryGuardTime = -1;  // s
    int spinCounter = 0;
    Vec3 lastCheckPosition{0, 999, 0};
    float nextStuckCheck = 0;     // s
    int fruitlessAttempts = 0;    // to back out, since it was last under way
    float arrivalTime = FLT_MAX;  // s until the next car comes by
    bool waitingToRejoin = false;

    bool IsReversing() const {
        return recoveryMode == RecoveryMode::turningRound || recoveryMode == RecoveryMode::reversingOut;
    }
};

// What is not done in every step.
struct DriverRoutine {
    float nextHousekeeping = -1, nextLapBookkeeping = FLT_MAX;  // s
    int lastControlMode = -1;
};

// Waiting for the green light, and the first metres after it.
struct DriverStart {
    int lastPhase = 0;                 // of the session
    float gridCheckTime = 0;           // s
    float blipStart = 0, blipEnd = 0;  // s
    bool blipRising = false;
    bool beforeFirstLine = false;    // has not crossed the finish line yet
    float startDelayDistance = -10;  // m for which it keeps to its side of the road
};
