// The images behind a texture: made, found, locked, copied, filled and released.
#include <cmath>
#include <cstdarg>

#include "foundation/text.h"
#include "render/renderdevice.h"
#include "render/textures/textureresources.h"

using platform::Filter;
using platform::FormatUse;
using platform::ImageDescription;
using platform::ImageMemory;
using platform::ImageRef;
using platform::ImageShape;
using platform::Surface;
using platform::SurfaceFormat;

namespace {

[[gnu::format(printf, 1, 2)]] int Fail(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    // The finished message passes through "%s", so a percent sign in it, perhaps from a texture
    // name, isn't read as a format again. The result is -1 on every path, which lets callers write
    // return Fail(...).
    SetEngineError(-1, "%s", FormatTextV(format, arguments).c_str());
    va_end(arguments);
    return -1;
}

constexpr uint32_t systemOrManaged = Texture::systemTexture | Texture::managedTexture;
constexpr uint32_t textureKinds = systemOrManaged | Texture::videoTexture;

// The samples that a mode flag of `GetMultisampleFlag` stands for.
int GetSamples(uint32_t msaaMode) {
    // The lowest set bit decides, and bit n means n + 2 samples: 1 gives 2, 4 gives 4, and 6 gives
    // 3 because bit 1 is found first. No bit among the low 15 means a single sample.
    for (int bit = 0; bit < 15; ++bit)
        if (msaaMode & (1u << bit)) return bit + 2;
    return 1;
}

ImageDescription Describe(const Texture& texture, SurfaceFormat format, ImageMemory memory, int levels) {
    ImageDescription description{
        .format = format, .memory = memory, .width = texture.width, .height = texture.height};
    // Cubes need square faces and volumes need a depth that a texture doesn't record, so both
    // borrow the longer side. At 256 by 128, a volume becomes 256 by 128 by 256 and a cube gets
    // faces of 256 by 256.
    const int larger = std::max(texture.width, texture.height);
    if (texture.Has(Texture::volume)) description.shape = ImageShape::volume, description.depth = larger;
    if (texture.Has(Texture::cube)) {
        description.shape = ImageShape::cube;
        description.width = description.height = larger;
    }
    description.levels = levels;
    return description;
}

// Surfaces are flat even when the texture is a cube or volume, so the shape and the level count
// are left at their defaults.
ImageDescription DescribeSurface(const Texture& texture, SurfaceFormat format, ImageMemory memory) {
    return {.format = format, .memory = memory, .width = texture.width, .height = texture.height};
}

// Pixels of three bytes are kept in four.
int GetStoredPixelFormat(const Texture& texture) {
    return texture.pixelFormat == rgb888 ? int(rgbX888) : texture.pixelFormat;
}

// A cube or volume takes the longer side for all: a narrow strip must not grow into gigabytes.
bool IsTooLargeForShape(const Texture& texture) {
    // A 512 by 512 volume gets 512 slices, which is 512 MiB at four bytes a texel; at 1024 it
    // would be 4 GiB. Cubes are limited only when their sides differ, since a 2048 by 1 strip
    // would become six faces of 2048 by 2048.
    constexpr int longestStrip = 1024, longestVolume = 512;
    const int longer = std::max(texture.width, texture.height);
    return (texture.Has(Texture::cube) && texture.width != texture.height && longer > longestStrip) ||
           (texture.Has(Texture::volume) && longer > longestVolume);
}

}  // namespace

// --- making and releasing -------------------------------------------------------------------------

SurfaceFormat RenderDevice::GetOwnFormat(const Texture& texture) const {
    // A pixel format without a counterpart gives none instead of an error, so it is up to the
    // callers to notice.
    return ToD3DFormat(GetStoredPixelFormat(texture)).value_or(SurfaceFormat::none);
}

bool RenderDevice::MakeImage(Texture& texture, uint32_t kind, const ImageDescription& description) {
    const ImageRef image = drawing->CreateImage(description);
    // On failure the texture is left untouched, which lets MakeTargetTexture simply try again. The
    // counter below goes up for images in system memory as well.
    if (!image) return false;
    SetImage(texture, kind, image);
    ++statistics.videoTexturesMade;
    return true;
}

