// The output, its reverb, and the voices.
#include "platform/audio.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <AL/efx.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>

#include "platform/audio/decoder.h"

namespace platform {

namespace {

constexpr int mostSources = 600;  // four for each of 128 voices, and the streams
constexpr int periodsInBuffer = 3;
constexpr int masterSend = 0, ownSend = 1;
constexpr size_t longestSample = 1 << 26;  // frames

ALCdevice* Device(void* handle) { return static_cast<ALCdevice*>(handle); }
ALCcontext* Context(void* handle) { return static_cast<ALCcontext*>(handle); }

float ClampDecay(float seconds) {
    return std::clamp(seconds, AL_EAXREVERB_MIN_DECAY_TIME, AL_EAXREVERB_MAX_DECAY_TIME);
}

// On the arc from ear to ear over the head, both levels are linear in x.
void Pan(ALuint source, float toTheRight) {
    alSource3f(source, AL_POSITION, toTheRight, std::sqrt(std::max(1 - toTheRight * toTheRight, 0.f)), 0);
}

}  // namespace

// --- the output -----------------------------------------------------------------------------------

std::unique_ptr<AudioOutput> AudioOutput::Open(Settings settings) {
    std::unique_ptr<AudioOutput> output(new AudioOutput);
    output->device = loopback ? alcLoopbackOpenDeviceSOFT(nullptr) : alcOpenDevice(nullptr);
    if (!output->device) return nullptr;

    std::vector<ALCint> attributes;
    const auto ask = [&](ALCint key, ALCint value) { attributes.insert(attributes.end(), {key, value}); };
    ask(ALC_FREQUENCY, settings.rate);
    ask(ALC_REFRESH, ALCint(std::ceil(periodsInBuffer / settings.latency)));
    ask(ALC_MONO_SOURCES, mostSources);
    ask(ALC_HRTF_SOFT, ALC_FALSE);           // callers give levels, not places
    ask(ALC_OUTPUT_LIMITER_SOFT, ALC_TRUE);  // a whole grid of engines must not clip
    if (loopback) ask(ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT), ask(ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT);
    attributes.push_back(0);
    output->context = alcCreateContext(Device(output->device), attributes.data());
    if (!output->context) return nullptr;
    alcMakeContextCurrent(Context(output->context));
    alDistanceModel(AL_NONE);

    alGenFilters(1, &output->filter);
    for (Reverb* reverb : {&output->master, &output->ofVoices}) {
        alGenEffects(1, &reverb->effect);
        alGenAuxiliaryEffectSlots(1, &reverb->slot);
        alEffecti(reverb->effect, AL_EFFECT_TYPE, AL_EFFECT_EAXREVERB);
        alEffectf(reverb->effect, AL_EAXREVERB_REFLECTIONS_GAIN, 1);  // walls are near and hard
    }

    output->serve = std::move(settings.serve);
    if (!loopback)
        output->server = std::jthread([&serve = output->serve](std::stop_token stop) {
            for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(10)))
                serve();
        });
    return output;
}

double AudioOutput::GetLatency() const {
    ALCint64SOFT nanoseconds = 0;
    alcGetInteger64vSOFT(Device(device), ALC_DEVICE_LATENCY_SOFT, 1, &nanoseconds);
    return double(nanoseconds) * 1e-9;
}

// The library does not tell, but the kernel knows its mixing thread by name.
double AudioOutput::GetMixingTime() const {
    double seconds = 0;
    std::error_code ignored;
    for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task", ignored)) {
        std::string name;
        double nanoseconds = 0;
        std::ifstream(thread.path() / "comm") >> name;
        if (name == "alsoft-mixer") std::ifstream(thread.path() / "schedstat") >> nanoseconds;
        seconds += nanoseconds * 1e-9;
    }
    return seconds;
}

AudioOutput::~AudioOutput() {
    server = {};
    if (context) {
        for (const Reverb& reverb : {master, ofVoices}) {
            alDeleteAuxiliaryEffectSlots(1, &reverb.slot);
            alDeleteEffects(1, &reverb.effect);
        }
        alDeleteFilters(1, &filter);
        alcMakeContextCurrent(nullptr);
        alcDestroyContext(Context(context));
    }
    if (device) alcCloseDevice(Device(device));
}

