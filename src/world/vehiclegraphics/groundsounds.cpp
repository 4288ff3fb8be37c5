// The sounds of tyres that roll and slide without a simulation: those of other players' cars, and of all cars
// in a replay.
#include "game/vehicleslot.h"
#include "sound/vehiclesound.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/groundunder.h"
#include "world/vehiclegraphics/vehiclefittings.h"

// Turns the wheels' skid and the vehicle's speed into tyre noise, picking the effects from the
// surface that FindGroundUnder gives below each hub. The wheels share one VehicleSound, so an
// effect is triggered just when its volume beats the one already reported for it; a quieter wheel
// on the same surface changes nothing.
void PlayGroundSounds(const VehicleGraphics& graphics) {
    VehicleSound& sound = *graphics.slot->vehicle->sound;
    const auto play = [&](int32_t effect, int priority, float volume, float pitch) {
        constexpr int32_t lastEffect = 73;
        if (effect <= lastEffect && volume > 0.01f && volume > sound.GetEffectVolume(effect))
            sound.TriggerEffect(effect, priority, volume, pitch);
    };
    const float speed = graphics.velocity.Length();
    for (size_t i = 0; i < graphics.wheels.size(); ++i) {
        const WheelGraphics& wheel = graphics.wheels[i];
        const Vec3 hub = graphics.ToWorld(wheel.tyre.position);
        const GroundUnder ground = FindGroundUnder(hub, tyreRange);
        if (!ground.surface) continue;
        const float gap = hub.y - wheel.tyreBounds.maximum.y - ground.height;
        // Fades the noise as the tyre lifts: a gap of 0.05 m gives 0, a gap of 0 gives 0.5, and
        // 0.05 m of overlap gives the full 1.
        const float contact = std::clamp((0.05f - gap) * 10, 0.f, 1.f);
        play(ground.surface->secondSound, 2, graphics.effects.wheels[i].skid * std::min(speed, 1.f) * contact,
             1);
        play(ground.surface->roadSound, 1, std::min(speed, 32.f) * contact / 64, speed / 256 + 0.8f);
    }
}
