// The types of the game's own widgets. An enumerator is spelt as a script names the type, and types of one
// family follow each other, so that `type - first` counts within it.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

enum WidgetType : int32_t {
#define WIDGET_TYPE(number, name) name = number,
#include "screens/widgettypes.inc"
#undef WIDGET_TYPE
};
// clang-format off
inline constexpr int32_t widgetTypeCount = 1 + std::max({
#define WIDGET_TYPE(number, name) number,
#include "screens/widgettypes.inc"
#undef WIDGET_TYPE
});
// clang-format on

constexpr bool IsBetween(WidgetType type, WidgetType first, WidgetType last) {
    return type >= first && type <= last;
}

// The menus hold at most one widget of a unique type, and other widgets find it by its type.
constexpr bool IsUniqueWidgetType(WidgetType type) {
    return IsBetween(type, APP_Unique_Button_AddProfile, APP_Unique_Text_Config_DirectX_Desc) ||
           type == TextInput_Garage_SaveFile;
}

std::span<const std::string_view> GetWidgetTypeNames();           // by number
std::optional<WidgetType> FindWidgetType(std::string_view name);  // in any letter case
