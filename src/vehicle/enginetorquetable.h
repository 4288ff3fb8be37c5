// The torque table of engines that are described with reference conditions: their torque follows the air's
// density, the ram pressure and the mixture.
#pragma once

#include <vector>

#include "vehicledata/definition/enginedefinition.h"

class EngineTorqueTable {
  public:
    // Builds the table for speeds up to the maximum, in rad/s.
    void Build(const EngineDefinition& engine, double maximumSpeed);

    struct Values {
        double throttle = 0, air = 0, fuel = 0;  // throttle opening, and the air and fuel taken in
        double closed = 0, excess = 0;           // N m with a closed throttle, and what an open one adds
    };
    // The torque in N m at a speed of at least 0. The ram speed is that of the air into the engine, in m/s.
    // With `throttleMap` the throttle is the pedal's position, which the engine's map turns into an opening.
    double Evaluate(double speed, bool throttleMap, double throttle, double ramSpeed, double mixture,
                    Values* values = nullptr) const;
    // The torque at a usual racing speed of the car and with a full mixture, from values that `Build` has
    // worked out.
    double Lookup(double speed, double throttle) const;

  private:
    struct Place {
        const EngineCurvePoint *lower, *upper;
        double share;
        double Blend(double a, double b) const { return a + (b - a) * share; }
    };
    Place Find(double speed) const;
    double MapThrottle(const Place& place, double throttle) const;
    double MixtureEffect(double mixture) const;

    double inversePressure = 1 / 101325.0, inverseDensity = 1 / 1.225;  // 1/Pa, m3/kg
    std::vector<EngineCurvePoint> rows;                                 // every 8 rad/s
    std::array<double, 2> ramPressure{};
    double mixtureThreshold = 0, inverseMixtureSpan = 0;
    std::vector<double> mixtureEffects;
};
