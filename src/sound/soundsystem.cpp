#include "sound/soundsystem.h"

SoundPointer LoadSound(std::string_view path, float volume, int32_t loop, int32_t flags) {
    SoundPointer sound =
        soundSystem ? soundSystem->CreateSound({std::string(path), volume}, loop, flags) : nullptr;
    return sound && sound->Load() == 0 ? std::move(sound) : nullptr;
}
