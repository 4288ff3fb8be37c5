#include "hud/readouts/timing.h"

#include <cmath>

#include "ai/path/aidatabase.h"
#include "camera/replay/replayman.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/layout/hudlayout.h"
#include "hud/onscreen.h"
#include "hud/readouts/lampsandgauges.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"
#include "world/vidman.h"

namespace {

float Now() { return float(vidMan->graphicsTime); }

// --- laps and splits ------------------------------------------------------------------------------

// The time from the start of the lap to the line at which a sector begins. For sector 0 it is the whole lap.
float GetTimeAtStartOf(int32_t sector, const LapTimes& times) {
    return sector == 1 ? times.sector1 : sector == 2 ? times.sector2 : times.lap;
}

LapTimes GetBestLap(const VehicleScoring& score) {
    return {score.fastest.sector1, score.fastest.sector2, score.bestLap};
}

// The split at the timing line that the car has passed last; not above 0 when there is none.
float GetLastSplit(const VehicleScoring& score) {
    return score.lapTiming == lapTimed ? GetTimeAtStartOf(score.sector, score.current) : -1;
}

HudString FormatSplit(float time, float reference) {
    if (time <= 0 || reference <= 0) return noTimeText;
    return FormatSignedTime(time < reference ? '-' : '+', time - reference);
}

// Finds the best lap but one. A lap that has just become the best is compared with that, not with itself.
struct RunnerUp {
    float best;
    float time = INFINITY;
    const VehicleSlot* holder = nullptr;

