// The Wren's four-cylinder engine: a train of firing pulses through the resonances of exhaust and air box.
#include <cmath>

#include "sounds.h"

namespace {

constexpr double recordedSpeeds[] = {1600, 3200, 5200, 7600};  // RPM, as wren.sfx has them
constexpr double loopLength = 2.4;                             // s: whole cycles at every recorded speed

// No two cylinders are alike, and no two firings: that is what gives the growl below the firing note.
struct Cylinder {
    double strength, lateness;  // the lateness as a share of the time between two firings
};
constexpr Cylinder cylinders[] = {{1, 0}, {0.78, 0.035}, {0.92, -0.02}, {0.7, 0.05}};

// The pressure of each firing: a steep front, then a tail. `unevenness` 0 to 1.
Wave Firings(double seconds, double rpm, double unevenness) {
    Wave train(seconds);
    const double period = 30 / rpm, front = 0.00025, tail = period / 5;
    for (int i = 0; i < int(std::lround(seconds / period)); ++i) {
        const Cylinder& cylinder = cylinders[i % 4];
        const double start = (i + 1 + cylinder.lateness + 0.02 * unevenness * Chance()) * period;
        const double strength = cylinder.strength * (1 + unevenness * Chance());
        for (auto at = size_t(start * Wave::rate) + 1; double(at) < (start + 2 * period) * Wave::rate; ++at) {
            const double time = double(at) / Wave::rate - start;
            train.samples[at % train.samples.size()] +=
                float(strength * (1 - std::exp(-time / front)) * std::exp(-time / tail));
        }
    }
    return train;
}

// The gas hisses while it rushes out.
Wave WithRasp(Wave train, double amount) {
    for (float& sample : train.samples) sample *= float(1 + amount * Chance());
    return train;
}

Wave Exhaust(const Wave& train) {
    constexpr double echoTime = 0.0043;  // s along the pipe and back
    return Wave(train)
        .Add(train, -0.45, echoTime)
        .Through(
            {{125, 1.2, 1}, {310, 3, 1.3}, {640, 4, 1.8}, {1180, 4, 1.9}, {2300, 3, 1.5}, {3900, 2, 0.6}});
}

Wave AirBox(const Wave& train) {
    return train.Through({{95, 1.5, 1}, {230, 3, 1.4}, {470, 5, 1.5}, {900, 3, 1}});
}

Wave Engine(double seconds, double rpm, bool power, bool inside) {
    const Wave train = WithRasp(Firings(seconds, rpm, power ? 0.12 : 0.4), power ? 0.35 : 0.55);
    Wave sound = Exhaust(train)
                     .Driven(power ? 0.9 : 0.4)
                     .LowPass(!power   ? 2800
                              : inside ? 4000
                                       : 6000)
                     .AtLevel(1);
    if (inside) {
        sound.Add(AirBox(train).AtLevel(1), power ? 1.1 : 0.5);
        sound.Add(train.Through({{3100, 5, 1}, {4700, 5, 1}}).AtLevel(1), 0.09);  // the valves
    }
    return sound;
}

Wave Starter() {
    constexpr double compressions = 10;  // a second
    Wave sound = Tone(1, 190, {0.3, 0.5, 0.2, 0.6, 0.2, 0.3}, Swell(compressions, 0.14)).AtLevel(1);
    sound.Add(Noise(1).Through({{1700, 2, 1}}).AtLevel(0.4));
    return sound.Shaped(Swell(compressions, 0.45))
        .Add(AirBox(Firings(1, compressions * 30, 0.1)).AtLevel(0.7));
}

// The dogs of the gearbox: the lever, then the clack.
Wave Shift(double pitch) {
    const Wave clack =
        Noise(0.12).Through({{170 * pitch, 4, 4}, {880 * pitch, 12, 2}, {2500 * pitch, 15, 1}});
    return Wave(0.2).Add(clack.Struck(0.008), 0.4).Add(clack.Struck(0.022), 1, 0.045);
}

Wave Backfire(double delay) {
    const Wave bang = Exhaust(Noise(0.2)).LowPass(1800).Struck(0.018).Driven(0.6);
    return Wave(0.35).Add(bang).Add(bang, 0.45, delay);
}

}  // namespace

void MakeEngineSounds(const std::filesystem::path& folder) {
    for (const bool inside : {true, false})
        for (const bool power : {true, false})
            for (int number = 1; const double rpm : recordedSpeeds) {
                const std::string name =
                    std::string(inside ? "inside" : "outside") + (power ? "_power_" : "_coast_");
                Engine(loopLength, rpm, power, inside)
                    .SaveLoop(folder / (name + std::to_string(number++) + ".wav"), 0.33);
            }
    for (const int variant : {1, 2, 3}) {
        const std::string ending = std::to_string(variant) + ".wav";
        Shift(0.85 + 0.1 * variant).Save(folder / ("shift_" + ending));
        Backfire(0.04 * variant).Save(folder / ("backfire_" + ending));
    }
    Tone(0.5, 1100, {1, 0.35, 0.12}, Swell(16, 0.004)).Shaped(Swell(16, 0.15)).SaveLoop(folder / "whine.wav");
    Starter().SaveLoop(folder / "starter.wav");
    Engine(0.6, 2400, true, false).Faded(0.05, 0.5).Save(folder / "catching.wav");
    Exhaust(WithRasp(Firings(0.5, 720, 0.7), 1)).SaveLoop(folder / "misfire.wav");
}
