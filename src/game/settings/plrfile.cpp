// What the profile's settings mean: game modes, presets, awards. Its files: plrfile_files.cpp.
#include "game/settings/plrfile.h"

#include "content/career/career.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/config.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/steward.h"

PlayerFile::PlayerFile() = default;

// --- game modes -----------------------------------------------------------------------------------
void PlayerFile::SetGameMode(ProfileMode gameMode, bool copy) {
    settingsType.SetClamped(gameMode);
    if (!copy || gameMode == currentMode) return;
    const std::string& from = mode[size_t(GetGameMode())].prefix;
    for (BasePF* entry : settings.GetEntries()) {
        if (!entry->key.starts_with(Current().prefix)) continue;
        const BasePF* source = settings.Find(from + entry->key.substr(Current().prefix.size()));
        if (source) entry->TakeCurrent(*source);
    }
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
void PlayerFile::ApplyBasicRules() {
    if (basicRules == 0) return;
    GameModeSettings& grandPrix = mode[grandPrixMode];
    const bool strict = basicRules == 2;
    grandPrix.fuelConsumptionMultiplier.SetClamped(strict);
    grandPrix.tireWearMultiplier.SetClamped(strict);
    grandPrix.failureRate.SetClamped(strict ? 2 : 0);
    grandPrix.flagRules.SetClamped(strict ? 2 : 1);
    grandPrix.raceLength.SetClamped(strict ? 0.5f : 0.05f);
    grandPrix.opponents.SetClamped(9);
    startingPos.SetClamped(0);
    grandPrix.privatePractice.SetClamped(1);
}

void PlayerFile::ApplyDifficulty() {
    const int level = difficulty;
    if (level == 0) return;
    struct Row {
        PFLong& entry;
        int levels[5];
    };
    const Row rows[] = {
        {steeringHelp, {3, 2, 1, 0, 0}},    {oppositeLock, {1, 1, 0, 0, 0}},
        {brakeHelp, {2, 1, 0, 0, 0}},       {stabilityControl, {2, 2, 1, 0, 0}},
        {spinRecovery, {1, 1, 0, 0, 0}},    {invulnerability, {1, 1, 1, 0, 0}},
        {shiftMode, {3, 3, 3, 3, 0}},       {autoClutch, {1, 1, 1, 1, 1}},
        {throttleControl, {3, 3, 2, 1, 0}}, {antilockBrakes, {2, 2, 2, 1, 0}},
        {autopit, {1, 1, 0, 0, 0}},
    };
    for (const Row& row : rows) row.entry.SetClamped(row.levels[level - 1]);
    constexpr int damage[] = {25, 25, 50, 75, 100}, strength[] = {75, 85, 95, 100, 110};
    for (GameModeSettings& set : mode) {
        if (IsNetworkGame() && (set.mode == currentMode || set.mode == multiplayerMode))
            continue;  // the host's
        set.damageMultiplier.SetClamped(damage[level - 1]);
        set.aiDriverStrength.SetClamped(strength[level - 1]);
    }
    aiAggression.SetClamped(level == 5 ? 0.5f : 0.25f);
}

void PlayerFile::ApplyDisplayPreset(int preset) {
    constexpr int automatic = 5;
    if (preset < 0) preset = basicDisplay;
    if (preset < 1 || preset > automatic) return;
    // The automatic one follows what the machine was found able to show.
    const size_t objects = size_t(preset == automatic ? std::clamp(config->ObjDetail, 0, 3) : preset - 1);
    const size_t textures = size_t(preset == automatic ? std::clamp(config->TexDetail, 0, 3) : preset - 1);
    struct Row {
        PFLong& entry;
        int levels[4];
    };
    const Row rows[] = {
        {messageCenterDetail, {3, 3, 3, 3}},
        {playMovies, {0, 1, 1, 1}},
        {opponentDetail, {0, 1, 2, 3}},
        {playerDetail, {1, 2, 3, 3}},
        {verticalFOVDegrees, {10, 10, 10, 10}},
        {shadows, {0, 1, 3, 4}},
        {specialFX, {0, 2, 3, 4}},
        {startingView, {1, 1, 1, 1}},
        {trackDetail, {0, 1, 2, 3}},
        {rearview, {0, 2, 1, 1}},
        {maxVisibleVehicles, {8, 12, 20, 40}},
        {autoDetailFramerate, {30, 30, 0, 0}},
    };
    for (const Row& row : rows) row.entry.SetClamped(row.levels[objects]);
    shadowBlur.SetClamped(objects >= 2);
    constexpr int filters[] = {0, 1, 3, 5};
    textureDetail.SetClamped(int(textures));
    textureFilter.SetClamped(filters[textures]);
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
    if (VehicleSlot* player = dynMan->GetPlayerSlot()) *player->upgrades = owned->upgrades;
}

void PlayerFile::SessionEndAwards() {
    if (!steward->halfDistance || !career.session.awardsDue) return;
    if (IsQualifyingSession()) career.AwardQualifying();
    if (game->IsRaceSession()) career.AwardRaceResult();
    career.session.awardsDue = false;
    if (GetGameMode() == championshipMode) career.RecordCurrentSeasonRace();
}
