// The widget types that every script may use.
#pragma once

#include <span>
#include <string_view>

#include "ui/basegizmo.h"

[[nodiscard]] GizmoPointer CreateGenericGizmo(std::string_view typeName);  // in any letter case; none
[[nodiscard]] std::span<const std::string_view> GetGenericTypeNames();
