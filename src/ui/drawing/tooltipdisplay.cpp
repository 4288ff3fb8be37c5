#include "ui/drawing/tooltipdisplay.h"

#include <algorithm>

#include "ui/drawing/drawing.h"
#include "ui/drawing/resources.h"

namespace {

constexpr float delay = 0.75f, fadeIn = 0.25f;  // s

float GetMargin(MenuSize line) { return float(line.height) / 4; }

// The `Anchor` values repeat left, right and centre in this order, as `Justify` has them, so the remainder by
// 3 is the alignment.
int ToJustification(int anchor) { return Justify::left + std::max(anchor, 0) % 3; }

}  // namespace

void ToolTipDisplay::Rest(float frameTime) { hoverTime = std::min(hoverTime + frameTime, delay + fadeIn); }

MenuRect ToolTipDisplay::Place(const MenuRect& widget, int anchorX, MenuSize line, int lineCount,
                               float growth) {
    constexpr int gap = 3;
    const auto within = [](int value, int lowest, int highest) {
        return std::max(std::min(value, highest), lowest);
    };
    const int fullHeight = line.height * lineCount;
    const int width = RoundToPixel((float(line.width) + 2 * GetMargin(line)) * growth);
    const int height = RoundToPixel(float(fullHeight) * growth);
    const int x = within(anchorX, widget.left, widget.right) - width / 2;
    const bool below = widget.bottom + gap + fullHeight <= designSize.height;
    const int y = below ? widget.bottom + gap : widget.top - gap - height;
    return MenuRect::At(within(x, 0, designSize.width - width), within(y, 0, designSize.height - height),
                        width, height);
}

void ToolTipDisplay::Draw(MenuResources& resources, Options_BaseGizmo* hovered, MenuPoint pointer) {
    if (!hovered || hoverTime < delay || !resources.host.ShowsToolTips()) {
        gizmo = nullptr;
        return;
    }
    const GizmoToolTip& tip = hovered->toolTip;
    if (std::exchange(gizmo, hovered) != hovered) {
        anchorX = pointer.x;
        background = resources.LoadSurface(tip.backgroundMap);
    }

    const MenuPen pen =
        resources.GetToolTipPen().Scaled(tip.fontScaleX, tip.fontScaleY).Coloured(tip.fontColour);
    MenuSize line;
    int lineCount = 0;
    for (size_t i = 0; i < tip.lines.size(); ++i) {
        if (tip.lines[i].empty()) continue;
        const MenuSize size = pen.Measure(tip.lines[i]);
        line = {std::max(line.width, size.width), std::max(line.height, size.height)};
        lineCount = int(i) + 1;
    }
    if (lineCount == 0 || !pen.font) return;

    const float progress = std::min((hoverTime - delay) / fadeIn, 1.0f), growth = progress * progress;
    const MenuRect box = Place(*gizmo, anchorX, line, lineCount, growth);
    if (tip.backgroundMap.empty()) BlendRect(box, tip.backgroundColour);
    DrawSurface(background, box, tip.backgroundColour);
    const int margin = RoundToPixel(GetMargin(line) * growth), pitch = box.Height() / lineCount;
    for (int i = 0; i < lineCount; ++i)
        pen.Scaled(growth, growth)
            .DrawIn(tip.lines[size_t(i)],
                    MenuRect::At(box.left + margin, box.top + i * pitch, box.Width() - 2 * margin, pitch),
                    ToJustification(tip.justification));
}
