// A track without a path file gets its paths, from a driven car or from a modelling tool's export, and is
// raced.
#include <numbers>

#include "ai/driver/aidriver.h"
#include "ai/editedtrack.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "support/testinput.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/garagesetup.h"

namespace {

using Points = std::vector<Vec3>;
using testing::HasSubstr;

// Writes one shape in the form of the modelling tool's text export, a count followed by numbered
// knots.
std::string Shape(const char* name, const Points& vertices) {
    std::string text =
        FormatText("*SHAPEOBJECT {\n *NODE_NAME \"%s\"\n *SHAPE_LINE 0 {\n  *SHAPE_VERTEXCOUNT %zu\n", name,
                   vertices.size());
    // The export has its height last, so y and z change places here. The importer has to swap them
    // back.
    for (int i = 0; const Vec3& v : vertices)
        text += FormatText("  *SHAPE_VERTEX_KNOT %d %f %f %f\n", i++, v.x, v.z, v.y);
    return text + " }\n}\n";
}

// Survey comes first, since it collects the points and removes the path file. Each test then
// builds a path by its own means and ends in the same race.
struct NewTrack : EditedTrack {
    static constexpr const char* exportFile = "Forgeyard/Locations/Larkfield/Larkfield.ase";

    // Where the maker of the track would drive and park: taken from the example's own path file, which is
    // then removed.
    Points lap, lane;
    TrackLocations places;

    void Survey() {
        Load();
        // Splits the waypoints by branch: the main path goes to lap, the pit lane to lane, and the
        // spurs beyond are left out.
        for (const Waypoint& w : path.InUse())
            if (w.branchId <= Waypoint::firstPitLane)
                (w.branchId == Waypoint::mainPath ? lap : lane).push_back(w.position);
        // Must be copied before the session is unloaded, because afterwards the path no longer
        // serves as a source.
        places = path;
        session.Unload();
        std::filesystem::remove(session.folder / pathFile);
    }

    void Park(const LocationEntry& place) {
        session.Car().SetReferencePose(place.orientation, place.position, true);
    }

    // Drives the car along the route while the editor records it, until the editor stops by itself or the
    // last point is reached.
    void Record(const Points& route, float speed) {
        Vehicle& car = session.Car();
        LocationEntry start{route[0], {}};
        // Points the car along the first stretch of the route, so that the recording does not
        // begin with a turn on the spot.
        ASSERT_TRUE(OrientationFromVectors(route[1] - route[0], {0, 1, 0}, start.orientation));
        car.StopMotion();
        Park(start);
        car.StartEngine(true);
        bar.Press("record a path");
        session.stepsPerFrame = route.size() > lane.size() ? 200 : 8;  // fewer frames save time on the lap
        TestWheel wheel;
        size_t aim = 1;
        // Steers towards a point some way ahead. The aim moves on while that point is nearer than
        // 14 m, but stops at the last one, so the index stays valid.
        session.beforeStep = [&] {
            while (aim + 1 < route.size() && (route[aim] - car.position).Length() < 14) ++aim;
            // Turns the way to the aim into the car's own axes, where x is the sideways part.
            const Vec3 way = car.orientation.TransposeTimes(route[aim] - car.position);
            // The steering grows with the sideways offset and falls with the squared distance, so
            // a circle leads through the aim. With 1 m aside and 10 m ahead the amount is 5.5 /
            // 101, about 0.054.
            const double angle = -5.5 * way.x / way.LengthSquared(), lacking = speed - car.GetForwardSpeed();
            // The angle becomes a fraction of the steering lock. Missing 1.5 m/s gives half
            // throttle, and 2 m/s too many give half brake, so the two pedals are never pressed
            // together.
            wheel.Drive(std::clamp(angle / car.setup->GetValue(GarageSetup::SteerLock), -1.0, 1.0),
                        std::clamp(lacking / 3, 0.0, 0.6), std::clamp(-lacking / 4, 0.0, 0.8));
        };
        EXPECT_TRUE(session.RunUntil(
            [&] {
                // The menu entry vanishes when the editor ends the recording itself. Otherwise the
                // car has to come within 3 m of the last point.
                return !bar.Has("press to stop") ||
                       (aim + 1 == route.size() && (route[aim] - car.position).Length() < 3);
            },
            200))
            << aim;
        // The callback refers to the wheel and the aim, which end with this function, so it must
        // be removed before the return.
        session.beforeStep = {};
        session.stepsPerFrame = 8;
        car.StopMotion();
        if (bar.Has("press to stop")) bar.Press("press to stop");
    }

