#include "hud/readouts/pages.h"

#include <cmath>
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
#include "world/vidman.h"
#include "world/weather/weather.h"

namespace {

// Each header comes just before its value.
InfoRow GetReadoutRow(int32_t header) { return {GetHudText(header).text, GetHudText(header + 1).text}; }

HudString FormatLapsOfLimit(const VehicleSlot& slot) {
    const int32_t limit = steward->lapLimit;
    return FormatLapCount(slot) + (limit == noLapLimit ? "" : HudString::Format(" / %d", limit));
}

InfoRow GetSessionTimeRow() {
    const SessionTimes& times = steward->times;
    const bool countsDown = !game->IsRaceSession() || times.raceTimeLimit < noTimeLimit;
    InfoRow row{Translated(countsDown ? "TIME LEFT:" : "RACE TIME:"), {}};
    if (game->GetSessionPhase() < SessionPhase::green) return row;
    const double now = vidMan->graphicsTime;
    const double seconds = countsDown ? times.phaseEnd - now + 0.5 : now - times.phaseStart - 0.5;
    const SplitTime time = SplitHours(std::max(std::round(seconds), 0.0));
    row.value = HudString::Format("%d:%02d:%02d", time.hours, time.minutes, int(time.seconds));
    return row;
}

HudString GetPenaltyLabel(const Penalty& penalty) {
    if (penalty.kind == longestLinePenalty) return Translated("Longest Line");
    if (penalty.kind == driveThruPenalty) return Translated("Drive Through");
    return HudString::Format("%d", penalty.seconds) + Translated(" Second Stop/Go");
}

HudString GetStandingsGap(const VehicleSlot& slot, const VehicleSlot& viewed) {
    const VehicleScoring &other = *slot.scoring, &own = *viewed.scoring;
    if (&slot == &viewed) return FormatLapTime(own.bestLap);
    const bool ahead = other.place < own.place;
    const char sign = ahead ? '-' : '+';
    if (game->IsRaceSession()) {
        const auto gap =
            ahead ? ComputeGapBetweenVehicles(&slot, &viewed) : ComputeGapBetweenVehicles(&viewed, &slot);
        return gap ? FormatGap(sign, *gap) : noTimeText;
    }
    if (other.finishStatus == disqualifiedVehicle || other.bestLap <= 0 || own.bestLap <= 0)
        return noTimeText;
    return FormatSignedTime(other.bestLap == own.bestLap ? ' ' : sign, other.bestLap - own.bestLap);
}

}  // namespace

InfoRows GetTimingRows() {
    const StepLock lock;
    const bool race = game->IsRaceSession();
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
    const int rpm = RoundToPixel(float(model.GetEngineSpeed() * 30 / std::numbers::pi));
    InfoRows rows;
    rows.push_back({Translated("RPM:"), HudString::Format("%6s", FormatThousands(rpm).c_str())});
    rows.push_back({Translated("WATER:"), FormatTemperature(model.GetWaterTemperature())});
    rows.push_back({Translated("OIL:"), FormatTemperature(model.GetOilTemperature())});
    rows.push_back({Translated("BRAKES:"), {}});
    for (const int left : {0, 2})
        rows.push_back({FormatTemperature(model.GetBrakeTemperature(left)),
                        FormatTemperature(model.GetBrakeTemperature(left + 1))});
    return rows;
}

HudString FormatTimeOfDay(int hours, int minutes) {
    return HudString::Format("%d:%02d %s", (hours + 11) % 12 + 1, minutes, hours % 24 < 12 ? "AM" : "PM");
}

InfoRows GetRaceInfoRows() {
    const StepLock lock;
    const ClockTime clock = weather->GetDisplayedClock();
    const VehicleSlot* leader = FindSlotInPlace(0);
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
    for (const Penalty& penalty : penalties) {
        const HudString laps =
            HudString(Translated(" Laps")) + HudString::Format(": %d", penalty.lapsToServe);
        rows.push_back({GetPenaltyLabel(penalty),
                        &penalty == &penalties.GetNextInPits() ? laps.View() : Translated(" Pending")});
    }
    return rows;
}

BoundedList<StandingsRow, OnScreen::standingsRows> GetStandingsRows() {
    const StepLock lock;
    const VehicleSlot& viewed = *dynMan->GetViewedSlot();
    BoundedList<StandingsRow, OnScreen::standingsRows> rows;
    for (int row = 0, first = GetStandingsFirstRow(); row < GetStandingsRowCount(); ++row) {
        const int place = (first + row) % dynMan->GetActiveCount();
        if (const VehicleSlot* const slot = FindSlotInPlace(place))
            rows.push_back({HudString::Format("%d", place + 1), HudString(slot->GetDriverName()),
                            GetStandingsGap(*slot, viewed), slot == &viewed});
    }
    return rows;
}
