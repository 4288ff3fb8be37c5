/*
 * Converts between slider values and controller settings: the dead zone is derived from the axis's
 * marks and written back to them, while the other sliders are bound to their setting directly.
 */
#include "screens/controls/sensitivity.h"

#include <algorithm>
#include <cmath>

#include "screens/controls/controlaxis.h"

void Options_ControlDeadzoneSlider::OnPageEnter() {
    constexpr float shortestHalf = 0.0001f;
    const std::optional<ControlAxis> axis = ControlAxis::Of(CC_SteerLeft);
    SetDisabled(!axis);
    share = minValue;
    if (!axis) return;
    const auto [low, lowerStart, centre, upperStart, high] = axis->GetZone();
    // With marks 0, 0.4, 0.5, 0.6 and 1, each side gives 0.2. The lower bound avoids a division by
    // zero when the centre lies at an end.
    const float below = std::fabs(centre - lowerStart) / std::max(centre - low, shortestHalf);
    const float above = std::fabs(upperStart - centre) / std::max(high - centre, shortestHalf);
    share = std::clamp((below + above) / 2, minValue, maxValue);
}

void Options_ControlDeadzoneSlider::OnThumbMoved() {
    Options_SBSlider::OnThumbMoved();
    const std::optional<ControlAxis> axis = ControlAxis::Of(CC_SteerLeft);
    if (!axis) return;
    AxisZone& zone = axis->GetZone();
    zone.lowerStart = std::lerp(zone.centre, zone.low, share);
    zone.upperStart = std::lerp(zone.centre, zone.high, share);
}

void Options_ControlSensitivitySlider::OnThumbMoved() {
    constexpr float stepsInOne = 20;
    Options_SBSlider::OnThumbMoved();
    // 0.83 becomes 17 / 20 = 0.85; a value equal to that at page entry stays unrounded.
    if (setting != atPageEntry) setting = std::nearbyint(setting * stepsInOne) / stepsInOne;
}

void Options_DigitalControlRateSlider::UpdateSlider() {
    // Steering may have a key on one side, so both sides need an axis before the rate is switched
    // off.
    SetDisabled(ControlAxis::Of(control) && (control != CC_SteerLeft || ControlAxis::Of(CC_SteerRight)));
    Options_SBSlider::UpdateSlider();
}