void AudioOutput::Render(std::span<float> stereo) {
    constexpr size_t blockSize = 1024;
    for (size_t done = 0; done < stereo.size(); done += blockSize) {
        serve();
        alcRenderSamplesSOFT(Device(device), &stereo[done],
                             ALCsizei(std::min(blockSize, stereo.size() - done) / 2));
    }
}

void AudioOutput::SetReverb(const Room& room) {
    wanted.room = room;
    ApplyReverb();
}

// The reverb comes from where the wet speakers are.
void AudioOutput::SetSpeakerLevels(std::span<const Speaker> speakers) {
    float wet = 0;
    for (const Speaker& speaker : speakers) wet += speaker.wet;
    const float meanWet = wet / float(speakers.size());
    std::array<float, 3> towards{};
    for (const Speaker& speaker : speakers)
        for (size_t axis = 0; axis < towards.size() && wet > 0; ++axis)
            towards[axis] += speaker.direction[axis] * (speaker.wet - meanWet) * 3 / wet;
    const float length = std::max(std::hypot(towards[0], towards[1], towards[2]), 1.f);
    wanted.pan = {-towards[0] / length, towards[1] / length, -towards[2] / length};
    alAuxiliaryEffectSlotf(master.slot, AL_EFFECTSLOT_GAIN, std::clamp(meanWet, 0.f, 1.f));
    ApplyReverb();

    const float dry = (speakers[0].dry + speakers[1].dry) / 2;
    leftShare = speakers[0].dry / dry, rightShare = speakers[1].dry / dry;
    alListenerf(AL_GAIN, dry);
}

// Tuning the reverb anew takes the mixer long: only for changes that can be heard.
void AudioOutput::ApplyReverb() {
    const Room& room = wanted.room;
    if (room.decay <= 0) return;
    const auto near = [](float a, float b) { return std::fabs(a - b) < 0.05f; };
    if (near(room.decay, applied.room.decay) && near(room.predelay * 10, applied.room.predelay * 10) &&
        near(room.damping, applied.room.damping) && std::ranges::equal(wanted.pan, applied.pan, near))
        return;
    applied = wanted;
    alEffectf(master.effect, AL_EAXREVERB_DECAY_TIME, ClampDecay(room.decay));
    alEffectf(master.effect, AL_EAXREVERB_REFLECTIONS_DELAY,
              std::clamp(room.predelay, 0.f, AL_EAXREVERB_MAX_REFLECTIONS_DELAY));
    alEffectf(master.effect, AL_EAXREVERB_DECAY_HFRATIO, 1 - std::clamp(room.damping, 0.f, 1.f) / 2);
    alEffectfv(master.effect, AL_EAXREVERB_REFLECTIONS_PAN, wanted.pan.data());
    alEffectfv(master.effect, AL_EAXREVERB_LATE_REVERB_PAN, wanted.pan.data());
    alAuxiliaryEffectSloti(master.slot, AL_EFFECTSLOT_EFFECT, ALint(master.effect));
}

// --- samples --------------------------------------------------------------------------------------

std::shared_ptr<const AudioSample> AudioSample::Decode(FileImage image) {
    constexpr size_t blockFrames = 8192;
    AudioDecoder decoder(std::move(image));
    if (!decoder.IsOpen()) return nullptr;
    std::vector<int16_t> stereo;
    while (decoder.ReadStereo(stereo, blockFrames) > 0)
        if (stereo.size() / 2 > longestSample) return nullptr;
    if (stereo.empty()) return nullptr;

    auto sample = std::make_shared<AudioSample>();
    sample->rate = decoder.rate;
    sample->frames = int32_t(stereo.size() / 2);
    sample->channels = std::min(decoder.channels, 2);
    alGenBuffers(sample->channels, sample->buffers.data());
    std::vector<int16_t> words(stereo.size() / 2);
    for (size_t channel = 0; channel < size_t(sample->channels); ++channel) {
        for (size_t i = 0; i < words.size(); ++i) words[i] = stereo[2 * i + channel];
        alBufferData(sample->buffers[channel], AL_FORMAT_MONO16, words.data(),
                     ALsizei(std::span(words).size_bytes()), sample->rate);
    }
    return sample;
}