int RenderDevice::MakeVideoSurface(Texture& texture, uint32_t msaaMode) {
    const bool target = texture.Has(Texture::renderTarget);
    ImageDescription description = DescribeSurface(texture, GetOwnFormat(texture), ImageMemory::video);
    // A plain surface can be locked without asking; a render target only if the texture carries
    // the flag.
    description.lockable = texture.Has(Texture::lockable) || !target;
    if (target) {
        // Unless the texture insists on its own format, a target follows its bit depth: 16 and 32
        // have formats chosen for the device, and other depths take the format of the screen.
        if (!texture.Has(Texture::ownFormat))
            description.format = texture.bitDepth == 16   ? formats.target16
                                 : texture.bitDepth == 32 ? formats.target32
                                                          : drawing->GetPresentParameters().format;
        description.target = true;
        description.samples = GetSamples(msaaMode);
        // Format and sample count are checked before creation, so that each refusal gets its own
        // message. A single sample needs no check.
        if (!graphics->SupportsFormat(description.format, FormatUse::target))
            return Fail("Error 0x%x while verifying render target format", int(description.format));
        if (description.samples > 1 && !graphics->SupportsSamples(description.format, description.samples))
            return Fail("Error 0x%x MSAA mode %d not suppported for surface type %d", int(description.format),
                        description.samples, int(description.format));
    }
    if (MakeImage(texture, Texture::videoSurface, description)) return 0;
    return Fail(target ? "Error 0x%x creating D3D render target" : "Error 0x%x creating D3D image surface",
                GetStoredPixelFormat(texture));
}

int RenderDevice::MakeProcessorTexture(Texture& texture, uint32_t kind, ImageMemory memory, int levels) {
    if (!MakeImage(texture, kind, Describe(texture, GetOwnFormat(texture), memory, levels)))
        return Fail(texture.Has(Texture::cube | Texture::volume)
                        ? "Error 0x%x creating D3D cube render target"
                        : "Error 0x%x creating D3D render target",
                    GetStoredPixelFormat(texture));
    // Read back from the image, so the texture records the number of levels that really exist and
    // not the number asked for.
    texture.levels = GetImage(texture, kind)->GetDescription().levels;
    return 0;
}

int RenderDevice::MakeVideoTexture(Texture& texture, int levels) {
    ImageDescription description = Describe(texture, GetOwnFormat(texture), ImageMemory::video, levels);
    // LockSurface tests this same flag before it locks a video texture, so the flag has to be set
    // before the image is made.
    description.lockable = texture.Has(Texture::lockable);
    if (MakeImage(texture, Texture::videoTexture, description)) return 0;
    return Fail("Error 0x%x creating D3D texture", GetStoredPixelFormat(texture));
}

int RenderDevice::MakeTargetTexture(Texture& texture) {
    const FormatUse use = texture.Has(Texture::cube) ? FormatUse::cubeTarget : FormatUse::targetTexture;
    SurfaceFormat format = GetOwnFormat(texture);
    // The texture's own format is preferred. If the device can't draw into it, the bit depth picks
    // a replacement, and one-channel float formats get a float replacement so that their values
    // aren't squeezed into colour channels.
    if (!graphics->SupportsFormat(format, use)) {
        const bool floating = format == SurfaceFormat::r16f || format == SurfaceFormat::r32f;
        format = texture.bitDepth == 32   ? (floating ? formats.targetR32F : formats.target32)
                 : texture.bitDepth == 16 ? (floating ? formats.targetR16F : formats.target16)
                                          : drawing->GetPresentParameters().format;
    }
    ImageDescription description = Describe(texture, format, ImageMemory::video, 1);
    description.target = true, description.lockable = texture.Has(Texture::lockable);
    // One further attempt after evicting textures, in case the first failed for lack of video
    // memory. It isn't repeated.
    const auto retry = [&] {
        EvictTextures(true);
        return MakeImage(texture, Texture::videoTexture, description);
    };
    // The replacement may be unsupported too, hence the second check; when it fails, neither
    // creation is tried.
    if (!graphics->SupportsFormat(format, use) ||
        (!MakeImage(texture, Texture::videoTexture, description) && !retry()))
        return Fail("Error 0x%x creating D3D render target texture", GetStoredPixelFormat(texture));
    // A z-buffer that already exists is kept. Otherwise its result becomes the result of the whole
    // call, so -1 can come back although the colour image was made.
    if (texture.Has(Texture::noZBuffer) || texture.zBuffer) return 0;
    return CreateZBuffer(nullptr, texture, 1, texture.Has(Texture::depthTexture));
}

