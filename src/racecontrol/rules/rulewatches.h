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
    float total = 0;  // of (m/s above the limit)^1.5 over this visit's time
};

struct WallRidingWatch {
    bool warned = false;
    float continuous = 0, thisLap = 0;
    std::optional<float> push;  // g against the wall that it touches in this pass
};

struct CutWatch {
    bool cutting = false;
    int32_t count = 0;  // of the session
    // Where the cut began.
    int32_t laps = 0, place = 0, branch = 0;
    float referenceTime = 0;  // s into the track's reference lap
    // Since then.
    float duration = 0;      // s
    float leastHeading = 1;  // cosine between the vehicle's nose and its way
};

struct HeadlightWatch {
    float timer = 0;  // s in the dark without them
    bool warned = false;
    StandingMessage message;
};

struct ConductWatch {
    static constexpr int32_t nobody = -1;

    int32_t offences = 0;
    float lastOffence = longAgo;  // s
    // The contact that waits for its judgement.
    int32_t suspect = nobody;  // slot of the other party
    struct Incident {
        float time = 0;  // s
        float severity = 0;
        float heading = 0;  // cosine between the other party's nose and its way
        float ratio = 0;    // 1 excuses what became of the other party, 0 does not
    } incident;
};

// Behind the safety car, or in the formation.
struct FormationWatch {
    static constexpr int32_t notSeenYet = std::numeric_limits<int32_t>::max();

    bool passed = false;            // has had this caution's one judgement of a pass
    bool inPlace = true;            // keeps its place in the line; sent with the vehicle's state
    float paceTimer = 0;            // s too slow or too fast at the head of the line
    float laggingTimer = 0;         // s too far behind the vehicle in front
    float gapWhenLagging = 0;       // m, when that began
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
    std::bitset<104> farAway;  // slots that are near on the ground, but not on the lap
};
