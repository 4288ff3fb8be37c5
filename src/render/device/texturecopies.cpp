// The pixels of textures: found, locked, copied between memories and textures, and filled.
#include "render/renderdevice.h"
#include "render/textures/textureresources.h"

using platform::Filter;
using platform::ImageMemory;
using platform::ImageRef;
using platform::Surface;
using platform::SurfaceFormat;

namespace {
// Both kinds are served by the texture's system copy, so the code below tests them together.
constexpr uint32_t systemOrManaged = Texture::systemTexture | Texture::managedTexture;
constexpr uint32_t textureKinds = systemOrManaged | Texture::videoTexture;
}  // namespace

// --- finding surfaces -----------------------------------------------------------------------------

Surface RenderDevice::GetBestSurface(Texture& texture, int level, uint32_t kind, int face) {
    if (!drawing) return {};
    // A kind of 0 means whatever kinds the texture itself has.
    const uint32_t kinds = kind ? kind : texture.flags & Texture::resourceKinds;
    const auto fail = [](const char* message) {
        SetEngineError(-1, "%s", message);
        return Surface();
    };
    Surface surface;
    if (kinds & textureKinds) {
        // Texture kinds are tried before surface kinds, and system or managed before video. A
        // texture with both a system and a video copy therefore gives the system one, unless the
        // caller names the kind.
        surface.image =
            GetImage(texture, kinds & systemOrManaged ? Texture::systemTexture : Texture::videoTexture);
        // The face matters only for cubes. Any other texture gets face 0, whatever was passed.
        surface.level = level, surface.face = texture.Has(Texture::cube) ? face : 0;
        if (!surface) return fail("Invalid surface type specified for GetBestSurface");
        // The test for an empty surface has to come first, because the image is read here. Valid
        // levels run from 0 to levels - 1 and valid faces from 0 to 5.
        if (level < 0 || level >= surface.image->GetDescription().levels || surface.face < 0 ||
            surface.face > 5)
            return fail("Invalid source MIP level specified for GetBestSurface");
        return surface;
    }
    if (kinds & (Texture::systemSurface | Texture::videoSurface)) {
        // The back buffer's image is fetched from the device at each call and not taken from the
        // texture. Other textures, and any request for a system surface, use the stored image.
        // Level and face are not applied to surfaces.
        const bool onScreen = texture.Has(Texture::deviceOwned) && !(kinds & Texture::systemSurface);
        surface.image = onScreen && &texture == backBuffer
                            ? drawing->GetBackBuffer().image
                            : GetImage(texture, kinds & Texture::systemSurface ? Texture::systemSurface
                                                                               : Texture::videoSurface);
        return surface ? surface : fail("Invalid surface type specified for GetBestSurface");
    }
    return fail("Invalid source surface specified for GetBestSurface");
}

// Returns the address of the pixels and leaves the length of a row in texture.pitch, which callers
// need to step from row to row. The pitch is zeroed first, so a call refused early does not leave
// an old one behind. Each successful lock needs an UnlockSurface with the same level, kind and
// face.
uint8_t* RenderDevice::LockSurface(Texture& texture, int level, uint32_t kind, int face) {
    texture.pitch = 0;
    if (!drawing) return nullptr;
    const uint32_t kinds = kind ? kind : texture.flags & Texture::resourceKinds;
    // A system or managed kind among the kinds rules this out, since GetBestSurface would then
    // pick the system copy, which needs no lockable flag.
    const bool inVideo =
        !(kinds & (systemOrManaged | Texture::systemSurface)) && (kinds & Texture::videoTexture);
    if (inVideo && !texture.Has(Texture::lockable)) {
        SetEngineError(-1, "Cannot lock video memory texture unless created as lockable.");
        return nullptr;
    }
    if (const Surface surface = GetBestSurface(texture, level, kind, face)) {
        const platform::LockedPixels locked = drawing->Lock(surface);
        texture.pitch = locked.pitch;
        if (locked.pixels) return static_cast<uint8_t*>(locked.pixels);
    }
    SetEngineError(-1, "Invalid source surface specified for LockSurface");
    return nullptr;
}

