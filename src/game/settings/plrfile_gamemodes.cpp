// The game modes of a profile: each has settings of its own, and some bring a race of their own.
#include "content/catalogue/trackcatalogue.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "game/settings/racechoice.h"
#include "multiplayer/netcomm.h"

namespace {

bool BringsItsOwnRace(ProfileMode mode) {
    const bool isGuest = netComm && IsNetworkGame() && !netComm->IsHosting();
    return mode == championshipMode || mode == replayMode || (mode == multiplayerMode && isGuest);
}

}  // namespace

void PlayerFile::SetGameMode(ProfileMode gameMode, bool copy) {
    if (BringsItsOwnRace(gameMode) && !ownRaceChoice && playerFile == this) ownRaceChoice.emplace(*this);
    settingsType.SetClamped(gameMode);
    ReturnToOwnRace();
    if (!copy || gameMode == currentMode) return;
    const std::string& from = mode[size_t(GetGameMode())].prefix;
    for (BasePF* entry : settings.GetEntries()) {
        if (!entry->key.starts_with(Current().prefix)) continue;
        const BasePF* source = settings.Find(from + entry->key.substr(Current().prefix.size()));
        if (source) entry->TakeCurrent(*source);
    }
}

void ReturnToOwnRace(bool loadingWithoutVehicles) {
    // The vehicles of a loaded session use the mod's data, so the mod cannot change now.
    if (!ownRaceChoice || (game->GetState() > GameState::Setup && !loadingWithoutVehicles)) return;
    PlayerFile& profile = *playerFile;
    if (BringsItsOwnRace(profile.GetGameMode())) return;
    const RaceChoice own = *std::exchange(ownRaceChoice, std::nullopt);
    if (!TextEqualNoCase(own.GetMod(), profile.gameDescription.current) && !game->LoadMod(own.GetMod()))
        return;
    profile.SetVehicle(own.GetVehicle());  // also sets the vehicle's steering force and upgrades
    own.GiveTo(profile);
    SelectTrackByFile(profile.sceneFile.current);
}

void PlayerFile::SetupQuickRace() {
    SetGameMode(grandPrixMode);
    for (PFBool* practice : {&runPractice1, &runPractice2, &runPractice3, &runPractice4, &runWarmup})
        practice->SetClamped(false);
    for (GameModeSettings* set : {&Current(), &mode[grandPrixMode]}) {
        set->numQualSessions.SetClamped(0);
        set->numRaceSessions.SetClamped(1);
    }
}

void PlayerFile::SetupTestDay() {
    SetupQuickRace();
    runPractice1.SetClamped(true);
    for (GameModeSettings* set : {&Current(), &mode[grandPrixMode]}) set->numRaceSessions.SetClamped(0);
}

bool PlayerFile::IsPracticeOnlyWeekend() const {
    if (game->GetSession() == 0) return true;
    return runPractice1 && Current().numQualSessions == 0 && Current().numRaceSessions == 0;
}
