#include "ui/widgets/spinbox.h"

#include <algorithm>

#include "ui/widgets/widgettext.h"

namespace {

constexpr int valuePair = 0, labelPair = 2, downPair = 4, upPair = 6, secondPair = 8;

struct CaptionWord {
    std::string_view word;
    int meaning;
};
constexpr CaptionWord valueAlignments[] = {
    {"dal", Justify::left}, {"dar", Justify::right}, {"dac", Justify::centre}};
constexpr CaptionWord arrowModes[] = {{"np", Options_SpinBox::noPlace},
                                      {"lp", Options_SpinBox::leftPlace},
                                      {"rp", Options_SpinBox::rightPlace}};

int FindMeaning(std::string_view caption, std::span<const CaptionWord> words, int otherwise) {
    for (const auto& [word, meaning] : words)
        if (caption.find(word) != caption.npos) return meaning;
    return otherwise;
}

}  // namespace

Options_SpinBox::Options_SpinBox(int mode)
    : arrowMode(mode), valueAlignment(mode == noPlace ? Justify::centre : Justify::left) {
    editable = false;
}

void Options_SpinBox::Initialize() {
    editable = false;
    labelAlignment = ParseAlignment(caption2, labelAlignment);
    valueAlignment = FindMeaning(caption3, valueAlignments, valueAlignment);
    arrowMode = FindMeaning(caption3, arrowModes, arrowMode);
}

int Options_SpinBox::OnFocus() {
    focused = true;
    SetState(underPointer);
    return handled;
}

void Options_SpinBox::OnLostFocus() {
    focused = false;
    SetState(idle);
}

void Options_SpinBox::OnPageEnter() { focused = false; }

int Options_SpinBox::OnMousePress() {
    if (disabled) return refused;
    const auto isIn = [&](int pair) { return IsInside(GetPointer(), GetZone(*this, pair)); };
    const State hit = isIn(downPair)     ? downPressed
                      : isIn(upPair)     ? upPressed
                      : isIn(secondPair) ? valuePressed
                                         : idle;
    if (hit != idle) {
        SetState(hit);
        repeatTimer = 0;
        if (stepOnPress) hit == valuePressed ? OnValueAreaPress() : Step(hit == upPressed);
        EndEditing();
    }
    if (OnPress() == handled) RunClickActions();
    return handled;
}

int Options_SpinBox::OnMouseRelease() {
    if (disabled) return refused;
    if (!stepOnPress && HasArrows()) {
        if (GetZone(*this, downPair).Holds(GetPointer()))
            Step(false);
        else if (GetZone(*this, upPair).Holds(GetPointer()))
            Step(true);
    }
    SetState(state == downPressed || state == upPressed ? afterStep : underPointer);
    if (OnClick() == handled) RunReleaseActions();
    return handled;
}

// Holding an arrow repeats its step. After a long frame, some of the steps that were missed are made up for.
void Options_SpinBox::OnMouseMove() {
    constexpr float firstRepeat = 0.85f, repeatBase = 0.75f;  // s
    constexpr float mostSteps = 5;
    if ((state != downPressed && state != upPressed) || disabled || !autoRepeat) return;
    repeatTimer += GetFrameTime();
    if (repeatTimer < firstRepeat) return;
    const float excess = repeatTimer - repeatBase;
    repeatTimer -= excess / 2;
    const bool up = state == upPressed;
    for (int steps = int(std::clamp(2 * excess, 1.0f, mostSteps)); steps > 0; --steps) Step(up);
}

void Options_SpinBox::Update() {
    if (disabled)
        SetState(disabledState);
    else if (state == disabledState || !IsUnderPointer())
        SetState(idle);
    else if (state == idle)
        SetState(underPointer);
    UpdateInput();
}

void Options_SpinBox::Draw() {
    if (!HasArrows()) return;
    const MenuRect value = GetZone(*this, valuePair), label = GetZone(*this, labelPair);
    DrawFittedText(GetPen(valueFont), GetText(), value, value.Width(), valueAlignment, translateValue);
    if (const auto second = GetOffsetRect(secondPair))
        DrawFittedText(GetPen(3), secondText, *second, value.Width(), valueAlignment, translateValue);
    DrawFittedText(GetPen(2), caption1, label, label.Width(), labelAlignment, translateValue);
}
