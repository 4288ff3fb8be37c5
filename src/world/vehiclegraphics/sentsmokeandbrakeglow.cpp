// Smoke, dust and brake glow in a few bytes, as other players and the replay get them.
#include "world/vehiclegraphics/vehiclefittings.h"

// Bytes 0-3: the wheels, the last one first. Bytes 4 and 5: their brakes, likewise. Byte 6: the exhaust.
const PackedGraphicsState& VehicleGraphics::PackState(const VehicleEffects& current) {
    const auto steps = [](float level, int most) {
        return level > 0 ? int(std::min(level, 1.f) * float(most) + 0.5f) : 0;
    };
    packedState = {};
    for (size_t i = 0; i < current.wheels.size(); ++i) {
        const VehicleEffects::Wheel& wheel = current.wheels[i];
        const size_t place = 3 - i;
        packedState[place] = uint8_t(steps(wheel.squeal, 7) | steps(wheel.skid, 7) << 3 |
                                     std::clamp(wheel.squealSteps / 8, 0, 3) << 6);
        packedState[4 + place / 2] |= uint8_t(steps(wheel.brakeGlow, 15) << place % 2 * 4);
    }
    const auto& [whiteSmoke, blackSmoke, flames] = current.exhaust;
    packedState[6] = uint8_t(steps(whiteSmoke, 3) | steps(blackSmoke, 7) << 2 | steps(flames, 7) << 5);
    return packedState;
}
