/*
 * Makes mono sounds as rows of float samples and writes them with libsndfile. Noise, ticks and
 * tones are the raw material; the shaping and filtering methods return changed copies, while `Add`
 * mixes into the wave itself and can thus be chained. Both filters go through one helper that
 * treats the wave as a ring, as `Add` does. Saving ends in a single writer, after the level has
 * been set by peak or, for loops, by rms. The random values come from one shared generator, so the
 * order of calls decides what each sound gets.
 */
#include "wave.h"

#include <sndfile.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <random>

namespace {

constexpr double turn = 2 * std::numbers::pi;

// The filter first runs over the end of the wave, so that it has settled when it comes round to the
// beginning.
template <class Filter>
Wave Filtered(Wave wave, Filter filter) {
    // The run-in is a quarter of a second, or the whole wave if that is shorter. Its results are
    // dropped; only the state inside `filter` matters, which the second loop goes on with.
    const size_t size = wave.samples.size(), runIn = std::min<size_t>(size, Wave::rate / 4);
    for (size_t i = size - runIn; i < size; ++i) filter(wave.samples[i]);
    for (float& sample : wave.samples) sample = float(filter(sample));
    return wave;
}

float GetPeak(const Wave& wave) {
    // There must be at least one sample, since an empty range has no minimum.
    const auto [lowest, highest] = std::ranges::minmax(wave.samples);
    return std::max(-lowest, highest);
}

void Write(const Wave& wave, const std::filesystem::path& file) {
    // libsndfile opens the file but does not make its folder.
    std::filesystem::create_directories(file.parent_path());
    SF_INFO info{};
    info.samplerate = Wave::rate, info.channels = 1;
    info.format = file.extension() == ".mp3" ? SF_FORMAT_MPEG | SF_FORMAT_MPEG_LAYER_III
                                             : SF_FORMAT_WAV | SF_FORMAT_PCM_16;
    SNDFILE* out = sf_open(file.c_str(), SFM_WRITE, &info);
    const auto count = std::ssize(wave.samples);
    if (!out || sf_write_float(out, wave.samples.data(), count) != count || sf_close(out) != 0)
        throw std::runtime_error("cannot write " + file.string());
}

}  // namespace

double Chance() {
    // Nothing seeds the generator. One more call anywhere changes every value drawn after it, and
    // so the sounds made later.
    static std::minstd_rand generator;
    return 2.0 * double(generator()) / std::minstd_rand::max() - 1;
}

Wave Noise(double seconds) {
    Wave wave(seconds);
    std::ranges::generate(wave.samples, Chance);
    return wave;
}

Wave Crackle(double seconds, double perSecond) {
    Wave wave(seconds);
    // A sample becomes a tick with the probability `perSecond / rate`: 300 ticks give 300 / 22050,
    // about 1.4 % of the samples. The cube keeps most ticks faint, as 0.5 becomes 0.125.
    for (float& sample : wave.samples)
        if (std::fabs(Chance()) < perSecond / Wave::rate) sample = float(std::pow(Chance(), 3));
    return wave;
}

Wave Tone(double seconds, double frequency, std::initializer_list<double> harmonics,
          const std::function<double(double)>& bend) {
    Wave wave(seconds);
    double phase = 0;
    for (size_t i = 0; i < wave.samples.size(); ++i) {
        // The first level belongs to the fundamental, and 0 leaves a harmonic out: {1, 0, 0.15} at
        // 990 Hz sounds at 990 and 2970 Hz.
        for (int order = 1; const double level : harmonics)
            wave.samples[i] += float(level * std::sin(phase * order++));
        // The phase is summed up step by step, so a bend changes the pitch without a jump in the
        // wave.
        phase += turn * frequency * (bend ? bend(double(i) / Wave::rate) : 1) / Wave::rate;
    }
    return wave;
}

std::function<double(double)> Swell(double frequency, double depth) {
    return [=](double time) { return 1 + depth * std::sin(turn * frequency * time); };
}

