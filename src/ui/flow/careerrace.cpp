// A season's race from the menus' side: it is prepared, begun and counted, with the movies that go with it.
#include "ui/flow/careerrace.h"

#include "content/career/career.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "screens/session/restofsession.h"
#include "ui/menuresult.h"
#include "ui/sessionflow.h"
#include "world/movieman.h"

namespace {

void PlayMovieIfWanted(std::string_view file) {
    if (playerFile->playMovies) PlayInstalledMovie(file);
}

bool HasTeamWonSeason() {
    const CareerSeason* season = career.GetCurrentSeason();
    if (!season || season->SeasonStatus != SeasonState::finished) return false;
    const std::string team = GetTeamNameForVehicle(season->player);
    return season->GetTeamPoints(team) > 0 && season->GetTeamPosition(team) == 1;
}

}  // namespace

bool StartCareerRace() {
    playerFile->SetGameMode(championshipMode);
    if (!career.StartCurrentSeasonRace()) return false;
    dynMan->keepCurrentField = true;
    game->SetRaceGridPlaces(career.GetCurrentRaceSession());
    menuResult = MenuResult::startSession;
    return true;
}

void SelectCareerRaceTrack() {
    if (career.GetCurrentSeasonStatus() != SeasonState::entered) return;
    SelectTrackByName(career.GetCurrentRaceInfo(career.GetCurrentRaceIndex()).trackName);
    PlayTrackMovie();
}

void PlayTrackMovie() {
    if (const TrackEntry* track = GetCurrentTrackEntry())
        PlayMovieIfWanted(std::string(GetPathFileName(track->path)) + ".bik");
}

void FinishChampionshipRace() {
    if (!steward->AllVehiclesFinished()) SimulateRestOfSession(nullptr);
    bool raceWon = false, titleWon = false;
    game->RunOnMainThread([&] {
        raceWon = IsPlayerVehicleActive() && dynMan->GetPlayerSlot()->scoring->place == 1;
        titleWon = career.EndSeasonRace();
    });
    if (raceWon) PlayMovieIfWanted("winRace.bik");
    if (titleWon) PlayMovieIfWanted("windrivers.bik");
    if (HasTeamWonSeason()) PlayMovieIfWanted("winconstructors.bik");
}
