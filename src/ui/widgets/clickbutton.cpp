#include "ui/widgets/clickbutton.h"

#include "ui/widgets/widgettext.h"

// --- the push button ------------------------------------------------------------------------------

// Shows the button as pressed or not, and as focused or not. A disabled button has only one look, and states
// beyond `disabledState` belong to subclasses, so neither is changed.
void Options_ClickButton::SetLook(bool pressed, bool focused) {
    if (state > disabledState || (state == disabledState && disabled)) return;
    SetState(focused ? (pressed ? clickedFocus : unclickedFocus) : (pressed ? clicked : unclicked));
}

void Options_ClickButton::SetClicked(bool pressed) { SetLook(pressed, IsFocused()); }
void Options_ClickButton::SetFocused(bool focused) { SetLook(IsClicked(), focused); }

void Options_ClickButton::SetDisabled(bool on) {
    Options_BaseGizmo::SetDisabled(on);
    if (on)
        SetState(disabledState);
    else
        SetFocused(IsFocused());
}

int Options_ClickButton::OnFocus() {
    if (state != unclicked && state != clicked) return refused;
    SetState(state == unclicked ? unclickedFocus : clickedFocus);
    return DelayFocusSound(*this, focusSoundDelay);
}

int DelayFocusSound(const Options_BaseGizmo& gizmo, int& delay) {
    constexpr int animationSteps = 2;
    const OptionsFrame* frame = gizmo.GetStateFrame(gizmo.GetState());
    if (!frame || frame->subFrames.empty()) return Options_BaseGizmo::handled;
    delay = animationSteps;
    return Options_BaseGizmo::refused;
}

void Options_ClickButton::OnLostFocus() {
    if (IsFocused()) SetState(unclicked);
    focusSoundDelay = 0;
}

int Options_ClickButton::Press() {
    if (OnPress() != handled) return refused;
    RunClickActions();
    return handled;
}

int Options_ClickButton::Release() {
    if (disabled || !IsUnderPointer() || OnClick() != handled) return refused;
    RunReleaseActions();
    return handled;
}

int Options_ClickButton::OnMousePress() {
    if (disabled) return refused;
    SetClicked(true);
    return Press();
}

int Options_ClickButton::OnMouseRelease() {
    SetClicked(false);
    return Release();
}

void Options_ClickButton::OnMouseMove() { OnDrag(); }
void Options_ClickButton::Update() { UpdateButton(); }

int Options_ClickButton::GetCaptionFont() const {
    if (state == clicked) return 2;
    if (disabled) return 4;
    return state == unclickedFocus ? 2 : state == clickedFocus ? 3 : 1;
}

void Options_ClickButton::Draw() {
    if (caption1.empty() || !attributes) return;
    const MenuRect own{GetX1(), GetY1(), GetX2(), GetY2()};
    const MenuRect box = own.Width() == 0 || own.Height() == 0 ? GetRect() : own;
    GetPen(GetCaptionFont()).DrawIn(Translated(caption1), box, justification);
}

// --- the toggle -----------------------------------------------------------------------------------

void Options_ToggleButton::SyncState() {
    const int32_t* flag = GetValuePointer();
    SetDisabled(!flag);
    if (!flag) return;
    const bool on = (*flag != 0) != inverted;
    if (on != IsClicked()) SetClicked(on);
}

void Options_ToggleButton::Draw() {
    SyncState();
    Options_ClickButton::Draw();
}

int Options_ToggleButton::OnMousePress() {
    if (disabled) return refused;
    SetClicked(true);
    if (int32_t* flag = GetValuePointer()) *flag = *flag == 0;
    return Press();
}

int Options_ToggleButton::OnMouseRelease() { return Release(); }

void Options_ToggleButton::Update() {
    SyncState();  // needed here, since the state's picture is drawn before `Draw`, which syncs it too
    if (const int32_t* flag = GetValuePointer()) caption1 = *flag ? caption2 : caption3;
}
