// The steps in which a vehicle's simplified model is derived from its files, in their order.
#pragma once

#include <array>

#include "foundation/vector.h"

class GarageSetup;
class Vehicle;
class VehicleDefinition;

class SimplifiedSetup {
  public:
    SimplifiedSetup(Vehicle& vehicle, const GarageSetup& garageSetup,
                    const VehicleDefinition& vehicleDefinition)
        : car(vehicle), setup(garageSetup), definition(vehicleDefinition) {}

    // Steps of setup_chassis.cpp.
    void AttachPlugins();
    void PlaceWheels();
    void FitTyres();
    void FindCentreOfMass();
    void SetUpSuspension();
    void SetUpMasses();
    void SetUpAxles();
    // Steps of setup_drive.cpp.
    void SetUpEngine();
    void SetUpGearbox();
    void SetUpDifferential();
    void SetUpBrakes();
    // Steps of setup_aerodynamics.cpp.
    void SetUpAero();
    void PlaceParts();

  private:
    struct Unsprung {
        float mass = 0, height = 0;  // kg; m, in the graphics' axes
    };
    Unsprung MeasureUnsprungParts();
    void SetUpWheel(size_t i, float springRate);
    float GetRideHeight(bool front) const;  // m, as set up
    Vec3 GetAxleCentre(bool front) const;   // on the floor's level
    Vec3 FromAxle(const Vec3d& point, bool front) const { return GetAxleCentre(front) + Vec3(point); }
    std::array<float, 2> SettleRideHeights(const std::array<float, 2>& heights) const;
    void SumAeroForces(const std::array<float, 2>& heights);

    Vehicle& car;
    const GarageSetup& setup;
    const VehicleDefinition& definition;
    float floorLevel = 0;                      // m: y of the floor, in the graphics' axes
    std::array<float, 4> staticDeflections{};  // m
    float peakTorque = 0, closedAtPeak = 0;    // N m of the engine with open and closed throttle
};
