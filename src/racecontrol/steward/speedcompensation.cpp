// Speed compensation, which the player may switch on: those in front are slowed and those behind helped
// along.
#include <algorithm>
#include <cmath>

#include "game/events/raceevents.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"

namespace {

// How far a vehicle has come since the start, in m.
float GetRaceDistance(const VehicleSlot& slot) {
    const VehicleScoring& score = *slot.scoring;
    const int32_t laps = score.laps >= 1 ? score.laps : score.lapTiming != lapNotTimed ? 0 : -1;
    return float(laps) * field::LapLength() + score.lapDistance;
}

}  // namespace

// Sends everybody how much each vehicle is slowed or helped. That grows with the distances between them, up
// to the range that the player has set.
void Steward::PostSpeedCompensation() {
    constexpr float perStrength = 25.4f, neutral = 128, largestFraction = 2;
    const int32_t strength = playerFile->Current().speedCompensation;
    const int count = dynMan->GetActiveCount();
    if (strength < 1 || count < 2 || field::Now() - standings.lastSpeedCompensation < 1) return;
    standings.lastSpeedCompensation = field::Now();

    float range = playerFile->speedCompensationRange;
    if (range <= largestFraction) range = std::max(1.0f, range * field::LapLength());
    const float first = GetRaceDistance(GetLeader());
    const float spread = first - GetRaceDistance(dynMan->slots[size_t(GetSlotInPlace(count - 1))]);
    const auto getValue = [&](const VehicleSlot& slot) {
        return perStrength * float(strength) *
               (std::min(spread / range, 1.0f) - (first - GetRaceDistance(slot)) / range);
    };
    const VehicleSlot* player = IsNetworkGame() ? nullptr : dynMan->GetPlayerSlot();
    const float shift = player ? neutral - getValue(*player) : 0;
    SpeedComp sent;
    for (const VehicleSlot& slot : field::Slots())
        sent.levels[size_t(sent.count++)] =
            uint8_t(std::clamp(std::round(getValue(slot) + shift), 1.0f, 255.0f));
    field::Post(Delivery::repeated, EventCategory::system, SystemEvent::SpeedComp, sent);
}
