// What widgets share: reading the words of a caption, writing a text into a box, and their zones.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string_view>

#include "ui/drawing/menufont.h"

class Options_BaseGizmo;
class OptionsSurface;

// Takes the text's first word off it; "" when there is none.
std::string_view TakeWord(std::string_view& text);
// The same up to the next tab; a field may be empty.
std::string_view TakeField(std::string_view& text);
// The number that the text begins with, or 0.
[[nodiscard]] int LeadingInt(std::string_view text);
[[nodiscard]] float LeadingFloat(std::string_view text);
// The `Justify` of "l", "c" or "r" in either case; any other word gives `otherwise`.
[[nodiscard]] int ParseAlignment(std::string_view word, int otherwise);

// The name of that number, or "".
[[nodiscard]] inline std::string_view PickName(std::initializer_list<std::string_view> names, int index) {
    return index >= 0 && index < int(names.size()) ? names.begin()[index] : std::string_view();
}

// In place of a colour: the text keeps that of its font.
inline constexpr uint32_t fontColour = uint32_t(-3);
[[nodiscard]] inline MenuPen WithColour(const MenuPen& pen, uint32_t colour) {
    return colour == fontColour ? pen : pen.Coloured(colour);
}

// A text that is wider than a positive `width` is first narrowed, down to a half, and then cut.
void DrawFittedText(MenuPen pen, std::string_view text, const MenuRect& box, int width, int alignment,
                    bool translate);

// From that offset pair to the next; a corner that is missing is at `noPoint`.
[[nodiscard]] MenuRect GetZone(const Options_BaseGizmo& gizmo, int firstPair);
[[nodiscard]] inline bool IsInside(MenuPoint point, const MenuRect& zone) {  // its edges do not count
    return point.x > zone.left && point.x < zone.right && point.y > zone.top && point.y < zone.bottom;
}
[[nodiscard]] OptionsSurface* GetStateSurface(const Options_BaseGizmo& gizmo, int frame);  // or none
[[nodiscard]] bool IsBuilderActive(const Options_BaseGizmo& gizmo);
