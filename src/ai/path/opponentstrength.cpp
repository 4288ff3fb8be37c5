#include "ai/path/opponentstrength.h"

#include <algorithm>

#include "ai/path/aidatabase.h"
#include "game/settings/plrfile.h"

namespace {

// Percent of AI strength at which the track's three adjustments hold.
constexpr float worstStrength = 70, midStrength = 100, bestStrength = 120;

}  // namespace

float GetStrength() { return float(playerFile->Current().aiDriverStrength.current); }

float GetSpeedFactor(const PathSettings& track, float strength) {
    if (strength < worstStrength) return track.WorstAdjust * strength / worstStrength;
    if (strength <= midStrength)
        return std::lerp(track.WorstAdjust, track.MidAdjust,
                         (strength - worstStrength) / (midStrength - worstStrength));
    return std::lerp(track.MidAdjust, track.BestAdjust,
                     (strength - midStrength) / (bestStrength - midStrength));
}

float AIDatabase::StrengthAccelerationLimit() const {
    const float strength = GetStrength();
    if (strength >= midStrength) return AISpec[0];
    return std::max(AISpec[0], std::min(1.0f, (midStrength - strength) / (midStrength - worstStrength)));
}
