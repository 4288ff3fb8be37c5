// A sample of the sound system, with where and how it is being played.
#pragma once

#include "sound/mixer/mixer.h"

namespace beepSoundSystem {

class beepSoundMixer final : public beepSound {
  public:
    beepSoundMixer(beepObjectMixer& owner, const SoundRequest& request, int32_t loopSwitch, int32_t flagBits);
    ~beepSoundMixer() override { Unload(); }

    int32_t Play(int32_t priority, const Vec3& position, const Vec3& velocity, float volume, float pitch,
                 bool startNow) override;
    void Stop() override;
    void Pause() override;
    void Resume() override;
    int32_t Load() override;
    void Unload() override;
    int32_t GetStatus() const override;
    void SetFilter(int32_t index, float value) override;

    bool Loops() const { return loops; }
    void UpdateVoice();  // starts the sound; a loop that is playing goes on with the new values

  private:
    bool Has(int32_t wanted) const { return (flags & wanted) == wanted; }
    float GetDopplerShift(const Vec3& direction) const;

    beepObjectMixer& system;
    const bool loops;
    const int32_t flags;
    const float requestVolume;
    std::shared_ptr<const platform::AudioSample> sample;
    platform::AudioFilter filter;
    SoundVoice* voice = nullptr;

    struct {
        Vec3 position, velocity;
        float loudness = 0;  // the product of the sound's own volume, that given to Play and the master's
        float pitch = 1;
    } played;
};

}  // namespace beepSoundSystem
