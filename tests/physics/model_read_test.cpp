// Physics model files: what they make, and what is said of a faulty one.
#include <gtest/gtest.h>

#include "foundation/smartfile.h"
#include "physics/model.h"
#include "platform/system.h"
#include "support/tempfolder.h"
#include "support/tracecapture.h"

namespace {

// A name for a file in memory: the fixture writes the text under it and removes it with
// DeleteMemoryFile.
constexpr char modelName[] = "?|PMODEL_TEST";
constexpr char errorFile[] = "pmodel_error.txt";

constexpr char pendulum[] = R"([Body]
name=base mass=(1000)  // two keys on one line, and a comment
// a comment does not end a section
pos=( 1.0, 2.0, 3.0 )

[body]
name=arm mass=2.5 inertia=(0.1,0.2,0.3) pos=(2,2,3) ori=(0,1.5707963267948966,0)
vel=(0,1,0) rot=(0,0,4)

[JOINT&HINGE]
name=pivot posbody=arm negbody=base pos=base axis=(0,0,1)

[BAR]
posbody=ARM negbody=base pos=(2,2,3) neg=(1,5,3)
)";

// One model serves all loads of a test, so a later Load also shows whether the earlier contents
// were replaced.
class ModelFile : public testing::Test {
  protected:
    int Load(std::string_view text) {
        EXPECT_TRUE(WriteWholeFile(modelName, text));
        return model.Load(modelName);
    }
    ~ModelFile() override { DeleteMemoryFile(modelName); }
    TempFolder folder;  // the error file lies in the working folder
    pmModel model;
};

TEST_F(ModelFile, MakesBodiesAndRecords) {
    ASSERT_EQ(Load(pendulum), 0);
    ASSERT_EQ(model.bodies.size(), 2u);
    const pmModelBody& arm = model.bodies[1];
    EXPECT_EQ(arm.name, "ARM");
    EXPECT_EQ(arm.mass, 2.5);
    EXPECT_EQ(arm.inertia, Vec3d(0.1, 0.2, 0.3));
    EXPECT_EQ(arm.velocity, Vec3d(0, 1, 0));
    EXPECT_EQ(arm.angularVelocity, Vec3d(0, 0, 4));
    // A quarter turn about y takes the z axis of the body to the world's x axis.
    EXPECT_LT((arm.orientation.Column(2) - Vec3d(1, 0, 0)).Length(), 1e-12);
    // Three rows for the joint, two for the hinge and one for the bar.
    ASSERT_EQ(model.RowCount(), 6);
    EXPECT_EQ(model.joints[0].point, Vec3d(1, 2, 3));  // the place of the body that the joint names
    EXPECT_EQ(model.hinges[0].name, "PIVOT");
    // The ends differ by (1, -3, 0), which gives the root of 1 + 9.
    EXPECT_EQ(model.bars[0].positiveLink->restLength, std::sqrt(10));
    EXPECT_FALSE(platform::FileExists(errorFile));
}

TEST_F(ModelFile, NamesLinesThatItCannotUseWhole) {
    const TraceCapture trace;
    ASSERT_EQ(Load("[BODY]\nname=a mas=3\nmass =4\nmass=x\ninertia=(1,2)\nmass=5 pos=( 1, 2, 3 )\n[BAR]\n\n"
                   "inertia=(3,3,3)\n"),
              0);
    EXPECT_EQ(model.bodies[0].mass, 5);
    for (const char* line : {"line 2 ", "line 3 ", "line 4 ", "line 5 ", "line 7 "})
        EXPECT_EQ(trace.Count(line), 1) << line;
    EXPECT_EQ(trace.Count("is not understood whole"), 5);
    EXPECT_EQ(trace.Count("line 9 is ignored, since an empty line has ended its section"), 1);
}

TEST_F(ModelFile, ASectionThatStandsTwiceCountsOnce) {
    const TraceCapture trace;
    const std::string text = pendulum;
    ASSERT_EQ(Load(text + "\n" + text.substr(text.find("[JOINT"))), 0);
    EXPECT_EQ(model.RowCount(), 6);
    EXPECT_EQ(trace.Count("line 16: the section repeats another"), 1);
    EXPECT_EQ(trace.Count("line 19: the section repeats another"), 1);
}

TEST_F(ModelFile, FaultyFilesSayWhereAndLeaveNothing) {
    struct Case {
        const char *section, *message;
    };
    // Bodies are numbered from 0, so the third one is body 2. Names compare without regard to
    // case, which makes Arm a second ARM. A bar that gives pos alone is refused as having equal
    // ends.
    const Case cases[] = {
        {"[BODY]\nmass=1\n", "Body 2 must be named (section at line 16)\n"},
        {"[BODY]\nname=Arm\n", "Two bodies named \"ARM\" (section at line 16)\n"},
        {"[BODY]\nname=x mass=0\n",
         "Body \"X\" must have a positive mass and inertia (section at line 16)\n"},
        {"[JOINT]\nposbody=arm negbody=base pos=later\n",
         "Invalid copy body name \"LATER\" in hinge or joint (section at line 16)\n"},
        {"[JOINT]\nposbody=arm\n", "Invalid body name \"\" in hinge or joint (section at line 16)\n"},
        {"[HINGE]\nposbody=arm negbody=base\n", "A hinge needs an axis (section at line 16)\n"},
        {"[BAR]\nposbody=arm negbody=base pos=(1,5,3)\n",
         "The two ends of a bar are the same (section at line 16)\n"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(Load(std::string(pendulum) + "\n" + c.section), -1);
        // The whole file is compared, so a message must replace the one of the previous case and
        // not follow it.
        EXPECT_EQ(ReadWholeFile(errorFile), c.message);
        EXPECT_TRUE(model.bodies.empty() && model.joints.empty() && model.bars.empty());
        model.Solve();  // an empty model is no fault
    }
    EXPECT_EQ(model.Load("no such file"), -1);
    EXPECT_EQ(ReadWholeFile(errorFile), "Could not open no such file\n");
    // A load that succeeds must also remove the error file of the failed one before it.
    EXPECT_EQ(Load(pendulum), 0);
    EXPECT_FALSE(platform::FileExists(errorFile));
}

}  // namespace
