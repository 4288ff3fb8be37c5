// The words that blink over the picture while the program shows itself off.
#include <cmath>

#include "camera/replay/replayman.h"
#include "game/automode.h"
#include "hud/hudstate.h"
#include "hud/onscreen.h"
#include "hud/tvoverlay.h"
#include "world/vidman.h"

bool TvOverlayPageDemoModeHeader::Draw() {
    const double time =
        replayMan->IsPlayingBack() ? std::fabs(replayMan->GetTargetTime()) : vidMan->realTimeSinceRestart;
    title = int64_t(time) % 2 != 0 ? "DEMO MODE" : "";
    return TvOverlayPageLetterboxDependentHeader::Draw();
}

void StartDemoModeHeader() { hudState.overlay.headerRunning = hudState.overlay.demoHeader != nullptr; }
