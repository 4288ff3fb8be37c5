// Textures in video memory: which are there, which make room for others, and how large they are.
#include "render/renderdevice.h"
#include "render/textures/textureresources.h"

using platform::ImageDescription;
using platform::ImageMemory;
using platform::ImageRef;

// Makes a texture ready for sampling and stamps it with the current frame. The inStep flag says
// that the video copy holds the current content; without it the image is found or made, then
// filled from the system copy. A null texture or a missing drawing device counts as success, so
// callers needn't test for them first.
bool RenderDevice::LoadTextureToVideo(Texture* texture) {
    if (!texture || !drawing) return true;
    Texture& t = *texture;
    if (t.Has(Texture::deviceOwned)) return false;  // a surface, which no shader can read
    // If the video image is gone, the flag is stale and must go too, or the upload below would be
    // skipped.
    if (!GetImage(t, Texture::videoTexture) && !t.Has(Texture::managedTexture))
        t.flags &= ~uint32_t(Texture::inStep);
    if (!t.Has(Texture::inStep)) {
        // Only -1 is a failure here; -2 says that the image exists already and just needs new
        // content. Memory is sought in rising order of cost: a new image, then one taken from an
        // idle texture, then eviction of everything evictable but render targets and one last try.
        if (CreateVideoTexture(t) == -1 && !TakeVideoTexture(t)) {
            EvictTextures(false);
            ++statistics.fullEvictions;
            if (CreateVideoTexture(t) == -1) return false;
        }
        // Managed textures skip the upload and don't get inStep here, so they come through this
        // branch at each call; CreateVideoTexture returns 0 for them without making anything.
        if (!t.Has(Texture::managedTexture)) {
            const ImageRef system = GetImage(t, Texture::systemTexture);
            if (system && !drawing->UpdateImage(GetImage(t, Texture::videoTexture), system)) return false;
            t.flags |= Texture::inStep;
            ++statistics.uploads;
        }
    }
    t.lastUsedFrame = frameNumber;
    return true;
}

// Takes over the video memory of a texture of the same shape that this frame has not used.
bool RenderDevice::TakeVideoTexture(Texture& taker) {
    Texture* donor = nullptr;
    for (const auto& frames : GetTextures())
        for (int i = 0; i < frames[0].frameCount; ++i) {
            Texture& other = frames[size_t(i)];
            // The donor's image is reused as it is, so shape, levels, format and size must agree.
            // A texture used in this frame is passed over because draws may still need it. The
            // search doesn't stop at a match: the last fitting texture gives up its image.
            if (other.lastUsedFrame < frameNumber && other.Has(Texture::inStep) &&
                !other.Has(Texture::neverEvicted) && !other.Has(Texture::renderTarget) &&
                GetImage(other, Texture::videoTexture) &&
                other.Has(Texture::cube) == taker.Has(Texture::cube) && other.levels == taker.levels &&
                other.pixelFormat == taker.pixelFormat && other.width == taker.width &&
                other.height == taker.height)
                donor = &other;
        }
    if (!donor) return false;
    // The image must be fetched before the release, which sets the donor's reference to null. The
    // taker doesn't get inStep here, since the image still shows the donor's content until
    // LoadTextureToVideo uploads.
    const ImageRef image = GetImage(*donor, Texture::videoTexture);
    ReleaseTextureVideo(*donor, false);
    SetImage(taker, Texture::videoTexture, image);
    taker.flags |= Texture::videoTexture;
    taker.lastUsedFrame = frameNumber;
    return true;
}

// Returns 0 when the image was made or none is needed, -2 when there is one already, and -1 on
// failure. LoadTextureToVideo relies on this difference.
int RenderDevice::CreateVideoTexture(Texture& texture) {
    if (!drawing) return 0;
    if (GetImage(texture, Texture::videoTexture)) return -2;
    if (texture.Has(Texture::managedTexture)) return 0;
    const ImageRef system = GetImage(texture, Texture::systemTexture);
    // The system copy's format comes first, because Direct3D copies from system to video memory
    // only between equal formats.
    const auto format = system ? system->GetDescription().format : ToD3DFormat(texture.pixelFormat);
    if (!format) return -1;
    const bool target = texture.Has(Texture::renderTarget);
    ImageDescription description{.format = *format,
                                 .memory = ImageMemory::video,
                                 .width = std::max(texture.width, 1),
                                 .height = std::max(texture.height, 1),
                                 .levels = std::max(texture.levels, 1)};
    description.target = target;
    description.lockable = texture.Has(Texture::lockable);
    if (texture.Has(Texture::cube)) {
        description.shape = platform::ImageShape::cube;
        description.width = description.height = std::max(texture.width, texture.height);
    } else if (texture.Has(Texture::volume)) {
        description.shape = platform::ImageShape::volume;
        description.depth = std::max(texture.width, texture.height);
    } else if (constexpr int smallTexture = 4096;
               texture.width * texture.height > smallTexture && detailShift > 0 && texture.levels != 1) {
        // While video memory is short, large textures do without their largest levels.
        const int shift = std::min(detailShift, 30);
        description.width = std::max(description.width >> shift, 1);
        description.height = std::max(description.height >> shift, 1);
        description.levels = std::max(texture.levels - shift, 1);
    }
    const ImageRef image = drawing->CreateImage(description);
    if (!image) return -1;
    SetImage(texture, Texture::videoTexture, image);
    texture.flags |= Texture::videoTexture;
    ++statistics.videoTexturesMade;
    // A render target brings its depth buffer along, unless it refuses one or has one, and the
    // result of making it becomes the result of this method.
    if (target && !texture.Has(Texture::noZBuffer) && !texture.zBuffer)
        return CreateZBuffer(nullptr, texture, 1, texture.Has(Texture::depthTexture));
    return 0;
}