int RenderDevice::CreateTextureResources(Texture& texture, int levels, uint32_t msaaMode) {
    // Without a device, dropping the images counts as success; the kind flags stay, so a later
    // call with a device can make them.
    if (!drawing) {
        texture.resources.reset();
        return 0;
    }
    if (IsTooLargeForShape(texture)) {
        SetEngineError(-1, "Texture %s is too large for its shape", texture.name.c_str());
        return -1;
    }
    // A kind is made only if it is flagged and has no image yet, so calling again fills gaps and
    // leaves existing images alone. After a failure, the images made before it stay with the
    // texture.
    const auto missing = [&](uint32_t kind) { return texture.Has(kind) && !GetImage(texture, kind); };
    if (missing(Texture::systemSurface) &&
        !MakeImage(texture, Texture::systemSurface,
                   DescribeSurface(texture, GetOwnFormat(texture), ImageMemory::system)))
        return Fail("Error 0x%x creating D3D image surface", GetStoredPixelFormat(texture));
    if (missing(Texture::videoSurface) && MakeVideoSurface(texture, msaaMode) != 0) return -1;

    // The mipMapping flag governs flat textures alone: without it they get one level, while cubes
    // and volumes get the levels asked for.
    const int wanted = texture.Has(Texture::cube | Texture::volume) || (flags & mipMapping) ? levels : 1;
    // A managed texture ends here in either case, so its systemTexture and videoTexture flags are
    // not acted on.
    if (texture.Has(Texture::managedTexture)) {
        if (GetImage(texture, Texture::managedTexture)) return 0;
        return MakeProcessorTexture(texture, Texture::managedTexture, ImageMemory::managed, wanted);
    }
    if (missing(Texture::systemTexture) &&
        MakeProcessorTexture(texture, Texture::systemTexture, ImageMemory::system, wanted) != 0)
        return -1;
    if (!missing(Texture::videoTexture)) return 0;
    // A render target ignores the wanted count, because MakeTargetTexture asks for one level.
    return texture.Has(Texture::renderTarget) ? MakeTargetTexture(texture)
                                              : MakeVideoTexture(texture, wanted);
}

int RenderDevice::ReleaseTextureResources(Texture& texture) {
    if (drawing) {
        ReleaseZBuffer(texture);
        ReleaseTextureVideo(texture, true);
        // The device must not go on regarding a texture without images as its current target.
        if (currentTarget == &texture) currentTarget = nullptr;
    }
    texture.resources.reset();
    // With the kind flags gone, CreateTextureResources makes nothing for this texture until a kind
    // is set again.
    texture.flags &= ~uint32_t(Texture::resourceKinds);
    return 0;
}

// --- z-buffers ------------------------------------------------------------------------------------

