// Times, gaps and places as the displays write them. Unless a slot is given they are the viewed vehicle's,
// and there must be one. What is not known shows as dashes. `GetHudText` takes the step lock; the callers of
// the others that look at vehicles hold it.
#pragma once

#include <cstdint>
#include <optional>

#include "hud/drawing/hudstring.h"

class VehicleSlot;

inline constexpr const char *noTimeText = " --:--.---", *noNameText = " --------";

struct SplitTime {
    int hours = 0, minutes = 0;
    double seconds = 0;
};
[[nodiscard]] SplitTime SplitMinutes(double time);  // to the millisecond, without hours
[[nodiscard]] SplitTime SplitHours(double time);
[[nodiscard]] HudString FormatSignedTime(char sign, float time);  // of its absolute value: "+01:01.250"
[[nodiscard]] HudString FormatLapTime(float time);                // dashes unless it is above 0

struct VehicleGap {
    float time = 0;  // s; either sign, and only without laps
    int32_t laps = 0;
};
// None when a is not ahead of b, or one of them has not yet passed the timing line.
[[nodiscard]] std::optional<VehicleGap> ComputeGapBetweenVehicles(const VehicleSlot* a, const VehicleSlot* b);
[[nodiscard]] HudString FormatGap(char sign, const VehicleGap& gap);

// A time, and who has driven it.
struct HeldTime {
    HudString time = noTimeText, holder = noNameText;
};
[[nodiscard]] HeldTime GetSessionBestLap();
[[nodiscard]] HeldTime GetSplitToSessionBest();
[[nodiscard]] HudString FormatLapCount(const VehicleSlot& slot);  // as "Show Extra Lap" wants it

struct Readout {
    HudString text;
    bool alert = false;  // the gear of an engine over its limit; a player whose role is not known
};
[[nodiscard]] Readout GetHudText(int32_t kind);  // a `TextKind`; else, and without a viewed vehicle, ""

// The window of the standings. The first row is an index of a place, from 0.
[[nodiscard]] int GetStandingsRowCount();
[[nodiscard]] int GetStandingsFirstRow();  // also keeps the scrolling within the field
[[nodiscard]] const VehicleSlot* FindSlotInPlace(int index);
