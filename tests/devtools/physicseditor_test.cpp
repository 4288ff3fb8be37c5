// The physics editor, worked through its bars as a person would.
#include <gmock/gmock.h>

#include <numbers>

#include "devtools/physicseditor/objectbars.h"
#include "devtools/physicseditor/ptool.h"
#include "render/colorbatch.h"
#include "support/barhand.h"
#include "support/dataroot.h"
#include "support/paths.h"

namespace {

using namespace pTavik;
using namespace std::string_literals;
using Constraint = pmBaseConstraint;
using testing::AllOf;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// Fixture that drives one pTool through its tool bars. A test presses buttons and types values
// through a BarHand, then checks the outcome in the bars, in the model, in the files under the
// data root or in the draw batches. The helpers rely on the editor's state, so their order counts:
// a bar is picked up right after the press that opens it, and Load goes through whatever file the
// System Name entry currently points at.
class PhysicsEditorTest : public testing::Test {
  protected:
    // A null bar becomes a hand on the name "none", so the pointer is not dereferenced here.
    static BarHand On(const platform::ToolBar* bar) { return {{}, bar ? bar->GetName() : "none"}; }
    // Takes the last bar in the list, so call it directly after the press that creates the bar,
    // before another one opens.
    static BarHand Newest() { return On(platform::GetToolBars().back().get()); }
    // Reading an error also dismisses it: the text is copied, then the bar is closed. With no
    // error bar the result is "", which tests use to assert that nothing went wrong.
    static std::string Error() {
        const platform::ToolBar* bar = platform::FindToolBar("erbar0");
        const std::string message = bar ? *bar->GetParameter("Message", "label") : "";
        if (bar) On(bar).Press("Close");
        return message;
    }

    BarHand NewBody(const std::string& name, const Vec3d& at = {}) {
        main.Press("Create Rigid Body ...");
        const BarHand bar = Newest();
        bar.Set("Rigid Body Name", name);
        bar.Set("Pos X", at.x), bar.Set("Pos Y", at.y), bar.Set("Pos Z", at.z);
        return bar;
    }
    // The type is set before the bodies because it decides which Body entries the bar has; bodies
    // without an entry are skipped. At most four bodies fit the letters A to D.
    BarHand NewConstraint(const std::string& type, const std::vector<std::string>& bodies) {
        main.Press("Create Constraint ...");
        const BarHand bar = Newest();
        bar.Set("Constraint Name", type);
        bar.Set("Type", type);
        for (size_t end = 0; end < bodies.size(); ++end)
            if (const std::string name = "Body "s + "ABCD"[end];
                bar.Has(name) && !(type == "Lever_2" && end == 2))
                bar.Set(name, bodies[end]);
        // The group comes last, since the bar can refuse Normal while the bodies do not suit, for
        // instance when both ends are the same body.
        bar.Set("Group", "Normal"s);
        return bar;
    }
    // Works only while System Name still means default.ini.
    void Load(std::string_view text) {
        root.Write("pTool\\default.ini", text);
        main.Press("Load System");
    }
    // Leaves Run Physics switched on, so a later Step carries on moving the model.
    void Run(double seconds) {
        main.Set("Run Physics", true);
        tool.Step(seconds);
    }
    // The name must exist, as the result of the lookup is used unchecked. The reference points
    // into the model, so copy the body if it has to survive a load.
    pmRigidBody& Body(std::string_view name) { return FindNamed(tool.model.bodies, name)->body; }
    Constraint& Joint(std::string_view name) { return *FindNamed(tool.model.constraints, name)->constraint; }
    // The batches are globals that drawing appends to. Emptying them first makes the counts those
    // of one drawing, whose lines stay in colorBatch for the test to inspect.
    std::pair<size_t, size_t> CountLinesAndTriangles() {
        colorBatch.clear(), colorBatchTriangles.clear();
        tool.UpdateAndDraw();
        return {colorBatch.size(), colorBatchTriangles.size()};
    }

