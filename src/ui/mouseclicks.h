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

    // One event for each frame: the wheel goes before the right button, that before the middle button, and
    // that before the left one.
    void ClassifyMouseEvent(float frameTime);
    void EndFrame(float frameTime);

    MenuMouse previous;
    MouseEvent event = MouseEvent::none;
    // s since the left button last went down. A double press sets it high, so that a third press is a single
    // one.
    float pressInterval = longPressInterval;
    MenuPoint pressPosition;
    float dragTime = 0;  // s for which the left button has been held
};
