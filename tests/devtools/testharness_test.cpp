// The test tools' frame, the contact test and the tyre tool.
#include "devtools/testharness.h"

#include <gmock/gmock.h>

#include <numbers>

#include "../tyre/smalltire.h"
#include "devtools/harness/contacttest.h"
#include "devtools/harness/orbitcamera.h"
#include "devtools/tyretool/tiretool.h"
#include "input/devices/mouse.h"
#include "render/colorbatch.h"
#include "support/barhand.h"
#include "support/dataroot.h"
#include "support/paths.h"

namespace {

using namespace std::string_literals;
using testing::HasSubstr;

// Without a harness option the result is nullopt, not TestHarness::bare. +cTool outranks +tTool
// and +testbed, and +tTool outranks +pTool.
TEST(TestHarness, TheHighestOptionWins) {
    EXPECT_EQ(FindTestHarness("+profile Player"), std::nullopt);
    EXPECT_EQ(FindTestHarness("+testbed"), TestHarness::bare);
    EXPECT_EQ(FindTestHarness("+tTool +pTool"), TestHarness::tireTool);
    EXPECT_EQ(FindTestHarness("+cTool +tTool +testbed"), TestHarness::contactTest);
}

// The seventh entry repeats the first, because after six views the cycle starts over. The angles
// are compared exactly.
TEST(TestHarness, TheCameraLooksAlongEachAxisInTurn) {
    constexpr float quarter = std::numbers::pi_v<float> / 2;
    OrbitCamera camera{MouseState()};
    const std::pair<float, float> views[] = {
        {0, 0}, {0, quarter}, {0, 2 * quarter}, {0, -quarter}, {quarter, 0}, {-quarter, 0}, {0, 0}};
    for (const auto& view : views) {
        camera.NextAxisView();
        EXPECT_EQ(std::pair(camera.pitch, camera.yaw), view);
    }
}

// The clock rounds the total to the nearest step and hands out the difference. At 100 steps a
// second, frames of 0.016 s add up to 1.6, 3.2 and 4.8 steps, so 2, 3 and 5 in all, which is 2, 1
// and 2 per frame.
TEST(TestHarness, FramesOfAnyLengthLoseNoStep) {
    StepClock clock;
    for (const int steps : {2, 1, 2}) EXPECT_EQ(clock.Advance(0.016, 100), steps);
    EXPECT_EQ(clock.Advance(0, 100), 0);
}

TEST(ContactTest, TheCuboidHangsFallsAndComesToRestOnAFace) {
    CCDTest test;
    const Vec3d start = test.GetCuboid().position;
    test.Step(1);
    EXPECT_EQ(test.GetCuboid().position, start);
    for (int frame = 0; frame < 40; ++frame) test.Step(0.5);
    EXPECT_LT(test.GetCuboid().KineticEnergy(), 1e-3);

    colorBatch.clear();
    test.UpdateAndDraw();
    // Both ends must be within 0.02 of the ground. A cuboid resting on a face has four such edges,
    // one balanced on an edge has one, and one on a corner has none.
    const auto liesOnGround = [](const ColorLine& edge) {
        return std::fabs(edge.from.y) < 0.02 && std::fabs(edge.to.y) < 0.02;
    };
    EXPECT_EQ(std::ranges::count_if(colorBatch, liesOnGround), 4);
    test.TearDown(), test.SetUp();
    EXPECT_EQ(test.GetCuboid().position, start);
}

// Drives the tyre tool through the labels of its bar. The order of the members matters: root comes
// first, because the tool looks for its tyre file as soon as it is made, and bar comes after the
// tool whose bar it works on.
class TireToolTest : public testing::Test {
  protected:
    void Open(const std::string& name) {
        bar.Set("File Name", name);
        bar.Press("Load File");
    }
    // The whole time goes into one Step call, so Run(0.1) is one long frame of 240 steps at 2400
    // Hz.
    void Run(double seconds) {
        bar.Set("Run Physics", true);
        tool.Step(seconds);
    }

