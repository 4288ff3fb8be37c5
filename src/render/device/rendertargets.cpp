// Textures that are drawn into: made, with their depth, and chosen.
#include "render/renderdevice.h"
#include "render/textures/textureresources.h"
#include "scene/view.h"

using platform::FormatUse;
using platform::ImageDescription;
using platform::ImageMemory;
using platform::ImageRef;
using platform::SurfaceFormat;

// --- making ---------------------------------------------------------------------------------------

int RenderDevice::MakeTargetTexture(Texture& texture) {
    const FormatUse use = texture.Has(Texture::cube) ? FormatUse::cubeTarget : FormatUse::targetTexture;
    SurfaceFormat format = GetOwnFormat(texture);
    // A format that cannot serve as a target is replaced by one of the same bit depth, and a
    // floating format stays floating. An r16f texture of 16 bits gets formats.targetR16F, while a
    // depth other than 16 or 32 takes the format of the back buffer.
    if (!graphics->SupportsFormat(format, use)) {
        const bool floating = format == SurfaceFormat::r16f || format == SurfaceFormat::r32f;
        format = texture.bitDepth == 32   ? (floating ? formats.targetR32F : formats.target32)
                 : texture.bitDepth == 16 ? (floating ? formats.targetR16F : formats.target16)
                                          : drawing->GetPresentParameters().format;
    }
    ImageDescription description = DescribeImage(texture, format, ImageMemory::video, 1);
    description.target = true, description.lockable = texture.Has(Texture::lockable);
    // Eviction frees video memory for one second attempt. The lambda runs only when the first
    // MakeImage has failed, because the condition below stops at the first success.
    const auto retry = [&] {
        EvictTextures(true);
        return MakeImage(texture, Texture::videoTexture, description);
    };
    // The format is checked again because the replacement chosen above may be unsupported as well.
    if (!graphics->SupportsFormat(format, use) ||
        (!MakeImage(texture, Texture::videoTexture, description) && !retry()))
        return TextureError("Error 0x%x creating D3D render target texture", GetStoredPixelFormat(texture));
    // A depth record that the texture already has is kept, so making the colour image again does
    // not replace its depth.
    if (texture.Has(Texture::noZBuffer) || texture.zBuffer) return 0;
    return CreateZBuffer(nullptr, texture, 1, texture.Has(Texture::depthTexture));
}

// Gives the texture a depth image of its own size, as a readable texture or a plain surface. The
// 24-bit format is tried before the 16-bit one, and the first that passes the checks ends the
// search. Without a device it returns 0 and makes nothing, so callers must not take 0 as proof
// that texture.zBuffer exists.
int RenderDevice::CreateZBuffer(const VideoDriver*, Texture& texture, int samples, bool depthTexture) {
    if (!drawing) return 0;
    ImageDescription description{
        .memory = ImageMemory::video, .width = texture.width, .height = texture.height, .target = true};
    // A depth texture has one sample whatever was asked for; for a surface, a request of 0 or less
    // becomes 1.
    description.samples = depthTexture ? 1 : std::max(samples, 1);
    const auto orElse = [](SurfaceFormat format, SurfaceFormat other) {
        return format == SurfaceFormat::none ? other : format;
    };
    ImageRef image;
    for (const SurfaceFormat format :
         {depthTexture ? orElse(formats.depthTexture24, SurfaceFormat::d24x8) : SurfaceFormat::d24x8,
          depthTexture ? orElse(formats.depthTexture16, SurfaceFormat::d16) : SurfaceFormat::d16}) {
        if (!graphics->SupportsFormat(format,
                                      depthTexture ? FormatUse::depthTexture : FormatUse::depthSurface) ||
            (description.samples > 1 && !graphics->SupportsSamples(format, description.samples)))
            continue;
        description.format = format;
        image = drawing->CreateImage(description);
        break;
    }
    if (!image)
        return description.format == SurfaceFormat::a8r8g8b8 ? TextureError("Error creating zbuffer")
               : depthTexture
                   ? TextureError("Error 0x%x creating HW zbuffer texture", int(description.format))
                   : TextureError("Error 0x%x creating HW zbuffer surface", int(description.format));
    // The record is made only once the image exists, so a failure above leaves the depth that the
    // texture had before.
    texture.CreateZBufferRecord();
    Texture& record = *texture.zBuffer;
    const uint32_t kind = depthTexture ? Texture::videoTexture : Texture::videoSurface;
    record.pixelFormat = FromD3DFormat(description.format).pixelFormat;
    // The flag and the image slot must name the same kind, since SetRenderTarget and
    // ReleaseZBuffer find the image by its slot.
    record.flags |= kind;
    record.levels = 1;
    SetImage(record, kind, image);
    ++statistics.videoTexturesMade;
    return 0;
}

