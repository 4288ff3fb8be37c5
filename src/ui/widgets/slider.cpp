#include "ui/widgets/slider.h"

#include <algorithm>
#include <cmath>

#include "input/scancodes.h"
#include "ui/drawing/drawing.h"
#include "ui/widgets/widgettext.h"

// --- the thumb on its track -----------------------------------------------------------------------

void Options_SliderBar::Initialize() {
    thumbOffset = 0;
    inputEnabled = true, dragging = false;
}

int Options_SliderBar::GetTrackLength() const {
    return std::max(vertical ? GetY2() - GetY1() : GetX2() - GetX1(), 0);
}

int Options_SliderBar::OnFocus() {
    SetState(underPointer);
    return handled;
}

void Options_SliderBar::OnLostFocus() { SetState(empty); }

void Options_SliderBar::MoveThumb(int offset) {
    if (offset == thumbOffset) return;
    thumbOffset = std::clamp(offset, 0, GetTrackLength());
    OnThumbMoved();
}

void Options_SliderBar::FollowPointer() {
    if (dragging) MoveThumb(vertical ? GetPointer().y - GetY1() : GetPointer().x - GetX1());
}

int Options_SliderBar::OnMousePress() {
    if (!TakesInput()) return handled;
    if (GetPointer().y >= GetY1() && GetPointer().y <= GetY2()) dragging = true;
    FollowPointer();
    if (OnPress() == handled) RunClickActions();
    return handled;
}

void Options_SliderBar::OnMouseMove() {
    if (!TakesInput()) return;
    FollowPointer();
    OnDrag();
}

int Options_SliderBar::OnMouseRelease() {
    dragging = false;
    if (OnClick() == handled) RunReleaseActions();
    return handled;
}

void Options_SliderBar::Draw() {
    DrawFill();
    if (inputEnabled) DrawThumb();
    if (!caption1.empty()) DrawValue();
    if (!caption2.empty()) DrawLabel();
}

void Options_SliderBar::DrawFill() {
    const OptionsFrame* frame = GetStateFrame(full);
    const int length = thumbOffset + std::max(vertical ? GetY1() - top : GetX1() - left, 0);
    if (!frame || length <= 0) return;
    const int width = vertical ? frame->Width() : length, height = vertical ? length : frame->Height();
    DrawSurfaceRegion(frame->surface, At(frame->left, frame->top, width, height),
                      At(left, top, width, height));
}

void Options_SliderBar::DrawThumb() {
    const OptionsFrame* frame = GetStateFrame(thumb);
    if (!frame) return;
    const int width = frame->Width(), height = frame->Height();
    const int x = vertical ? GetX1() - (GetX1() + width - GetX2()) / 2 : GetX1() + thumbOffset - width / 2;
    const int y = vertical ? GetY1() + thumbOffset - height / 2 : GetY1() - (GetY1() + height - GetY2()) / 2;
    DrawSprite(frame->surface, x, y, width, height);
}

void Options_SliderBar::DrawValue() {
    constexpr int startPair = 2, endPair = 5;
    const MenuPen pen = GetPen(1);
    const std::string_view value = Translated(caption1);
    if (const auto end = GetOffsetPoint(endPair))
        pen.Draw(value, end->x - pen.Measure(value).width, end->y);
    else
        pen.Draw(value, GetOffsetPairX(startPair), GetOffsetPairY(startPair));
}

void Options_SliderBar::DrawLabel() {
    constexpr int labelPair = 3;
    const MenuPen pen = GetPen(2);
    const std::string_view label = Translated(caption2);
    if (const auto box = GetOffsetRect(labelPair))
        pen.DrawIn(label, *box, Justify::centre);
    else if (const auto corner = GetOffsetPoint(labelPair))
        pen.DrawIn(label, {corner->x, corner->y, corner->x, bottom});
    else
        pen.Draw(label, right, top);
}

// --- bound to a number ----------------------------------------------------------------------------

void Options_HSliderBar::Update() {
    const SliderValue value = GetValuePointer();
    if (value && maxValue > minValue) {
        const float share = (value.Get() - minValue) / (maxValue - minValue);
        thumbOffset = share > 0 ? int(std::min(share, 1.0f) * float(GetTrackLength()) + 0.5f) : 0;
    } else {
        thumbOffset = 0;
        SetDisabled(true);
    }
    UpdateSlider();
}

void Options_HSliderBar::OnThumbMoved() {
    constexpr int shortestTrack = 6;
    const SliderValue value = GetValuePointer();
    if (!value || GetTrackLength() < shortestTrack) return;
    const float chosen = float(thumbOffset) / float(GetTrackLength()) * (maxValue - minValue) + minValue;
    if (value.real)
        *value.real = chosen;
    else
        *value.integer = int32_t(std::floor(chosen + 0.5f));
}

bool Options_HSliderBar::OnKeys(KeyCodes keys) {
    bool used = false;
    for (const uint16_t key : keys) {
        const int code = key & TypedKey::scanCodeMask;
        if (code != ScanCode::left && code != ScanCode::right) continue;
        used = true;
        const int step = code == ScanCode::left ? -1 : 1;
        const SliderValue value = GetValuePointer();
        if (!TakesInput()) continue;
        if (value.integer) {
            *value.integer = int32_t(std::max(std::min(value.Get() + float(step), maxValue), minValue));
            Update();
        } else {
            MoveThumb(thumbOffset + step);
        }
    }
    return used;
}
