/*
 * Builds the text of the information pages as rows of label and value. Each page function takes
 * the step lock for its whole run, reads the simulation, and returns finished strings, so the
 * caller can lay them out after the lock is gone. Some rows take header and value ready-made from
 * `GetHudText`, others are formatted here. The timing and race pages choose their content by
 * whether the session is a race.
 */
#include "hud/readouts/pages.h"

#include <numbers>

#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/layout/hudlayout.h"
#include "hud/readouts/lampsandgauges.h"
#include "hud/readouts/timing.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/advancedvehiclemodelbase.h"
#include "world/weather/weather.h"

namespace {

// In `TextKind` each header comes just before its value.
InfoRow GetReadoutRow(int32_t header) { return {GetHudText(header).text, GetHudText(header + 1).text}; }

// Gives for example "12 / 30", or just the lap count when the session has no limit.
HudString FormatLapsOfLimit(const VehicleSlot& slot) {
    const int32_t limit = steward->lapLimit;
    return FormatLapCount(slot) + (limit == noLapLimit ? "" : HudString::Format(" / %d", limit));
}

HudString GetPenaltyLabel(const Penalty& penalty) {
    if (penalty.kind == longestLinePenalty) return Translated("Longest Line");
    if (penalty.kind == driveThruPenalty) return Translated("Drive Through");
    // Any other kind is taken for a stop/go, the one penalty here whose label includes its
    // seconds.
    return HudString::Format("%d", penalty.seconds) + Translated(" Second Stop/Go");
}

}  // namespace

InfoRows GetTimingRows() {
    const StepLock lock;
    const bool race = game->IsRaceSession();
    // In a race the last two rows name the best lap of the session and its holder; otherwise they
    // compare with the session's best at the next sector.
    const HeldTime best = race ? GetSessionBestLap() : GetSplitToSessionBest();
    InfoRows rows;
    rows.push_back(GetReadoutRow(TextKind::CurrentLapTimeHeader));
    rows.push_back(GetReadoutRow(race ? TextKind::DriverAheadSplitHeader : TextKind::NextSelfSectorHeader));
    rows.push_back(
        GetReadoutRow(race ? TextKind::DriverBehindSplitHeader : TextKind::CurrentSectorGapHeader));
    rows.push_back(
        {GetHudText(race ? TextKind::BestLapTimeHeader : TextKind::NextBestSectorHeader).text, best.time});
    rows.push_back({{}, best.holder});
    return rows;
}

InfoRows GetEngineRows() {
    const StepLock lock;
    const AdvancedVehicleModelBase& model = GetPlayerModel();
    // The model gives radians per second; 1000 of them are about 9549 RPM.
    const int rpm = RoundToPixel(float(model.GetEngineSpeed() * 30 / std::numbers::pi));
    InfoRows rows;
    rows.push_back({Translated("RPM:"), HudString::Format("%6s", FormatThousands(rpm).c_str())});
    rows.push_back({Translated("WATER:"), FormatTemperature(model.GetWaterTemperature())});
    rows.push_back({Translated("OIL:"), FormatTemperature(model.GetOilTemperature())});
    rows.push_back({Translated("BRAKES:"), {}});
    // Wheels are numbered in pairs, left before right, so the rows show wheels 0 and 1, then 2 and
    // 3.
    for (const int left : {0, 2})
        rows.push_back({FormatTemperature(model.GetBrakeTemperature(left)),
                        FormatTemperature(model.GetBrakeTemperature(left + 1))});
    return rows;
}

HudString FormatTimeOfDay(int hours, int minutes) {
    // Midnight and noon both have to read 12: hour 0 gives 11 % 12 + 1 = 12 AM, hour 12 gives 23 %
    // 12 + 1 = 12 PM and hour 13 gives 1 PM. Hour 24 wraps to 12 AM.
    return HudString::Format("%d:%02d %s", (hours + 11) % 12 + 1, minutes, hours % 24 < 12 ? "AM" : "PM");
}

InfoRows GetRaceInfoRows() {
    const StepLock lock;
    const ClockTime clock = weather->GetDisplayedClock();
    const VehicleSlot* leader = FindSlotInPlace(0);
    // Outside a race nobody leads until a lap time has been set, so the leader's rows stay but
    // their values are empty.
    if (leader && !game->IsRaceSession() && leader->scoring->bestLap <= 0) leader = nullptr;
    InfoRows rows;
    rows.push_back({Translated("CLOCK:"), FormatTimeOfDay(ToPixel(clock.hours), ToPixel(clock.minutes))});
    rows.push_back({Translated("LEADER:"), leader ? std::string_view(leader->GetDriverName()) : ""});
    rows.push_back({Translated(playerFile->showExtraLap > 0 ? "LDR LAP:" : "LDR LAPS:"),
                    leader ? FormatLapsOfLimit(*leader) : ""});
    rows.push_back(GetSessionTimeRow());
    rows.push_back(
        {GetHudText(TextKind::LapsOutOfMaxHeader).text, FormatLapsOfLimit(*dynMan->GetViewedSlot())});
    return rows;
}

InfoRows GetPenaltyRows() {
    const StepLock lock;
    const PenaltyList penalties = dynMan->GetViewedSlot()->scoring->penalties;
    InfoRows rows;
    if (penalties.IsEmpty())
        rows.push_back({Translated("Penalties:"), Translated("None")});
    else
        rows.push_back({Translated("Penalties: "), HudString::Format("%d", penalties.Count())});
    // The loop must go by reference over this same list, because the penalty that is next to be
    // served is recognised by its address. That one shows the laps left to serve it, the others
    // are pending. `GetNextInPits` is not asked when the list is empty.
    for (const Penalty& penalty : penalties) {
        const HudString laps =
            HudString(Translated(" Laps")) + HudString::Format(": %d", penalty.lapsToServe);
        rows.push_back({GetPenaltyLabel(penalty),
                        &penalty == &penalties.GetNextInPits() ? laps.View() : Translated(" Pending")});
    }
    return rows;
}
