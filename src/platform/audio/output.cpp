// The sound card: opened, mixed for and closed.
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

namespace platform {

namespace {

constexpr int mostSources = 600;  // four for each of 128 voices, and the streams
constexpr int periodsInBuffer = 3;

ALCdevice* Device(void* handle) { return static_cast<ALCdevice*>(handle); }
ALCcontext* Context(void* handle) { return static_cast<ALCcontext*>(handle); }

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
    if (loopback) {
        ask(ALC_FORMAT_CHANNELS_SOFT, loopback == 8   ? ALC_7POINT1_SOFT
                                      : loopback == 6 ? ALC_5POINT1_SOFT
                                                      : ALC_STEREO_SOFT);
        ask(ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT);
    }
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
        alEffectf(reverb->effect, AL_EAXREVERB_REFLECTIONS_GAIN, 1);  // loud, as walls are near and hard
    }

    output->serve = std::move(settings.serve);
    if (!loopback)
        output->server = std::jthread([&serve = output->serve](std::stop_token stop) {
            for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(10)))
                serve();
        });
    return output;
}

bool AudioOutput::IsConnected() const {
    ALCint connected = ALC_TRUE;
    alcGetIntegerv(Device(device), ALC_CONNECTED, 1, &connected);
    return connected == ALC_TRUE;
}

double AudioOutput::GetLatency() const {
    ALCint64SOFT nanoseconds = 0;
    alcGetInteger64vSOFT(Device(device), ALC_DEVICE_LATENCY_SOFT, 1, &nanoseconds);
    return double(nanoseconds) * 1e-9;
}

// The library does not tell how long it has mixed, but the kernel does: it knows the mixing thread by name.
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

void AudioOutput::Render(std::span<float> samples) {
    const auto speakers = size_t(loopback), blockSize = 512 * speakers;
    for (size_t done = 0; done < samples.size(); done += blockSize) {
        serve();
        alcRenderSamplesSOFT(Device(device), &samples[done],
                             ALCsizei(std::min(blockSize, samples.size() - done) / speakers));
    }
}

}  // namespace platform
