// Small things that the rules and the pit code share: who drives, what the player is told, and events about
// a vehicle.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "racecontrol/field.h"

[[nodiscard]] bool IsDrivenByPlayer(const VehicleSlot& slot);
[[nodiscard]] bool IsDrivenHere(const VehicleSlot& slot);  // by the player or by this instance's AI
// What the season, the track or the mod says under a key.
[[nodiscard]] std::optional<std::string> GetSeasonText(std::string_view key);
// The player's setting; when that is negative, the rule with the key decides.
[[nodiscard]] int32_t GetSettingOrRule(int32_t setting, std::string_view key);
[[nodiscard]] int32_t GetFlagRules();  // a value of `FlagRules`
// How far a position lies beyond the edge up to which the track may be cut, in m; negative inside.
[[nodiscard]] float GetDistanceOutsideTrack(const Waypoint& waypoint, const Vec3& position);
// The simulation time, in s, at which the vehicle's position was measured.
[[nodiscard]] float GetPositionTime(const VehicleSlot& slot);

template <class Predicate>
bool AnyOtherVehicle(const VehicleScoring& scoring, Predicate predicate) {
    for (const VehicleSlot& rival : field::Slots()) {
        const VehicleScoring& other = *rival.scoring;
        if (&other != &scoring && predicate(other)) return true;
    }
    return false;
}

// Shows a line in the message centre, with both texts translated.
void TellPlayer(std::string_view heading, std::string_view text, int longest = 79);

// Adds a reliable event about the slot's vehicle. It is queued when the returned handle is destroyed.
[[nodiscard]] EventHandle PostSlotEvent(const VehicleSlot& slot, EventCategory category, int type,
                                        int length = 0);