int RenderDevice::CreateZBuffer(const VideoDriver*, Texture& texture, int samples, bool depthTexture) {
    if (!drawing) return 0;
    ImageDescription description{
        .memory = ImageMemory::video, .width = texture.width, .height = texture.height, .target = true};
    // A depth texture is limited to one sample whatever the caller asks; for a plain depth
    // surface, 0 and negative counts become 1.
    description.samples = depthTexture ? 1 : std::max(samples, 1);
    const auto orElse = [](SurfaceFormat format, SurfaceFormat other) {
        return format == SurfaceFormat::none ? other : format;
    };
    ImageRef image;
    // 24 bits of depth are tried before 16. The first format to pass both checks is the only one
    // created: if that creation fails, the loop ends without going on to 16 bits.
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
    // The format is assigned only once one has passed the checks, so the colour format found here
    // means that neither did, and the message has no depth format to report.
    if (!image)
        return description.format == SurfaceFormat::a8r8g8b8 ? Fail("Error creating zbuffer")
               : depthTexture ? Fail("Error 0x%x creating HW zbuffer texture", int(description.format))
                              : Fail("Error 0x%x creating HW zbuffer surface", int(description.format));
    // The z-buffer is a texture record of its own, owned by the texture. The kind tells what it is
    // good for: videoTexture can be read by shaders, videoSurface only serves for depth tests.
    texture.CreateZBufferRecord();
    Texture& record = *texture.zBuffer;
    const uint32_t kind = depthTexture ? Texture::videoTexture : Texture::videoSurface;
    record.pixelFormat = FromD3DFormat(description.format).pixelFormat;
    record.flags |= kind;
    record.levels = 1;
    SetImage(record, kind, image);
    ++statistics.videoTexturesMade;
    return 0;
}

int RenderDevice::ReleaseZBuffer(Texture& texture) {
    if (!drawing || !texture.zBuffer) return 0;
    // The samplers hold plain pointers, so they have to let go before the record is destroyed
    // below.
    for (SamplerCache& sampler : samplers)
        if (sampler.GetTexture() == texture.zBuffer.get()) sampler.ClearTexture();
    const ImageRef bound = drawing->GetDepthStencil().image;
    // The test of bound comes first because the record normally has only one of the two kinds; an
    // empty binding would otherwise equal the missing image.
    if (bound && (bound == GetImage(*texture.zBuffer, Texture::videoTexture) ||
                  bound == GetImage(*texture.zBuffer, Texture::videoSurface)))
        drawing->SetDepthStencil({});
    texture.zBuffer.reset();
    return 0;
}

// --- finding surfaces -----------------------------------------------------------------------------

Surface RenderDevice::GetBestSurface(Texture& texture, int level, uint32_t kind, int face) {
    if (!drawing) return {};
    // A kind of 0 means whatever kinds the texture is flagged with. Among several, textures go
    // before surfaces, and copies the processor can reach go before those in video memory.
    const uint32_t kinds = kind ? kind : texture.flags & Texture::resourceKinds;
    const auto fail = [](const char* message) {
        SetEngineError(-1, "%s", message);
        return Surface();
    };
    Surface surface;
    if (kinds & textureKinds) {
        surface.image =
            GetImage(texture, kinds & systemOrManaged ? Texture::systemTexture : Texture::videoTexture);
        surface.level = level, surface.face = texture.Has(Texture::cube) ? face : 0;
        if (!surface) return fail("Invalid surface type specified for GetBestSurface");
        // An image with 4 levels accepts 0 to 3. The face counts for cubes only; for other
        // textures it was set to 0 above, so a stray face number does no harm.
        if (level < 0 || level >= surface.image->GetDescription().levels || surface.face < 0 ||
            surface.face > 5)
            return fail("Invalid source MIP level specified for GetBestSurface");
        return surface;
    }
    if (kinds & (Texture::systemSurface | Texture::videoSurface)) {
        // The back buffer's image is asked of the device each time, unless the system surface is
        // wanted. Level and face play no part for surfaces.
        const bool onScreen = texture.Has(Texture::deviceOwned) && !(kinds & Texture::systemSurface);
        surface.image = onScreen && &texture == backBuffer
                            ? drawing->GetBackBuffer().image
                            : GetImage(texture, kinds & Texture::systemSurface ? Texture::systemSurface
                                                                               : Texture::videoSurface);
        return surface ? surface : fail("Invalid surface type specified for GetBestSurface");
    }
    return fail("Invalid source surface specified for GetBestSurface");
}

