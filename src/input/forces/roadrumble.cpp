#include "input/forces/roadrumble.h"

#include <algorithm>
#include <cmath>

#include "input/controller.h"
#include "input/forces/effectplan.h"
#include "vehicle/vehicle.h"
#include "world/terrainmaterial.h"

namespace {

// `magnitude` and `offset` are fractions of the strength of steering effects.
RumbleWave MakeWave(float period, float magnitude, float offset) {
    constexpr float longest = 4e9f;
    const float strength = controller->steeringEffectsStrength;
    return {std::max(ToEffectLevel(strength * magnitude), 0), ToEffectLevel(strength * offset),
            uint32_t(std::llrint(std::min(period, longest)))};
}

double RelativeChange(double from, double to) { return std::fabs(from - to) / (from + to + 1); }

}  // namespace

WheelSurvey WheelSurvey::Of(const Vehicle& vehicle) {
    constexpr float pulls[] = {1, -1, 0.25f, -0.25f};
    WheelSurvey survey{.signature = 0};
    for (size_t i = 0; i < vehicle.wheels.size(); ++i) {
        const VehicleWheelState& wheel = vehicle.wheels[i];
        if (i < 2 && vehicle.partStates[i] == 0)
            survey.frontSpin = std::max(survey.frontSpin, std::fabs(wheel.spinSpeed));
        const int32_t kind = wheel.surface ? wheel.surface->roadSound : int32_t(TerrainMaterial::dry);
        survey.signature += kind;
        survey.rough |= kind == TerrainMaterial::dirt || kind == TerrainMaterial::gravel;
        if (kind == TerrainMaterial::rumble) survey.rumble = true, survey.pull += pulls[i];
    }
    return survey;
}

std::optional<RumbleWave> RumbleWave::Of(const WheelSurvey& wheels) {
    const bool felt = wheels.rumble || (wheels.rough && IsGamepadMode());
    if (!felt) return {};
    constexpr float ribAngle = 7853981.5f;  // microradians that a wheel turns between two ribs of a kerb
    constexpr float slowest = 2e6f;         // microseconds: a wave with a longer period is not played
    constexpr RumbleWave silent{0, 0, 1'000'000};
    if (wheels.frontSpin == 0) return silent;

    const float period = ribAngle / wheels.frontSpin, size = controller->rumbleStripMagnitude;
    if (!IsGamepadMode())
        return period > slowest
                   ? silent
                   : MakeWave(period, size, controller->rumbleStripPullFactor * size * wheels.pull);
    const float level = size * wheels.GetPadLevel();
    if (wheels.rumble) return MakeWave(wheels.GetPadLevel() * 10000, 0, level);
    return MakeWave(2 * period, 0.75f * 0.8f * level, 0.8f * level);
}

bool RumbleWave::IsFeltBeside(const RumbleWave& playing) const {
    const double threshold = double(controller->rumbleStripUpdateThresh) / 2;
    return RelativeChange(playing.period, period) > threshold ||
           RelativeChange(playing.magnitude, magnitude) > threshold;
}