    // Declared before the tool and so destroyed after it: a tool that still holds a model writes a
    // backup as it is destroyed.
    DataRoot root;
    pTool tool;
    BarHand main{{}, "MainBar"};
};

TEST_F(PhysicsEditorTest, EveryTypeComesBackFromItsFileAndMovesOnAlike) {
    for (int i = 0; i < 4; ++i) {
        // Thirds and tenths have no exact binary form, so a file that dropped digits would not
        // bring back the same numbers.
        const BarHand body = NewBody("body " + std::to_string(i), {0.1 * i, 1.0 / 3, -0.7 * i});
        body.Set("Mass", 2.5 + i), body.Set("Local Rot Y", 0.3 * i), body.Set("Representation", i);
        body.Set("Color", platform::BarColor{1, 0, 0.2f, 0.6f});
    }
    for (int type = 0; type < Constraint::typeCount; ++type) {
        const BarHand bar = NewConstraint(std::string(Constraint::GetTypeName(type)),
                                          {"body 0", "body 1", "body 2", "body 3"});
        for (const std::string& entry : bar.Entries()) {
            const bool geared = type >= Gearbox;  // how far such gears have slipped is not saved
            if (entry.starts_with("Damper Rate")) bar.Set(entry, "0.7"s);
            if (entry.starts_with("Spring Rate") && !geared) bar.Set(entry, "3"s);
            if (entry.starts_with("Max Error") && !geared) bar.Set(entry, "inf"s);
            // In doubles 0.1 + 0.2 is 0.30000000000000004, not 0.3, which shows whether the file
            // keeps all 17 significant digits.
            if (entry.starts_with("Local Offset") || entry == "Ratio" || entry == "Size")
                bar.Set(entry, 0.1 + 0.2);
        }
        if (type == Gearbox) bar.Set("Input Axis", "-y"s);
        if (type == Bar_1) bar.Set("Group", "Testing"s);
        if (type == Bar_2) bar.Set("Group", "Disabled"s);
    }
    // The constraint made by the first press gets neither a type nor bodies, so the file also has
    // to carry an untouched one. The subsystem is pressed last, which makes its bar the newest.
    main.Press("Create Constraint ...", "Create Subsystem ...");
    Newest().Set("Add Constraint", "Lever_3"s), Newest().Set("Add Constraint", "Bar_1"s);
    main.Press("Save System");
    const std::string saved = root.Read("pTool\\default.ini");
    // Infinity is written as 1e999, which overflows back to infinity when read. The colour is a
    // signed 32-bit number: alpha 0.6, red 1, green 0 and blue 0.2 give the bytes 99 FF 00 33, and
    // 0x99FF0033 read as signed is -1711341517.
    for (const char* line :
         {"Mass=2.5", "MaxError0=1e999", "Ratio=0.30000000000000004", "InputAxis=(-1,1)",
          "[TestingConstraint]", "Type=Invalid", "Constraint=\"Lever_3\"", "Color=-1711341517"})
        EXPECT_THAT(saved, HasSubstr(line));

    constexpr std::string_view axis = "InputAxis=(-1,1)";
    // The axis must be present in the saved text, or replace throws std::out_of_range. Loading the
    // older spelling and saving again has to give the newer one, so the file ends up equal to the
    // first save.
    root.Write("pTool\\default.ini", std::string(saved).replace(saved.find(axis), axis.size(),
                                                                "InputAxis=\"-y\""));  // an older file
    main.Press("Load System", "Save System");
    EXPECT_EQ(Error(), "");
    EXPECT_EQ(root.Read("pTool\\default.ini"), saved);

    Run(0.5);
    // Saves in the middle of the motion. Half a second from the file must then end where the
    // unbroken run ended, which needs velocities as well as positions to be stored.
    main.Press("Save System");
    Run(0.5);
    const pmRigidBody unbroken = Body("body 1");
    main.Press("Load System");
    Run(0.5);
    EXPECT_LT((Body("body 1").position - unbroken.position).Length(), 1e-9);
    EXPECT_LT((Body("body 1").angularVelocity - unbroken.angularVelocity).Length(), 1e-9);
    EXPECT_THAT(root.ReadTrace(), Not(HasSubstr("bar")));  // no entry was refused
}

TEST_F(PhysicsEditorTest, APendulumSwingsWithItsPeriod) {
    NewBody("bob", {0.1, -2, 0});
    // Fixes the bar at its present length, the 2.0025 m from the origin to the bob.
    NewConstraint("Bar_0", {"bob"}).Press("Snap Min/Max To Current");
    main.Set("Sample Rate", 1000.0);
    // The small-angle formula is good enough here: the swing is about 0.1 / 2 = 0.05 rad, and the
    // period comes to about 2.84 s.
    const double period = 2 * std::numbers::pi * std::sqrt(std::hypot(0.1, 2) / 9.807);
    const double energy = main.Get<double>("Total Energy (J)");
    Run(period / 2);
    EXPECT_NEAR(Body("bob").position.x, -0.1, 0.001);
    // Half a period plus 2.75 makes 3.25 periods, a quarter past the top of a swing, so the bob
    // passes x = 0.
    Run(period * 2.75);
    EXPECT_NEAR(Body("bob").position.x, 0, 0.001);
    EXPECT_NEAR(main.Get<double>("Total Energy (J)"), energy, 0.001);
    // At the lowest point the bar carries the weight of 1 kg for one step of 1/1000 s. The
    // centripetal part adds only about 0.05² of that, well within the tolerance.
    EXPECT_NEAR(main.Get<double>("Impulse (mixed units and approximate)"), 9.807 / 1000, 1e-4);

    EXPECT_GT(main.Get<double>("Penultimate Total % Change"), main.Get<double>("Last Iter Total % Change"));
    main.Press("Clear Dynamic Variables", "Test Convergence");
    tool.Step(5), tool.Step(5);  // the test ends after a single step
    EXPECT_FALSE(main.Get<bool>("Run Physics"));
    // Falling freely for one step, 1 kg would reach 0.5 × 0.009807² ≈ 4.8e-5 J, so this limit also
    // requires the bar to hold the bob.
    EXPECT_LT(main.Get<double>("Kinetic Energy (J)"), 1e-8);
}

TEST_F(PhysicsEditorTest, BodiesAreNamedShapedAndSelected) {
    const BarHand a = NewBody("it's", {1, 0, 0}), b = NewBody("IT'S", {-1, 0, 0});
    // Names that differ only in case count as the same, so the second body is renamed.
    EXPECT_EQ(b.Title(), "IT'S_uniq0");
    a.Set("Mass", 0.0);
    EXPECT_EQ(a.Get<double>("Mass"), 0.0001);
    a.Set("Mass", 3.0);
    a.Set("Inertia X", 10.0);
    // No principal moment may exceed the sum of the other two. Typing 10 for X therefore lifts Z
    // to just over half of it.
    EXPECT_DOUBLE_EQ(a.Get<double>("Inertia Z"), 5.0000005);
    a.Set("Ori Y (Euler Yaw deg)", 90.0);
    a.Set("Rot Units", "Rotations Per Minute"s);
    // The units were chosen first, so 60 means one turn a second, or 2π rad/s. The yaw of 90
    // degrees has turned the body's own Z axis onto the world's X axis.
    a.Set("Local Rot Z", 60.0);
    EXPECT_NEAR(Body("it's").angularVelocity.x, 2 * std::numbers::pi, 1e-12);

    EXPECT_DOUBLE_EQ(main.Get<double>("Center of Gravity X"), 0.5);
    // The yaw brings the 10 about the body's X axis onto world Z. Added to it are 3 kg at 0.5 m
    // from the common centre (0.75), the second body's own 1, and its 1 kg at 1.5 m (2.25), in all
    // 14.
    EXPECT_NEAR(main.Get<double>("World Inertia Z"), 10 + 3 * 0.25 + 1 + 2.25, 1e-9);
    // A closed bar takes its body out of the selection, so moving the centre of gravity below
    // shifts only the first body.
    b.Press("Close and Unhighlight");
    main.Set("Center of Gravity X", 4.0);
    EXPECT_EQ(Body("it's").position.x, 4);
    EXPECT_EQ(Body("it's_uniq0").position.x, -1);
}

TEST_F(PhysicsEditorTest, AttachmentsMoveWithTheirBodyOrStayInTheWorld) {
    const BarHand body = NewBody("door", {1, 0, 0});
    const BarHand joint = NewConstraint("AnisoBallJoint_2", {"door"});
    joint.Press("Snap A To B (World)");
    // With this off, the attachment keeps its place in the world while the body moves: the error
    // stays 0, and the world X axis becomes (0, -1, 0) in a body rolled by 90 degrees.
    main.Set("Offsets Stay At Local Position", false);
    body.Set("Ori Z (Euler Roll deg)", 90.0), body.Set("Pos Y", 2.0);
    EXPECT_NEAR(joint.Get<double>("Error #1 (m)"), 0, 1e-12);
    EXPECT_NEAR(joint.Get<double>("Local Axis A #0 Y"), -1, 1e-12);
    main.Set("Offsets Stay At Local Position", true);
    // Now the attachment travels with the body, so going from 2.0 to 2.5 opens a gap of 0.5 m.
    body.Set("Pos Y", 2.5);
    EXPECT_NEAR(joint.Get<double>("Error #1 (m)"), 0.5, 1e-12);
}

TEST_F(PhysicsEditorTest, AConstraintKeepsItsParametersConsistent) {
    NewBody("a"), NewBody("b", {0, 2, 0});
    const BarHand bar = NewConstraint("AnisoBallJoint_2", {"a", "b"});
    const struct {
        std::string entry, typed, other, shown;
    } cases[] = {{"Max Force #0 (N)", "-INF", "Max Force #0 (N)", "0.00000"},
                 {"Max Force #0 (N)", "inf", "Max Force #0 (N)", "+Infinity"},
                 {"Min Force #1 (N)", "5", "Min Force #1 (N)", "0.00000"},
                 {"Damper Rate #2 (N/m/s)", "0", "Spring Rate #2 (N/m)", "0.00001"},
                 {"Min Error #1 (m)", "0.2", "Max Error #1 (m)", "0.20000"},
                 {"Max Error #1 (m)", "-1", "Min Error #1 (m)", "-1.00000"},
                 {"Spring Rate #1 (N/m)", "50", "Spring Rate #1 (N/m)", "50.00000"}};
    // The rows share one bar and build on each other. A minimum error of 0.2 pushes the maximum up
    // to 0.2, then a maximum of -1 pulls the minimum down to -1. Forces are cut off at 0 on the
    // wrong side.
    for (const auto& [entry, typed, other, shown] : cases) {
        bar.Set(entry, typed);
        EXPECT_EQ(bar.Get<std::string>(other), shown) << entry;
    }
    // The rows left both error limits at -1 and the spring at 50 N/m. A stretch of 1 m beyond the
    // limit stores 0.5 × 50 × 1² = 25 J.
    EXPECT_DOUBLE_EQ(bar.Get<double>("Potential Energy (J)"), 25);
    // A drag of the mouse enters huge numbers. Each moves to the next level, however slow the drag is. A
    // smaller number has been typed.
    for (const auto& [entered, stability] :
         {std::pair(1e7, 17 * 17 / 256.0), {-2.5e6, 1.0}, {1000.0, 256.0}}) {
        // The levels are n × n / 256: one up gives n = 17, or 1.12890625, and one down returns to
        // n = 16, or 1. The 1000 counts as typed and is limited to 256.
        bar.Set("Spring Stability", entered);
        EXPECT_EQ(bar.Get<double>("Spring Stability"), stability) << entered;
    }
    bar.Set("Local Axis A #0", platform::BarDirection{0, 1, 0});
    const auto axis = [&](int i) { return *Joint("AnisoBallJoint_2").GetVectorParam(i); };
    // Turning one axis must bring the others along, so that the three stay perpendicular and
    // right-handed, with a length of exactly 1.
    EXPECT_EQ(Cross(axis(0), axis(1)), axis(2));
    EXPECT_EQ(axis(2).Length(), 1);

    bar.Set("Display Props By Direction", true);
    EXPECT_EQ(FindConstraintBar("AnisoBallJoint_2")->GetParameter("Error #1 (m)", "group"), "Direction #1");
    bar.Set("Body B", "Static World"s);
    bar.Set("Type", "AngularHinge"s);
    // A change of type keeps the rate of 50 and only its unit changes, here from N/m to Nm/rad.
    EXPECT_EQ(bar.Get<std::string>("Spring Rate #1 (Nm/rad)"), "50.00000");
    bar.Set("Type", "IsoBallJoint_0"s);
    EXPECT_THAT(bar.Entries(), testing::IsSupersetOf({"Spring Rate (N/m)", "Force #2 (N)"}));
    EXPECT_THAT(bar.Entries(), Not(Contains("Local Offset A X")));
}

TEST_F(PhysicsEditorTest, ASubsystemFollowsItsConstraints) {
    NewBody("a", {0, -1, 0});
    const BarHand joint = NewConstraint("Bar_2", {"a"});
    main.Press("Create Subsystem ...");
    const BarHand group = Newest();
    group.Set("Add Constraint", "Bar_2"s);
    // The subsystem must hold on to the constraint itself, since both its type and its name change
    // after it was added.
    joint.Set("Type", "IsoBallJoint_2"s);
    joint.Set("Constraint Name", "pivot"s);
    EXPECT_TRUE(group.Has("pivot"));
    // A free body has 6 degrees of freedom and the ball joint takes away 3.
    EXPECT_EQ(group.Get<int32_t>("Degrees of Freedom"), 3);
    Run(0.1);

    // With the same body at both ends the constraint cannot act, so it is disabled, refuses Normal
    // and drops out of the subsystem.
    joint.Set("Body B", "a"s);
    EXPECT_EQ(joint.Title(), "[Disabled] pivot");
    EXPECT_FALSE(FindConstraintBar("pivot")->SetValue("Group", "Normal"s));
    EXPECT_FALSE(group.Has("pivot"));
}

TEST_F(PhysicsEditorTest, AFaultyFileIsReportedAndTheRestOfItRuns) {
    Load(
        "[rigidbody]\nname=\"a\"\nMass=0\nPosition=(1,2)\n[RigidBody]\nName=\"A\"\n"
        "[Constraint]\nType=bar_2\nBodyA=\"a\"\nBodyB=\"gone\"\nRatio=2\nSprungRate=1\n"
        "[Constraint]\nType=Rope\nName=\"rope\"\n[SystemParameters]\nSampleRate=0\nMotionIters=-1\n["
        "Subsystem]");
    EXPECT_EQ(Error(), "MASS needs a number above 0 (pTool\\default.ini, line 3)");
    for (const int line : {4, 7, 10, 11, 12, 14, 17, 18})
        EXPECT_THAT(root.ReadTrace(), HasSubstr("default.ini, line " + std::to_string(line) + ")"));
    Run(1);
    // A free body would fall about 4.9 m in this second, so bar_2 still holds it although its
    // BodyB was not found.
    EXPECT_NEAR(Body("a").position.Length(), 1, 1e-6);

    main.Set("System Name", "missing.ini"s);
    main.Press("Load System");
    EXPECT_EQ(Error(), "Could not open file pTool\\missing.ini");
    EXPECT_EQ(tool.model.bodies.size(), 2u) << "a misspelt name has emptied the model";
}

TEST_F(PhysicsEditorTest, KeepsTheSceneObjectsThatAFileNames) {
    Load(
        "[RigidBody]\nName=\"a\"\n[RigidBodyGraphicsRep]\nBodyName=\"a\"\nInstance=\"Wheel\"\nBone="
        "\"Hub\"\n");
    main.Press("Save System");
    for (const char* line : {"Instance=\"Wheel\"", "Bone=\"Hub\""})
        EXPECT_THAT(root.Read("pTool\\default.ini"), HasSubstr(line));
}

TEST_F(PhysicsEditorTest, AModelThatFliesApartSpoilsNoFile) {
    // The weight, 1e9 × 1e308, is beyond the largest double and becomes infinite.
    const std::string wild = "[SystemParameters]\nGravityAccel=1e308\n[RigidBody]\nMass=1e9\n";
    Load(wild);
    Run(1);
    EXPECT_THAT(Error(), HasSubstr("flown apart"));
    tool.UpdateAndDraw();
    main.Press("Save System");
    EXPECT_THAT(Error(), HasSubstr("not saved"));
    EXPECT_EQ(root.Read("pTool\\default.ini"), wild);
    tool.TearDown(), tool.SetUp();
    // The single backup dates from the start of the run. Closing the tool adds none for the broken
    // model.
    EXPECT_EQ(platform::ListFolder("pTool\\backups").size(), 1u);

    NewBody("a");
    // Starting a run writes a backup even if no time passes. Twelve starts would exceed ten files,
    // so the older ones have to go.
    for (int i = 0; i < 12; ++i) Run(0);
    EXPECT_EQ(platform::ListFolder("pTool\\backups").size(), 10u);
}

TEST_F(PhysicsEditorTest, ABackupBringsTheModelBackAndGetsBackupsOfItsOwn) {
    NewBody("a", {0, 5, 0});
    Run(1);
    main.Set("System Name", "backups\\" + platform::ListFolder("pTool\\backups").at(0).name);
    main.Press("Load System");
    EXPECT_EQ(Error(), "");
    // The backup was written before the first step, so it holds the height of 5 m and not where
    // the body fell to. Loading it backs up the fallen model in turn, hence two files below.
    EXPECT_EQ(Body("a").position.y, 5);
    EXPECT_EQ(platform::ListFolder("pTool\\backups").size(), 2u);
}

TEST_F(PhysicsEditorTest, SavingIntoAVehicleFileKeepsTheRestOfTheVehicle) {
    const std::string vehicle = "// A car\n[GENERAL]\nMass=600\n\n[ENGINE]\nRPMTorque=(0,0,0)\n";
    platform::CreateFolder("pTool");  // "../cars/my.hdv" below is a path from this folder
    // The tab and the space before the headings check that indented sections are still recognised
    // as the editor's own and replaced.
    root.Write("cars\\my.hdv",
               vehicle + "\n\t[SystemParameters]\nSampleRate=400\n [RigidBody]\nName=\"old\"\n");
    main.Set("System Name", "../cars/my.hdv"s);
    main.Press("Load System");
    EXPECT_EQ(Error(), "");
    Body("old").name = "new";
    // Saving twice shows that neither the first line nor the editor's sections pile up.
    main.Press("Save System", "Save System");
    const std::string saved = root.Read("cars\\my.hdv");
    EXPECT_THAT(saved, StartsWith("//[[gT1.002]]\n" + vehicle + "\n[SystemParameters]"));
    EXPECT_THAT(saved, AllOf(HasSubstr("\"new\""), Not(HasSubstr("\"old\""))));
}

TEST_F(PhysicsEditorTest, NoWorkIsLostWithoutABackup) {
    NewBody("a");
    main.Set("System Name", "cars/mine.ini"s);
    root.Write("pTool\\cars\\mine.ini", "");
    // A plain file with the folder's name makes the backup impossible. Loading must then stop
    // before it replaces the model.
    root.Write("pTool\\backups", "in the way");
    main.Press("Load System");
    EXPECT_THAT(Error(), HasSubstr("Could not write file pTool\\backups\\mine.ini.bak"));
    EXPECT_EQ(tool.model.bodies.size(), 1u);

    ASSERT_TRUE(platform::RemoveFile("pTool\\backups"));
    {
        // Leaving this scope destroys an editor that still holds a body, and its destructor has to
        // write the backup.
        pTool other;
        other.model.AddRigidBody(nullptr);
    }
    EXPECT_EQ(platform::ListFolder("pTool\\backups").size(), 1u) << "Escape ends the editor at once";
}

TEST_F(PhysicsEditorTest, EachShapeAndTypeHasItsPicture) {
    const BarHand body = NewBody("a", {1, 0, 0});
    // For a block of mass 12 the moments are y² + z², x² + z² and x² + y². Sides of 1, 2 and 3
    // give 13, 10 and 5. The block is centred at x = 1, so one corner lies at (0.5, -1, -1.5).
    body.Set("Mass", 12.0), body.Set("Inertia X", 13.0), body.Set("Inertia Y", 10.0),
        body.Set("Inertia Z", 5.0);
    EXPECT_EQ(CountLinesAndTriangles().first, 12u);
    EXPECT_LT((colorBatch[0].from - Vec3(0.5f, -1, -1.5f)).Length(), 1e-6);  // a block of 1 x 2 x 3 m
    const uint32_t highlighted = colorBatch[0].fromColor;
    body.Press("Close and Unhighlight");
    CountLinesAndTriangles();
    EXPECT_NE(colorBatch[0].fromColor, highlighted);

    for (const char* name : {"b", "c", "d"}) NewBody(name);
    // Bodies shown as meshes add no lines of their own, which leaves the counts below to the
    // constraint alone.
    for (const auto& edited : tool.model.bodies) edited->rep.Type = RigidBodyGraphicsRep::Mesh;
    const struct {
        const char* type;
        size_t lines, triangles;
    } pictures[] = {{"IsoBallJoint_0", 6, 0}, {"IsoPlungeJoint", 6, 16}, {"Bar_1", 3, 0},
                    {"Lever_3", 5, 0},        {"ConeTwist", 62, 0},      {"AngularHinge", 9, 16},
                    {"RotJoint", 22, 24},     {"Gearbox", 119, 48},      {"Differential_ZX", 72, 72}};
    for (const auto& [type, lines, triangles] : pictures) {
        const BarHand bar = NewConstraint(type, {"a", "b", "c", "d"});
        EXPECT_EQ(CountLinesAndTriangles(), std::pair(lines, triangles)) << type;
        // Takes this picture out of the drawing before the next type is counted.
        bar.Set("Group", "Disabled"s);
    }
}

TEST_F(PhysicsEditorTest, TheBallAndTheCameraFollowEachOther) {
    float pitch = -0.4f, yaw = 2;
    EXPECT_FALSE(tool.AdjustCameraAngles(pitch, yaw));
    // Entering the value just read counts as turning the ball. The next call therefore hands the
    // ball's angles to the camera, and the zeros set below prove where they come from.
    main.Set("Camera Orientation", main.Get<platform::BarRotation>("Camera Orientation"));
    pitch = yaw = 0;
    EXPECT_TRUE(tool.AdjustCameraAngles(pitch, yaw));
    EXPECT_NEAR(pitch, -0.4, 1e-5);
    EXPECT_NEAR(yaw, 2, 1e-5);
}

TEST_F(PhysicsEditorTest, TheExampleModelsLoadAndHoldTogether) {
    // Both texts are loaded under the name default.ini, each replacing the model before it, so the
    // checks after the loop see the second one.
    for (const std::string name : {"prototype.ini", "default.ini"}) {
        Load(root.Read(SourceFolder() + "/example/content/pTool/" + name));
        Run(5);
        EXPECT_EQ(Error(), "") << name;
    }
    EXPECT_NEAR(std::fabs(Body("crank").angularVelocity.z), 4, 0.1);
    // The differential makes the wheel speeds add up to that of the crank.
    EXPECT_NEAR(Body("left wheel").angularVelocity.x + Body("right wheel").angularVelocity.x,
                Body("crank").angularVelocity.z, 0.01);
    EXPECT_NEAR(Body("piston").position.y, 0.2, 1e-4);
}

}  // namespace
