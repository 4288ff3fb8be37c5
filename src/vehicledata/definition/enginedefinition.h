// The engine's part of a vehicle file. Names are the keys of the file; speeds in rad/s, temperatures in
// kelvin, torques in N m.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

// The engine's torque at one speed, and how it answers the throttle there.
struct TorquePoint {
    float speed = 0, closed = 0, full = 0;  // rad/s; torque with the throttle closed and open
    // `base1` is the throttle to which the closed torque belongs, `base2` the power by which air pressure
    // counts.
    float base1 = 0.1f, base2 = 1;
    // Volume and mixture, whose product is the cylinders' filling, at 16 throttles from closed to open.
    std::array<float, 16> volumeFractions, mixtureFractions;
    bool hasFractions = false;  // the file gives fractions for this point

    TorquePoint() { volumeFractions.fill(1), mixtureFractions.fill(1); }
    // For a point without fractions of its own: the cylinders fill as far as the throttle opens.
    void FillByThrottle() {
        if (base1 >= 1) return;
        for (size_t i = 0; i < volumeFractions.size(); ++i)
            volumeFractions[i] = (float(i) / 15 - base1) / (1 - base1);
    }
};

// One speed of the table that the vehicle's engine runs on.
struct EngineCurvePoint {
    float user1 = 0, user2 = 0;    // free for the table's owner
    float closed = 0, excess = 0;  // torque with closed throttle, and what full throttle adds
    float base1 = 0, base2 = 0;
    std::array<uint8_t, 48> throttle{};  // throttle (0 to 255) for each of 48 steps of the cylinders'
                                         // filling, from closed to full
    std::array<std::pair<float, float>, 16> fractions{};  // volume, mixture
};

struct EngineDefinition {
    static constexpr size_t maxTorquePoints = 255, maxMixtureEffects = 64;
    static constexpr double highestSpeed = 10000;  // rad/s: no engine comes near it

    std::vector<TorquePoint> torquePoints;
    std::vector<std::pair<double, double>> FuelAirMixtureEffects;
    bool SpeedLimiter = true, OnboardStarter = true, RevLimitAvailable = true;
    // What each level of boost adds: rad/s to the rev limit, then shares to fuel consumption and to wear.
    std::array<double, 3> BoostEffects{};
    double BoostTorque = 0, BoostPower = 0;
    std::array<double, 3> RamCenter{0, 0.25, 1.5};
    double RamDraftMult = 1;
    std::array<double, 4> RamEffects{};
    double GeneralTorqueMult = 1, GeneralPowerMult = 1, GeneralEngineBrakeMult = 1, TorqueCurveShift = 1;
    double FuelConsumption = 0.000044, FuelEstimate = 1, FuelDensity = 0.74;  // l per N m rad, -, kg/l
    double EngineInertia = 0.1;                                               // kg m^2
    double IdleThrottle = 1;
    std::array<double, 2> IdleRPMLogic{100, 200};
    double LaunchEfficiency = 0;
    int LaunchVariables = 7;
    std::array<double, 2> LaunchRPMLogic{300, 400};
    double RevLimitLogic = 15.707963267948966, RevLimitHardTime = 0;
    std::array<double, 2> LifetimeEngineRPM{1750, 50};
    std::array<double, 2> LifetimeOilTemp{393.15, 4};
    double LifetimeAvg = 10000, LifetimeVar = 3600;  // s
    std::array<double, 3> StarterTiming{1.4, 0.4, 1.5}, ReferenceConditions{-1, -1, -1};
    std::array<double, 2> RamPressure{}, FuelAirMixtureTable{};
    double OptimumOilTemp = 373.15, CombustionHeat = 75, EngineSpeedHeat = 0.0017, OilMinimumCooling = 0.0007;
    std::array<double, 2> OilWaterHeatTransfer{0.0055, 0.000055};
    double WaterMinimumCooling = 0.002;
    std::array<double, 2> RadiatorCooling{0.00047, 0.00019};
    std::array<double, 3> EngineEmission{0, 0.6, 0}, EngineSound{0, 0.6, 0};

    struct Torque {
        double closed = 0, full = 0;
    };
    // Also fills `point`, when that is given and the engine has at least two torque points.
    Torque ComputeEngineTorque(double speed, double ram = 0, double boost = 0,
                               EngineCurvePoint* point = nullptr) const;
    // Speed of the last torque point, 0 without points.
    double GetTopCurveSpeed() const { return torquePoints.empty() ? 0 : double(torquePoints.back().speed); }
};

// The simplified engine's torque curve, sampled every 8 rad/s.
class EngineTorqueCurve {
  public:
    struct Sample {
        float closed = 0, excess = 0;
    };
    std::vector<Sample> samples;
    float torqueScale = 1, powerOffset = 0, boostTorque = 0, boostPower = 0;

    float Torque(float speed, float throttle, float boost, Sample& interpolated) const;
    float Torque(float speed, float throttle, float boost) const {
        Sample unused;
        return Torque(speed, throttle, boost, unused);
    }
};
