#include "collision/objects/impactsounds.h"

#include "game/dynman.h"
#include "sound/vehicle/soundslots.h"
#include "vehicle/vehicle.h"

void ImpactSounds::Add(const VehicleSlot& slot, int32_t sound, float impulse) {
    Impact& impact = impacts[size_t(slot.index)];
    impact.impulse += impulse;
    if (impulse > impact.largest) impact.largest = impulse, impact.sound = sound;
}

void ImpactSounds::Post(double now) {
    constexpr float hardest = 8000, hardestOnCone = 60;  // N s
    constexpr float softest = 0.2f;   // of the greatest force; a car that leans on a wall stays below
    constexpr double ringing = 0.25;  // s after an impact in which only a much harder one is heard
    constexpr int priority = 2, grades = 5;
    for (size_t i = 0; i < impacts.size(); ++i) {
        if (impacts[i].impulse == 0) continue;
        const auto [impulse, largest, sound] = std::exchange(impacts[i], {});
        const float force =
            std::min(std::sqrt(impulse / (sound == SoundSlot::hitCone ? hardestOnCone : hardest)), 1.f);
        const bool drowned =
            std::fabs(now - lastHeard[i].time) < ringing && force < 1.5f * lastHeard[i].force;
        if (!(force >= softest) || drowned) continue;
        lastHeard[i] = {now, force};
        const bool graded = sound == SoundSlot::hitWall || sound == SoundSlot::hitOtherCar;
        const int grade = graded ? int((force - softest) / (1 - softest) * (grades - 1) + 0.5f) : 0;
        dynMan->slots[i].vehicle->PostSoundEvent(priority, (1 + force) / 2, uint8_t(sound + grade), 1);
    }
}
