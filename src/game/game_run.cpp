// The main loop. The parts of a pass that decide something hold a `FrameLock`; those that move the scene,
// draw and play sounds work from what the steps have handed over.
#include "ai/editor/waypointeditor.h"
#include "camera/cameramanager.h"
#include "camera/replay/replayman.h"
#include "collision/objects/looseobjects.h"
#include "devtools/editormenu.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/framelock.h"
#include "game/game.h"
#include "game/osman.h"
#include "game/physicsthread.h"
#include "game/pluginmanager.h"
#include "hud/editor/hudeditor.h"
#include "hud/onscreen.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "racecontrol/steward.h"
#include "sound/developerpanel.h"
#include "sound/soundman.h"
#include "ui/options.h"
#include "ui/sessionflow.h"
#include "world/render.h"
#include "world/specialfx.h"
#include "world/vidman.h"
#include "world/weather/weather.h"

namespace {

void UpdateEditors() {
    const FrameLock lock;
    waypointEditor->Update();
    puppetMaster->Update();
    UpdateHudEditor();
    UpdateSoundEditor();
}

// The menus take their input, and the cameras their places.
void UpdateFlowAndCameras() {
    const FrameLock lock;
    netComm->chat->inCar.Update();
    const int32_t next = options->NextState();
    if (next != game->GetState()) game->SetState(next);
    if (options->requestedSession >= 0) ApplyRequestedSession();
    UpdateObjectGraphics(vidMan->graphicsTime);
    cameraManager->Update();
}

void Draw() {
    if (!options->monitorMode) return render->DrawFrame();
    render->drawing = true;
    render->Update(true);
    DrawMenus();
}

void HandleWhatHasHappened() {
    const FrameLock lock;
    pluginManager->UpdateFrame();
    osMan->PumpMessages();
    steward->UpdateFrame();
    eventQueues->Process(eventQueues->mainLoop);
    eventQueues->DispatchVfx();
}

}  // namespace

int32_t Game::Run() {
    // The first frame compiles shaders, which can take longer than the countdown of a race: the clock waits.
    if (!IsNetworkGame()) {
        const GameLock lock;
        SetState(GameState::Run);
        const bool wasPaused = paused;
        paused = true;
        RunPass();
        paused = wasPaused;
        SetSimTime(0);
        if (state != GameState::Run) return state;  // the menus have skipped this session
        // The player gets into his car now: another long frame could outlast the countdown, and he would
        // start from the pits. A replay has no countdown, and first has to choose its camera.
        if (options->drivingRequested && !replayMan->replayLoaded) GoToRealtime();
    }
    BeginRun();
    {
        const GameLock lock;
        while (state == GameState::Run) {
            RunPass();
            gameLock.Yield();
        }
    }
    EndRun();
    return state;
}

void Game::BeginRun() {
    SetState(GameState::Run);
    physicsThread->SetSteps([this] { StepA(); }, [this] { StepB(); });
}

void Game::EndRun() {
    physicsThread->SetSteps(nullptr, nullptr);
    RunTasks();
}

void Game::RunPass() {
    UpdateEditors();
    weather->UpdateFrame();
    hwInput->Update();
    dynMan->UpdateFrame();
    UpdateFlowAndCameras();
    specialFX->Update();
    if (!netComm->IsServer()) Draw();
    vidMan->Update();
    if (state == GameState::Run) soundMan->Update();
    HandleWhatHasHappened();
    RunTasks();
    pluginsReady = GetSimTime() > pluginReadyTime;
}
