// The example car on flat ground: it must do what physics says a car does.
#include <gtest/gtest.h>

#include "../collision/terrain.h"
#include "support/dataroot.h"
#include "support/testcar.h"

namespace {

constexpr double gravity = 9.81;

class Drive : public testing::Test {
  protected:
    Drive() { MakeTrack(0); }
    void MakeTrack(double slope) {  // m of rise for each m ahead
        TriangleMeshBuilder builder;
        const auto point = [&](double x, double z) { return Vec3d(x, -z * slope, z); };
        const double size = 3000;
        builder.AddTriangle(point(-size, -size), point(size, -size), point(size, size), GroundAttributes());
        builder.AddTriangle(point(-size, -size), point(size, size), point(-size, size), GroundAttributes());
        TrackCollisionMesh.Clear();
        MakeGround(TrackCollisionMesh, builder);
        LayAsphalt();
    }
    DataRoot root;
};

double Weight(const TestCar& car) {
    double mass = 0;
    for (const pmModelBody& body : car.model.GetModel().bodies) mass += body.mass;
    return mass * gravity;
}

TEST_F(Drive, StandsStillOnItsWheels) {
    TestCar car;
    ASSERT_TRUE(car.built) << root.ReadTrace();
    car.Place({0, 0, 0});
    car.Run(2);
    const Vec3d place = car.model.GetReferencePointWorld();
    car.Run(10);
    EXPECT_LT((car.model.GetReferencePointWorld() - place).Length(), 0.001);
    const double weight = Weight(car);
    EXPECT_NEAR(weight / gravity, 610 + 25 * 0.74, 1);
    EXPECT_NEAR(car.TotalLoad(), weight, 0.002 * weight);
    EXPECT_NEAR(car.model.GetTireLoad(0), car.model.GetTireLoad(1), 5);
    const double rear = car.model.GetTireLoad(2) + car.model.GetTireLoad(3);
    EXPECT_NEAR(rear / weight, 0.56, 0.01);  // as its file says
    EXPECT_NEAR(place.y, 0, 0.005);          // and so high
}

TEST_F(Drive, HoldsOnASlopeByItsBrakesAlone) {
    MakeTrack(0.15);
    TestCar car;
    ASSERT_TRUE(car.built);
    car.model.Place({0, 0.01, 0}, {std::atan(0.15), 0, 0});
    car.controls.brake = 1;
    car.Run(2);
    const Vec3d place = car.model.GetReferencePointWorld();
    car.Run(5);
    EXPECT_LT((car.model.GetReferencePointWorld() - place).Length(), 0.01);
    car.controls.brake = 0;
    car.Run(2);  // rolls back as a body on wheels does, less some friction
    const double free = -gravity * std::sin(std::atan(0.15)) * 2;
    EXPECT_LT(car.Speed(), 0.75 * free);
    EXPECT_GT(car.Speed(), free);
}

TEST_F(Drive, CoastingLosesEnergy) {
    TestCar car;
    ASSERT_TRUE(car.built);
    car.Place({0, 0, 0});
    car.model.SetVelocity({0, 0, -40});
    car.controls.clutch = 1;
    double before = car.Speed();
    for (int i = 0; i < 10; ++i) {
        car.Run(0.5);
        EXPECT_LT(car.Speed(), before);
        before = car.Speed();
    }
    EXPECT_GT(before, 25);
    EXPECT_LT(std::fabs(car.model.GetReferencePointWorld().x),
              0.5);  // straight on, but for the engine's torque
}

TEST_F(Drive, TurnsWhereItIsSteered) {
    for (const double side : {1.0, -1.0}) {
        TestCar car;
        ASSERT_TRUE(car.built);
        car.Place({0, 0, 0});
        car.model.SetVelocity({0, 0, -15});
        car.controls.steering = float(0.2 * side);
        car.Run(1.5);
        // To the right is -x. The outer wheels carry more, and the tyres' push is m v^2 / r.
        const Vec3d velocity = car.model.GetVelocity();
        EXPECT_LT(velocity.x * side, 0);
        const int outer = side > 0 ? 0 : 1;
        EXPECT_GT(car.model.GetTireLoad(outer), 1.2 * car.model.GetTireLoad(outer ^ 1));
        const double yaw = car.model.GetAngularVelocity().y, speed = velocity.Length();
        const double lateral = speed * std::fabs(yaw);
        EXPECT_NEAR(car.model.GetAcceleration().Length(), lateral, 0.15 * lateral);
        EXPECT_GT(lateral, 3);
    }
}

}  // namespace
