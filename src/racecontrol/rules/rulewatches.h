// What each rule check remembers of a vehicle from one pass to the next.
#pragma once

#include <bitset>
#include <cstdint>
#include <limits>
#include <optional>

#include "racecontrol/rules/standingmessage.h"

inline constexpr float longAgo = std::numeric_limits<float>::lowest();  // s

struct PitSpeedWatch {
    bool inPitLane = false;
    float total = 0;  // sum of (m/s above the limit)^1.5 over the time of this visit
};

struct WallRidingWatch {
    bool warned = false;
    float continuous = 0, thisLap = 0;
    std::optional<float> push;  // g with which it is pressed against a wall; none without contact
};

struct CutWatch {
    bool cutting = false;
    int32_t count = 0;  // cuts in this session
    // Where the cut began.
    int32_t laps = 0, place = 0, branch = 0;
    float referenceTime = 0;  // s into the track's reference lap
    // What has happened since the cut began.
    float duration = 0;      // s
    float leastHeading = 1;  // cosine between where the vehicle points and where it moves
};

struct HeadlightWatch {
    float timer = 0;  // s in the dark without headlights
    bool warned = false;
    StandingMessage message;
};

struct ConductWatch {
    static constexpr int32_t nobody = -1;

    int32_t offences = 0;
    float lastOffence = longAgo;  // s
    // The last contact, which is judged a moment later.
    int32_t suspect = nobody;  // slot of the other party
    struct Incident {
        float time = 0;  // s
        float severity = 0;
        float heading = 0;  // cosine between where the other party pointed and moved
        float ratio = 0;    // the other party's speed towards this vehicle, as a share of this one's
    } incident;
};

// For a vehicle behind the safety car, or in the formation lap.
struct FormationWatch {
    static constexpr int32_t notSeenYet = std::numeric_limits<int32_t>::max();

    bool passed = false;            // a pass has been judged, which happens once in a caution
    bool inPlace = true;            // keeps its place in the line; sent with the vehicle's state
    float paceTimer = 0;            // s too slow or too fast at the head of the line
    float laggingTimer = 0;         // s too far behind the vehicle in front
    float gapWhenLagging = 0;       // m behind the vehicle in front when it began to lag
    float lastGap = 0;              // m
    int32_t followed = notSeenYet;  // slot
    float followedSince = longAgo;  // s
    int32_t stayBehindTarget = -2;  // slot last named to the player, -1 the safety car
    float stayBehindTime = longAgo, passingPenaltyTime = longAgo;  // s
    StandingMessage warning, notLinedUp;
    int32_t warningKind = 0;
};

struct BlueFlagWatch {
    bool shown = false;
    int32_t flaggedBy = -1;    // slot
    float timer = 0;           // s that the same vehicle has been held up
    std::bitset<104> farAway;  // slots that are near, but far behind along the lap
};
