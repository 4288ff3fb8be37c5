// What all cars sound like: tyres, wind, impacts and switches.
#include "sounds.h"

namespace {

// Rubber that sticks and slips: narrow bands that waver.
Wave Squeal(double frequency, double sharpness) {
    // Both rates make whole cycles in the one second of the loop, so the pitch is the same at its
    // end as at its start.
    const auto waver = [](double time) { return Swell(7, 0.012)(time) * Swell(17, 0.008)(time); };
    Wave bands = Noise(1).Through(
        {{frequency, sharpness, 1}, {frequency * 1.47, sharpness, 0.4}, {frequency * 2.02, sharpness, 0.35}});
    // The bands are brought to a known level first, so that the shares added to them hold. The
    // tone's share grows with sharpness: 0.23 at 14, which leaves mostly noise, and 1 at 60.
    return bands.AtLevel(1)
        .Add(Tone(1, frequency, {1, 0.35, 0.12}, waver), sharpness / 60)
        .Add(Noise(1).Through({{450, 0.8, 1}}).AtLevel(0.3));
}

// Ends at level 1, which lets callers choose the share of whatever they add.
Wave Rumble(double seconds, double below) {
    return Noise(seconds).Through({{below, 0.6, 1}}).LowPass(below * 3).AtLevel(1);
}

Wave Kerb() {
    constexpr int ribs = 48;  // a second
    Wave sound(0.5);
    // Half a second holds 24 blows, the last at 23/48 s, so the loop's next start falls on the
    // beat.
    for (int i = 0; i < ribs / 2; ++i)
        sound.Add(Tone(0.04, 105, {1, 0.7, 0.4, 0.3}).Add(Noise(0.04), 0.25).Struck(0.007),
                  1 + 0.15 * Chance(), double(i) / ribs);
    return sound;
}

// Drops on a helmet and on bodywork.
Wave Patter(double drops) { return Crackle(2, drops).Through({{380, 5, 1}, {760, 7, 0.8}, {1700, 4, 0.5}}); }

// A thud, bodywork that rings at `pitch`, and for a hard one the bits that fly.
Wave Impact(double force, double pitch) {
    // Force lengthens the sound, slows its decay and raises the drive: 0.4 s at a force of 0.2,
    // 0.8 s at 1.
    const double length = 0.3 + 0.5 * force;
    Wave sound = Tone(length, 70, {1, 0.4}).Struck(0.04 + 0.07 * force);
    const Wave panels =
        Noise(length).Through({{pitch, 9, 1}, {pitch * 2.3, 14, 0.8}, {pitch * 4.7, 12, 0.6}});
    sound.Add(panels.AtLevel(0.7).Struck(0.02 + 0.08 * force));
    sound.Add(Crackle(length, 500).Through({{2600, 1.5, 1}}).AtLevel(0.3 * force).Struck(0.2));
    return sound.Driven(0.15 + 0.2 * force).Faded(0.001, 0.1);
}

}  // namespace

void MakeCarSounds(const std::filesystem::path& folder) {
    Squeal(720, 14).SaveLoop(folder / "scrub.wav");
    Squeal(980, 60).SaveLoop(folder / "skid.wav", 0.3);
    Rumble(1, 130).SaveLoop(folder / "road.wav");
    Noise(1).Through({{3200, 0.7, 1}}).SaveLoop(folder / "wet.wav");
    Rumble(1, 85)
        .Add(Crackle(1, 900).Through({{1800, 0.8, 1}}).AtLevel(0.4))
        .SaveLoop(folder / "grass.wav", 0.3);
    Rumble(1, 160)
        .Add(Crackle(1, 500).Through({{1300, 4, 1}, {2900, 5, 1}, {4800, 4, 0.7}}).AtLevel(1.3))
        .SaveLoop(folder / "gravel.wav", 0.3);
    Kerb().SaveLoop(folder / "kerb.wav", 0.45);
    // Two seconds, because a swell of 1.5 a second then makes three whole cycles and the loop
    // closes.
    Rumble(2, 380).Shaped(Swell(1.5, 0.15)).Shaped(Swell(9, 0.12)).SaveLoop(folder / "wind.wav", 0.3);
    Noise(0.5).Through({{2900, 90, 1}, {4400, 90, 0.5}}).SaveLoop(folder / "brakes.wav");
    // The crackle goes in before the bands, so its clicks ring at the same pitches as the noise.
    Noise(1)
        .Add(Crackle(1, 200), 12)
        .Through({{600, 3, 1}, {1900, 12, 1.5}, {3700, 10, 1.2}})
        .SaveLoop(folder / "scrape.wav", 0.3);

    Patter(60).SaveLoop(folder / "patter.wav", 0.12);
    Patter(500).SaveLoop(folder / "drumming.wav");

    constexpr int forces = 5;
    // Counting from 1 gives forces of 0.2 to 1 and never a silent 0. Harder hits ring lower: the
    // wall falls from 480 to 320 Hz, the car from 280 to 200.
    for (int i = 1; i <= forces; ++i) {
        const double force = double(i) / forces;
        Impact(force, 520 - 200 * force).Save(folder / ("hit_wall_" + std::to_string(i) + ".wav"));
        Impact(0.7 * force, 300 - 100 * force).Save(folder / ("hit_car_" + std::to_string(i) + ".wav"));
    }
    Noise(0.2).Through({{240, 10, 1}, {610, 8, 0.5}}).Struck(0.03).Save(folder / "hit_cone.wav");

    Tone(0.08, 1760).Faded(0.004, 0.03).Save(folder / "switch.wav", 0.5);
    Rumble(1, 110).Add(Crackle(1, 60).Through({{2200, 1, 1}}).AtLevel(0.6)).SaveLoop(folder / "fire.wav");
    Tone(0.5, 420, {1, 0.8, 0.7, 0.5, 0.4})
        .Add(Tone(0.5, 500, {1, 0.8, 0.7, 0.5}))
        .SaveLoop(folder / "Horn.wav", 0.3);
    // A quarter of a second holds 60 cycles of the tone and 3 of the swell, so both close with the
    // loop.
    Tone(0.25, 240, {1, 0.3, 0.6, 0.2, 0.4}, Swell(12, 0.02)).SaveLoop(folder / "motor.wav");
}
