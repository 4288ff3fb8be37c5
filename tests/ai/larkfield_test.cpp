// The example track's generated paths, held against its meshes.
#include <gtest/gtest.h>

#include <regex>

#include "ai/driver/aidriver.h"
#include "ai/path/aidatabase.h"
#include "ai/path/corridordraw.h"
#include "ai/path/ground.h"
#include "racecontrol/steward.h"
#include "support/session.h"
#include "world/specialfx.h"
#include "world/terrainmaterial.h"

namespace {

// Tells whether there is ground at the point, made of a material that counts as road, at about the
// point's own height. The hit is tested first because its triangle may be read only then.
bool IsOnRoad(const Vec3& point, float tolerance = 0.1f) {
    const GroundHit ground = ProbeGround(point, 1);
    return ground && GetTerrain(*ground.triangle)->legal &&
           std::fabs(float(ground.height) - point.y) < tolerance;
}

TEST(Larkfield, LapDistancesAndSectorsComeFromTheTimingLines) {
    // A path that has just been recorded or imported knows no distances yet.
    Session session(1, [](StartFolder& folder) {
        const std::string file = "Forgeyard\\Locations\\Larkfield\\Larkfield.aiw";
        // Strips the stored distances from the path file before the session reads it, so that
        // loading has to work them out.
        folder.Write(file, std::regex_replace(folder.Read(file), std::regex("wp_score=.*\n"), ""));
    });
    ASSERT_TRUE(session.Load());
    AIDatabase& path = *aiDatabase;
    const std::vector<TrackWorker>& marshals = steward->workers.workers;
    EXPECT_GT(marshals.back().lapDistance - marshals.front().lapDistance, path.lap_length / 2);
    EXPECT_NEAR(steward->lights.pitExitDistance, 72, 5);
    EXPECT_NEAR(steward->pitEntryDistance, path.lap_length - 505, 10);
    // Wipes the results of loading, so the checks below can pass only with values computed by the
    // call that follows.
    path.lap_length = path.sector_1_length = path.sector_2_length = 0;
    path.ComputeLapDistances();
    EXPECT_NEAR(path.lap_length, 2383, 2);
    EXPECT_NEAR(path.sector_1_length, path.lap_length / 3, 6);
    EXPECT_NEAR(path.sector_2_length, path.lap_length * 2 / 3, 6);

    // The distance grows evenly from waypoint to waypoint, also in the pit lane. It begins anew only at the
    // finish line.
    for (const Waypoint& w : path.InUse()) {
        // Lets the main path and the first pit lane through. Spurs to single places have no even
        // spacing.
        if (w.branchId > Waypoint::firstPitLane) continue;
        const bool atLine = w.sectorId == 2 && w.next->sectorId == 0;
        // The last waypoint before the line has a successor near zero, so one lap is added. From
        // 2381 m to 3 m this gives 3 - 2381 + 2383 = 5.
        EXPECT_NEAR(w.next->lapDistance - w.lapDistance + (atLine ? path.lap_length : 0), 5, 1.2) << w.index;
        // Sectors are thirds of the lap: at 1000 m, 3 * 1000 / 2383 is 1.26, which is cut to
        // sector 1.
        EXPECT_EQ(w.sectorId, int(3 * w.lapDistance / path.lap_length)) << w.index;
    }
    EXPECT_FALSE(path.IsPlayerPitOnLeft());
    EXPECT_NEAR(path.pitEntryDistance, path.lap_length - 525, 10);
}

TEST(Larkfield, LinesAndPlacesLieOnTheRoadAndCorridorsPromiseNoMoreThanThereIs) {
    Session session;
    ASSERT_TRUE(session.Load());
    AIDatabase& path = *aiDatabase;
    for (const Waypoint& w : path.InUse()) {
        SCOPED_TRACE(w.index);
        if (w.bitfields == Waypoint::locationWaypoint) continue;
        for (const WaypointLine& line : w.lines) {
            // Tests a strip 1.8 m wide around each line, so that a car's wheels and not just its
            // centre find road.
            for (const float aside : {-0.9f, 0.9f})
                EXPECT_TRUE(IsOnRoad(line.point + w.perpendicular * aside));
            EXPECT_LT(std::fabs(line.turnCurvature), 1 / 25.0);
        }
        // Measures on a copy and leaves the path as it is. The comparison is one-sided: a stored
        // corridor may be narrower than the road, but hardly wider.
        Waypoint measured = w;
        measured.ComputeFrameAndWidths(false);
        EXPECT_LT(w.roadLeft, measured.roadLeft + 0.3f);
        EXPECT_LT(w.roadRight, measured.roadRight + 0.3f);
    }
    for (const auto& table : {path.grid, path.pits, path.garages, path.teleport})
        for (const LocationEntry& place : table) EXPECT_TRUE(IsOnRoad(place.position));
    for (const auto& table : {path.grid, path.pits})
        for (const LocationEntry& place : table) EXPECT_TRUE(place.link);
}

TEST(Larkfield, MissingCorridorsAreMeasuredAtTheSessionsStartAndCanBeShown) {
    Session session;
    session.SetUpRace(3, 1);
    ASSERT_TRUE(session.Load());
    Waypoint& onGrid = aiDatabase->waypoints.at(470);
    onGrid.roadLeft = onGrid.wallLeft = 0;
    // The missing flag is what makes the restart measure again. Without clearing it, the zeroed
    // widths would remain.
    aiDatabase->trackState &= ~TrackState::corridorsFound;
    session.Restart();
    EXPECT_TRUE(aiDatabase->trackState & TrackState::corridorsFound);
    EXPECT_NEAR(onGrid.roadLeft, 6, 0.1);
    EXPECT_NEAR(onGrid.wallLeft, 12.2, 0.1);

    session.Run(12);
    // The drawing calls have no result to compare. They only have to run through with a path and a
    // driver in use.
    DrawWaypointCorridor(onGrid, CorridorKind::road);
    DrawLineOrientation(0, onGrid);
    for (const int mode : {1, 2}) session.Slot(2).aiDriver->DrawDebugText(mode);
}

}  // namespace
