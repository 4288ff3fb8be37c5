#include <gmock/gmock.h>

#include "ai/ringtrack.h"
#include "support/tracecapture.h"

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

using PathFile = RingTrack;

int LineOf(const std::string& text, std::string_view part) {
    return 1 + int(std::count(text.begin(), text.begin() + ptrdiff_t(text.find(part)), '\n'));
}

TEST_F(PathFile, KeepsValuesWithinTheirLimits) {
    ASSERT_TRUE(
        Read(Text() +
             "WorstAdjust=0.1\nBestAdjust=(3)\nSafetyCarReleaseDist=(1.5, 0.5)\ndrivinglines=2\n"
             "[PITS]\nPitPos=(1,1,1)\nTeamIndex=52\nPitPos=(1,1,1)\nTeamIndex=0\nGarPos=(3,1,1,1)\n"));
    EXPECT_EQ(path.startinggrid, 104);
    EXPECT_EQ(path.WorstAdjust, 0.8f);
    EXPECT_EQ(path.BestAdjust, 1.2f);
    EXPECT_THAT(path.SafetyCarReleaseDist, ElementsAre(0.85f, 0.95f));
    EXPECT_THAT(path.AISpec, ElementsAre(0, 1, 0, 0));
    EXPECT_EQ(std::ranges::count_if(path.pits, AIDatabase::IsLocationSet), 2);
    EXPECT_EQ(std::ranges::count_if(path.garages, AIDatabase::IsLocationSet), 2);
    EXPECT_EQ(path.GetGarageLocation(1, 1).position, Vec3(5, 0, 1));
    EXPECT_EQ(path.drivingLines[2].name, "Right");
}

TEST_F(PathFile, ComesBackAsItWasSavedWithoutDeletedLines) {
    std::string text =
        Replaced(Text(), "\n\n[GRID]",
                 "\ndefinepath=\"One\"\ndefinepath=two\ndefinepath=three\ndefinepath=four\n\n[GRID]");
    Load(Replaced(text, "wp_width", "wp_pathrecrad=(2,0.25)\nwp_wpse=(7,0)\nwp_width"));
    W(0).reverb.SetReverbRight(16);
    W(0).reverb.SetReverbDecay(9);
    path.deletedLines = {"TWO"};
    path.garages[7].position = {1, 0, 2};  // a garage whose pit is not recorded yet
    path.startinggrid = 112;
    for (auto* places : {&path.grid, &path.altGrid, &path.teleport}) places->resize(112);
    path.grid[111].position = {1, 0, 3};
    W(1).lines[0].crestCurvature = 1 / 16544.f;
    W(1).lines[0].flags |= WaypointLine::crestLocked;
    path.Restart();  // a new session does not bring back the deleted line
    const std::string before = root.Read("Ring\\ring.aiw");
    ASSERT_TRUE(path.WriteAIW());
    EXPECT_EQ(root.Read("backup.aiw"), before);
    const std::string saved = root.Read("Ring\\ring.aiw");
    EXPECT_THAT(saved, HasSubstr("wp_pos=(0.0000,0.1000,100.0000)\n"));
    EXPECT_THAT(saved, HasSubstr("wp_pathrecrad=(1,0.25000000)\nwp_pathflags=(1,1)\n"));

    const int count = path.WaypointCount();
    EXPECT_EQ(count, lap + laneLength + 2 * (6 + 2));
    Load(saved);
    EXPECT_EQ(std::ranges::distance(path.InUse()), count);
    EXPECT_EQ(path.GetGarageLocation(7, 0).position, Vec3(1, 0, 2));
    EXPECT_FALSE(AIDatabase::IsLocationSet(path.GetPitLocation(7)));
    EXPECT_EQ(path.grid.at(111).position.z, 3);
    EXPECT_NEAR(1 / W(1).lines[0].crestCurvature, 16544, 10);
    EXPECT_EQ(path.drivingLines[0].name, "ONE");
    EXPECT_EQ(W(0).lines[1].lateral, 2);
    EXPECT_EQ(W(0).lines[1].turnCurvature, 0.25f);
    EXPECT_EQ(W(0).specialEvent, Waypoint::speedLimit);
    EXPECT_EQ(W(0).reverb.GetReverbRight(), 15);
    EXPECT_FLOAT_EQ(W(0).reverb.GetReverbDecay(), 3);
    EXPECT_TRUE(path.IsMainPathComplete());
}

