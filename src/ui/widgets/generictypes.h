// The widget types that every script may use.
#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "ui/basegizmo.h"

// Makes a widget of the given class with the given arguments; for use in tables of widget types.
template <class Widget, auto... arguments>
GizmoPointer MakeGizmo() {
    return std::make_unique<Widget>(arguments...);
}

// Type names are understood in any letter case. Some names are known, but no widget can be made of them.
[[nodiscard]] bool CanCreateGenericGizmo(std::string_view typeName);
[[nodiscard]] GizmoPointer CreateGenericGizmo(std::string_view typeName);
[[nodiscard]] std::span<const std::string_view> GetGenericTypeNames();
