// Where and how a view draws: the render target, viewport, clears, transforms, and the last full-screen step.
#include "foundation/tracelog.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "render/textures/textureresources.h"
#include "scene/view.h"

using platform::RenderState;

// --- the choice of the colour target --------------------------------------------------------------

Texture* RenderDevice::GetActiveColorTarget() const {
    // The offscreen target goes before the alternate one, and the back buffer is the fallback when
    // neither is both switched on and present.
    if (offscreenActive && hdBackBuffer) return hdBackBuffer;
    return alternateActive && alternateTarget ? alternateTarget : backBuffer;
}

bool RenderDevice::IsOffscreenTargetActive() const { return offscreenActive; }
bool RenderDevice::IsZTargetActive() const { return zTargetActive; }

// The flag has to change before SetRenderTarget(nullptr), which asks GetActiveColorTarget for the
// target to bind. Switching off may leave alternateTarget null if the texture is not found, and
// the back buffer then takes over.
void RenderDevice::UseOffscreenTarget(bool on) {
    if (!drawing || !hdBackBuffer || on == offscreenActive) return;
    offscreenActive = on;
    alternateTarget = on ? hdBackBuffer : FindTexture("RenderTarget00");
    SetRenderTarget(nullptr);
}

void RenderDevice::UseAlternateTarget(bool on) {
    if (!drawing || on == alternateActive) return;
    alternateActive = on;
    // The back buffer stands in, so that the call below has a texture to bind.
    if (on && !alternateTarget) alternateTarget = backBuffer;
    SetRenderTarget(on ? alternateTarget : nullptr);
}

// Stays off when there is no device or no such texture, whatever the caller asked for.
void RenderDevice::UseZTarget(bool on) { zTargetActive = on && drawing && FindTexture("ZTarget"); }

// --- the render target ----------------------------------------------------------------------------

Texture* RenderDevice::GetRenderTarget() const { return currentTarget; }

// A null texture means the active colour target. When the call gives up early, currentTarget and
// currentFace keep their old values, so they go on describing the last target that was bound.
void RenderDevice::SetRenderTarget(Texture* texture, View* view) {
    if (!drawing) return;
    Texture& target = texture ? *texture : *GetActiveColorTarget();
    // Only cube textures have faces to choose from. A negative face in the view, such as -1,
    // counts as face 0.
    const int face = target.Has(Texture::cube) && view ? std::max(view->targetFace, 0) : 0;
    if (&target == currentTarget && face == currentFace) return;
    if (!target.Has(Texture::renderTarget)) return;

    // A target whose video texture is gone gets it made again on demand. One that is a plain video
    // surface is not handled here.
    if (!target.Has(Texture::videoSurface) && !GetImage(target, Texture::videoTexture) &&
        CreateTextureResources(target, 1, uint32_t(target.msaaMode)) != 0) {
        SetEngineError(-1, "Error restoring render target for texture %s", target.name.c_str());
        return;
    }
    for (SamplerCache& sampler : samplers)  // what is drawn into cannot be read
        if (sampler.GetTexture() == &target) sampler.ClearTexture();
    const platform::Surface color = GetBestSurface(
        target, 0, target.Has(Texture::videoSurface) ? Texture::videoSurface : Texture::videoTexture, face);
    if (!color) return;
    platform::Surface depth;
    if (!target.Has(Texture::noZBuffer)) {
        const auto depthOf = [](const Texture& owner) {
            const platform::ImageRef image = GetImage(owner, Texture::videoTexture);
            return platform::Surface{image ? image : GetImage(owner, Texture::videoSurface)};
        };
        // The target's own depth buffer comes first, then the screen's.
        if (target.zBuffer) depth = depthOf(*target.zBuffer);
        if (!depth) depth = depthOf(*zBuffer);
        // Both must have as many samples: a target that the screen's depth does not fit gets its own.
        const int samples = color.image->GetDescription().samples;
        // If the colour has 4 samples and the screen's depth has 1, the target gets its own depth
        // buffer with 4. The next call finds it through target.zBuffer and does not make another.
        if (depth && depth.image->GetDescription().samples != samples &&
            CreateZBuffer(nullptr, target, samples, false) == 0)
            depth = depthOf(*target.zBuffer);
    }
    drawing->SetRenderTarget(0, color);
    // For a noZBuffer target this passes the empty surface, so the depth buffer of the previous
    // target does not stay bound.
    drawing->SetDepthStencil(depth);
    currentTarget = &target;
    currentFace = face;
}

// --- viewports, transforms, clears ----------------------------------------------------------------

RenderDevice::ScreenRect RenderDevice::GetScreenCopyRect() const { return screenCopyRect; }

