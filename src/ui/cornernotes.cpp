#include "ui/cornernotes.h"

#include <algorithm>

#include "foundation/text.h"
#include "ui/drawing/drawing.h"
#include "ui/drawing/menufont.h"

void StatusLines::Add(std::string_view text, float seconds) {
    constexpr size_t mostLines = 3;
    const auto same = [&](const OptionsStatusLine& line) { return TextEqualNoCase(line.text, text); };
    if (text.empty() || std::ranges::any_of(lines, same)) return;
    if (lines.size() == mostLines) lines.erase(lines.begin());
    lines.push_back({std::string(text), seconds});
}

void StatusLines::Age(float seconds) {
    for (OptionsStatusLine& line : lines) line.remaining -= seconds;
    std::erase_if(lines, [](const OptionsStatusLine& line) { return line.remaining <= 0; });
}

void StatusLines::Draw(const MenuPen& pen) const {
    constexpr int margin = 2, border = 3, spare = 5;
    constexpr uint32_t borderColour = 0xAAFF4444, fieldColour = 0x222222;
    if (lines.empty()) return;
    int width = 0, height = 0;
    for (const OptionsStatusLine& line : lines) {
        const MenuSize size = pen.Measure(Translated(line.text));
        if (size.width > width) width = size.width + spare;
        height += size.height + 1;
    }
    const int x = std::min(margin, designSize.width - width - 2 * border);
    int y = std::min(margin, designSize.height - height - 2 * border);
    BlendRect(MenuRect::At(x, y, width + 2 * border, height + 2 * border), borderColour);
    FillRect(MenuRect::At(x + border, y + border, width, height), fieldColour);
    for (const OptionsStatusLine& line : lines) {
        pen.Draw(Translated(line.text), x + border, y + border);
        y += pen.Measure(Translated(line.text)).height;
    }
}
