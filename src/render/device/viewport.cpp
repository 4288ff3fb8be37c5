// Where a view draws: viewport, transforms and clears.
#include "render/renderdevice.h"
#include "scene/view.h"

using platform::RenderState;

RenderDevice::ScreenRect RenderDevice::GetScreenCopyRect() const { return screenCopyRect; }

void RenderDevice::SetViewport(float x, float y, float width, float height, float minDepth, float maxDepth) {
    if (!drawing) return;
    const Texture& target = currentTarget ? *currentTarget : *backBuffer;
    const ScreenRect rect{
        int(x),   int(y),  std::min(int(width), target.width), std::min(int(height), target.height),
        minDepth, maxDepth};
    const platform::Rect area{rect.x, rect.y, rect.x + rect.width, rect.y + rect.height};
    drawing->SetViewport(area, minDepth, maxDepth);
    drawing->SetScissorRect(area);
    SetRenderState(RenderState::scissorTest, 1u);
    screenCopyRect = rect;
}

void RenderDevice::SetViewportFromView(const View& view) {
    if (!drawing) return;
    const ViewRect rect = view.GetViewport();
    SetViewport(float(rect.left), float(rect.top), float(rect.width), float(rect.height));
    // A mirrored picture turns its triangles round.
    SetCullMode(view.flags & View::mirrored ? platform::cullCounterClockwise : platform::cullClockwise);
    constexpr uint32_t mirroredBlend = 0x4;
    blendMode &= ~mirroredBlend;
}

void RenderDevice::SetTransform(platform::TransformKind kind, const Matrix44& matrix) {
    if (drawing) drawing->SetTransform(kind, matrix.Data());
}

void RenderDevice::Clear(uint32_t color, const platform::Rect* rect, bool depthToo) {
    if (drawing) drawing->Clear(rect, true, color, depthToo);
}

void RenderDevice::ClearView(View* view, uint32_t clearFlags) {
    if (!drawing) return;
    constexpr uint32_t black = 0xFF000000;
    constexpr int everyStencilBit = 255;
    const auto clear = [&](const platform::Rect* rect, bool colorToo, uint32_t color) {
        drawing->Clear(rect, colorToo, color, true, 1, everyStencilBit);
    };
    if (clearFlags & clearWholeTarget) return clear(nullptr, true, black);
    if (!view) return clear(nullptr, !(clearFlags & clearDepthOnly), 0);
    const ViewRect part = view->GetViewport();
    const platform::Rect rect{part.left, part.top, part.left + part.width, part.top + part.height};
    if (clearFlags & clearDepthOnly) return clear(&rect, false, 0);
    if (view->background) {
        Texture& target = view->renderTarget ? *view->renderTarget : *GetActiveColorTarget();
        if (LoadTextureToVideo(view->background)) CopyTexture(*view->background, nullptr, target, &rect);
        return clear(&rect, false, 0);
    }
    clear(&rect, view->flags & View::clearAll, 0xFF000000 | view->clearColor);
}
