// For the controls menus: the names of the controls, and waiting for the key, button or movement that the
// player wants to assign to one. Main thread.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "input/assignment.h"

// The name that the last `HWInput::BuildControlNames` has found; "" for a number that is no control.
[[nodiscard]] std::string_view GetControlName(int32_t control);
[[nodiscard]] std::string GetQuickChatLabel(int number);  // `number` is 1 to 12

// Call this once a frame until it gives an assignment, the first time with `start`: movements count from then
// on. When an axis is captured, its zone is fitted to the position in which it rested.
[[nodiscard]] std::optional<ControlAssignment> CaptureAssignment(bool start);

inline constexpr int32_t reservedKey = -1;
// The element to assign for a captured key: none for Escape, which clears the assignment, and `reservedKey`
// for keys that cannot be assigned.
[[nodiscard]] int32_t KeyAssignmentFilter(int32_t scanCode);
