#include "ui/widgets/dropdown.h"

#include <algorithm>

void Options_DropDown::UpdateItems() {
    for (const auto& item : items) item->SetShown(IsOpen() || IsBuilderActive(*this));
}

int Options_DropDown::OnMousePress() {
    SetState(IsOpen() ? openPressed : closedPressed);
    const int answer = OnPress();
    UpdateItems();
    return answer;
}

int Options_DropDown::OnMouseRelease() {
    SetState(IsOpen() ? closedFocus : openFocus);
    const int answer = OnClick();
    UpdateItems();
    return answer;
}

int Options_DropDown::OnFocus() {
    SetState(IsOpen() ? openFocus : closedFocus);
    UpdateItems();
    return handled;
}

void Options_DropDown::OnLostFocus() {
    const MenuPoint at = GetPointer();
    const bool ontoItem = state == openPressed && std::ranges::any_of(items, [&](const auto& item) {
                              return item->Contains(at.x, at.y);
                          });
    SetState(ontoItem ? openFocus : IsOpen() ? open : closed);
    UpdateItems();
}

void Options_DropDown::OnPageEnter() {
    SetState(closed);
    UpdateItems();
}

void Options_DropDown::Update() {
    if (IsBuilderActive(*this)) UpdateItems();
    UpdateDropDown();
}
