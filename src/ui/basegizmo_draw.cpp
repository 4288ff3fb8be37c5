// How a widget's pictures are drawn and animated.
#include <algorithm>

#include "ui/basegizmo.h"
#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"

// Steps a widget's state animation and draws the result. DrawFrame runs a pending Initialize
// first, then advances the animation even for an invisible widget, and last draws the picture of
// the current state followed by the widget's own Draw. SetState restarts frameTimer only on a real
// change of state and leaves frameIndex as it is. The sprites are a separate list: RebuildSprites
// fills it from the attribute set, and PlaceSprite moves and draws one entry of it.
void Options_BaseGizmo::SetState(int newState) {
    if (std::exchange(state, newState) != newState) frameTimer = 0;
}

bool Options_BaseGizmo::AdvanceStateAnimation() {
    const OptionsFrame* frame = GetStateFrame(state);
    if (!frame) return false;
    const int last = int(frame->subFrames.size());
    if (last == 0) return frameIndex = 0, false;
    if ((frameTimer += GetFrameTime()) <= frame->animationStep) return false;

    // Reached only when a step is due, so focusSoundDelay counts animation steps, not drawn
    // frames. A state without subFrames has returned before this and does not count it down.
    if (focusSoundDelay != 0 && --focusSoundDelay == 0) PlaySound(GizmoSound::focus);
    frameTimer = 0;
    switch (frame->animationRule) {
        case OptionsFrame::playOnce:
        case OptionsFrame::playOnPageEnter:
            frameIndex = std::min(frameIndex + 1, last);
            break;
        case OptionsFrame::loop:
            // frameIndex takes one value more than there are subFrames: with 3 of them it runs 0,
            // 1, 2, 3, 0.
            frameIndex = (frameIndex + 1) % (last + 1);
            break;
    }
    return true;
}

void Options_BaseGizmo::DrawFrame() {
    if (initializePending) {
        Initialize();
        initializePending = false;
    }
    AdvanceStateAnimation();
    if (!visible) return;
    const OptionsFrame* frame = GetStateFrame(state);
    if (frame) frame = frame->GetAnimationFrame(frameIndex);
    if (frame && frame->surface)
        DrawSprite(frame->surface, left, top, std::min(frame->Width(), frame->surface->width),
                   std::min(frame->Height(), frame->surface->height));
    Draw();
}

std::array<uint32_t, 4> Options_BaseGizmo::GetColours() const {
    constexpr uint32_t white = 0x00FFFFFF;
    return {white, white, white, white};
}

void Options_BaseGizmo::DrawSprite(OptionsSurface* surface, int x, int y, int width, int height) const {
    DrawSurface(surface, At(x, y, width, height));
}

void Options_BaseGizmo::DrawSprite(OptionsSurface* surface, int x, int y) const {
    if (surface) DrawSprite(surface, x, y, surface->width, surface->height);
}

void Options_BaseGizmo::DrawSprite(const OptionsFrame* frame, int x, int y) const {
    if (frame) DrawSprite(frame->surface, x, y, frame->Width(), frame->Height());
}

void Options_BaseGizmo::RebuildSprites() {
    // Without an attribute set the old sprites stay, because the return comes before the clearing.
    if (!attributes) return;
    sprites.clear();
    for (const OptionsFrame& frame : attributes->frames)
        if (frame.surface) AddSpriteForSurface(*frame.surface);
}

OptionsSprite& Options_BaseGizmo::AddSpriteForSurface(OptionsSurface& surface) {
    OptionsSprite& sprite = AddBlankSprite(surface.width, surface.height);
    sprite.surface = &surface;
    return sprite;
}

OptionsSprite& Options_BaseGizmo::AddBlankSprite(int width, int height) {
    return sprites.emplace_back(OptionsSprite{nullptr, At(left, top, width, height)});
}

void Options_BaseGizmo::PlaceSprite(int index, const MenuRect& place) {
    // A negative index turns into a huge size_t, so this one comparison refuses both ends.
    if (size_t(index) >= sprites.size()) return;
    sprites[size_t(index)].place = place;
    sprites[size_t(index)].Draw();
}
