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

    std::array<Waypoint*, lookAheadCount> lookAhead{};  // begins behind the car
    bool waypointChanged = false;                       // in this step
    int occupiedIndex = -1;                             // of the waypoint at which the car is registered
    int pathGeneration = 0;                             // the path's edit counter when they were found

    int routeId = mainPath;  // the branch to take
    int branchAhead = mainPath, previousBranchAhead = mainPath;

    int pitPathId = -1;                    // the branch that leads to the car's pit spot
    Waypoint* pitEntryWaypoint = nullptr;  // its end
    int pitLaneId = pitLane;               // the lane from which it leaves
    float pitSide = 0;                     // of the spot from that lane
    bool inPitLane = false;                // between the pit lane's two lines, or launched from the pits
    Waypoint* gridPathWaypoint = nullptr;  // the grid place that it heads for

    Waypoint* Behind() const { return lookAhead[0]; }
    Waypoint* Ahead() const { return lookAhead[1]; }
    bool IsOffMainPath() const;  // in a pit lane, or on the way to a place
    bool IsApproachingPit() const { return routeId == pitPathId; }
};

// The car as seen from the path and from the driver's line.
struct PathPlace {
    Vec3 position, tailPosition, heading;  // the first is below its nose
    float currentSpeed = 0;                // m/s
    float forwardSpeedAlongPath = 0;       // m/s
    float speedChange = 0;                 // m/s in the last step

    float lateralPosition = 0;      // from the waypoint behind
    float lineLateralPosition = 0;  // from the path's middle, between the waypoints
    bool onTrack = true;

    float alongSegment = 0;                         // m
    float lineError = 0;                            // from the line with the driver's offset
    float lateralVelocity = 0, speedAlongLine = 0;  // m/s

    float speedRatio = 0, rawSpeedRatio = 0;  // of the path's speed; the first is at most 1
    float lastFastTime = 0;                   // s
};

// A car on a segment of some driver's line: metres along it and to its right, and m/s.
struct LineProjection {
    float along = 0, lateral = 0;  // of its nose
    float tailAlong = 0, tailLateral = 0;
    float lineSpeed = 0, lateralSpeed = 0;
};

struct LineChoice {
    int currentLine = LineId::first, previousLine = LineId::first, wantedLine = LineId::first;
    float lineBlend = 0;            // 1 at the start of a change, then down to 0
    float lineBlendRate = 0.0005f;  // a step
    float lineBlendOffset = 0;      // from the previous line
    float lineChangeLockout = 0;    // s, no voluntary change before
    float lineChoiceEarliest = -1;  // s, no move to the wanted line before
    float nextLineChoice = 0;       // s, when another line is wanted
    float tryingSince = -1;         // s, to reach the caution's line; -1: not trying
    int drivingLineCount = 1;       // side by side on this track
};

enum class Side { left, right };
enum class BoundChange { none, moved, crossed };

struct LateralControl {
    static constexpr float unbounded = 20, slowestAvoidRate = 0.03f, fastestAvoidRate = 0.18f;

    float lateralOffset = 0, lateralTarget = 0;  // from the line: where it is and where it goes
    float lateralShift = 0;                      // of the aim point, on top of that
    float mistakeShift = 0;                      // how much of the shift is a mistake
    float yieldUntil = 0;                        // s; 0: does not make way for anybody
    float lateralOverride = 0;                   // replaces the shift unless 0
    float lateralMin = -100, lateralMax = 100;   // what traffic leaves of the shift

    // From the line, less half the car.
    float lateralRoomLeft = 0, lateralRoomRight = 0;  // the road
    float outerLimitLeft = 0, outerLimitRight = 0;    // the walls
    // The road's edges from the steering target.
    float edgeLimitLeft = -unbounded, edgeLimitRight = unbounded;

    // The most that the shift changes in a step, and what the road alone asks for.
    float avoidRateLeft = slowestAvoidRate, avoidRateRight = slowestAvoidRate;
    float baseAvoidRateLeft = slowestAvoidRate, baseAvoidRateRight = slowestAvoidRate;
    bool leftIncrease = false, rightIncrease = false;  // the rate has held it back

    float weavePeriod = 2, weaveAmplitude = 0;  // s a radian, m
    float weaveRamp = 0;                        // 0 to 1

    BoundChange NarrowUpperBound(float value);
    BoundChange NarrowLowerBound(float value);
    void RaiseAvoidRate(Side side, float rate);
    void RaiseBaseAvoidRate(Side side, float rate);
};

struct SteeringAim {
    float lookAheadDistance = 1;  // m
    int targetSegment = 0;        // begins at this one of the waypoints ahead
    float targetFraction = 0;
    float nearLateral = 0, farLateral = 0;  // from the waypoints at its ends
    Vec3d aimPoint;
    float steeringLockAngle = 0;  // rad, the car's
};
