// What race control keeps of a full-course yellow.
#pragma once

#include <cstdint>

#include "racecontrol/frozenorder.h"
#include "racecontrol/sessiontypes.h"

struct Caution {
    int32_t state = YellowState::none;
    int32_t laps = 5;        // how many the caution lasts
    int32_t forcedLaps = 0;  // set by an administrator, for the caution that is pending
    bool luckyDogDone = false;
    bool holdGreen = false;    // the last check for the restart withheld the green flag
    float restartMargin = 50;  // m past the running-start place before the flag may fall
    // Whether laps were added so that the race does not end under caution (`added`), and whether the green
    // flag has fallen since (`run`).
    enum class ExtraLaps : uint8_t { none, added, run } extraLaps = ExtraLaps::none;
    FrozenOrder frozenOrder;

    bool IsYellowShown() const { return state >= YellowState::pending && state <= YellowState::lastLap; }
};
