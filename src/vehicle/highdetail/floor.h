// The floor of the full model's car: where it touches the ground, and where the jacks lift it.
#pragma once

#include <array>
#include <optional>

#include "vehicle/groundpoint.h"

class GarageSetup;
class Vehicle;
class VehicleDefinition;
class pmModelBody;

class CarFloor {
  public:
    static constexpr size_t pointCount = 12;
    struct Point {
        Vec3d place;                               // chassis frame
        const TerrainMaterial* surface = nullptr;  // null: no ground below
        double height = 0, restHeight = 0;         // m above the ground
    };
    std::array<Point, pointCount> points;  // the first four below the wheels

    // The middles of the axles are in the chassis frame. `centreHeight` is how far the floor lies below the
    // centre of mass.
    void Setup(const GarageSetup& setup, const VehicleDefinition& definition, const Vec3d& frontAxle,
               const Vec3d& rearAxle, double centreHeight);
    void AddForces(pmModelBody& chassis, Vehicle* vehicle);
    // Lifts the car's corners by these heights (m), on springs that serve as jacks. All 0 lets the car go.
    void SetAnchors(const pmModelBody& chassis, const std::array<double, 4>& heights);

  private:
    void PressOnGround(Point& point, pmModelBody& chassis, Vehicle* vehicle) const;

    double stiffness = 0, damping = 0, friction = 0;  // the first two negative
    bool anchored = false;
    std::array<Vec3d, 4> anchors;  // world
};

// Finds the ground below a point of the chassis. The search begins a little above the point.
[[nodiscard]] std::optional<GroundPoint> FindGroundBelowChassis(const Vec3d& point);
