// The sounds that every track has: rain, thunder and the start lights.
#pragma once

#include <vector>

#include "sound/soundsystem.h"

class StockSounds {
  public:
    StockSounds();  // loads the sounds; the ambient folders must be open

    void UpdateRain(float density);  // 0 to 1
    void PlayThunder(float volume);
    void PlayStartLight(int lightsLeft);

  private:
    SoundPointer lightRain, heavyRain, redLight, greenLight;
    std::vector<SoundPointer> thunder;
};
