// What the example car can do, as a stopwatch shows it: a light single-seater of 610 kg and 140 kW on slicks.
#include <gtest/gtest.h>

#include <numbers>

#include "../collision/terrain.h"
#include "support/dataroot.h"
#include "support/testcar.h"

namespace {

constexpr double gravity = 9.81;

double TimeTo100(TestCar& car) {
    car.Run(1);
    car.controls.throttle = 1;
    const double start = car.time;
    while (car.Speed() < 100 / 3.6 && car.time < start + 20) car.Step();
    return car.time - start;
}

double TopSpeed(TestCar& car) {
    car.model.SetVelocity({0, 0, -65});
    car.controls.throttle = 1;
    car.Run(15);
    return car.Speed() * 3.6;
}

// With a driver who feels the tyres: he eases off when a wheel locks.
double BrakingDistance(TestCar& car) {
    car.model.SetVelocity({0, 0, -105 / 3.6});
    car.Run(0.3);
    Vec3d start;
    for (bool measuring = false; car.Speed() > 0.2;) {
        if (!measuring && car.Speed() <= 100 / 3.6) {
            start = car.model.GetReferencePointWorld();
            measuring = true;
        }
        bool locking = false;
        for (int wheel = 0; wheel < 4; ++wheel)
            locking |= std::fabs(car.model.GetWheelSpin(wheel)) * 0.3 < 0.88 * car.Speed();
        car.controls.brake = std::clamp(car.controls.brake + (locking ? -0.02f : 0.005f), 0.f, 1.f);
        car.Step();
        if (car.time > 20) return NAN;
    }
    return (car.model.GetReferencePointWorld() - start).Length();
}

// Round a circle, faster and faster until the car no longer holds it. The highest lateral acceleration, in g.
template <int radius>
double Cornering(TestCar& car) {
    const Vec3d centre(-radius, 0, 0);
    double target = std::sqrt(1.1 * gravity * radius), best = 0, throttle = 0.2;
    car.model.SetVelocity({0, 0, -target});
    const double turn = std::atan(2.55 / radius) / (18 * std::numbers::pi / 180);
    for (double last = 0; car.time < 90; target += 0.4 * car.model.GetTimeStep()) {
        const double off = (car.model.GetReferencePointWorld() - centre).Length() - radius;
        const double speed = car.model.GetVelocity().Length();
        if (off > 2) break;
        if (car.time > 3) best = std::max(best, speed * speed / (radius + off) / gravity);
        const double drift = (off - last) / car.model.GetTimeStep();
        last = off;
        car.controls.steering = float(std::clamp(turn + 0.12 * off + 0.10 * drift, -1.0, 1.0));
        throttle = std::clamp(throttle + (target - speed) * 0.002, 0.0, 1.0);
        car.controls.throttle = float(std::clamp(throttle + 0.3 * (target - speed), 0.0, 1.0));
        car.Step();
    }
    return best;
}

// From the button to the next gear's drive.
double GearChange(TestCar& car) {
    car.model.SetVelocity({0, 0, -25});
    car.controls.throttle = 1;
    car.Run(1);
    const int gear = car.model.GetGear();
    const double start = car.time;
    car.controls.shiftUp = true;
    car.Step();
    car.controls.shiftUp = false;
    while ((car.model.GetGear() != gear + 1 || car.model.GetClutch() > 0.05) && car.time < start + 2)
        car.Step();
    return car.time - start;
}

TEST(ExampleCar, BehavesLikeALightRacingCar) {
    DataRoot root;
    TriangleMeshBuilder builder;
    const float size = 6000;
    builder.AddTriangle({-size, 0, -size}, {size, 0, -size}, {size, 0, size}, GroundAttributes());
    builder.AddTriangle({-size, 0, -size}, {size, 0, size}, {-size, 0, size}, GroundAttributes());
    TrackCollisionMesh.Clear();
    MakeGround(TrackCollisionMesh, builder);
    LayAsphalt();

    struct Figure {
        const char* name;
        double (*measure)(TestCar&);
        double lowest, highest;
    };
    constexpr Figure figures[] = {
        {"s to 100 km/h", TimeTo100, 3.5, 4.8},
        {"km/h at the most", TopSpeed, 220, 255},
        {"m to stop from 100 km/h", BrakingDistance, 22, 32},
        {"g on a radius of 20 m", Cornering<20>, 1.3, 1.7},
        {"g on a radius of 50 m", Cornering<50>, 1.4, 1.8},
        {"g on a radius of 100 m", Cornering<100>, 1.5, 2.1},
        {"s to change up", GearChange, 0.03, 0.15},
    };
    for (const Figure& figure : figures) {
        playerFile->shiftMode.SetClamped(figure.measure == GearChange ? 0 : 3);
        playerFile->autoClutch.SetClamped(1);
        TestCar car;
        ASSERT_TRUE(car.built) << root.ReadTrace();
        car.model.ApplyDriverAids();
        car.Place({0, 0, 0});
        car.model.StartEngine(true);
        const double value = figure.measure(car);
        EXPECT_TRUE(value >= figure.lowest && value <= figure.highest) << value << ' ' << figure.name;
    }
}

}  // namespace
