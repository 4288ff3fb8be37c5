#include "input/devices/joystick.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "input/forcefeedback.h"
#include "input/hwinput.h"

namespace {

// How far the position has come on the way from `from` to `to`, 0 to 1.
float Share(float position, float from, float to) {
    const float share = to == from ? 0 : (position - from) / (to - from);
    return share > 0 ? std::min(share, 1.0f) : 0;
}

}  // namespace

void JoystickDevice::Create(const platform::ControllerInfo& attached) {
    Release();
    zones.fill({});
    info = attached;
    device = platform::GameController::Open(info.id);
    if (!device) return;
    motors = device->OpenForceDevice();
    const std::optional<platform::ControllerState> first = device->Read();
    ready = first.has_value();
    if (!first) return;
    // While an assignment is captured, this controller counts as not yet moved, even if it was only now
    // plugged in. Switches that are on already must not count either.
    state = *first;
    TakeFrame();
    captureBaseline = Snapshot{framePositions};
    std::ranges::copy(state.buttons, captureBaseline.down.begin() + JoystickElement::firstButton);
}

void JoystickDevice::Release() {
    motors.reset();
    device.reset();
    info = {};
    ready = false;
    Clear();
}

// When a controller is gone, nothing on it may stay pressed.
void JoystickDevice::Clear() {
    state = {};
    for (InputElement& element : elements) element.value = 0;
}

// For the host, a controller that is plugged in again is a new one, so it is recognised by its name and make.
void JoystickDevice::Reacquire() {
    for (const platform::ControllerInfo& attached : platform::ListGameControllers()) {
        const bool sameMake =
            attached.name == info.name && attached.vendor == info.vendor && attached.product == info.product;
        const auto usesIt = [&](const JoystickDevice& other) {
            return other.device && other.info == attached;
        };
        if (!sameMake || std::ranges::any_of(hwInput->joysticks, usesIt)) continue;
        if (auto opened = platform::GameController::Open(attached.id)) {
            info = attached;
            device = std::move(opened);
            motors = device->OpenForceDevice();
            forceFeedback->ResetEffects();  // the effects would otherwise stay on the old motors
            return;
        }
    }
}

bool JoystickDevice::Poll(double time) {
    if (!device) return false;
    std::optional<platform::ControllerState> read = device->Read();
    constexpr double reacquireInterval = 3;  // s
    if (!read && std::fabs(time - lastReacquireTime) >= reacquireInterval) {
        lastReacquireTime = time;
        Reacquire();
        read = device->Read();
    }
    if (read) state = *read;
    return read.has_value();
}

void JoystickDevice::Update(double time) {
    if (!Poll(time)) return Clear();
    // Axes that this controller lacks are left out: their position of 0 would press the lower half.
    for (int axis = 0; axis < std::min(info.axes, axisCount); ++axis) {
        const float position = state.axes[size_t(axis)];
        elements[JoystickElement::UpperHalf(axis)].value = GetHalf(axis, position, 1);
        elements[JoystickElement::LowerHalf(axis)].value = GetHalf(axis, position, -1);
    }
    for (int hat = 0; hat < hatCount; ++hat) SetHat(hat, state.hats[size_t(hat)]);
    for (int button = 0; button < buttonCount; ++button)
        elements[JoystickElement::Button(button)].value = state.buttons[size_t(button)];
}

void JoystickDevice::SetHat(int hat, int32_t angle) {
    constexpr float radiansPerUnit = std::numbers::pi_v<float> / 18000;
    const float radians = float(angle) * radiansPerUnit;
    const float up = angle < 0 ? 0 : std::cos(radians), right = angle < 0 ? 0 : std::sin(radians);
    const float clockwise[] = {up, right, -up, -right};
    for (int direction = 0; direction < 4; ++direction)
        elements[JoystickElement::Hat(hat, direction)].value = std::max(clockwise[direction], 0.0f);
}

float JoystickDevice::GetHalf(int axis, float position, int sign) const {
    const AxisZone& zone = zones[size_t(axis)];
    return sign < 0 ? Share(position, zone.lowerStart, zone.low)
                    : Share(position, zone.upperStart, zone.high);
}

float JoystickDevice::GetCentredHalf(int axis, float position, int sign) const {
    return Share(position, zones[size_t(axis)].centre, sign < 0 ? 0 : 1);
}

float JoystickDevice::GetHalfWithSensitivity(int axis, float position, int sign, float sensitivity) const {
    return ApplySensitivity(GetHalf(axis, position, sign), sensitivity);
}

JoystickDevice::Snapshot JoystickDevice::TakeSnapshot() const {
    Snapshot snapshot{framePositions};
    std::ranges::transform(elements, snapshot.down.begin(), &InputElement::IsDownInFrame);
    return snapshot;
}
