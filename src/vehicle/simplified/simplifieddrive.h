// Engine, clutch and gearbox of the simplified model. A physics model writes its engine speed and gear here
// too. Speeds of shafts are in rad/s, torques in N m.
#pragma once

#include <array>
#include <cfloat>
#include <cstdint>
#include <memory>

#include "vehicle/enginetorquetable.h"
#include "vehicledata/definition/enginedefinition.h"

struct SimplifiedEngine {
    float engineSpeed = 0;  // 0: stopped
    float idleSpeed = 0, revLimit = 0;
    struct {
        float lower = 0, upper = 0;     // from the first one on the throttle closes, to 0 at the second
        float hardTime = 0, timer = 0;  // s without throttle after the rev limit was reached
    } limiter;
    EngineTorqueCurve engineCurve;
    std::unique_ptr<EngineTorqueTable> engineTable;  // none: the curve serves
    float tableScale = 1;                            // what strength and failures leave of the table's power
    float clutchFriction = 0;
    EngineTorqueCurve::Sample engineTorque;     // at the engine's speed
    float mixtureLevel = 0;                     // fuel that the table's engine takes at present
    float outputTorque = 0;                     // what the engine gives to the clutch
    float rotatingInertia = 0;                  // kg m2, of engine and clutch
    int32_t boostChoices = 0, boostLevel = -1;  // -1: none
    std::array<float, 3> boostEffects{};        // speed, fuel, wear
    float boostTorque = 0, boostPower = 0;
    float ramDraftScale = 0, ramAirSpeed = 0;  // -, m/s
    std::array<float, 3> starterTiming{};
    float starterTimer = 0;         // s until the engine runs
    float starterOverride = 0;      // s, for a physics model; 0: none
    float lastBackfire = -FLT_MAX;  // simulation time, s
    bool hasPitLimiter = false;

    // Less the clutch's friction. The first one in the air of a car at racing speed.
    float GetReferenceEngineTorque(float speed, float opening) const;
    float GetEngineTorque(float speed, float opening, float ramSpeed, float mixture = 1) const;
    float RunEngine(float opening, float ramSpeed, float mixture);  // at its speed; keeps what it finds
    float GetTopTableSpeed() const;                                 // the last that the curve knows
    void SetBoostLevel(int32_t level);
    void ScaleEnginePower(float factor);
    void WeakenEngine(float left);     // by a failure; 0: it only brakes
    float GetNeutralThrottle() const;  // at which it neither drives nor brakes

    struct ShiftPoints {
        float speed, down, up;
    };
    ShiftPoints GetShiftPoints() const { return {engineSpeed, 0.725f * revLimit, 0.975f * revLimit}; }
};

struct SimplifiedGearbox {
    static constexpr int mostGears = 9;
    enum DriveLayout : int32_t { rearDrive = 0, fourWheelDrive = 1, frontDrive = 2 };

    int32_t driveLayout = rearDrive;
    float frontSplit = 0, rearSplit = 0;  // of a four-wheel drive's torque, for each wheel
    float drivenWheelSpeed = 0;
    float topWheelSpeed = 0;  // in top gear at the rev limit

    int32_t gear = 0, pendingGear = -2;  // -1 reverse, 0 neutral; the one that the wheels' inertia is for
    int32_t forwardGears = 0;
    std::array<float, mostGears + 1> gearRatios{};  // with the final drive; reverse, which is negative, first
    float finalDrive = 0;
    float upshiftSpeed = 0;                              // of the engine
    std::array<float, mostGears + 1> downshiftSpeeds{};  // by the gear that it is in

    int32_t requestedGear = 0;                                 // while a shift runs
    float shiftTimer = 0, upshiftTime = 0, downshiftTime = 0;  // s
    bool shiftingUp = false, gearboxStuck = false;

    bool launching = false;                                       // its clutch slips
    float clutchEngagement = 1, clutchRate = 0, launchSpeed = 0;  // 1: closed; 1/s; of the engine

    struct Differential {  // for each driven wheel
        float lockingTorque = 0, inertia = 0;
    };
    std::array<Differential, mostGears + 2> differentials;  // by the gear, from reverse on

    float GetRatio(int32_t ofGear) const {
        return ofGear == 0 || ofGear > mostGears ? 0 : gearRatios[size_t(ofGear < 0 ? 0 : ofGear)];
    }
    float GetGearEngineSpeed(int32_t ofGear) const { return -(GetRatio(ofGear) * drivenWheelSpeed); }
    bool IsDriven(size_t wheel) const {
        return driveLayout == fourWheelDrive || (wheel < 2) == (driveLayout == frontDrive);
    }
    float CountDrivenWheels() const { return driveLayout == fourWheelDrive ? 4 : 2; }
    // The mean of a value of the wheels, which the function gives by their index.
    template <class Function>
    float MeanOfDriven(Function value) const {
        float sum = 0;
        for (size_t i = 0; i < 4; ++i)
            if (IsDriven(i)) sum += value(i);
        return sum / CountDrivenWheels();
    }
    float GetDrivenSpeedRatio() const;  // 0 at rest to 1 at top speed
};