uint8_t* RenderDevice::LockSurface(Texture& texture, int level, uint32_t kind, int face) {
    // Cleared first, so that a lock that fails leaves a pitch of 0 and not that of an earlier
    // lock.
    texture.pitch = 0;
    if (!drawing) return nullptr;
    const uint32_t kinds = kind ? kind : texture.flags & Texture::resourceKinds;
    // True if a video texture is among the kinds and no system or managed kind is. Such a texture
    // can be locked only if it was created for that.
    const bool inVideo =
        !(kinds & (systemOrManaged | Texture::systemSurface)) && (kinds & Texture::videoTexture);
    if (inVideo && !texture.Has(Texture::lockable)) {
        SetEngineError(-1, "Cannot lock video memory texture unless created as lockable.");
        return nullptr;
    }
    // The surface isn't remembered, so UnlockSurface has to be given the same level, kind and face
    // to find it again.
    if (const Surface surface = GetBestSurface(texture, level, kind, face)) {
        const platform::LockedPixels locked = drawing->Lock(surface);
        texture.pitch = locked.pitch;
        if (locked.pixels) return static_cast<uint8_t*>(locked.pixels);
    }
    // Reached when no surface was found and also when the lock itself failed. In the first case it
    // replaces the more exact message from GetBestSurface.
    SetEngineError(-1, "Invalid source surface specified for LockSurface");
    return nullptr;
}

void RenderDevice::UnlockSurface(Texture& texture, int level, uint32_t kind, int face) {
    if (!drawing) return;
    if (const Surface surface = GetBestSurface(texture, level, kind, face))
        drawing->Unlock(surface);
    else
        SetEngineError(-1, "Invalid source surface specified for UnlockSurface");
    texture.pitch = 0;
}

// --- copies ---------------------------------------------------------------------------------------

namespace {

// False for an empty surface, and for managed images too, which the copies below handle as memory
// of the processor.
bool IsInVideo(const Surface& surface) {
    return surface && surface.image->GetDescription().memory == ImageMemory::video;
}

// Between any two memories, without scaling.
bool CopyAcross(platform::GraphicsDevice& device, const Surface& target, const Surface& source) {
    // The order matters: once both sides in video memory are dealt with, each later test knows
    // that the other side lies outside it. Only the last case is done by the processor.
    if (IsInVideo(target) && IsInVideo(source))
        return device.Stretch(target, nullptr, source, nullptr, Filter::none);
    if (IsInVideo(target)) return device.UpdateSurface(target, 0, 0, source);
    if (IsInVideo(source)) return device.ReadTarget(target, source);
    return platform::CopyPixels(target, nullptr, source, nullptr, Filter::none);
}

}  // namespace

int RenderDevice::RefreshSurface(Texture& texture, uint32_t from, uint32_t to) {
    if (!drawing) return 0;
    const ImageRef source = GetImage(texture, from), target = GetImage(texture, to);
    // A missing image on either side is no failure: the copy is left out and the result is still
    // 0.
    if (source && target && !CopyAcross(*drawing, {target}, {source}))
        return Fail("HW error during surface refresh.");
    texture.flags |= Texture::inStep;
    return 0;
}

int RenderDevice::RefreshTexture(Texture& texture, uint32_t from, uint32_t to, int level) {
    if (!drawing) return 0;
    // Only system to video and video to system copy anything. Another pair of kinds falls through,
    // marks the texture as in step and returns 0.
    if (from == Texture::systemTexture && to == Texture::videoTexture) {
        const ImageRef source = GetImage(texture, Texture::systemTexture);
        if (!source) return Fail("Update texture: Error getting texture ptrs - system to video.");
        // The flag can outlive the image, for instance after video memory was given up, so the
        // image is made again before it is filled.
        if (!GetImage(texture, Texture::videoTexture) && texture.Has(Texture::videoTexture) &&
            CreateTextureResources(texture, 1, uint32_t(texture.msaaMode)) != 0)
            return Fail("Error restoring render target for texture %s", texture.name.c_str());
        // Updates the image as a whole; the level argument counts only in the other direction.
        if (!drawing->UpdateImage(GetImage(texture, Texture::videoTexture), source))
            return Fail("HW error during texture refresh - system to video.");
    } else if (from == Texture::videoTexture && to == Texture::systemTexture) {
        // Checked first because ReadTarget reads from render targets; an ordinary video texture is
        // refused with a message.
        if (!texture.Has(Texture::renderTarget))
            return Fail("Update texture: Source texture is not a render target - video to system.");
        const ImageRef source = GetImage(texture, from), target = GetImage(texture, to);
        if (!source || !target) return Fail("Update texture: Error getting texture ptrs - video to system.");
        if (!drawing->ReadTarget({target, level}, {source, level}))
            return Fail("HW error during texture refresh - video to system.");
    }
    texture.flags |= Texture::inStep;
    return 0;
}

