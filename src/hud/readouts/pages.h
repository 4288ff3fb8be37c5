// What the pages of the multi-function display and of the cockpit's display say, row by row, about the viewed
// vehicle. Each of the two lays them out in its own way. A page's rows are all of one moment between two
// steps.
#pragma once

#include <array>

#include "foundation/boundedlist.h"
#include "hud/drawing/hudstring.h"
#include "hud/onscreen.h"

struct InfoRow {
    HudString label, value;
};
using InfoRows = BoundedList<InfoRow, 7>;

[[nodiscard]] InfoRows GetTimingRows();  // the last row has no label, only a driver's name
[[nodiscard]] InfoRows GetEngineRows();  // the last two rows have the brakes, left and right
[[nodiscard]] InfoRows GetRaceInfoRows();
[[nodiscard]] InfoRows GetPenaltyRows();
[[nodiscard]] InfoRow GetSessionTimeRow();
[[nodiscard]] HudString FormatTimeOfDay(int hours, int minutes);

struct StandingsRow {
    HudString place, name;
    HudString gap;  // to the viewed vehicle, whose own row has its best lap
    bool viewed = false;
};
[[nodiscard]] BoundedList<StandingsRow, OnScreen::standingsRows> GetStandingsRows();
