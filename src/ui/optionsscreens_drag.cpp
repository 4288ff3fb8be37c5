// Dragging a thing from one widget to another: its icon at the pointer, and the drop.
#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"

void Options_Screens::DrawDragIcon() {
    constexpr float delay = 0.2f;  // s; a mere click shows no icon
    if (pointer.dragTime <= delay || !drag.icon) return;
    Options_BaseGizmo* target = GizmoAtPointer();
    OptionsSurface* icon =
        target && target->CanAcceptDrop(drag.kind) ? drag.icon : FindSurface("NoDropIcon0000.bmp");
    const auto [x, y] = pointer.position;
    if (icon) DrawSurface(icon, MenuRect::At(x - icon->width, y, icon->width, icon->height));
}

void Options_Screens::StartDrag(std::string_view kind, std::string_view payload, int value,
                                OptionsSurface* icon) {
    if (!kind.empty()) drag = {std::string(kind), std::string(payload), value, icon};
}

void Options_Screens::Drop() {
    const Drag item = std::exchange(drag, {});
    Options_BaseGizmo* target = item.kind.empty() ? nullptr : GizmoAtPointer();
    if (target && target->CanAcceptDrop(item.kind)) target->AcceptDrop(item.kind, item.payload, item.value);
}
