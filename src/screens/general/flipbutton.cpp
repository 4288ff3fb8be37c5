/*
 * Turns presses, releases and focus changes into looks, and holds a click back until the turning
 * animation has run. A release over the button starts the turn and sets `clickPending`; `Update`
 * waits for the last subframe, settles the look and only then calls `OnClick`. While it turns, the
 * button refuses focus and presses.
 */
#include "screens/general/flipbutton.h"

#include "ui/layer.h"

void Options_SmartButton::SetDisabled(bool on) {
    if (on != disabled) Options_ClickButton::SetDisabled(on);
}

void Options_SmartButton::SetClicked(bool down) {
    // A release over the button turns it to its other side. A release elsewhere goes back to the
    // focused look of the side it had.
    if (down && (state == normal || state == normalFocus))
        SetState(pressed);
    else if (down && (state == selected || state == selectedFocus))
        SetState(pressedSelected);
    else if (!down && state == pressed)
        IsUnderPointer() ? Turn(turningSelected) : SetState(normalFocus);
    else if (!down && state == pressedSelected)
        IsUnderPointer() ? Turn(turningNormal) : SetState(selectedFocus);
}

void Options_SmartButton::SetFocused(bool on) {
    // A button that has been enabled again may still look unavailable, and leaves that look here.
    // Pressed and turning looks match neither branch, so a change of focus cannot break off a
    // turn.
    if (state == normal || state == normalFocus || (state == unavailable && !disabled))
        SetState(on ? normalFocus : normal);
    else if (state == selected || state == selectedFocus)
        SetState(on ? selectedFocus : selected);
}

int Options_SmartButton::OnFocus() {
    SetFocused(true);
    return disabled || IsTurning() ? refused : handled;
}

int Options_SmartButton::OnMousePress() {
    if (disabled || IsTurning()) return refused;
    SetClicked(true);
    return Press();
}

int Options_SmartButton::OnMouseRelease() {
    if (disabled || (state != pressed && state != pressedSelected)) return refused;
    SetClicked(false);
    clickPending = IsTurning();
    if (clickPending) UnselectOthers();
    return clickPending ? handled : refused;
}

void Options_SmartButton::Update() {
    if (IsTurning()) {
        // Without attributes there are no frames to wait for, and the turn ends at once.
        if (attributes && frameIndex < attributes->CountSubFrames(state)) return;
        SetState(state == turningSelected ? selected : normal);
        frameIndex = 0;
    }
    // The flag is cleared before `OnClick` runs, so one release gives one click. A button disabled
    // during its turn loses the click.
    if (std::exchange(clickPending, false) && !disabled && OnClick() == handled) RunReleaseActions();
}

void Options_SmartButton::Turn(Look turning) {
    SetState(turning);
    frameIndex = 0;
}

void Options_SmartButton::UnselectOthers() const {
    if (!layer) return;
    for (const GizmoPointer& gizmo : page ? page->gizmos : layer->gizmos) {
        auto* other = dynamic_cast<Options_SmartButton*>(gizmo.get());
        if (!other || other == this || other->disabled) continue;
        const bool inGroup = other->HasName("LVL1") || other->HasName("LVL2") || other->HasName("LVL3");
        if (inGroup && other->state != normal && other->state != normalFocus) other->Turn(turningNormal);
    }
}
