// Wiping a view's part of its target before it is drawn anew.
#include "render/renderdevice.h"
#include "scene/view.h"

void RenderDevice::Clear(uint32_t color, const platform::Rect* rect, bool depthToo) {
    if (drawing) drawing->Clear(rect, true, color, depthToo);
}

// The cases are tested in order of rank: the whole target beats every other flag, and a missing
// view beats the depth flag.
void RenderDevice::ClearView(View* view, uint32_t clearFlags) {
    if (!drawing) return;
    constexpr uint32_t black = 0xFF000000;
    constexpr int everyStencilBit = 255;
    // Depth and stencil are wiped in every case; only the area and the colour vary.
    const auto clear = [&](const platform::Rect* rect, bool colorToo, uint32_t color) {
        drawing->Clear(rect, colorToo, color, true, 1, everyStencilBit);
    };
    if (clearFlags & clearWholeTarget) return clear(nullptr, true, black);
    if (!view) return clear(nullptr, !(clearFlags & clearDepthOnly), 0);
    // The rectangle holds edges, not sizes: left 100 and width 200 give right 300.
    const ViewRect part = view->GetViewport();
    const platform::Rect rect{part.left, part.top, part.left + part.width, part.top + part.height};
    if (clearFlags & clearDepthOnly) return clear(&rect, false, 0);
    if (view->background) {
        Texture& target = view->renderTarget ? *view->renderTarget : *GetActiveColorTarget();
        if (LoadTextureToVideo(view->background)) CopyTexture(*view->background, nullptr, target, &rect);
        // Colour is left alone here, or the picture just copied would be wiped.
        return clear(&rect, false, 0);
    }
    clear(&rect, view->flags & View::clearAll, 0xFF000000 | view->clearColor);
}
