// The sound system: samples and streams.
#pragma once

#include <memory>
#include <string_view>

namespace beepSoundSystem {

class beepSound {
  public:
    virtual ~beepSound() = default;
};

}  // namespace beepSoundSystem

// None without a sound system, or when the file cannot be read. Volume 0 to 1.
[[nodiscard]] std::unique_ptr<beepSoundSystem::beepSound> LoadSound(std::string_view path, float volume);
