// The echo of the surroundings, and the filters through which voices play.
#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alext.h>
#include <AL/efx.h>

#include <algorithm>
#include <cmath>

#include "platform/audio.h"

namespace platform {

namespace {

constexpr int masterSend = 0, ownSend = 1;

float ClampDecay(float seconds) {
    return std::clamp(seconds, AL_EAXREVERB_MIN_DECAY_TIME, AL_EAXREVERB_MAX_DECAY_TIME);
}

}  // namespace

void AudioOutput::SetReverb(const Room& room) {
    wanted.room = room;
    ApplyReverb();
}

// The reverb is heard from the side whose speakers have the higher `wet` levels.
void AudioOutput::SetSpeakerLevels(std::span<const Speaker> speakers) {
    float wet = 0;
    for (const Speaker& speaker : speakers) wet += speaker.wet;
    const float meanWet = wet / float(speakers.size());
    std::array<float, 3> towards{};
    for (const Speaker& speaker : speakers)
        for (size_t axis = 0; axis < towards.size() && wet > 0; ++axis)
            towards[axis] += speaker.direction[axis] * (speaker.wet - meanWet) * 3 / wet;
    // Half way to that side at most: newer versions of the library play what lies wholly there equally loud
    // on both of two speakers.
    const float length = std::max(2 * std::hypot(towards[0], towards[1], towards[2]), 1.f);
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

}  // namespace platform
