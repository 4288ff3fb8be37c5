// The frame rate: its limit, and keeping in step with the screen.
#include <algorithm>

#include "game/framelock.h"
#include "game/game.h"
#include "game/osman.h"
#include "game/physicsthread.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "render/engine.h"
#include "render/renderdevice.h"
#include "world/frameratedisplay.h"
#include "world/render.h"
#include "world/vidman.h"

int VidMan::WaitFrame(bool delayVideoSwap) {
    Expect(!physicsThread->IsCurrentThread());
    const FrameUnlock stepsGoOn;
    if (HasScreen()) {
        pacing.Start();
        int32_t sleep =
            osMan->applicationActive ? playerFile->activeSleepTime : playerFile->inactiveSleepTime;
        constexpr int32_t longestWhileHosting = 5;  // ms: the players wait for this process
        if (!osMan->applicationActive && netComm->IsHosting()) sleep = std::min(sleep, longestWhileHosting);
        if (sleep >= 0) platform::SleepMs(sleep);
        KeepFrameRate();

        const float sum = frameHistory[0] + frameHistory[1] + frameHistory[2];
        const float average = (float(frameTime) + sum) / 4;
        frameHistory = {float(frameTime), frameHistory[0], frameHistory[1]};
        const float load = 1 - float(pacing.Lap()) / std::max(average, 0.0001f);
        mainThreadLoad = std::clamp(mainThreadLoad + (load - mainThreadLoad) * average * 1.5f, 0.f, 2.f);
    }
    if (!render->drawing) return 0;
    const int result = PresentFrame(!delayVideoSwap);
    constexpr int lostAndReset = -2;
    if (result == lostAndReset) deviceWasReset = true;
    if (renderDevice->WasFramePresented()) frameRateDisplay.CountFrame();
    return result;
}

// Waits until the next frame is due, but at most a second. After a late frame the next ones come sooner,
// unless it was late by more than the player's threshold.
void VidMan::KeepFrameRate() {
    const double limit = playerFile->maxFramerate;
    if (limit <= 0) return;
    if (limiterBalance > playerFile->steadyFramerateThresh) limiterBalance = 0;
    limiterBalance += GetEngineTimerLap(1) - 1 / limit;
    limiterBalance = std::max(limiterBalance, -1.0);
    while (limiterBalance < 0) {
        platform::SleepMs(0);
        limiterBalance += GetEngineTimerLap(1);
    }
}

// --- once for each picture of the screen ------------------------------------------------------------

bool Render::IsFrameDue() {
    enum OncePerRefresh { always, byTimer, inBlank, afterBusyWait, afterWait };
    const int32_t mode =
        config->VSync == Config::softwareSync ? byTimer : playerFile->renderOncePerVSync.current;
    if (mode == inBlank) return renderDevice->GetScanLine() == -1;
    if (mode == afterBusyWait || mode == afterWait)
        renderDevice->WaitForVerticalBlank(true, mode == afterBusyWait);
    if (mode != byTimer) return true;
    if (frameTimer.GetTime() <= framePeriod) return false;
    frameTimer.Rewind();
    return true;
}