AudioSample::~AudioSample() { alDeleteBuffers(channels, buffers.data()); }

// --- voices ---------------------------------------------------------------------------------------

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
        Pan(sources[i], i == 0 ? -1 : 1);
    }
    SendToReverb(mix.wet);
    SetMix(mix);
    alSourcePlayv(ALsizei(sources.size()), sources.data());
}

// The library's filters are shelves at fixed frequencies: each gets the level that the cut-off leaves there.
void AudioVoice::InstallFilter(uint32_t source, const AudioFilter& filter) const {
    constexpr float highShelf = 5000, lowShelf = 250;  // Hz
    const float cutOff = std::max(filter.value, 1.f);
    const bool cuts = filter.kind == AudioFilter::lowPass || filter.kind == AudioFilter::highPass;
    if (cuts) {
        alFilteri(output.filter, AL_FILTER_TYPE, AL_FILTER_BANDPASS);
        if (filter.kind == AudioFilter::lowPass)
            alFilterf(output.filter, AL_BANDPASS_GAINHF, std::min(cutOff / highShelf, 1.f));
        else
            alFilterf(output.filter, AL_BANDPASS_GAINLF, std::min(lowShelf / cutOff, 1.f));
    }
    alSourcei(source, AL_DIRECT_FILTER, cuts ? ALint(output.filter) : AL_FILTER_NULL);

    alSourcei(source, AL_SOURCE_RESAMPLER_SOFT,
              filter.kind == AudioFilter::interpolator ? alGetInteger(AL_NUM_RESAMPLERS_SOFT) - 1
                                                       : alGetInteger(AL_DEFAULT_RESAMPLER_SOFT));

    const bool echoes = filter.kind == AudioFilter::reverb;
    if (echoes) {
        alEffectf(output.ofVoices.effect, AL_EAXREVERB_DECAY_TIME, ClampDecay(filter.value));
        alAuxiliaryEffectSloti(output.ofVoices.slot, AL_EFFECTSLOT_EFFECT, ALint(output.ofVoices.effect));
    }
    alSource3i(source, AL_AUXILIARY_SEND_FILTER, echoes ? ALint(output.ofVoices.slot) : AL_EFFECTSLOT_NULL,
               ownSend, AL_FILTER_NULL);
}

void AudioVoice::SendToReverb(float level) {
    wet = level;
    alFilteri(output.filter, AL_FILTER_TYPE, AL_FILTER_LOWPASS);
    alFilterf(output.filter, AL_LOWPASS_GAIN, std::clamp(level, 0.f, 1.f));
    for (const ALuint source : current.InUse())
        alSource3i(source, AL_AUXILIARY_SEND_FILTER, ALint(output.master.slot), masterSend,
                   ALint(output.filter));
}

void AudioVoice::SetMix(const Mix& mix) {
    constexpr float slowest = 1.f / 1024, fastest = 128;
    if (state == State::idle) return;
    const float left = mix.left * output.leftShare, right = mix.right * output.rightShare;
    const float pitch = std::clamp(mix.rate / float(current.sample->rate), slowest, fastest);
    const auto [first, second] = current.sources;
    if (current.sample->channels == 1) {
        alSourcef(first, AL_PITCH, pitch);
        alSourcef(first, AL_GAIN, left + right);
        if (left + right > 0) Pan(first, (right - left) / (left + right));
    } else {
        alDeferUpdatesSOFT();  // or the channels would drift apart
        alSourcef(first, AL_PITCH, pitch), alSourcef(second, AL_PITCH, pitch);
        alSourcef(first, AL_GAIN, left), alSourcef(second, AL_GAIN, right);
        alProcessUpdatesSOFT();
    }
    if (mix.wet != wet) SendToReverb(mix.wet);
}

// The mixer glides to the new level; the sample then runs out unheard.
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
