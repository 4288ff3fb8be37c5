#include "ui/widgets/picture.h"

#include <algorithm>

#include "ui/drawing/drawing.h"
#include "ui/layer.h"
#include "ui/widgets/clickbutton.h"
#include "ui/widgets/widgettext.h"

// --- the picture ----------------------------------------------------------------------------------

const OptionsFrame* Options_Picture::GetPictureFrame() { return GetStateFrame(0); }

void Options_Picture::Draw() {
    constexpr uint32_t almostBlack = 0x010101;
    const OptionsFrame* frame = GetPictureFrame();
    if (!frame) {
        if (Width() > 0 && Height() > 0) FillRect(GetRect(), almostBlack);
    } else if (frame->surface && frame->Width() > 0 && frame->Height() > 0) {
        given = GetGivenSize();
        SetSize(frame->Width(), frame->Height());
        drawn = {Width(), Height()};
        DrawSprite(frame->surface, left, top, Width(), Height());
    }
}

void Options_Picture::Update() { UpdatePicture(); }

MenuSize Options_Picture::GetGivenSize() const {
    const MenuSize now{Width(), Height()};
    // If the size has been changed since the last drawing, the new one counts.
    return now == drawn ? given : now;
}

// --- the animation --------------------------------------------------------------------------------

void Options_Animation_Gizmo::SetState(int newState) {
    if (newState != state) state = 0, frameIndex = 0, frameTimer = 0;
}

int Options_Animation_Gizmo::OnFocus() {
    SetState(Options_ClickButton::unclickedFocus);
    return DelayFocusSound(*this, focusSoundDelay);
}

void Options_Animation_Gizmo::OnLostFocus() { focusSoundDelay = 0; }
void Options_Animation_Gizmo::OnMouseMove() { OnDrag(); }
void Options_Animation_Gizmo::Update() { UpdateAnimation(); }

// The caption begins at the first offset point. If that has no x or no y, the caption is centred in that
// direction.
void Options_Animation_Gizmo::Draw() {
    const Options_BaseLocation* container = page;
    if (!container) container = layer;
    if (caption1.empty() || !attributes || !container) return;
    const MenuPen pen = GetPen(disabled ? 2 : 1);
    const std::string_view caption = Translated(caption1);
    const MenuSize size = pen.Measure(caption);
    pen.Draw(caption, GetX1() < container->left ? left + (Width() - size.width) / 2 : GetX1(),
             GetY1() < container->top ? top + (Height() - size.height) / 2 : GetY1());
}

// --- the frame ------------------------------------------------------------------------------------

void Options_ThreeLineOpenTopBox::Draw() {
    constexpr int smallestSide = 10;
    const std::optional<MenuRect> gap = GetOffsetRect(0);
    if (!gap || Width() < smallestSide || Height() < smallestSide) return;
    const struct {
        uint32_t rightSide, leftSide;
    } rings[] = {{darkColour, lightColour}, {middleColour, middleColour}, {lightColour, darkColour}};
    for (int k = 0; const auto& [rightSide, leftSide] : rings) {
        const MenuRect ring{left + k, top + k, right - k, bottom - k};
        DrawLine({gap->right, gap->bottom + k}, {ring.right, ring.top}, rightSide);
        DrawLine({ring.right, ring.top}, {ring.right, ring.bottom}, rightSide);
        DrawLine({ring.left, ring.bottom}, {ring.right - 1, ring.bottom}, leftSide);
        DrawLine({ring.left, std::max(ring.top, gap->top + k)}, {ring.left, ring.bottom}, leftSide);
        if (ring.left < gap->left) DrawLine({ring.left, ring.top}, {gap->left, gap->top + k}, leftSide);
        ++k;
    }
}
