// The path editor on the example track, worked by its buttons, the mouse and the keys.
#include <numeric>

#include "ai/driver/aidriver.h"
#include "ai/editedtrack.h"
#include "ai/editor/speedtext.h"
#include "camera/replay/replayman.h"
#include "devtools/editormenu.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/osman.h"
#include "hud/editormessages.h"
#include "racecontrol/vehiclescoring.h"
#include "scene/effects/particlesystem.h"
#include "support/testinput.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"
#include "world/vidman.h"

namespace {

using Display = EditorDisplay;

struct PathEditor : EditedTrack {
    static constexpr size_t addedLine = 4;  // the first line beyond the example's own

    // Presses the keys together, once. The editor takes a held key again after 0.1 s, so the clock jumps
    // ahead for the first frame and then stands.
    void Type(const std::vector<int>& keys) {
        for (const int key : keys) HoldKey(key, true);
        vidMan->realTimeSinceRestart += 100;
        const double now = vidMan->realTimeSinceRestart;
        Frame();
        vidMan->realTimeSinceRestart = now;
        for (const int key : keys) HoldKey(key, false);
        Frame();
    }
    static std::vector<int32_t> Range(int32_t first, int32_t count) {
        std::vector<int32_t> indices(static_cast<size_t>(count));
        std::iota(indices.begin(), indices.end(), first);
        return indices;
    }
    void ExpectSoundLinks() {
        for (const Waypoint& w : path.InUse())
            for (const auto& [link, index] :
                 {std::pair{w.prev, w.prevIndex}, {w.next, w.nextIndex}, {w.branch, w.branchIndex}})
                ASSERT_TRUE(link == path.GetWaypoint(index) && (!link || link->inUse)) << w.index;
    }
};

TEST_F(PathEditor, SavingKeepsTheMeaningAndAChangeIsThereInTheNextSession) {
    Open();
    const std::vector<Waypoint> before = path.waypoints;
    Select({30, 31});
    bar.Set("Reverb Left", 16);
    bar.Set("Reverb Decay", 2.0f);
    bar.Press("Apply Reverb", "Special Slowdown (NONE marked)", "Mark as Teleport Spot");
    Select({31, 32});
    EXPECT_TRUE(bar.Has("Special Slowdown (SOME marked)"));
    bar.Press("unselect all");
    for (const char* name : {"//dry", "d\"ry\"", "{dry}", "WET", "SPARE", "wet"})
        waypointEditor->AddDrivingLine(name);
    bar.Press("path sub menu");
    bar.Set("Visible/Actionable Path", std::string("WET"));
    bar.Set("Visible Path 2", 1);
    bar.Set("Copy Offset", 0.5f);
    bar.Set("Current Path", int(addedLine) + 1);
    bar.Press("Copy Path 2 onto Path 1", "(Un)Delete Current Path");
    bar.Set("Current Path", 2);
    bar.Press("(Un)Delete Current Path", "<-- Back", "save waypoints <-", "Return To Editor Hub");
    EXPECT_EQ(bar.Title(), "Main Editor Menu");

    Load();
    ASSERT_EQ(path.drivingLines.size(), addedLine + 1);
    for (const Waypoint& old : before) {
        if (!old.inUse) continue;
        const Waypoint& w = At(old.index);
        ASSERT_LT((w.position - old.position).Length(), 0.01) << w.index;
        ASSERT_EQ(std::tie(w.prevIndex, w.nextIndex, w.branchId),
                  std::tie(old.prevIndex, old.nextIndex, old.branchId));
        ASSERT_NEAR(w.roadLeft, old.roadLeft, 0.001);
        if (w.branchId == Waypoint::mainPath) {
            ASSERT_NEAR(w.lines[addedLine].lateral, old.lines[1].lateral + 0.5f, 0.001);
        }
    }
    EXPECT_EQ(At(31).reverb.GetReverbLeft(), 15);
    EXPECT_NEAR(At(31).reverb.GetReverbDecay(), 2, 0.02);
    EXPECT_EQ(At(30).specialEvent, Waypoint::speedLimit);
    EXPECT_EQ(path.teleportwp, 31);
}

TEST_F(PathEditor, LeavingWaitsForAnAnswerAndAFailedSaveKeepsTheChanges) {
    Load();
    EXPECT_TRUE(waypointEditor->ConfirmSaveBeforeLeaving());
    Type({ScanCode::leftCtrl, ScanCode::backslash});
    bar.Press("unsupported/test options", "Increase Waypoint distance (5.00)", "<-- Back",
              "Return To Editor Hub");
    session.Restart();
    Type({ScanCode::escape});
    session.Run(0.2);
    ASSERT_EQ(bar.Title(), "save AIW 1st?");

    const std::string fileName = std::exchange(path.aiwPath, session.Path() + "missing\\folder.aiw");
    bar.Press("yes");
    session.Run(0.2);
    EXPECT_EQ(bar.Title(), "save AIW 1st?");
    EXPECT_FALSE(options->endProgram);
    path.aiwPath = fileName;
    bar.Press("yes");
    session.Run(0.2);
    EXPECT_TRUE(options->endProgram);
    EXPECT_THAT(session.Read(pathFile), testing::HasSubstr("waypointspan=5.05"));

    Open();
    bar.Press("unsupported/test options", "Decrease Waypoint distance");
    EXPECT_FALSE(waypointEditor->ConfirmSaveBeforeLeaving());
    bar.Press("no");
    EXPECT_TRUE(waypointEditor->ConfirmSaveBeforeLeaving());
    EXPECT_FLOAT_EQ(path.waypointspan, 5);

    Open();
    bar.Press("Edit Driver Stats");
    bar.Set("Best %", 1.1f);
    EXPECT_FALSE(waypointEditor->ConfirmSaveBeforeLeaving());
    bar.Press("yes");
    EXPECT_THAT(session.Read(pathFile), testing::HasSubstr("BestAdjust=(1.1000)"));
}

TEST_F(PathEditor, WhoLeavesTheCarWithoutSavingKeepsHisWork) {
    Open();
    const ptrdiff_t before = Count(Waypoint::mainPath);
    Select({100, 101});
    bar.Press("delete waypoints");
    EXPECT_FALSE(waypointEditor->ConfirmSaveBeforeLeaving());
    bar.Press("no");
    EXPECT_TRUE(waypointEditor->ConfirmSaveBeforeLeaving());
    EXPECT_EQ(Count(Waypoint::mainPath), before - 2);
    ExpectSoundLinks();
}

TEST_F(PathEditor, ReplacingTheMainPathAsksAndEachSavingKeepsABackup) {
    Open();
    session.HandPlayerToAI();
    const ptrdiff_t before = Count(Waypoint::mainPath);
    const std::string file = session.Read(pathFile);
    bar.Press("record a path");
    session.Run(10);
    bar.Press("press to stop", "add new path as main", "no");
    EXPECT_EQ(Count(Waypoint::mainPath), before);
    for (Waypoint& waypoint : path.InUse()) waypoint.branchId = Waypoint::firstPitLane;  // no main path left
    bar.Press("add new path as main", "yes");
    EXPECT_EQ(Count(Waypoint::firstPitLane), 0);
    EXPECT_LT(Count(Waypoint::mainPath), before);
    bar.Press("save waypoints");
    EXPECT_EQ(session.Read("backup.aiw"), file);
    const std::string saved = session.Read(pathFile);
    bar.Press("save waypoints");
    EXPECT_EQ(session.Read("backup.aiw"), saved);
}

TEST_F(PathEditor, ClosingTheWindowAsksOnceForUnsavedWork) {
    Open();
    bar.Press("unsupported/test options", "Increase Waypoint distance");
    osMan->WindowProc({.kind = platform::WindowMessage::quit});
    EXPECT_EQ(options->NextState(), GameState::Run);
    EXPECT_EQ(bar.Title(), "save AIW 1st?");
    osMan->WindowProc({.kind = platform::WindowMessage::quit});
    EXPECT_EQ(options->NextState(), GameState::Post);
}

TEST_F(PathEditor, ARectangleTogglesTheShownWaypointsAndTheirMarkers) {
    session.SetUpRace(1, 1);
    Open();
    session.Run(5);  // until the car, and the camera with it, has settled
    const WaypointMarkers& markers = waypointEditor->markers;
    ASSERT_TRUE(markers.unselected && markers.selected);
    const auto dragOverAll = [&] { bar.DragBeside(0, 0, vidMan->screenWidth, vidMan->screenHeight); };
    const auto selected = [&] { return std::ranges::count(path.waypoints, true, &Waypoint::selected); };
    bar.Press("show/hide menu", "hide pit waypoints", "hide special waypoints");
    EXPECT_EQ(markers.unselected->ActiveCount(), Count(Waypoint::mainPath));
    bar.DragBeside(100, 100, 100, 100);
    EXPECT_EQ(bar.Title(), "Show Hide Menu");
    dragOverAll();
    EXPECT_EQ(bar.Title(), "Selected Waypoint Menu");
    EXPECT_THAT(selected(), testing::AllOf(testing::Gt(10), testing::Lt(Count(Waypoint::mainPath))));
    EXPECT_EQ(markers.selected->ActiveCount(), selected());
    EXPECT_EQ(markers.unselected->ActiveCount() + selected(), Count(Waypoint::mainPath));
    dragOverAll();
    EXPECT_EQ(selected(), 0);
    EXPECT_TRUE(bar.Has("record a path"));
}

TEST_F(PathEditor, TheArrowKeysChangeWhatIsShown) {
    Open();
    Select({40});
    Waypoint& w = At(40);
    WaypointLine& line = w.lines[1];
    Display& display = waypointEditor->display;
    constexpr int ctrl = ScanCode::leftCtrl, shift = ScanCode::leftShift, alt = ScanCode::leftAlt;
    const struct {
        uint32_t shown;
        int32_t visibleLine;
        std::vector<int> keys;
        float& value;
        float change;
    } cases[] = {
        {Display::corridors | Display::collisionCorridors, 1, {ctrl, ScanCode::up}, w.roadLeft, 0.75f},
        {Display::corridors, -1, {ctrl, alt, ScanCode::left}, w.roadRight, -0.075f},
        {Display::corridors, -1, {ScanCode::up}, w.roadLeft, 0},
        {Display::collisionCorridors, -1, {shift, ScanCode::down}, w.wallLeft, -0.075f},
        {Display::cutTrack | Display::alphaValues, -1, {ctrl, ScanCode::right}, w.cutRight, 0.075f},
        {Display::cutTrack | Display::collisionCorridors, -1, {ctrl, ScanCode::up}, w.wallLeft, 0},
        {Display::orientation, -1, {ctrl, ScanCode::right}, w.lines[0].orientation.y, 0.025f},
        {0, 1, {ctrl, ScanCode::right}, line.lateral, 0.025f},
        {0, -1, {ctrl, ScanCode::up}, w.position.x, 0},
        {0, -1, {shift, ScanCode::up}, w.position.x, 0.05f},
        {0, -1, {shift, ScanCode::left}, w.position.z, -0.05f},
    };
    for (int i = 0; const auto& [shown, visibleLine, keys, value, change] : cases) {
        display.flags = Display::mainWaypoints | shown;
        display.visibleLines[0] = visibleLine;
        const float before = value;
        Type(keys);
        EXPECT_NEAR(value - before, change, 0.001) << i;
        ++i;
    }

    EXPECT_FLOAT_EQ(w.cutEdgeLeft, w.roadLeft + w.cutLeft) << "cutting begins at the new edge";
    EXPECT_FLOAT_EQ(w.cutEdgeRight, w.roadRight + w.cutRight);

    display.visibleLines[0] = 1;
    display.textKinds[0] = Display::radius;
    line.turnCurvature = 0.01f;
    for (int i = 0; i < 10; ++i) Type({ctrl, ScanCode::down});
    EXPECT_EQ(DescribeWaypoint(w, display, session.Car()).text, "38.55m* ");
    const float lateral = line.lateral;
    Type({ctrl, ScanCode::left});
    EXPECT_EQ(std::pair(line.lateral, line.flags), std::pair(lateral, 0u));

    display.textKinds = {Display::driftMode, Display::recordedSpeed, Display::radius};
    display.visibleLines = {1, 0, 2};
    Type({ctrl, ScanCode::right});
    w.lines[0].recordedSpeed = 10, w.lines[2].turnCurvature = 0;
    playerFile->speedUnits.SetClamped(false);
    const SpeedText label = DescribeWaypoint(w, display, session.Car());
    EXPECT_EQ(label.text, "drifttype_0 22.37mph -- ");
    EXPECT_TRUE(label.setByHand);
}

TEST_F(PathEditor, SmoothsLinesOrientationsAndWidthsAlongARun) {
    Open();
    const std::vector<Waypoint> before = path.waypoints;
    At(12).lines[1].lateral += 2;
    At(12).lines[0].orientation.y += 1;
    At(12).roadLeft += 3;
    Select(Range(10, 5));
    for (const char* needsVisibleLine : {"normalize curve", "Normalize Oriantations"}) {
        ClearScreenMessages();
        bar.Press(needsVisibleLine);
        EXPECT_EQ(CountScreenMessages(), 1u);
    }
    EXPECT_EQ(path.pathState, PathState::saved);

    waypointEditor->display.visibleLines[0] = 1;
    waypointEditor->display.flags |= Display::orientation;
    bar.Press("normalize curve", "Normalize Oriantations", "normalize blocks");
    EXPECT_NEAR(At(12).lines[1].lateral, before[12].lines[1].lateral, 0.05);
    EXPECT_NEAR(At(12).lines[0].orientation.y, before[12].lines[0].orientation.y, 0.01);
    EXPECT_NEAR(At(12).roadLeft, before[12].roadLeft, 0.01);
    At(10).lines[0].orientation = {1, 1, 1};
    bar.Press("Reset Oriantations", "reset current line");
    EXPECT_LT((At(10).lines[0].orientation - before[10].lines[0].orientation).Length(), 0.05);
    EXPECT_EQ(At(14).lines[1].lateral, 0);
}

TEST_F(PathEditor, LinksStaySoundWhileCarsRaceOnThem) {
    session.SetUpRace(3, 3);
    Open();
    session.HandPlayerToAI();
    session.Run(15);
    bar.Press("unsupported/test options", "reset special waypoints");
    const int32_t firstOfLane = int32_t(Count(Waypoint::mainPath)), fork = At(firstOfLane).prevIndex;
    const Vec3 teleportStart = At(path.teleportwp).position;
    Select({fork});
    bar.Press("delete waypoints");
    EXPECT_EQ(At(fork - 1).branch, &At(firstOfLane));
    Select({firstOfLane});
    bar.Press("delete waypoints");
    EXPECT_EQ(At(firstOfLane + 1).prev, &At(fork - 1));
    bar.Press("save waypoints");
    EXPECT_EQ(At(path.teleportwp).position.x, teleportStart.x);

    Select({100, 102});
    for (const char* refused : {"add between", "delete a branch", "join to main track", "join as a branch"})
        bar.Press(refused);
    EXPECT_EQ(path.pathState, PathState::saved);
    Select({100, 101});
    bar.Press("add between");  // the array of waypoints has to grow
    const Waypoint& added = *At(100).next;
    EXPECT_EQ(std::pair(added.next, added.branchId), std::pair(&At(101), 0));
    EXPECT_NEAR(added.roadLeft, At(100).roadLeft, 1.5);
    Select({200, 201});
    bar.Press("delete a branch");
    EXPECT_TRUE(!At(200).next && !At(201).prev);
    Select({200, 201});
    bar.Press("join to main track");
    ExpectSoundLinks();
    EXPECT_TRUE(session.RunUntil([&] { return session.Slot(1).scoring->laps == 1; }, 90));

    const ptrdiff_t main = Count(Waypoint::mainPath);
    for (const char* kind : {"1st pit extension", "2nd pit", "1st pit"}) {
        bar.Press("record a path");
        session.Run(2);
        bar.Press("press to stop", std::string("add new path and mark as ") + kind);
        ExpectSoundLinks();
    }
    EXPECT_EQ(std::tuple(Count(0), path.pitlanes, path.gridStart), std::tuple(main, 2, 3));
    EXPECT_THAT((std::array{Count(1), Count(2)}),
                testing::Each(testing::AllOf(testing::Gt(5), testing::Lt(40))));

    Select(Range(0, path.WaypointCount()));
    bar.Press("cap end of path segment", "delete waypoints");
    session.Run(1);
    bar.Press("unsupported/test options", "delete all waypoints", "yes", "find corridors", "save waypoints");
    session.Run(1);
    EXPECT_TRUE(path.waypoints.empty());
}

TEST_F(PathEditor, ABetterLapBecomesTheLineAndATestRunNotesTheAIsSpeeds) {
    session.SetUpRace(0, 9);
    Open();
    session.HandPlayerToAI();
    session.Run(20);
    waypointEditor->AddDrivingLine("MINE");
    bar.Press("path sub menu");
    bar.Set("Current Path", int(addedLine));
    bar.Press("Record a new best path");
    const auto await = [&](const char* title) {
        return session.RunUntil([&] { return bar.Title() == title; }, 90);
    };
    ASSERT_TRUE(await("recording MINE") && await("recording best"));
    const float best = path.drivingLines[addedLine].bestTime;
    EXPECT_TRUE(bar.Has(FormatText("New Best time = %.4f!", best)));
    float sum = 0;
    for (const Waypoint& w : path.InUse()) {
        if (w.branchId != Waypoint::mainPath) continue;
        ASSERT_NEAR(w.lines[addedLine].lateral, w.lines[0].lateral, 3) << w.index;
        ASSERT_GT(w.lines[addedLine].recordedSpeed, 10) << w.index;
        sum += w.lines[addedLine].recordedTime;
    }
    EXPECT_NEAR(sum, best, 0.3);

    path.drivingLines[addedLine].bestTime = 20;
    const float speed = At(50).lines[addedLine].recordedSpeed;
    ASSERT_TRUE(session.RunUntil([&] { return bar.Has("Old time stands = 20.0000!"); }, 90));
    EXPECT_EQ(At(50).lines[addedLine].recordedSpeed, speed);
    bar.Press("reset MINE time", "stop recording best", "unsupported/test options", "ForceLine: none",
              "ForceLine: F", "<-- Back", "path sub menu");
    EXPECT_EQ(path.drivingLines[addedLine].bestTime, DrivingLine::noTime);
    bar.Set("Ready AI speed trial", true);
    ASSERT_TRUE(await("test run"));
    ASSERT_TRUE(session.RunUntil([] { return waypointEditor->forcedLine == -1; }, 90));
    EXPECT_GT(At(50).lines[1].testSpeed, 10);
    EXPECT_EQ(At(50).lines[0].testSpeed, -1);
}

TEST_F(PathEditor, AReplayedLapBecomesTheLine) {
    session.SetUpRace(0, 5);
    Load();
    session.HandPlayerToAI();
    const VehicleScoring& scoring = *session.Slot().scoring;
    ASSERT_TRUE(session.RunUntil([&] { return scoring.laps == 1; }, 100));
    const float lapStart = float(session.Time());
    ASSERT_TRUE(session.RunUntil([&] { return scoring.laps == 2; }, 100));
    const float lap = float(session.Time()) - lapStart;
    session.Run(5);
    session.Unload();
    ASSERT_TRUE(session.Load([] {
        replayMan->playbackFile = replayMan->lastSavedName;
        replayMan->state = ReplayMan::playback;
    }));
    replayMan->SetPosition(float((lapStart - 5) / replayMan->GetEndTime()));

    puppetMaster->SelectEditor(PuppetMaster::waypoints);
    waypointEditor->AddDrivingLine("SEEN");
    bar.Press("path sub menu");
    bar.Set("Current Path", int(addedLine));
    bar.Press("Record a new best path");
    ASSERT_TRUE(session.RunUntil([&] { return bar.Title() == "recording best"; }, 100));
    EXPECT_NEAR(path.drivingLines[addedLine].bestTime, lap, 0.3);
    for (int32_t i = 0; i < Count(Waypoint::mainPath); ++i) {
        ASSERT_NEAR(At(i).lines[addedLine].lateral, At(i).lines[0].lateral, 3) << i;
        ASSERT_GT(At(i).lines[addedLine].recordedSpeed, 10) << i;
    }
}

TEST_F(PathEditor, ARecordingIsHiddenWithTheWaypointsAndNamingSaysWhatItNeeds) {
    Open();
    bar.Press("record a path", "press to stop");
    Select({5});
    bar.Press("unselect all", "show/hide menu", "hide pit waypoints");
    EXPECT_FALSE(waypointEditor->markers.recorded);
    bar.Press("show pit waypoints");
    EXPECT_TRUE(waypointEditor->markers.recorded);

    bar.Press("<-- Back", "record a path", "press to stop", "add new path as main");
    EXPECT_TRUE(path.IsMainPathComplete()) << "a car that stood has recorded nothing";

    ClearScreenMessages();
    bar.Press("path sub menu", "Name a new path");  // a name is typed in the menus, which this session lacks
    EXPECT_EQ(CountScreenMessages(), 1u);
}

TEST_F(PathEditor, PagesThroughThePlacesAndPutsTheCarIntoThePits) {
    Open();
    bar.Press("set grid/pit/garage", "add alt start location");
    for (int page = 1; page < 13; ++page)
        bar.Press(FormatText("see slots %d-%d", 8 * page + 1, 8 * page + 8));
    bar.Press("record alt start loc 104 (empty)");
    EXPECT_LT((path.altGrid[103].position - session.Car().GetReferencePosition()).Length(), 0.1);
    bar.Press("see slots 1-8", "create 8 more alt start positions");
    EXPECT_THAT((std::array{path.grid.size(), path.altGrid.size(), path.teleport.size()}),
                testing::Each(112));

    bar.Press("exit alt start loc", "set grid/pit/garage", "add garage location", "see pits 5-8 garages");
    path.garages[size_t(5 + 2 * path.pitspots)] = {};
    bar.Press("record pit 5 garage 1", "record pit 6 garage 3 (not required)");
    EXPECT_TRUE(bar.Has("record pit 6 garage 3 (done!!!)"));
    EXPECT_LT((path.GetGarageLocation(5, 2).position - path.altGrid[103].position).Length(), 0.1);

    bar.Press("exit garage loc", "set grid/pit/garage", "add pit location");
    path.pits[1] = {};
    Type({ScanCode::leftCtrl, ScanCode::p});
    EXPECT_TRUE(bar.Has("record pit loc 44 (done)<<<<<<") && bar.Has("see slots 0-8"));
    for (int i = 0; i < 2; ++i) Type({ScanCode::leftCtrl, ScanCode::n});
    EXPECT_LT((session.Car().GetReferencePosition() - path.pits[0].position).Length(), 0.3);
    for (int page = 1; page < 7; ++page) bar.Press("see slots");
    bar.Press("N/A", "see slots 1-8");
}

TEST_F(PathEditor, LoadsPitSpotsFromCurves) {
    session.Write("Forgeyard/Locations/Larkfield/pits.mtn",
                  "AICURVE_PITTOSTOP_00\n{\npos=(1, 2, 3)\npos=(10, 0, "
                  "5)\n}\nAICURVE_PITTOSTOP_01\n{\npos=(20, 0, 5)\n}\n"
                  "AICURVE_PITTOSTOP_07\n{\npos=(30, 0, 5)\n}\n");
    Open();
    const Vec3 third = path.pits[2].position;
    const auto pick = [&](const char* mode, size_t file) {
        bar.Press("unsupported/test options", "Load AIW path menu", mode);
        bar.Press(bar.Entries().at(1 + file));
    };
    pick("load fastest line from file", 0);
    pick("Load pit locations from file", 1);  // file 1, the path file, has no curves
    EXPECT_EQ(path.pathState, PathState::saved);
    pick("Load pit locations from file", 0);
    const float nose = session.Car().GetReferenceOffset().Length();
    for (const size_t i : {0u, 1u}) {
        EXPECT_LT((path.pits[i].position - Vec3(10 * float(i + 1) - nose, 0, -5)).Length(), 0.001);
        EXPECT_NEAR(AxesFromOrientation(path.pits[i].orientation).forward.x, -1, 0.001);
    }
    EXPECT_EQ(path.pits[2].position, third);
}

}  // namespace
