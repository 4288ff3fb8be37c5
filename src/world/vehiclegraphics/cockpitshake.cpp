#include "world/vehiclegraphics/cockpitshake.h"

#include "foundation/units.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "vehicle/vehicle.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/vehiclefittings.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

Shake GetShake(size_t firstPhase, float offsetSize, float rotationSize) {
    const auto swing = [](size_t first) {
        const auto& phases = specialFX->vibrationPhases;
        return Vec3(std::sin(phases[first]), std::sin(phases[first + 1]), std::sin(phases[first + 2]));
    };
    return {swing(firstPhase) * offsetSize, swing(firstPhase + 3) * rotationSize};
}

}  // namespace

// The shaking that the road causes, and every knock.
Shake GetCockpitShake(const VehicleGraphics& graphics) {
    constexpr float hardest = 100;  // m/s2; a crash must not throw the eye out of the car
    const float acceleration = std::fmin(graphics.fittings->acceleration.Length(), hardest);
    const float size = acceleration * acceleration * graphics.fittings->info.vibrationMagnitude;
    return GetShake(0, size * playerFile->cockpitVibrationMult1, size * playerFile->cockpitVibrationMult2);
}

// The shaking that the engine causes under load: a fifth of a millimetre at 7000 rpm.
Shake GetCarVibration(const VehicleGraphics& graphics) {
    constexpr float perRpm = 0.03e-6f;
    const float size = graphics.engineSpeed * rpmPerRadPerSecF * graphics.fittings->throttle * perRpm;
    return GetShake(6, size * playerFile->carVibrationMult1, size * playerFile->carVibrationMult2);
}

Vec3 GetSeatedEye(const VehicleGraphics& graphics) {
    return graphics.eyePoint + graphics.fittings->head.position +
           Vec3(0, playerFile->seatAdjustmentUp, playerFile->seatAdjustmentAft);
}

void SpecialFX::AdvanceVibrations(float step) {
    // The axes swing at different rates, so that they never move together.
    constexpr float detuning[] = {1, 1.215f, 1.41f, 1.215f, 1, 1.41f};
    constexpr float largestPhase = 64;
    const VehicleSlot* viewed = dynMan->GetViewedSlot();
    const float engine = viewed ? viewed->vehicle->graphics->engineSpeed : 0;
    const float rates[] = {playerFile->cockpitVibrationFreq1, playerFile->cockpitVibrationFreq2, engine,
                           engine};
    for (size_t i = 0; i < vibrationPhases.size(); ++i) {
        float& phase = vibrationPhases[i];
        phase += rates[i / 3] * step * detuning[i % std::size(detuning)];
        if (phase > largestPhase) phase = std::fmod(phase, 2 * std::numbers::pi_v<float>);
        if (!std::isfinite(phase)) phase = 0;
    }
}
