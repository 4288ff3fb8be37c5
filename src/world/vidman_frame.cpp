// The frame clock.
#include "camera/replayman.h"
#include "foundation/timer.h"
#include "game/game.h"
#include "platform/system.h"
#include "world/vidman.h"

void VidMan::Update() {
    platform::SleepMs(10);
    AdvanceFrameClock();
    graphicsTime = game->GetSimTime();
}

void VidMan::AdvanceFrameClock() {
    frameTime = graphicsStep = GetEngineTimerLap(0);
    graphicsTime += frameTime;
    realTimeSinceRestart += frameTime;
}
