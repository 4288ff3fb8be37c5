// The sound system: samples that are played at a place, streams of files, and the listener. Main thread.
// Operations with a result give 0 for success.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "foundation/vector.h"

struct SoundRequest {
    std::string fileName;
    float volume = 1;
};

// How a sound falls off with distance.
struct Attenuation {
    float range = 100;    // m
    float shape = 0.5f;   // 0: falls as 1 over the distance, 1: as 1 over its cube
    float ambient = 2.5;  // m within which the sound has its full volume
    float exponent = 0;   // above 0: falls exponentially, and `shape` has no effect

    [[nodiscard]] float At(float distance) const;
};

namespace beepSoundSystem {

class beepSound {
  public:
    enum Status : int32_t { playingOnce, looping, notPlaying };
    enum Loop : int32_t { once = 0, loop = 1 };
    enum Flags : int32_t {
        noDoppler = 1,
        centred = 4,  // only together with `notAttenuated`
        notAttenuated = 8,
        randomStart = 16,
        everywhere = noDoppler | 2 | centred | notAttenuated,
    };

    virtual ~beepSound() = default;
    // Starts the sound, or updates it when it is playing already; without `startNow` that waits for the
    // system's Update. When voices are short the louder sound gets one, and each step of priority counts as
    // twice the volume. Gives 1 when the sound has got no voice.
    virtual int32_t Play(int32_t priority, const Vec3& position, const Vec3& velocity, float volume,
                         float pitch, bool startNow) = 0;
    virtual void Stop() = 0;
    virtual void Pause() = 0;
    virtual void Resume() = 0;
    virtual int32_t Load() = 0;
    virtual void Unload() = 0;
    virtual int32_t GetStatus() const = 0;
    // Sets a filter for the sound's next start: 0 low pass and 1 high pass (Hz), 2 finer interpolation, 3
    // reverb (s).
    virtual void SetFilter(int32_t index, float value) = 0;

    bool IsPlaying() const { return GetStatus() != notPlaying; }

    std::string name;
    Attenuation attenuation;
    float duration = 0;  // s, once it is loaded
};

// Files that are played one after the other.
class beepStream {
  public:
    virtual ~beepStream() = default;
    virtual void Open(std::span<const SoundRequest> requests, bool append) = 0;  // at most 16 requests wait
    virtual bool IsActive() const = 0;
    virtual void Close() = 0;
    virtual void Pause() = 0;
    virtual void Resume() = 0;
    virtual void SetVolume(float value) { volume = value; }

    void OpenFile(const SoundRequest& request, bool append = false) { Open({&request, 1}, append); }
    float GetVolume() const { return volume; }

  private:
    float volume = 1;
};

class beepObject {
  public:
    enum SampleRate : int32_t { lowRate, middleRate, fullRate };  // 11025, 22050 and 44100 Hz
    enum ServiceMode : int32_t { drivingMode, menuMode };

    virtual ~beepObject() = default;
    virtual int32_t Startup() = 0;
    virtual void Update() = 0;    // called after the sounds' Play, in frames in which the world moves
    virtual void Shutdown() = 0;  // sounds and streams stay with their owners, but fall silent
    virtual void StopAll() = 0;
    virtual void PauseAll() = 0;
    virtual void ResumeAll() = 0;

    // A place in the world, and the angles of a view, of which only the turn about the vertical counts.
    virtual void SetListener(const Vec3& position, const Vec3& orientation) = 0;
    virtual void SetListenerWithVelocity(const Vec3& position, const Vec3& orientation,
                                         const Vec3& velocity) = 0;
    virtual Vec3 GetListenerPosition() const = 0;
    virtual void SetListenerGain(float /*gain*/) {}  // of all sounds that have a place

    virtual void SetMasterReverb(float decay, float predelay, float damping) = 0;
    // The reverb of the speakers that lie along a direction in the listener's axes, and of those on the
    // opposite side.
    virtual void SetSpeakerReverb(float along, float against, const Vec3* direction) = 0;
    virtual void SetMasterVolume(float volume) = 0;
    virtual float GetMasterVolume() const = 0;
    virtual void SetVoiceCount(int32_t count) = 0;  // also stops all sounds
    virtual void SetSampleRate(int32_t index) = 0;  // takes effect at the next Startup
    virtual int32_t GetSampleRate() const = 0;
    virtual void Service(int32_t mode) = 0;
    virtual void SetRateFactor(float /*factor*/) {}
    void SetEnabled(int32_t word) { enabled = word; }  // sounds are heard only while it is 1
    int32_t IsEnabled() const { return enabled; }

    virtual void AddSearchPath(std::string_view folder) = 0;
    virtual void RemoveSearchPath(std::string_view folder) = 0;
    // None while the system is not started.
    virtual std::unique_ptr<beepSound> CreateSound(const SoundRequest& request, int32_t loop,
                                                   int32_t flags) = 0;
    virtual std::unique_ptr<beepStream> CreateStream() = 0;
    virtual bool IsValidSound(const beepSound* sound) const = 0;  // of this system, and not unloaded

  private:
    int32_t enabled = 1;
};

}  // namespace beepSoundSystem

using SoundPointer = std::unique_ptr<beepSoundSystem::beepSound>;
using StreamPointer = std::unique_ptr<beepSoundSystem::beepStream>;

inline beepSoundSystem::beepObject* soundSystem = nullptr;  // none without sound

// The sound in a file; none without a sound system, or when the file cannot be read. Volume 0 to 1.
[[nodiscard]] SoundPointer LoadSound(std::string_view path, float volume,
                                     int32_t loop = beepSoundSystem::beepSound::once,
                                     int32_t flags = beepSoundSystem::beepSound::everywhere);
