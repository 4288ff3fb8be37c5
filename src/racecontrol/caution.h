// What race control keeps of a full-course yellow.
#pragma once

#include <cstdint>

#include "racecontrol/frozenorder.h"
#include "racecontrol/sessiontypes.h"

struct Caution {
    int32_t state = YellowState::none;
    int32_t laps = 5;        // that it lasts
    int32_t forcedLaps = 0;  // by an administrator, for the next one
    bool luckyDogDone = false;
    bool holdGreen = false;    // the last check for the restart withheld the flag
    float restartMargin = 50;  // m past the running-start place before the flag may fall
    // Laps that were added so that the race does not end under caution; `run` once the green flag followed.
    enum class ExtraLaps : uint8_t { none, added, run } extraLaps = ExtraLaps::none;
    FrozenOrder frozenOrder;

    bool IsYellowShown() const { return state >= YellowState::pending && state <= YellowState::lastLap; }
};
