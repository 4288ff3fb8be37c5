// The smaller parts of the full model's car, each with a file of its own: anti-roll bars, brakes, steering
// and the fuel tank.
#pragma once

#include <array>

#include "physics/model.h"
#include "vehicledata/setup/garageparameter.h"

class GarageSetup;
class VehicleDefinition;
struct AntiSwayDefinition;

// An anti-roll bar, with the setting that the driver may change on the way.
struct AntiSwayBar {
    double motionFactor = 1;
    bool springBased = false, zeroDetaches = false, onboard = false;
    double base = 0, rateFactor = 0, ratePower = 0;
    GarageParameter setting;
    double rate = 0;  // N/m at the wheels

    void Setup(const AntiSwayDefinition& definition, const GarageParameter& chosen, double factor);
    void UpdateRate();                  // from the setting
    std::string FormatSetting() const;  // a spring rate or a diameter, in the player's units
};

struct CarBrakes {
    double pressure = 0, rearBias = 0;
    double frontHandbrakePressure = 0, rearHandbrakePressure = 0;
    double frontHandbrake = 0, rearHandbrake = 0;                // 0 to 1, as the driver pulls them
    double frontHandbrakeRelease = 2, rearHandbrakeRelease = 2;  // pull that frees the centre differential
    GarageParameter biasSetting;
    bool onboardBias = false;

    void Setup(const GarageSetup& setup, const VehicleDefinition& definition);
};

struct SteeringGear {
    struct Lock {
        double set = 0, maximum = 0, inverseMaximum = 0;  // rad, rad, 1/rad
        double current = 0, fraction = 0;                 // at the present speed; share of the maximum
        std::array<double, 2> rackTravel{};               // m at full lock, left and right
    } lock;
    struct Bar {
        pmModelBar* bar = nullptr;
        double restLength = 0;  // m
    };
    std::array<Bar, 2> bars;                  // left, right
    double torque = 0, scale = 0, ratio = 0;  // N on the rack, 1/(N m), m of rack for each rad
    double askedAngle = 0;                    // rad that the front wheels shall turn to the right

    void Steer(double steering);
    // The force in N with which a bar pushes or pulls, whichever of its bodies the model file names first.
    double GetBarForce(const pmModel& model, size_t side) const;
};

struct FuelTank {
    pmModelBody* body = nullptr;
    double fuel = 0, density = 0;                  // l, kg/l
    double consumption = 0, consumptionScale = 0;  // the scale is for one step
    Vec3d place;                                   // chassis frame
    double spring = 0, damping = 0;

    double FindMass() const;  // kg, by the fuel that is left
    void SetMass(double mass);
    void AddForces(pmModelBody& chassis);  // the fuel hangs in the car on a spring
};
