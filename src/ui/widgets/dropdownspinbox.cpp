// The spin box that unfolds into a list of its values.
#include <algorithm>

#include "ui/widgets/dropdown.h"

namespace {
constexpr int previousPair = 4, nextPair = 6, scrollUpPair = 8, scrollDownPair = 10, firstRowPair = 12;
}  // namespace

void Options_DropDownSpinBox::Initialize() {
    FillOptions();
    previousZone = GetZone(*this, previousPair), nextZone = GetZone(*this, nextPair);
    upZone = GetZone(*this, scrollUpPair), downZone = GetZone(*this, scrollDownPair);
}

// Here the number of a button's disabled state has another meaning, so disabling must not set it.
void Options_DropDownSpinBox::SetDisabled(bool on) { Options_BaseGizmo::SetDisabled(on); }

bool Options_DropDownSpinBox::IsOpen() const {
    return state == open || state == upPressed || state == downPressed || state == overUp ||
           state == overDown;
}

int Options_DropDownSpinBox::GetRowCount() const {
    return attributes ? std::max(int(attributes->offsetPairs.size()) - firstRowPair, 0) : 0;
}

void Options_DropDownSpinBox::Scroll(int rows) {
    scrollOffset = std::max(std::min(scrollOffset + rows, int(options.size()) - GetRowCount()), 0);
}

void Options_DropDownSpinBox::Step(bool up) {
    const int count = std::max(int(options.size()), 1);
    currentIndex = (currentIndex + (up ? 1 : count - 1)) % count;
    OnIndexChanged(up);
}

void Options_DropDownSpinBox::Update() {
    const MenuPoint at = GetPointer();
    if (state == upPressed || state == downPressed)
        Scroll(state == upPressed ? -1 : 1);
    else if (IsOpen())
        SetState(IsInside(at, upZone) ? overUp : IsInside(at, downZone) ? overDown : open);
    else if (state != previousPressed && state != nextPressed)
        SetState(IsInside(at, previousZone) ? overPrevious : IsInside(at, nextZone) ? overNext : closed);
    UpdateButton();
}

int Options_DropDownSpinBox::OnMousePress() {
    if (disabled) return handled;
    const MenuPoint at = GetPointer();
    if (IsOpen()) {
        if (const int chosen = GetOptionAtPointer(); chosen >= 0) currentIndex = chosen;
        SetState(IsInside(at, upZone) ? upPressed : IsInside(at, downZone) ? downPressed : closed);
        if (IsOpen()) Scroll(state == upPressed ? -1 : 1);
    } else if (IsInside(at, previousZone) || IsInside(at, nextZone)) {
        SetState(IsInside(at, previousZone) ? previousPressed : nextPressed);
        Step(state == nextPressed);
    }
    OnPress();
    return handled;
}

int Options_DropDownSpinBox::OnMouseRelease() {
    constexpr std::pair<Look, Look> releases[] = {{previousPressed, overPrevious},
                                                  {nextPressed, overNext},
                                                  {upPressed, overUp},
                                                  {downPressed, overDown}};
    for (const auto& [from, to] : releases)
        if (state == from) SetState(to);
    return OnClick();
}

int Options_DropDownSpinBox::OnRightPress() {
    SetState(IsOpen() ? closed : open);
    return handled;
}

void Options_DropDownSpinBox::OnLostFocus() { SetState(closed); }

int Options_DropDownSpinBox::GetShownRowCount() const {
    return std::min(GetRowCount(), int(options.size()) - scrollOffset);
}

MenuPoint Options_DropDownSpinBox::GetRowCorner(int row) const {
    const MenuPoint offset = attributes->offsetPairs[size_t(firstRowPair + row)];
    return {left + offset.x, top + offset.y};
}

int Options_DropDownSpinBox::GetOptionAtPointer() const {
    for (int row = 0; row < GetShownRowCount(); ++row) {
        const MenuSize size = GetPen().Measure(Translated(options[size_t(scrollOffset + row)]));
        const MenuPoint corner = GetRowCorner(row);
        if (At(corner.x, corner.y, size.width, size.height).Holds(GetPointer())) return scrollOffset + row;
    }
    return -1;
}

void Options_DropDownSpinBox::Draw() {
    if (options.empty()) return;
    currentIndex = std::clamp(currentIndex, 0, int(options.size()) - 1);
    GetPen().Draw(Translated(options[size_t(currentIndex)]), GetX1(), GetY1());
    if (!IsOpen()) return;
    const int hovered = GetOptionAtPointer();
    for (int row = 0; row < GetShownRowCount(); ++row) {
        const int index = scrollOffset + row;
        const MenuPoint corner = GetRowCorner(row);
        GetPen(index == hovered ? 2 : 1).Draw(Translated(options[size_t(index)]), corner.x, corner.y);
    }
}
