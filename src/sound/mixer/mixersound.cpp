#include "sound/mixer/mixersound.h"

#include "game/settings/plrfile.h"
#include "sound/chance.h"
#include "sound/soundman.h"

namespace beepSoundSystem {

namespace {

constexpr float faintest = 1.f / 512;  // a sound that is to be played more quietly is not heard
constexpr float panWidth = 0.6f;       // the far ear still hears a fifth
constexpr float widestShift = 64;      // factor by which the pitch may rise or fall
constexpr int32_t highestVoicePriority = 31;

}  // namespace

beepSoundMixer::beepSoundMixer(beepObjectMixer& owner, const SoundRequest& request, int32_t loopSwitch,
                               int32_t flagBits)
    : system(owner), loops(loopSwitch == loop), flags(flagBits), requestVolume(request.volume) {
    name = request.fileName;
    system.sounds.insert(this);
}

int32_t beepSoundMixer::Load() {
    if (!system.output) return 1;
    system.sounds.insert(this);
    if (!sample) sample = system.LoadSampleData(name);
    if (!sample) return 1;
    duration = float(sample->frames) / float(sample->rate);
    return 0;
}

void beepSoundMixer::Unload() {
    Stop();
    sample.reset();
    system.sounds.erase(this);
}

int32_t beepSoundMixer::Play(int32_t priority, const Vec3& position, const Vec3& velocity, float volume,
                             float pitch, bool startNow) {
    const bool audible = sample && volume >= faintest && system.IsEnabled() == 1;
    const float loudness = audible ? requestVolume * std::min(system.masterVolume * volume, 1.f) : 0;
    const float distance = Has(notAttenuated) ? 0 : (position - system.listener.position).Length();
    if (!(loudness > 0) || !std::isfinite(loudness + distance + pitch + velocity.LengthSquared())) {
        Stop();
        return 1;
    }
    played = {position, velocity, loudness, pitch};

    const float weight = loudness * float(1u << std::clamp(priority, 0, highestVoicePriority));
    if (!voice) voice = system.AllocateVoice(weight, distance, startNow);
    if (!voice) return 1;
    voice->sound = this;
    voice->weight = weight, voice->distance = distance;
    voice->pending = !startNow;
    if (startNow) UpdateVoice();
    return 0;
}

float beepSoundMixer::GetDopplerShift(const Vec3& direction) const {
    const float receding =
        Dot(played.velocity - system.listener.velocity, direction) * soundMan->inverseSpeedOfSound;
    return std::sqrt(std::max(1 - receding, 0.f) / std::max(1 + receding, 0.001f));
}

void beepSoundMixer::UpdateVoice() {
    const Vec3 way = played.position - system.listener.position, direction = way.Normalized();
    const bool goesOn = GetStatus() == looping;

    const float heard = Has(notAttenuated) ? 1 : attenuation.At(way.Length()) * system.listener.gain;
    const float gain = std::clamp(played.loudness * heard, 0.f, 1.f);
    const bool mono = playerFile->outputChannels == 1;
    const float toTheRight =
        Has(centred | notAttenuated) || mono ? 0 : panWidth * Dot(direction, system.listener.panAxis);
    float pitch = played.pitch;
    if (goesOn && !Has(noDoppler))
        pitch = std::clamp(pitch * GetDopplerShift(direction), 1 / widestShift, widestShift);

    const platform::AudioVoice::Mix mix{gain * (1 - toTheRight) / 2, gain * (1 + toTheRight) / 2,
                                        soundMan->reverbWetLevel,
                                        std::round(system.rateFactor * pitch * float(sample->rate))};
    if (goesOn)
        voice->player.SetMix(mix);
    else
        voice->player.Start(sample, mix, loops, Has(randomStart) ? chance::Unit() : 0, filter);
}

void beepSoundMixer::Stop() {
    if (!voice) return;
    voice->player.End();
    std::exchange(voice, nullptr)->sound = nullptr;
}

void beepSoundMixer::Pause() {
    if (voice) voice->player.Pause();
}

void beepSoundMixer::Resume() {
    if (voice) voice->player.Resume();
}

int32_t beepSoundMixer::GetStatus() const {
    return !voice || !voice->player.IsPlaying() ? notPlaying : loops ? looping : playingOnce;
}

void beepSoundMixer::SetFilter(int32_t index, float value) {
    if (index >= 0 && index < platform::AudioFilter::count)
        filter = {platform::AudioFilter::Kind(index), value};
}

}  // namespace beepSoundSystem
