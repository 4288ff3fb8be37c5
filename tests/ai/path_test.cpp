/*
 * Checks the geometry, searches, spurs, grid and corridors of AI paths on small artificial tracks
 * whose right answers can be worked out by hand. Most tests use a ring with a pit lane beside it:
 * they read or load it, change a waypoint, place or rule, and let the path be initialised or
 * restarted before they look at the result. Lane waypoints follow those of the lap in the same
 * array, and new spurs come after both. The corridor test builds its own ground and measures a
 * single waypoint on it.
 */
#include "ai/editor/waypointeditor.h"
#include "ai/ringtrack.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "racecontrol/steward.h"
#include "world/specialfx.h"

namespace {

using Path = RingTrack;

TEST_F(Path, LinesKnowHowTheyBendAndHowMuchRoomLiesAhead) {
    ASSERT_TRUE(Read());
    // Narrows the road ten waypoints after the one examined. It must be done before the restart,
    // which works out the room ahead.
    W(70).roadLeft = 2.5f;
    path.Restart();
    const Waypoint& w = W(60);
    EXPECT_NEAR(w.lines[0].turnCurvature, 1 / radius, 1e-4);
    EXPECT_NEAR(w.lines[1].turnCurvature, 1 / (radius + 2), 1e-4);
    EXPECT_NEAR(w.lines[0].crestCurvature, 0, 1e-4);
    EXPECT_NEAR(w.lines[0].gravity.y, -9.81, 1e-4);
    EXPECT_NEAR(w.segmentLength, step, 0.01);
    EXPECT_NEAR(w.lookAheadAngles[1], step / radius, 1e-3);
    EXPECT_LT(w.turnLabel, 0);
    // The label is negative and grows by one with each waypoint here, so it works as a countdown
    // along the bend.
    EXPECT_EQ(w.turnLabel, W(61).turnLabel - 1);
    // An offset of 3 m to the left does not fit into the 2.5 m at waypoint 70, so the room ends
    // after ten steps. An offset of 2 m fits everywhere and gives the full 510, and 12 m is off
    // the road from the next waypoint on.
    EXPECT_NEAR(w.RoomAhead(-3, 0), 10 * step, 2);
    EXPECT_EQ(w.RoomAhead(-2, 0), 510);
    EXPECT_NEAR(w.RoomAhead(12, 0), step, 2);
    EXPECT_NEAR(w.LateralOffsetFromLine(At(60, radius - 3)), 3, 1e-3);
}

TEST_F(Path, HillsGiveCrestsAndGravityThatPullsBack) {
    TriangleMeshBuilder builder;
    // The second derivative of x² / 2000 is 1 / 1000, which is the crest curvature of 0.001
    // expected at the top.
    AddTerrain(builder, 130, 2, [](double x, double) { return 5 - x * x / 2000; });
    MakeGround(TrackCollisionMesh, builder);
    Load();
    EXPECT_NEAR(W(0).lines[0].crestCurvature, 0.001, 2e-4);
    // Waypoint 110 lies before the crest, where gravity pulls back along the path. Waypoint 10
    // lies after it and is pulled forward.
    EXPECT_LT(W(110).lines[0].gravity.z, -0.3f);
    EXPECT_GT(W(10).lines[0].gravity.z, 0.3f);
}

TEST_F(Path, FindsTheNearestWaypoint) {
    Load();
    // The hint is the waypoint from which the search starts, and -1 stands for none. The third
    // case crosses the end of the ring, where waypoint 0 follows 119.
    const struct {
        Vec3 position;
        int hint, found;
    } cases[] = {
        {At(60.3f), -1, 60},
        {At(60.3f), 50, 60},
        {At(119.9f), 115, 0},
        {At(20, laneRadius), 19, lap + 9},      // outside of the main path's corridor
        {At(60, 140), 3, 60},                   // far off
        {path.pits[0].position, -1, lap + 14},  // a pit: the lane is found, not its spur
    };
    for (const auto& [position, hint, found] : cases)
        EXPECT_EQ(path.FindNearestWaypoint(position, path.GetWaypoint(hint)), &W(found)) << found;

    EXPECT_EQ(path.ScanNearestWaypoint(At(60.3f), 0), &W(61));
    EXPECT_EQ(path.ScanNearestWaypoint(At(4.5f), 0, 5, 6), &W(5));
    // The position lies between two waypoints of the lane. The last argument decides whether the
    // one behind or the one ahead is returned.
    EXPECT_EQ(path.FindNearestWaypointOnPath(At(20.3f), &W(fork), 1, false), &W(lap + 9));
    EXPECT_EQ(path.FindNearestWaypointOnPath(At(20.3f), &W(fork), 1, true), &W(lap + 10));
    EXPECT_TRUE(path.FindBranchEnd(0));

    // A waypoint without a path must not be returned, even to a car standing right on it. The
    // search gives a main path waypoint instead and leaves the path marked as changed.
    W(61).branchId = Waypoint::unassigned;
    EXPECT_EQ(path.FindNearestWaypoint(At(61), &W(60))->branchId, 0);
    EXPECT_EQ(path.pathState, PathState::changed);
}

TEST_F(Path, PitLaneKnowsItsSidePartnersAndLength) {
    Load();
    EXPECT_FALSE(W(lap + 5).pitSideLeft);
    ASSERT_TRUE(W(lap).branch);
    // The lane runs beside the ring on another radius, so each of its ten steps differs from a
    // main path step by the ratio of the radii.
    EXPECT_NEAR(W(lap + 11).pitLaneDistance - W(lap + 1).pitLaneDistance, 10 * step * laneRadius / radius,
                0.1);
    EXPECT_FALSE(W(lap + 5).branch);
    EXPECT_EQ(W(lap + laneLength - 1).branch->branchId, 0);
}

TEST_F(Path, SpursLeadToGridPlacesAndPitsAndFollowThemWhenTheyMove) {
    Load();
    // A spur consists of an approach and an end. The end lies on the place and is reached along
    // the place's heading, and the waypoint before the approach branches off from the path given
    // as from.
    const auto expectSpur = [&](int branchId, const LocationEntry& place, int from) {
        const Waypoint* const end = path.FindBranchEnd(branchId);
        ASSERT_TRUE(end);
        EXPECT_NEAR((end->position - place.position).Length(), 0, 0.01);
        EXPECT_GT(Dot(end->position - end->prev->position, AxesFromOrientation(place.orientation).forward),
                  2);
        EXPECT_EQ(end->prev->prev->branch, end->prev);
        EXPECT_EQ(end->prev->prev->branchId, from);
    };
    for (int place = 0; place < 6; ++place) expectSpur(path.gridStart + place, path.grid[size_t(place)], 0);
    for (int team = 0; team < 2; ++team) expectSpur(path.pitStart + team, path.pits[size_t(team)], 1);
    EXPECT_EQ(path.grid[1].link->index, lap + laneLength);
    EXPECT_EQ(path.grid[1].link->prev->prev, &W(97));

    // A place that moves must take its spur along. An unchanged count shows that no second spur
    // was added and none was lost.
    const auto count = std::ranges::distance(path.InUse());
    path.grid[3].position.z += 0.2f;
    path.InitLocationWaypoints();
    expectSpur(path.gridStart + 3, path.grid[3], 0);
    EXPECT_EQ(std::ranges::distance(path.InUse()), count);

    // A new pit gets no spur while others have theirs: the track's maker may have joined those by hand.
    path.pits[2] = path.pits[1];
    path.pits[2].position = At(29, 84);
    path.InitLocationWaypoints();
    EXPECT_FALSE(path.FindBranchEnd(path.pitStart + 2));
    EXPECT_TRUE(path.grid[3].link);
    // Discards the existing spurs, so that the next call builds a full set and includes the new
    // pit.
    WaypointEditor::ResetSpecialWaypoints(path);
    path.InitLocationWaypoints();
    expectSpur(path.pitStart + 2, path.pits[2], 1);
}

TEST_F(Path, EveryPlaceOfTheGridOnWhichAFormationLapEndsIsReachedFromNearby) {
    ASSERT_TRUE(Read());
    for (int place = 0; place < 40; ++place) {  // so many that one grid's spurs leave no room for the other's
        // Goes back along the ring by one waypoint for each place, with odd places on radius 98
        // and even ones on 102.
        path.grid[size_t(place)].position = At(100.25f - float(place), place % 2 ? 98 : 102);
        path.grid[size_t(place)].orientation = path.grid[0].orientation;
        if (place < 20) path.altGrid[size_t(place)] = path.grid[size_t(place)];
    }
    path.InitLocationWaypoints();
    path.Restart();
    const auto count = std::ranges::distance(path.InUse());
    steward->startType = StartType::formationLap;
    for (const int32_t grid : {0, 1}) {
        steward->rules.startLocation = grid;
        // The restart must come after the choice of grid, because it is what fits the spurs to the
        // rules in force.
        path.Restart();
        for (int32_t place = 0; place < TrackLocations::minGridPlaces; ++place) {
            SCOPED_TRACE(FormatText("grid %d, place %d", grid, place));
            const Waypoint* const end = path.FindBranchEnd(path.GetGridBranch(place));
            ASSERT_TRUE(end);
            const Waypoint& approach = *end->prev;
            EXPECT_LT((end->position - VehicleSlot::FindGridPlace(place).position).Length(), 0.1f);
            EXPECT_EQ(approach.prev->branch, &approach);
            // A spur that leaves the path far away would link the place on paper only, as a car at
            // the end of its formation lap could not follow it.
            EXPECT_LT((approach.position - approach.prev->position).Length(), 150);
        }
    }
    // Saving the path file removes the spurs to the grid only when the field no longer needs them.
    for (const int32_t phase : {SessionPhase::before, SessionPhase::formationLap}) {
        game->SetSessionPhase(phase);
        EXPECT_TRUE(path.WriteAIW());
        EXPECT_TRUE(path.FindBranchEnd(path.GetGridBranch(TrackLocations::minGridPlaces - 1))) << phase;
    }
    game->SetSessionPhase(SessionPhase::green);
    EXPECT_TRUE(path.WriteAIW());
    // After green the extra spurs are gone from the live path too, and the count is back at that
    // from before the formation lap was chosen.
    EXPECT_EQ(std::ranges::distance(path.InUse()), count) << "the file has spurs for its own places only";
}

TEST_F(Path, PitsAreReachedFromALaneThatIsLinkedToTheRoadBesideIt) {
    ASSERT_TRUE(Read());
    // Gives each lane waypoint a branch to the road beside it. The spurs to the pits must still
    // start from the lane and not be led over to the main path.
    for (int i = 0; i < laneLength; ++i) W(lap + i).SetBranch(&W(fork + 1 + i));
    path.InitLocationWaypoints();
    ASSERT_TRUE(path.pits[0].link);
    EXPECT_EQ(path.pits[0].link->prev->prev->branchId, Waypoint::firstPitLane);
}

TEST_F(Path, GridContinuesItsColumns) {
    Load();
    EXPECT_TRUE(path.poleSide);
    // Places beyond the recorded ones repeat the last gap in their own column. Place 7 lies as far
    // from 5 as 5 does from 3.
    EXPECT_EQ(path.GetGridLocation(7).position,
              path.grid[5].position + (path.grid[5].position - path.grid[3].position));
    // An index below the range yields the first pit and not an access outside of the table.
    EXPECT_EQ(path.GetPitLocation(-1).position, path.pits[0].position);

    path.useAlternateGrid = true;
    path.altGrid[0].position = {1, 2, 3};
    EXPECT_EQ(path.GetGridLocation(0).position, Vec3(1, 2, 3));
    EXPECT_EQ(path.GetGridLocation(1).position, path.grid[1].position);  // the alternate grid lacks place 1

    WaypointEditor::GenerateGrid(path, {}, 0, 9);
    for (size_t place = 2; place < 40; ++place) {
        // Neighbours in a column are two indices apart, so this is where the spacing of 9 m shows.
        // Even places keep radius 102 and odd ones 98.
        EXPECT_NEAR((path.grid[place].position - path.grid[place - 2].position).Length(), 9, 0.4) << place;
        EXPECT_NEAR(path.grid[place].position.Length(), place % 2 ? 98 : 102, 0.2);
        EXPECT_NEAR((path.teleport[place].position - path.teleport[place - 2].position).Length(), 10.5, 0.7)
            << place;
    }
    EXPECT_NEAR((path.GetTeleportLocation(0).position - At(60, radius + 2)).Length(), 0, 0.01);
}

TEST_F(Path, CorridorsEndAtGrassWallsAndCliffs) {
    // Material 0 counts as road and material 1 does not. The quads choose between them by their
    // attributes, and that is how road and grass are told apart.
    specialFX->materials.assign(2, {});
    specialFX->materials[0].legal = true;
    TriangleMeshBuilder builder;
    // The track leads along z. Across it lie, by their x: a cliff at -7, grass, road from -3 to 5, and grass
    // with a post at 9.
    AddQuad(builder, {-3, 0, -50}, 8, 100);
    AddQuad(builder, {-7, 0, -50}, 4, 100, GroundAttributes(1));
    AddQuad(builder, {5, 0, -50}, 60, 100, GroundAttributes(1));
    builder.AddTriangle({9, -1, 2}, {9, 3, 3}, {9, -1, 4}, {});
    MakeGround(TrackCollisionMesh, builder);

    Waypoint here, ahead;
    here.inUse = true;
    // The direction of the frame comes from the way to the next waypoint, so a waypoint without a
    // successor could not be measured.
    here.next = &ahead;
    const auto measure = [&](float x, float z) {
        here.position = {x, 0.1f, z};
        ahead.position = {x, 0.1f, z + 5};
        here.ComputeFrameAndWidths(false);
    };
    measure(0, 0);
    EXPECT_NEAR(here.perpendicular.x, 1, 1e-5);
    EXPECT_NEAR(here.roadLeft, 3, 0.03);
    EXPECT_NEAR(here.roadRight, 5, 0.03);
    EXPECT_NEAR(here.wallLeft, 7, 0.15);
    // The post stands between z = 2 and 4, within the segment from 0 to 5, so it is found although
    // neither waypoint is level with it.
    EXPECT_NEAR(here.wallRight, 9, 0.01);
    EXPECT_FALSE(here.selected);
    measure(20, 20);
    // The grass goes on for 45 m from here without a wall, so the search ends at its limit of 30.
    // Off the road the road width is zero, and the waypoint is marked as selected.
    EXPECT_EQ(here.wallRight, 30);
    EXPECT_EQ(here.roadRight, 0);
    EXPECT_TRUE(here.selected);
}

TEST_F(Path, AIStrengthChoosesAmongTheTracksAdjustments) {
    // Between two adjustments the values are interpolated: 85 lies halfway from 70 to 100, so the
    // factor is 0.9 and the limit 0.5. Below the lowest one the factor shrinks in proportion, and
    // 35 gives half of 0.8.
    for (const auto& [strength, factor, limit] :
         {std::tuple(35, 0.4f, 1.0f), {70, 0.8f, 1}, {85, 0.9f, 0.5f}, {100, 1, 0}, {120, 1.2f, 0}}) {
        playerFile->Current().aiDriverStrength.current = strength;
        // The strength is read during initialisation, so each case has to call it again.
        path.Init();
        EXPECT_FLOAT_EQ(path.aiSpeedFactor, factor);
        EXPECT_FLOAT_EQ(path.StrengthAccelerationLimit(), limit);
    }
}

}  // namespace