int RenderDevice::CopyTexture(Texture& source, const platform::Rect* sourceRect, Texture& target,
                              const platform::Rect* targetRect, int level) {
    if (!drawing) return 0;
    constexpr uint32_t videoKinds = Texture::videoSurface | Texture::videoTexture;
    // Looks only at video kinds and takes the texture before the surface. A texture with neither
    // yields an empty surface and fails the test below.
    const auto surfaceOf = [&](Texture& texture) {
        const uint32_t kind = texture.flags & videoKinds;
        return kind ? GetBestSurface(
                          texture, level,
                          kind & Texture::videoTexture ? Texture::videoTexture : Texture::videoSurface)
                    : Surface();
    };
    const Surface from = surfaceOf(source), to = surfaceOf(target);
    if (!from || !to) return Fail("Update texture: Error getting surface ptrs - video to video.");
    // Linear filtering is used only with a source rectangle, where the two sizes may well differ.
    // Both sides use the same level.
    if (!drawing->Stretch(to, targetRect, from, sourceRect, sourceRect ? Filter::linear : Filter::none))
        return Fail("HW error during texture copy - video to video.");
    target.flags |= Texture::inStep;
    return 0;
}

// What was drawn into a target, to where shaders can read it.
void RenderDevice::CopySurfaceToTexture(Texture& source, Texture& target, const platform::Rect& rect) {
    // The two sides prefer opposite kinds: the source its surface, where drawing goes, and the
    // target its texture, which shaders can sample.
    const bool ownSurface = source.Has(Texture::videoSurface);
    const Surface from =
        GetBestSurface(source, 0, ownSurface ? Texture::videoSurface : Texture::videoTexture);
    const bool readable = target.Has(Texture::videoTexture);
    const Surface to = GetBestSurface(target, 0, readable ? Texture::videoTexture : Texture::videoSurface);
    // Also covers the lack of a device, since GetBestSurface then returns empty surfaces; the
    // device is used below without a further check.
    if (!from || !to) return;
    // The same rectangle serves both sides, so the pixels keep their position. If it covers the
    // target exactly, both are passed as null, meaning each surface in full.
    const bool whole =
        rect.left == 0 && rect.top == 0 && rect.right == target.width && rect.bottom == target.height;
    drawing->Stretch(to, whole ? nullptr : &rect, from, whole ? nullptr : &rect, Filter::none);
    target.flags |= Texture::inStep;
}

int RenderDevice::CopyRect(Texture& source, int sourceX, int sourceY, Texture& target, int x, int y,
                           int width, int height, uint32_t colorKey) {
    if (!drawing) return 0;
    const Surface from = GetBestSurface(source), to = GetBestSurface(target);
    if (!from || !to) return -1;
    // Right and bottom lie one past the last pixel: x 10 with width 32 covers 10 to 41 and gives a
    // right edge of 42.
    const platform::Rect sourceRect{sourceX, sourceY, sourceX + width, sourceY + height};
    const platform::Rect targetRect{x, y, x + width, y + height};
    // Cleared before the copy is tried, so it stays cleared when the copy fails.
    target.flags &= ~uint32_t(Texture::inStep);
    const SurfaceFormat format = to.image->GetDescription().format;
    const bool sameFormat = from.image->GetDescription().format == format;
    // Out of video memory, a copy can go only to video memory; there is no reading back here, and
    // such a call returns -1. The colour key isn't used on this path.
    if (IsInVideo(from))
        return IsInVideo(to) && drawing->Stretch(to, &targetRect, from, &sourceRect, Filter::none) ? 0 : -1;
    if (!IsInVideo(to))  // rows of one format are copied as they are
        return platform::CopyPixels(to, &targetRect, from, &sourceRect, Filter::none,
                                    sameFormat ? 0 : colorKey)
                   ? 0
                   : -1;
    // Without a change of format or a key there is nothing to convert, so the rectangle goes
    // straight into video memory.
    if (sameFormat && !colorKey) return drawing->UpdateSurface(to, x, y, from, &sourceRect) ? 0 : -1;
    // Converted on the way into video memory.
    const ImageRef part = platform::CreateSystemImage({.format = format, .width = width, .height = height});
    return part && platform::CopyPixels({part}, nullptr, from, &sourceRect, Filter::none, colorKey) &&
                   drawing->UpdateSurface(to, x, y, {part})
               ? 0
               : -1;
}

