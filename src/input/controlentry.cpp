#include "input/controlentry.h"

#include <algorithm>

#include "input/devices/keyboard.h"

void ControlEntry::Bind(ControlAssignment to, const InputElement* source, TriggerMode triggerMode) {
    using enum ControlSourceKind;
    assignment = to;
    sourceKind = to.device == 0 ? key : to.IsAxis() ? analog : digital;
    mode = triggerMode;
    element = source;
}

void ControlEntry::Sample() {
    activeAtPreviousSample = value >= activeFrom;
    if (!element)
        SetValue(0);
    else if (mode == TriggerMode::Held)
        SetValue(element->value);
    else
        SetValue(mode == TriggerMode::OnPress ? element->edge : element->pulse);
}

void ControlEntry::SetValue(float newValue) {
    value = newValue;
    latchedValue = mode == TriggerMode::Held ? value : std::max(latchedValue, value);
}

void ControlEntry::TakeFrame() {
    activeAtPreviousFrame = frameValue >= activeFrom;
    frameValue = latchedValue;
    if (mode != TriggerMode::Held) latchedValue = 0;
}

void ControlEntry::ApplyKeyMode(KeyboardDevice& keyboard) const {
    if (assignment.IsKey()) keyboard.SetKeyMode(assignment.element, mode);
}
