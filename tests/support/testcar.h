// The example car on its wheels, without a window: on the ground that the test has made, driven by its
// controls.
#pragma once

#include "examplecar.h"
#include "game/settings/plrfile.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "world/specialfx.h"

// Where the example car's graphics have its parts.
inline Vehicle::GraphicsLayout ExampleCarGraphics() {
    Vehicle::GraphicsLayout graphics;
    graphics.wheels = {
        Vec3{0.76f, 0.30f, -1.30f}, {-0.76f, 0.30f, -1.30f}, {0.76f, 0.30f, 1.25f}, {-0.76f, 0.30f, 1.25f}};
    graphics.bodyLeft = 0.6f, graphics.bodyRight = -0.6f;
    graphics.bodyBottom = 0.04f;
    graphics.eyePoint = {0, 0.75f, 0.25f};
    return graphics;
}

// Dry asphalt everywhere.
inline void LayAsphalt() {
    TerrainMaterial asphalt;
    asphalt.dryGrip = 1;
    asphalt.collisionFriction = 0.5f;
    specialFX->materials = {asphalt};
}

class TestCar {
  public:
    ExampleCar files;
    HighDetailVehicle model;
    VehicleControls controls;
    bool built = false;

    explicit TestCar(bool oldTireModel = true) {
        playerFile->oldTireModel.SetClamped(oldTireModel);
        built = files.isRead && model.Build(files.setup, files.definition, ExampleCarGraphics());
        model.SetControls(&controls);
    }
    // Stands the car on its wheels at that place, looking along -z.
    void Place(const Vec3d& ground, double heading = 0) {
        constexpr double above = 0.005;  // m
        PlaceOrigin(ground + Vec3d(0, above, 0), {0, heading, 0});
    }
    // Places the car by the origin of its graphics, which lies on the ground when the car is at rest.
    void PlaceOrigin(const Vec3d& origin, const Vec3d& angles) {
        Matrix33d orientation;
        orientation.SetEuler(angles);
        model.Place(origin - orientation * (model.GetBodyOrigin() - model.GetReferencePoint()), angles);
    }
    Vec3d Origin() const {
        return model.GetReferencePointWorld() +
               model.GetOrientation() * (model.GetBodyOrigin() - model.GetReferencePoint());
    }
    void Step() {
        time += model.GetTimeStep();
        model.Step(time, true);
    }
    void Run(double seconds) {
        for (const double end = time + seconds; time < end;) Step();
    }
    double Speed() const { return -Dot(model.GetVelocity(), model.GetOrientation().Column(2)); }
    double TotalLoad() const {
        double sum = 0;
        for (int wheel = 0; wheel < 4; ++wheel) sum += model.GetTireLoad(wheel);
        return sum;
    }
    double time = 0;
};
