// What the profile's settings mean: game modes, presets, awards. Its files: plrfile_loadsave.cpp.
#include "game/settings/plrfile.h"

#include "content/career/career.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/presets.h"
#include "game/settings/racechoice.h"
#include "input/controller.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/steward.h"

PlayerFile::PlayerFile() = default;

// --- game modes -----------------------------------------------------------------------------------
namespace {
bool BringsItsOwnRace(ProfileMode mode) { return mode == championshipMode || mode == replayMode; }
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

void ReturnToOwnRace() {
    // The vehicles of a loaded session live on the mod's data.
    if (!ownRaceChoice || game->GetState() > GameState::Setup) return;
    PlayerFile& profile = *playerFile;
    if (BringsItsOwnRace(profile.GetGameMode())) return;
    const RaceChoice own = *std::exchange(ownRaceChoice, std::nullopt);
    if (!TextEqualNoCase(own.GetMod(), profile.gameDescription.current) && !game->LoadMod(own.GetMod()))
        return;
    own.GiveTo(profile);
    SelectTrackByFile(profile.sceneFile.current);
    SelectVehicleByPath(profile.vehicleFile.current);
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

int PlayerFile::GetAidAllowance(DrivingAid aid) const {
    constexpr int clientRole = 3;
    if (GetGameMode() == multiplayerMode)
        return netComm->GetNetworkRole() == clientRole ? mpFile->received.allowedAids[aid]
                                                       : mpFile->GetAllowedAid(aid);
    const std::array<const PFLong*, aidCount> entries{
        &throttleControl, &antilockBrakes, &stabilityControl, &shiftMode, &autoClutch,
        &invulnerability, &oppositeLock,   &steeringHelp,     &brakeHelp, &spinRecovery,
        &autopit,         &autoLift,       &autoBlip};
    return entries[aid]->maximum;
}

bool PlayerFile::IsSafetyCarDisabled() const { return Current().flagRules == 0; }

// --- presets --------------------------------------------------------------------------------------
void PlayerFile::ApplyBasicRules() { Preset::OfRules(*this, basicRules).Apply(); }

void PlayerFile::ApplyDifficulty() { Preset::OfDifficulty(*this, difficulty).Apply(); }

void PlayerFile::ApplyDisplayPreset(int preset) {
    Preset::OfDisplay(*this, preset < 0 ? basicDisplay.current : preset).Apply();
}

// --- driver, vehicle, awards ----------------------------------------------------------------------
const std::string& PlayerFile::GetDriverName() const {
    return playerName.current.empty() ? driverName : playerName.current;
}

void PlayerFile::SetVehicle(std::string_view file) {
    vehicleFile.Set(file);
    const VehicleEntry* entry = FindVehicleEntry(file);
    if (!entry) return;
    vehicleFile.Set(entry->file);
    team.Set(entry->team);
    const CareerVehicle* owned = career.FindVehicle(entry->file);
    if (!owned) return;
    playerLivery.Set(owned->Skin);
    controller->steeringTorquePerVehicleMult.SetClamped(owned->FFBSteeringTorqueMult);
    if (VehicleSlot* player = dynMan->GetPlayerSlot()) *player->upgrades = owned->upgrades;
}

void PlayerFile::SessionEndAwards() {
    if (!steward->halfDistance || !career.session.awardsDue) return;
    if (IsQualifyingSession()) career.AwardQualifying();
    if (game->IsRaceSession()) career.AwardRaceResult();
    career.session.awardsDue = false;
    if (GetGameMode() == championshipMode) career.RecordCurrentSeasonRace();
}