    void Offer(float lap, const VehicleSlot& slot) {
        if (lap > 0 && lap != best && lap < time) time = lap, holder = &slot;
    }
    void OfferLapsOf(const VehicleSlot& slot) {
        const VehicleScoring& score = *slot.scoring;
        for (int lap = 0; lap < std::min(score.laps, int(score.lapRecords.size())); ++lap)
            Offer(score.GetLapTime(lap), slot);
    }
    void OfferBestLapsOfField() {
        for (int i = 0; i < dynMan->GetActiveCount(); ++i)
            Offer(dynMan->GetSlot(i)->scoring->bestLap, *dynMan->GetSlot(i));
    }
};

HudString GetCurrentLapTime(const VehicleScoring& score) {
    constexpr float lastLapStays = 15;  // s
    const auto elapsed = float(vidMan->graphicsTime - score.lapStart);
    if (elapsed < lastLapStays && score.laps > 0 && score.GetLapTime(score.laps - 1) > 0)
        return FormatLapTime(score.GetLapTime(score.laps - 1));
    if (score.lapTiming == lapTimed && elapsed >= 0 && score.IsRunning())
        return FormatSignedTime(' ', elapsed);
    return noTimeText;
}

HudString GetSplitToOwnBest(const VehicleSlot& slot) {
    const VehicleScoring& score = *slot.scoring;
    const float split = GetLastSplit(score), reference = GetTimeAtStartOf(score.sector, GetBestLap(score));
    RunnerUp before{split};
    if (score.sector == 0 && split == reference) before.OfferLapsOf(slot);
    return FormatSplit(split, before.holder ? before.time : reference);
}

// --- gaps -----------------------------------------------------------------------------------------

int32_t CountLapsForGap(const VehicleScoring& score) {
    return score.laps == 0 && score.lapTiming == lapNotTimed ? -1 : score.laps;
}

// The gap between two vehicles at the timing line that `b` has passed last.
std::optional<VehicleGap> ComputeGapAtLine(const VehicleScoring& a, const VehicleScoring& b) {
    const int32_t lap = CountLapsForGap(b);
    const LapRecord *ofA = a.FindLapRecord(lap), *ofB = b.FindLapRecord(lap);
    if (!ofA || !ofB) {
        if (lap != int32_t(b.lapRecords.size()) || b.finishStatus != finishedVehicle) return {};
        return VehicleGap{a.finishTime - b.finishTime};
    }
    const auto passedAt = [&](const LapRecord& record) {
        const float split = b.sector == 1 ? record.sector1 : record.sector2;
        return b.sector == 0 ? record.start : record.start > 0 && split > 0 ? record.start + split : -1;
    };
    if (passedAt(*ofA) <= 0 || passedAt(*ofB) <= 0) return {};
    return VehicleGap{passedAt(*ofA) - passedAt(*ofB)};
}

bool HasNeighbour(const VehicleSlot* other) {
    const VehicleScoring& score = *Viewed().scoring;
    const bool racing = replayMan->replayLoaded ? score.lapTiming != lapNotTimed  // a replay has no phases
                                                : game->GetSessionPhase() >= SessionPhase::green;
    return other && racing && score.IsRunning();
}

HudString GetNeighbourName(const VehicleSlot* other) {
    return HasNeighbour(other) ? HudString(other->GetDriverName()) + ":" : noNameText;
}

HudString GetNeighbourGap(const VehicleSlot* other, bool ahead) {
    if (!HasNeighbour(other) || !other->scoring->IsRunning()) return noNameText;
    const auto gap =
        ahead ? ComputeGapBetweenVehicles(other, &Viewed()) : ComputeGapBetweenVehicles(&Viewed(), other);
    return gap ? FormatGap(ahead ? '-' : '+', *gap) : noNameText;
}

// --- the rest -------------------------------------------------------------------------------------

// The place of a vehicle in the standings; the safety car has none.
HudString GetPlaceOutOfMax(const VehicleSlot& slot) {
    // A player who joins a race late does not know of all drivers who have left it, but is placed behind
    // them.
    const int32_t place = slot.scoring->place, count = std::max(dynMan->GetActiveCount(), place);
    return place < 1 ? HudString(" -") : HudString::Format(" %d/%d", place, count);
}

HudString GetLapsOutOfMax(const VehicleSlot& slot) {
    const HudString laps = HudString(playerFile->showExtraLap < 0 ? "" : " ") + FormatLapCount(slot);
    return laps + (steward->lapLimit == noLapLimit ? "/--" : HudString::Format("/%d", steward->lapLimit));
}

// A recording does not tell what is in the tank, nor does the instance of a friend with whom the player rides
// along.
bool IsFuelKnown(const VehicleSlot& slot) {
    return &slot == dynMan->GetPlayerSlot() && !replayMan->viewActive &&
           slot.GetControlMode() != remoteVehicle;
}

HudString GetFuelAndLaps(const VehicleSlot& slot) {
    constexpr float gallonsPerLitre = 0.26417205f;
    if (!IsFuelKnown(slot)) return {};
    const float fuel = slot.vehicle->fuel, lapsPerLitre = slot.pitState->plan.lapsPerLitre;
    const HudString amount = playerFile->UsesImperialUnits()
                                 ? HudString::Format("%.1f", fuel * gallonsPerLitre)
                                 : HudString::Format("%d", RoundToPixel(fuel));
    return amount + (lapsPerLitre > 0 ? HudString::Format("/%d", ToPixel(fuel * lapsPerLitre)) : "/-");
}

HudString GetTimeRemaining() {
    if (game->IsRaceSession() || playerFile->IsPracticeOnlyWeekend() || replayMan->replayLoaded)
        return noNameText;
    const float left = steward->times.phaseEnd - Now();
    return left > 0 && Now() > steward->times.phaseStart ? FormatLapTime(left) : noNameText;
}

Readout GetPlayerType() {
    constexpr std::string_view roles[] = {"Spectator", "Steward", "Passenger", "Driver"};
    const std::optional<int32_t> role = netComm->GetMyPlayerRole();
    if (!role) return {{}, true};
    return {HudString(Translated("STATUS: ")) + Translated(roles[*role & 3])};
}

HudString GetTyreTemperature(int wheel) {
    return HudString::Format("%d",
                             RoundToPixel(ToUserDegrees(GetPlayerModel().GetTireTemperatureMean(wheel))));
}

std::string_view GetHeader(int32_t kind) {
    constexpr std::string_view sectors[] = {"SECTOR 1:", "SECTOR 2:", "SECTOR 3:"};
    // clang-format off
    switch (kind) {
        case TextKind::CurrentLapTimeHeader: return "CURRENT:";
        case TextKind::BestLapTimeHeader: return "BEST LAP:";
        case TextKind::CurrentSectorGapHeader: return "SELF SPLIT:";
        case TextKind::NextBestSectorHeader: return "BEST SPLIT:";
        case TextKind::NextSelfSectorHeader: return sectors[std::clamp(Viewed().scoring->sector, 0, 2)];
        case TextKind::LapsOutOfMaxHeader: return playerFile->showExtraLap > 0 ? "LAP:" : "LAPS:";
        case TextKind::PositionOutOfMaxHeader: return "POS:";
        case TextKind::FuelAmountAndLapsHeader: return "FUEL:";
        case TextKind::NextPitStopLapHeader: return "PIT:";
        case TextKind::TimeRemainingHeader: return "TIME:";
        default: return "";
    }
    // clang-format on
}

HudString GetValue(int32_t kind, const VehicleSlot& slot) {
    const VehicleScoring& score = *slot.scoring;
    // clang-format off
    switch (kind) {
        case TextKind::CurrentSpeedUnits: return playerFile->speedUnits ? "KPH" : "MPH";
        case TextKind::CurrentSpeed: return HudString::Format("%d", RoundToPixel(GetUserSpeed()));
        case TextKind::CurrentLapTime: return GetCurrentLapTime(score);
        case TextKind::OwnBestLapTime: return FormatLapTime(score.bestLap);
        case TextKind::BestLapTime: return GetSessionBestLap().time;
        case TextKind::CurrentSectorGap: return GetSplitToOwnBest(slot);
        case TextKind::NextBestSector: return GetSplitToSessionBest().time;
        case TextKind::NextSelfSector:
            return FormatLapTime(GetTimeAtStartOf((score.sector + 1) % 3, GetBestLap(score)));
        case TextKind::DriverAheadSplitHeader: return GetNeighbourName(score.ahead);
        case TextKind::DriverAheadSplit: return GetNeighbourGap(score.ahead, true);
        case TextKind::DriverBehindSplitHeader: return GetNeighbourName(score.behind);
        case TextKind::DriverBehindSplit: return GetNeighbourGap(score.behind, false);
        case TextKind::LapsOutOfMax: return GetLapsOutOfMax(slot);
        case TextKind::PositionOutOfMax: return GetPlaceOutOfMax(slot);
        case TextKind::FuelAmountAndLaps: return GetFuelAndLaps(slot);
        case TextKind::NextPitStopLap: {
            const int32_t lap = slot.pitState->GetNextPlannedStopLap();
            return lap > 0 ? HudString::Format("%d", lap) : "-";
        }
        case TextKind::TimeRemaining: return GetTimeRemaining();
        default: return kind >= TextKind::TireAverageTemp ? GetTyreTemperature(kind - TextKind::TireAverageTemp) : "";
    }
    // clang-format on
}

}  // namespace

