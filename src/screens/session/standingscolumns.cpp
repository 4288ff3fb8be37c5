/*
 * Turns vehicles into rows of cells separated by tabs, for the session's tables.
 * `FormatStandingsRow` looks up each letter it is given in `columns` and calls the function found
 * there; `FormatLapRow` has a fixed set of cells for one lap. Races are measured by laps and
 * finish time or the live gap, other sessions by best laps. Finding the live gap changes a player
 * setting for the length of one call and then puts it back.
 */
#include "screens/session/standingscolumns.h"

#include "camera/cameramanager.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "game/settings/speedunit.h"
#include "hud/readouts/timing.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/playertable.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

namespace {

constexpr const char* noTime = "--:--.---";
constexpr int longestName = 47;

std::string FormatMinutes(float time) {
    const SplitTime split = SplitMinutes(time);
    return FormatText("%d:%06.3f", split.minutes, split.seconds);
}

bool HasFinished(const VehicleSlot& slot) { return slot.scoring->finishStatus == finishedVehicle; }

// Used outside races: whether the vehicle has a best lap that can be compared with the leader's.
bool HasComparableLap(const VehicleSlot& slot) {
    return slot.scoring->finishStatus != disqualifiedVehicle && slot.scoring->bestLap > 0 &&
           steward->GetLeader().scoring->bestLap > 0;
}

template <class IsAhead>
int FindClassPlace(const VehicleSlot& slot, IsAhead isAhead) {
    // Counts the vehicles of the same class that `isAhead` accepts, so equals share a place: with
    // class members on places 1, 4 and 6, the last is third.
    return 1 + int(std::ranges::count_if(field::Slots(), [&](const VehicleSlot& other) {
               return isAhead(*other.scoring) && TextEqualNoCase(other.vehicleClasses, slot.vehicleClasses);
           }));
}

// Marks the AI and administrators of a network game.
std::string GetDriverPostfix(const VehicleSlot& slot) {
    if (!IsNetworkGame()) return {};
    const std::optional<NetPlayer> player = netComm->players->GetPlayerInfoOfSlot(slot.index);
    // A player who has just left is not in the list any more.
    if (!player) return slot.playerControl ? "" : playerFile->monitorAIPostfix.current;
    return player->info.adminLevel == 1 ? playerFile->monitorAdminPostfix.current : "";
}

// --- the columns of the standings -----------------------------------------------------------------

std::string FormatPlace(const VehicleSlot& slot) { return std::to_string(slot.scoring->place); }
std::string FormatVehicle(const VehicleSlot& slot) {
    return CopyStringN(slot.vehicleDescription, longestName);
}
std::string FormatClass(const VehicleSlot& slot) { return CopyStringN(slot.vehicleClasses, longestName); }
std::string FormatTime(const VehicleSlot& slot) { return dynMan->FormatVehicleTime(slot); }

std::string FormatDriver(const VehicleSlot& slot) {
    return CopyStringN(slot.GetDriverName(), longestName) + GetDriverPostfix(slot);
}

std::string FormatClassPlace(const VehicleSlot& slot) {
    return std::to_string(
        FindClassPlace(slot, [&](const VehicleScoring& other) { return other.place < slot.scoring->place; }));
}

std::string FormatLaps(const VehicleSlot& slot) {
    const int32_t laps = std::max(slot.scoring->laps, 0), limit = steward->lapLimit;
    if (!IsQualifyingSession() && !game->IsRaceSession()) return std::to_string(laps);
    // Unless `noAIControl` is set, laps beyond the limit are not shown: 21 of 20 reads "20/20".
    // The temporary behind `c_str` lives until `FormatText` has returned.
    return FormatText("%d/%s", playerFile->noAIControl ? laps : std::min(laps, limit),
                      limit == noLapLimit ? "--" : std::to_string(limit).c_str());
}

std::string FormatSpeed(const VehicleSlot& slot) {
    const VehicleScoring& score = *slot.scoring;
    const double official = std::atof(GetTrackProperty("OfficialMeters").value_or("").c_str());
    // `atof` gives 0 for an absent or unreadable length, and `LapLength` takes over.
    const double length = official > 0 ? official : field::LapLength();
    const bool race = game->IsRaceSession();
    if (race ? !HasFinished(slot) || score.finishTime <= 0 : !HasComparableLap(slot)) return "---.--";
    // A race gives the average over its whole distance, 50 laps of 5000 m in 5000 s being 50 m/s;
    // other sessions give that of the best lap.
    const double speed = race ? score.laps * length / score.finishTime : length / score.bestLap;
    return FormatText("%.2f", speed * GetSpeedUnit().perMeterPerSecond);
}

std::optional<VehicleGap> FindGapToLeader(const VehicleSlot& slot) {
    const VehicleSlot& leader = steward->GetLeader();
    const VehicleScoring &own = *slot.scoring, &first = *leader.scoring;
    if (!game->IsRaceSession())
        return HasComparableLap(slot) ? std::optional(VehicleGap{own.bestLap - first.bestLap}) : std::nullopt;
    if (HasFinished(slot)) {
        const VehicleGap gap{own.finishTime - first.finishTime, first.laps - own.laps};
        // Laps behind are enough: against a leader with 50 laps, a finisher with 48 has a gap of 2
        // even without a finish time.
        const bool known = gap.laps > 0 || (own.finishTime > 0 && first.finishTime > 0);
        return known ? std::optional(gap) : std::nullopt;
    }
    if (!own.IsRunning() || !IsSessionUnderway()) return std::nullopt;
    // Compared by address, so `slot` has to be the field's own object and not a copy.
    if (&slot == &leader) return VehicleGap{};
    // The gap is that at the timing lines: one that changes in every frame cannot be read in a table.
    const bool splits = std::exchange(playerFile->realtimeSplits.current, false);
    const std::optional<VehicleGap> gap = ComputeGapBetweenVehicles(&leader, &slot);
    // Put back before either of the returns below, or the player's choice would be lost.
    playerFile->realtimeSplits.current = splits;
    // The leader has passed the line earlier: the time between them is negative.
    if (!gap || (gap->laps == 0 && gap->time >= 0)) return std::nullopt;
    return VehicleGap{-gap->time, gap->laps};
}

std::string FormatGapToLeader(const VehicleSlot& slot) {
    const std::optional<VehicleGap> gap = FindGapToLeader(slot);
    if (!gap) return noTime;
    if (gap->laps > 0)
        return FormatText("+%d %s", gap->laps, TranslateText(gap->laps == 1 ? "Lap" : "Laps").c_str());
    // Outside races a best lap may beat the leader's; that negative gap is shown as zero, with a
    // blank for the plus. 75.5 s read "+01:15.500".
    const SplitTime split = SplitMinutes(std::max(gap->time, 0.f));
    return FormatText("%c%2.2d:%06.3f", gap->time > 0 ? '+' : ' ', split.minutes, split.seconds);
}

// Letters here must be lower case, as `FormatStandingsRow` lowers those it looks up.
constexpr struct {
    char letter;
    std::string (*format)(const VehicleSlot&);
    bool isResult;  // the column is blank for drivers who take no part
} columns[] = {{'p', FormatPlace, true},      {'d', FormatDriver, false}, {'m', FormatVehicle, false},
               {'c', FormatClassPlace, true}, {'t', FormatClass, false},  {'l', FormatLaps, true},
               {'x', FormatTime, true},       {'s', FormatSpeed, true},   {'g', FormatGapToLeader, true}};

// --- the laps of one vehicle ----------------------------------------------------------------------

std::string FormatSectors(const LapRecord& record, float lapTime) {
    if (record.sector1 <= 0) return " ";
    std::string text = FormatMinutes(record.sector1);
    if (record.sector2 <= 0) return text;
    // Sector times count from the start of the lap: 31.2 and 64.7 in a lap of 95 s give 31.200,
    // 33.500 and 30.300.
    text += "  " + FormatMinutes(record.sector2 - record.sector1);
    return lapTime > 0 ? text + "  " + FormatMinutes(lapTime - record.sector2) : text;
}

}  // namespace

