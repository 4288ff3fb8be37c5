// The text of a file, which is dragged up and down.
#include <algorithm>

#include "foundation/smartfile.h"
#include "ui/optionsscreens.h"
#include "ui/widgets/text.h"
#include "ui/widgets/widgettext.h"

void Options_TextBox::Initialize() {
    const MenuPen pen = GetPen();
    lineHeight = pen.Measure("Ttgjz").height;
    linesPerPage = lineHeight > 0 ? (GetY2() - GetY1()) / lineHeight : 0;
    lines.clear();
    firstLine = 0;
    if (const auto text = ReadWholeFile(screens->host.GetUIFolder() + caption1)) Wrap(pen, *text);
}

void Options_TextBox::Wrap(const MenuPen& pen, std::string_view text) {
    const int width = GetX2() - GetX1();
    while (!text.empty()) {
        const size_t end = std::min(text.find('\n'), text.size());
        std::string_view paragraph = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        if (paragraph.ends_with('\r')) paragraph.remove_suffix(1);
        lines.emplace_back();
        for (std::string_view word; !(word = TakeWord(paragraph)).empty();) {
            std::string& line = lines.back();
            const std::string longer = line.empty() ? std::string(word) : line + ' ' + std::string(word);
            if (line.empty() || pen.Measure(longer).width <= width)
                line = longer;
            else
                lines.emplace_back(word);
        }
    }
}

void Options_TextBox::Draw() {
    const MenuPen pen = GetPen();
    const int justify = ParseAlignment(caption2, Justify::left);
    const int remaining = int(lines.size()) - firstLine;
    if (remaining > linesPerPage) overflow = true;
    for (int k = 0; k < std::min(remaining, linesPerPage); ++k) {
        const int y = GetY1() + k * lineHeight;
        pen.DrawIn(lines[size_t(firstLine + k)], {GetX1(), y, GetX2(), y + lineHeight}, justify);
    }
}

int Options_TextBox::OnMousePress() {
    pressed = true;
    lastPointerY = GetPointer().y;
    return handled;
}

int Options_TextBox::OnMouseRelease() {
    pressed = false;
    return handled;
}

void Options_TextBox::Update() {
    constexpr int shortestMove = 10;
    if (!pressed || !overflow) return;
    const int moved = GetPointer().y - lastPointerY;
    if (std::abs(moved) <= shortestMove) return;  // small moves add up until they are enough
    lastPointerY += moved;
    firstLine += moved < 0 ? 1 : -1;
    firstLine = std::max(std::min(firstLine, int(lines.size()) - std::max(linesPerPage / 2, 0)), 0);
}
