/*
 * Checks how pmRigidBody moves and how its setters treat motion already present. Angular velocity
 * and momentum are stored separately, so a test that writes the velocity calls
 * UpdateAngularMomentum before anything relies on the momentum. A step is IntegrateVelocity
 * followed by IntegratePosition.
 */
#include "physics/rigidbody.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

using pTavik::pmRigidBody;

TEST(RigidBody, FreeBodiesKeepMomentumAndEnergy) {
    pmRigidBody wheel;
    wheel.SetMass(20);
    wheel.SetInertia({0.9, 0.65, 0.65});
    wheel.angularVelocity = {350, 3, 0};  // rad/s: fast, and not quite about its axle
    wheel.velocity = {1, 2, 3};
    wheel.UpdateAngularMomentum();
    const double energy = wheel.KineticEnergy();
    const Vec3d momentum = wheel.angularMomentum;
    constexpr int steps = 60 * 400;
    for (int i = 0; i < steps; ++i) {
        wheel.IntegrateVelocity(0.0025);
        wheel.IntegratePosition(0.0025);
    }
    EXPECT_EQ(wheel.angularMomentum, momentum);
    EXPECT_NEAR(wheel.KineticEnergy() / energy, 1, 1e-3);
    // The first column of the orientation is where the axle points.
    EXPECT_GT(std::fabs(wheel.orientation.Column(0).x), 0.99);  // the wheel does not tumble
    EXPECT_LT((wheel.position - Vec3d(60, 120, 180)).Length(), 1e-9);
}

TEST(RigidBody, SettersKeepWhatTheySay) {
    pmRigidBody body;
    body.SetName("hub");
    body.SetInertia({1, 2, 4});
    body.angularVelocity = {1, 1, 1};
    body.UpdateAngularMomentum();
    body.velocity = {0, 0, -5};

    // This setter keeps the angular velocity and recomputes the momentum. The next one keeps the
    // momentum, so the velocity becomes (2 / 1, 2 / 2, 2 / 4).
    body.SetInertia({2, 2, 2});
    EXPECT_EQ(body.angularMomentum, Vec3d(2, 2, 2));
    body.SetInertiaKeepMomentum({1, 2, 4});
    EXPECT_EQ(body.angularVelocity, Vec3d(2, 1, 0.5));

    Matrix33d left;
    left.SetEuler(0, 1.5707963267948966, 0);
    pmRigidBody turned;
    turned.Assign(body);
    EXPECT_EQ(turned.name, "");
    turned.SetOrientation(left);  // the body looks to -x, and now moves there
    EXPECT_LT((turned.velocity - Vec3d(-5, 0, 0)).Length(), 1e-12);
    EXPECT_LT((left.TransposeTimes(turned.angularVelocity) - body.angularVelocity).Length(), 1e-12);
    // Unlike SetOrientation, SetPose leaves velocity and momentum as they are in the world.
    body.SetPose(left, {1, 0, 0});
    EXPECT_EQ(body.velocity, Vec3d(0, 0, -5));
    EXPECT_EQ(body.angularMomentum, Vec3d(2, 2, 2));
    EXPECT_LT((body.WorldToLocalPoint({0, 0, 0}) - Vec3d(0, 0, -1)).Length(), 1e-12);
}

TEST(RigidBody, InfiniteMassHoldsStill) {
    constexpr double infinity = std::numeric_limits<double>::infinity();
    pmRigidBody world;
    world.SetMass(infinity);
    world.SetInertia({infinity, infinity, infinity});
    // Dividing this force by the infinite mass would give NaN, as would infinite mass times zero
    // speed in the energy. The comparisons below would then fail.
    world.force = {0, -infinity, 0};
    world.torque = {5, 0, 0};
    world.IntegrateVelocity(0.01);
    world.IntegratePosition(0.01);
    EXPECT_EQ(world.position, Vec3d());
    EXPECT_EQ(world.orientation, Matrix33d());
    EXPECT_EQ(world.KineticEnergy(), 0);
}

}  // namespace
