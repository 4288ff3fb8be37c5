// A flat, round track of 100 m radius, driven clockwise, with a pit lane inside it: its path file as text,
// and the game's components to read it.
#pragma once

#include <gtest/gtest.h>

#include <numbers>

#include "ai/path/aidatabase.h"
#include "collision/terrain.h"
#include "foundation/text.h"
#include "support/dataroot.h"

// Writes a complete path file as text and lets the global AI database read it, so that a test can
// change single lines and see what the reader makes of them. Place and Block turn a waypoint
// number into coordinates through At, Text joins their output, and Read or Load hand it over.
// Waypoints 0 to 119 are the lap, 120 to 148 the pit lane.
struct RingTrack : testing::Test {
    static constexpr float radius = 100, laneRadius = 88;
    static constexpr int lap = 120, fork = 10, laneLength = 29;  // waypoints
    static constexpr float step = 2 * std::numbers::pi_v<float> * radius / lap;

    // The place beside waypoint i of the lap, at a distance (m) from the centre of the ring.
    static Vec3 At(float i, float fromCentre = radius) {
        // One waypoint is 360 / 120 = 3 degrees, or about 5.24 m of arc. Waypoint 0 lies at z =
        // 100 and waypoint 30 at x = 100. Fractions of a waypoint work too, as for the grid.
        const float angle = i * step / radius;
        return {fromCentre * std::sin(angle), 0, fromCentre * std::cos(angle)};
    }

    static std::string Place(const char* key, float i, float fromCentre) {
        const Vec3 p = At(i, fromCentre);
        const float heading = std::numbers::pi_v<float> * 1.5f + i * step / radius;
        return FormatText("%sPos=(%f,0,%f)\n%sOri=(0,%f,0)\n", key, p.x, p.z, key, heading);
    }

    static std::string Block(int i, float fromCentre, int branch, int prev, int next, int side = -1) {
        // At a distance of -1 the place is a unit vector from the waypoint towards the centre,
        // which is the driver's right on a clockwise lap.
        const Vec3 p = At(float(i), fromCentre), right = At(float(i), -1);
        return FormatText(
            "wp_pos=(%f,0,%f)\nwp_perp=(%f,0,%f)\nwp_normal=(0,1,0)\nwp_pathinfo2=(1,-2,-1,-1)\n"
            "wp_pathinfo2=(2,2,-1,-1)\nwp_width=(4,4,6,6)\nwp_branchID=(%d)\nWP_PTRS=(%d,%d,%d,0)\n",
            p.x, p.z, right.x, right.z, branch, prev, next, side);
    }

    static std::string Text() {
        std::string text = "[Features]\nstartinggrid=50\n\n[GRID]\n";
        // The places stand one waypoint apart, going backwards from 100.25, with even ones 2 m
        // outside the racing radius and odd ones 2 m inside it.
        for (int place = 0; place < 6; ++place)
            text +=
                FormatText("GridIndex=%d\n", place) + Place("", 100.25f - float(place), place % 2 ? 98 : 102);
        text += "\n[PITS]\n";
        for (int team = 0; team < 2; ++team)
            text += FormatText("TeamIndex=%d\nGarPos=(1,5,0,%d)\n", team, team) +
                    Place("Pit", 25 + 2 * float(team), 84);
        text += FormatText("\n[Waypoint]\ntrackstate=131\nteleportwp=(60)\nnumber_waypoints=%d\n",
                           lap + laneLength);
        // The modulo closes the ring: waypoint 0 follows 119. Only waypoint 10 has a side pointer,
        // to 120, where the lane begins.
        for (int i = 0; i < lap; ++i)
            text += Block(i, radius, 0, (i + lap - 1) % lap, (i + 1) % lap, i == fork ? lap : -1);
        for (int i = 0; i < laneLength; ++i) {
            const bool first = i == 0, last = i == laneLength - 1;
            // The lane runs beside waypoints 11 to 39. Its ends lie at 98 m, the rest at 88 m. The
            // first block points back to 10 on the lap, the last one, 148, on to 40.
            text += Block(fork + 1 + i, first || last ? radius - 2 : laneRadius, 1,
                          first ? fork : lap + i - 1, last ? fork + laneLength + 1 : lap + i + 1);
        }
        return text;
    }

    // Changes the first occurrence only. If the old text does not occur, replace throws
    // std::out_of_range, so a test with a stale pattern fails instead of reading the unchanged
    // file.
    static std::string Replaced(std::string text, std::string_view old, std::string_view with) {
        return text.replace(text.find(old), old.size(), with);
    }

    RingTrack() {
        TriangleMeshBuilder builder;
        AddTerrain(builder, 16, 20, [](double, double) { return 0.0; });
        MakeGround(TrackCollisionMesh, builder);
    }

    bool Read(const std::string& text = Text()) {
        root.Write("Ring\\ring.aiw", text);
        path.Init();
        path.aiwPath = root.Path() + "Ring\\ring.aiw";
        return path.ReadAIW(path.aiwPath);
    }

    // A failed ASSERT leaves Load but not the test that called it, so the calling test goes on
    // with waypoints that are not set up.
    void Load(const std::string& text = Text()) {
        ASSERT_TRUE(Read(text));
        path.InitLocationWaypoints();
        path.Restart();
    }

    // A negative index becomes a huge size_t, so at() throws for it as for one past the end.
    Waypoint& W(int index) { return path.waypoints.at(size_t(index)); }

    DataRoot root;
    // An alias of the game's own database and not a copy, so changes made through it are seen by
    // the game's code as well.
    AIDatabase& path = *aiDatabase;
};
