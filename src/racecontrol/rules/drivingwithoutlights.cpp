// In the dark the player must drive with lights.
#include <algorithm>

#include "foundation/text.h"
#include "hud/onscreen.h"
#include "input/hwinput.h"
#include "racecontrol/rules/drivingchecks.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"
#include "world/weather/weather.h"

namespace {

bool IsDrivingInTheDark(Vehicle& vehicle, const Waypoint& waypoint) {
    constexpr float dusk = 0.05f;  // headlights are required this far below the track lights' threshold
    if (vehicle.headlightsOn || !steward->rules.headlightsRequired ||
        GetAmbientLightLevel() >= GetNightLightThreshold() - dusk)
        return false;
    const float offset = Dot(vehicle.position - waypoint.position, waypoint.perpendicular);
    const float halfWidth = (vehicle.extents.left + vehicle.extents.right) / 2;
    return offset > -waypoint.roadLeft - halfWidth && offset < waypoint.roadRight + halfWidth &&
           !vehicle.IsInGarage();
}

}  // namespace

void CheckHeadlights(VehicleScoring& scoring, const Waypoint& waypoint) {
    constexpr std::string_view required = "Headlights Are Now Required", hint = "Turn On Headlights:";
    constexpr float longestInTheDark = 15, forgiven = 2;  // s
    HeadlightWatch& watch = scoring.headlights;
    Vehicle& vehicle = *scoring.slot->vehicle;
    const bool wasWarned = std::exchange(watch.warned, false);
    if (!IsDrivingInTheDark(vehicle, waypoint)) return;
    if (!IsControlAssigned(CC_Headlights)) {  // the driver has no switch for them
        vehicle.headlightsOn = true;
        return;
    }
    if (scoring.finishStatus == disqualifiedVehicle) return;

    watch.timer += VehicleScoring::checkInterval;
    if (watch.timer > longestInTheDark) {
        if (watch.message.IsShown()) field::RemoveMessage(hint, true);
        watch.message.TakeBack(required);
        if (GetFlagRules() != FlagRules::none) scoring.Disqualify("Driving In Dark Without Headlights");
        return;
    }
    if (!wasWarned) watch.timer = std::max(watch.timer - forgiven, 0.f);
    watch.warned = true;
    if (!watch.message.TakeTurn()) return;
    field::ShowMessage(required);
    PostAddMessageEvent(TranslateText(hint) + " " + TranslateText(GetControlDescription(CC_Headlights)));
}
