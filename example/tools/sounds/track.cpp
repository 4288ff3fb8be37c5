// What is heard around a track: spectators, loudspeakers, the pits, the weather and the start lights.
#include <cmath>

#include "sounds.h"

namespace {

constexpr double crowdLength = 3;  // s

// Many voices, each on a vowel of its own. `pitch` in Hz.
Wave Crowd(int voices, double pitch, double callLength) {
    // Calls that run past the end of these 3 s come round to the beginning, so the crowd loops.
    Wave sound(crowdLength);
    for (int i = 0; i < voices; ++i) {
        // Calls last from half to one and a half times `callLength`: 0.22 s gives 0.11 to 0.33 s.
        // Dividing the glide by the length makes the pitch drift by at most a quarter over a call,
        // however long it is.
        const double length = callLength * (1 + 0.5 * Chance()), glide = 0.25 * Chance() / length;
        // Voices lie within 0.6 octaves of `pitch` on either side: 170 Hz gives about 112 to 258
        // Hz.
        const Wave call = Tone(length, pitch * std::exp2(0.6 * Chance()), {1, 0.7, 0.6, 0.5, 0.4, 0.3},
                               [glide](double time) { return 1 + glide * time; });
        // The place may be negative, down to -3 s, which `Add` counts back from the end of the
        // ring.
        sound.Add(call.Through({{600 + 250 * Chance(), 3, 1}, {1400 + 400 * Chance(), 4, 0.7}})
                      .Faded(length / 3, length / 2),
                  1, crowdLength * Chance());
    }
    // The voices are first brought to an rms of 1, so that the babble behind them keeps its
    // proportion for 30 voices as for 160.
    return sound.AtLevel(1).Add(Noise(crowdLength).Through({{650, 1.5, 1}, {1500, 2, 0.5}}).AtLevel(0.8));
}

void MakeCrowds(const std::filesystem::path& folder) {
    const Wave murmur = Crowd(160, 170, 0.22), boos = Crowd(30, 125, 1).LowPass(600);
    const Wave cheers =
        Crowd(40, 330, 0.9).Add(Crackle(crowdLength, 300).Through({{1900, 1.2, 1}}).AtLevel(0.6));
    for (const auto& [name, level] :
         {std::pair{"fans_light", 0.08}, {"fans_normal", 0.13}, {"fans_heavy", 0.16}}) {
        murmur.SaveLoop(folder / (name + std::string(".wav")), level);
        cheers.SaveLoop(folder / (name + std::string("_cheer.wav")), 1.5 * level);
        boos.SaveLoop(folder / (name + std::string("_bad.wav")), level);
    }
}

Wave Horn(double seconds, double frequency) {
    // The horn starts 12 % flat and rises to its pitch; after 0.04 s about 4.4 % are still
    // lacking.
    const auto takesBreath = [](double time) { return 1 - 0.12 * std::exp(-time / 0.04); };
    return Tone(seconds, frequency, {0.6, 1, 0.9, 0.7, 0.5, 0.4, 0.25}, takesBreath).Faded(0.02, 0.12);
}

// An announcement from several loudspeakers at several distances, with silence behind it.
Wave Announcement(const std::string& words) {
    const Wave voice = Speak(words, "en-gb", 150).Through({{1100, 0.9, 1}}).Driven(0.5);
    // The 5 s also leave room for the echoes at 0.17 and 0.39 s, which would otherwise come round
    // onto the first words.
    return Wave(voice.Length() + 5).Add(voice).Add(voice, 0.45, 0.17).Add(voice, 0.25, 0.39);
}

Wave Thunder(double seconds, double crack) {
    Wave roll = Noise(seconds).Through({{70, 0.7, 1}}).LowPass(250).AtLevel(1);
    // Two slow swells of random speed make the roll uneven. Their depths stay below 1, so the
    // level moves between 0.5 * 0.65 = 0.325 and 1.5 * 1.35 = 2.025 and never reaches silence.
    roll = roll.Shaped(Swell(1.1 + 0.4 * Chance(), 0.5)).Shaped(Swell(3.3 + Chance(), 0.35));
    // The crack dies with 0.25 s, long before the roll, whose decay is a third of the whole
    // length.
    roll.Add(Crackle(seconds, 1500).Through({{700, 0.6, 1}}).AtLevel(crack).Struck(0.25));
    return roll.Struck(seconds / 3).Driven(0.3).Faded(0.03, 0.5);
}

// Wheel guns and dropped tools in the garages.
Wave PitWork() {
    constexpr double length = 12;
    Wave sound = Noise(length).Through({{160, 0.7, 1}}).AtLevel(0.04);
    for (int i = 0; i < 9; ++i) {
        // The gun beats 34 to 50 times a second. A swell of depth 1 silences the noise between the
        // beats, while the whine of the motor goes on beneath it.
        const double hammering = 42 + 8 * Chance();
        Wave gun =
            Tone(0.5, 1300 + 300 * Chance(), {1, 0.4}, [](double time) { return 1 + time; }).AtLevel(0.25);
        gun.Add(Noise(0.5).Through({{1900, 3, 1}, {3800, 3, 1}}).AtLevel(0.4).Shaped(Swell(hammering, 1)));
        sound.Add(gun.Faded(0.02, 0.15), 0.4 + 0.3 * Chance(), length * Chance());
        // The second partial is no whole multiple of the first, which makes the dropped tool ring
        // like a metal bar.
        const double pitch = 1900 + 700 * Chance();
        sound.Add(Tone(0.4, pitch).Add(Tone(0.4, pitch * 2.76), 0.6).Struck(0.06), 0.15, length * Chance());
    }
    // The echo needs a copy to be added to, because `Add` changes its own wave and would read
    // samples that it has already raised.
    return Wave(sound).Add(sound, 0.3, 0.09).Faded(0.3, 0.3);
}

}  // namespace

