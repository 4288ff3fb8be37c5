#include "screens/career/seasonchoice.h"

#include "content/career/career.h"
#include "content/career/seasonoffers.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/vehicleentry.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "screens/menustate.h"
#include "ui/optionsscreens.h"
#include "ui/sessionflow.h"

namespace {

// The owned vehicles that pass the filter, in the classes that their upgrades give them.
std::vector<const CareerVehicle*> ListAdmittedVehicles(std::string_view filter) {
    std::vector<const VehicleEntry*> owned;
    for (const auto& vehicle : career.vehicles)
        if (const VehicleEntry* entry = vehicle->GetEntry()) owned.push_back(entry);
    career.RefreshVehicleClasses();
    FilteredVehicleList list;
    SelectVehiclesByFilter(list, owned);
    list.Build(filter.empty() ? "*" : filter,
               FilteredVehicleList::excludeAIOnly | FilteredVehicleList::excludePaceCar);
    career.ClearVehicleClassOverrides();

    std::vector<const CareerVehicle*> admitted;
    for (int i = 0; const VehicleEntry* entry = list.GetEntry(i); ++i)
        admitted.push_back(career.FindVehicle(entry->file));
    return admitted;
}

std::vector<const CareerVehicle*> ListVehiclesOfCurrentSeason() {
    const KeyValueNode* filter = FindSeasonKey("Vehicle Filter");
    return ListAdmittedVehicles(filter ? filter->value.value_or("") : "");
}

struct Availability {
    std::string text;
    bool selectable = false;
};

Availability DescribeAvailability(const SeasonOffer& offer) {
    const std::string fee = '\t' + TranslateText("Entry Fee:") + ' ' + FormatThousands(offer.entryFee);
    if (career.FindSeasonInProgress(offer.name)) return {TranslateText("In Progress"), true};
    if (career.Experience < offer.minExperience) return {TranslateText("Locked")};
    if (career.Money < offer.entryFee) return {TranslateText("Insufficient Funds") + fee};
    const std::string& filter =
        offer.vehicleFilter.empty() ? playerFile->vehicleFilter.current : offer.vehicleFilter;
    if (ListAdmittedVehicles(filter).empty()) return {TranslateText("Need A Vehicle: ") + filter};
    return {TranslateText("Available") + (offer.entryFee > 0 ? fee : ""), true};
}

// Whether the career has enough money for the entry fee. The list of seasons does not tell, since it offers a
// season in progress whatever money is left.
bool CanPayEntryFee(std::string_view season) {
    return std::ranges::none_of(ListSeasonOffers(), [season](const SeasonOffer& offer) {
        return TextEqualNoCase(offer.name, season) && career.Money < offer.entryFee;
    });
}

void ReportUnloadableSeason() {
    if (optionsScreens) optionsScreens->AddStatusLine(TranslateText("The season cannot be loaded"));
}

}  // namespace

void LoadSeason(const std::string& name) {
    // While a session is loaded, its vehicles use the data of the mod, so that must stay.
    if (name == currentSeason || game->GetState() > GameState::Setup) return;
    const std::string mod = playerFile->gameDescription;
    // Any version of the mod will do: it may have been updated since it was loaded.
    if (!game->LoadMod(mod, {}, name)) ReportUnloadableSeason();
}

// --- the season -----------------------------------------------------------------------------------

void Options_SeasonList::OnPageEnter() {
    LoadSeason("");
    ClearItems();
    for (const SeasonOffer& offer : ListSeasonOffers()) {
        const auto [text, selectable] = DescribeAvailability(offer);
        AddItem(offer.fullName + '\t' + text, {.data2 = selectable ? offer.name : std::string_view()});
    }
    SelectIndex(-1);
}

int Options_SeasonList::OnMousePress() {
    const int answer = Options_ScrollingSelect::OnMousePress();
    LoadSeason(std::string(GetSelectedData()));
    return answer;
}

int Options_CH_SelectSeason::OnClick() {
    const std::string& name = playerFile->season;
    if (purpose == resume) return career.SelectSeason(name) ? handled : refused;
    if (ListVehiclesOfCurrentSeason().empty())
        GoToPage("CAREER_NO_VEHICLE_FOR_SEASON");
    else if (!CanPayEntryFee(name))
        screens->AddStatusLine(TranslateText("Insufficient Funds"));
    else if (career.FindSeasonInProgress(name))
        GoToPage("CAREER_OVERWRITE_SEASON_WARNING");
    else
        return handled;
    return refused;
}