void RenderDevice::ReleaseTextureVideo(Texture& texture, bool renderTargetsToo) {
    if (!drawing) return;
    // Samplers let go first, so that none still refers to the texture when its image is released.
    for (SamplerCache& sampler : samplers)
        if (sampler.GetTexture() == &texture) sampler.ClearTexture();
    texture.samplerMask = 0;
    const bool target = texture.Has(Texture::renderTarget);
    if (!target || renderTargetsToo) {
        if (target) {
            ReleaseZBuffer(texture);
            if (currentTarget == &texture) {
                currentTarget = nullptr;
                if (&texture != GetActiveColorTarget()) SetRenderTarget(nullptr);
            }
        }
        if (texture.resources) texture.resources->videoSurface = texture.resources->videoTexture = nullptr;
    }
    texture.lastUsedFrame = 0;
    // A render target keeps its flags for the kinds of images, even when the images themselves are
    // gone. Losing inStep makes the next LoadTextureToVideo fill the texture again.
    texture.flags &=
        ~uint32_t(target ? Texture::inStep : Texture::inStep | Texture::videoTexture | Texture::videoSurface);
}

// The textures come in sets of frames, and the first frame decides for its whole set. With a
// positive budget the walk stops before the next set once that much memory is free; with 0 or less
// it goes through all sets.
void RenderDevice::EvictTextures(bool renderTargetsToo, int64_t budget) {
    if (!drawing) return;
    for (const auto& frames : GetTextures()) {
        if (budget > 0 && GetAvailableTextureMemory() >= budget) return;
        const Texture& first = frames[0];
        if (!first.Has(Texture::inStep) || first.Has(Texture::neverEvicted) ||
            (first.Has(Texture::renderTarget) && !renderTargetsToo))
            continue;
        for (int i = 0; i < first.frameCount; ++i) ReleaseTextureVideo(frames[size_t(i)], renderTargetsToo);
    }
}

void RenderDevice::SetTextureDetailShift(int levels) {
    // Images already in video memory keep their size; the shift counts when CreateVideoTexture
    // next makes one.
    if (drawing) detailShift = std::max(levels, 0);
}
int64_t RenderDevice::GetAvailableTextureMemory() const {
    return drawing ? int64_t(drawing->GetAvailableTextureMemory()) : 0;
}

// --- sizes ----------------------------------------------------------------------------------------

int RenderDevice::GetTextureMemorySize(const Texture* texture) const {
    // Adds up the levels. Compressed formats count blocks of 4 by 4 texels and at least one block
    // a side: dxt1 at 16 by 16 with 3 levels takes 128 + 32 + 8 = 168 bytes. A format not listed
    // counts as 0 bytes.
    if (!texture) return 0;
    int texelBytes = 0, blockBytes = 0;
    switch (texture->pixelFormat) {
        case rgb4444:
        case rgb555:
        case rgb565:
            texelBytes = 2;
            break;
        case palette8:
            texelBytes = 1;
            break;
        case rgb888:
            texelBytes = 3;
            break;
        case rgb8888:
        case rgbX888:
            texelBytes = 4;
            break;
        case dxt1:
            blockBytes = 8;
            break;
        case dxt2:
        case dxt3:
        case dxt4:
        case dxt5:
            blockBytes = 16;
            break;
        default:
            break;
    }
    int64_t bytes = 0, width = texture->width, height = texture->height;
    for (int level = 0; level < texture->levels; ++level, width /= 2, height /= 2)
        bytes += blockBytes ? std::max<int64_t>(width / 4, 1) * std::max<int64_t>(height / 4, 1) * blockBytes
                            : width * height * texelBytes;
    // The sum runs in 64 bits and is capped, so that a huge texture doesn't turn into a negative
    // size.
    return int(std::min<int64_t>(bytes, INT32_MAX));
}

int RenderDevice::RoundUpPowerOfTwo(int size) {
    // 100 gives 128, 64 stays 64, and 0 or less gives 1. The size may be at most 1073741824, the
    // largest power of two that an int holds.
    int power = 1;
    while (power < size) power *= 2;
    return power;
}
