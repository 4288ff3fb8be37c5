#include "input/capture.h"

#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "input/controller.h"
#include "input/hwinput.h"

namespace {

constexpr float middle = 0.5f;

// An axis that rests at its end is a pedal, and its whole travel counts. Any other axis has a centre. If its
// zone was that of a pedal, which has no travel in one half, that half gets its travel back.
void FitUpperHalf(AxisZone& zone, float rest) {
    if (rest < 0.125f) {
        zone.low = zone.lowerStart = zone.centre = 0;
        if (zone.upperStart > 0.25f) zone.upperStart = 0;
    } else {
        zone.centre = middle;
        if (zone.upperStart < 0.25f || zone.upperStart >= zone.high) zone.upperStart = middle, zone.high = 1;
    }
}

void FitLowerHalf(AxisZone& zone, float rest) {
    if (rest > 0.875f) {
        zone.centre = zone.upperStart = zone.high = 1;
        if (zone.lowerStart < 0.75f) zone.lowerStart = 1;
    } else {
        zone.centre = middle;
        if (zone.lowerStart > 0.75f || zone.lowerStart <= zone.low) zone.lowerStart = middle, zone.low = 0;
    }
}

// An element that has moved since the capture began. Of several, the one with the highest number.
std::optional<int> CaptureElement(int index) {
    const JoystickDevice& joystick = hwInput->joysticks[size_t(index)];
    const JoystickDevice::Snapshot now = joystick.TakeSnapshot(), &before = joystick.captureBaseline;
    std::optional<int> found;
    for (int axis = 0; axis < axisCount; ++axis) {
        constexpr float leastMove = 0.35f;
        const float rest = before.positions[size_t(axis)], move = now.positions[size_t(axis)] - rest;
        AxisZone& zone = controller->AxisZoneOf(index, axis).current;
        if (move > leastMove) found = JoystickElement::UpperHalf(axis), FitUpperHalf(zone, rest);
        if (move < -leastMove) found = JoystickElement::LowerHalf(axis), FitLowerHalf(zone, rest);
    }
    for (size_t element = JoystickElement::firstHat; element < JoystickElement::count; ++element)
        if (now.down[element] && !before.down[element]) found = int(element);
    return found;
}

}  // namespace

std::string_view GetControlName(int32_t control) {
    if (control < 0 || control >= controlCount) return {};
    return hwInput->controlNames[size_t(control)];
}

std::string GetQuickChatLabel(int number) {
    if (number < 1 || size_t(number) > playerFile->quickChat.size()) number = 1;
    constexpr std::pair<const char*, const char*> commands[] = {
        {"/vote yes", "Vote Yes"}, {"/vote no", "Vote No"}, {"/ping", "Ping"}};
    for (const auto& [command, label] : commands)
        if (TextEqualNoCase(playerFile->quickChat[size_t(number - 1)].current, command)) return label;
    return FormatText("Quick Chat #%d", number);
}

std::optional<ControlAssignment> CaptureAssignment(bool start) {
    if (start)
        for (JoystickDevice& joystick : hwInput->joysticks)
            joystick.captureBaseline = joystick.TakeSnapshot();

    if (const auto typed = hwInput->keyboard.GetFrameTypedKeys(); !typed.empty()) {
        const ControlAssignment key{0, typed[0] & TypedKey::scanCodeMask};
        return key.GetDescription().empty() ? std::nullopt : std::optional(key);
    }
    std::optional<ControlAssignment> captured;
    for (int index = 0; index < joystickCount; ++index)
        if (hwInput->joysticks[size_t(index)].HasDevice())
            if (const auto element = CaptureElement(index)) captured = {index + 1, *element};
    return captured;
}

int32_t KeyAssignmentFilter(int32_t scanCode) {
    switch (scanCode) {
        case ScanCode::escape:
            return ScanCode::none;
        case ScanCode::capsLock:
        case ScanCode::numLock:
        case ScanCode::scrollLock:
        case ScanCode::printScreen:
        case ScanCode::pause:
            return reservedKey;
        default:
            return scanCode;
    }
}
