// The frame rate: its limit, keeping in step with the screen, and the detail that is taken back when it falls
// too low.
#include <algorithm>

#include "foundation/text.h"
#include "game/framelock.h"
#include "game/osman.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "input/controls.h"
#include "input/devices/keyboard.h"
#include "input/hwinput.h"
#include "input/scancodes.h"
#include "multiplayer/netcomm.h"
#include "render/engine.h"
#include "render/renderdevice.h"
#include "ui/options.h"
#include "world/frameratedisplay.h"
#include "world/render.h"
#include "world/vidman.h"

int VidMan::WaitFrame(bool delayVideoSwap) {
    const FrameUnlock stepsGoOn;
    if (HasScreen()) {
        pacing.Start();
        int32_t sleep =
            osMan->applicationActive ? playerFile->activeSleepTime : playerFile->inactiveSleepTime;
        constexpr int32_t longestWhileHosting = 5;  // ms: the players wait for this process
        const int32_t role = netComm->GetNetworkRole();
        if (!osMan->applicationActive && (role == 1 || role == 2))
            sleep = std::min(sleep, longestWhileHosting);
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

// Early and late frames even out, up to a threshold late and one second early.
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

// --- automatic detail ------------------------------------------------------------------------------

namespace {

// Moves a value toward another by at most the step.
float Approach(float value, float target, float step) {
    return value > target ? std::max(value - step, target) : std::min(value + step, target);
}

}  // namespace

void VidMan::UpdateAutoDetail() {
    constexpr float lowest = 0.5f, tolerance = 0.05f;
    if (!HasScreen() || options->monitorMode) {
        detailScale = 1;
        return;
    }
    recentFrame = (recentFrame + 1) % recentFrames.size();
    recentFrames[recentFrame] = float(frameTime);
    std::array<float, 4> sorted = recentFrames;
    std::sort(sorted.begin(), sorted.end());
    const float middle = (sorted[1] + sorted[2]) / 2;
    const float ratio = float(playerFile->autoDetailFramerate) * middle;
    const float target = ratio <= 1 ? 1 : std::max(1 / ratio, lowest);
    const float difference = std::abs(detailScale - target);
    const float rate = (difference + 0.01f) * middle;
    if (detailScale < target)
        detailScale = Approach(detailScale, target, rate * 0.2f);
    else if (difference > tolerance)
        detailScale = Approach(detailScale, target, rate);
}

void Render::HandleFramerateKeys() {
    if (!IsKeyDownInFrame(ScanCode::leftCtrl) && !IsKeyDownInFrame(ScanCode::rightCtrl)) return;
    const int change = int(IsFrameControlActive(CC_BiasRearward)) - int(IsFrameControlActive(CC_BiasForward));
    if (std::exchange(framerateKeyHeld, change != 0) || change == 0) return;
    PFLong& framerate = playerFile->autoDetailFramerate;
    framerate.SetClamped(framerate + change);
    RemoveMessageCenterMessage("Min Framerate", true);
    AddMessageCenterMessage(FormatText("Min Framerate = %d", framerate.current), 3);
}

// --- once for each picture of the screen ------------------------------------------------------------

bool Render::IsFrameDue() {
    enum OncePerRefresh { always, byTimer, inBlank, afterBusyWait, afterWait };
    constexpr int32_t softwareSync = 1;
    const int32_t mode = config->VSync == softwareSync ? byTimer : playerFile->renderOncePerVSync.current;
    if (mode == inBlank) return renderDevice->GetScanLine() == -1;
    if (mode == afterBusyWait || mode == afterWait)
        renderDevice->WaitForVerticalBlank(true, mode == afterBusyWait);
    if (mode != byTimer) return true;
    if (frameTimer.GetTime() <= framePeriod) return false;
    frameTimer.Rewind();
    return true;
}
