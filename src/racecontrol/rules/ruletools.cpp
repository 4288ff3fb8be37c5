/*
 * Answers small questions about a slot, its position and its settings, and turns texts and vehicle
 * events into calls to the message centre and the event queue. The functions keep no state of
 * their own; they read the slot, the player's settings and the mod's rules at each call.
 */
#include "racecontrol/rules/ruletools.h"

#include "ai/path/aidatabase.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "racecontrol/rules/rules.h"
#include "vehicle/vehicle.h"

bool IsDrivenByPlayer(const VehicleSlot& slot) { return slot.GetControlMode() == localPhysics; }
bool IsDrivenHere(const VehicleSlot& slot) {
    return IsDrivenByPlayer(slot) || slot.GetControlMode() == aiKinematic;
}
int32_t GetFlagRules() { return playerFile->Current().flagRules; }

float GetDistanceOutsideTrack(const Waypoint& waypoint, const Vec3& position) {
    const float right = Dot(position - waypoint.position, waypoint.perpendicular);
    // The offset along the perpendicular is signed, and each side has its own edge. At -6 m with a
    // left edge of 4 m the result is 2; at -3 m it is -1.
    return right < 0 ? -right - waypoint.cutEdgeLeft : right - waypoint.cutEdgeRight;
}

float GetPositionTime(const VehicleSlot& slot) {
    return float(slot.GetControlMode() == remoteVehicle ? slot.receivedTime : slot.vehicle->lastStepTime);
}

void TellPlayer(std::string_view heading, std::string_view text, int longest) {
    // The limit applies to each half after translation, so the joined line can be longer than
    // `longest`.
    PostAddMessageEvent(CopyStringN(TranslateText(heading), longest) + " " +
                        CopyStringN(TranslateText(text), longest));
}

EventHandle PostSlotEvent(const VehicleSlot& slot, EventCategory category, int type, int length) {
    return field::Post(Delivery::reliable, category, type, length, slot.index);
}

std::optional<std::string> GetSeasonText(std::string_view key) {
    const KeyValueNode* node = FindSeasonKey(key);
    if (!node) return std::nullopt;
    // A key without a value gives an empty string, which callers can tell from nullopt, a key that
    // does not exist.
    return node->value.value_or("");
}

// The player's setting; when that is negative, the rule with the key decides.
int32_t GetSettingOrRule(int32_t setting, std::string_view key) {
    // Zero counts as a choice of the player. When neither he nor the mod says anything, the result
    // is 0.
    return setting >= 0 ? setting : GetRuleInt(key, 0);
}
