// Image files: read into textures, and pictures of the screen written to them.
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "platform/system.h"
#include "platform/window.h"
#include "render/engine.h"
#include "render/renderdevice.h"
#include "render/textures/textureresources.h"

using platform::ImageFileKind;
using platform::ImageRef;
using platform::Surface;

std::optional<TextureFileInfo> RenderDevice::GetImageFileInfo(std::span<const uint8_t> file) {
    constexpr int unknownKind = 9999;
    if (!graphics) return TextureFileInfo{0, 0, unknownFormat, 0, unknownKind};
    const auto info = platform::ReadImageFileInfo(file);
    if (!info) {
        SetEngineError(-1, "Error reading image file info.\n\r");
        return std::nullopt;
    }
    if (info->kind == ImageFileKind::dds && info->size != int64_t(file.size())) {
        SetEngineError(-1, "DDS file size error.\n\r");
        return std::nullopt;
    }
    return TextureFileInfo{info->width, info->height, FromD3DFormat(info->format).pixelFormat, info->levels,
                           int(info->kind)};
}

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
        // A cube for a plain texture, or the reverse, shows that something is wrong.
        constexpr uint32_t magenta = 0xFFFF00FF;
        constexpr float color[4] = {1, 0, 1, 1};
        FillTextureProcedural(texture, Texture::systemTexture,
                              texture.Has(Texture::cube) ? static_cast<const void*>(&magenta) : color,
                              generateFourFloats);
        return 0;
    }
    constexpr uint32_t magentaKey = 0xFFFF00FF;
    const uint32_t key = dds || !texture.Has(Texture::colorKeyed) ? 0
                         : texture.colorKey                       ? texture.colorKey
                                                                  : magentaKey;
    const int faces = texture.Has(Texture::cube) && dds ? 6 : 1;
    for (int face = 0; face < faces; ++face)
        for (int level = 0; level < std::max(texture.levels, 1); ++level) {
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

// --- pictures of the screen -----------------------------------------------------------------------

namespace {

struct WrittenKind {
    ImageFileKind kind;
    const char* extension;
    bool byName;  // a file of that name gets it
};
constexpr WrittenKind writtenKinds[] = {{ImageFileKind::bmp, ".BMP", true},
                                        {ImageFileKind::png, ".PNG", true},
                                        {ImageFileKind::dds, ".DDS", true},
                                        {ImageFileKind::hdr, ".HDR", false},
                                        {ImageFileKind::pfm, ".PFM", false}};
constexpr WrittenKind otherKind = {ImageFileKind::jpg, ".JPG", false};

const WrittenKind& KindOfName(std::string_view name) {
    for (const WrittenKind& written : writtenKinds)
        if (written.byName && ContainsNoCase(name, written.extension)) return written;
    return otherKind;
}
const WrittenKind& KindOfNumber(int number) {
    for (const WrittenKind& written : writtenKinds)
        if (int(written.kind) == number) return written;
    return otherKind;
}

// What the screen shows covers it, whatever alpha the drawing has left there.
ImageRef MakeOpaque(const ImageRef& picture) {
    platform::ImageDescription description = picture->GetDescription();
    description.format = platform::SurfaceFormat::x8r8g8b8;
    const ImageRef opaque = platform::CreateSystemImage(description);
    return platform::CopyPixels({opaque}, nullptr, {picture}, nullptr, platform::Filter::none) ? opaque
                                                                                               : picture;
}

}  // namespace

int RenderDevice::SaveScreenshot(Texture& texture, std::string_view fileName, int fileKind) {
    if (!drawing) return 0;
    std::string name(fileName);
    const WrittenKind& written = name.empty() ? KindOfNumber(fileKind) : KindOfName(name);
    if (name.empty()) {
        const std::string& folder = GetScreenshotFolder();
        do {
            name = (folder.empty() ? "" : folder + "\\") +
                   FormatText("GRAB_%.3d%s", grabNumber++, written.extension);
        } while (platform::FileExists(name));
    }
    ImageRef picture;
    if (TextEqualNoCase(name, "shadowmap.dds") || texture.Has(Texture::videoSurface)) {
        // A surface of its own, as it stands.
        const uint32_t videoKinds = texture.flags & (Texture::videoSurface | Texture::videoTexture);
        const uint32_t surfaceKind =
            videoKinds & Texture::videoSurface ? uint32_t(Texture::videoSurface) : videoKinds;
        const Surface source = GetBestSurface(texture, 0, surfaceKind);
        if (source && source.image->GetDescription().memory == platform::ImageMemory::video) {
            platform::ImageDescription description = source.image->GetDescription();
            description.samples = description.levels = 1;
            description.memory = platform::ImageMemory::video, description.target = true;
            const ImageRef resolved = drawing->CreateImage(description);
            picture = platform::CreateSystemImage(description);
            if (!resolved || !picture ||
                !drawing->Stretch({resolved}, nullptr, source, nullptr, platform::Filter::none) ||
                !drawing->ReadTarget({picture}, {resolved}))
                picture = nullptr;
        } else {
            picture = source.image;
        }
        if (picture && &texture == backBuffer) picture = MakeOpaque(picture);
    } else {
        picture = drawing->GetFrontBuffer();
        if (!picture) {
            SetEngineError(-1, "Error getting front buffer data to surface");
            return -1;
        }
    }
    const std::vector<uint8_t> file = platform::WriteImageFile({picture}, written.kind);
    if (!file.empty() && WriteBinaryFile(name, {reinterpret_cast<const char*>(file.data()), file.size()}))
        return 0;
    SetEngineError(-1, "Error saving surface to file %s", name.c_str());
    return -1;
}
