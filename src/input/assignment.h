// Which key or element of a game controller drives a control, and how an axis divides into its two halves.
#pragma once

#include <cstdint>
#include <string>

#include "input/scancodes.h"

inline constexpr int joystickCount = 4;
inline constexpr int axisCount = 8, hatCount = 4, buttonCount = 32;  // of each game controller
inline constexpr int xAxis = 0, yAxis = 1;                           // those of a stick

// The elements of a game controller. Axes are X, Y, Z, RX, RY, RZ and two sliders.
struct JoystickElement {
    static constexpr int firstHat = 16, firstButton = 32, count = 64;
    enum HatDirection { up, right, down, left };

    static constexpr int UpperHalf(int axis) { return 2 * axis; }
    static constexpr int LowerHalf(int axis) { return 2 * axis + 1; }
    static constexpr int Hat(int hat, int direction) { return firstHat + 4 * hat + direction; }
    static constexpr int Button(int button) { return firstButton + button; }
};

struct ControlAssignment {
    int32_t device = 0;                // 0: the keyboard; 1 to 4: a game controller
    int32_t element = ScanCode::none;  // a scan code or a JoystickElement

    bool operator==(const ControlAssignment&) const = default;
    bool IsKey() const {
        return device == 0 && element >= 0 && element < scanCodeCount && element != ScanCode::none;
    }
    bool IsOnJoystick() const {
        return device >= 1 && device <= joystickCount && element >= 0 && element < JoystickElement::count;
    }
    bool IsAxis() const { return IsOnJoystick() && element < JoystickElement::firstHat; }
    [[nodiscard]] std::string GetDescription() const;  // "LF_SHFT", "JOY1 X+"; "" without an assignment
};

// Positions along an axis, from 0 to 1. Between `lowerStart` and `upperStart`, both halves of the axis read
// 0.
struct AxisZone {
    float low = 0, lowerStart = 0.5f, centre = 0.5f, upperStart = 0.5f, high = 1;
};
