// How long a race is. The player names laps, a time or both, as numbers or as a share of the track's own
// race.
#pragma once

#include <cstdint>

// The profile's "Race Finish Criteria".
struct RaceFinish {
    enum : int32_t { shareOfLaps = -2, shareOfTime, shareOfBoth, laps, time, lapsAndTime };
};

struct RaceLength {
    int32_t laps = 0, minutes = 0;  // 0: no limit
};

// The length that the current settings give to a race on the current track.
[[nodiscard]] RaceLength GetChosenRaceLength();