std::string FormatStandingsRow(const VehicleSlot& slot, std::string_view letters) {
    constexpr size_t mostColumns = 15;
    std::string row;
    // An empty string asks for the default columns, and letters past the 15th are dropped. An
    // unknown letter adds no cell at all, so the cells after it move up.
    for (const char letter : LowerCase(letters.empty() ? "pdmltcxg" : letters.substr(0, mostColumns)))
        for (const auto& column : columns)
            if (column.letter == letter)
                row += (column.isResult && !slot.inSession ? " " : column.format(slot)) + '\t';
    if (!row.empty()) row.pop_back();
    return row;
}

std::string FormatLapRow(const VehicleSlot& slot, int lap) {
    const VehicleScoring& score = *slot.scoring;
    // Callers must pass a lap for which the vehicle has a record.
    const LapRecord& record = *score.FindLapRecord(lap);
    const float time = score.GetLapTime(lap);
    // The cast makes a place of -1 read as 255, so one comparison turns away negative places
    // together with those past the field.
    const bool placed = uint8_t(record.place) <= VehicleSlot::fieldCount;
    const int classPlace = FindClassPlace(slot, [&](const VehicleScoring& other) {
        return other.FindLapRecord(lap) && other.FindLapRecord(lap)->place < record.place;
    });
    // `lap` counts from zero and is shown from one: lap 4 reads 5 once it is complete. A lap of
    // 92.5 s against a best of 91.2 reads "+0:01.300".
    const std::string cells[] = {
        placed ? std::to_string(record.place) : "-",
        CopyStringN(slot.GetDriverName(), longestName),
        FormatSectors(record, time),
        placed ? std::to_string(classPlace) : "-",
        FormatClass(slot),
        lap < score.laps ? std::to_string(lap + 1) : "-",
        time > 0 ? FormatMinutes(time) : noTime,
        time > 0 && score.bestLap > 0 ? '+' + FormatMinutes(std::max(time - score.bestLap, 0.f)) : noTime};
    std::string row;
    // An empty row marks the first cell, which works because the place is at least a dash.
    for (const std::string& cell : cells) row += (row.empty() ? "" : "\t") + cell;
    return row;
}

uint32_t GetRowColour(const VehicleSlot& slot) {
    constexpr uint32_t inGarage = 0xFFFFFFFF, inPitLane = 0xFF0099CC, onTrack = 0xFF00FF33;
    // The garage is asked first and so wins where both would be true.
    return slot.vehicle->IsInGarage() ? inGarage : field::IsInPitLane(slot) ? inPitLane : onTrack;
}
