// What the menus ask of whoever runs them. Commands and widgets set it; the menu loop acts on it.
#pragma once

#include <cstdint>

enum class MenuResult : int32_t {
    quit = -1,
    none = 0,
    startSession = 1,  // load the session, and show the monitor
    returnToSession = 2,
    sessionEnded = 3,
    restartSession = 4,  // go on to the next session
    stay = 5,
    startDriving = 6,  // load the session, and drive at once
    reloadUI = 7,
};

inline MenuResult menuResult = MenuResult::none;
