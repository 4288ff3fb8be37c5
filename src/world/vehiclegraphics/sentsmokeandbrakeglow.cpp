/*
 * Turns the visible effects of a vehicle into a few bytes for an event, and back. PackState rounds
 * each level to a few steps and PostGraphicsState queues the bytes; on the way in,
 * ReadGraphicsState checks and copies them before UnpackGraphicsState makes levels of them again.
 * Packing and unpacking must agree on the place of each bit, so a change to one needs the same
 * change in the other.
 */
#include "world/vehiclegraphics/sentsmokeandbrakeglow.h"

#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"

namespace {

constexpr int shortForm = 6;  // bytes that are sent while the exhaust shows nothing

}  // namespace

// Bytes 0 to 3: the wheels, from wheel 3 down to wheel 0. Bytes 4 and 5: their brakes, in the same order.
// Byte 6: the exhaust.
const PackedGraphicsState& VehicleGraphics::PackState(const VehicleEffects& current) {
    // Rounds to the nearest step and caps at the top: with most = 7, a level of 0.5 gives 4 and a
    // level of 1.5 gives 7.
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

void UnpackGraphicsState(const PackedGraphicsState& packed, VehicleEffects& effects) {
    const int glow = packed[4] | packed[5] << 8, engine = packed[6];
    for (size_t i = 0; i < effects.wheels.size(); ++i) {
        VehicleEffects::Wheel& wheel = effects.wheels[i];
        const int bits = packed[3 - i];
        wheel.skid = float(bits >> 3 & 7) / 7;
        wheel.squeal = float(bits & 7) / 7;
        // The top two bits come back as 0, 8, 16 or 24: 19 steps were packed as 2 and return as
        // 16.
        wheel.squealSteps = bits >> 3 & ~7;
        // Wheel 0 sits in the top four bits and wheel 3 in the lowest, as the packing ran
        // backwards.
        wheel.brakeGlow = float(glow >> (12 - 4 * i) & 15) / 15;
    }
    effects.exhaust = {float(engine & 3) / 3, float(engine >> 2 & 7) / 7, float(engine >> 5) / 7};
}

void PostGraphicsState(const PackedGraphicsState& packed, int slot, float now) {
    const bool isShort =
        std::all_of(packed.begin() + shortForm, packed.end(), [](uint8_t byte) { return byte == 0; });
    const EventHandle event = eventQueues->stepB.AddEvent();
    event->Init(Delivery::repeated, EventCategory::vfx, now, VfxEvent::Terrain,
                isShort ? shortForm : int(packed.size()), slot);
    std::ranges::copy(packed, event->payload.begin());
}

bool ReadGraphicsState(const GameEvent& event, PackedGraphicsState& packed) {
    if (event.payloadLength != shortForm && event.payloadLength != packed.size()) return false;
    std::copy_n(event.payload.begin(), event.payloadLength, packed.begin());
    // The short form says nothing of the exhaust, so its byte is cleared here, or smoke from an
    // earlier event could stay in `packed`.
    if (event.payloadLength == shortForm)
        for (const size_t i : {6, 8, 9, 10, 11}) packed[i] = 0;
    return true;
}