SplitTime SplitMinutes(double time) {
    constexpr double longest = 1e9;  // s: "no limit" is the largest number
    const int64_t milliseconds = std::llround(std::fmin(std::fabs(time), longest) * 1000);
    return {0, int(milliseconds / 60000), double(milliseconds % 60000) / 1000};
}

SplitTime SplitHours(double time) {
    const SplitTime split = SplitMinutes(time);
    return {split.minutes / 60, split.minutes % 60, split.seconds};
}

HudString FormatSignedTime(char sign, float time) {
    const SplitTime split = SplitMinutes(time);
    return HudString::Format("%c%.2d:%06.3f", sign, split.minutes, split.seconds);
}

HudString FormatLapTime(float time) { return time > 0 ? FormatSignedTime(' ', time) : noTimeText; }

HudString FormatGap(char sign, const VehicleGap& gap) {
    if (gap.laps < 1) return FormatSignedTime(sign, gap.time);
    return HudString::Format(" %c%d ", sign, gap.laps) + Translated(gap.laps == 1 ? "LAP" : "LAPS");
}

HudString FormatLapCount(const VehicleSlot& slot) {
    const int32_t extra = playerFile->showExtraLap;
    // A car that has yet to cross the line for the first time is at the end of a lap that it has not driven,
    // so its progress counts as 0.
    const float progress = CountLapsForGap(*slot.scoring) < 0 ? 0 : slot.scoring->lapProgress;
    if (extra < 0) return HudString::Format("%.1f", std::floor(progress * 10) / 10);
    return HudString::Format("%d", std::min(slot.scoring->laps + extra, steward->lapLimit));
}

