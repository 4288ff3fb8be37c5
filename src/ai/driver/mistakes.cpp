// The mistakes that an AI driver makes now and then: when, and of which kind. What each spoils is in
// speedplan.cpp (the braking point), pedals.cpp (throttle and brake) and steering.cpp (running wide).
#include <algorithm>

#include "ai/driver/driving.h"
#include "foundation/random.h"
#include "game/settings/plrfile.h"

float PickFirstMistakeTime() {
    const float setting = playerFile->aiMistakes;
    return setting > 0.01f ? 30 / setting + float(RunTimeRandom() % 30) : 0;
}

void AIDriver::ScheduleMistakes() {
    const float setting = playerFile->aiMistakes;
    if (setting <= 0.01f || driverClock <= mistakes.nextMistakeTime || IsTrackLearningMode()) return;
    const float size = std::max(1.0f, setting);
    const float end = driverClock + size * float(RunTimeRandom() % 500) * 0.01f;
    switch (RunTimeRandom() % 4) {
        case 0:
            mistakes.mistakeWideUntil = driverClock + 0.75f * size;
            break;
        case 1:
            mistakes.mistakeTimer1 = end;
            break;
        case 2:
            mistakes.mistakeTimer2 = end;
            break;
        default:
            mistakes.mistakeTimer3 = end;
            break;
    }
    mistakes.nextMistakeTime =
        driverClock + (float(RunTimeRandom() % 25 + 1) * talent.composure * 0.06f + 50) / setting;
}