void RenderDevice::SetViewport(float x, float y, float width, float height, float minDepth, float maxDepth) {
    if (!drawing) return;
    const Texture& target = currentTarget ? *currentTarget : *backBuffer;
    // The size is limited by the target that is bound now, so a viewport has to be set after
    // SetRenderTarget, not before it.
    const ScreenRect rect{
        int(x),   int(y),  std::min(int(width), target.width), std::min(int(height), target.height),
        minDepth, maxDepth};
    const platform::Rect area{rect.x, rect.y, rect.x + rect.width, rect.y + rect.height};
    drawing->SetViewport(area, minDepth, maxDepth);
    drawing->SetScissorRect(area);
    SetRenderState(RenderState::scissorTest, 1u);
    // GetScreenCopyRect hands this out, so it must match what the device was given.
    screenCopyRect = rect;
}

void RenderDevice::SetViewportFromView(const View& view) {
    if (!drawing) return;
    const ViewRect rect = view.GetViewport();
    SetViewport(float(rect.left), float(rect.top), float(rect.width), float(rect.height));
    // A mirrored picture turns its triangles round.
    SetCullMode(view.flags & View::mirrored ? platform::cullCounterClockwise : platform::cullClockwise);
    // The bit is removed whichever way the view is turned, so it never depends on the cull mode
    // chosen above.
    constexpr uint32_t mirroredBlend = 0x4;
    blendMode &= ~mirroredBlend;
}

void RenderDevice::SetTransform(platform::TransformKind kind, const Matrix44& matrix) {
    if (drawing) drawing->SetTransform(kind, matrix.Data());
}

void RenderDevice::Clear(uint32_t color, const platform::Rect* rect, bool depthToo) {
    if (drawing) drawing->Clear(rect, true, color, depthToo);
}

// The cases are tried in order, and the first that applies ends the call. Depth is cleared in all
// of them; they differ in the area and in what happens to the colour.
void RenderDevice::ClearView(View* view, uint32_t clearFlags) {
    if (!drawing) return;
    constexpr uint32_t black = 0xFF000000;
    constexpr int everyStencilBit = 255;
    const auto clear = [&](const platform::Rect* rect, bool colorToo, uint32_t color) {
        drawing->Clear(rect, colorToo, color, true, 1, everyStencilBit);
    };
    // Comes before the other tests, so it wins over clearDepthOnly and ignores the view's
    // rectangle.
    if (clearFlags & clearWholeTarget) return clear(nullptr, true, black);
    if (!view) return clear(nullptr, !(clearFlags & clearDepthOnly), 0);
    const ViewRect part = view->GetViewport();
    const platform::Rect rect{part.left, part.top, part.left + part.width, part.top + part.height};
    if (clearFlags & clearDepthOnly) return clear(&rect, false, 0);
    // The picture takes the place of a colour clear, so the clear after it leaves colour alone and
    // would otherwise wipe the picture out. If the picture cannot be loaded, the old colour stays.
    if (view->background) {
        Texture& target = view->renderTarget ? *view->renderTarget : *GetActiveColorTarget();
        if (LoadTextureToVideo(view->background)) CopyTexture(*view->background, nullptr, target, &rect);
        return clear(&rect, false, 0);
    }
    // Alpha is forced to full: a clear colour of 0x00204060 becomes 0xFF204060. Without clearAll
    // only depth is cleared.
    clear(&rect, view->flags & View::clearAll, 0xFF000000 | view->clearColor);
}

// --- the last step of a view ----------------------------------------------------------------------

void RenderDevice::ApplyPostProcess(bool copyToHdr, bool finalPass, View* view) {
    if (!drawing || (!copyToHdr && !finalPass)) return;
    platform::Rect rect{0, 0, backBufferWidth, backBufferHeight};
    if (view) {
        const ViewRect part = view->GetViewport();
        rect = {part.left, part.top, part.left + part.width, part.top + part.height};
    }
    // A failed draw is only logged, so the steps after it still run.
    const auto draw = [&](Polygon& quad, Texture* target) {
        if (quad.Draw(target, view) != 0) TRACE(2, "A post-processing polygon could not be drawn");
    };
    if (copyToHdr && hdBackBuffer && !hdTargets.empty() && hdQuad) {
        CopySurfaceToTexture(*hdBackBuffer, *hdBackBuffer, rect);
        if (!finalPass) return draw(*hdQuad, backBuffer);
        Texture* screen = FindTexture("RenderTarget00");
        // The back buffer takes the result when the intermediate texture does not exist.
        draw(*hdQuad, screen ? screen : backBuffer);
    }
    if (!finalPass || !alternateQuad) return;
    // Without the first step, alternateQuad needs the current picture as a texture, so the active
    // target is copied over before drawing.
    if (!copyToHdr && !screenTargets.empty())
        CopySurfaceToTexture(*GetActiveColorTarget(), *screenTargets[0], rect);
    draw(*alternateQuad, backBuffer);
}
