// The way of a frame to the screen, and what the screen shows.
#include <SDL.h>
#include <epoxy/gl.h>

#include "platform/opengl/private.h"

namespace platform {

// Copies the finished back buffer into a front image and from there to the window, so the front
// image keeps the last frame for GetFrontBuffer to read back. Drawing and reading back need a
// device that is created and ready. Present is also where a driver reset is noticed: it changes
// the device state, and frames are refused as lost until that state is ready again.
bool GraphicsDevice::BeginScene() { return self && self->CanDraw(); }
bool GraphicsDevice::EndScene() { return self && self->CanDraw(); }

PresentResult GraphicsDevice::Present() {
    if (!IsCreated()) return PresentResult::failed;
    Implementation& d = *self;
    if (d.state == DeviceState::ready && glGetGraphicsResetStatus() != GL_NO_ERROR)
        d.state = DeviceState::canReset;
    if (d.state != DeviceState::ready) return PresentResult::lost;
    const int width = d.parameters.width, height = d.parameters.height;
    const Rect whole{0, 0, width, height};
    d.Blit({d.front}, whole, {d.backBuffer}, whole, Filter::none);
    // Without a window the frame ends in the front image, which still counts as shown.
    if (!d.parameters.window) return PresentResult::shown;

    // The window's rows run upwards, so the picture is turned over.
    SDL_Window* window = static_cast<SDL_Window*>(d.parameters.window);
    int shownWidth = width, shownHeight = height;
    // The drawable may differ in size from the back buffer: 800x600 on a drawable of 1600x1200 is
    // stretched with GL_LINEAR, while equal sizes are copied with GL_NEAREST.
    SDL_GL_GetDrawableSize(window, &shownWidth, &shownHeight);
    const bool scaled = shownWidth != width || shownHeight != height;
    // A scissor rectangle left from drawing would cut this blit as well.
    d.SuspendClipping(true);
    glBlitNamedFramebuffer(d.GetFrame({d.front}), 0, 0, 0, width, height, 0, shownHeight, shownWidth, 0,
                           GL_COLOR_BUFFER_BIT, scaled ? GL_LINEAR : GL_NEAREST);
    d.SuspendClipping(false);
    SDL_GL_SwapWindow(window);
    return PresentResult::shown;
}

Surface GraphicsDevice::GetBackBuffer() const { return self ? Surface{self->backBuffer} : Surface(); }

ImageRef GraphicsDevice::GetFrontBuffer() const {
    if (!self || !self->CanDraw()) return nullptr;
    ImageDescription description = self->front->GetDescription();
    const ImageRef raw = CreateSystemImage(description);
    description.format = SurfaceFormat::x8r8g8b8;  // the screen shows no transparency
    const ImageRef opaque = CreateSystemImage(description);
    description.format = SurfaceFormat::a8r8g8b8;
    const ImageRef copy = CreateSystemImage(description);
    // The download needs an image of the front's own format; the conversions come after it.
    self->Download({self->front}, Get(raw).Pixels(0, 0));
    CopyPixels({opaque}, nullptr, {raw}, nullptr, Filter::none);
    CopyPixels({copy}, nullptr, {opaque}, nullptr, Filter::none);
    return copy;
}

void GraphicsDevice::SetGammaRamp(const GammaRamp& ramp) {
    // The ramp is three runs of 256 entries, for red, green and blue.
    if (IsCreated() && self->parameters.window && !self->parameters.windowed)
        SDL_SetWindowGammaRamp(static_cast<SDL_Window*>(self->parameters.window), &ramp[0], &ramp[256],
                               &ramp[512]);
}

}  // namespace platform
