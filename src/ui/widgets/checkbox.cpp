#include "ui/widgets/checkbox.h"

#include "ui/widgets/widgettext.h"

namespace {
constexpr int boxPair = 0, captionPair = 2;
}

void Options_CheckBox::Initialize() {
    SetState(checkState);
    labelAlignment = ParseAlignment(caption2, labelAlignment);
}

void Options_CheckBox::Update() { UpdateCheckBox(); }

void Options_CheckBox::ShowChecked(bool on) {
    SetChecked(on);
    SetState(checkState);
}

int Options_CheckBox::OnFocus() {
    if (checkState != disabledState) checkState = IsChecked() ? checkedFocus : uncheckedFocus;
    return handled;
}

void Options_CheckBox::OnLostFocus() {
    if (checkState != disabledState) SetChecked(IsChecked());
}

int Options_CheckBox::OnMousePress() {
    const bool enabled = !disabled && checkState != disabledState;
    if (enabled && IsInside(GetPointer(), GetZone(*this, boxPair))) SetChecked(!IsChecked());
    SetState(checkState);
    return enabled ? OnPress() : refused;
}

void Options_CheckBox::Draw() {
    const int font = IsChecked() ? 1 : 2;
    if (caption1.empty() || GetFontName(font).empty()) return;
    GetPen(font).DrawIn(Translated(caption1), GetZone(*this, captionPair), labelAlignment);
}
