// A control while the program runs: the element that it is bound to, and its value for sample and frame.
#pragma once

#include "input/assignment.h"
#include "input/inputelement.h"

class KeyboardDevice;

enum class ControlSourceKind : uint8_t { key, digital, analog };

struct ControlEntry {
    static constexpr float activeFrom = 0.5f;

    ControlAssignment assignment;
    ControlSourceKind sourceKind = ControlSourceKind::key;
    TriggerMode mode = TriggerMode::OnPress;
    const InputElement* element = nullptr;  // null while the control is unassigned

    float value = 0;  // in the latest sample
    bool activeAtPreviousSample = false;
    float frameValue = 0;
    bool activeAtPreviousFrame = false;

    bool IsAnalog() const { return sourceKind == ControlSourceKind::analog; }
    bool HasSampleEdge() const { return !activeAtPreviousSample && value >= activeFrom; }
    bool HasFrameEdge() const { return !activeAtPreviousFrame && frameValue >= activeFrom; }

    void Bind(ControlAssignment to, const InputElement* source, TriggerMode triggerMode);
    void Sample();
    void SetValue(float newValue);
    void TakeFrame();
    void ApplyKeyMode(KeyboardDevice& keyboard) const;

  private:
    float latchedValue = 0;  // collected from the samples since the last frame
};
