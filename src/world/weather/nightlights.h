// What the light of day switches in the track's scene: lamps, lightning, and scenery for day or night.
// Main thread.
#pragma once

#include <optional>

class Scene;
class WeatherGfx;

// The lights named "NIGHTLIGHT...", with their instances "NIGHTLIGHT...GLOW". They come on one after another,
// flickering, and go off one after another.
class NightLights {
  public:
    void Update(Scene& scene, bool dark, double time);

  private:
    std::optional<bool> on;   // whether all lamps are on; unknown at first
    double changeTime = -64;  // s; so long ago that a session begins with the lights as they should be
};

// The lights named "LIGHTNING...", lit for one frame.
class LightningLights {
  public:
    void Flash(float newLevel) { level = newLevel; }
    void Update(Scene& scene);

  private:
    static constexpr float goingOut = -1;
    float level = goingOut;  // above 0: to be lit; 0: nothing to do
};

// Scenery that belongs to the day or the night, and materials with "NIGHT_" in their name, which glow once
// the sun has set.
class DayNightSwitch {
  public:
    void Restart(const WeatherGfx& gfx);
    void Update(const WeatherGfx& gfx);

  private:
    void Apply() const;
    bool night = false;
    int materials = 0;  // how many there were when they were switched: a vehicle that joins brings more
};
