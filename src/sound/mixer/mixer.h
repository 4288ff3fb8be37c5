// The sound system on the platform's output. The output is flat: distance, side, Doppler shift and who gets a
// voice are worked out here.
#pragma once

#include <deque>
#include <map>
#include <mutex>
#include <unordered_set>
#include <vector>

#include "foundation/text.h"
#include "platform/audio.h"
#include "sound/soundsystem.h"

namespace beepSoundSystem {

class beepSoundMixer;
class beepStreamMixer;

struct SoundVoice {
    explicit SoundVoice(platform::AudioOutput& output) : player(output) {}

    platform::AudioVoice player;
    beepSoundMixer* sound = nullptr;  // none: free
    float weight = 0;                 // its volume, doubled for each step of its priority
    float distance = 0;               // m from the listener at its last Play
    bool pending = false;             // the next Update has to start or refresh it
};

class beepObjectMixer final : public beepObject {
  public:
    ~beepObjectMixer() override { Shutdown(); }

    int32_t Startup() override;
    void Update() override;
    void Shutdown() override;
    void StopAll() override;
    void PauseAll() override;
    void ResumeAll() override;

    void SetListener(const Vec3& position, const Vec3& orientation) override;
    void SetListenerWithVelocity(const Vec3& position, const Vec3& orientation,
                                 const Vec3& velocity) override;
    Vec3 GetListenerPosition() const override { return listener.position; }
    void SetListenerGain(float gain) override { listener.gain = gain; }

    void SetMasterReverb(float decay, float predelay, float damping) override;
    void SetSpeakerReverb(float along, float against, const Vec3* direction) override;
    void SetMasterVolume(float volume) override;
    float GetMasterVolume() const override { return masterVolume; }
    void SetVoiceCount(int32_t count) override;
    void SetSampleRate(int32_t index) override { sampleRate = index; }
    int32_t GetSampleRate() const override { return sampleRate; }
    void Service(int32_t mode) override;
    void SetRateFactor(float factor) override;

    void AddSearchPath(std::string_view folder) override;
    void RemoveSearchPath(std::string_view folder) override;
    SoundPointer CreateSound(const SoundRequest& request, int32_t loop, int32_t flags) override;
    StreamPointer CreateStream() override;
    bool IsValidSound(const beepSound* sound) const override;

    platform::AudioOutput* GetOutput() const { return output.get(); }  // none while it is not started
    int32_t GetVoiceCount() const { return int32_t(voices.size()); }

    struct Listener {
        Vec3 position, orientation, velocity;
        Vec3 panAxis;  // points to the listener's right
        float gain = 1;
    } listener;

  private:
    friend class beepSoundMixer;
    friend class beepStreamMixer;

    SoundVoice* AllocateVoice(float weight, float distance, bool startNow);
    std::shared_ptr<const platform::AudioSample> LoadSampleData(const std::string& name);
    void ServeStreams();

    std::unique_ptr<platform::AudioOutput> output;
    std::deque<SoundVoice> voices;
    std::unordered_set<beepSound*> sounds;
    std::map<std::string, std::weak_ptr<const platform::AudioSample>, LessNoCase> samples;

    float masterVolume = 0, rateFactor = 1;
    int32_t sampleRate = fullRate;

    // The output's thread keeps the streams going, so the lock guards them, `streams` and `bufferLength`.
    mutable std::recursive_mutex streamLock;
    std::vector<beepStreamMixer*> streams;
    float bufferLength = 0;  // s
};

}  // namespace beepSoundSystem

beepSoundSystem::beepObjectMixer& GetSoundSystem();
