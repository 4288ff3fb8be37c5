// A small kit for making sounds. Time is a ring: what is mixed in past the end, or rings on past it, comes
// round to the beginning. So whatever is made of steady parts loops without a seam.
#pragma once

#include <filesystem>
#include <functional>
#include <initializer_list>
#include <vector>

struct Resonance {
    double frequency, sharpness, level;  // Hz, Q, factor
};

struct Wave {
    static constexpr int rate = 22050;  // Hz, as the speech has it
    std::vector<float> samples;

    explicit Wave(double seconds) : samples(size_t(seconds * rate + 0.5)) {}
    double Length() const { return double(samples.size()) / rate; }

    Wave& Add(const Wave& other, double level = 1, double at = 0);  // `at` in s
    [[nodiscard]] Wave Shaped(const std::function<double(double)>& levelAtTime) const;
    [[nodiscard]] Wave Struck(double decay) const;  // dies away: `decay` is the time to a third, in s
    [[nodiscard]] Wave Faded(double in, double out) const;
    [[nodiscard]] Wave LowPass(double frequency) const;
    [[nodiscard]] Wave Through(std::initializer_list<Resonance> resonances) const;
    [[nodiscard]] Wave Driven(double amount) const;  // softly clipped
    [[nodiscard]] Wave AtLevel(double rms) const;

    // The name's ending chooses the format.
    void Save(const std::filesystem::path& file, double peak = 0.9) const;
    void SaveLoop(const std::filesystem::path& file, double rms = 0.2) const;
};

double Chance();  // -1 to 1, the same in every run
Wave Noise(double seconds);
Wave Crackle(double seconds, double perSecond);  // single ticks
// Harmonics with these levels; `bend` gives the pitch's factor at a time.
Wave Tone(double seconds, double frequency, std::initializer_list<double> harmonics = {1},
          const std::function<double(double)>& bend = {});
std::function<double(double)> Swell(double frequency, double depth);  // swings around 1
