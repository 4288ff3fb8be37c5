// How far a steering wheel turns from lock to lock, and the link to the driver of one vendor's wheels.
#include "input/controller.h"
#include "input/hwinput.h"
#include "platform/window.h"

namespace {

// Whether the wheel's range is set directly, not through the vendor link. That is so for the wheels of
// another vendor, if they have force feedback.
bool HasRangeCommand(const JoystickDevice& joystick) {
    constexpr uint16_t vendorId = 0x044F;
    return joystick.motors && joystick.GetInfo().vendor == vendorId;
}

platform::UsbId GetUsbId(const JoystickDevice& joystick) {
    return {joystick.GetInfo().vendor, joystick.GetInfo().product};
}

}  // namespace

void HWInput::GiveWheelsToVendorLink() {
    if (!vendorLink) return;
    std::vector<uint16_t> productIds;
    for (int index = 0; index < joystickCount; ++index)
        if (GetVendorId(index) == WheelVendorLink::vendorId)
            productIds.push_back(uint16_t(GetProductId(index)));
    vendorLink->SetProductIds(std::move(productIds), false);
    vendorLink->SetRange(controller->steeringWheelRange);
}

bool HWInput::SetWheelRange() { return SetWheelRange(controller->steeringWheelRange); }

bool HWInput::SetWheelRange(int32_t degrees) {
    const std::lock_guard held(lock);
    bool taken = vendorLink.has_value();
    if (vendorLink) vendorLink->SetRange(degrees);
    for (const JoystickDevice& joystick : joysticks)
        if (HasRangeCommand(joystick) && controller->startHardwareEventMonitor)
            taken = wheelDriver.SetRange(GetUsbId(joystick), degrees);
    return taken;
}

std::optional<int32_t> HWInput::GetWheelRange() {
    const std::lock_guard held(lock);
    std::optional<int32_t> degrees;
    const ControlAssignment steering = controls[CC_SteerLeft].assignment;
    if (vendorLink && steering.IsOnJoystick() && GetProductId(steering.device - 1) >= 0)
        if (const auto properties =
                vendorLink->GetDeviceProperties(uint16_t(GetProductId(steering.device - 1))))
            degrees = (*properties)[platform::WheelDriver::rangeProperty];
    for (const JoystickDevice& joystick : joysticks)
        if (HasRangeCommand(joystick)) degrees = wheelDriver.GetRange(GetUsbId(joystick));
    return degrees;
}

void HWInput::HandleVendorMessage(const platform::WindowMessage& message) {
    const bool activated = message.kind == platform::WindowMessage::keyboardFocus && message.value;
    if (!activated && message.kind != platform::WindowMessage::deviceChange) return;
    const std::lock_guard held(lock);
    if (vendorLink) vendorLink->Refresh();
}
