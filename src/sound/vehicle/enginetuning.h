// For makers of mods: left Ctrl and Y hold the viewed car's engine at one speed, so that the natural speed of
// each sample can be tuned by ear. The outcome goes to "engine.sfx".
#pragma once

#include "sound/vehiclesound.h"

class EngineTuning {
  public:
    // True while the tuning is on: this function has then played the engine, and the caller must not.
    bool HandleTuning(EngineBank& bank, const EngineVoicing& voicing);
    void SaveNowAndThen(const VehicleSound& sound);

  private:
    void TuneRevRanges(EngineBank& bank, const EngineVoicing& voicing);
    void ShowState(const RevRange& range) const;

    bool on = false, keysHeld = false;
    EngineBank::Load load = EngineBank::power;
    int32_t rpm = 8000;
    size_t selected = 0;
    uint32_t frames = 0;
};

inline EngineTuning engineTuning;
