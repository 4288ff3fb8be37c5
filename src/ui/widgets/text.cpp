#include "ui/widgets/text.h"

#include <algorithm>

#include "ui/optionsscreens.h"
#include "ui/script/scriptkeys.h"
#include "ui/widgets/widgettext.h"

// --- a line ---------------------------------------------------------------------------------------

Options_Text::Options_Text(int textAlignment) : alignment(textAlignment) { caption1 = withoutCaption; }

void Options_Text::SetText(std::string_view text) {
    if (caption1 != text) caption1 = std::string(text);
}

MenuRect Options_Text::GetRectBeforeGrowth() const {
    // A widget that somebody has resized after it had grown keeps its new size.
    if (Width() != grown.Width() || Height() != grown.Height()) return GetRect();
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