std::optional<VehicleGap> ComputeGapBetweenVehicles(const VehicleSlot* a, const VehicleSlot* b) {
    if (!a || !b || a == b) return {};
    const int32_t laps = CountLapsForGap(*a->scoring) - CountLapsForGap(*b->scoring);
    if (laps < 0) return {};
    // Once both have taken the flag, it no longer matters where they are on the track.
    if (a->scoring->finishStatus == finishedVehicle && b->scoring->finishStatus == finishedVehicle) {
        if (laps > 0) return VehicleGap{0, laps};
        const float ofA = a->scoring->finishTime, ofB = b->scoring->finishTime;
        return ofA > 0 && ofB > 0 ? std::optional(VehicleGap{ofA - ofB}) : std::nullopt;
    }
    const float lead = a->vehicle->GetLapTimeAtPosition() - b->vehicle->GetLapTimeAtPosition();
    const int32_t wholeLaps = laps - (lead < 0);
    if (wholeLaps > 0) return VehicleGap{0, wholeLaps};
    if (!playerFile->realtimeSplits) return ComputeGapAtLine(*a->scoring, *b->scoring);
    return VehicleGap{laps == 0 ? lead : lead + aiDatabase->lapTimeEstimate};
}

HeldTime GetSessionBestLap() {
    RunnerUp best{0};
    if (game->IsRaceSession()) {
        best.OfferBestLapsOfField();
    } else if (const VehicleSlot* const leader = FindSlotInPlace(0)) {
        best.time = leader->scoring->bestLap, best.holder = leader;
    }
    return best.holder ? HeldTime{FormatLapTime(best.time), {best.holder->GetDriverName()}} : HeldTime();
}

HeldTime GetSplitToSessionBest() {
    const VehicleScoring& score = *Viewed().scoring;
    const VehicleSlot* const leader = FindSlotInPlace(0);
    const float split = GetLastSplit(score);
    if (split <= 0 || !leader) return {};
    const float reference = GetTimeAtStartOf(score.sector, GetBestLap(*leader->scoring));
    RunnerUp before{split};
    if (score.sector == 0 && split == reference) before.OfferBestLapsOfField(), before.OfferLapsOf(Viewed());
    if (before.holder) return {FormatSplit(split, before.time), {before.holder->GetDriverName()}};
    return {FormatSplit(split, reference), {leader->GetDriverName()}};
}

Readout GetHudText(int32_t kind) {
    const StepLock lock;
    if (kind == TextKind::MyPlayerType) return GetPlayerType();
    const VehicleSlot* const slot = dynMan->GetViewedSlot();
    if (!slot || kind >= TextKind::count) return {};
    if (kind == TextKind::CurrentGearString)
        return {HudString::Format("%c", GetGearChar()),
                GetShownEngineSpeed(*slot->vehicle) > slot->vehicle->revLimit};
    const std::string_view header = GetHeader(kind);
    return {header.empty() ? GetValue(kind, *slot) : HudString(Translated(header))};
}
