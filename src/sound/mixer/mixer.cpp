#include "sound/mixer/mixer.h"

#include "foundation/masmanager.h"
#include "game/settings/plrfile.h"
#include "sound/mixer/mixersound.h"
#include "sound/mixer/mixerstream.h"
#include "sound/samplefiles.h"

beepSoundSystem::beepObjectMixer& GetSoundSystem() {
    static beepSoundSystem::beepObjectMixer system;
    return system;
}

namespace beepSoundSystem {

namespace {

constexpr float bufferUnit = 0.008f;  // s
constexpr int32_t menuBufferUnits = 50;
constexpr int32_t firstVoiceCount = 12;

// In the listener's axes, front left first.
constexpr Vec3 speakerDirections[] = {
    {0.707f, 0, -0.707f},
    {-0.707f, 0, -0.707f},
    {0, 0, -1},
    {0, 0, 0},
    {0.707f, 0, 0.707f},
    {-0.707f, 0, 0.707f},
    {0.382f, 0, 0.923f},
    {-0.382f, 0, 0.923f},
    {0, 0, 1},
    {1, 0, 0},
    {-1, 0, 0},
    {0, 1, 0},
    {0.577f, 0.577f, -0.577f},
    {0, 0.707f, -0.707f},
    {-0.577f, 0.577f, -0.577f},
    {0.577f, 0.577f, 0.577f},
    {0, 0.707f, 0.707f},
    {-0.577f, 0.577f, 0.577f},
};

float GetDrivingBufferLength() { return bufferUnit * float(playerFile->bufferLatency); }

}  // namespace

// --- life -----------------------------------------------------------------------------------------

int32_t beepObjectMixer::Startup() {
    Shutdown();
    bufferLength = GetDrivingBufferLength();
    const int32_t rate = sampleRate == lowRate ? 11025 : sampleRate == middleRate ? 22050 : 44100;
    output = platform::AudioOutput::Open({rate, bufferLength, [this] { ServeStreams(); }});
    if (!output) return 1;
    SetVoiceCount(firstVoiceCount);
    listener = {.position = {}, .orientation = {}, .velocity = {}, .panAxis = {}, .gain = listener.gain};
    return 0;
}

void beepObjectMixer::Shutdown() {
    if (!output) return;
    while (!sounds.empty()) (*sounds.begin())->Unload();
    samples.clear();
    {
        const std::lock_guard lock(streamLock);
        for (beepStreamMixer* stream : std::exchange(streams, {})) stream->Close();
    }
    SetVoiceCount(0);
    output.reset();
}

void beepObjectMixer::Update() {
    for (SoundVoice& voice : voices) {
        if (!voice.sound) continue;
        if (std::exchange(voice.pending, false) || voice.sound->Loops())
            voice.sound->UpdateVoice();
        else if (!voice.sound->IsPlaying())
            voice.sound->Stop();
    }
}

void beepObjectMixer::StopAll() {
    for (SoundVoice& voice : voices)
        if (voice.sound) voice.sound->Stop();
    const std::lock_guard lock(streamLock);
    for (beepStreamMixer* stream : streams) stream->Close();
}

void beepObjectMixer::PauseAll() {
    for (SoundVoice& voice : voices) voice.player.Pause();
    const std::lock_guard lock(streamLock);
    for (beepStreamMixer* stream : streams) stream->Pause();
}

void beepObjectMixer::ResumeAll() {
    for (SoundVoice& voice : voices) voice.player.Resume();
    const std::lock_guard lock(streamLock);
    for (beepStreamMixer* stream : streams) stream->Resume();
}

// --- settings -------------------------------------------------------------------------------------

void beepObjectMixer::SetListener(const Vec3& position, const Vec3& orientation) {
    SetListenerWithVelocity(position, orientation, {});
}

void beepObjectMixer::SetListenerWithVelocity(const Vec3& position, const Vec3& orientation,
                                              const Vec3& velocity) {
    listener.position = position, listener.orientation = orientation, listener.velocity = velocity;
    listener.panAxis = {std::cos(orientation.y), 0, std::sin(orientation.y)};
}

void beepObjectMixer::SetMasterReverb(float decay, float predelay, float damping) {
    if (output) output->SetReverb({decay, predelay, damping});
}

void beepObjectMixer::SetSpeakerReverb(float along, float against, const Vec3* direction) {
    if (!output) return;
    const Vec3 half = (direction ? *direction : Vec3(1, 0, 0)) / 2;
    const float dryVolume = playerFile->reverbDryVolume;
    const int32_t layout = playerFile->outputChannels;
    const float scale = layout > 2 ? 2 / float(layout) : 1;
    std::array<platform::AudioOutput::Speaker, std::size(speakerDirections)> speakers;
    std::ranges::transform(speakerDirections, speakers.begin(), [&](const Vec3& v) {
        const float wet = scale * std::lerp(along, against, 0.5f - Dot(half, v));
        const float dry = wet * dryVolume * 0.3f + (1 - dryVolume) * 0.15f + 0.7f;
        return platform::AudioOutput::Speaker{{v.x, v.y, v.z}, wet, dry};
    });
    output->SetSpeakerLevels(speakers);
}

void beepObjectMixer::SetMasterVolume(float volume) { masterVolume = std::clamp(volume, 0.f, 1.f); }
void beepObjectMixer::SetRateFactor(float factor) { rateFactor = std::clamp(factor, 0.001f, 10.f); }
void beepObjectMixer::AddSearchPath(std::string_view folder) { MasAddSearchPath(folder); }
void beepObjectMixer::RemoveSearchPath(std::string_view folder) { MasRemoveSearchPath(folder); }

// Streams need more data in store while the program is busy. Voices do not, as they are mixed on a thread of
// their own.
void beepObjectMixer::Service(int32_t mode) {
    if (mode != drivingMode && mode != menuMode) return;
    const std::lock_guard lock(streamLock);
    bufferLength = mode == menuMode ? bufferUnit * menuBufferUnits : GetDrivingBufferLength();
    ServeStreams();
}

// --- voices ---------------------------------------------------------------------------------------

void beepObjectMixer::SetVoiceCount(int32_t count) {
    for (SoundVoice& voice : voices)
        if (voice.sound) voice.sound->Stop();
    voices.clear();
    for (int32_t i = 0; output && i < count; ++i) voices.emplace_back(*output);
}

// A free voice, or that of the least audible sound if it is less audible than the new one. Audibility is
// weight over distance squared, compared crosswise since a distance may be 0.
SoundVoice* beepObjectMixer::AllocateVoice(float weight, float distance, bool startNow) {
    SoundVoice* taken = nullptr;
    for (SoundVoice& voice : voices) {
        if (!voice.sound) return &voice;
        if (startNow && !voice.pending && !voice.sound->IsPlaying()) {
            taken = &voice;
            break;
        }
        if (voice.distance * voice.distance * weight > voice.weight * distance * distance)
            taken = &voice, weight = voice.weight, distance = voice.distance;
    }
    if (taken) taken->sound->Stop();
    return taken;
}

// --- sounds and streams ---------------------------------------------------------------------------

SoundPointer beepObjectMixer::CreateSound(const SoundRequest& request, int32_t loop, int32_t flags) {
    return output ? std::make_unique<beepSoundMixer>(*this, request, loop, flags) : nullptr;
}

StreamPointer beepObjectMixer::CreateStream() {
    return output ? std::make_unique<beepStreamMixer>(*this) : nullptr;
}

bool beepObjectMixer::IsValidSound(const beepSound* sound) const {
    return sounds.contains(const_cast<beepSound*>(sound));
}

std::shared_ptr<const platform::AudioSample> beepObjectMixer::LoadSampleData(const std::string& name) {
    std::weak_ptr<const platform::AudioSample>& shared = samples[name];
    if (auto sample = shared.lock()) return sample;
    const std::string fileName = !ContainsNoCase(name, ".wav") ? name + ".wav" : name;
    const std::unique_ptr<MasFile> file = MasOpenFile(fileName);
    auto sample = file ? platform::AudioSample::Decode(file->contents) : nullptr;
    if (!sample)
        ReportSoundFault(
            FormatText("Sound file \"%s\" is %s", fileName.c_str(), file ? "damaged" : "missing"));
    shared = sample;
    return sample;
}

void beepObjectMixer::ServeStreams() {
    const std::lock_guard lock(streamLock);
    for (beepStreamMixer* stream : streams) stream->Advance();
}

}  // namespace beepSoundSystem