void Options_CH_SelectSeason::UpdateButton() {
    const std::string& name = playerFile->season;
    SetDisabled(name.empty() || (purpose == resume && !career.FindSeasonInProgress(name)));
}

// --- the vehicle ----------------------------------------------------------------------------------

void Options_SeasonVehicleList::OnPageEnter() {
    savedVehicle = playerFile->vehicleFile;
    savedLivery = playerFile->playerLivery;
    ClearItems();
    vehicleIDs.clear();
    for (const CareerVehicle* vehicle : ListVehiclesOfCurrentSeason()) {
        AddItem(vehicle->GetEntry()->description);
        vehicleIDs.push_back(vehicle->ID);
    }
    // The vehicle that the player chose before he went on and came back, else the one that he races.
    const CareerVehicle* own = career.FindVehicle(savedVehicle);
    auto chosen = std::ranges::find(vehicleIDs, menuState.SelectedSeasonVehicle);
    if (chosen == vehicleIDs.end()) chosen = std::ranges::find(vehicleIDs, own ? own->ID : -1);
    const int row = chosen == vehicleIDs.end() ? 0 : int(chosen - vehicleIDs.begin());
    SelectIndex(row, true);
    Choose(row);
}

int Options_SeasonVehicleList::OnMousePress() {
    const int answer = Options_ScrollingSelect::OnMousePress();
    Choose(GetSelectedIndex());
    return answer;
}

void Options_SeasonVehicleList::Choose(int row) const {
    const int32_t id = size_t(row) < vehicleIDs.size() ? vehicleIDs[size_t(row)] : -1;
    menuState.SelectedSeasonVehicle = id;
    if (const CareerVehicle* vehicle = id < 0 ? nullptr : career.FindVehicleByID(id))
        playerFile->SetVehicle(vehicle->File);
}

void Options_SeasonVehicleList::Apply() {
    if (savedVehicle.empty()) return;
    playerFile->SetVehicle(savedVehicle);
    playerFile->playerLivery.Set(savedLivery);
}

void Options_CH_SelectVehicle::UpdateButton() { SetDisabled(menuState.SelectedSeasonVehicle < 0); }

// --- its start ------------------------------------------------------------------------------------

int Options_CH_NewSeason::OnClick() {
    const std::string& name = playerFile->season;
    return !name.empty() && career.EnterSeason(name, menuState.SelectedSeasonVehicle) ? handled : refused;
}

// Puts the settings of the current season back into the game mode, in place of those of the season that was
// looked at. If the player has entered that season, it is the current one.
void Options_CH_NewSeason::Apply() { career.GiveSeasonSettings(playerFile->mode[championshipMode]); }

int Options_CH_ResumeSeason::OnClick() {
    if (game->IsRunning()) return refused;  // the race would take the session's cars off the track
    if (career.StartCurrentSeasonRace()) return handled;
    ReportUnloadableSeason();
    return refused;
}

void Options_CH_ResumeSeason::UpdateButton() {
    SetDisabled(career.GetCurrentSeasonStatus() != SeasonState::entered);
}

void Options_Spinbox_CH_NumOpponents::Step(bool up) {
    PFLong& opponents = playerFile->mode[championshipMode].opponents;
    opponents.SetClamped(opponents + (up ? 1 : -1));
    playerFile->championshipBasicRules.SetClamped(0);
    RefreshValueText();
}

void Options_Spinbox_CH_NumOpponents::OnPageEnter() {
    Options_SpinBox::OnPageEnter();
    RefreshValueText();
}

void Options_Spinbox_CH_NumOpponents::RefreshValueText() {
    constexpr float usualLeast = 2, usualMost = 19;
    const float least = GetSeasonNumber("Min Championship Opponents", usualLeast);
    const float most = GetSeasonNumber("Max Opponents", usualMost);
    PFLong& opponents = playerFile->mode[championshipMode].opponents;
    const float allowed = float(opponents) < least ? least : std::min(float(opponents), most);
    SetText(std::to_string(
        opponents.SetClamped(int32_t(std::clamp<float>(allowed, 0, CareerSeason::mostOpponents)))));
}
