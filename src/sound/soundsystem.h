// The sound system: samples and streams.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/vector.h"

struct SoundRequest {
    std::string fileName;
    float volume = 1;
};

namespace beepSoundSystem {

class beepSound {
  public:
    enum Status : int32_t { playingOnce, looping, notPlaying };

    virtual ~beepSound() = default;
    virtual int32_t Load() = 0;  // 0 for success
    virtual int32_t Play(int32_t priority, const Vec3& position, const Vec3& velocity, float volume,
                         float pitch,
                         bool startNow) = 0;  // 0 when it has got a voice
    virtual void Stop() = 0;
    virtual int32_t GetStatus() const = 0;
};

class beepObject {
  public:
    virtual ~beepObject() = default;
    virtual std::unique_ptr<beepSound> CreateSound(const SoundRequest& request, int32_t loop,
                                                   int32_t flags) = 0;
    // The pose is a view's: its position is the negated place.
    virtual void SetListenerWithVelocity(const Vec3& position, const Vec3& orientation,
                                         const Vec3& velocity) = 0;
    virtual void SetListenerGain(float gain) = 0;
    virtual float GetMasterVolume() const = 0;
};

}  // namespace beepSoundSystem

inline beepSoundSystem::beepObject* soundSystem = nullptr;  // none without sound

// None without a sound system, or when the file cannot be read. Volume 0 to 1.
[[nodiscard]] std::unique_ptr<beepSoundSystem::beepSound> LoadSound(std::string_view path, float volume);