Wave& Wave::Add(const Wave& other, double level, double at) {
    // Adding the length first lets `at` be negative, down to one length before the beginning. In a
    // wave of 3 s, -1 s gives sample 44100, the place at 2 s. The remainder below folds whatever
    // is longer back onto the start.
    const auto start = size_t((at + Length()) * rate + 0.5);
    for (size_t i = 0; i < other.samples.size(); ++i)
        samples[(start + i) % samples.size()] += float(level * other.samples[i]);
    return *this;
}

Wave Wave::Shaped(const std::function<double(double)>& levelAtTime) const {
    Wave wave = *this;
    for (size_t i = 0; i < samples.size(); ++i) wave.samples[i] *= float(levelAtTime(double(i) / rate));
    return wave;
}

Wave Wave::Struck(double decay) const {
    // The short fade-in avoids a click, and the last quarter fades out because the decay itself
    // never reaches zero.
    return Shaped([decay](double time) { return std::exp(-time / decay); }).Faded(0.001, Length() / 4);
}

Wave Wave::Faded(double in, double out) const {
    // `in` and `out` must be above zero. Where the two slopes overlap, the lower one counts, so a
    // short wave may not reach its full level.
    return Shaped([&](double time) { return std::min({time / in, (Length() - time) / out, 1.0}); });
}

Wave Wave::LowPass(double frequency) const {
    // The share of the way to the input that each sample goes: about 0.157 for 600 Hz. Two such
    // steps in a row make the slope steeper.
    const double share = 1 - std::exp(-turn * frequency / rate);
    return Filtered(*this, [share, first = 0.0, second = 0.0](double in) mutable {
        first += share * (in - first);
        return second += share * (first - second);
    });
}

Wave Wave::Through(std::initializer_list<Resonance> resonances) const {
    Wave sum(Length());
    for (const auto& [frequency, sharpness, level] : resonances) {
        // A band-pass with a gain of 1 at its middle, so `level` alone sets the strength of a
        // resonance. Higher sharpness makes the band narrower. The frequency must lie below half
        // the rate, 11025 Hz.
        const double angle = turn * frequency / rate, width = std::sin(angle) / (2 * sharpness);
        const double gain = width / (1 + width), a1 = -2 * std::cos(angle) / (1 + width);
        const double a2 = (1 - width) / (1 + width);
        const auto bandPass = [=, z1 = 0.0, z2 = 0.0](double in) mutable {
            const double out = gain * in + z1;
            // `z1` has to take the old `z2` before that is replaced.
            z1 = z2 - a1 * out, z2 = -gain * in - a2 * out;
            return out;
        };
        sum.Add(Filtered(*this, bandPass), level);
    }
    return sum;
}

Wave Wave::AtLevel(double rms) const {
    double power = 0;
    for (const float sample : samples) power += sample * sample;
    return Wave(Length()).Add(*this, rms / std::sqrt(power / double(samples.size())));
}

Wave Wave::Driven(double amount) const {
    // The level before the bend decides how much is clipped: `tanh` leaves 0.2 nearly alone at
    // 0.197, but presses 2 down to 0.96.
    Wave wave = AtLevel(amount);
    for (float& sample : wave.samples) sample = std::tanh(sample);
    return wave;
}

void Wave::Save(const std::filesystem::path& file, double peak) const {
    Write(Wave(Length()).Add(*this, peak / GetPeak(*this)), file);
}

// The loop begins where the wave crosses zero, so that it starts without a click.
void Wave::SaveLoop(const std::filesystem::path& file, double rms) const {
    Wave wave = Driven(rms);
    const float offset = std::reduce(wave.samples.begin(), wave.samples.end()) / float(wave.samples.size());
    for (float& sample : wave.samples) sample -= offset;
    const auto nearestZero = std::ranges::min_element(wave.samples, {}, [](float v) { return std::fabs(v); });
    std::ranges::rotate(wave.samples, nearestZero);
    // `Save` scales to the peak that it gets. The wave's own peak keeps the level, and only a peak
    // above 0.99 is brought down to it.
    wave.Save(file, std::min(GetPeak(wave), 0.99f));
}
