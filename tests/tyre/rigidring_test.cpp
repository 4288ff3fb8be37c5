// What a tyre engineer expects of a tyre, shown by the Wren's front tyre on the test machine.
#include <gtest/gtest.h>

#include "../collision/terrain.h"
#include "foundation/smartfile.h"
#include "support/dataroot.h"
#include "tirerig.h"
#include "world/specialfx.h"
#include "world/weather/weather.h"

namespace {

constexpr double degree = std::numbers::pi / 180;

TireRig Rolling(double load) {
    TireRig rig;
    rig.speed = 25;
    rig.Load(load);
    return rig;
}

TireRig::Loads Slipping(TireRig rig, double degrees, double ratio = 0) {
    rig.slipAngle = degrees * degree, rig.slipRatio = ratio;
    return rig.Run(0.16);
}

TEST(RigidRingTest, LoadRisesWithDeflectionAndPressure) {
    const auto load = [](double height, double pressure) {
        TireRig rig(pressure);
        rig.deflection = rig.tire.GetRadius() - height;
        return rig.Run(0.15).force.y;
    };
    EXPECT_NEAR(load(0.31, 140000), 0, 5);
    EXPECT_GT(load(0.295, 140000), 250);
    EXPECT_GT(load(0.29, 140000), 2 * load(0.295, 140000));
    EXPECT_GT(load(0.29, 190000), 1.04 * load(0.29, 110000));
}

TEST(RigidRingTest, SideForceHasOnePeakThatComesLaterUnderLoad) {
    std::vector<double> peakAngles, peakFrictions;
    for (const double load : {1000, 4000}) {
        const TireRig rig = Rolling(load);
        std::vector<double> forces;
        for (double angle = 1; angle <= 14; ++angle) forces.push_back(-Slipping(rig, angle).force.x);
        const auto peak = std::ranges::max_element(forces);
        EXPECT_TRUE(std::is_sorted(forces.begin(), peak));
        EXPECT_TRUE(std::is_sorted(peak, forces.end(), std::greater()));
        EXPECT_LT(forces.back(), *peak);
        EXPECT_NEAR(Slipping(rig, -3).force.x, forces[2], 0.01 * load);
        peakAngles.push_back(double(peak - forces.begin()));
        peakFrictions.push_back(*peak / load);
    }
    EXPECT_GT(peakAngles[1], peakAngles[0]);
    EXPECT_LT(peakFrictions[1], peakFrictions[0]);
}

TEST(RigidRingTest, TheAligningMomentRestoresThenFallsAway) {
    const TireRig rig = Rolling(2500);
    // The slip is towards +x.
    const auto restoring = [&](double angle) { return -Slipping(rig, angle).torque.y; };
    EXPECT_GT(restoring(0.5), 5);
    EXPECT_GT(restoring(1.5), restoring(0.5));
    EXPECT_LT(restoring(4), 0.5 * restoring(1.5));
}

TEST(RigidRingTest, BrakingAndCorneringShareTheGrip) {
    const TireRig rig = Rolling(2500);
    const Vec3d turning = Slipping(rig, 5).force, braking = Slipping(rig, 0, -0.08).force;
    const Vec3d both = Slipping(rig, 5, -0.08).force;
    EXPECT_LT(-both.x, 0.8 * -turning.x);
    EXPECT_LT(both.z, 0.8 * braking.z);
    EXPECT_NEAR(std::hypot(both.x, both.z), braking.z, 0.1 * braking.z);
}

TEST(RigidRingTest, SlidingHeatsAndWearsRollingCools) {
    TireRig rig = Rolling(3000), still = rig;
    const RigidRingTire::Readings fresh = rig.tire.GetReadings();
    EXPECT_GT(fresh.gripUsed, 0.9);
    rig.slipAngle = still.slipAngle = 15 * degree;
    rig.Run(6);
    const RigidRingTire::Readings slid = rig.tire.GetReadings();
    EXPECT_GT(slid.treadTemperatures[1], fresh.treadTemperatures[1] + 30);
    EXPECT_GT(slid.carcassTemperature, fresh.carcassTemperature);
    EXPECT_LT(slid.wear, 0.99);
    EXPECT_LT(slid.gripUsed, 0.2);
    EXPECT_NEAR(slid.slideSpeed, 25 * std::tan(15 * degree), 0.5);
    rig.slipAngle = 0;
    rig.Run(3);
    EXPECT_LT(rig.tire.GetReadings().treadTemperatures[1], slid.treadTemperatures[1] - 20);
    EXPECT_NEAR(rig.tire.GetReadings().wear, slid.wear, 0.001);

    still.tire.thermodynamics = false;
    still.Run(0.3);
    EXPECT_NEAR(still.tire.GetReadings().treadTemperatures[1], fresh.treadTemperatures[1], 0.5);
    EXPECT_EQ(still.tire.GetReadings().gasPressure, fresh.gasPressure);
}

TEST(RigidRingTest, ALockedWheelSmokesAndGetsAFlatSpot) {
    TireRig rig = Rolling(3000);
    rig.slipRatio = -1;
    rig.Run(1);
    EXPECT_GT(rig.tire.GetReadings().smoke, 0.3);
    std::vector<double> worn;
    for (int node = 3; node < RigidRingTire::nodeCount; node += 7)
        worn.push_back(rig.tire.GetNodeSample(node).worn);
    std::ranges::sort(worn);
    EXPECT_GT(worn.back(), 0.1);
    EXPECT_LT(worn[55], 0.005);
}

TEST(RigidRingTest, OnlyTheTreadItselfNeedsDepthToWear) {
    const DataRoot root;
    const std::string text = *ReadTextFile(ExampleCarFile("wren_front.tgm"));
    const struct {
        const char *from, *depth;
        bool rolls;
    } cases[] = {{"TreadDepth=0.0", "0", false},      // no tread anywhere
                 {"TreadDepth=0.002", "0", true},     // no tread on the shoulders
                 {"TreadDepth=0.0", "0.011", true}};  // a tread as thick as the tyre
    for (const auto& [from, depth, rolls] : cases) {
        std::string changed = text;
        for (size_t at = 0; (at = changed.find(from, at)) != std::string::npos; ++at)
            changed.replace(at, changed.find('\n', at) - at, std::string("TreadDepth=") + depth);
        root.Write("own.tgm", changed);
        TireRig rig(140000, 353, "own.tgm");
        ASSERT_EQ(rig.tire.IsLoaded(), rolls) << root.ReadTrace();
        if (!rolls) continue;
        rig.speed = 30;
        rig.Load(3000);
        rig.slipAngle = 4 * degree;
        rig.Run(3);
        EXPECT_NEAR(rig.tire.GetReadings().treadTemperatures[1], 353, 60) << from;
        EXPECT_LT(rig.tire.GetNodeSample(3).worn, 0.1) << from;
    }
    EXPECT_NE(root.ReadTrace().find("needs a TreadDepth"), std::string::npos);
}

TEST(RigidRingTest, TheGasFollowsTheCarcassAndItsPressureTheGas) {
    TireRig resting(140000, 298.15);
    resting.Run(1);
    EXPECT_NEAR(resting.tire.GetReadings().gasPressure, 241325, 5);
    EXPECT_NEAR(resting.tire.GetReadings().treadTemperatures[0], 298.15, 0.01);

    TireRig rig(140000, 298.15);
    rig.speed = 40;
    rig.Load(4000);
    rig.slipAngle = 8 * degree;
    const RigidRingTire::Readings cold = rig.tire.GetReadings();
    rig.Run(25);
    const RigidRingTire::Readings warm = rig.tire.GetReadings();
    EXPECT_GT(warm.gasTemperature, cold.gasTemperature + 2);
    // The tyre's cavity grows a little with the pressure, so the two ratios are not quite equal.
    const double warming = warm.gasTemperature / cold.gasTemperature;
    EXPECT_NEAR(warm.gasPressure / cold.gasPressure, warming, 0.1 * (warming - 1));
}

TEST(RigidRingTest, TakesNewAirAndWearFromOutside) {
    TireRig rig;
    rig.tire.Inflate(50000, 353);
    rig.tire.SetWear(0.4);
    rig.Run(0.1);
    EXPECT_NEAR(rig.tire.GetReadings().gasPressure, 50000 + 101325, 2000);
    EXPECT_NEAR(rig.tire.GetReadings().wear, 0.4, 0.02);
}

TEST(RigidRingTest, PressureSensitivityFollowsItsPowerOrItsTable) {
    const auto power = PressureSensitivityCurve::FromPower({-0.25, 40000, 500000, true});
    for (const float pressure : {0.f, 2e4f, 1e5f, 4.9e5f, 5.1e5f})
        EXPECT_NEAR(power.Evaluate(pressure), std::pow(1 + pressure / 40000, -0.25), 0.003) << pressure;
    EXPECT_LT(power.Evaluate(2e6), power.Evaluate(1e6));
    const auto table = PressureSensitivityCurve::FromTable({true, 1000, 0, 0, {1, 2, 3, 4, 5, 4, 3, 2.5}});
    EXPECT_NEAR(table.Evaluate(2500), 4, 1e-4);
    EXPECT_NEAR(table.Evaluate(1e6), 2.5, 1e-4);
}

TEST(RigidRingTest, GripIsThatOfTheGroundAndWhatLiesOnIt) {
    const DataRoot root;
    specialFX->materials.resize(2);
    specialFX->materials[0].dryGrip = 1, specialFX->materials[1].dryGrip = 0.5;
    const auto friction = [](uint8_t surface, std::array<uint8_t, 4> road) {
        CollisionTriangleAttributes attributes = GroundAttributes(surface);
        attributes.flags |= CollisionTriangleAttributes::wetRoad;
        std::ranges::fill(attributes.surfaceCells, 0);
        weather->roadCells = {road};
        TriangleMeshBuilder builder;
        AddQuad(builder, {-100, 0, -100}, 200, 200, attributes);
        CollisionMesh mesh;
        MakeGround(mesh, builder);
        TireRig rig;
        rig.ground = &mesh;
        rig.deflection = 0.01, rig.speed = 20, rig.slipAngle = 12 * degree;
        const Vec3d force = rig.Run().force;
        EXPECT_EQ(rig.tire.GetReadings().surface, &specialFX->materials[surface]);
        return -force.x / force.y;
    };
    const double dry = friction(0, {0, 0, 0, 99});
    EXPECT_NEAR(friction(1, {0, 0, 0, 99}) / dry, 0.5, 0.04);
    EXPECT_NEAR(friction(0, {255, 0, 0, 99}) / dry, 1.15, 0.04);
    EXPECT_NEAR(friction(0, {0, 255, 0, 99}) / dry, 0.875, 0.04);
    EXPECT_NEAR(friction(0, {0, 0, 255, 99}) / dry, 0.8 * 0.625, 0.04);
}

TEST(RigidRingTest, AWallPushesTheTreadBack) {
    TriangleMeshBuilder builder;
    builder.AddTriangle({-5, -5, -0.29}, {0, 5, -0.29}, {5, -5, -0.29});
    AddQuad(builder, {50, 0, 50}, 1, 1);  // there is no ground under the tyre
    CollisionMesh mesh;
    MakeGround(mesh, builder);
    TireRig rig;
    rig.ground = &mesh;
    const Vec3d force = rig.Run(0.1).force;
    EXPECT_GT(force.z, 1000);
    EXPECT_NEAR(force.y, 0, 20);
}

}  // namespace
