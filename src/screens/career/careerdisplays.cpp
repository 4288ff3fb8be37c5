#include "screens/career/careerdisplays.h"

#include "content/career/career.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "screens/career/seasonchoice.h"
#include "screens/gamemessage.h"

// --- statistics -----------------------------------------------------------------------------------

void Options_SelboxCareerStats::Initialize() {
    Options_ScrollingSelect::Initialize();
    driverName = playerFile->GetDriverName();
    SetSelectable(false);
    ClearItems();
    const std::pair<std::string_view, std::string> lines[] = {
        {"Experience (Laps):", std::to_string(career.TotalLaps)},
        {"Starts:", std::to_string(career.TotalRaces)},
        {"Avg. Starting Position:", FormatText("%.1f", career.AvgStartPosition)},
        {"Avg. Finish Position:", FormatText("%.1f", career.AvgFinishPosition)},
        {"Pole Positions:", std::to_string(career.TotalPoles)},
        {"Points:", FormatDecimal1(career.TotalPointsScored, true)},
        {"Wins:", std::to_string(career.TotalWins)},
        {"Lap Records:", std::to_string(career.TotalLapRecords)}};
    for (const auto& [label, value] : lines) AddItem(TranslateText(label) + '\t' + value);
}

void Options_SelboxCareerStats::Update() {
    if (driverName != playerFile->GetDriverName()) Initialize();
    Options_ScrollingSelect::Update();
}

// --- the season -----------------------------------------------------------------------------------

void Options_SelBoxChampStandings::Initialize() {
    Options_ScrollingSelect::Initialize();
    SetSelectable(false);
}

void Options_SelBoxChampStandings::OnPageEnter() {
    constexpr int longestVehicleName = 31;
    ClearItems();
    const CareerSeason* season = career.GetCurrentSeason();
    if (!season) return;
    for (const SeasonDriverRecord* driver : season->GetStandings()) {
        const std::string row = driver->Name + '\t' +
                                CopyStringN(GetVehicleNameForFile(driver->VehFile), longestVehicleName) +
                                '\t' + FormatDecimal1(driver->SeasonPoints, true);
        if (!ContainsText(row)) AddItem(row);
    }
}

// Loads the season and makes its next track the current one, for the widgets that name and show it.
void Options_TextValueSeason::OnPageEnter() {
    Options_Text::OnPageEnter();
    const CareerSeason* season = career.GetCurrentSeason();
    if (!season || game->GetState() > GameState::Setup) return;
    LoadSeason(season->Name);
    if (!career.GetCurrentRaceInfo(career.GetCurrentRaceIndex()).trackName.empty())
        SetCurrentTrackFiles(*playerFile);
}

void Options_TextValueSeason::Update() {
    const int32_t status = career.GetCurrentSeasonStatus();
    const int32_t done = career.GetCurrentRaceIndex(), races = career.GetCurrentSeasonRaceCount();
    if (status == SeasonState::finished)
        SetText("Finished");
    else if ((status != SeasonState::notStarted && status != SeasonState::entered) || races <= 0)
        SetText("N/A");
    else if (done == 0 && career.GetCurrentRaceSession() == 1)
        SetText("Not Started");
    else
        SetText(FormatText("%d / %d %s", done, races, TranslateText("Races Completed").c_str()));
}

// --- money ----------------------------------------------------------------------------------------

// When the last page was left in the middle of a count, that page has already announced the new amount. So
// this page begins with that amount.
void Options_TextValueCareer::OnPageEnter() {
    Options_Text::OnPageEnter();
    if (countStart) shown = AddSaturating(*countStart, announced);
    countStart.reset();
    announced = 0;
}

void Options_TextValueCareer::Update() {
    const std::string current = playerFile->GetProfileName() + '\\' + playerFile->gameDescription.current;
    if (std::exchange(owner, current) != current || !career.moneyChanged) shown = career.Money;
    if (shown != career.Money) Count();
    if (shown == career.Money) {
        career.moneyChanged = false;
        countStart.reset();
        announced = 0;
    }
    SetText(FormatThousands(shown));
}

void Options_TextValueCareer::Count() {
    constexpr float countingTime = 3.5f, tickInterval = 0.2f;  // s
    if (!countStart) countStart = shown;
    const int64_t change = int64_t(career.Money) - *countStart;
    if (std::exchange(announced, change) != change)
        ShowGameMessage(TranslateText(change >= 0 ? "Credits earned:" : "Credits spent:") + ' ' +
                            FormatThousands(AddSaturating(0, std::abs(change))),
                        false);

    const float step = std::clamp(GetFrameTime(), 0.001f, 0.1f);
    const int64_t stride = std::max<int64_t>(std::llround(double(std::abs(change)) * step / countingTime), 1);
    const auto [least, most] = std::minmax(*countStart, career.Money);
    shown = std::clamp(AddSaturating(shown, change > 0 ? stride : -stride), least, most);
    if (change <= 0 || (untilTick -= step) >= 0) return;
    untilTick = std::max(untilTick + tickInterval, 0.f);
    PlaySound(0);
}

void Options_LockedPicture::UpdatePicture() {
    const VehicleEntry* vehicle = GetCurrentVehicleEntry();
    SetVisible(vehicle && career.Experience < vehicle->unlockExperience);
}
