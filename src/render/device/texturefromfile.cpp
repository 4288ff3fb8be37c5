// Image files, read into textures.
#include "render/renderdevice.h"

using platform::ImageFileKind;
using platform::ImageRef;
using platform::Surface;

// Without graphics the result holds a value with zero sizes and kind 9999, not nullopt, so a
// caller can't take a value as proof that the file was read. Nullopt means that an error was
// reported.
std::optional<TextureFileInfo> RenderDevice::GetImageFileInfo(std::span<const uint8_t> file) {
    constexpr int unknownKind = 9999;
    if (!graphics) return TextureFileInfo{0, 0, unknownFormat, 0, unknownKind};
    const auto info = platform::ReadImageFileInfo(file);
    if (!info) {
        SetEngineError(-1, "Error reading image file info.\n\r");
        return std::nullopt;
    }
    // A DDS file must be exactly as long as its header information says, so a truncated file or
    // one with bytes left over is refused before its sizes are used.
    if (info->kind == ImageFileKind::dds && info->size != int64_t(file.size())) {
        SetEngineError(-1, "DDS file size error.\n\r");
        return std::nullopt;
    }
    return TextureFileInfo{info->width, info->height, FromD3DFormat(info->format).pixelFormat, info->levels,
                           int(info->kind)};
}

// Copies the image into the surface that GetBestSurface picks for each level and face. Returns 0
// on success or without a drawing device, and -1 after reporting an error; levels copied before
// the failure keep their new content.
int RenderDevice::LoadTextureFromMemory(std::span<const uint8_t> file, Texture& texture, uint32_t kind,
                                        int firstLevel) {
    if (!drawing) return 0;
    const auto info = platform::ReadImageFileInfo(file);
    if (!info) {
        SetEngineError(-1, "Error reading image file info\n\r");
        return -1;
    }
    const bool dds = info->kind == ImageFileKind::dds;
    if (dds && (info->shape == platform::ImageShape::cube) != texture.Has(Texture::cube)) {
        // A cube for a plain texture, or the reverse, becomes magenta, so that somebody sees the mistake.
        constexpr uint32_t magenta = 0xFFFF00FF;
        constexpr float color[4] = {1, 0, 1, 1};
        FillTextureProcedural(texture, Texture::systemTexture,
                              texture.Has(Texture::cube) ? static_cast<const void*>(&magenta) : color,
                              generateFourFloats);
        return 0;
    }
    constexpr uint32_t magentaKey = 0xFFFF00FF;
    // A colorKey of 0 means that none was chosen, so a keyed texture then uses magenta. DDS files
    // and textures without colorKeyed pass 0 as the key.
    const uint32_t key = dds || !texture.Has(Texture::colorKeyed) ? 0
                         : texture.colorKey                       ? texture.colorKey
                                                                  : magentaKey;
    const int faces = texture.Has(Texture::cube) && dds ? 6 : 1;
    for (int face = 0; face < faces; ++face)
        for (int level = 0; level < std::max(texture.levels, 1); ++level) {
            // DDS files bring their own levels: with firstLevel 1, level 0 of the texture is read
            // from level 1 of the file. Other kinds are read at level 0 each time and scaled down,
            // so a 256 wide image is copied unfiltered to level 0 and through the triangle filter
            // to the 128 wide level 1.
            const ImageRef image = platform::ReadImageFile(file, dds ? level + firstLevel : 0, face);
            const Surface target = GetBestSurface(texture, level, kind, face);
            if (!image || !target) {
                SetEngineError(-1,
                               dds ? "Error from LoadDDSImage" : "Error 0x%x from D3DXLoadSurfaceFromSurface",
                               texture.pixelFormat);
                return -1;
            }
            const bool fits = image->GetWidth() == target.image->GetWidth(level);
            if (!platform::CopyPixels(target, nullptr, {image}, nullptr,
                                      fits ? platform::Filter::none : platform::Filter::triangle, key)) {
                SetEngineError(-1, "Error 0x%x from D3DXLoadSurfaceFromSurface", texture.pixelFormat);
                return -1;
            }
        }
    return 0;
}
