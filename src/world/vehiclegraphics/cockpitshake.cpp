#include "world/vehiclegraphics/cockpitshake.h"

#include "foundation/units.h"
#include "game/settings/plrfile.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/vehiclefittings.h"

namespace {

Shake GetShake(size_t firstPhase, float offsetSize, float rotationSize) {
    const auto swing = [](size_t first) {
        const auto& phases = specialFX->vibrationPhases;
        return Vec3(std::sin(phases[first]), std::sin(phases[first + 1]), std::sin(phases[first + 2]));
    };
    return {swing(firstPhase) * offsetSize, swing(firstPhase + 3) * rotationSize};
}

}  // namespace

// The road's, and that of every knock.
Shake GetCockpitShake(const VehicleGraphics& graphics) {
    constexpr float hardest = 100;  // m/s2; a crash must not throw the eye out of the car
    const float acceleration = std::fmin(graphics.fittings->acceleration.Length(), hardest);
    const float size = acceleration * acceleration * graphics.fittings->info.vibrationMagnitude;
    return GetShake(0, size * playerFile->cockpitVibrationMult1, size * playerFile->cockpitVibrationMult2);
}

// The engine's, under load: a fifth of a millimetre at 7000 rpm.
Shake GetCarVibration(const VehicleGraphics& graphics) {
    constexpr float perRpm = 0.03e-6f;
    const float size = graphics.engineSpeed * rpmPerRadPerSecF * graphics.fittings->throttle * perRpm;
    return GetShake(6, size * playerFile->carVibrationMult1, size * playerFile->carVibrationMult2);
}

Vec3 GetSeatedEye(const VehicleGraphics& graphics) {
    return graphics.eyePoint + graphics.fittings->head.position +
           Vec3(0, playerFile->seatAdjustmentUp, playerFile->seatAdjustmentAft);
}
