#include "world/effects/effectsclock.h"

#include <random>

#include "camera/replay/replayman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "world/vidman.h"

// `IsPlayingBack` would be wrong here: it is also true while a step of an instant replay is under way.
double GetEffectsTime() {
    return replayMan->replayLoaded ? replayMan->GetTargetTime() : vidMan->graphicsTime;
}

float GetEffectsStep() {
    if (!replayMan->replayLoaded) return float(vidMan->graphicsStep);
    const double speed =
        replayMan->GetReplayTimeStep() / Game::stepLength * physicsThread->GetTimeMultiplier();
    return float(speed * vidMan->frameTime);
}

bool AreEffectsLaid() { return !replayMan->viewActive || replayMan->IsPlaying(); }

float NextEffectsUnit() {
    static std::minstd_rand generator;
    return float(generator()) / float(std::minstd_rand::max());
}

float NextEffectsSigned() { return NextEffectsUnit() * 2 - 1; }
