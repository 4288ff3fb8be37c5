/*
 * Makes other widgets the items of a scroll box and passes focus and mouse events on to the one
 * under the pointer. `AddGizmoItem` wraps a widget in an item; the handlers then ask
 * `GetHoveredWidget` anew for each event. Where it finds none, the box answers for itself.
 */
#include "screens/lists/boxofwidgets.h"

#include "ui/page.h"

void Options_SBGizmoScrollBox::AddGizmoItem(Options_BaseGizmo* box, Options_BaseGizmo& widget) {
    auto* list = dynamic_cast<Options_SBGizmoScrollBox*>(box);
    if (!list || !list->page || !widget.page || list->page->GetName() != widget.page->GetName()) return;
    // A widget that is already in the list is set again in its own item, so repeated calls add no
    // duplicates.
    for (int i = 0; i < list->GetItemCount(); ++i)
        if (auto* item = list->GetItem<Options_MenuItemGizmo>(i); item && item->GetGizmo() == &widget)
            return item->SetGizmo(widget);
    auto& item = list->AddItem<Options_MenuItemGizmo>();
    item.SetGizmo(widget);
    item.SetShown(false);
    list->LayoutItems();
}

void Options_SBGizmoScrollBox::Initialize() {
    Options_ScrollBox::Initialize();
    drawHighlights = false;
}

Options_BaseGizmo* Options_SBGizmoScrollBox::GetHoveredWidget() const {
    const MenuPoint at = GetPointer();
    const auto* item = GetItem<Options_MenuItemGizmo>(hoveredIndex);
    // The area is tested as well as the item, so that the part of an item that reaches beyond the
    // box does not react.
    return item && item->shown && IsInside(at, area) && item->Contains(at.x, at.y) ? item->GetGizmo()
                                                                                   : nullptr;
}

int Options_SBGizmoScrollBox::OnFocus() {
    Options_BaseGizmo* widget = GetHoveredWidget();
    return widget ? widget->OnFocus() : handled;
}

void Options_SBGizmoScrollBox::OnLostFocus() {
    Options_ScrollBox::OnLostFocus();
    if (Options_BaseGizmo* widget = GetHoveredWidget()) widget->OnLostFocus();
}

int Options_SBGizmoScrollBox::OnMousePress() {
    // The box handles the press in either case, but its answer counts only when no widget is
    // hovered.
    const int answer = Options_ScrollBox::OnMousePress();
    Options_BaseGizmo* widget = GetHoveredWidget();
    return widget ? widget->OnMousePress() : answer;
}

int Options_SBGizmoScrollBox::OnMouseRelease() {
    const int answer = Options_ScrollBox::OnMouseRelease();
    Options_BaseGizmo* widget = GetHoveredWidget();
    return widget ? widget->OnMouseRelease() : answer;
}

void Options_SBGizmoScrollBox::OnMouseMove() {
    if (Options_BaseGizmo* widget = GetHoveredWidget()) widget->OnMouseMove();
}
