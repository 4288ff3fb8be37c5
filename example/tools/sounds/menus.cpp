// The menus' signals and their music.
#include <cmath>

#include "sounds.h"

namespace {

// Notes are counted in semitones from 440 Hz, so 12 is 880 Hz and -12 is 220. Signals are chimes
// set a fixed time apart; the music lays held tones, bass, drums and chimes on a grid of eighths
// and mixes them into one wave.
double Pitch(int semitonesFromA) { return 440 * std::exp2(semitonesFromA / 12.0); }

Wave Chime(int note, double seconds) {
    return Tone(seconds, Pitch(note), {1, 0.3, 0.1, 0.05}).Struck(seconds / 4);
}

Wave Signal(std::initializer_list<int> notes) {
    constexpr double spacing = 0.09, ring = 0.3;  // s
    // Room for the last chime to ring out: four notes make 0.66 s, and the last ends at 0.57.
    Wave sound(spacing * double(notes.size()) + ring);
    for (int i = 0; const int note : notes) sound.Add(Chime(note, ring), 1, spacing * i++);
    return sound;
}

// Eight bars in A minor: a bass that drives, chords that are held, and bells on top.
Wave Piece() {
    constexpr double eighth = 0.27, bar = 8 * eighth;  // s
    constexpr int chords[][3] = {{-12, -9, -5}, {-16, -12, -9}, {-9, -5, -2},   {-14, -10, -7},
                                 {-12, -9, -5}, {-16, -12, -9}, {-14, -10, -7}, {-17, -13, -10}};
    // Which of the chord's three notes the bell plays on each eighth.
    constexpr int figure[] = {0, 2, 1, 2, 0, 1, 2, 1};
    const Wave kick =
        Tone(0.2, 50, {1}, [](double time) { return 1 + 1.5 * std::exp(-time / 0.02); }).Struck(0.07);
    const Wave hat = Noise(0.06).Through({{7500, 2, 1}}).Struck(0.015);

    // The two extra seconds hold the closing chimes. The bells have a wave of their own so that
    // they alone get the echo.
    Wave band(bar * std::size(chords) + 2), bells(band.Length());
    for (double start = 0; const auto& chord : chords) {
        for (const int note : chord)
            band.Add(Tone(bar + 0.2, Pitch(note), {1, 0.3, 0.15}, Swell(5, 0.002)).Faded(0.3, 0.4), 0.09,
                     start);
        for (int i = 0; i < 8; ++i) {
            const double at = start + i * eighth;
            band.Add(Tone(eighth, Pitch(chord[0] - 12), {1, 0.5, 0.25, 0.1}).Struck(0.16), 0.3, at);
            band.Add(i % 2 == 0 ? kick : hat, 0.45, at);
            // The fourth bell of each bar leaps an octave above the others.
            bells.Add(Chime(chord[figure[i]] + (i == 3 ? 24 : 12), 0.7), 0.17, at);
        }
        start += bar;
    }
    // After the last bar the first chord returns, which brings the piece home.
    for (const int note : chords[0]) bells.Add(Chime(note + 12, 1.2), 0.15, bar * std::size(chords));
    // The echo follows three eighths later, 0.81 s, and so stays on the beat.
    return band.Add(bells).Add(bells, 0.3, 3 * eighth).Faded(0.01, 0.3);
}

}  // namespace

void MakeMenuSounds(const std::filesystem::path& sounds) {
    Signal({3, 7, 10, 15}).Save(sounds / "Options/welcome.wav", 0.5);
    Signal({3, 10}).Save(sounds / "Options/playerJoined.wav", 0.5);
    Signal({10, 3}).Save(sounds / "Options/playerLeft.wav", 0.5);
    Signal({15}).Save(sounds / "Options/chatMessageIn.wav", 0.4);
    Signal({12, 12, 12}).Save(sounds / "alert.wav", 0.6);
    Signal({26, 31}).Save(sounds / "CoinDrop.wav", 0.4);
    for (const char* file : {"click.wav", "../Options/UIDATA/click.wav"})
        Tone(0.04, 1400, {1, 0.3}).Struck(0.007).Save(sounds / file, 0.4);
}

void MakeMusic(const std::filesystem::path& folder) { Piece().Save(folder / "paddock.mp3", 0.85); }
