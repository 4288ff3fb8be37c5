/*
 * Keeps the widget types' names in a table indexed by number, built at compile time from the same
 * list as the enumeration, and searches it for the type of a name.
 */
#include "screens/widgettype.h"

#include <array>

#include "foundation/text.h"

namespace {

constexpr auto typeNames = [] {
    std::array<std::string_view, widgetTypeCount> names;
    // Numbers that the list skips keep an empty name.
    names.fill("");
#define WIDGET_TYPE(number, name) names[number] = #name;
#include "screens/widgettypes.inc"
#undef WIDGET_TYPE
    return names;
}();

}  // namespace

std::span<const std::string_view> GetWidgetTypeNames() { return typeNames; }

std::optional<WidgetType> FindWidgetType(std::string_view name) {
    // An empty name would match the first gap in the numbers.
    if (name.empty()) return std::nullopt;
    for (int32_t type = 0; type < widgetTypeCount; ++type)
        if (typeNames[type].size() == name.size() && TextEqualNoCase(typeNames[type], name))
            return WidgetType(type);
    return std::nullopt;
}
