// The widget types that every script may use.
#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "ui/basegizmo.h"

// For tables of widget types: one of that class, made with these arguments.
template <class Widget, auto... arguments>
GizmoPointer MakeGizmo() {
    return std::make_unique<Widget>(arguments...);
}

// In any letter case; of some types only the name is left.
[[nodiscard]] bool CanCreateGenericGizmo(std::string_view typeName);
[[nodiscard]] GizmoPointer CreateGenericGizmo(std::string_view typeName);
[[nodiscard]] std::span<const std::string_view> GetGenericTypeNames();
