// The states of the game and the order in which each of them runs the components' steps.
#include "game/game.h"

#include "ai/path/aidatabase.h"
#include "camera/cameramanager.h"
#include "camera/replay/replayman.h"
#include "collision/objects/searchgrid.h"
#include "content/opponentfield.h"
#include "devtools/editormenu.h"
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/automode.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/gamedictionary.h"
#include "game/osman.h"
#include "game/physicsthread.h"
#include "game/pluginmanager.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "platform/system.h"
#include "racecontrol/pits/pitman.h"
#include "racecontrol/steward.h"
#include "screens/frontend.h"
#include "sound/soundman.h"
#include "tyre/tiremanager.h"
#include "ui/options.h"
#include "world/render.h"
#include "world/specialfx.h"
#include "world/vidman.h"
#include "world/weather/weather.h"

namespace {
constexpr double pluginReadinessDelay = 15;  // s after a session's start
constexpr int failed = 1;

// Releases a track that is still loaded at the program's end, as after a load that failed half-way. The scene
// and what hangs on it must go before the engine does, but there are no results or statistics to keep.
void AbandonTrack() {
    weather->Post();
    specialFX->Post();
    dynMan->Post();
    cameraManager->Post();
    render->Post();
    onScreen->Post();
    vidMan->Post();
}
}  // namespace

int Game::RunStates() {
    int result = Enter();
    if (result == 0) {
        while ((result = Setup()) == 0) {
            if ((result = Init()) != 0) break;
            int32_t next;
            do {
                if (Restart() != 0) {
                    Exit();
                    return failed;
                }
                next = Run();
                if (next != GameState::Restart && next != GameState::Post)
                    TRACE(1, "Next state %d was not expected", next);
            } while (next == GameState::Restart);
            Post();
        }
        if (result == endedByOptions) result = netComm->HasRunFailed() || options->menusFailed ? failed : 0;
    }
    Exit();
    return result;
}

int Game::Enter() {
    SetState(GameState::Enter);
    if (osMan->Enter() != 0) return failed;
    if (vidMan->HasScreen()) osMan->ShowSplash(MakePath(Folder::options, "splash.bmp"));
    TRACE(2, "Entered PlayerFile::Enter()");
    if (!playerFile->LoadProfile()) {
        const std::string reason = GetEngineError().text;
        ShowMessage(reason.empty() ? "No player profile can be read or written in the user-data folder: " +
                                         platform::DiskPath(MakePath(Folder::userData))
                                   : reason,
                    "Startup Error");
        return failed;
    }
    // Without a dictionary in the configured place, the one of the menus is taken.
    if (gameDictionary->IsEmpty() && !gameDictionary->Load(playerFile->GetUIFolder() + config->LanguagesFile))
        TRACE(2, "No dictionary \"%s\"", config->LanguagesFile.c_str());
    LoadStartMod();
    if (FolderRegistry::Get().modName.empty()) {
        ShowMessage("There is no mod in \"" + platform::DiskPath(MakePath(Folder::mods)) + "\".",
                    "Startup Error");
        return failed;
    }
    hwInput->Enter();
    pluginManager->LoadAll();
    netComm->StartNetwork();
    if (vidMan->Enter() != 0) return failed;
    specialFX->Enter();
    soundMan->Enter();
    render->Enter();
    replayMan->Enter();
    onScreen->Enter();
    physicsThread->Start();
    return 0;
}

int Game::Setup(bool menus) {
    BeginSetup();
    if (menus && (netComm->RunDedicatedServer() || options->Setup() != 0 || netComm->HasRunFailed()))
        return endedByOptions;
    FinishSetup();
    return 0;
}

void Game::BeginSetup() {
    SetState(GameState::Setup);
    hwInput->Setup();
    replayMan->Setup();
}

void Game::FinishSetup() {
    specialFX->Setup();
    steward->Setup();
    soundMan->Setup();
    render->Setup();
    onScreen->Setup();
    osMan->PumpMessages();
    if (!playerFile->Save())  // a full disk must not keep anybody from racing
        TRACE(1, "The profile \"%s\" cannot be saved", playerFile->GetProfileName().c_str());
    netComm->Setup();
}

int Game::Init() {
    SetState(GameState::Init);
    // The tyre files may have been changed since the last session. No vehicle is loaded now that could point
    // to the old tyres.
    tireManager.ScanBrands();
    replayMan->LoadForPlayback();
    sessionMode = !IsNetworkGame() || netComm->IsHosting() ? sessionModeAuthority : sessionModeClient;
    if (vidMan->Init() != 0) return failed;
    searchGrid->Init();
    weather->Init();
    aiDatabase->Init();
    ResetAIDriverNames();
    steward->Init();
    hwInput->Init();
    specialFX->Init();
    aiDatabase->InitLocationWaypoints();
    if (!dynMan->Init()) return failed;
    cameraManager->Init();
    soundMan->Init();
    render->Init();
    pitMan->Init();
    onScreen->Init();
    options->Init();
    osMan->PumpMessages();
    netComm->Init();
    physicsThread->SetTimeMultiplier(1);
    return 0;
}

int Game::Restart() {
    SetState(GameState::Restart);
    do {
        // Events that the last steps have posted must not reach the new session.
        eventQueues->Clear();
        netComm->SynchronizeWithServer();
        // Set before the vehicles are loaded, since they read it then.
        FuelMult = playerFile->Current().fuelConsumptionMultiplier;
        soundMan->Restart();
        pitMan->Restart();
        options->Restart();
        steward->Restart();
        aiDatabase->Restart();
        steward->LocateTrackside();
        // Restarted after the AI's path: the weather plan needs the length of a lap from it, and tells it how
        // wet the road is.
        weather->Restart();
        specialFX->Restart();
        hwInput->Restart();
        dynMan->Restart();
        cameraManager->Restart();
        render->Restart();
        onScreen->Restart();
        replayMan->SaveSessionReplay();  // begins the session's recording
        vidMan->Restart();
        osMan->PumpMessages();
        SetSimTime(0);
        pluginReadyTime = pluginReadinessDelay;
        pluginsReady = false;
    } while (!netComm->IsServer() && SkipDisabledSessions());
    return 0;
}

void Game::Post() {
    SetState(GameState::Post);
    physicsThread->SetTimeMultiplier(1);
    soundMan->Post();
    replayMan->Post();
    searchGrid->Post();
    weather->Post();
    specialFX->Post();
    aiDatabase->Post();
    puppetMaster->Post();
    options->Post();
    steward->Post();
    hwInput->Post();
    dynMan->Post();
    cameraManager->Post();
    render->Post();
    onScreen->Post();
    vidMan->Post();
    osMan->PumpMessages();
    autoMode->ReturnProfile();
    if (!playerFile->Save()) TRACE(1, "Cannot save the profile \"%s\"", playerFile->GetProfileName().c_str());
    netComm->Post();
}

void Game::Exit() {
    // A session may still be running: from here on no step may move it.
    physicsThread->SetSteps(nullptr, nullptr);
    SetState(GameState::Exit);
    physicsThread->Stop();
    CloseOptionsScreens();
    if (vidMan->trackScene) AbandonTrack();
    soundMan->Exit();
    specialFX->Exit();
    options->Exit();
    hwInput->Exit();
    render->Exit();
    replayMan->Exit();
    onScreen->Exit();
    vidMan->Exit();
    netComm->Exit();
    pluginManager->UnloadAll();
    UnloadTalent();
    osMan->Exit();
}