TEST_F(PathFile, SaysWhenItCannotBeSaved) {
    Load();
    path.pathState = PathState::changed;
    for (const std::string& name : {std::string("ring.aiw"), root.Path() + "nowhere\\ring.aiw"}) {
        path.aiwPath = name;
        EXPECT_FALSE(path.WriteAIW());
        EXPECT_EQ(path.pathState, PathState::changed);
    }
}

TEST_F(PathFile, DamageIsReportedWithItsLineAndNoWalkGoesOnForEver) {
    const struct {
        const char *sound, *damaged, *report;
        bool drivable;
    } cases[] = {
        {"WP_PTRS=(49,51,", "WP_PTRS=(49,9999,", "next link of waypoint 50 leads nowhere", false},
        {"WP_PTRS=(49,51,", "WP_PTRS=(49,45,", "next link of waypoint 50 closes a circle", false},
        {"WP_PTRS=(49,51,", "WP_PTRS=(49,50,", "next link of waypoint 50 closes a circle", false},
        {"WP_PTRS=(49,51,", "WP_PTRS=(50,51,", "previous link of waypoint 50 closes a circle", false},
        {"WP_PTRS=(129,131,", "WP_PTRS=(129,125,", "next link of waypoint 130 closes a circle", true},
        {"WP_PTRS=(49,51,-1", "WP_PTRS=(49,51,400", "branch link of waypoint 50 leads nowhere", true},
        {"wp_normal=(0,1,0)", "wp_normal=(0,1e30,0)", "wp_normal is out of range", true},
        {"wp_width=(4,4,6,6)", "wp_width=(4,4)", "WP_WIDTH needs 4 numbers", true},
        {"startinggrid=50", "startinggrid=2000000000", "startinggrid is lowered", true},
    };
    for (const auto& [sound, damaged, report, drivable] : cases) {
        SCOPED_TRACE(damaged);
        const TraceCapture trace;
        const std::string text = Replaced(Text(), sound, damaged);
        Load(text);
        EXPECT_THAT(trace.Lines(), testing::Contains(testing::AllOf(
                                       HasSubstr(report),
                                       HasSubstr(FormatText("ring.aiw, line %d)", LineOf(text, damaged))))));
        EXPECT_EQ(path.IsMainPathComplete(), drivable);
        EXPECT_TRUE(path.FindNearestWaypoint(At(70), &W(45)));
    }
}

TEST_F(PathFile, PlacesBehindABlankLineAreReported) {
    const TraceCapture trace;
    Load(Replaced(Text(), "TeamIndex=1", "\nTeamIndex=1"));
    EXPECT_EQ(trace.Count("TEAMINDEX and what follows is ignored"), 1);
}

TEST_F(PathFile, ACappedPathBesideTheLapLeavesItDrivable) {
    constexpr int first = lap + laneLength, last = first + 1;
    const TraceCapture trace;
    Load(Text() + Block(60, 110, 0, first, last) + Block(61, 110, 0, last, -1));
    EXPECT_EQ(W(first).next, &W(last));
    EXPECT_EQ(W(first).prev, &W(first));
    EXPECT_THAT(trace.Lines(), Each(Not(HasSubstr("is cut"))));
    EXPECT_TRUE(path.IsMainPathComplete());
}

TEST_F(PathFile, MayBeMissingCutShortOrTooLong) {
    path.Init();
    path.InitLocationWaypoints();
    path.Restart();
    EXPECT_EQ(path.WaypointCount(), 0);
    EXPECT_FALSE(path.FindNearestWaypoint({}, nullptr));

    const std::string text = Text();
    for (size_t length = 0; length < text.size(); length += 997) {
        Load(text.substr(0, length));
        if (length < text.size() / 2) {
            EXPECT_FALSE(path.IsMainPathComplete()) << length;
        }
    }

    std::string tooMany = "number_waypoints=1\n";
    for (int i = 0; i < 502; ++i) tooMany += Block(i, radius, 0, -1, -1);
    EXPECT_FALSE(Read(tooMany));
}

}  // namespace