// Samplers and the device let go of the depth before its record is destroyed. The samplers hold
// plain pointers, which would otherwise point at a deleted texture.
int RenderDevice::ReleaseZBuffer(Texture& texture) {
    if (!drawing || !texture.zBuffer) return 0;
    for (SamplerCache& sampler : samplers)
        if (sampler.GetTexture() == texture.zBuffer.get()) sampler.ClearTexture();
    const ImageRef bound = drawing->GetDepthStencil().image;
    // The test for a bound image comes first, as an empty reference could otherwise match the
    // record's unused slot.
    if (bound && (bound == GetImage(*texture.zBuffer, Texture::videoTexture) ||
                  bound == GetImage(*texture.zBuffer, Texture::videoSurface)))
        drawing->SetDepthStencil({});
    texture.zBuffer.reset();
    return 0;
}

// --- the choice of the colour target --------------------------------------------------------------

Texture* RenderDevice::GetActiveColorTarget() const {
    // The high-range buffer goes before the alternate target, and the back buffer is what remains
    // when neither is both switched on and present.
    if (offscreenActive && hdBackBuffer) return hdBackBuffer;
    return alternateActive && alternateTarget ? alternateTarget : backBuffer;
}

bool RenderDevice::IsOffscreenTargetActive() const { return offscreenActive; }
bool RenderDevice::IsZTargetActive() const { return zTargetActive; }

void RenderDevice::UseOffscreenTarget(bool on) {
    if (!drawing || !hdBackBuffer || on == offscreenActive) return;
    // The flag has to change before SetRenderTarget(nullptr), which asks GetActiveColorTarget for
    // the new choice.
    offscreenActive = on;
    // Switching off looks the texture up by name. If there is none, alternateTarget is null and
    // GetActiveColorTarget falls back to the back buffer.
    alternateTarget = on ? hdBackBuffer : FindTexture("RenderTarget00");
    SetRenderTarget(nullptr);
}

void RenderDevice::UseAlternateTarget(bool on) {
    if (!drawing || on == alternateActive) return;
    alternateActive = on;
    if (on && !alternateTarget) alternateTarget = backBuffer;
    // Switching off passes null, so the target becomes the high-range buffer if that is active,
    // and the back buffer if not.
    SetRenderTarget(on ? alternateTarget : nullptr);
}

void RenderDevice::UseZTarget(bool on) { zTargetActive = on && drawing && FindTexture("ZTarget"); }

// --- the render target ----------------------------------------------------------------------------

Texture* RenderDevice::GetRenderTarget() const { return currentTarget; }

void RenderDevice::SetRenderTarget(Texture* texture, View* view) {
    if (!drawing) return;
    Texture& target = texture ? *texture : *GetActiveColorTarget();
    // The face counts only for a cube drawn for a view; a negative targetFace is taken as face 0.
    const int face = target.Has(Texture::cube) && view ? std::max(view->targetFace, 0) : 0;
    // The face is compared too, because the six sides of a cube share one Texture and each needs a
    // binding of its own.
    if (&target == currentTarget && face == currentFace) return;
    if (!target.Has(Texture::renderTarget)) return;

    // A target without a surface of its own may have lost its image, for example by eviction, and
    // gets it back here before it is bound.
    if (!target.Has(Texture::videoSurface) && !GetImage(target, Texture::videoTexture) &&
        CreateTextureResources(target, 1, uint32_t(target.msaaMode)) != 0) {
        SetEngineError(-1, "Error restoring render target for texture %s", target.name.c_str());
        return;
    }
    for (SamplerCache& sampler : samplers)  // a texture cannot be read while it is the target
        if (sampler.GetTexture() == &target) sampler.ClearTexture();
    const platform::Surface color = GetBestSurface(
        target, 0, target.Has(Texture::videoSurface) ? Texture::videoSurface : Texture::videoTexture, face);
    // currentTarget and currentFace are written only at the very end, so they go on describing the
    // earlier binding when this returns.
    if (!color) return;
    platform::Surface depth;
    if (!target.Has(Texture::noZBuffer)) {
        const auto depthOf = [](const Texture& owner) {
            const platform::ImageRef image = GetImage(owner, Texture::videoTexture);
            return platform::Surface{image ? image : GetImage(owner, Texture::videoSurface)};
        };
        // The target's own depth comes first, then the one shared with the screen. A target marked
        // noZBuffer skips this and is bound with an empty depth.
        if (target.zBuffer) depth = depthOf(*target.zBuffer);
        if (!depth) depth = depthOf(*zBuffer);
        // Colour and depth must have as many samples: a target that the screen's depth does not fit gets its
        // own.
        const int samples = color.image->GetDescription().samples;
        // With a colour image of 4 samples and a screen depth of 1, CreateZBuffer makes a depth of
        // 4 samples for the target, and depthOf reads it back from the new record.
        if (depth && depth.image->GetDescription().samples != samples &&
            CreateZBuffer(nullptr, target, samples, false) == 0)
            depth = depthOf(*target.zBuffer);
    }
    drawing->SetRenderTarget(0, color);
    drawing->SetDepthStencil(depth);
    currentTarget = &target;
    currentFace = face;
}
