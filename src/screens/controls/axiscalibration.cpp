/*
 * Stores the present position of a control's axis as a mark of its zone, on a scale from 0 to 1. A
 * click looks up the axis and hands its live zone to Calibrate, which edits it in place. The rules
 * are written for the upper half; a lower half is mirrored, edited and mirrored back.
 */
#include "screens/controls/axiscalibration.h"

#include <algorithm>

#include "screens/controls/controlaxis.h"

namespace {

// The zone as it would be if the axis ran the other way.
AxisZone Mirror(const AxisZone& zone) {
    return {1 - zone.high, 1 - zone.upperStart, 1 - zone.centre, 1 - zone.lowerStart, 1 - zone.low};
}

}  // namespace

void Options_SetControllerAxisZone::UpdateButton() { SetDisabled(!ControlAxis::Of(control)); }

int Options_SetControllerAxisZone::OnClick() {
    const std::optional<ControlAxis> axis = ControlAxis::Of(control);
    if (!axis) return refused;
    Calibrate(axis->GetZone(), mark, axis->upperHalf, axis->GetPosition());
    return handled;
}

void Options_SetControllerAxisZone::Calibrate(AxisZone& zone, Mark mark, bool upperHalf, float position) {
    if (mark == Mark::oppositeFull) return Calibrate(zone, Mark::full, !upperHalf, position);
    if (!upperHalf) {
        AxisZone mirrored = Mirror(zone);
        // Full at 0.1 on a lower half is 0.9 here, so high becomes 0.9 and mirrors back to low =
        // 0.1.
        Calibrate(mirrored, mark, true, 1 - position);
        zone = Mirror(mirrored);
        return;
    }
    auto& [low, lowerStart, centre, upperStart, high] = zone;
    constexpr float nearEnd = 0.25f, middle = 0.5f;
    if (mark == Mark::full) {
        high = position;
        for (float* other : {&low, &lowerStart, &centre, &upperStart}) *other = std::min(*other, position);
    } else if (mark == Mark::centre) {
        lowerStart += position - centre, upperStart += position - centre;
        centre = position;
    } else if (upperStart = position; position > nearEnd) {
        // A pedal that does not rest near an end of the axis shares it with another pedal.
        lowerStart = std::min(position, lowerStart < nearEnd ? middle : lowerStart);
        // Rest at 0.6 with lowerStart at 0 gives lowerStart 0.5 and centre 0.55.
        centre = (lowerStart + position) / 2;
    } else {
        lowerStart = centre = 0;
    }
    // Keeps the ends outside the dead zone when its edges have moved past them.
    low = std::min(low, lowerStart), high = std::max(high, upperStart);
}
