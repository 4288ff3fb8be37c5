// For the controls menus: what the controls are called, and waiting for the key, button or movement that
// the player wants for one. Main thread.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "input/assignment.h"

// As of the last `HWInput::BuildControlNames`; "" for a number that is no control.
[[nodiscard]] std::string_view GetControlName(int32_t control);
[[nodiscard]] std::string GetQuickChatLabel(int number);  // 1 to 12

// Once a frame until it gives one; `start` at the first call, from which on movements count. The zone of a
// captured axis is fitted to where it rested.
[[nodiscard]] std::optional<ControlAssignment> CaptureAssignment(bool start);

inline constexpr int32_t reservedKey = -1;
// What a captured key is assigned as: Escape as none, and some keys not at all.
[[nodiscard]] int32_t KeyAssignmentFilter(int32_t scanCode);
