// Pictures of the screen, written to image files.
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "platform/system.h"
#include "render/engine.h"
#include "render/renderdevice.h"

using platform::ImageFileKind;
using platform::ImageRef;
using platform::Surface;

namespace {

struct WrittenKind {
    ImageFileKind kind;
    const char* extension;
    bool byName;  // a file name with this extension asks for this kind
};
constexpr WrittenKind writtenKinds[] = {{ImageFileKind::bmp, ".BMP", true},
                                        {ImageFileKind::png, ".PNG", true},
                                        {ImageFileKind::dds, ".DDS", true},
                                        {ImageFileKind::hdr, ".HDR", false},
                                        {ImageFileKind::pfm, ".PFM", false}};
constexpr WrittenKind otherKind = {ImageFileKind::jpg, ".JPG", false};

const WrittenKind& KindOfName(std::string_view name) {
    // The extension is looked for anywhere in the name, not just at its end: "a.png.bmp" meets the
    // .BMP row first.
    for (const WrittenKind& written : writtenKinds)
        if (written.byName && ContainsNoCase(name, written.extension)) return written;
    return otherKind;
}
const WrittenKind& KindOfNumber(int number) {
    for (const WrittenKind& written : writtenKinds)
        if (int(written.kind) == number) return written;
    return otherKind;
}

// The picture without transparency, as the screen shows it, whatever alpha the drawing has left there.
ImageRef MakeOpaque(const ImageRef& picture) {
    platform::ImageDescription description = picture->GetDescription();
    description.format = platform::SurfaceFormat::x8r8g8b8;
    const ImageRef opaque = platform::CreateSystemImage(description);
    // If the copy fails, the picture is returned as it was, so a screenshot is still written.
    return platform::CopyPixels({opaque}, nullptr, {picture}, nullptr, platform::Filter::none) ? opaque
                                                                                               : picture;
}

}  // namespace

// A given name decides the kind by its extension, and fileKind counts only when the name is empty.
// Returns 0 on success and also without a device, and -1 after recording an error.
int RenderDevice::SaveScreenshot(Texture& texture, std::string_view fileName, int fileKind) {
    if (!drawing) return 0;
    std::string name(fileName);
    const WrittenKind& written = name.empty() ? KindOfNumber(fileKind) : KindOfName(name);
    if (name.empty()) {
        const std::string& folder = GetScreenshotFolder();
        // grabNumber goes up with each try and keeps its value between calls, so names already
        // taken are passed over. The number has at least three digits: 7 gives GRAB_007, and 1234
        // stays as it is.
        do {
            name = (folder.empty() ? "" : folder + "\\") +
                   FormatText("GRAB_%.3d%s", grabNumber++, written.extension);
        } while (platform::FileExists(name));
    }
    ImageRef picture;
    if (TextEqualNoCase(name, "shadowmap.dds") || texture.Has(Texture::videoSurface)) {
        // The texture has a surface of its own, which is written in place of the screen's picture.
        const uint32_t videoKinds = texture.flags & (Texture::videoSurface | Texture::videoTexture);
        // The surface is preferred when the texture has both kinds, since GetBestSurface is then
        // asked for that one alone.
        const uint32_t surfaceKind =
            videoKinds & Texture::videoSurface ? uint32_t(Texture::videoSurface) : videoKinds;
        const Surface source = GetBestSurface(texture, 0, surfaceKind);
        // An image in video memory takes two steps: Stretch resolves its samples into a plain
        // target, and ReadTarget brings that into system memory. Both images come from one
        // description, so size and format agree for the read.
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
            // An image outside video memory needs no copy and is written directly.
            picture = source.image;
        }
        if (picture && &texture == backBuffer) picture = MakeOpaque(picture);
    } else {
        // For a texture without a surface, what gets saved is the picture on the screen and not
        // the texture.
        picture = drawing->GetFrontBuffer();
        if (!picture) {
            SetEngineError(-1, "Error getting front buffer data to surface");
            return -1;
        }
    }
    const std::vector<uint8_t> file = platform::WriteImageFile({picture}, written.kind);
    // An empty result means that the picture could not be encoded; it ends in the same error as a
    // failed write.
    if (!file.empty() && WriteBinaryFile(name, {reinterpret_cast<const char*>(file.data()), file.size()}))
        return 0;
    SetEngineError(-1, "Error saving surface to file %s", name.c_str());
    return -1;
}
