// What an AI driver knows of the cars around it, and what it has made up its mind to do about each.
#pragma once

#include <array>
#include <cfloat>
#include <string_view>

#include "game/vehicleslot.h"

struct Waypoint;

// Where the driver's own car is, seen from a neighbour. Of two cars alongside, `nextToDom` is the one whose
// nose is ahead.
enum class Relation { nextToSub, nextToDom, behind, inFront, collisionCourse };

enum class PassDecision {
    dontKnow,
    rightPass,
    leftPass,
    rightForced,
    leftForced,
    ignore,
    stalking = 16,
};

std::string_view GetRelationName(Relation relation);
std::string_view GetPassDecisionName(PassDecision decision);

// A car near the driver: metres to the right and ahead, and m/s, along the driver's line.
struct Neighbour {
    static constexpr float overlapGap = 0.25f;  // m; a car right in the way counts as this far to a side

    VehicleSlot* neighbourCar = nullptr;  // none: the entry is empty
    const Waypoint* foundAt = nullptr;
    Relation relation = Relation::inFront;
    float sortKey = FLT_MAX;

    float lateralGap = 0;         // from the driver's car
    float neighbourOffset = 0;    // from the driver's line with its offset
    float neighbourDistance = 0;  // from the driver's nose: to the tail of a car ahead, else to its nose
    float neighbourLateralSpeed = 0, neighbourLineSpeed = 0;
    float neighbourAccel = 0;  // m/s by which its speed changed in the latest step
    float relLateralSpeed = 0, relSpeed = 0;

    // From this step's plan to pass the car, 0 without one. For each side, in s: how long there is room, and
    // how long the pass takes.
    float leftRatio = 0, leftTime = 0, rightRatio = 0, rightTime = 0;

    bool IsAlongside() const { return relation == Relation::nextToSub || relation == Relation::nextToDom; }
    bool IsNeighbourSteady() const;
};

// Times in s.
struct OpponentRecord {
    bool alongside = false;
    bool closeFollower = false;  // the driver sits right on the other's tail, now and then by chance

    PassDecision passDecision = PassDecision::dontKnow;
    float decisionHoldTime = 0;  // -1 asks for a new decision

    float draftStart = 0, draftTime = -1, pullOutTime = 0;
    float heldUpFor = 0;                       // only on tracks with several driving lines
    float draftValue = 0, peakDraftValue = 0;  // m/s that the driver counts as in hand for a pass

    float lastLineSpeed = 0, lastDistance = 0;
    bool wasReadyForPitLane = false;
};

// A slow car that the driver would catch while it brakes.
struct Obstacle {
    const VehicleSlot* car;
    float remainingDistance;  // m
    float speed;              // m/s
    const Waypoint* waypoint;
};

// m from the driver's car to the nearest one on each side, ahead and behind.
struct Clearances {
    static constexpr float free = 99999;

    float aheadRight = free, aheadLeft = free, behindRight = free, behindLeft = free;
};

struct Stalking {
    OpponentRecord* stalkTarget = nullptr;
    float checkTime = 0, dropTime = 0, nextTime = 0;  // s
    float lineChangeDelay = -1;                       // s
    std::array<float, 4> lateralRing{};
    size_t ringIndex = 0;
};

struct DriverTraffic {
    static constexpr int neighbourCount = 5;

    std::array<Neighbour, neighbourCount> neighbours;          // the most pressing first
    std::array<OpponentRecord, VehicleSlot::count> opponents;  // by slot index
    std::array<Obstacle, VehicleSlot::count> obstacles{};
    int obstacleCount = 0;

    float leftBusyUntil = 0, rightBusyUntil = 0;  // s
    bool leftClear = true, rightClear = true;
    int stackLeft = 0, stackRight = 0;  // cars side by side with this one
    float edgeSqueezeLeft = 1, edgeSqueezeRight = 1;
    Clearances clearances, lastClearances;

    int pushSide = 0, passingSide = 0;  // -1 left, 1 right
    float pushUntil = 0;                // s
    int brakingChain = 0;               // cars ahead that brake for each other
    float nextBlockTime = 0;            // s
    Stalking stalking;
    OpponentRecord* followTarget = nullptr;  // the car to stay behind while the order is frozen
};
