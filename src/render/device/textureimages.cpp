// The images behind a texture, in the processor's and in video memory: made and released.
#include <cstdarg>

#include "foundation/text.h"
#include "render/renderdevice.h"
#include "render/textures/textureresources.h"

using platform::FormatUse;
using platform::ImageDescription;
using platform::ImageMemory;
using platform::ImageRef;
using platform::ImageShape;
using platform::SurfaceFormat;

namespace {

// The samples that a mode flag of `GetMultisampleFlag` stands for.
int GetSamples(uint32_t msaaMode) {
    // The lowest set bit decides and stands for its position plus 2: 0x1 gives 2 samples, 0x8
    // gives 5, and 0xC gives 4 because bit 2 is found first. With none of the 15 bits set, the
    // result is 1, which means no multisampling.
    for (int bit = 0; bit < 15; ++bit)
        if (msaaMode & (1u << bit)) return bit + 2;
    return 1;
}

ImageDescription DescribeSurface(const Texture& texture, SurfaceFormat format, ImageMemory memory) {
    return {.format = format, .memory = memory, .width = texture.width, .height = texture.height};
}

// All sides of a cube or volume are as long as the texture's longer one: a narrow strip must not grow into
// gigabytes.
bool IsTooLargeForShape(const Texture& texture) {
    // A cube of 2048 by 16 would get six faces of 2048 by 2048 and is refused, while a square one
    // of 2048 doesn't grow and passes. Volumes are held to 512 even when square, since their depth
    // is added on top: 512 cubed at four bytes a texel is already 512 MiB.
    constexpr int longestStrip = 1024, longestVolume = 512;
    const int longer = std::max(texture.width, texture.height);
    return (texture.Has(Texture::cube) && texture.width != texture.height && longer > longestStrip) ||
           (texture.Has(Texture::volume) && longer > longestVolume);
}

}  // namespace

// Returns -1 in all cases, so that callers can report and fail in one statement. The text is
// formatted first and handed on through "%s", so a percent sign in the finished text isn't read as
// a format again.
int TextureError(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    SetEngineError(-1, "%s", FormatTextV(format, arguments).c_str());
    va_end(arguments);
    return -1;
}

// A 64 by 32 texture becomes a cube with faces of 64 by 64; as a volume it keeps 64 by 32 and gets
// a depth of 64. The cube is tested last, so it decides the shape if both flags are set.
ImageDescription DescribeImage(const Texture& texture, SurfaceFormat format, ImageMemory memory, int levels) {
    ImageDescription description{
        .format = format, .memory = memory, .width = texture.width, .height = texture.height};
    const int larger = std::max(texture.width, texture.height);
    if (texture.Has(Texture::volume)) description.shape = ImageShape::volume, description.depth = larger;
    if (texture.Has(Texture::cube)) {
        description.shape = ImageShape::cube;
        description.width = description.height = larger;
    }
    description.levels = levels;
    return description;
}

// Texels of three bytes are stored with a fourth, unused one. GetOwnFormat goes through here, so
// images are made in the stored format while texture.pixelFormat keeps the declared one.
int GetStoredPixelFormat(const Texture& texture) {
    return texture.pixelFormat == rgb888 ? int(rgbX888) : texture.pixelFormat;
}

SurfaceFormat RenderDevice::GetOwnFormat(const Texture& texture) const {
    return ToD3DFormat(GetStoredPixelFormat(texture)).value_or(SurfaceFormat::none);
}

// The texture and the statistics change only after the image exists, so on false a caller can
// report the error with the texture as it was.
bool RenderDevice::MakeImage(Texture& texture, uint32_t kind, const ImageDescription& description) {
    const ImageRef image = drawing->CreateImage(description);
    if (!image) return false;
    SetImage(texture, kind, image);
    ++statistics.videoTexturesMade;
    return true;
}

