// The [Realtime] section of a tyre file: bristles, friction and heat of the rigid-ring tyre.
#pragma once

#include <array>
#include <numbers>
#include <vector>

#include "tyre/quasistatic/breakpointtable.h"

// A hill: level, rising to a peak, falling, and level again, without a kink.
class FrictionCurve {
  public:
    using Points = std::array<double, 6>;  // x and y of the start, the peak and the end

    explicit FrictionCurve(const Points& p, double xScale = 1)
        : split(p[2] * xScale),
          left(p[0] * xScale, p[1], split, p[3]),
          right(p[4] * xScale, p[5], split, p[3]) {}
    // A curve over a speed. The points give the speed's common logarithm as x, while `Evaluate` takes its
    // natural logarithm.
    static FrictionCurve OverSpeed(const Points& p) { return FrictionCurve(p, std::numbers::ln10); }

    double Evaluate(double x) const {
        if (x < split) return x <= left.x ? left.y : left.At(x);
        return x >= right.x ? right.y : right.At(x);
    }

  private:
    struct Side {
        double x, y, quadratic = 0, cubic = 0;

        Side(double endX, double endY, double peakX, double peakY) : x(endX), y(endY) {
            const double run = peakX - x, rise = peakY - y;
            if (run == 0) return;
            quadratic = 3 * rise / (run * run);
            cubic = -2 * rise / (run * run * run);
        }
        double At(double at) const { return y + (quadratic + cubic * (at - x)) * (at - x) * (at - x); }
    };
    double split;
    Side left, right;
};

struct RigidRingRealtimeParameters {
    struct Bristle {
        double lateral, normal, longitudinal;
    };
    Bristle bristleSpring{24000, 12500, 31500};  // N/m
    Bristle bristleDamper{0.5, 0.2, 0.5};        // N s/m
    double bristleLength = 0.2;                  // m
    double maxRadiusWithExtension = 0.375;       // m
    std::array<double, 2> sizeMultiplier{1, 1};  // of width and radius

    std::array<double, 4> ringMassInertia{};  // kg, kg m2; 0: a usual value
    // Shares of critical damping: for shifts, then for turns.
    std::array<double, 6> ringDamper{0.2, 0.2, 0.2, 0.2, 0.2, 0.2};

    // --- friction ---
    double staticBaseCoefficient = 0, slidingBaseCoefficient = 0;  // 0: the car's value is taken
    double marbleEffectOnEffectiveLoad = -0.125;
    double terrainWeightOnContactTemperature = 0.1;
    double staticRoughnessEffect = -0.2;
    // Warm rubber behaves like cold rubber that slides more slowly. These constants say how much more slowly.
    struct {
        double glassTemperature = 243.15, offset = 50, c1 = -8.86, c2 = 51.5;
    } wlf;
    enum Mechanism { sticking, adhesion, microDeformation, macroDeformation };
    std::array<double, 4> grooveEffects{0.2, 0.2, 0.15, 0.1}, dampnessEffects{-0.25, -0.25, -0.2, -0.15};
    std::array<FrictionCurve, 4> curves{FrictionCurve({173, 0.6, 373, 1.15, 673, 0.6}),  // by temperature, K
                                        FrictionCurve::OverSpeed({-9.2, 0.4, -5.2, 1.7, -1.2, 0.2}),
                                        FrictionCurve::OverSpeed({-5.2, 0.3, -1.2, 1.8, 1.8, 0.3}),
                                        FrictionCurve::OverSpeed({-1.2, 0.2, 1.8, 2.0, 4.8, 0.4})};
    // Friction falls with the contact pressure: by a power, or by a table.
    struct PressurePower {
        double exponent = -0.075, reference = 5000, maximum = 500000;  // no unit; Pa; Pa
        bool normalise = true;
    } pressurePower;
    struct PressureTable {
        bool chosen = false;
        double spacing = 75000, startSlope = 0, endSlope = 0;
        std::array<double, 8> entries{1, 1, 1, 1, 1, 1, 1, 1};
    } pressureTable;
    double abrasion = 1e-10;  // m3/J

    // --- heat ---
    double thermalDepthAtSurface = 0.0001, thermalDepthBelowSurface = 0.0004;  // m
    // The shares of the dampers' work that warm the rubber.
    struct {
        double sidewall = 0, carcass = 0, tread = 0;
    } dampingHeatEnergy;
    struct Convection {
        double still = 10, moving = 5, exponent = 0.6;  // W/(m2 K): still + moving * speed ^ exponent
    } internalGasHeatTransfer, externalGasHeatTransfer;
    std::array<double, 2> groundContactConductance{300, 0};  // W/(m2 K); the second has no use
    double emissivity = 0.9;
    struct {
        double temperature = 700, coefficient = 0.07, most = 17;
    } ignition;

    static constexpr double gasMolarMass = 0.02897;  // kg/mol
    BreakpointTable gasTemperatures;                 // K
    std::vector<double> gasSpecificHeats;            // J/(kg K) at constant volume

    void SetDefaults() { *this = RigidRingRealtimeParameters(); }
};
