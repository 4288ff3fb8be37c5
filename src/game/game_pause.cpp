// Pause and slow motion.
#include "camera/replay/replayman.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "hud/onscreen.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "sound/soundman.h"
#include "ui/options.h"

void Game::SetPaused(bool on) {
    // On a server the time stops at its last step, which is what its clients are told. Elsewhere it stops at
    // the continuous time, or the picture would jump back.
    if (on && !paused) pausedTime = netComm->IsServer() ? simTime.load() : GetContinuousSimTime();
    paused = on;
    const std::string text = TranslateText("PAUSED");
    if (IsMainThread())
        on ? AddMessageCenterMessage(text) : RemoveMessageCenterMessage(text);
    else
        on ? PostAddMessageEvent(text) : PostRemoveMessageEvent(text);
}

namespace {

// The pause key does nothing while the exit menu or an instant replay from the car is open: these pause the
// session themselves, and the key would let it go on behind them.
bool IsPauseKeyFree() {
    return options->RealtimeExitRequest != RealtimeExit::menuOpen &&
           (options->monitorMode || !replayMan->IsInstantReplay());
}

}  // namespace

void Game::HandleStepKeys() {
    if (IsControlActive(CC_Pause)) {
        if (IsNetworkGame()) {
            PostAddMessageEvent(TranslateText("A multiplayer event cannot be paused"));
        } else if (IsPauseKeyFree()) {
            SetPaused(!paused);
            RunOnMainThread(paused ? PauseAllSounds : ResumeAllSounds);
        }
    }
    constexpr double slowMotion = 0.1;
    if (IsControlActive(CC_TimeAcceleration) && !IsNetworkGame())
        physicsThread->SetTimeMultiplier(physicsThread->GetTimeMultiplier() == 1 ? slowMotion : 1);
}
