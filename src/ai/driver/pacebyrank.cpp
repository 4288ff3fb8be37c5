// Keeps the field together: an AI driver's pace depends on its place in the race.
#include <algorithm>
#include <cmath>

#include "ai/driver/aidriver.h"
#include "ai/driver/tracklearning.h"
#include "foundation/random.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "racecontrol/vehiclescoring.h"

// The field's front runners are held back a little, and now and then somebody has a bad spell.
void AIDriver::UpdatePaceFactor() {
    const int count = dynMan->GetActiveCount();
    if (IsTrackLearningMode() || count <= 3) {
        pace.speedScale = IsTrackLearningMode() ? 1 : talent.speedCeiling;
        return;
    }
    const int carsAhead = std::max(slot->scoring->place - 1, 0);
    const float shareAhead = float(carsAhead) / float(count);
    if (pace.paceDrop > 0) {
        const float lowest = talent.speedCeiling * std::lerp(talent.minRacingSkill, 1.0f, shareAhead);
        pace.speedScale -= pace.paceDrop;
        if (pace.speedScale <= lowest) pace.speedScale = lowest, pace.paceDrop = 0;
        return;
    }
    if (playerFile->aiLimiter <= 0.1f) return;
    pace.speedScale =
        carsAhead <= 1
            ? std::max(talent.speedCeiling - 0.05f, pace.speedScale - 0.01f)
            : std::min({pace.speedScale + talent.composureRate, talent.speedCeiling + 0.02f, 1.0f});
    int dropping = 0;
    for (int i = 0; i < count; ++i) dropping += dynMan->GetSlot(i)->aiDriver->pace.paceDrop > 0;
    const float exposure = (1 - shareAhead) * (1 - float(dropping) / float(count));
    if (exposure * exposure * 50 > float(RunTimeRandom() % 1000)) pace.paceDrop = talent.composureRate;
}