// Looks the surface up again from its arguments and keeps no record of the lock, so they must name
// the same surface as in LockSurface. The pitch returns to 0 and is not to be used afterwards.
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

// An empty surface counts as not in video, so the image is not touched when there is none.
bool IsInVideo(const Surface& surface) {
    return surface && surface.image->GetDescription().memory == ImageMemory::video;
}

// Copies between any two kinds of memory, without scaling.
bool CopyAcross(platform::GraphicsDevice& device, const Surface& target, const Surface& source) {
    // Each pair of memories has its own way: video to video is a stretch, system to video an
    // update, video to system a read of the target, and system to system a plain copy by the
    // processor. The order matters, because the later tests rely on the case of two video surfaces
    // being gone.
    if (IsInVideo(target) && IsInVideo(source))
        return device.Stretch(target, nullptr, source, nullptr, Filter::none);
    if (IsInVideo(target)) return device.UpdateSurface(target, 0, 0, source);
    if (IsInVideo(source)) return device.ReadTarget(target, source);
    return platform::CopyPixels(target, nullptr, source, nullptr, Filter::none);
}

}  // namespace

// Brings one of the texture's surfaces up to date from another. CopyAcross picks the way from
// where the two images lie, so both directions work with the same code.
int RenderDevice::RefreshSurface(Texture& texture, uint32_t from, uint32_t to) {
    if (!drawing) return 0;
    const ImageRef source = GetImage(texture, from), target = GetImage(texture, to);
    if (source && target && !CopyAcross(*drawing, {target}, {source}))
        return TextureError("HW error during surface refresh.");
    texture.flags |= Texture::inStep;
    return 0;
}

// Copies between the system and video copies of one texture. Towards video the whole image is
// updated and level plays no part; towards system only the given level is read.
int RenderDevice::RefreshTexture(Texture& texture, uint32_t from, uint32_t to, int level) {
    if (!drawing) return 0;
    if (from == Texture::systemTexture && to == Texture::videoTexture) {
        const ImageRef source = GetImage(texture, Texture::systemTexture);
        if (!source) return TextureError("Update texture: Error getting texture ptrs - system to video.");
        // The video copy may be gone while the flags still ask for one. It is then created again
        // before the update, which is why the image is fetched anew in the next step and not kept
        // from this test.
        if (!GetImage(texture, Texture::videoTexture) && texture.Has(Texture::videoTexture) &&
            CreateTextureResources(texture, 1, uint32_t(texture.msaaMode)) != 0)
            return TextureError("Error restoring render target for texture %s", texture.name.c_str());
        if (!drawing->UpdateImage(GetImage(texture, Texture::videoTexture), source))
            return TextureError("HW error during texture refresh - system to video.");
    } else if (from == Texture::videoTexture && to == Texture::systemTexture) {
        // Reading back goes through ReadTarget, so a texture that is not a render target is
        // refused with an error.
        if (!texture.Has(Texture::renderTarget))
            return TextureError("Update texture: Source texture is not a render target - video to system.");
        const ImageRef source = GetImage(texture, from), target = GetImage(texture, to);
        if (!source || !target)
            return TextureError("Update texture: Error getting texture ptrs - video to system.");
        if (!drawing->ReadTarget({target, level}, {source, level}))
            return TextureError("HW error during texture refresh - video to system.");
    }
    texture.flags |= Texture::inStep;
    return 0;
}

// Copies one level between two textures in video memory. A null rectangle stands for the whole
// surface.
int RenderDevice::CopyTexture(Texture& source, const platform::Rect* sourceRect, Texture& target,
                              const platform::Rect* targetRect, int level) {
    if (!drawing) return 0;
    constexpr uint32_t videoKinds = Texture::videoSurface | Texture::videoTexture;
    // Looks only at the video kinds and prefers the texture to the surface. A texture with neither
    // gives an empty surface, which ends the copy with an error.
    const auto surfaceOf = [&](Texture& texture) {
        const uint32_t kind = texture.flags & videoKinds;
        return kind ? GetBestSurface(
                          texture, level,
                          kind & Texture::videoTexture ? Texture::videoTexture : Texture::videoSurface)
                    : Surface();
    };
    const Surface from = surfaceOf(source), to = surfaceOf(target);
    if (!from || !to) return TextureError("Update texture: Error getting surface ptrs - video to video.");
    // Giving a source rectangle turns on linear filtering, as the two rectangles may differ in
    // size. Without one the pixels are copied unfiltered.
    if (!drawing->Stretch(to, targetRect, from, sourceRect, sourceRect ? Filter::linear : Filter::none))
        return TextureError("HW error during texture copy - video to video.");
    target.flags |= Texture::inStep;
    return 0;
}

