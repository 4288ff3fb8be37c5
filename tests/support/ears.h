// Hears what the sound system plays, through the output's loopback device. Make it before the components.
#pragma once

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <string>
#include <vector>

#include "sound/mixer/mixer.h"

// A stretch of stereo sound and its measurements. Samples alternate left and right, so frame 3
// lies at 6 and 7. The measures need at least one frame: they divide by the count or take an
// extreme.
struct Heard {
    static constexpr int rate = 44100;  // Hz
    enum Ear { left, right };
    std::vector<float> stereo;

    size_t Frames() const { return stereo.size() / 2; }
    float At(size_t frame, Ear ear) const { return stereo[2 * frame + ear]; }
    void Append(const Heard& more) { stereo.insert(stereo.end(), more.stereo.begin(), more.stereo.end()); }

    double Level(Ear ear = left) const {  // root of the mean square
        double sum = 0;
        for (size_t i = 0; i < Frames(); ++i) sum += At(i, ear) * At(i, ear);
        return std::sqrt(sum / double(Frames()));
    }
    float Peak() const { return std::max(std::ranges::max(stereo), -std::ranges::min(stereo)); }
    float LargestStep() const {
        float largest = 0;
        // Two places back is the previous sample of the same ear, so a difference between the ears
        // does not count as a step.
        for (size_t i = 2; i < stereo.size(); ++i)
            largest = std::max(largest, std::fabs(stereo[i] - stereo[i - 2]));
        return largest;
    }
    double Amplitude(double frequency, Ear ear = left) const {
        constexpr double turn = 2 * std::numbers::pi;
        std::complex<double> sum;
        // Turns the samples against the wanted frequency. The cosine window fades both ends, which
        // keeps tones without a whole number of periods from leaking, and it averages 1, so a sine
        // of amplitude 0.5 still gives about 0.5.
        for (size_t i = 0; i < Frames(); ++i)
            sum += std::polar(1.0, turn * frequency * double(i) / rate) * double(At(i, ear)) *
                   (1 - std::cos(turn * double(i) / double(Frames())));
        return 2 * std::abs(sum) / double(Frames());
    }
    double Loudest(double from, double to) const {  // Hz, to half a per cent
        double best = from, most = 0;
        // `from` must be above 0, or the product never grows. From 1000 to 2000 Hz this tries 139
        // frequencies on the left ear; silence returns `from`.
        for (double frequency = from; frequency < to; frequency *= 1.005)
            if (const double amplitude = Amplitude(frequency); amplitude > most)
                best = frequency, most = amplitude;
        return best;
    }
};

struct Ears {
    // `DataRoot` sets `noSound` from this value when it is made, so setting it later would leave
    // the sound off.
    Ears() { platform::AudioOutput::loopback = 2; }
    ~Ears() { platform::AudioOutput::loopback = 0; }

    static Heard Hear(double seconds) {
        Heard heard{std::vector<float>(2 * size_t(seconds * Heard::rate))};
        GetSoundSystem().GetOutput()->Render(heard.stereo);
        return heard;
    }
    // Hears what follows once changes of volume have taken effect.
    static Heard HearSettled(double seconds = 0.1) {
        Hear(0.04);
        return Hear(seconds);
    }
};

// A sound file with a tone of amplitude 0.5 on each channel.
inline std::string ToneFile(std::vector<double> frequencies, double seconds = 0.5) {
    constexpr uint32_t rate = 22050;
    const auto frames = uint32_t(seconds * rate), channels = uint32_t(frequencies.size());
    std::string file;
    const auto put = [&file](uint32_t value, int bytes) {
        for (int i = 0; i < bytes; ++i) file += char(value >> (8 * i));
    };
    // The size after "RIFF" leaves out the first 8 bytes. Two tones of 0.5 s have 11025 frames,
    // thus 44100 bytes of samples and 44136 here.
    file += "RIFF", put(36 + 2 * channels * frames, 4), file += "WAVEfmt ", put(16, 4), put(1, 2),
        put(channels, 2);
    put(rate, 4), put(2 * channels * rate, 4), put(2 * channels, 2), put(16, 2);
    file += "data", put(2 * channels * frames, 4);
    // 16384 is half of the 16-bit range. Negative samples wrap in uint32_t, and their low two
    // bytes are the right two's complement.
    for (uint32_t i = 0; i < frames; ++i)
        for (const double frequency : frequencies)
            put(uint32_t(std::lround(16384 * std::sin(2 * std::numbers::pi * frequency * i / rate))), 2);
    return file;
}

inline size_t CountOf(const std::string& text, std::string_view part) {
    size_t count = 0;
    // Going on by one character counts overlapping finds too: "aa" is twice in "aaa".
    for (size_t at = text.find(part); at != std::string::npos; at = text.find(part, at + 1)) ++count;
    return count;
}
