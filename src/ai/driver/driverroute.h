// Where an AI driver is on the track's path, which line it follows and how far beside that line it aims.
// Lateral values are metres to the right.
#pragma once

#include <array>

#include "ai/driver/drivertalent.h"
#include "foundation/vector.h"

struct Waypoint;

// The waypoints ahead, and the way the driver takes at forks.
struct DriverRoute {
    static constexpr int lookAheadCount = 20;
    static constexpr int mainPath = 0, pitLane = 1;  // branch ids

    std::array<Waypoint*, lookAheadCount> lookAhead{};  // the first one is behind the car
    bool waypointChanged = false;                       // in this step
    int occupiedIndex = -1;                             // of the waypoint at which the car is registered
    int pathGeneration = 0;  // the path's edit counter when the waypoints were found

    int routeId = mainPath;  // the branch to take
    int branchAhead = mainPath, previousBranchAhead = mainPath;

    int pitPathId = -1;                    // the branch that leads to the car's pit spot
    Waypoint* pitEntryWaypoint = nullptr;  // the end of the branch `pitPathId`
    int pitLaneId = pitLane;               // the pit lane from which the branch `pitPathId` turns off
    float pitSide = 0;                     // how far the pit spot lies beside the pit lane
    bool inPitLane = false;  // the car drives in the pits: it has crossed the entry line or left its stall
    Waypoint* gridPathWaypoint = nullptr;  // the grid place that the car heads for

    Waypoint* Behind() const { return lookAhead[0]; }
    Waypoint* Ahead() const { return lookAhead[1]; }
    bool IsOffMainPath() const;  // in a pit lane, or on the spur to a grid place or pit spot
    bool IsApproachingPit() const { return routeId == pitPathId; }
};

// The car as seen from the path and from the driver's line.
struct PathPlace {
    Vec3 position, tailPosition, heading;  // `position` is below the car's nose
    float currentSpeed = 0;                // m/s
    float forwardSpeedAlongPath = 0;       // m/s
    float speedChange = 0;                 // m/s in the last step

    float lateralPosition = 0;      // to the right of the waypoint behind the car
    float lineLateralPosition = 0;  // interpolated between the waypoints behind and ahead
    bool onTrack = true;

    float alongSegment = 0;  // m
    float lineError = 0;     // from the line plus `lateralOffset`, where the driver wants to be
    float lateralVelocity = 0, speedAlongLine = 0;  // m/s

    float speedRatio = 0, rawSpeedRatio = 0;  // share of the path's speed; `speedRatio` is at most 1
    float lastFastTime = 0;                   // s, when the car was last near the path's speed
};

// Where a car is and how it moves, seen from a segment of a driver's line: metres along the segment and to
// its right, and m/s.
struct LineProjection {
    float along = 0, lateral = 0;  // of the car's nose
    float tailAlong = 0, tailLateral = 0;
    float lineSpeed = 0, lateralSpeed = 0;
};

struct LineChoice {
    int currentLine = LineId::first, previousLine = LineId::first, wantedLine = LineId::first;
    float lineBlend = 0;            // 1 at the start of a change, then down to 0
    float lineBlendRate = 0.0005f;  // by which `lineBlend` falls in a step
    float lineBlendOffset = 0;      // from the previous line to where the change begins
    float lineChangeLockout = 0;    // s; until then the driver keeps its line if it can
    float lineChoiceEarliest = -1;  // s; until then the driver does not go to the wanted line
    float nextLineChoice = 0;       // s, when the driver next decides which line it wants
    float tryingSince = -1;         // s, since when it has tried to get into the queue; -1: not trying
    int drivingLineCount = 1;       // side by side on this track
};

enum class Side { left, right };
enum class BoundChange { none, moved, crossed };

struct LateralControl {
    static constexpr float unbounded = 20, slowestAvoidRate = 0.03f, fastestAvoidRate = 0.18f;

    float lateralOffset = 0, lateralTarget = 0;  // from the line: the driver's offset now, and the wanted one
    float lateralShift = 0;                      // of the aim point, on top of `lateralOffset`
    float mistakeShift = 0;                      // how much of the shift is a mistake
    float yieldUntil = 0;                        // s; 0: does not make way for anybody
    float lateralOverride = 0;                   // replaces `lateralShift` unless it is 0
    float lateralMin = -100, lateralMax = 100;   // bounds of the shift, which traffic narrows

    // How far from the line the car's middle may go.
    float lateralRoomLeft = 0, lateralRoomRight = 0;  // without leaving the road
    float outerLimitLeft = 0, outerLimitRight = 0;    // without touching the walls
    // The road's edges, measured from the steering target.
    float edgeLimitLeft = -unbounded, edgeLimitRight = unbounded;

    // The most by which the shift may change in a step. The `base` rates are what the road alone asks for,
    // without any traffic.
    float avoidRateLeft = slowestAvoidRate, avoidRateRight = slowestAvoidRate;
    float baseAvoidRateLeft = slowestAvoidRate, baseAvoidRateRight = slowestAvoidRate;
    bool leftIncrease = false, rightIncrease = false;  // the shift to that side is slowed to its avoid rate

    float weavePeriod = 2, weaveAmplitude = 0;  // s in which the weave goes on by 1 rad, and m
    float weaveRamp = 0;                        // 0 to 1

    BoundChange NarrowUpperBound(float value);
    BoundChange NarrowLowerBound(float value);
    void RaiseAvoidRate(Side side, float rate);
    void RaiseBaseAvoidRate(Side side, float rate);
};

struct SteeringAim {
    float lookAheadDistance = 1;  // m
    int targetSegment = 0;        // index in `lookAhead` of the waypoint where the segment begins
    float targetFraction = 0;
    float nearLateral = 0, farLateral = 0;  // where the line to steer for passes the segment's two waypoints
    Vec3d aimPoint;
    float steeringLockAngle = 0;  // rad, the car's
};