// Copies what was drawn into a target to a texture that shaders can read.
void RenderDevice::CopySurfaceToTexture(Texture& source, Texture& target, const platform::Rect& rect) {
    // The two sides prefer different kinds: the source its surface, where drawing went, and the
    // target its texture, which shaders can read. For a texture that has both, swapping the
    // preferences would read or write the wrong one.
    const bool ownSurface = source.Has(Texture::videoSurface);
    const Surface from =
        GetBestSurface(source, 0, ownSurface ? Texture::videoSurface : Texture::videoTexture);
    const bool readable = target.Has(Texture::videoTexture);
    const Surface to = GetBestSurface(target, 0, readable ? Texture::videoTexture : Texture::videoSurface);
    if (!from || !to) return;
    // Measured against the target's size. A rectangle that covers the target is passed as null on
    // both sides, and any smaller one is used for both, so it keeps its place and size.
    const bool whole =
        rect.left == 0 && rect.top == 0 && rect.right == target.width && rect.bottom == target.height;
    drawing->Stretch(to, whole ? nullptr : &rect, from, whole ? nullptr : &rect, Filter::none);
    target.flags |= Texture::inStep;
}

// Copies a block of width by height pixels without scaling and returns 0, or -1 on failure. The
// way depends on where the two surfaces lie and on whether formats and colour key call for a
// conversion.
int RenderDevice::CopyRect(Texture& source, int sourceX, int sourceY, Texture& target, int x, int y,
                           int width, int height, uint32_t colorKey) {
    if (!drawing) return 0;
    const Surface from = GetBestSurface(source), to = GetBestSurface(target);
    if (!from || !to) return -1;
    const platform::Rect sourceRect{sourceX, sourceY, sourceX + width, sourceY + height};
    const platform::Rect targetRect{x, y, x + width, y + height};
    // Dropped before the copy because only one of the target's images is about to change, so its
    // copies can no longer be taken as equal. It stays off if the copy fails.
    target.flags &= ~uint32_t(Texture::inStep);
    const SurfaceFormat format = to.image->GetDescription().format;
    const bool sameFormat = from.image->GetDescription().format == format;
    // From video memory only another video surface can be reached, and the colour key has no
    // effect there. Video to system gives -1.
    if (IsInVideo(from))
        return IsInVideo(to) && drawing->Stretch(to, &targetRect, from, &sourceRect, Filter::none) ? 0 : -1;
    if (!IsInVideo(to))  // between equal formats the colour key is ignored
        return platform::CopyPixels(to, &targetRect, from, &sourceRect, Filter::none,
                                    sameFormat ? 0 : colorKey)
                   ? 0
                   : -1;
    // A direct update neither converts nor applies a key, so it serves only equal formats with no
    // key.
    if (sameFormat && !colorKey) return drawing->UpdateSurface(to, x, y, from, &sourceRect) ? 0 : -1;
    // The pixels are converted before they go to video memory.
    const ImageRef part = platform::CreateSystemImage({.format = format, .width = width, .height = height});
    return part && platform::CopyPixels({part}, nullptr, from, &sourceRect, Filter::none, colorKey) &&
                   drawing->UpdateSurface(to, x, y, {part})
               ? 0
               : -1;
}

