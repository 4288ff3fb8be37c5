// The motions of the showroom: a camera that circles the vehicle, and the turntable that this stands on.
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/vector.h"
#include "ui/location.h"

// What the file beside a showroom's archive says about the camera and the turntable.
struct ShowroomViewSettings {
    struct Limited {
        float value, minimum, maximum;

        bool Limit(float& number) const;  // true when the number was outside the limits
    };

    Limited distance{5, 5, 5};           // m; the value follows the zoom
    Limited yaw{0, 0, 0};                // rad; the value is the one to begin with
    Limited pitch{-0.2f, -0.7f, -0.1f};  // rad; the value is the one to begin with
    int32_t rotate = 1;                  // not 0: dragging sideways turns the vehicle; 0: it turns the camera

    void ReadLine(std::string_view line);
};

// How the pointer is dragged in one frame.
struct ShowroomDrag {
    bool left = false, right = false;
    MenuPoint moved;
};

struct ShowroomCamera {
    // `unlimitedZoom`: for those who make showrooms.
    void Step(ShowroomViewSettings& settings, const ShowroomDrag& drag, bool unlimitedZoom);
    Vec3 GetViewPosition(float distance) const;  // the negated eye point

    float pitch = 0, yaw = 0;  // rad
    float pitchVelocity = 0, yawVelocity = 0;
};

// The turntable keeps turning in the direction in which it was last pushed.
struct Turntable {
    // True when the pointer's movement was sampled. The next movement then counts from the pointer's present
    // place.
    bool Step(const ShowroomDrag& drag, float frameTime);

    float angle = 0;  // rad
    float spinSpeed = 0.01f;
    float sampleTime = 0;  // s since the last sample
};
