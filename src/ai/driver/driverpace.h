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

// Speeds in m/s.
struct SpeedCaps {
    static constexpr float noHardCap = 999999, noSoftCap = 500, lowest = 5;

    float hardSpeedCap = FLT_MAX;
    float softSpeedCap = noSoftCap;  // the driver brakes gently to keep to it
    float pitLaneSpeed = noSoftCap;
    float speedFloor = lowest;  // the hard and the soft cap never go below it
    float followSpeed = 0;      // in formation
    float speedFloorTime = 0;   // s; until then the driver may go faster than its formation
};

// The result of looking down the road.
struct SpeedPlan {
    float targetSpeed = 0;     // m/s
    float availableAccel = 0;  // m/s²
    // m/s that the car could be faster and still make every corner; below 0 it has to brake.
    float trackSpeedMargin = 0;
    float initialDecel = 0, initialEffort = 1;  // at the car's place: m/s², share of the brakes
    float brakingPointTime = 0;                 // s
    const Waypoint* firstBrakeWaypoint = nullptr;
    double turnSum = 0, turnSumAtTarget = 0;  // above 0 before a right-hand bend
    double cornerSpeedStep = 0;               // m/s
    bool atSpot = false;                      // the car has just reached or left its pit spot
};

// Keeps the driver's speed margin from swinging round 0.
struct MarginFilter {
    enum class Mode { damping, braking, off } mode = Mode::off;
    float previousTrackSpeedMargin = 0;

    float Filter(float margin);
};

// The pedals and the grip in the last three steps.
struct PedalHistory {
    using Ring = std::array<float, 3>;

    Ring marginRing{}, throttleRing{}, brakeRing{};
    std::array<Ring, 4> wheelTraction{{{1, 1, 1}, {1, 1, 1}, {1, 1, 1}, {1, 1, 1}}};
    size_t pedalRingIndex = 0;

    float SmoothMargin(float margin);
    void SmoothPedals(DriverControls& controls);  // called at the end of each step
};

struct PedalControl {
    MarginFilter filter;
    PedalHistory history;
    float brakeEffort = 1;
    float frontGripMax = 0, rearGripMax = 0;                            // 1: all grip is used
    float understeerUntil = 0, oversteerUntil = 0, slideCheckFrom = 0;  // s
    float oversteerYaw = 0;  // rad/s at which the car turned as it last oversteered
};

struct DriverPace {
    float speedScale = 1;
    float paceDrop = 0;  // by which `speedScale` falls every few seconds during a bad spell
    float lightFactor = 1;
};

// Times in s.
struct DriverMistakes {
    float nextMistakeTime = 0;
    float mistakeWideUntil = -1;
    // Until when a mistake spoils the braking point, the throttle and the brake.
    float mistakeTimer1 = -1, mistakeTimer2 = -1, mistakeTimer3 = -1;
};

enum class RecoveryMode { driving, settling, turningRound, resuming, reversingOut, stopping };

struct DriverRecovery {
    RecoveryMode recoveryMode = RecoveryMode::driving;
    bool recovering = false;
    float recoveryGuardTime = -1;  // s
    int spinCounter = 0;
    Vec3 lastCheckPosition{0, 999, 0};
    float nextStuckCheck = 0;     // s
    int fruitlessAttempts = 0;    // attempts to get free since the car last drove
    float arrivalTime = FLT_MAX;  // s until the next car comes by
    bool waitingToRejoin = false;

    bool IsReversing() const {
        return recoveryMode == RecoveryMode::turningRound || recoveryMode == RecoveryMode::reversingOut;
    }
};

// When the driver next does the things that are not done in every step.
struct DriverRoutine {
    float nextHousekeeping = -1, nextLapBookkeeping = FLT_MAX;  // s
    int lastControlMode = -1;
};

// Waiting for the green light, and the first metres after it.
struct DriverStart {
    int lastPhase = 0;                 // the session's phase when the driver last looked
    float gridCheckTime = 0;           // s
    float blipStart = 0, blipEnd = 0;  // s
    bool blipRising = false;
    bool beforeFirstLine = false;    // has not crossed the finish line yet
    float startDelayDistance = -10;  // m for which the car keeps to its side of the road
};
