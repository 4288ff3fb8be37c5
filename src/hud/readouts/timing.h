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
[[nodiscard]] HudString FormatSignedTime(char sign, float time);  // writes the absolute value: "+01:01.250"
[[nodiscard]] HudString FormatLapTime(float time);                // dashes unless it is above 0

struct VehicleGap {
    float time = 0;  // s; may be negative; 0 when there are whole laps
    int32_t laps = 0;
};
// There is no gap when `a` is not ahead of `b`, or one of them has not yet passed the timing line.
[[nodiscard]] std::optional<VehicleGap> ComputeGapBetweenVehicles(const VehicleSlot* a, const VehicleSlot* b);
[[nodiscard]] HudString FormatGap(char sign, const VehicleGap& gap);

// A time, and who has driven it.
struct HeldTime {
    HudString time = noTimeText, holder = noNameText;
};
[[nodiscard]] HeldTime GetSessionBestLap();
[[nodiscard]] HeldTime GetSplitToSessionBest();
[[nodiscard]] HudString FormatLapCount(const VehicleSlot& slot);  // as the setting "Show Extra Lap" wants it

struct Readout {
    HudString text;
    bool alert = false;  // the readout warns: the engine is over its limit, or a player's role is not known
};
[[nodiscard]] Readout GetHudText(int32_t kind);  // "" for no `TextKind`, or without a viewed vehicle

// The part of the standings that is shown. Its first row is given as a place, counted from 0.
[[nodiscard]] int GetStandingsRowCount();
[[nodiscard]] int GetStandingsFirstRow();  // also keeps the scrolling within the field
[[nodiscard]] const VehicleSlot* FindSlotInPlace(int index);
