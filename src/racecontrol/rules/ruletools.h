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
// A negative setting leaves it to the rules.
[[nodiscard]] int32_t GetSettingOrRule(int32_t setting, std::string_view key);
[[nodiscard]] int32_t GetFlagRules();  // see `FlagRules`
// m beyond the edge up to which the track may be cut; negative inside.
[[nodiscard]] float GetDistanceOutsideTrack(const Waypoint& waypoint, const Vec3& position);
// s of simulation time when the vehicle was where it is now.
[[nodiscard]] float GetPositionTime(const VehicleSlot& slot);

template <class Predicate>
bool AnyOtherVehicle(const VehicleScoring& scoring, Predicate predicate) {
    for (const VehicleSlot& rival : field::Slots()) {
        const VehicleScoring& other = *rival.scoring;
        if (&other != &scoring && predicate(other)) return true;
    }
    return false;
}

// A line of the message centre, both texts translated.
void TellPlayer(std::string_view heading, std::string_view text, int longest = 79);

// A reliable event about the slot's vehicle. It is posted when the handle ends.
[[nodiscard]] EventHandle PostSlotEvent(const VehicleSlot& slot, EventCategory category, int type,
                                        int length = 0);
