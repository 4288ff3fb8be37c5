// The axis of a game controller that a control is assigned to.
#pragma once

#include <optional>

#include "input/controller.h"
#include "input/hwinput.h"

struct ControlAxis {
    static std::optional<ControlAxis> Of(Control control) {
        const ControlAssignment input = controller->assignments[control].current;
        if (!input.IsAxis()) return std::nullopt;
        return ControlAxis{input.device - 1, input.element / 2, input.element % 2 == 0};
    }

    const JoystickDevice& GetDevice() const { return hwInput->joysticks[size_t(joystick)]; }
    float GetPosition() const { return GetDevice().GetFramePosition(axis); }  // 0 to 1
    AxisZone& GetZone() const { return controller->AxisZoneOf(joystick, axis).current; }

    int joystick, axis;
    bool upperHalf;
};

// The devices take over the zones and assignments as they are now.
inline void ApplyControllerSettings() {
    hwInput->ApplyAxisZones();
    hwInput->SetDefaultControlModes();
    hwInput->SetDefaultKeyModes();
}
