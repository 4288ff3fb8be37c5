// What a track's path file says beside its waypoints: the fixed places, and how the AI is to drive there.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "foundation/vector.h"

struct Waypoint;

// A grid place, pit spot, garage or the like.
struct LocationEntry {
    Vec3 position;
    Vec3 orientation;          // radians, for `Matrix33::SetEuler`
    Waypoint* link = nullptr;  // the end of the spur that leads to it

    bool IsZero() const { return position == Vec3() && orientation == Vec3(); }
};

struct DrivingLine {
    static constexpr float noTime = 999999.9f;

    std::string name;
    float bestTime = noTime;  // s
};

struct TrackLocations {
    static constexpr int32_t minGridPlaces = 104, minPitSpots = 52, minGarageSpots = 3, minAuxSpots = 8;

    int32_t pitlanes = 1;
    int32_t startinggrid = minGridPlaces;
    int32_t pitspots = minPitSpots;
    int32_t garagespots = minGarageSpots;  // of each pit
    int32_t auxspots = minAuxSpots;

    std::vector<LocationEntry> grid, altGrid, teleport, pits, aux;
    std::vector<LocationEntry> garages;  // garage g of pit p is entry p + g * pitspots

    // The branch id of a place's spur is the start for its table, plus the place's number.
    int32_t gridStart = 2, pitStart = 3, altStart = 4;

    void AllocateLocationTables();  // makes the tables as long as the counts say, with no place set
};

struct PathSettings {
    static constexpr int32_t noPitExtensions = 999999;

    // How the drivers behave.
    int32_t drivinglines = 1;  // how many lines the drivers use
    float acceptabledriverlinenoise = 0.5f;
    float AIDraftStickiness = 4;
    std::array<float, 3> AIBrakingStiffness{1, 1, 0.9f};
    float slowwhenpushed = 1;
    int32_t ultracarefulyellow = 0;
    float StartingStretch = 20;
    float LaneSpacing = 4.5f;  // m

    // How fast the drivers are.
    float WorstAdjust = 0.8f, MidAdjust = 1, BestAdjust = 1.2f;  // at strength 70, 100 and 120
    float AIRange = 0.1f;
    float RaceQualRatio = 0.995f;
    // How much the opponents' strength and talent limit their acceleration, top speed and cornering, from 0
    // (not at all) to 1. Below a strength of 100 %, acceleration is limited in any case. The last value, for
    // braking, has no effect.
    std::array<float, 4> AISpec{1, 1, 1, 1};

    // The track.
    float lap_length = 3, sector_1_length = 1, sector_2_length = 2;  // m from the finish line
    float FuelUse = 0;                                        // a lap's fuel at a consumption of 1; 0 unknown
    std::array<float, 2> SafetyCarReleaseDist{0.85f, 0.95f};  // shares of a lap
    float GrooveWidth = 4.5f, GrooveWidthWet = 4, GrooveHeightOffset = 0;  // m
    bool LeftHandedPits = true;
    int32_t DelayPitCrewLoad = 0;
    int32_t PitExtensionsStart = noPitExtensions;  // pit spots join no waypoint from this index on
    int32_t teleportwp = -1;                       // the waypoint at which the teleport places begin

    // What only the editor uses, except for the first of `pitlanepaths`: the line on which AI drivers enter
    // the pit lane.
    float waypointspan = 5;  // m
    std::array<int32_t, 2> autogengrid{-1, 9}, autogenaltgrid{-1, 9};
    std::array<int32_t, 2> pitlanepaths{5, 6};
};