int RenderDevice::MakeVideoSurface(Texture& texture, uint32_t msaaMode) {
    const bool target = texture.Has(Texture::renderTarget);
    ImageDescription description = DescribeSurface(texture, GetOwnFormat(texture), ImageMemory::video);
    // Plain surfaces can be locked in any case, render targets only when the texture asks for it.
    description.lockable = texture.Has(Texture::lockable) || !target;
    if (target) {
        // Without ownFormat the bit depth picks the format: 16 and 32 take the device's target
        // formats, and any other depth takes the format in which the device presents.
        if (!texture.Has(Texture::ownFormat))
            description.format = texture.bitDepth == 16   ? formats.target16
                                 : texture.bitDepth == 32 ? formats.target32
                                                          : drawing->GetPresentParameters().format;
        description.target = true;
        description.samples = GetSamples(msaaMode);
        // Format and sample count are checked before creation, so that the error can name which of
        // them the device refused. A single sample needs no check of its own.
        if (!graphics->SupportsFormat(description.format, FormatUse::target))
            return TextureError("Error 0x%x while verifying render target format", int(description.format));
        if (description.samples > 1 && !graphics->SupportsSamples(description.format, description.samples))
            return TextureError("Error 0x%x MSAA mode %d not suppported for surface type %d",
                                int(description.format), description.samples, int(description.format));
    }
    if (MakeImage(texture, Texture::videoSurface, description)) return 0;
    return TextureError(
        target ? "Error 0x%x creating D3D render target" : "Error 0x%x creating D3D image surface",
        GetStoredPixelFormat(texture));
}

int RenderDevice::MakeProcessorTexture(Texture& texture, uint32_t kind, ImageMemory memory, int levels) {
    if (!MakeImage(texture, kind, DescribeImage(texture, GetOwnFormat(texture), memory, levels)))
        return TextureError(texture.Has(Texture::cube | Texture::volume)
                                ? "Error 0x%x creating D3D cube render target"
                                : "Error 0x%x creating D3D render target",
                            GetStoredPixelFormat(texture));
    // The level count is read back from the finished image, so that later loops over
    // texture.levels, as in LoadTextureFromMemory, match the levels that exist.
    texture.levels = GetImage(texture, kind)->GetDescription().levels;
    return 0;
}

int RenderDevice::MakeVideoTexture(Texture& texture, int levels) {
    ImageDescription description = DescribeImage(texture, GetOwnFormat(texture), ImageMemory::video, levels);
    description.lockable = texture.Has(Texture::lockable);
    if (MakeImage(texture, Texture::videoTexture, description)) return 0;
    return TextureError("Error 0x%x creating D3D texture", GetStoredPixelFormat(texture));
}

// The resource flags say which images are wanted, and those not there yet are made, so a second
// call after a success makes nothing new. Surfaces come first, then textures, and the first
// failure returns -1 with the earlier images kept. Without a drawing device the resources are
// dropped and the call succeeds.
int RenderDevice::CreateTextureResources(Texture& texture, int levels, uint32_t msaaMode) {
    if (!drawing) {
        texture.resources.reset();
        return 0;
    }
    if (IsTooLargeForShape(texture)) {
        SetEngineError(-1, "Texture %s is too large for its shape", texture.name.c_str());
        return -1;
    }
    const auto missing = [&](uint32_t kind) { return texture.Has(kind) && !GetImage(texture, kind); };
    if (missing(Texture::systemSurface) &&
        !MakeImage(texture, Texture::systemSurface,
                   DescribeSurface(texture, GetOwnFormat(texture), ImageMemory::system)))
        return TextureError("Error 0x%x creating D3D image surface", GetStoredPixelFormat(texture));
    if (missing(Texture::videoSurface) && MakeVideoSurface(texture, msaaMode) != 0) return -1;

    // Cubes and volumes get the levels asked for in any case; flat textures get a single level
    // while mipMapping is off.
    const int wanted = texture.Has(Texture::cube | Texture::volume) || (flags & mipMapping) ? levels : 1;
    // A managed texture ends the work here: Direct3D keeps both the system and the video copy of
    // managed memory itself, so separate ones aren't made.
    if (texture.Has(Texture::managedTexture)) {
        if (GetImage(texture, Texture::managedTexture)) return 0;
        return MakeProcessorTexture(texture, Texture::managedTexture, ImageMemory::managed, wanted);
    }
    if (missing(Texture::systemTexture) &&
        MakeProcessorTexture(texture, Texture::systemTexture, ImageMemory::system, wanted) != 0)
        return -1;
    if (!missing(Texture::videoTexture)) return 0;
    return texture.Has(Texture::renderTarget) ? MakeTargetTexture(texture)
                                              : MakeVideoTexture(texture, wanted);
}

int RenderDevice::ReleaseTextureResources(Texture& texture) {
    if (drawing) {
        ReleaseZBuffer(texture);
        ReleaseTextureVideo(texture, true);
        // ReleaseTextureVideo forgets the current target only for textures flagged as render
        // targets; this covers the others, so that currentTarget doesn't keep pointing at a
        // texture without images.
        if (currentTarget == &texture) currentTarget = nullptr;
    }
    texture.resources.reset();
    // With the kinds cleared, CreateTextureResources makes no images for this texture until a
    // caller sets the flags again.
    texture.flags &= ~uint32_t(Texture::resourceKinds);
    return 0;
}
