// What the path editor keeps between frames, beside the paths themselves.
#pragma once

#include <optional>

#include "ai/path/waypoint.h"
#include "devtools/mouserectangle.h"

enum class EditorState {
    main,
    recordingPath,
    recordingBest,
    auxLocations,
    startLocations,
    altStartLocations,
    pitLocations,
    garageLocations,
    selectedWaypoints,
    waitingForLine,
    saveQuestion,
    testRun,
};

// What the editor shows. That is also what the arrow keys act on.
struct EditorDisplay {
    enum Flag : uint32_t {
        mainWaypoints = 0x1,
        corridors = 0x2,
        connections = 0x4,
        cutTrack = 0x8,
        speedText = 0x10,
        alphaValues = 0x20,
        orientation = 0x40,
        collisionCorridors = 0x100,
        garageSpots = 0x200,
        pitSpots = 0x400,
        gridPositions = 0x800,
        altGridPositions = 0x1000,
        waypointIndex = 0x2000,
        pitWaypoints = 0x4000,
        specialWaypoints = 0x8000,
        flagStations = 0x10000,
        allWaypoints = mainWaypoints | pitWaypoints | specialWaypoints,
    };
    // The value that the speed text gives for a line.
    enum TextKind : int32_t {
        calculatedSpeed,
        recordedSpeed,
        aiSpeed,
        radius,
        recordedTime,
        aiTime,
        id,
        aiThinking,
        driftMode,
        crestRadius,
        abstractTurn,
    };
    static constexpr int32_t noLine = -1;

    uint32_t flags = mainWaypoints;
    int32_t currentLine = 0;                                      // the line that the menus act on
    std::array<int32_t, 3> visibleLines{noLine, noLine, noLine};  // the keys act on the first
    std::array<int32_t, 3> textKinds{};
    int driverStatistics = 0;  // 0 none, else the mode of `AIDriver::DrawDebugText`

    bool Shows(uint32_t anyOf) const { return flags & anyOf; }
    bool Shows(const Waypoint& waypoint) const {
        return waypoint.inUse && Shows(waypoint.branchId <= Waypoint::mainPath       ? mainWaypoints
                                       : waypoint.branchId == Waypoint::firstPitLane ? pitWaypoints
                                                                                     : specialWaypoints);
    }
};

// In a line's flags, the bits above the two locks hold its drift type; 0 is none.
constexpr uint32_t driftTypeUnit = 4;

struct ProjectedPoint {
    float x = 0, y = 0;  // pixels
    float distance = 0;  // m from the camera
};

struct MouseSelection {
    MouseRectangle drag;
    int32_t flagStation = -1;
};

struct ReverbValues {
    int32_t right = 0, left = 0;
    float delay = 0, decay = 0, damping = 0;
};

// A lap that is being timed; times in s of the frames' game clock.
struct TimedLap {
    struct Passage {
        float lateral = 0, speed = 0;
        float segmentTime = 0;  // from the waypoint before
        Vec3 orientation;
    };
    std::vector<std::optional<Passage>> passages;  // by waypoint
    int32_t cursor = -1;                           // the waypoint that the car has to pass next
    double lapStart = 0, lastPassageTime = 0, lastSampleTime = 0;
    Vec3 lastSamplePosition;
    bool crossingHandled = false;
};
