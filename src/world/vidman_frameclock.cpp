// The clock of the frames, and what is drawn last in each.
#include "camera/replay/replayman.h"
#include "game/framelock.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "platform/tweakbar.h"
#include "render/renderdevice.h"
#include "ui/options.h"
#include "world/render.h"
#include "world/specialfx.h"
#include "world/vidman.h"

void VidMan::Update() {
    Expect(!physicsThread->IsCurrentThread());
    UpdateReadouts();
    DrawTweakBars();
    if (!options->monitorMode && !(options->skipOptions && options->delayRender))
        WaitFrame(playerFile->delayVideoSwap);
    ++framesSinceRestart;
    UpdateClock();
    if (deviceWasReset) {
        deviceWasReset = false;
        specialFX->ClearAllParticles();
        render->RestoreAfterReset();
    }
    UpdateAutoDetail();
}

void VidMan::UpdateClock() {
    frameTime = GetEngineTimerLap(0);
    if (physicsThread->steppedByCaller) {  // then time goes by steps, even in a pause
        const double clock = physicsThread->GetTime().seconds;
        frameTime = std::max(clock - std::exchange(steppedClock, clock), Game::stepLength);
    }
    realTimeSinceRestart += frameTime;

    constexpr double longestStep = 0.035;  // s: a longer step counts as this long
    const double last = graphicsTime - clockAdjustment;
    const double now = replayMan->viewActive ? replayMan->GetTargetTime() : game->GetSimTime();
    graphicsStep = std::clamp(now - last, 0.0, 1.0);
    const double wanted = playerFile->synchronizeFrame * std::min(graphicsStep, longestStep);
    const double limit = wanted * 0.001;
    if (render->drawing) clockAdjustment += std::clamp((wanted - clockAdjustment) * 0.004, -limit, limit);
    graphicsTime = clockAdjustment + now;

    frameRingIndex = (frameRingIndex + 1) % frameRing.size();
    frameRing[frameRingIndex] = uint8_t(std::min(std::lround(frameTime * 1000), 255l));
}

void VidMan::AdvanceFrameClock() {
    frameTime = graphicsStep = GetEngineTimerLap(0);
    graphicsTime += frameTime;
    realTimeSinceRestart += frameTime;
}

// Draws the tool bars of the editors over the picture.
void VidMan::DrawTweakBars() {
    if (!tweakBarsReady) return;
    if (renderDevice->WasDeviceReset()) {
        platform::SetToolBarArea(screenWidth, screenHeight);
    } else if (!renderDevice->IsDeviceLost() && cursorRequests > 0) {
        {
            const FrameLock lock;  // the bars may show variables of the simulation
            platform::WorkToolBars();
        }
        renderDevice->SetRenderTarget(nullptr);
        if (platform::GraphicsDevice* device = renderDevice->GetD3DDevice()) platform::DrawToolBars(*device);
    }
}
