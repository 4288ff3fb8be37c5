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
        float lower = 0, upper = 0;     // engine speeds between which the throttle closes
        float hardTime = 0, timer = 0;  // s without throttle after the rev limit was reached
    } limiter;
    EngineTorqueCurve engineCurve;
    std::unique_ptr<EngineTorqueTable> engineTable;  // null: `engineCurve` is used
    float tableScale = 1;                            // what strength and failures leave of the table's power
    float clutchFriction = 0;
    EngineTorqueCurve::Sample engineTorque;     // at the engine's present speed
    float mixtureLevel = 0;                     // fuel that an engine with a table takes at present
    float outputTorque = 0;                     // what the engine gives to the clutch
    float rotatingInertia = 0;                  // kg m2, of engine and clutch
    int32_t boostChoices = 0, boostLevel = -1;  // -1: none
    std::array<float, 3> boostEffects{};        // speed, fuel, wear
    float boostTorque = 0, boostPower = 0;
    float ramDraftScale = 0, ramAirSpeed = 0;  // how much a wake counts; m/s of air into the intake
    std::array<float, 3> starterTiming{};
    float starterTimer = 0;         // s until the engine runs
    float starterOverride = 0;      // s that the starter turns with a physics model; never set: 1 s
    float lastBackfire = -FLT_MAX;  // simulation time, s
    bool hasPitLimiter = false;

    // Torques less the friction of the clutch. The reference torque is for the air speed of a racing car.
    float GetReferenceEngineTorque(float speed, float opening) const;
    float GetEngineTorque(float speed, float opening, float ramSpeed, float mixture = 1) const;
    // Runs the engine at its present speed, and keeps the torques found in `engineTorque`.
    float RunEngine(float opening, float ramSpeed, float mixture);
    float GetTopTableSpeed() const;  // the highest speed on the curve
    void SetBoostLevel(int32_t level);
    void ScaleEnginePower(float factor);
    void WeakenEngine(float left);     // leaves it this share of its power; 0: it only brakes
    float GetNeutralThrottle() const;  // throttle at which the engine neither drives nor brakes

    struct ShiftPoints {
        float speed, down, up;
    };
    ShiftPoints GetShiftPoints() const { return {engineSpeed, 0.725f * revLimit, 0.975f * revLimit}; }
};

struct SimplifiedGearbox {
    static constexpr int mostGears = 9;
    enum DriveLayout : int32_t { rearDrive = 0, fourWheelDrive = 1, frontDrive = 2 };

    int32_t driveLayout = rearDrive;
    float frontSplit = 0, rearSplit = 0;  // share of each wheel in a four-wheel drive's torque
    float drivenWheelSpeed = 0;
    float topWheelSpeed = 0;  // in top gear at the rev limit

    // -1 reverse, 0 neutral. The inertia of the wheels was last computed for `pendingGear`.
    int32_t gear = 0, pendingGear = -2;
    int32_t forwardGears = 0;
    std::array<float, mostGears + 1> gearRatios{};  // with the final drive; reverse, which is negative, first
    float finalDrive = 0;
    float upshiftSpeed = 0;                              // of the engine
    std::array<float, mostGears + 1> downshiftSpeeds{};  // indexed by the present gear

    int32_t requestedGear = 0;                                 // while a shift runs
    float shiftTimer = 0, upshiftTime = 0, downshiftTime = 0;  // s
    bool shiftingUp = false, gearboxStuck = false;

    bool launching = false;                                       // moving off with a slipping clutch
    float clutchEngagement = 1, clutchRate = 0, launchSpeed = 0;  // 1: closed; 1/s; engine speed

    struct Differential {  // for each driven wheel
        float lockingTorque = 0, inertia = 0;
    };
    std::array<Differential, mostGears + 2> differentials;  // indexed by gear + 1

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