// Fills every level of the target, on all six faces when both textures are cubes and on the first
// face otherwise. Source and target may differ in size, format and number of levels. A target
// marked noData is left alone and counts as success.
int RenderDevice::CopyTextureLevels(Texture& source, uint32_t sourceKind, Texture& target,
                                    uint32_t targetKind) {
    if (!drawing || target.Has(Texture::noData)) return 0;
    constexpr uint32_t black = 0xFF000000, magenta = 0xFFFF00FF;
    // The key is opaque black for textures marked colorKeyed and opaque magenta for the others. It
    // is passed on with each copy below, also when a level is made from the one before.
    const uint32_t key = target.Has(Texture::colorKeyed) ? black : magenta;
    const int faces = source.Has(Texture::cube) && target.Has(Texture::cube) ? 6 : 1;
    const Surface first = GetBestSurface(source, 0, sourceKind),
                  firstTarget = GetBestSurface(target, 0, targetKind);
    if (!first || !firstTarget) return -1;
    const int sourceLevels = first.image->GetDescription().levels;
    const SurfaceFormat format = firstTarget.image->GetDescription().format;
    // True for formats that are not stored in blocks. Their finished level can serve as the source
    // of the next without the loss described below.
    const bool exact = !platform::GetFormatInfo(format).block;
    for (int face = 0; face < faces; ++face) {
        // Lives outside the level loop because it carries the picture from one level to the next.
        // Each face starts with an empty one, which level 0 fills from the source.
        Surface from;
        for (int level = 0; level < firstTarget.image->GetDescription().levels; ++level) {
            const Surface to{firstTarget.image, level, face};
            // A level that the source lacks is made from the one before it, which is quick. Formats in blocks
            // lose some colour each time: there the next level is made from an uncompressed copy.
            if (level < sourceLevels) {
                // A level that the source has replaces what was carried over, so the source's own
                // levels win over shrunken ones.
                from = {first.image, level, face};
            } else if (!exact) {
                // Say the source has one level of 256 and the target is in blocks. Level 1 gets a
                // plain image of 128 made from the source, level 2 one of 64 made from the plain
                // 128, and so on. The compressed results are never read back.
                const Surface plain{platform::CreateSystemImage(
                    {.width = to.image->GetWidth(level), .height = to.image->GetHeight(level)})};
                if (!platform::CopyPixels(plain, nullptr, from, nullptr, Filter::triangle, key)) return -1;
                from = plain;
            }
            const bool inVideo = IsInVideo(to);
            // Pixels are not written to video memory directly. For a video target each level is
            // first built in a system image of the same format and size, then uploaded; a system
            // target is written in place.
            const Surface made =
                inVideo ? Surface{platform::CreateSystemImage({.format = format,
                                                               .width = to.image->GetWidth(level),
                                                               .height = to.image->GetHeight(level)})}
                        : to;
            if (!platform::CopyPixels(made, nullptr, from, nullptr, Filter::triangle, key) ||
                (inVideo && !drawing->UpdateSurface(to, 0, 0, made)))
                return TextureError("Error 0x%x from D3DXLoadSurfaceFromSurface", target.pixelFormat);
            // Block formats skip this, so for them from stays the source level or the plain copy,
            // and the loss does not add up.
            if (exact) from = made;
        }
    }
    return 0;
}

// --- fills ----------------------------------------------------------------------------------------

int RenderDevice::FillRect(Texture& texture, int x, int y, int width, int height, uint32_t color) {
    if (!drawing) return 0;
    const platform::Rect rect{x, y, x + width, y + height};
    if (texture.Has(Texture::renderTarget)) {
        // The surface is preferred when the target has both kinds, as that is where drawing goes.
        const uint32_t kind =
            texture.Has(Texture::videoSurface) ? Texture::videoSurface : Texture::videoTexture;
        const Surface surface = GetBestSurface(texture, 0, kind);
        if (!surface || !drawing->FillSurface(surface, &rect, color)) return -1;
        texture.flags |= Texture::inStep;
        return 0;
    }
    // The lock below reaches one copy of the texture, so the others may differ from it afterwards.
    texture.flags &= ~uint32_t(Texture::inStep);
    uint8_t* pixels = texture.pixelFormat == rgb8888 ? LockSurface(texture) : nullptr;
    if (!pixels) return 0;
    // Rows outside the texture are left out: with y = -10 and height = 30 the rows 0 to 19 are
    // filled.
    for (int row = std::max(y, 0); row < std::min(y + height, texture.height); ++row) {
        // The pitch counts bytes and may be larger than the row's pixels, so the row is found on
        // the byte pointer before it is read as 32-bit pixels.
        uint32_t* line = reinterpret_cast<uint32_t*>(pixels + size_t(row) * size_t(texture.pitch));
        std::fill(line + std::max(x, 0), line + std::min(x + width, texture.width), color);
    }
    UnlockSurface(texture);
    return 0;
}

