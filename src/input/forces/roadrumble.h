// The shaking that kerbs and loose ground add to the steering force.
#pragma once

#include <cstdint>
#include <optional>

class Vehicle;

// What a car's wheels roll on in one step.
struct WheelSurvey {
    float frontSpin = 0;  // rad/s, of the faster front wheel
    bool rumble = false, rough = false;
    float pull = 0;          // of kerbs on the steering; positive when the kerb is under the left wheels
    int32_t signature = -1;  // the sum of the wheels' surfaces: changes when one wheel meets another surface

    [[nodiscard]] static WheelSurvey Of(const Vehicle& vehicle);
    float GetPadLevel() const { return frontSpin / 300; }
};

struct RumbleWave {
    int32_t magnitude = 0, offset = 0;  // effect levels
    uint32_t period = 0;                // microseconds

    [[nodiscard]] static std::optional<RumbleWave> Of(const WheelSurvey& wheels);  // none on a smooth road
    bool IsFeltBeside(const RumbleWave& playing) const;
};
