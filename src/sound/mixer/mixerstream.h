// A stream of the sound system. Files are fetched when they are queued, so that the output's thread, which
// moves from one to the next, has no business with the archives.
#pragma once

#include "sound/mixer/mixer.h"

namespace beepSoundSystem {

class beepStreamMixer final : public beepStream {
  public:
    explicit beepStreamMixer(beepObjectMixer& owner);
    ~beepStreamMixer() override;

    void Open(std::span<const SoundRequest> requests, bool append) override;
    bool IsActive() const override;
    void Close() override;
    void Pause() override { SetPaused(true); }
    void Resume() override { SetPaused(false); }
    void SetVolume(float value) override;

    void Advance();  // under the system's stream lock: feeds the playing file, or starts the next

  private:
    struct StreamEntry {
        SoundRequest request;
        platform::FileImage image;
    };
    void SetPaused(bool on);

    beepObjectMixer& system;
    std::deque<StreamEntry> queue;                  // the first one is playing
    std::unique_ptr<platform::AudioStream> player;  // none while it is idle
};

}  // namespace beepSoundSystem
