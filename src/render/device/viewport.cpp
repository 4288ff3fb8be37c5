// Where a view draws: viewport and transforms.
#include "render/renderdevice.h"
#include "scene/view.h"

using platform::RenderState;

// Without a current target the back buffer sets the limits. Fractions are cut off, and a width of
// 1280 on a target 1024 wide becomes 1024.
void RenderDevice::SetViewport(float x, float y, float width, float height, float minDepth, float maxDepth) {
    if (!drawing) return;
    const Texture& target = currentTarget ? *currentTarget : *backBuffer;
    const ScreenRect rect{
        int(x),   int(y),  std::min(int(width), target.width), std::min(int(height), target.height),
        minDepth, maxDepth};
    // Viewport and scissor share one area given by its edges: x 100 and width 200 end at 300.
    const platform::Rect area{rect.x, rect.y, rect.x + rect.width, rect.y + rect.height};
    drawing->SetViewport(area, minDepth, maxDepth);
    drawing->SetScissorRect(area);
    SetRenderState(RenderState::scissorTest, 1u);
    // Kept for GetScreenCopyRect, in the size after the limits.
    screenCopyRect = rect;
}

void RenderDevice::SetViewportFromView(const View& view) {
    if (!drawing) return;
    const ViewRect rect = view.GetViewport();
    SetViewport(float(rect.left), float(rect.top), float(rect.width), float(rect.height));
    // A mirrored picture turns its triangles round.
    SetCullMode(view.flags & View::mirrored ? platform::cullCounterClockwise : platform::cullClockwise);
    constexpr uint32_t mirroredBlend = 0x4;
    // Cleared for mirrored and unmirrored views alike, so nothing carries over from the view
    // before.
    blendMode &= ~mirroredBlend;
}

void RenderDevice::SetTransform(platform::TransformKind kind, const Matrix44& matrix) {
    if (drawing) drawing->SetTransform(kind, matrix.Data());
}
