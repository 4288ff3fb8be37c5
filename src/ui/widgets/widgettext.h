// What several widget types need: reading the words of a caption, writing a text into a box, and finding a
// widget's zones.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string_view>

#include "ui/drawing/menufont.h"

class Options_BaseGizmo;
class OptionsSurface;

// Takes the first word off the text and gives it; "" when there is none.
std::string_view TakeWord(std::string_view& text);
// Takes off and gives everything before the next tab; that may be empty.
std::string_view TakeField(std::string_view& text);
// The number with which the text begins, or 0.
[[nodiscard]] int LeadingInt(std::string_view text);
[[nodiscard]] float LeadingFloat(std::string_view text);
// The `Justify` value for "l", "c" or "r" in either case; any other word gives `otherwise`.
[[nodiscard]] int ParseAlignment(std::string_view word, int otherwise);

// The name at that index, or "" for an index out of range.
[[nodiscard]] inline std::string_view PickName(std::initializer_list<std::string_view> names, int index) {
    return index >= 0 && index < int(names.size()) ? names.begin()[index] : std::string_view();
}

// Stands for a colour: the text keeps the colour of its font.
inline constexpr uint32_t fontColour = uint32_t(-3);
[[nodiscard]] inline MenuPen WithColour(const MenuPen& pen, uint32_t colour) {
    return colour == fontColour ? pen : pen.Coloured(colour);
}

// If `width` is positive and the text is wider, it is first narrowed, down to half its width, and then cut.
void DrawFittedText(MenuPen pen, std::string_view text, const MenuRect& box, int width, int alignment,
                    bool translate);

// The rectangle from that offset pair to the next one. A corner without a pair is at `noPoint`.
[[nodiscard]] MenuRect GetZone(const Options_BaseGizmo& gizmo, int firstPair);
[[nodiscard]] inline bool IsInside(MenuPoint point, const MenuRect& zone) {  // false on an edge
    return point.x > zone.left && point.x < zone.right && point.y > zone.top && point.y < zone.bottom;
}
// The picture of that frame of the attribute set; null when there is none.
[[nodiscard]] OptionsSurface* GetStateSurface(const Options_BaseGizmo& gizmo, int frame);
[[nodiscard]] bool IsBuilderActive(const Options_BaseGizmo& gizmo);
