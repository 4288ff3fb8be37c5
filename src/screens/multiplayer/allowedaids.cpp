#include "screens/multiplayer/allowedaids.h"

#include "foundation/text.h"
#include "game/settings/mpfile.h"

namespace {

PFLong& GetLimit(WidgetType type) {
    MPFile& file = *mpFile;
    PFLong* const limits[] = {
        &file.allowedTractionControl, &file.allowedAntilockBrakes, &file.allowedStabilityControl,
        &file.allowedAutoShift,       &file.allowedAutoClutch,     &file.allowedInvulnerability,
        &file.allowedOppositeLock,    &file.allowedSteeringHelp,   &file.allowedBrakeHelp,
        &file.allowedSpinRecovery,    &file.allowedAutoPit,        &file.forcedDrivingView};
    return *limits[type - APP_SpinBox_MultiAllowedAid_Throttle];
}

}  // namespace

std::string_view NameAidLevel(int aid, int32_t level) {
    const bool hasThreeLevels = aid == aidThrottleControl || aid == aidSteeringHelp;
    const bool hasTwoLevels = aid == aidAntilockBrakes || aid == aidStabilityControl || aid == aidBrakeHelp;
    if (level == 0) return "Disallowed";
    if (level == 1 && aid == aidShiftMode) return "Up Allowed";
    if (level == 2 && aid == aidShiftMode) return "Up or Down Only";
    if (level == 1 && (hasThreeLevels || hasTwoLevels)) return "Low Allowed";
    return level == 2 && hasThreeLevels ? "Medium Allowed" : "Allowed";
}

Options_SpinBoxMultiDrivingAidsAllowed::Options_SpinBoxMultiDrivingAidsAllowed(WidgetType widgetType)
    : Options_SBSpinBox(widgetType, GetLimit(widgetType).current,
                        {GetLimit(widgetType).minimum, GetLimit(widgetType).maximum, true}) {}

void Options_SpinBoxMultiDrivingAidsAllowed::RefreshCaption() {
    if (type != APP_SpinBox_MultiForceDrivingView) {
        SetText(NameAidLevel(type - APP_SpinBox_MultiAllowedAid_Throttle, *value));
        return;
    }
    const std::string views[] = {"None", "No Swingman",
                                 TranslateText("Nose") + ", " + TranslateText("Cockpit"), "Cockpit",
                                 "Tracking Cameras"};
    if (size_t(*value) < std::size(views)) SetText(views[*value]);
}