int RenderDevice::CopyTextureLevels(Texture& source, uint32_t sourceKind, Texture& target,
                                    uint32_t targetKind) {
    // A target marked noData counts as done, with nothing copied.
    if (!drawing || target.Has(Texture::noData)) return 0;
    constexpr uint32_t black = 0xFF000000, magenta = 0xFFFF00FF;
    const uint32_t key = target.Has(Texture::colorKeyed) ? black : magenta;
    // All six faces are copied only between two cubes; with a single cube involved, face 0 alone
    // is.
    const int faces = source.Has(Texture::cube) && target.Has(Texture::cube) ? 6 : 1;
    const Surface first = GetBestSurface(source, 0, sourceKind),
                  firstTarget = GetBestSurface(target, 0, targetKind);
    if (!first || !firstTarget) return -1;
    const int sourceLevels = first.image->GetDescription().levels;
    const SurfaceFormat format = firstTarget.image->GetDescription().format;
    // In a block format each result is compressed with loss, and shrinking it again for the next
    // level would pile up the errors. Such levels are therefore made from the source.
    const bool exact = !platform::GetFormatInfo(format).block;
    for (int face = 0; face < faces; ++face) {
        Surface from;
        // Take a source with 1 level and a target with 4. Level 0 comes from the source; in an
        // exact format level 1 is then made from level 0 and level 2 from level 1, while in a
        // block format levels 1 to 3 each come from source level 0.
        for (int level = 0; level < firstTarget.image->GetDescription().levels; ++level) {
            // A level that the source lacks is made of the one before: that is quick.
            if (level < sourceLevels || !exact) from = {first.image, std::min(level, sourceLevels - 1), face};
            const Surface to{firstTarget.image, level, face};
            const bool inVideo = IsInVideo(to);
            // Pixels for video memory are prepared in a system image of that level's size and then
            // uploaded. Outside video memory they are written into the target directly.
            const Surface made =
                inVideo ? Surface{platform::CreateSystemImage({.format = format,
                                                               .width = to.image->GetWidth(level),
                                                               .height = to.image->GetHeight(level)})}
                        : to;
            if (!platform::CopyPixels(made, nullptr, from, nullptr, Filter::triangle, key) ||
                (inVideo && !drawing->UpdateSurface(to, 0, 0, made)))
                return Fail("Error 0x%x from D3DXLoadSurfaceFromSurface", target.pixelFormat);
            // Keeps the copy the processor can read, not the one in video memory, as the possible
            // source of the next level.
            from = made;
        }
    }
    return 0;
}

// --- fills ----------------------------------------------------------------------------------------

int RenderDevice::FillRect(Texture& texture, int x, int y, int width, int height, uint32_t color) {
    if (!drawing) return 0;
    const platform::Rect rect{x, y, x + width, y + height};
    // Render targets are filled by the device, and this is the only path that reports a failure.
    if (texture.Has(Texture::renderTarget)) {
        const uint32_t kind =
            texture.Has(Texture::videoSurface) ? Texture::videoSurface : Texture::videoTexture;
        const Surface surface = GetBestSurface(texture, 0, kind);
        if (!surface || !drawing->FillSurface(surface, &rect, color)) return -1;
        texture.flags |= Texture::inStep;
        return 0;
    }
    texture.flags &= ~uint32_t(Texture::inStep);
    // The processor fills only rgb8888, where a pixel is one 32-bit word like the colour. Other
    // formats, and a lock that fails, return 0 with nothing written and the flag already cleared.
    uint8_t* pixels = texture.pixelFormat == rgb8888 ? LockSurface(texture) : nullptr;
    if (!pixels) return 0;
    // Rows are clipped to the texture: y -4 with height 10 fills rows 0 to 5.
    for (int row = std::max(y, 0); row < std::min(y + height, texture.height); ++row) {
        // The pitch is in bytes and a row may be longer than its pixels, so the step is taken
        // before the cast.
        uint32_t* line = reinterpret_cast<uint32_t*>(pixels + size_t(row) * size_t(texture.pitch));
        std::fill(line + std::max(x, 0), line + std::min(x + width, texture.width), color);
    }
    UnlockSurface(texture);
    return 0;
}

