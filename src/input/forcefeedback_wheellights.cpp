// The lights on a steering wheel that tell the driver when to shift up.
#include "game/dynman.h"
#include "input/controller.h"
#include "input/forcefeedback.h"
#include "input/hwinput.h"
#include "vehicle/vehicle.h"

namespace {

// Shows the engine speed: the first light comes on at `first`, and at `full` all are lit.
bool SetWheelLeds(platform::WheelLights& lights, float current, float first, float full) {
    return lights.Show(current, first, first + 1.5f * (full - first));
}

}  // namespace

void ForceFeedback::FindLeds() {
    constexpr platform::UsbId wheelWithLeds{WheelVendorLink::vendorId, 0xC29B};
    const std::optional<ForceTarget>& steering = targets.of[ForceTargets::steering];
    leds.reset();
    if (steering && controller->ffbType != ffbOff && controller->useAdditionalHardwareFeatures &&
        hwInput->GetVendorId(steering->joystick) == wheelWithLeds.vendor &&
        hwInput->GetProductId(steering->joystick) == wheelWithLeds.product)
        leds = hwInput->wheelDriver.FindLights(wheelWithLeds);
}

void ForceFeedback::UpdateLeds() {
    bool shown;
    if (suspended) {
        shown = SetWheelLeds(*leds, 0, 5000, 10000);  // all off
    } else {
        const auto [speed, first, full] = dynMan->GetViewedSlot()->vehicle->GetShiftPoints();
        shown = SetWheelLeds(*leds, speed, first, full);
    }
    if (!shown) leds.reset();
}
