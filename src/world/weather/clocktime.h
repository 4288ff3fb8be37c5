// What the clocks at the track show.
#pragma once

struct ClockTime {
    float hours = 2, minutes = 34, seconds = 18;

    [[nodiscard]] static ClockTime Of(double secondsAfterMidnight);
};