namespace {

// Fills the system copy, or the video copy by way of one.
void Fill(platform::GraphicsDevice& device, const Texture& texture, uint32_t kind,
          platform::TexelGenerator generator, const void* data) {
    const ImageRef system = GetImage(texture, Texture::systemTexture);
    // Asking for videoTexture leaves the system copy alone. Any other kind falls back to the video
    // image if there is no system copy, and without either image nothing happens.
    if (system && kind != Texture::videoTexture) {
        platform::FillPixels(system, generator, data);
    } else if (const ImageRef video = GetImage(texture, Texture::videoTexture)) {
        // Modelled on the video image's own description, so that size, format and levels agree
        // when UpdateImage copies it across.
        const ImageRef copy = platform::CreateSystemImage(video->GetDescription());
        if (copy && platform::FillPixels(copy, generator, data)) device.UpdateImage(video, copy);
    }
}

}  // namespace

void RenderDevice::FillTextureProcedural(Texture& texture, uint32_t kind, const void* values, int generator) {
    if (!drawing) return;
    using platform::Color;
    // For a cube, values points to one packed 32-bit colour and the generator number is ignored.
    // For other textures it points to floats.
    if (texture.Has(Texture::cube)) {
        Fill(
            *drawing, texture, kind,
            [](const float*, const float*, const void* data) {
                // The bytes from the top are alpha, red, green and blue, each scaled to 0 to 1:
                // 0x80FF4000 gives red 1, green about 0.25, blue 0 and alpha about 0.5.
                const uint32_t c = *static_cast<const uint32_t*>(data);
                return Color{float(c >> 16 & 255) / 255, float(c >> 8 & 255) / 255, float(c & 255) / 255,
                             float(c >> 24) / 255};
            },
            values);
    } else if (generator == generateTwoFloats || generator == generateFourFloats) {
        float four[4] = {0, 0, 0, 0};
        // The generator number doubles as the count of floats to read, so values must hold at
        // least that many. With two, the last two channels keep the zeros set above.
        std::memcpy(four, values, sizeof(float) * size_t(generator));
        Fill(
            *drawing, texture, kind,
            [](const float*, const float*, const void* data) {
                const float* v = static_cast<const float*>(data);
                return Color{v[0], v[1], v[2], v[3]};
            },
            four);
    }
}

void RenderDevice::FillNormalizationCube(Texture& texture) {
    if (drawing)
        Fill(
            *drawing, texture, Texture::systemTexture,
            [](const float place[3], const float*, const void*) {
                // Each texel stores the unit vector of its own direction, so a shader can
                // normalize by a lookup. Parts from -1 to 1 are moved to 0 to 1 to fit a colour:
                // (0, 0, 1) is stored as (0.5, 0.5, 1).
                const Vec3 d = Vec3(place[0], place[1], place[2]).Normalized();
                return platform::Color{(d.x + 1) / 2, (d.y + 1) / 2, (d.z + 1) / 2, 1};
            },
            nullptr);
}

void RenderDevice::GenerateMipLevels(Texture& texture, uint32_t) {
    // Limited to render targets, whose contents are drawn in video memory; for other textures this
    // does nothing.
    if (drawing && texture.Has(Texture::videoTexture) && texture.Has(Texture::renderTarget))
        drawing->GenerateMipLevels(GetImage(texture, Texture::videoTexture));
}