    DataRoot root;
    TireTool tool;
    BarHand bar{{}, "TireToolBar"};
    const std::string wrenTyre = root.Read(BuildFolder() + "/content/pTool/something.tgm");
};

TEST_F(TireToolTest, ItsResultsAreTheTyresOwn) {
    root.Write("pTool\\wren.tgm", wrenTyre);
    Open("wren.tgm");
    bar.Set("Camber (deg)", 2.0), bar.Set("Slip Ratio (%)", 0.0), bar.Set("Slip Angle (deg)", 4.0);
    bar.Set("Gauge Pressure (kPa)", 150.0);
    EXPECT_NEAR(bar.Get<double>("Rotation (m/s)"), 10, 1e-9);

    // The rim is copied after the settings and before Run, so that the tyre simulated here starts
    // from the same state as the tool's.
    pTavik::pmRigidBody rim = tool.rig.rim;
    RigidRingTire tire;
    tire.LoadFromFile(&rim, "pTool\\wren.tgm", 0.325, 1.5, 0.9, 150000, 298.15);
    Vec3d force, torque;
    for (int step = 0; step < 240; ++step) {
        tire.Step(&rim, nullptr, false, 1 / 2400.0, -1);
        // Taking the sums also clears them. Otherwise each step would add to the one before, and
        // the integration would let the tyre push the rim off its set motion. After the loop,
        // force and torque hold the last step alone.
        force = std::exchange(rim.force, {}), torque = std::exchange(rim.torque, {});
        rim.IntegrateVelocity(1 / 2400.0), rim.IntegratePosition(1 / 2400.0);
    }
    Run(0.1);
    EXPECT_GT(force.y, 1000);
    EXPECT_LT(force.x, -500);
    EXPECT_EQ(bar.Get<double>("Vertical Force (N)"), force.y);
    EXPECT_EQ(bar.Get<double>("Lat Force (N)"), force.x);
    EXPECT_EQ(bar.Get<double>("Aligning Torque (Nm)"), torque.y);
    EXPECT_EQ(bar.Get<double>("Bristle Sliding Power (W)"), tire.powers.sliding);
    EXPECT_GT(tire.powers.sliding, 0);

    bar.Set("Slip Ratio (%)", -50.0);
    Run(0.1);
    EXPECT_LT(bar.Get<double>("Long Force (N)"), -500);
    bar.Set("Free Rolling", true);
    Run(0.3);
    EXPECT_NEAR(bar.Get<double>("Slip Ratio (%)"), 0, 6);
    // 0.1 + 0.1 + 0.3 s: changed settings do not restart the clock.
    EXPECT_NEAR(tool.GetElapsedTime(), 0.5, 1e-9);
}

TEST_F(TireToolTest, ItsAutomatedTestsMakeAFileThatRolls) {
    root.Write("pTool\\small.tgm", SmallTireText());
    Open("small.tgm");
    bar.Set("Nominal Radius (m)", 0.3), bar.Set("Deflection (m)", 0.015);
    EXPECT_FALSE(tool.rig.tire.IsLoaded());
    EXPECT_EQ(bar.Get<uint32_t>("Num Automated Tests"), 6u);
    bar.Set("Automated Test Index", 4u);  // as another file's tests may have left it
    Open("small.tgm");
    EXPECT_EQ(bar.Get<uint32_t>("Automated Test Index"), 0u);
    bar.Set("Run Automated", true);
    // Each Step(0) advances the automated tests without simulating any time, and the tool clears
    // the flag itself when they are done. The limit turns an endless run into a failure.
    for (int frames = 0; bar.Get<bool>("Run Automated"); ++frames) {
        ASSERT_LT(frames, 3000);
        tool.Step(0);
    }
    bar.Press("Save File", "Load File");
    EXPECT_GT(bar.Get<double>("Stiffness X/X"), 0);
    Run(0.1);
    EXPECT_GT(bar.Get<double>("Vertical Force (N)"), 500);

    const std::vector<platform::FolderEntry> backups = platform::ListFolder("pTool\\backups");
    ASSERT_EQ(backups.size(), 1u);
    Open("backups\\" + backups[0].name);
    EXPECT_TRUE(tool.rig.tire.IsLoaded());
}

TEST_F(TireToolTest, AMisspeltNameDoesNotCostTheTyre) {
    root.Write("pTool\\small.tgm", SmallTireText());
    Open("small.tgm");
    const size_t nodes = tool.model.nodes.size();
    Open("smal.tgm");
    // Without this, two empty models would count as equal.
    EXPECT_GT(nodes, 0u);
    EXPECT_EQ(tool.model.nodes.size(), nodes);
}

TEST_F(TireToolTest, SavesIntoTheFileOfALopsidedTyre) {
    const std::string text = SmallTireText();
    root.Write("pTool\\half.tgm", text.substr(0, text.find("[MirrorNodesAbove]")));
    Open("half.tgm");
    bar.Press("Save File");
    EXPECT_THAT(root.Read("pTool\\half.tgm"), HasSubstr("[LookupData]"));
}

TEST_F(TireToolTest, ATyreThatBlewUpCanBeResetAndSavingKeepsItsTables) {
    root.Write("pTool\\wren.tgm", wrenTyre);
    Open("wren.tgm");
    Run(0.1);
    const double load = bar.Get<double>("Vertical Force (N)");
    bar.Press("Save File");

    // At 20 steps a second each step lasts 0.05 s, 120 times as long as at 2400, and the
    // simulation diverges.
    bar.Set("Free Rolling", true), bar.Set("Sample Rate", 20.0);
    Run(20);
    tool.UpdateAndDraw();
    DrawLattice(*tool.GetFocusPoint());
    // The negated comparison lets NaN count as blown up too, since NaN < 1e6 is false.
    ASSERT_FALSE(std::fabs(bar.Get<double>("Rotation (rad/s)")) < 1e6);

    tool.TearDown(), tool.SetUp();
    bar.Set("Free Rolling", false), bar.Set("Sample Rate", 2400.0);
    Run(0.1);
    EXPECT_NEAR(bar.Get<double>("Vertical Force (N)"), load, 0.01 * load);
}

TEST_F(TireToolTest, KeepsTheGaugePressureAndTheSurfaceHeight) {
    bar.Set("Tire Gauge Pressure (kPa)", 120.0), bar.Set("Ambient Pressure (kPa)", 80.0);
    // 120 kPa gauge plus 80 kPa ambient is 200 kPa absolute, given in pascals.
    EXPECT_DOUBLE_EQ(tool.model.conditions.gasPressure, 200000);
    bar.Set("Surface Height (m)", -0.3), bar.Set("Surface Camber (deg)", 10.0);
    EXPECT_NEAR(bar.Get<double>("Surface Height (m)"), -0.3, 1e-9);
    bar.Set("Iterations Per Frame", 2);
    tool.Step(0);
    bar.Press("Perform One Iteration");
    tool.Step(0);
    // Two iterations from the first frame and one for the button make 3. The second frame does not
    // add its usual two.
    EXPECT_EQ(bar.Get<uint32_t>("Force-Based Iterations"), 3u);
    EXPECT_GT(bar.Get<double>("Load (N)"), 0);
}

TEST_F(TireToolTest, AFrameEndsBeforeAllIterationsThatItCannotBear) {
    bar.Set("Iteration Type", 1), bar.Set("Iterations Per Frame", 1000);
    tool.Step(0);
    const uint32_t done = bar.Get<uint32_t>("Point-by-Point Iterations");
    EXPECT_GT(done, 0u);
    EXPECT_LT(done, 1000u);
}

TEST_F(TireToolTest, GoesOnWithoutAFileAndSpoilsNone) {
    EXPECT_THAT(root.ReadTrace(), HasSubstr("Could not find tire file \"pTool\\something.tgm\""));
    EXPECT_THAT(root.Read("model_full.tgm"), HasSubstr("[Node]"));
    root.Write("pTool\\something.tgm", wrenTyre);
    bar.Press("Save File");  // not done: the tables are the built-in tyre's, not the Wren's
    EXPECT_EQ(root.Read("pTool\\something.tgm"), wrenTyre);

    root.Write("pTool\\bad.tgm", "[QuasiStaticAnalysis]\nNumLayers=many\n");
    for (const char* name : {"bad.tgm", "missing.tgm", ""}) {
        Open(name);
        bar.Set("Run Automated", true), bar.Set("Symmetric Test", true), bar.Set("Display 3D", true);
        for (int frame = 0; frame < 8; ++frame) Run(0.01), tool.UpdateAndDraw();
        // Reading every entry runs its getter, which has to cope without a usable tyre. The values
        // do not matter.
        for (const std::string& entry : bar.Entries())
            std::ignore = platform::FindToolBar(bar.barName)->GetValue(entry);
        bar.Press("Perform One Iteration", "Save File");
        // With nothing to test, the automated run has to switch itself off within the eight
        // frames.
        EXPECT_FALSE(bar.Get<bool>("Run Automated")) << name;
    }
    EXPECT_THAT(root.ReadTrace(), HasSubstr("bad.tgm, line 2"));
    EXPECT_FALSE(platform::FileExists("pTool\\missing.tgm"));
}

}  // namespace
