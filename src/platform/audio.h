// Sound output: samples on voices with a left and a right level, and streamed files. All voices share one
// reverb; those with a reverb filter share a second one. One output is open at a time. Samples, voices and
// streams must be destroyed before it.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <thread>
#include <vector>

namespace platform {

class AudioDecoder;
using FileImage = std::shared_ptr<const std::vector<uint8_t>>;

class AudioOutput {
  public:
    struct Settings {
        int32_t rate = 44100;    // Hz
        float latency = 0.032f;  // s
        // Called about a hundred times a second on a thread of its own, to keep streams going. With
        // `loopback`, `Render` calls it.
        std::function<void()> serve;
    };
    // An output that is opened while this is set uses no sound card: `Render` fetches what it plays.
    static inline int32_t loopback = 0;  // number of speakers (2, 6 or 8), or 0 for the sound card

    [[nodiscard]] static std::unique_ptr<AudioOutput> Open(Settings settings);  // none without a device
    ~AudioOutput();
    [[nodiscard]] bool IsConnected() const;      // false for good once the sound server has ended
    void Render(std::span<float> samples);       // interleaved: front left, front right, the other speakers
    [[nodiscard]] double GetLatency() const;     // s until what is mixed now is heard
    [[nodiscard]] double GetMixingTime() const;  // s of processor time that the mixing has taken so far

    struct Room {
        float decay = 0, predelay = 0;  // s
        float damping = 0;              // 0 to 1
    };
    struct Speaker {
        std::array<float, 3> direction;  // +x left, +y up, -z ahead
        float wet = 0, dry = 1;
    };
    void SetReverb(const Room& room);
    void SetSpeakerLevels(std::span<const Speaker> speakers);  // the first two are front left and right

  private:
    friend class AudioVoice;
    AudioOutput() = default;
    void ApplyReverb();

    void *device = nullptr, *context = nullptr;
    struct Reverb {
        uint32_t effect = 0, slot = 0;
    } master, ofVoices;
    uint32_t filter = 0;  // set anew for each source, which takes a copy
    struct ReverbShape {
        Room room;
        std::array<float, 3> pan{};
    } wanted, applied;
    float leftShare = 1, rightShare = 1;  // of the dry level
    std::function<void()> serve;
    std::jthread server;
};

// A whole sound file, decoded.
class AudioSample {
  public:
    [[nodiscard]] static std::shared_ptr<const AudioSample> Decode(FileImage image);  // none when damaged
    AudioSample() = default;
    AudioSample(const AudioSample&) = delete;
    ~AudioSample();

    int32_t rate = 0;  // Hz
    int32_t frames = 0;

  private:
    friend class AudioVoice;
    int32_t channels = 0;
    std::array<uint32_t, 2> buffers{};  // one for each channel
};

struct AudioFilter {
    enum Kind : int32_t { none = -1, lowPass, highPass, interpolator, reverb, count };
    Kind kind = none;
    float value = 0;  // Hz of the cut-off, or s of the reverb
};

class AudioVoice {
  public:
    struct Mix {
        float left = 0, right = 0;
        float wet = 0;   // share that goes to the reverb
        float rate = 0;  // Hz
    };

    explicit AudioVoice(AudioOutput& owner);
    AudioVoice(const AudioVoice&) = delete;
    ~AudioVoice();

    // `from`: where in the sample it begins, 0 to 1. What the voice was playing fades out.
    void Start(const std::shared_ptr<const AudioSample>& sample, const Mix& mix, bool loop, float from,
               const AudioFilter& filter);
    void SetMix(const Mix& mix);
    void End();
    void Pause();
    void Resume();
    [[nodiscard]] bool IsPlaying() const;  // false while it is paused

  private:
    // A sound that is cut off clicks. So a voice has two decks: one fades out while the other begins.
    struct Deck {
        std::array<uint32_t, 2> sources{};
        std::shared_ptr<const AudioSample> sample;

        std::span<const uint32_t> InUse() const;
    };
    void InstallFilter(uint32_t source, const AudioFilter& filter) const;
    void SendToReverb(float level);

    AudioOutput& output;
    Deck current, fading;
    enum class State { idle, once, looping } state = State::idle;
    bool paused = false;
    float wet = 0;
};

// One file that is decoded while it plays, equally on both sides and without reverb.
class AudioStream {
  public:
    [[nodiscard]] static std::unique_ptr<AudioStream> Open(FileImage image);  // none when damaged
    ~AudioStream();

    void SetLevel(float level);
    void SetPaused(bool on);
    // Starts the stream, and keeps `ahead` seconds of it decoded. False once all of it has been heard.
    bool Feed(float ahead);

  private:
    AudioStream();
    bool QueueBlock(uint32_t buffer);

    std::unique_ptr<AudioDecoder> decoder;
    uint32_t source = 0;
    std::array<uint32_t, 16> buffers{};
    size_t next = 0;  // the buffer to fill next: they take turns
    bool paused = false;
    std::vector<int16_t> block;
};

}  // namespace platform
