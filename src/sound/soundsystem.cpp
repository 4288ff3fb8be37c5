#include "sound/soundsystem.h"

float Attenuation::At(float distance) const {
    const float slope = range > 0 ? 1 / range : 1;
    const float x = 1 + slope * (distance - ambient);
    if (x <= 1) return 1;
    if (exponent > 0) return std::exp((1 - x) * exponent);
    const float r = 1 / x;
    return r + shape * (r * r * r - r);
}

SoundPointer LoadSound(std::string_view path, float volume, int32_t loop, int32_t flags) {
    SoundPointer sound =
        soundSystem ? soundSystem->CreateSound({std::string(path), volume}, loop, flags) : nullptr;
    return sound && sound->Load() == 0 ? std::move(sound) : nullptr;
}
