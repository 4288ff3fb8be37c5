// One of a vehicle's two sets of samples, that for the inside or that for the outside, with the engine speeds
// at which each is heard.
#pragma once

#include <algorithm>
#include <array>

#include "foundation/units.h"
#include "sound/soundsystem.h"
#include "sound/vehicle/soundslots.h"

// Between the values `from` and `to` a first sample gives way to a second one.
struct SoundBlend {
    float from = 0, to = 0;

    // The share of the second sample.
    float At(float value) const { return value <= from ? 0 : value >= to ? 1 : (value - from) / (to - from); }
};

struct EngineVoicing {
    int32_t priority;
    Vec3 position, velocity;
};

struct RevRange {
    float minimum = 0, maximum = 0;  // rad/s
    float pitchPerSpeed = 0;         // 1 over the speed at which it was recorded; 0 when none is given

    void SetNaturalRpm(float rpm) { pitchPerSpeed = rpm > 0 ? 1 / (rpm * radPerSecPerRpmF) : 0; }
    float GetNaturalRpm() const { return pitchPerSpeed > 0 ? 1 / (pitchPerSpeed * radPerSecPerRpmF) : 0; }
};

// The engine under one load: at most two of its samples are heard at a time.
struct RevRangeSet {
    static constexpr size_t most = 7;
    using Samples = std::span<const SoundPointer, most>;

    std::array<RevRange, most> ranges;
    size_t count = 0;  // how many ranges have a sample

    void ValidateRevRanges(Samples samples);
    void PlayRevRanges(Samples samples, float speed, float volume, const EngineVoicing& voicing) const;
};

// The whine of the transmission under one load: a sample for low speeds and one for high.
struct Whine {
    struct Sample {
        float naturalSpeed = 8192 * radPerSecPerRpmF;  // rad/s
        float fullTorque = 256;                        // N m at which it has its full volume
    };
    SoundBlend blend{4096 * radPerSecPerRpmF, 8192 * radPerSecPerRpmF};
    std::array<Sample, 2> samples;
};

struct EngineBank {
    enum Load : size_t { coast, power };

    SoundBlend loadBlend{-1, 0};  // throttle over which the power samples take over from the coast samples
    std::array<RevRangeSet, 2> sets;
    std::array<Whine, 2> whines;
    std::array<SoundPointer, SoundSlot::count> samples;

    RevRangeSet::Samples GetEngineSamples(Load load) const;
    void PlaySet(Load load, float speed, float volume, const EngineVoicing& voicing) const;
    void Play(float throttle, float speed, float volume, const EngineVoicing& voicing) const;
    void Reset() { *this = {}; }
};
