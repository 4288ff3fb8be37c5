// Wiping what is drawn into, or a part of it, with one colour.
#include <epoxy/gl.h>

#include "platform/opengl/private.h"

namespace platform {

void GraphicsDevice::Clear(const Rect* rect, bool colorToo, uint32_t color, bool depthToo, float depth,
                           int stencil) {
    if (!self || !self->CanDraw()) return;
    Implementation& d = *self;
    d.BindTargets();
    Rect area = rect ? *rect : d.viewport;
    const auto cut = [&](const Rect& by) {
        area = {std::max(area.left, by.left), std::max(area.top, by.top), std::min(area.right, by.right),
                std::min(area.bottom, by.bottom)};
    };
    cut(d.viewport);
    if (d.states[size_t(RenderState::scissorTest)]) cut(d.scissor);
    if (area.Width() <= 0 || area.Height() <= 0) return;

    // Clears heed neither write masks nor sRGB.
    glDisable(GL_FRAMEBUFFER_SRGB);
    glEnable(GL_SCISSOR_TEST);
    glScissor(area.left, area.top, area.Width(), area.Height());
    if (colorToo) {
        const float values[4] = {float(color >> 16 & 255) / 255, float(color >> 8 & 255) / 255,
                                 float(color & 255) / 255, float(color >> 24) / 255};
        glColorMask(1, 1, 1, 1);
        for (int i = 0; i < maxTargets; ++i)
            if (d.targets[size_t(i)]) glClearBufferfv(GL_COLOR, i, values);
        d.ApplyState(RenderState::colorWrite);
    }
    if (depthToo && d.depthStencil) {
        glDepthMask(1);
        const SurfaceFormat format = d.depthStencil.image->GetDescription().format;
        if (format == SurfaceFormat::d24s8 || format == SurfaceFormat::d24x8)
            glClearBufferfi(GL_DEPTH_STENCIL, 0, depth, stencil);
        else
            glClearBufferfv(GL_DEPTH, 0, &depth);
        d.ApplyState(RenderState::depthWrite);
    }
    glScissor(d.scissor.left, d.scissor.top, d.scissor.Width(), d.scissor.Height());
    d.SuspendClipping(false);
}

bool GraphicsDevice::FillSurface(const Surface& surface, const Rect* part, uint32_t color) {
    if (!self || !self->CanDraw() || !surface || !Get(surface.image).texture ||
        !Get(surface.image).Contains(surface))
        return false;
    const Rect whole{0, 0, surface.image->GetWidth(surface.level), surface.image->GetHeight(surface.level)};
    const Rect area = part ? *part : whole;
    const float values[4] = {float(color >> 16 & 255) / 255, float(color >> 8 & 255) / 255,
                             float(color & 255) / 255, float(color >> 24) / 255};
    glDisable(GL_FRAMEBUFFER_SRGB);
    glEnable(GL_SCISSOR_TEST);
    glScissor(area.left, area.top, area.Width(), area.Height());
    glColorMask(1, 1, 1, 1);
    glClearNamedFramebufferfv(self->GetFrame(surface), GL_COLOR, 0, values);
    self->ApplyState(RenderState::colorWrite);
    glScissor(self->scissor.left, self->scissor.top, self->scissor.Width(), self->scissor.Height());
    self->SuspendClipping(false);
    return true;
}

}  // namespace platform