void MakeTrackSounds(const std::filesystem::path& sounds) {
    const std::filesystem::path folder = sounds / "Ambient";
    MakeCrowds(folder);
    const char* const announcements[] = {"Welcome to the circuit.", "Please stay behind the fences.",
                                         "The paddock is open to visitors."};
    for (int i = 1; i <= 3; ++i) {
        const std::string ending = std::to_string(i) + ".wav";
        // Higher numbers are longer and deeper: 0.7 s at 465 Hz, 1 s at 410 Hz, 1.3 s at 355 Hz.
        Horn(0.4 + 0.3 * i, 520 - 55 * i).Save(folder / ("air_horns_" + ending), 0.45);
        Announcement(announcements[i - 1]).Save(folder / ("announcer_" + ending), 0.35);
        // The thunder grows from 3 to 4 s while its crack falls from 1.5 to 0.1, as if it were
        // farther away.
        Thunder(2.5 + 0.5 * i, 0.7 * (3 - i) + 0.1).Save(folder / ("thunder_" + ending));
    }
    Wave(1).Add(Horn(0.4, 740)).Add(Horn(0.4, 740), 1, 0.55).Save(folder / "pithorn.wav", 0.6);
    Tone(0.25, 990, {1, 0, 0.15}).Faded(0.005, 0.05).Save(folder / "startlight_red.wav", 0.7);
    Tone(0.7, 1320, {1, 0, 0.15}).Faded(0.005, 0.2).Save(folder / "startlight_greenGO.wav", 0.7);

    const auto rain = [](double drops, double hiss) {
        return Crackle(2, drops)
            .Through({{2600, 2, 1}, {5200, 2, 1}})
            .AtLevel(1)
            .Add(Noise(2).Through({{1800, 0.4, 1}}).AtLevel(hiss));
    };
    rain(250, 0.5).SaveLoop(folder / "light_rain.wav", 0.1);
    rain(2000, 1.5).SaveLoop(folder / "heavy_rain.wav");

    // The beat of the blades, and the turbine above it.
    Wave helicopter = Noise(1).Through({{140, 1, 1}, {450, 1, 0.5}}).Shaped(Swell(19, 0.95)).AtLevel(1);
    helicopter.Add(Tone(1, 2300), 0.05).SaveLoop(folder / "Copter_cam.wav", 0.1);

    const Wave shutter = Noise(0.04).Through({{2400, 3, 1}}).Struck(0.006);
    Wave(0.15).Add(shutter).Add(shutter, 0.7, 0.07).Save(folder / "screenshot.wav", 0.6);
    PitWork().Save(sounds / "Pit/pitSounds.mp3", 0.7);
}
