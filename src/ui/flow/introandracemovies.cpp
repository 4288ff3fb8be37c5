/*
 * Plays the movies of the program's start and those before a race; a movie's name is either fixed
 * or made from the mod that the profile names.
 */
#include "ui/flow/introandracemovies.h"

#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/sessiontypes.h"
#include "world/movieman.h"
#include "world/vidman.h"

void PlayIntroMovies() {
    constexpr float noticeTime = 0.1f;  // s
    PlayInstalledMovie("OXALogo.bik");
    const std::string& mod = playerFile->gameDescription.current;
    // A mod path ending in "Example.mas" gives "Example.bik"; PreGame.bik is tried only when this
    // call returns false.
    if (!PlayInstalledMovie(std::string(StripExtension(GetPathFileName(mod))) + ".bik"))
        PlayInstalledMovie("PreGame.bik");
    vidMan->ShowImage("LegalNotice.jpg", noticeTime, true);
}

void PlayRaceMovie() {
    if (game->GameMode() == championshipMode && game->GetSession() == SessionNumber::race &&
        playerFile->playMovies)
        PlayInstalledMovie("Championship.bik");
    if (game->GameMode() == grandPrixMode && playerFile->preRaceMovie) PlayInstalledMovie("Prerace.bik");
}
