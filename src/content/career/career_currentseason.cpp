// The career's list of seasons, and the current one among them.
#include "content/career/career.h"
#include "content/career/seasonoffers.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "ui/sessionflow.h"

namespace {

// Until then its order is open, and who comes back later runs it again.
bool HasQualifyingEnded() {
    return game->GetSessionPhase() == SessionPhase::over || steward->AllVehiclesFinished();
}

// A restarted weekend is run once more, but the season goes on where it was.
bool IsBehindSeason(const CareerSeason& season) { return game->GetSession() < season.RaceSession; }

}  // namespace

CareerSeason* Career::GetCurrentSeason() const {
    return size_t(CurSeasIndex) < seasons.size() ? seasons[size_t(CurSeasIndex)].get() : nullptr;
}

CareerSeason* Career::FindSeasonInProgress(std::string_view name) const {
    for (const auto& season : seasons)
        if (season->SeasonStatus == SeasonState::entered && TextEqualNoCase(season->Name, name))
            return season.get();
    return nullptr;
}

bool Career::SelectSeason(std::string_view name) {
    const auto found =
        std::ranges::find(seasons, FindSeasonInProgress(name), &std::unique_ptr<CareerSeason>::get);
    if (found == seasons.end()) return false;
    CurSeasIndex = int32_t(found - seasons.begin());
    return true;
}

bool Career::EnterSeason(std::string_view name, int32_t vehicleID) {
    const CareerVehicle* vehicle = FindVehicleByID(vehicleID);
    if (!vehicle) return false;
    auto season = std::make_unique<CareerSeason>();
    season->Create(name, vehicleID, vehicle->File);
    RemoveSeason(FindSeasonInProgress(season->Name));
    for (const SeasonOffer& offer : ListSeasonOffers()) {
        if (!TextEqualNoCase(offer.name, season->Name)) continue;
        if (offer.entryFee != 0) AddMoney(AddSaturating(0, -int64_t(offer.entryFee)));
        break;
    }
    CurSeasIndex = int32_t(seasons.size());
    seasons.push_back(std::move(season));
    return true;
}

void Career::RemoveSeason(const CareerSeason* season) {
    const auto found = std::ranges::find(seasons, season, &std::unique_ptr<CareerSeason>::get);
    if (found == seasons.end()) return;
    // The current one stays what it is.
    const auto index = int32_t(found - seasons.begin());
    if (index <= CurSeasIndex) CurSeasIndex = index == CurSeasIndex ? 0 : CurSeasIndex - 1;
    seasons.erase(found);
}

// --- the current season ---------------------------------------------------------------------------

int32_t Career::GetCurrentSeasonStatus() const {
    const CareerSeason* season = GetCurrentSeason();
    return season ? season->SeasonStatus : SeasonState::none;
}

int32_t Career::GetCurrentRaceIndex() const {
    return GetCurrentSeason() ? GetCurrentSeason()->CurrentRace : -1;
}
int32_t Career::GetCurrentRaceSession() const {
    return GetCurrentSeason() ? GetCurrentSeason()->RaceSession : -1;
}
int32_t Career::GetCurrentSeasonRaceCount() const { return GetCurrentSeason() ? GetSeasonRaceCount() : -1; }

SeasonRaceInfo Career::GetCurrentRaceInfo(int race) const {
    return GetCurrentSeason() ? GetCurrentSeason()->GetRaceInfo(race) : SeasonRaceInfo();
}

void Career::StoreSeasonSettings(const GameModeSettings& settings) {
    if (CareerSeason* season = GetCurrentSeason()) season->settings.Take(settings, SeasonSettings::current);
}

bool Career::StartCurrentSeasonRace() {
    CareerSeason* season = GetCurrentSeason();
    return season && season->StartRace();
}

void Career::RecordCurrentSeasonRace() {
    if (GetCurrentSeasonStatus() != SeasonState::entered || IsBehindSeason(*GetCurrentSeason())) return;
    if (!IsQualifyingSession() || HasQualifyingEnded()) GetCurrentSeason()->RecordResults();
}

void Career::AdvanceSeasonTo(int32_t nextSession) {
    if (GetCurrentSeasonStatus() != SeasonState::entered) return;
    CareerSeason& season = *GetCurrentSeason();
    for (int32_t before = 0; before < season.RaceSession && season.RaceSession < nextSession;) {
        before = season.RaceSession;
        season.AdvanceSession();
    }
}

// The next race is not prepared here: that loads the mod, which the vehicles on the track still use.
bool Career::EndSeasonRace() {
    if (!session.resultDue || GetCurrentSeasonStatus() != SeasonState::entered) return false;
    playerFile->SessionEndAwards();
    session.awardsDue = false;
    steward->WriteSessionResults();
    CareerSeason& season = *GetCurrentSeason();
    if (!IsBehindSeason(season)) season.AdvanceSession();
    AccumulateRaceStats();
    UpdateTrackStats();
    const bool champion =
        season.SeasonStatus == SeasonState::finished && season.GetStandings()[0] == &season.player;
    TotalChampionships = AddSaturating(TotalChampionships, champion);
    return champion;
}

void Career::LeaveSeasonSession() {
    if (!session.lapsDue) return;  // it has been ended already, or never began
    if (game->IsRaceSession()) {
        if (steward->halfDistance) EndSeasonRace();
    } else if (IsQualifyingSession() && HasQualifyingEnded() &&
               !IsAnySessionEnabled(game->GetSession() + 1, SessionNumber::warmup)) {
        RecordCurrentSeasonRace();
        AdvanceSeasonTo(IsSessionEnabled(SessionNumber::warmup) ? SessionNumber::warmup
                                                                : SessionNumber::race);
    }
}