    // Links an end of the pit lane to the main path. From the nearest main waypoint it first walks
    // some steps along the given pointer, so that the joint is stretched and not square to the
    // road.
    void JoinAsBranch(int32_t laneEnd, int steps, Waypoint* Waypoint::*away) {
        Waypoint* main = path.ScanNearestWaypoint(At(laneEnd).position, Waypoint::mainPath);
        while (steps-- > 0) main = main->*away;
        Select({laneEnd, main->index});
        bar.Press("join as a branch");
    }

    void ExpectARaceWithAStop() {
        session.SetUpRace(3, 2);
        // Frames of 80 steps, or 0.2 s, save time over a race of two laps.
        session.stepsPerFrame = 80;
        Load();
        session.HandPlayerToAI();
        EXPECT_NEAR(path.lap_length, 2383, 25);
        EXPECT_GT(At(0).cornerSpeed, 50) << "where a recorded lap ends nobody brakes";
        EXPECT_LT(path.lapTimeEstimate, 63) << "no kinks where the next picture was drawn";
        EXPECT_NEAR(path.sector_1_length, path.lap_length / 3, 15);
        session.Run(40);
        session.Slot(3).aiDriver->RequestPit();  // the last on the grid: no car beside it is in its way
        ASSERT_TRUE(session.RunUntil([] { return steward->AllVehiclesFinished(); }, 300));
        // The stop shows that the joints, the pit lane and the spurs to the pits work together,
        // since a gap in any of them would keep the car out.
        EXPECT_EQ(session.Slot(3).scoring->pitStops, 1);
        for (int i = 0; i < 4; ++i) {
            EXPECT_EQ(session.Slot(i).scoring->laps, 2) << i;
            EXPECT_TRUE(session.Slot(i).scoring->finishStatus != retiredVehicle) << i;
        }
    }
};

TEST_F(NewTrack, IsRecordedFromTheDrivenCarSavedAndRaced) {
    Survey();
    Open();
    ASSERT_TRUE(path.waypoints.empty());
    const Vec3 stand = session.Car().position;
    // Looks for the nearest point in plan only. With the height included, the check that follows
    // would partly confirm itself.
    const Vec3 road = *std::ranges::min_element(
        lap, {}, [&](const Vec3& point) { return Vec3(point.x - stand.x, 0, point.z - stand.z).Length(); });
    EXPECT_NEAR(stand.y, road.y, 0.5) << "the car waits on the road, not on the ground below it";
    EXPECT_FALSE(dynMan->GetSafetyCar().IsInUse()) << "it would stand in the way";
    // The route goes ten points past a full lap. The shift covers the last thirty, which are those
    // ten and the twenty before them, so the editor must close the ring across a gap of 1.5 m.
    Points round = lap;
    round.insert(round.end(), lap.begin(), lap.begin() + 10);
    // No driver comes round to just where he began: the last points lie beside the first.
    for (int i = 30; i > 0; --i) round[round.size() - size_t(i)].x += 1.5f;
    Record(round, 17);
    bar.Press("add new path as main");
    EXPECT_TRUE(path.IsMainPathComplete());
    EXPECT_NEAR(At(20).roadLeft + At(20).roadRight, 12, 1) << "the AI can drive on it at once";
    // New waypoints are appended, so the count before the lane is recorded is the index of the
    // lane's first waypoint.
    const int32_t firstOfLane = path.WaypointCount();
    EXPECT_NEAR(firstOfLane, std::ssize(lap), 5);

    Record(lane, 15);
    bar.Press("add new path and mark as 1st pit");
    // The entry joins two waypoints before the nearest one and the exit two after it, both in the
    // direction of travel.
    JoinAsBranch(firstOfLane, 2, &Waypoint::prev);
    JoinAsBranch(path.WaypointCount() - 1, 2, &Waypoint::next);
    bar.Press("find corridors");
    EXPECT_TRUE(bar.Has("find corridors *"));
    EXPECT_NEAR(At(20).roadLeft + At(20).roadRight, 12, 1);

    // Pressing the entry that reads off turns the generation on. After two recorded places the
    // editor then continues the grid, which is why the eighth shows as done below.
    bar.Press("unsupported/test options", "Auto grid Gen Off", "<-- Back", "set grid/pit/garage",
              "add start location");
    // The comma joins both calls into one statement, so the loop parks the car before each press.
    for (const int place : {0, 1})
        Park(places.grid[size_t(place)]), bar.Press(FormatText("record start loc %d", place + 1));
    EXPECT_TRUE(bar.Has("record start loc 8 (done)"));
    bar.Press("exit start loc", "set grid/pit/garage", "add pit location");
    for (size_t pit = 0; pit < 4; ++pit)
        Park(places.pits[pit]), bar.Press(FormatText("record pit loc %zu", pit + 1));
    bar.Press("exit pit loc", "set grid/pit/garage", "add garage location");
    for (size_t pit = 0; pit < 4; ++pit)
        Park(places.garages[pit]), bar.Press(FormatText("record pit %zu garage 1", pit + 1));
    bar.Press("exit garage loc", "set grid/pit/garage", "add aux location");
    Park(places.aux[1]);
    bar.Press("Pace Car Pit Start", "exit aux loc", "save waypoints <-");
    EXPECT_TRUE(bar.Has("save waypoints"));

    bar.Press("Return To Editor Hub");
    session.Restart();  // the weekend goes on without loading the track anew
    // Looks for the spurs to the eighth grid place and the fourth pit, the last ones recorded,
    // which the restart must have created.
    EXPECT_TRUE(path.FindBranchEnd(path.gridStart + 7));
    EXPECT_TRUE(path.FindBranchEnd(path.pitStart + 3));
    ExpectARaceWithAStop();
}

TEST_F(NewTrack, IsImportedFromAnExportAndRaced) {
    Survey();
    Points stalls;
    for (size_t pit = 0; pit < 6; ++pit) stalls.push_back(places.pits[pit].position);
    session.Write(exportFile, Shape("runstartLOC", {lap[440]}) + Shape("pace", lap) + Shape("pitlane", lane) +
                                  Shape("pitpositions", stalls) +
                                  Shape("startLOC", {places.grid[0].position}));
    Load();
    EXPECT_LT((path.grid[0].position - places.grid[0].position).Length(), 12);
    // Only the first place was exported. The second is generated beside it, at the distance
    // between the two columns.
    for (const auto& table : {path.grid, path.teleport})
        EXPECT_NEAR((table[0].position - table[1].position).Length(), path.LaneSpacing, 0.2);
    // Headings that differ by a full turn are the same. For 3.13 and -3.13 the plain difference is
    // 6.26, but the remainder is only about -0.02.
    EXPECT_NEAR(
        std::remainder(path.pits[5].orientation.y - places.pits[5].orientation.y, 2 * std::numbers::pi), 0,
        0.05);
    // Six stalls were exported, so the seventh pit has to stay empty and not get an invented
    // place.
    EXPECT_TRUE(path.pits[6].IsZero());
    EXPECT_NEAR(path.teleportwp, 440, 3);

    std::filesystem::remove(session.folder / exportFile);  // no longer needed: the path file has been written
    ExpectARaceWithAStop();
}

TEST_F(NewTrack, ADamagedExportGivesWhatItHoldsAndSaysWhatItLacks) {
    Load();
    std::filesystem::remove(session.folder / pathFile);
    // A straight of 12 m gets waypoints at 0, 5 and 10 m, hence the three that several cases
    // expect.
    const std::string line = Shape("pace", {{0, 1, 0}, {12, 1, 0}});
    // In the fourth case the knots with nan and 1e30 are refused, and the remaining ones at 0 and
    // 12 m still give three waypoints. The long line gives 30001 / 5 = 6000 full steps and so 6001
    // waypoints.
    const struct {
        std::string text;
        ptrdiff_t waypoints;
        const char* trace;
    } cases[] = {
        {"nothing", 0, "No 'pace' path found"},
        {"pace\n", 0, "No vertex data"},
        {Shape("pace", {{0, 0, 0}}), 0, "Not enough vertex data"},
        {"pace\nSHAPE_VERTEXCOUNT\nv 0 0 0 1\nv 1 nan 0 0\nv 2 1e30 0 0\nv 3 12 0 1", 3, "Not a vertex"},
        {line + "pitlane\n", 3, "no pit lane was found"},
        {Shape("pace", {{0, 0, 0}, {30001, 0, 0}}), 6001, "reallocated with double the size"},
        {line + Shape("pitpositions", Points(60, {3, 0, 4})), 3, "default pit location set."},
    };
    for (const auto& [text, waypoints, trace] : cases) {
        session.Write(exportFile, text);
        // Reading succeeds even when the export yields nothing. What is lacking shows only in the
        // path's state and in the trace.
        ASSERT_TRUE(path.ReadAIW(path.aiwPath));
        EXPECT_EQ(Count(Waypoint::mainPath), waypoints) << trace;
        EXPECT_EQ(path.IsMainPathComplete(), waypoints > 0) << trace;
        EXPECT_THAT(session.ReadTrace(), HasSubstr(trace));
    }
    // These checks look at the result of the last case, so they depend on the order of the table.
    EXPECT_EQ(At(2).position, Vec3(10, 9, 0));
    // Even an open line is closed into a ring, with the last waypoint leading back to the first.
    EXPECT_EQ(At(2).next, &At(0));
    EXPECT_EQ(path.pits.back().position, Vec3(3, 0, 4));
}

}  // namespace
