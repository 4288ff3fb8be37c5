// How much quieter a sound is at a distance.
#include "sound/soundsystem.h"

float Attenuation::At(float distance) const {
    const float slope = range > 0 ? 1 / range : 1;
    const float x = 1 + slope * (distance - ambient);
    if (x <= 1) return 1;
    if (exponent > 0) return std::exp((1 - x) * exponent);
    const float r = 1 / x;
    return r + shape * (r * r * r - r);
}
