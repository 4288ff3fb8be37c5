#include "game/automode.h"

#include "camera/cameramanager.h"
#include "camera/replay/replayman.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/random.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/osman.h"
#include "game/physicsthread.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/sessiontypes.h"
#include "ui/options.h"
#include "world/vidman.h"

namespace {
constexpr float fadeTime = 3;                            // s
constexpr double titleTime = 8;                          // s, from the beginning of driving
constexpr int32_t shortestScene = 8, longestScene = 20;  // s, of the television director
constexpr int32_t tracksideView = 4;                     // numbered like the profile's "Starting View"

// A file of the folder, chosen by chance; empty when there is none.
std::string PickFile(const std::string& folder, std::string_view pattern) {
    DirectoryScan scan;
    scan.Scan(pattern, folder);
    return scan.Count() == 0 ? std::string() : scan.GetPath(RunTimeRandom() % scan.Count());
}

void CopySettings(const ProfileSettings& from, ProfileSettings& to) {
    for (size_t i = 0; i < to.settings.GetEntries().size(); ++i)
        to.settings.GetEntries()[i]->TakeCurrent(*from.settings.GetEntries()[i]);
}

// The program drives by itself: the AI takes the player's car.
void LetAIDrive() {
    const StepLock lock;
    if (!IsPlayerVehicleActive()) return;
    VehicleSlot& player = *dynMan->GetPlayerSlot();
    if (player.GetControlMode() == localPhysics) player.ToggleAIControl();
}
}  // namespace

AutoMode::AutoMode() = default;
AutoMode::~AutoMode() = default;

void AutoMode::Reset() {
    active = false;
    stage = loading;
    resetTime = platform::PerformanceTime();
}

bool AutoMode::IsQuickRaceOrReplay() const {
    return active && (config->Mode == Config::QuickRace || config->Mode == Config::Replay);
}

void AutoMode::Update() {
    if (config->Mode == Config::Off) return;
    if (!active) {
        const double idleSince = std::max(resetTime, osMan->lastInputTime);
        if (platform::PerformanceTime() - idleSince >= config->LaunchTime) Start();
    } else if (IsQuickRaceOrReplay() && game->IsRunning() && !options->drivingRequested) {
        // Waits until driving has begun. That takes away the letterbox, in which the title is to stand.
        UpdateShow();
    }
}

void AutoMode::UpdateShow() {
    if (stage == loading && config->Mode == Config::QuickRace) {
        stage = title;
        LetAIDrive();
        titleEnd = vidMan->realTimeSinceRestart + titleTime;
        StartDemoModeHeader();
        FadeScreenOut(fadeTime);
    } else if (stage == loading || (stage == title && vidMan->realTimeSinceRestart >= titleEnd)) {
        stage = directed;
        cameraManager->StartTvDirector(shortestScene, longestScene);
        FadeScreenIn(fadeTime);
    }
}

void AutoMode::Start() {
    TRACE(1, "Automatic run mode %d begins", int(config->Mode));
    active = true;
    switch (config->Mode) {
        case Config::QuickRace:
            settingsBefore = std::make_unique<ProfileSettings>();
            CopySettings(*playerFile, *settingsBefore);
            playerFile->SetupQuickRace();
            game->SetRaceGridPlaces(SessionNumber::practice);
            cameraManager->SelectStartingView(tracksideView);
            options->startSession = true;
            break;
        case Config::Replay:
            StartReplay();
            break;
        case Config::MultiServer:
            active = netComm->AutoHost();
            break;
        case Config::MultiClient:
            netComm->AutoJoin();
            break;
        case Config::Movie:
            // `PlayMovie` returns when the movie has ended or somebody has skipped it.
            (void)vidMan->PlayMovie(PickFile(MakePath(Folder::movies), "*.avi"));
            Reset();
            break;
        case Config::Off:
            break;
    }
    if (!active) Reset();
}

void AutoMode::StartReplay() {
    const std::string file = PickFile(FolderRegistry::Get().GetReplayFolder(), "*.vcr");
    active = !file.empty() && replayMan->IsValidReplayFile(file);
    if (!active) return;
    replayMan->playbackFile = file;
    replayMan->state = ReplayMan::playback;
    dynMan->keepCurrentField = true;
    options->startSession = true;
}

void AutoMode::ReturnProfile() {
    if (const auto before = std::exchange(settingsBefore, nullptr)) CopySettings(*before, *playerFile);
}

void AutoMode::End() {
    if (!active) return;
    if (game->IsRunning()) game->SetState(GameState::Post);
    FadeScreenIn(0);
    Reset();
}
