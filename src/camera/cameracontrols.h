// How the cameras read the controls that are held, on the main thread.
#pragma once

#include "input/controls.h"
#include "input/hwinput.h"

[[nodiscard]] inline bool IsControlPressed(int32_t control) { return GetFrameControlValue(control) >= 0.5f; }

// -1 to 1, of two controls that work against each other.
[[nodiscard]] inline float GetControlBalance(int32_t positive, int32_t negative) {
    return GetFrameControlValue(positive) - GetFrameControlValue(negative);
}
