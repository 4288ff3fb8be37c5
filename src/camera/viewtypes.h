// The numbers by which views are chosen in settings, scripts, events and messages.
#pragma once

#include <cstdint>

struct ViewType {
    enum : int32_t {
        // Trackside cameras: the number is the bit of their group.
        trackside1 = 1,
        trackside2 = 2,
        trackside3 = 4,
        trackside4 = 8,
        tracksideCycle = 9,   // changes to the next group with every lap
        firstTrackside = 10,  // `trackside1` or `tracksideCycle`, as the mod's rules say
        // Cameras on the vehicle, in the order of AttachedKind.
        nose = 11,
        cockpit,
        tvCockpit,
        swingman,
        onboard,
        twoSeater,
        threeSeater,
        leftOfPits,
        rightOfPits
    };
};

enum class AttachedKind : int32_t {
    none = -1,
    nose,  // nose, cockpit and TV cockpit are the driving cameras
    cockpit,
    tvCockpit,
    swingman,
    onboard,
    twoSeater,  // the four from here on are built in
    threeSeater,
    leftOfPits,
    rightOfPits
};

// The settings "Starting View" and "Spectator Starting View".
struct StartingView {
    enum : int32_t { tvCockpit, cockpit, nose, swingman, trackside, firstOnboard, lastOnboard = 1004 };
};

// What a server allows its drivers.
struct ForcedView {
    enum : int32_t { none, drivingCameras, noseOrCockpit, cockpit, trackside };
    // The starting view itself when it is allowed, else the one that takes its place.
    [[nodiscard]] static int32_t Allow(int32_t view, int32_t forced);
};

// The scene's visibility groups that depend on the view.
struct VisGroup {
    enum : uint32_t { notInMirror = 32, tracksideOnly = 2048 };
};
