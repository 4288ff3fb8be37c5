// The full model's engine: what it gives at the crankshaft, the speeds that it keeps to, boost and starter.
// Speeds in rad/s, torques in N m.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "vehicledata/setup/garageparameter.h"

class EngineTorqueTable;
class GarageSetup;
struct EngineDefinition;

// The engine's torque, sampled every 8 rad/s.
struct HighDetailEngineCurve {
    struct Point {
        double closed = 0, gain = 0;  // closed throttle, and what full throttle adds
    };
    static constexpr double spacing = 8;
    std::vector<Point> points;
    double boostTorque = 1, boostPower = 0;  // factor and gain of the present boost level
    double ramTorque = 0, ramPower = 0;

    double Lookup(double speed, double throttle, double ram) const;
};

class CarEngine {
  public:
    CarEngine();
    ~CarEngine();
    void Setup(const EngineDefinition& definition, const GarageSetup& setup);
    void Reset();  // called when the car is released

    double speed = 0, torque = 0, inverseInertia = 0;
    double brakingMap = 0;  // throttle that stays open for each rad/s
    double revLimit = 0, limiterLow = 0, limiterHigh = 0, clampSpeed = 0;
    double idleLow = 0, idleHigh = 0, inverseIdleSpan = 0, idleThrottle = 0;

    // The torque at the engine's present speed. Over the rev limit the engine is cut off for a while.
    double FindTorque(double throttle, bool blown, double step);
    double GetSpeedLimited() const { return speed > 0 ? std::min(speed, clampSpeed) : 0; }

    // --- fuel and air -----------------------------------------------------------------------------
    double fuelFeed = 1;                                // 0 (starved) to 1
    double fuelInUse = 0;                               // factor of the consumption; unused without `table`
    double ramSpeed = 0;                                // m/s of the air that comes into its intake
    bool HasConditions() const { return bool(table); }  // its torque follows air and mixture
    // Factors by which boost and ram pressure raise fuel use and wear.
    double GetFuelFactor() const;
    double GetWearFactor() const;

    // --- boost ------------------------------------------------------------------------------------
    GarageParameter boostSetting;
    bool boostAvailable = false;  // whether the driver may change it
    int boostLevel = -1;          // the level in use
    void ApplyBoostLevel(int level);
    void ApplyMaxBoost();
    void ApplySelectedBoost();
    double GetBoostSpeed() const { return boostLevel * boostRevStep; }  // added to the rev limits

    // --- starter ----------------------------------------------------------------------------------
    static constexpr double stallShare = 128;  // an engine has stalled below idle speed / 128
    bool running = false;                      // switched on: it turns by itself, or may be started
    bool onboardStarter = false;
    double starterTime = 0, starterThreshold = 0;  // s left; at the threshold the engine is heard to catch
    void Start(bool instant);

  private:
    double TorqueAt(double atSpeed, double throttle, bool blown, bool live);

    HighDetailEngineCurve curve;
    std::unique_ptr<EngineTorqueTable> table;  // of engines with reference conditions
    double hardCutTime = 0, hardCutTimer = 0;  // s
    double boostTorque = 0, boostPower = 0;
    double boostRevStep = 0, boostFuelFactor = 0, boostWearFactor = 0;
    double ramFuelFactor = 0, ramWearFactor = 0;
    std::array<double, 3> starterTiming{};
};
