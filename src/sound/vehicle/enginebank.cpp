/*
 * Plays an engine by blending samples recorded at different speeds, separately for coasting and
 * for power. ValidateRevRanges must run first, because it sets the count on which PlayRevRanges
 * relies. Play splits the volume between the two loads by throttle, and each load then splits its
 * part between at most two neighbouring samples.
 */
#include "sound/vehicle/enginebank.h"

#include <cfloat>

#include "foundation/text.h"
#include "sound/samplefiles.h"

namespace {

void ReportDisorder(int i, const RevRange& lower, const RevRange& upper) {
    ReportSoundFault(FormatText(
        "Engine sounds %d->%d fail because one or more rev ranges do not overlap properly", i - 1, i));
    ReportSoundFault(FormatText("%d range max %f should be more than or equal to %d range max %f", i,
                                upper.maximum / radPerSecPerRpmF, i - 1, lower.maximum / radPerSecPerRpmF));
    ReportSoundFault(FormatText("%d range min %f should be more than or equal to %d range min %f", i,
                                upper.minimum / radPerSecPerRpmF, i - 1, lower.minimum / radPerSecPerRpmF));
}

}  // namespace

void RevRangeSet::ValidateRevRanges(Samples samples) {
    // Counting stops at the first empty slot, so samples after a gap are not used.
    count = size_t(std::find(samples.begin(), samples.end(), nullptr) - samples.begin());
    for (size_t i = 1; i < count; ++i)
        if (ranges[i].maximum < ranges[i - 1].maximum || ranges[i].minimum < ranges[i - 1].minimum)
            ReportDisorder(int(i), ranges[i - 1], ranges[i]);
    // The last sample has no upper limit, so the engine stays audible at any higher speed. This
    // follows the check, which needs the maximum as given.
    if (count > 0) ranges[count - 1].maximum = FLT_MAX;
}

void RevRangeSet::PlayRevRanges(Samples samples, float speed, float volume,
                                const EngineVoicing& voicing) const {
    std::array<float, most> shares{};
    for (size_t i = 0; i < count; ++i) {
        if (speed < ranges[i].minimum || speed > ranges[i].maximum) continue;
        const size_t next = i + 1;
        // The overlap is the blend: with ranges 0 to 4000 and 3000 to 8000, a speed of 3500 gives
        // each sample half, and 2000 gives the first one all.
        const float handedOver =
            next < count ? SoundBlend{ranges[next].minimum, ranges[i].maximum}.At(speed) : 0;
        shares[i] = 1 - handedOver;
        if (next < count) shares[next] = handedOver;
        break;
    }
    // A share or volume of zero stops the sample, so playing a set at volume 0 silences it.
    for (size_t i = 0; i < count; ++i)
        if (const float level = shares[i] * volume; level > 0)
            samples[i]->Play(voicing.priority, voicing.position, voicing.velocity, level,
                             speed * ranges[i].pitchPerSpeed, false);
        else
            samples[i]->Stop();
}

RevRangeSet::Samples EngineBank::GetEngineSamples(Load load) const {
    return RevRangeSet::Samples(&samples[load == coast ? SoundSlot::coastEngine : SoundSlot::powerEngine],
                                RevRangeSet::most);
}

void EngineBank::PlaySet(Load load, float speed, float volume, const EngineVoicing& voicing) const {
    sets[load].PlayRevRanges(GetEngineSamples(load), speed, volume, voicing);
}

void EngineBank::Play(float throttle, float speed, float volume, const EngineVoicing& voicing) const {
    // With a blend from -1 to 0, a throttle of -0.25 gives 0.75 to power and 0.25 to coast.
    const float onPower = loadBlend.At(throttle);
    PlaySet(coast, speed, (1 - onPower) * volume, voicing);
    PlaySet(power, speed, onPower * volume, voicing);
}
