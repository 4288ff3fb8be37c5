// The blocks that the vehicle models are made of.
#include <gtest/gtest.h>

#include <cfloat>

#include "vehicle/advancedvehiclemodelbase.h"
#include "vehicle/highdetail/aeroelement.h"
#include "vehicle/highdetail/springdamper.h"
#include "vehicle/loadsensitivity.h"
#include "vehicle/vehiclegeometry.h"
#include "vehicledata/definition/vehicledefinition.h"

namespace {

TEST(VehicleModel, TheBaseAnswersNeutrally) {
    AdvancedVehicleModelBase none;
    none.SetFuel(5);
    EXPECT_EQ(none.GetFuel(), 0);
    EXPECT_EQ(none.GetOrientation(), Matrix33d());
    EXPECT_EQ(none.GetVelocity(), Vec3d());
    uint16_t samples[] = {7, 7, 7};
    none.GetTireContactSamples(0, 0, std::span(samples, 2));
    EXPECT_EQ(samples[1], 0);
    EXPECT_EQ(samples[2], 7);
    EXPECT_EQ(none.GetPackedState(), PackedVehicleState{});
}

TEST(VehicleGeometry, SegmentsCrossTrianglesFromTheFront) {
    const Vec3d a(0, 0, 0), b(0, 0, 1), c(1, 0, 0);  // the triangle's front looks up
    const auto hit = IntersectSegmentTriangle(a, b, c, {0.25, 1, 0.25}, {0.25, -1, 0.25});
    ASSERT_TRUE(hit);
    EXPECT_EQ(hit->point, Vec3d(0.25, 0, 0.25));
    EXPECT_EQ(hit->normal, Vec3d(0, 1, 0));
    EXPECT_FALSE(IntersectSegmentTriangle(a, b, c, {0.25, -1, 0.25}, {0.25, 1, 0.25}));  // from behind
    EXPECT_FALSE(IntersectSegmentTriangle(a, b, c, {0.25, 0, 0.25}, {0.25, -1, 0.25}));  // begins on it
    EXPECT_TRUE(IntersectSegmentTriangle(a, b, c, {0.25, 1, 0.25}, {0.25, 0, 0.25}));    // ends on it
    EXPECT_FALSE(IntersectSegmentTriangle(a, b, c, {0.5, 1, 0}, {0.5, -1, 0}));          // on an edge
}

TEST(VehicleGeometry, LinesMeetInTheHorizontalPlane) {
    EXPECT_FLOAT_EQ(IntersectLinesXZ({1, 9, 1}, {0, 9, 0}, {2, 0, 0}, {0, 0, 1}), 2);
    EXPECT_FLOAT_EQ(IntersectLinesXZ({0, 0, 1}, {3, 0, 0}, {0, 0, 0}, {2, 0, 0}), 1.5f);
    EXPECT_EQ(IntersectLinesXZ({0, 1, 0}, {0, 0, 0}, {1, 0, 0}, {0, 0, 1}), FLT_MAX);
    EXPECT_EQ(IntersectLinesXZ({1, 0, 1}, {0, 0, 0}, {1, 0, 0}, {2, 0, 2}), FLT_MAX);
}

TEST(LoadSensitivity, FallsToItsEndAndStays) {
    LoadSensitivityCurve curve;
    ASSERT_TRUE(curve.Fit(5000, 1, 0.0001, 0.6));  // the slope's sign doesn't matter
    EXPECT_DOUBLE_EQ(curve.At(0), 1);
    EXPECT_NEAR(curve.At(1) - 1, -0.0001, 1e-7);
    EXPECT_NEAR(curve.At(2500), 0.7375, 1e-12);
    EXPECT_NEAR(curve.At(9000), 0.6, 1e-12);
    EXPECT_FALSE(curve.Fit(0, 1.2, 0.0001, 0.6));
    EXPECT_EQ(curve.At(100), 1.2);
    LoadSensitivityCurveF single;
    ASSERT_TRUE(single.Fit(-0.0001f, 1.3f, 5000));  // a sensitivity above 1 counts as 1
    EXPECT_NEAR(single.At(5000), 1, 1e-5);
}

TEST(SpringDamper, PushesByItsSpringDampersAndStops) {
    SpringDefinition definition;
    definition.BumpTravel = 0.02, definition.ReboundTravel = -0.05;
    definition.BumpStopSpring = 100000, definition.BumpStopDamper = 1000;
    definition.BumpStage2 = 0.1, definition.ReboundStage2 = -0.1;
    SpringSettings settings;
    settings.rate = 50000;
    settings.slowBump = 4000, settings.fastBump = 2000;
    settings.slowRebound = 6000, settings.fastRebound = 3000;
    settings.rideHeight = 0.03, settings.offset = 0.04;  // the bump stop is at 0.09, the rebound stop at 0.02
    SpringDamperUnit unit;
    ASSERT_TRUE(unit.Setup(1, settings, definition));
    EXPECT_DOUBLE_EQ(unit.Force(0.05, 0), 2500);
    EXPECT_DOUBLE_EQ(unit.Force(0.05, 0.05), 2500 + 200);
    EXPECT_DOUBLE_EQ(unit.Force(0.05, 0.3), 2500 + 400 + 400);  // beyond the knee half as steep
    EXPECT_DOUBLE_EQ(unit.Force(0.05, -0.3), 2500 - 600 - 600);
    EXPECT_DOUBLE_EQ(unit.Force(0.1, 0), 5000 + 1000);
    // The bump stop gives no force, since its damper would pull.
    EXPECT_DOUBLE_EQ(unit.Force(0.1, -2), 5000 - 600 - 1.9 * 3000);
    EXPECT_NEAR(unit.Force(0.01, 0), 500 - 1000, 1e-9);
    EXPECT_FALSE(SpringDamperUnit().Setup(1, {}, {}));

    definition.stiffnessTable = {0, 1000, 3000};  // from 0, every centimetre
    definition.StiffnessTableParams = {0, 0.01};
    ASSERT_TRUE(unit.Setup(1, settings, definition));
    EXPECT_NEAR(unit.Force(0.025, 0), 4000, 1e-9);  // beyond the table its last line goes on
    // As in a car that is about to be stopped, because its motion is no number.
    EXPECT_TRUE(std::isnan(unit.Force(NAN, 0)));
}

TEST(AeroElement, ForcesFollowTheAir) {
    AeroSurface surface;
    surface.directions[AeroSurface::Fore] = {0, -2, 0.5};
    surface.directions[AeroSurface::Aft] = {0, 0, -0.8};
    surface.Rot = {1, 2, 3};
    AeroBody body;
    body.Set(surface);
    const auto ahead = body.Compute({1, -1, 0}, {0, 0, -10}, -8);
    EXPECT_EQ(ahead.force, Vec3d(0, -2 * 64, 0.5 * 100));  // downforce and drag
    EXPECT_EQ(ahead.torque, Vec3d(-1, 2, 0));              // against the turning
    EXPECT_EQ(body.Compute({}, {0, 0, 10}, 8).force.z, -80);
    EXPECT_EQ(body.Compute({}, {}, 0).force, Vec3d());

    AeroYawCurve yaw;
    yaw.Set({0.5, 0.2, 1.1});
    EXPECT_DOUBLE_EQ(yaw.Factor(0, -10), 1);
    EXPECT_NEAR(yaw.Factor(10, 0), 0.5, 1e-12);  // air from the side counts only by its share
    yaw.Set({0, 0.2, 1.1});
    EXPECT_NEAR(yaw.Factor(std::sin(0.2), -std::cos(0.2)), 1.1, 1e-12);
    EXPECT_NEAR(yaw.Factor(std::sin(0.4), -std::cos(0.4)), 1, 1e-12);
}

}  // namespace
