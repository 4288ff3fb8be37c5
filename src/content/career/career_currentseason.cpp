// The career's list of seasons, and the current one among them.
#include "content/career/career.h"
#include "content/career/seasonoffers.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"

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
    // Each season is run by the rules that it was entered with. So the rules of the old one are stored, and
    // those of the new one are set.
    GameModeSettings& rules = playerFile->mode[championshipMode];
    StoreSeasonSettings(rules);
    CurSeasIndex = int32_t(found - seasons.begin());
    GiveSeasonSettings(rules);
    return true;
}

bool Career::EnterSeason(std::string_view name, int32_t vehicleID) {
    const CareerVehicle* vehicle = FindVehicleByID(vehicleID);
    if (!vehicle) return false;
    auto season = std::make_unique<CareerSeason>();
    season->Create(name, vehicleID, vehicle->File);
    const CareerSeason* const replaced = FindSeasonInProgress(season->Name);
    for (const SeasonOffer& offer : ListSeasonOffers()) {
        if (!TextEqualNoCase(offer.name, season->Name)) continue;
        if (offer.entryFee != 0) AddMoney(AddSaturating(0, -int64_t(offer.entryFee)));
        break;
    }
    CurSeasIndex = int32_t(seasons.size());
    seasons.push_back(std::move(season));
    StoreSeasonSettings(playerFile->mode[championshipMode]);
    RemoveSeason(replaced);
    return true;
}

void Career::RemoveSeason(const CareerSeason* season) {
    const auto found = std::ranges::find(seasons, season, &std::unique_ptr<CareerSeason>::get);
    if (found == seasons.end()) return;
    // The index must still point to the current season after a season before it has gone.
    const auto index = int32_t(found - seasons.begin());
    const bool wasCurrent = index == CurSeasIndex;
    if (index <= CurSeasIndex) CurSeasIndex = wasCurrent ? 0 : CurSeasIndex - 1;
    seasons.erase(found);
    if (wasCurrent) GiveSeasonSettings(playerFile->mode[championshipMode]);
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

void Career::GiveSeasonSettings(GameModeSettings& settings) const {
    if (const CareerSeason* season = GetCurrentSeason()) season->settings.GiveTo(settings);
}

bool Career::StartCurrentSeasonRace() {
    CareerSeason* season = GetCurrentSeason();
    return season && season->StartRace();
}
