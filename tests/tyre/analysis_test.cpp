// The analysis of a tyre's construction, from its tables and elements to a tyre that rolls on its results.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "smalltire.h"
#include "support/tempfolder.h"
#include "tirerig.h"
#include "tyre/quasistatic/quasistatictiremodel.h"

namespace {

TEST(BreakpointTableTest, FindsSegmentsAndGoesOnBeyondThem) {
    BreakpointTable table;
    table.Append(10);
    EXPECT_EQ(table.Find(50).index, -1);
    EXPECT_EQ(table.Find(50).fraction, 0);
    table.Append(20), table.Append(40);
    for (const auto& [value, index, fraction] :
         {std::tuple(15., 0, 0.5), {20, 1, 0}, {0, 0, -1}, {60, 1, 2}}) {
        EXPECT_EQ(table.Find(value).index, index) << value;
        EXPECT_DOUBLE_EQ(table.Find(value).fraction, fraction) << value;
    }
    table.lowSlope = 0, table.highLimit = 1.5;
    EXPECT_EQ(table.Find(0).fraction, 0);
    EXPECT_EQ(table.Find(60).fraction, 1.5);
}

class RubberCubeTest : public testing::Test {
  protected:
    static constexpr double side = 0.01, modulus = 1e7;
    RubberCubeTest() {
        std::array<TireMeshPoint*, 8> corners;
        for (size_t c = 0; c < 8; ++c) {
            points[c].position = Vec3d(double(c / 4), double(c / 2 % 2), double(c % 2)) * side;
            points[c].SetMass(0);
            corners[c] = &points[c];
        }
        cell.Init(corners, {modulus, 0});
    }
    Vec3d ForceOnFarFace() {
        cell.UpdateRotations();
        cell.AddForces();
        return points[4].force + points[5].force + points[6].force + points[7].force;
    }
    std::array<TireMeshPoint, 8> points;
    TireMeshCell cell;
};

TEST_F(RubberCubeTest, HasItsMassAndPullsBackByHookesLawHoweverItIsTurned) {
    cell.AddLumpedMass(1000);
    Matrix33d turn;
    turn.SetEuler(0.4, 1.1, -2);
    double mass = 0;
    for (TireMeshPoint& point : points) {
        mass += point.mass;
        point.position.x *= 1.01;
        point.position = turn * point.position;
    }
    EXPECT_NEAR(mass, 1000 * side * side * side, 1e-15);
    EXPECT_LT((ForceOnFarFace() - turn * Vec3d(-0.01 * modulus * side * side, 0, 0)).Length(), 1e-6);
}

TEST_F(RubberCubeTest, ComesBackWhenTurnedInsideOut) {
    for (TireMeshPoint& point : points) point.position.x *= -0.1;
    EXPECT_GT(ForceOnFarFace().x, modulus * side * side / 2);
}

TEST(ConstructionTest, TheBuiltInOneIsAWholeSymmetricTyre) {
    QuasiStaticTireModel model(false);
    ASSERT_EQ(model.nodes.size(), 31u);
    EXPECT_TRUE(model.points.empty());
    EXPECT_EQ(model.LookupJobCount(), 48u);
    EXPECT_NEAR(model.nodes[15].inner.y, -0.324 + 0.011, 1e-12);
    for (size_t n = 0; n < 31; ++n) {
        EXPECT_NEAR(model.nodes[n].inner.x, -model.nodes[30 - n].inner.x, 1e-12);
        EXPECT_EQ(model.nodes[n].rimStiffness > 0, n % 30 == 0);
    }
    for (TireNode& node : model.nodes) node.outer.x += 0.01;
    model.BuildMesh();
    EXPECT_NEAR(model.RingCentre().x, 0, 1e-10);
    EXPECT_NEAR(model.results.TotalMass, 10.5, 0.5);
    EXPECT_LT(model.MeanRotation().Length(), 1e-9);
    model.conditions.constantPressure = false;
    EXPECT_NEAR(model.CavityPressure(true), 101325, 1e-6);
    model.SetGasPressure(250000);
    EXPECT_NEAR(model.CavityPressure(false), 250000, 1e-6);
}

TEST(ConstructionTest, MirroredPliesRunTheOtherWay) {
    QuasiStaticTireModel model(false);
    model.nodes.assign(2, {});
    model.nodes[0].outer.x = 0.1;
    model.nodes[0].plies = {{0.25 * pi, 0, TirePly::towardsPrevious, {}}, {}};
    model.MirrorNodes(true);
    ASSERT_EQ(model.nodes.size(), 3u);
    EXPECT_EQ(model.nodes[2].outer.x, -0.1);
    EXPECT_DOUBLE_EQ(model.nodes[2].plies[0].angle, 0.75 * pi);
    EXPECT_EQ(model.nodes[2].plies[0].flags, TirePly::towardsNext);
    EXPECT_EQ(model.nodes[2].plies[1].angle, 0);
}

TEST(ConstructionTest, ThePlyAnglesOfACrossedBeltMayHaveEitherSign) {
    const auto stiffness = [](double angle) {
        QuasiStaticTireModel model(false);
        for (TireNode& node : model.nodes)
            for (TirePly& ply : node.plies) ply.angle = angle * pi / 180;
        model.BuildMesh();
        std::array<double, CordSpring::directions> springs;
        for (size_t d = 0; d < springs.size(); ++d) springs[d] = model.nodes[15].cords[d].stiffness;
        return springs;
    };
    for (const auto& [angle, usual] : {std::pair(-22, 158), {202, 22}, {-180, 0}}) {
        const auto found = stiffness(angle), expected = stiffness(usual);
        for (size_t d = 0; d < found.size(); ++d) EXPECT_NEAR(found[d], expected[d], 1e-6 * found[0]);
    }
}

class SmallTireTest : public testing::Test {
  protected:
    void SetUp() override {
        folder.Write("small.tgm", SmallTireText());
        model.analyse = true;
        ASSERT_TRUE(model.ReadFile("small.tgm"));
    }
    void Relax(int steps, bool oneSection, bool newton) {
        while (steps-- > 0) model.RelaxStep(oneSection, newton);
    }
    TempFolder folder;
    QuasiStaticTireModel model{false};
};

TEST_F(SmallTireTest, BothSolversAndBothModesFindTheSameRest) {
    model.conditions.externalForce = {400, 0, 0};
    model.conditions.spin = 100;
    Relax(15000, true, false);
    const Vec3d rest = model.Point(0, 1, 3).position;
    EXPECT_GT(rest.x, 0.0002);
    EXPECT_LT(rest.y, -0.3002);
    model.solver.oneSection = true;
    model.SetOneSectionMode(false, true);
    EXPECT_LT(model.ForceResidual(false, true).largest, 0.05);
    Relax(3, false, true);
    EXPECT_LT((model.Point(0, 1, 3).position - rest).Length(), 1e-6);

    model.BuildMesh();
    model.solver.overRelaxation = 1.3;
    Relax(1500, true, true);
    EXPECT_LT((model.Point(0, 1, 3).position - rest).Length(), 0.1 * rest.x);
}

TEST_F(SmallTireTest, TheGroundPushesBack) {
    model.conditions.groundOffset = -0.295;
    Relax(1500, false, false);
    EXPECT_GT(model.GroundForceVector().y, 200);
    EXPECT_LT(model.GroundForceMoment().Length(), 0.01);
    EXPECT_NEAR(model.Point(0, 1, 3).position.y, -0.295, 0.001);
    EXPECT_GT(model.RingCentre().y, 0);
}

TEST_F(SmallTireTest, IsTabledWrittenReadAndRolled) {
    EXPECT_FALSE(model.GenerateLookupJob(6));
    for (uint32_t job = 0; job < 6; ++job)
        for (int calls = 0; !model.GenerateLookupJob(job); ++calls) ASSERT_LT(calls, 500) << job;
    EXPECT_THAT(folder.Read("quasi_output p=150000 t=298 r=0.txt"),
                testing::HasSubstr("Node=6 InclinationIndex=14 Loads\n0.0000000 \n"));
    EXPECT_LT(model.generation.groundForce, 1);

    // The stiffness tells how far the whole ring gives, though only one section of it was solved.
    const double stiffness = model.LookupHeaderValue(RigidRingLookup::stiffness);
    while (!model.GenerateLookupJob(1)) continue;
    EXPECT_NEAR(400 / stiffness, model.Point(0, 1, 3).position.x, 0.1 * 400 / stiffness);

    ASSERT_TRUE(model.WriteFile("small.tgm", true));
    for (const char* const file : {"small.tgm", "QuasiStaticPartialResults_6_6.tgm"}) {
        TireRig rig(150000, 298, file);
        ASSERT_TRUE(rig.tire.IsLoaded()) << file;
        rig.speed = 10;
        rig.Load(2000);
        rig.slipAngle = 0.05;
        const Vec3d force = rig.Run(0.1).force;
        EXPECT_NEAR(force.y, 2000, 200);
        EXPECT_LT(force.x, -500);
    }
}

}  // namespace