namespace {

// Fills the texture's system copy, or its video copy by way of a temporary image.
void Fill(platform::GraphicsDevice& device, const Texture& texture, uint32_t kind,
          platform::TexelGenerator generator, const void* data) {
    const ImageRef system = GetImage(texture, Texture::systemTexture);
    // The system copy is used when there is one, unless the caller asks for video by name. Only
    // one of the two copies is filled, and the other keeps its contents.
    if (system && kind != Texture::videoTexture) {
        platform::FillPixels(system, generator, data);
    } else if (const ImageRef video = GetImage(texture, Texture::videoTexture)) {
        // The temporary image follows the video image's description, so that size, format and
        // levels match for the update. When it cannot be made or filled, the video copy stays as
        // it was and no error is reported.
        const ImageRef copy = platform::CreateSystemImage(video->GetDescription());
        if (copy && platform::FillPixels(copy, generator, data)) device.UpdateImage(video, copy);
    }
}

}  // namespace

// What values points to depends on the texture: for a cube it is one packed 32-bit colour and
// generator is ignored, otherwise it is two or four floats as generator says. Any other generator
// leaves the texture unchanged.
void RenderDevice::FillTextureProcedural(Texture& texture, uint32_t kind, const void* values, int generator) {
    if (!drawing) return;
    using platform::Color;
    if (texture.Has(Texture::cube)) {
        Fill(
            *drawing, texture, kind,
            [](const float*, const float*, const void* data) {
                // The bytes from the top are alpha, red, green, blue. 0xFF804020 gives red
                // 128/255, about 0.5, green 64/255, about 0.25, blue 32/255, about 0.125, and
                // alpha 1.
                const uint32_t c = *static_cast<const uint32_t*>(data);
                return Color{float(c >> 16 & 255) / 255, float(c >> 8 & 255) / 255, float(c & 255) / 255,
                             float(c >> 24) / 255};
            },
            values);
    } else if (generator == generateTwoFloats || generator == generateFourFloats) {
        float four[4] = {0, 0, 0, 0};
        // The value of generator doubles as the number of floats to copy, so it must not exceed
        // the four places here. With two floats the last two channels stay 0: the pair -1, -1 from
        // StartExposure becomes -1, -1, 0, 0.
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

// Stores in each texel of a cube the unit vector that points to it, so that a shader can normalize
// a direction by looking it up. Asking for the system kind fills the system copy if there is one,
// and otherwise the video copy.
void RenderDevice::FillNormalizationCube(Texture& texture) {
    if (drawing)
        Fill(
            *drawing, texture, Texture::systemTexture,
            [](const float place[3], const float*, const void*) {
                const Vec3 d = Vec3(place[0], place[1], place[2]).Normalized();
                // Moves each part from the range -1 to 1 into 0 to 1, as a colour needs. The
                // direction 1, 0, 0 is stored as 1, 0.5, 0.5, and a reader has to double it and
                // subtract 1.
                return platform::Color{(d.x + 1) / 2, (d.y + 1) / 2, (d.z + 1) / 2, 1};
            },
            nullptr);
}

void RenderDevice::GenerateMipLevels(Texture& texture, uint32_t) {
    // Only a render target with a video texture gets its smaller levels made by the device. For
    // any other texture the call does nothing.
    if (drawing && texture.Has(Texture::videoTexture) && texture.Has(Texture::renderTarget))
        drawing->GenerateMipLevels(GetImage(texture, Texture::videoTexture));
}
