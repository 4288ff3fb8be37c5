// The statistics of a career: races, wins and points, and the best times on each track.
#include "content/career/career.h"
#include "content/career/sessionpoints.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "racecontrol/sessiontypes.h"
#include "vehicle/vehicle.h"

namespace {

void AddToMean(float& mean, int32_t count, float value, float least, float most) {
    mean = std::clamp(count <= 1 ? value : (value + float(count - 1) * mean) / float(count), least, most);
}

void Increment(int32_t& counter) { counter = AddSaturating(counter, 1); }

void AddLaps(TrackClassRecord& record, const VehicleScoring& score) {
    record.laps = AddSaturating(record.laps, std::max(score.laps, 0));
    const auto lower = [&](float& best) {
        if (score.bestLap > 0 && (best <= 0 || score.bestLap < best)) best = score.bestLap;
    };
    lower(record.bestLap);
    if (game->GetSession() >= SessionNumber::qualifying && game->GetSession() < SessionNumber::warmup)
        lower(record.bestQualifyingLap);
    if (game->IsRaceSession()) lower(record.bestRaceLap);
}

std::string GetClassName(const VehicleSlot& slot) {
    const VehicleEntry* entry = GetVehicleEntry(slot.vehicleIndex);
    return entry && entry->upgrades ? GetVehicleClassLabel(*entry->upgrades, *entry, *slot.upgrades) : "";
}

std::optional<std::string> GetTrackNameOfFile(std::string_view trackFile) {
    const TrackEntry* track = FindTrackEntryByFile(trackFile);
    return track ? std::optional(GetTrackProperty("TrackName", track->name).value_or(track->name))
                 : std::nullopt;
}

}  // namespace

// --- statistics -----------------------------------------------------------------------------------

void Career::CountRaceStart() {
    const VehicleSlot* player = GetCountedPlayer();
    if (!player || !player->inSession || !game->IsRaceSession()) return;
    const GameModeSettings& settings = playerFile->Current();
    Increment(TotalRaces);
    AddToMean(AvgStartPosition, TotalRaces, float(player->gridNumber), 1, VehicleSlot::fieldCount);
    if (settings.opponents > 0) {
        TotalRacesWithAI = AddSaturating(std::max(TotalRacesWithAI, 0), 1);
        AddToMean(AvgOpponentStrength, TotalRacesWithAI, float(settings.aiDriverStrength), 70, 120);
    }
    AddToMean(AvgRaceDistance, TotalRaces, 100 * settings.raceLength, 1, 200);
    if (game->IsSinglePlayerMode() && player->gridNumber == 1) Increment(TotalPoles);
}

void Career::AccumulateRaceStats() {
    const VehicleSlot* player = GetCountedPlayer();
    if (!std::exchange(session.resultDue, false) || !player || !player->inSession) return;
    const VehicleScoring& score = *player->scoring;
    AddToMean(AvgFinishPosition, TotalRaces, float(score.place), 1, VehicleSlot::fieldCount);
    if (HasWon(*player)) Increment(TotalWins);
    if (game->IsSinglePlayerMode()) TotalPointsScored += ScoringPoints(*player);
}

// --- best times -----------------------------------------------------------------------------------

void Career::UpdateTrackStats() {
    const VehicleSlot* player = GetCountedPlayer();
    if (!std::exchange(session.lapsDue, false) || !player) return;
    if (CareerVehicle* owned = FindVehicle(player->vehicleFile))
        owned->MetersDriven = AddSaturating(owned->MetersDriven, std::llround(player->vehicle->odometer));
    TrackStats* track = FindOrAddTrackStats(session.trackFile);
    if (!track) return;
    AddLaps(track->FindOrAddClass(TrackClassRecord::allClasses), *player->scoring);
    if (const std::string name = GetClassName(*player); !name.empty())
        AddLaps(track->FindOrAddClass(name), *player->scoring);
    TotalLaps = AddSaturating(TotalLaps, std::max(player->scoring->laps, 0));
}

TrackStats* Career::FindTrackStats(std::string_view trackFile) {
    if (const std::optional<std::string> name = GetTrackNameOfFile(trackFile))
        for (TrackStats& track : trackStats)
            if (TextEqualNoCase(track.trackName, *name)) return &track;
    for (TrackStats& track : trackStats)
        if (TextEqualNoCase(track.trackFile, trackFile)) return &track;
    return nullptr;
}

TrackStats* Career::FindOrAddTrackStats(std::string_view trackFile) {
    if (TrackStats* known = FindTrackStats(trackFile)) return known;
    const std::optional<std::string> name = GetTrackNameOfFile(trackFile);
    return name ? &trackStats.emplace_back(TrackStats{*name, std::string(trackFile), {}}) : nullptr;
}

void Career::SortTrackStats() {
    std::ranges::stable_sort(trackStats, LessNoCase(), &TrackStats::trackName);
    for (TrackStats& track : trackStats)
        std::ranges::stable_sort(track.classes, LessNoCase(), &TrackClassRecord::className);
}

TrackClassRecord& TrackStats::FindOrAddClass(std::string_view name) {
    for (TrackClassRecord& record : classes)
        if (TextEqualNoCase(record.className, name)) return record;
    return classes.emplace_back(TrackClassRecord{std::string(name)});
}
