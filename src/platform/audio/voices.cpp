// Voices, each of which plays a sample with its levels, and its pitch.
#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alext.h>

#include <algorithm>
#include <cmath>

#include "platform/audio.h"

namespace platform {

namespace {

// Sources lie in front, or surround speakers would play them behind the listener too. Two speakers still get
// exactly their levels: the angle and the gain make up for the library, which widens the front by half for
// them and makes its middle louder.
void Place(ALuint source, float left, float right) {
    constexpr float widening = 1.5f, middle = 0.19132f;
    const float level = left + right;
    if (!(level > 0)) return alSourcef(source, AL_GAIN, 0);
    const float side = (right - left) / level, tilt = side * middle;
    const float angle = std::asin(std::clamp(side / std::hypot(1.f, tilt), -1.f, 1.f)) + std::atan(tilt);
    alSource3f(source, AL_POSITION, std::sin(angle / widening), 0, -std::cos(angle / widening));
    alSourcef(source, AL_GAIN, level / (1 + middle * std::cos(angle)));
}

}  // namespace

std::span<const uint32_t> AudioVoice::Deck::InUse() const {
    return {sources.data(), sample ? size_t(sample->channels) : 0};
}

AudioVoice::AudioVoice(AudioOutput& owner) : output(owner) {
    for (Deck* deck : {&current, &fading}) alGenSources(ALsizei(deck->sources.size()), deck->sources.data());
}

AudioVoice::~AudioVoice() {
    for (Deck* deck : {&current, &fading})
        alDeleteSources(ALsizei(deck->sources.size()), deck->sources.data());
}

void AudioVoice::Start(const std::shared_ptr<const AudioSample>& sample, const Mix& mix, bool loop,
                       float from, const AudioFilter& filter) {
    End();
    std::swap(current, fading);
    for (const ALuint source : current.InUse()) {
        alSourceStop(source);
        alSourcei(source, AL_BUFFER, 0);
    }
    current.sample = sample;
    state = loop ? State::looping : State::once;

    const std::span<const ALuint> sources = current.InUse();
    for (size_t i = 0; i < sources.size(); ++i) {
        alSourcei(sources[i], AL_BUFFER, ALint(sample->buffers[i]));
        alSourcei(sources[i], AL_LOOPING, loop);
        alSourcei(sources[i], AL_SAMPLE_OFFSET,
                  std::clamp(int32_t(from * float(sample->frames)), 0, sample->frames - 1));
        InstallFilter(sources[i], filter);
    }
    SendToReverb(mix.wet);
    SetMix(mix);
    alSourcePlayv(ALsizei(sources.size()), sources.data());
}

void AudioVoice::SetMix(const Mix& mix) {
    constexpr float slowest = 1.f / 1024, fastest = 128;
    if (state == State::idle) return;
    const float left = mix.left * output.leftShare, right = mix.right * output.rightShare;
    const float pitch = std::clamp(mix.rate / float(current.sample->rate), slowest, fastest);
    const auto [first, second] = current.sources;
    if (current.sample->channels == 1) {
        alSourcef(first, AL_PITCH, pitch);
        Place(first, left, right);
    } else {
        alDeferUpdatesSOFT();  // or the channels would drift apart
        alSourcef(first, AL_PITCH, pitch), alSourcef(second, AL_PITCH, pitch);
        Place(first, left, 0), Place(second, 0, right);
        alProcessUpdatesSOFT();
    }
    if (mix.wet != wet) SendToReverb(mix.wet);
}

// Silences the voice. The mixer glides to the level of 0, so there is no click, and the sample runs out
// unheard.
void AudioVoice::End() {
    if (std::exchange(state, State::idle) == State::idle) return;
    for (const ALuint source : current.InUse()) {
        alSourcef(source, AL_GAIN, 0);
        alSourcei(source, AL_LOOPING, AL_FALSE);
    }
    paused = false;
}

void AudioVoice::Pause() {
    if (!IsPlaying()) return;
    paused = true;
    alSourcePausev(ALsizei(current.InUse().size()), current.sources.data());
}

void AudioVoice::Resume() {
    if (std::exchange(paused, false)) alSourcePlayv(ALsizei(current.InUse().size()), current.sources.data());
}

bool AudioVoice::IsPlaying() const {
    if (state == State::idle || paused) return false;
    ALint status = AL_PLAYING;
    if (state == State::once) alGetSourcei(current.sources[0], AL_SOURCE_STATE, &status);
    return status == AL_PLAYING;
}

}  // namespace platform
