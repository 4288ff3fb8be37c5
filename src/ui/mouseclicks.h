// The mouse in the menus: its state in this frame and the last, and the one event that lies between them.
#pragma once

#include "ui/menuhost.h"

enum class MouseEvent {
    none,
    LeftPress,
    LeftDoublePress,
    LeftRelease,
    Hover,
    LeftHeld,
    RightPress,
    RightRelease,
    RightHeld,
    MiddlePress,
    MiddleRelease,
    MiddleHeld,
    WheelForward,
    WheelBack,
};

struct MenuPointer : MenuMouse {
    static constexpr float doublePressTime = 0.55f, longPressInterval = 2 * doublePressTime;  // s

    // The wheel counts before the right button, that before the middle one, and that before the left one.
    void ClassifyMouseEvent(float frameTime);
    void EndFrame(float frameTime);

    MenuMouse previous;
    MouseEvent event = MouseEvent::none;
    // s since the left button last went down, unless that was a double press, which takes no third.
    float pressInterval = longPressInterval;
    MenuPoint pressPosition;
    float dragTime = 0;  // s for which it has been held
};
