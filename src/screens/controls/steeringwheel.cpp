/*
 * Steps and captions the wheel's settings, which all live in the shared controller object. A step
 * writes a clamped value there, and the captions read it back, so nothing is kept twice in the
 * widgets. The range is also sent to hwInput, the torque is also copied to the player's career
 * car, and the type and the sliders ask for the input to be set up again.
 */
#include "screens/controls/steeringwheel.h"

#include <algorithm>
#include <cmath>

#include "content/career/career.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "input/controller.h"
#include "input/controllersettings.h"
#include "input/hwinput.h"
#include "ui/options.h"

// --- force feedback -------------------------------------------------------------------------------

Options_FFBControlTypeSpinBox::Options_FFBControlTypeSpinBox() {
    AddStrings({"Off", "Wheel", "Joystick", "Game Pad", "Custom"});
}

void Options_FFBControlTypeSpinBox::Step(bool up) {
    // The range ends at ffbGamepad, so stepping does not reach "Custom", which can only be shown.
    controller->ffbType.SetClamped(SpinRange{ffbOff, ffbGamepad, true}.Next(controller->ffbType, up));
    RequestInputReinit(true);
}

void Options_FFBControlTypeSpinBox::RefreshCaption() { SetText(GetString(controller->ffbType)); }

void Options_FFBSlider::UpdateSlider() {
    // The share is of maxValue, not of the span from minValue: 0.5 with a maximum of 2 gives 25.
    const auto percent = int(std::lround(setting * 100 / maxValue));
    // A plus sign appears only on sliders that can go below zero, where it tells the two
    // directions apart. A value that rounds to 0 % has no sign.
    caption1 = shown == Shown::asNumber      ? FormatText("%.2f", setting)
               : minValue < 0 && percent > 0 ? FormatText("+%d%%", percent)
                                             : FormatText("%d%%", percent);
    RequestInputReinit(true);
}

void Options_MaxSteeringTorque::Step(bool up) {
    PFFloat& setting = controller->steeringTorquePerVehicleMult;
    const float now = setting;
    // Steps are 0.01 up to 1, 0.02 up to 5 and 0.1 beyond. At a boundary the direction decides:
    // from 1, up leads to 1.02 and down to 0.99.
    const int stepsInOne = up ? (now < 1 ? 100 : now < 5 ? 50 : 10) : (now > 5 ? 10 : now > 1 ? 50 : 100);
    // Counting in whole steps keeps float errors from adding up over many clicks: 1.02 is 51
    // fiftieths, so one step up is 52 / 50 = 1.04.
    const double steps = std::nearbyint(double(now) * stepsInOne + (up ? 1 : -1));
    setting.SetClamped(std::clamp(float(steps / stepsInOne), 0.01f, 100.0f));
    if (CareerVehicle* car = career.FindVehicle(playerFile->vehicleFile.current))
        car->FFBSteeringTorqueMult = setting;
}

void Options_MaxSteeringTorque::RefreshCaption() {
    SetText(FormatText("%.2f", controller->steeringTorquePerVehicleMult.current));
}

// --- the wheel's range ----------------------------------------------------------------------------

void Options_SteeringWheelRangeSpinBox::OnPageEnter() {
    Options_SettingSpinBox::OnPageEnter();
    hwInput->SetWheelRange();
}

void Options_SteeringWheelRangeSpinBox::Step(bool up) {
    constexpr int32_t step = 10;
    PFLong& setting = controller->steeringWheelRange;
    // Values between the tens go to the nearest ten in the direction of the step: 455 becomes 460
    // or 450, while 450 goes down to 440.
    const int32_t next = (up ? setting + step : setting - 1) / step * step;
    // Past either end the setting wraps round to the other one.
    setting.SetClamped(next > setting.maximum   ? setting.minimum
                       : next < setting.minimum ? setting.maximum
                                                : next);
    hwInput->SetWheelRange();
}

void Options_SteeringWheelRangeSpinBox::RefreshCaption() {
    constexpr float answerTime = 0.25f;  // s that a wheel may take to follow
    SetDisabled(controller->rangeFromVehicle);
    // -1 stands for a wheel that reports no range, and then no mismatch is shown.
    const int32_t wanted = controller->steeringWheelRange, reported = hwInput->GetWheelRange().value_or(-1);
    const auto explains = [&](const RecentRange& range) {
        return range.degrees == reported && range.timer > 0;
    };
    // After a change from 450 to 460 the wheel may report 450 for a moment. That is no mismatch
    // while the entry for 450 still has time left; later the text is "460 (450)" and the unit.
    const bool mismatch = reported != -1 && reported != wanted && std::ranges::none_of(recent, explains);

    // This takes off one frame's time per call, so the delay is right only with one call a frame.
    for (RecentRange& range : recent)
        if (range.timer >= 0) range.timer -= GetFrameTime();
    // The wanted range gets its full time again at each call, so its time starts to run out only
    // when another range is wanted. A new range takes the entry with the least time left.
    const auto known = std::ranges::find(recent, wanted, &RecentRange::degrees);
    *(known != recent.end() ? known : std::ranges::min_element(recent, {}, &RecentRange::timer)) = {
        wanted, answerTime};

    const std::string unit = TranslateText("deg");
    SetText(mismatch ? FormatText("%d (%d) %s", wanted, reported, unit.c_str())
                     : FormatText("%d %s", wanted, unit.c_str()));
}
