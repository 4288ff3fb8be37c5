// One point of the paths that lie round a track and through its pits, with the driving lines that pass it.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "foundation/vector.h"
#include "vehicle/groundpoint.h"

class VehicleSlot;

// Where one driving line passes a waypoint.
struct WaypointLine {
    enum Flag : uint32_t { turnLocked = 1, crestLocked = 2 };  // the file's curvature is never recomputed
    static constexpr Vec3 levelGravity{0, -9.81f, 0};
    // For 1 to 8 m of room beside the line: how far ahead the line keeps that much, in units of 2 m.
    using RoomTable = std::array<uint8_t, 8>;

    float lateral = 0;         // m to the right of the waypoint
    float turnCurvature = 0;   // 1/m, positive in a right-hand bend
    float crestCurvature = 0;  // 1/m, positive on a crest
    Vec3 gravity;              // m/s2 along the line's right, normal and forward
    Vec3 point;
    Vec3 direction;    // to the next waypoint's point; of unit length for the first line only
    Vec3 orientation;  // radians
    float recordedTime = -1, recordedSpeed = -1, testTime = -1, testSpeed = -1;  // for the path editor alone
    RoomTable roomLeft{}, roomRight{};
    uint32_t flags = 0;
};

// How the surroundings of a waypoint echo, packed as the path file has it.
struct WaypointReverb {
    uint32_t word = 0;

    void SetReverbRight(int level);  // 0..15
    void SetReverbLeft(int level);
    void SetReverbDecay(float value);    // 0.1..3
    void SetReverbDelay(float value);    // 0.1..0.5
    void SetReverbDamping(float value);  // 0.1..2
    int GetReverbRight() const { return int(word >> 28); }
    int GetReverbLeft() const { return int(word >> 24 & 15); }
    float GetReverbDecay() const;
    float GetReverbDelay() const;
    float GetReverbDamping() const;
};

struct Waypoint {
    static constexpr int maxLines = 30;
    static constexpr float roomHorizon = 510;  // m that the room tables look ahead
    enum Branch : int32_t { unassigned = -1, mainPath = 0, firstPitLane = 1 };  // higher: pit lanes, spurs
    enum SpecialEvent : int32_t { noEvent = 0, speedLimit = 1 };                // the pit lane's limit
    enum Bitfields : int32_t { onPath = 0, locationWaypoint = 1 };

    // --- place in the paths -----------------------------------------------------------------------
    int32_t index = 0;
    bool inUse = false;  // else a spare slot of the array
    int32_t branchId = unassigned;
    int32_t bitfields = onPath;
    bool ofSession = false;  // belongs to a spur of this session, which is not saved
    // `next` of a spur's end is that waypoint itself. `branch` is the start of a side chain that leaves here.
    // In a pit lane it is the waypoint of the main path beside it, and in a spur to a pit spot or to the
    // alternate grid that of the pit lane.
    Waypoint *prev = nullptr, *next = nullptr, *branch = nullptr;
    int32_t prevIndex = -1, nextIndex = -1, branchIndex = -1;  // the links as they are stored
    int32_t pitLane = firstPitLane;                            // of a pit spot's spur: the lane it leaves
    bool pitSideLeft = false;  // in a pit lane: it joins the main path from the left

    void SetPrev(Waypoint* to) { prev = to, prevIndex = to ? to->index : -1; }
    void SetNext(Waypoint* to) { next = to, nextIndex = to ? to->index : -1; }
    void SetBranch(Waypoint* to) { branch = to, branchIndex = to ? to->index : -1; }
    bool IsChainEnd() const { return !next || next == this; }

    // --- the road ---------------------------------------------------------------------------------
    Vec3 position, perpendicular, normal;     // the perpendicular points to the right of the path
    float roadLeft = 0, roadRight = 0;        // m of road to both sides
    float wallLeft = 0, wallRight = 0;        // m to the nearest obstacle
    float cutLeft = 0, cutRight = 0;          // m beyond the road that a car may cut
    float cutEdgeLeft = 0, cutEdgeRight = 0;  // m, the road and what may be cut together
    std::vector<WaypointLine> lines;          // one for each driving line; the first is the fastest
    int32_t specialEvent = noEvent;
    WaypointReverb reverb;

    // --- derived at every session's start ---------------------------------------------------------
    float heading = 0;                       // radians, of the first line
    std::array<float, 5> lookAheadAngles{};  // radians from `heading` to the waypoints 2 to 6 ahead
    float segmentLength = -1;                // m along the first line to the next waypoint
    float partnerDistance = 0;               // m to the branch waypoint
    int32_t sectorId = 0;                    // 0..2
    float lapDistance = 0;                   // m from the finish line
    float pitLaneDistance = 0;               // m from the start of the pit lane
    int16_t turnLabel = 0;  // below 0 in or before a right-hand bend; counts the waypoints to its end

    // --- grip and the speed profile ---------------------------------------------------------------
    float grip = 1;                                     // of the bare road
    RoadState road;                                     // its present state, averaged with the neighbours'
    std::array<int32_t, 3> surfaceColours{-1, -1, -1};  // the surface cells of the triangle below
    float cornerSpeed = 0;                              // m/s that curvature and grip allow
    float speed = 0;                                    // m/s, as fast as a good driver is here
    float lapTime = 0;                                  // s from the finish line; -1 not yet known
    float throttle = 0, fuelRate = 0, fuelToHere = 0;

    // --- the AI drivers' notes --------------------------------------------------------------------
    std::array<int32_t, 4> occupants{-1, -1, -1, -1};  // slot indices
    float lastCarSpeed = 0;                            // m/s of the last car that planned its speed here
    int32_t lastCarSlot = 0;
    float learnedOffset = 0, learnedSpeed = 0;  // m and m/s, corrections from track learning

    void AddOccupant(int32_t slot);  // a fifth car is left out
    void ClearOccupants() { occupants.fill(-1); }
    VehicleSlot* GetOccupant(int i) const;  // none for a free entry

    // --- the editor's -----------------------------------------------------------------------------
    float testSpeed = 0;
    int32_t lockedAlpha = 0;
    bool selected = false;

    void Select() { selected = selected || inUse; }
    void Deselect() { selected = selected && !inUse; }
    void MoveHorizontal(float dx, float dz) { position += Vec3(dx, 0, dz); }
    void BlendRoadWidths();  // narrows the road to a blend between the unselected waypoints around

    // --- questions --------------------------------------------------------------------------------
    // m outside the waypoint's cell, below 0 inside. The cell reaches to the road's edges or to the walls.
    float DistanceOutside(const Vec3& point, bool road) const;
    // m ahead for which the line keeps `offset` m of room on its right, or below 0 on its left.
    float RoomAhead(int offset, int line) const;
    float LateralOffsetFromLine(const Vec3& point) const;  // m to the right of the first line

    // --- upkeep -----------------------------------------------------------------------------------
    void Reset() { *this = Waypoint(); }
    void AllocateLines(int count);
    void UpdateLinePoints();
    void UpdateDerived();  // directions, lengths and angles, from the points of this and the next waypoints
    void UpdateLapDistance();
    void ComputeRoomTables();
    void ComputeFrameAndWidths(bool frameOnly);  // measured on the track's collision mesh
};

// The height of the track under the point, or the point's own where there is none.
float GroundHeightAt(const Vec3& point);
// 1/r of the circle through the origin and the two points; 0 when they lie in a line.
double CircleCurvature(double x1, double y1, double x2, double y2);
