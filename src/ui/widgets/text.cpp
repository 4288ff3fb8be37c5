#include "ui/widgets/text.h"

#include <algorithm>

#include "foundation/smartfile.h"
#include "ui/optionsscreens.h"
#include "ui/script/scriptkeys.h"
#include "ui/widgets/widgettext.h"

// --- a line ---------------------------------------------------------------------------------------

Options_Text::Options_Text(int textAlignment) : alignment(textAlignment) { caption1 = withoutCaption; }

void Options_Text::SetText(std::string_view text) {
    if (caption1 != text) caption1 = std::string(text);
}

MenuRect Options_Text::GetRectBeforeGrowth() const {
    if (Width() != grown.Width() || Height() != grown.Height()) return GetRect();  // it has a new size
    return At(left + beforeGrowth.left - grown.left, top + beforeGrowth.top - grown.top, beforeGrowth.Width(),
              beforeGrowth.Height());
}

void Options_Text::GrowTo(int width, int height) {
    const auto half = [](int length) { return (length + 1) / 2; };
    const int x = alignment == Justify::centre  ? right - half(Width()) - half(width)
                  : alignment == Justify::right ? right - width
                                                : left;
    beforeGrowth = GetRectBeforeGrowth();
    SetRect(At(x, top + std::max(Height() / 2 - height / 2, 0), width, height));
    grown = GetRect();
}

void Options_Text::Draw() {
    constexpr size_t longest = 511;
    const MenuPen pen = GetPen();
    const std::string_view text = (translate ? Translated(caption1) : caption1).substr(0, longest);
    alignment = ParseAlignment(std::string_view(caption2).substr(0, 1), alignment);
    const MenuSize size = pen.Measure(text);
    if (size.width > Width() || size.height > Height()) GrowTo(size.width, size.height);
    const MenuPoint corner = GetOffsetPoint(0).value_or(MenuPoint{left, top});
    pen.DrawIn(text, At(corner.x, corner.y, Width(), Height()), alignment);
}

// --- the tooltip ----------------------------------------------------------------------------------

void Options_ToolTip::Update() {
    const Options_BaseGizmo* target = screens->GetToolTipGizmo();
    hasTarget = target != nullptr;
    if (target) SetText(target->toolTip.lines[0]);
}

void Options_ToolTip::Draw() {
    if (hasTarget) Options_Text::Draw();
}

// --- a file ---------------------------------------------------------------------------------------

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
    lastPointerY += moved;
    firstLine += moved < -shortestMove ? 1 : moved > shortestMove ? -1 : 0;
    firstLine = std::max(std::min(firstLine, int(lines.size()) - std::max(linesPerPage / 2, 0)), 0);
}
