// A script's places, scaled from its own resolution to that of the menus.
#include "ui/script/scriptparser.h"

void ScriptParser::ReadResolution() {
    constexpr int largest = 32767;
    MenuSize& size = file == ScriptFile::core ? reading.record.coreSize : designSize;
    for (const auto& [key, extent] : {std::pair("Screen_Rez_X", &size.width), {"Screen_Rez_Y", &size.height}})
        if (int value = 0; lines.Ints(key, value) && value > 0 && value <= largest) *extent = value;
}

MenuPoint ScriptParser::Scale(float x, float y) const {
    const MenuSize own = file == ScriptFile::core ? reading.record.coreSize : MenuSize();
    const auto scale = [](float value, int from, int to) {
        return ToPixel(from > 0 ? value * (float(to) / float(from)) : value);
    };
    return {scale(x, own.width, designSize.width), scale(y, own.height, designSize.height)};
}

std::optional<MenuPoint> ScriptParser::ReadPoint(std::string_view key) const {
    float x = 0, y = 0;
    return lines.Floats(key, x, y) ? std::optional(Scale(x, y)) : std::nullopt;
}

std::optional<MenuRect> ScriptParser::ReadTwoPoints(std::string_view key) const {
    float x1 = 0, y1 = 0, x2 = 0, y2 = 0;
    if (!lines.Floats(key, x1, y1, x2, y2)) return std::nullopt;
    const MenuPoint first = Scale(x1, y1), second = Scale(x2, y2);
    return MenuRect{first.x, first.y, second.x, second.y};
}

std::optional<MenuRect> ScriptParser::ReadPlaceAndSize() const {
    const std::optional<MenuRect> values = ReadTwoPoints("POS-W-H");
    if (!values) return std::nullopt;
    return MenuRect::At(values->left, values->top, values->right, values->bottom);
}

std::optional<MenuRect> ScriptParser::ReadRectangle() const {
    float top = 0, bottom = 0, left = 0, right = 0;
    if (!lines.Floats("LOCATION", top, bottom, left, right)) return ReadPlaceAndSize();
    const MenuPoint first = Scale(left, top), second = Scale(right, bottom);
    return MenuRect{first.x, first.y, second.x, second.y};
}
