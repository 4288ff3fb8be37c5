// What a session leaves in the career: awards, statistics and best times.
#include "camera/replay/replayman.h"
#include "content/career/career.h"
#include "content/career/sessionpoints.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/automode.h"
#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "racecontrol/sessiontypes.h"
#include "vehicle/vehicle.h"

namespace {

// A replay, or the race that the program drives by itself while nobody is there.
bool IsShow() {
    return replayMan->IsPlayingBack() || replayMan->replayLoaded || game->GameMode() == replayMode ||
           autoMode->IsQuickRaceOrReplay();
}
const VehicleSlot* GetCountedPlayer() { return IsShow() ? nullptr : field::Player(); }

// The drivers who have ended behind the player, without those whom a heat or a qualifying group has left out.
struct Beaten {
    int count = 0, withLapTime = 0;
    float strength = 0;
};

Beaten FindBeaten(const VehicleSlot& player) {
    Beaten beaten;
    for (const VehicleSlot& other : field::Slots()) {
        if (!other.inSession || other.scoring->place <= player.scoring->place) continue;
        ++beaten.count;
        beaten.withLapTime += other.scoring->bestLap > 0;
        beaten.strength += OpponentStrength(other);
    }
    return beaten;
}

// Leaving the race from the first place is no win.
bool HasWon(const VehicleSlot& player) {
    return player.scoring->place == 1 && player.scoring->finishStatus == finishedVehicle;
}

// The part of the session that the player has driven, not the AI; none when the vehicle has not moved.
std::optional<float> GetOwnShare(const Career::Session& session) {
    const float total = session.ownTime + session.otherTime;
    return total > 0 ? std::optional(session.ownTime / total) : std::nullopt;
}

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

void Career::BeginSession() {
    const bool counts = !IsShow();
    const bool begunAnew = session.resultDue;  // the race before has had no result
    session = {.awardsDue = counts,
               .lapsDue = counts,
               .resultDue = counts && game->IsRaceSession(),
               .trackFile = playerFile->sceneFile.current};
    if (!begunAnew) CountRaceStart();
}

// --- awards ---------------------------------------------------------------------------------------

void Career::AwardQualifying() {
    constexpr float forPole = 32, forOtherPlace = 8;
    const VehicleSlot* player = GetCountedPlayer();
    const std::optional<float> share = GetOwnShare(session);
    if (!std::exchange(session.awardsDue, false) || !player || !share) return;
    const Beaten beaten = FindBeaten(*player);
    const float timedShare = float(beaten.withLapTime) / float(dynMan->GetActiveCount());
    AwardPole(beaten.strength * *share *
              (player->scoring->place == 1 ? forPole : timedShare * forOtherPlace));
}

void Career::AwardRaceResult() {
    constexpr float forWin = 128, forOtherPlace = 32, forPoints = 192;
    constexpr float leastStrength = 0.01f, leastCount = 0.1f;  // so that a race alone pays a little
    const VehicleSlot* player = GetCountedPlayer();
    const std::optional<float> share = GetOwnShare(session);
    if (!std::exchange(session.awardsDue, false) || !player || !share) return;
    const Beaten beaten = FindBeaten(*player);
    const float merit = (leastStrength + beaten.strength) * *share;
    AwardWin(merit * (HasWon(*player) ? forWin : forOtherPlace));
    AwardPoints(ScoringPoints(*player) / (leastCount + float(beaten.count)) * merit * forPoints);
}

void Career::AwardSeasonEnd() {
    constexpr float forTitle = 512, forSharedTitle = 256, forOtherPlace = 128;
    const CareerSeason* season = GetCurrentSeason();
    if (!season) return;
    float strength = 0, factor = forTitle;
    const std::vector<const SeasonDriverRecord*> standings = season->GetStandings();
    const auto own = std::ranges::find(standings, &season->player);
    for (const SeasonDriverRecord& opponent : season->opponents) {
        if (!opponent.Active) continue;
        float lead = season->player.SeasonPoints - opponent.SeasonPoints;
        // Points may be shared, but not the lack of any.
        if (season->player.SeasonPoints <= 0 && lead == 0)
            lead = std::ranges::find(standings, &opponent) > own ? 1.f : -1.f;
        if (lead <= 0) factor = std::min(factor, lead < 0 ? forOtherPlace : forSharedTitle);
        if (const VehicleSlot* slot = field::Find(opponent.OriginalGridPosition); slot && lead >= 0)
            strength += OpponentStrength(*slot) / (lead == 0 ? 2 : 1);
    }
    AwardChampionship(std::sqrt(float(GetSeasonRaceCount())) * strength * factor);
}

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
