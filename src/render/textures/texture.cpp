/*
 * Turns picture files into textures and keeps the program's list of them. LoadTexture reuses a
 * listed texture or has LoadFile settle size, levels and format, after which Load creates the
 * resources and brings in the pixels. The render device does the work on surfaces, so it must
 * exist before textures are loaded or set up. A list entry is an array of frames that lives and
 * dies as one, with its reference count in the first frame. The `inStep` flag is set by Refresh
 * and cleared by drawing that changes one copy only.
 */
#include "render/textures/texture.h"

#include <cmath>

#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "render/engine.h"
#include "render/renderdevice.h"

namespace {

// A view, not a copy: the file must stay open while it is used.
std::span<const uint8_t> GetBytes(const MasFile& file) { return {file.Data(), size_t(file.Size())}; }

// Relies on the block formats standing side by side in their enumeration.
bool IsBlockFormat(int format) { return format >= dxt1 && format <= dxt5; }

// The format of the texture that a file's picture becomes. Colours (`srgb`) get 8 bits for each channel,
// since samplers turn only such colours into light. Greys with an alpha of 4 bits become colours, since no
// device has that format. Every other picture keeps the format of its file.
int GetLoadedFormat(int format, bool srgb) {
    // LoadFile and Load both ask here, so the choice of format and the loaded picture start from
    // the same answer. `srgb` must therefore not change between the two.
    switch (format) {
        case alphaLuminance8:
            return rgb8888;
        case luminance8:
        case luminance16:
        case rgb565:
            return srgb ? int(rgb888) : format;
        case alphaLuminance16:
        case rgb4444:
        case rgb555:
        case rgb2101010:
        case rgb16161616:
            return srgb ? int(rgb8888) : format;
        default:
            return format;
    }
}

// Rounds to the nearest power of two: 100 gives 7, 90 gives 6. Sizes below 1 count as 1 and give
// 0.
int RoundedLog2(int size) { return int(std::log2(double(std::max(size, 1))) + 0.5); }

// Halves a size that is too large for the device, or else `count` times, as the user's setting asks. Gives
// the number of levels to skip in the file: 0 when the device's limit has halved the size.
int ReduceTextureSize(int& width, int& height, int& levels, int count) {
    // Each halving takes one level off, so the rest of the chain still fits the size.
    const auto halve = [&] { width >>= 1, height >>= 1, --levels; };
    constexpr int smallest = 16;
    // Without a driver no limit is known, and only the user's setting counts.
    const VideoDriverInfo* driver = renderDevice->GetVideoDriver(renderDevice->GetCurrentVideoDriverIndex());
    bool halved = false;
    // Stops when either edge is down to 16 or one level is left, even if the picture is still
    // above the limit.
    while (driver && (width > driver->maxTextureWidth || height > driver->maxTextureHeight) &&
           width > smallest && height > smallest && levels > 1)
        halve(), halved = true;
    // The setting is not applied on top of the limit. A picture of 1024 with 11 levels and a limit
    // of 256 ends at 256 with 9 levels and gives 0; without that limit, a setting of 2 reaches the
    // same size and gives 2.
    if (halved) return 0;
    int done = 0;
    while (done < count && width > smallest && height > smallest && levels > 1) halve(), ++done;
    return done;
}

// The format of a picture that is not in blocks, by its own and the user's settings. Format 0 is the back
// buffer's.
int ChooseFormat(const Texture& texture, uint32_t& flags) {
    // The choice runs from strict to loose: blocks stay blocks, then compression if it is on and
    // allowed, then the user's colour depth, then the texture's own format. Render targets skip
    // the depth setting. `flags` can gain `ownFormat` on the way, so the caller must create the
    // texture with the changed flags.
    const int own = texture.pixelFormat;
    if (IsBlockFormat(own)) return own;
    constexpr int smallestCompressed = 16;
    if (textureSettings.compression && renderDevice->CanCompressTextures() &&
        !(flags & (Texture::uncompressed | Texture::fullSize)) && texture.width >= smallestCompressed &&
        texture.height >= smallestCompressed)
        return own == rgb4444 || own == rgb8888 || own == rgbX888 ? dxt5 : dxt1;
    if (!(flags & Texture::renderTarget)) {
        const bool keyed = flags & Texture::colorKeyed;
        if (textureSettings.depth == 1) return renderDevice->GetTextureFormat(16, keyed || own == rgb8888);
        if (textureSettings.depth == 2) return renderDevice->GetTextureFormat(32, keyed);
        return own;
    }
    // A target that already has the flag gets 0; any other is given the flag and the device's
    // format for targets.
    if (flags & Texture::ownFormat) return 0;
    flags |= Texture::ownFormat;
    constexpr int targetClass = 3;
    return renderDevice->GetRenderTargetFormat(targetClass, false);
}

// Owns the textures in two lists. Only the listed ones are found by name and counted by reference.
struct TextureList {
    std::vector<std::unique_ptr<Texture[]>> listed;
    std::vector<std::unique_ptr<Texture[]>> bare;  // made without flags: records that nothing draws with

    // Finds the texture that has this frame.
    static auto Find(std::vector<std::unique_ptr<Texture[]>>& list, const Texture* texture) {
        return std::find_if(list.begin(), list.end(), [&](const auto& frames) {
            // The pointer may belong to another array, where a plain `<` has no defined order;
            // std::less has one. A pointer to frame 2 of an array of 4 lies within its range, so
            // any frame leads to its array. This needs `frameCount` to be the true length of the
            // array.
            const std::less<const Texture*> isBefore;
            return !isBefore(texture, frames.get()) && isBefore(texture, frames.get() + frames[0].frameCount);
        });
    }
};
// Built at the first call, so code that runs during static initialization can use it too.
TextureList& GetTextureList() {
    static TextureList list;
    return list;
}

// Cuts at the last dot only: "A.B.DDS" gives "A.B". A name without a dot stays whole.
std::string WithoutExtension(std::string_view name) { return std::string(name.substr(0, name.rfind('.'))); }

}  // namespace

// The device is not told here. Release does that, which is why ReleaseTexture calls it on each
// frame before it erases them.
Texture::~Texture() = default;

// Puts the texture back to an empty frame at a given place in its array. It drops the resources
// without telling the device, so Release comes first for a texture that has been set up.
// `frameIndex` is what leads from a frame back to the first one.
void Texture::Reset(int frame, int count) {
    name.clear();
    flags = 0;
    width = height = bitDepth = pitch = msaaMode = 0;
    levels = 1;
    pixelFormat = noFormat;
    colorKey = samplerMask = 0;
    lastUsedFrame = references = 0;
    srgb = false;
    zBuffer.reset();
    resources.reset();
    frameIndex = frame;
    frameCount = count;
}

// Keeps only the file name of a path, unlike LoadFile, which keeps the path. Without a positive
// size no format or resources are set up, and the texture is just a name with flags.
int Texture::Init(std::string_view newName, int newWidth, int newHeight, int format, uint32_t newFlags,
                  int msaa) {
    name = UpperCase(GetPathFileName(newName).substr(0, maxNameLength));
    if (newWidth > 0 && newHeight > 0 && Setup(newWidth, newHeight, format, newFlags, msaa) != 0) {
        const std::string failed = name;
        Release();
        // Set after Release, which can set an error of its own, so that the last message names the
        // texture.
        SetEngineError(-1, "Error initializing texture surface for %s", failed.c_str());
        return -1;
    }
    flags |= newFlags;
    return 0;
}

// Gives the texture its format, size and flags, and creates resources if the flags name a kind of
// them. A size of 0 keeps the present one, which Load uses after setting it. `levels` is not a
// parameter: it must be right before the call.
int Texture::Setup(int newWidth, int newHeight, int format, uint32_t newFlags, int msaa) {
    if (SetFormat(format, newFlags) != 0) return -1;
    if (newWidth > 0 && newHeight > 0) width = newWidth, height = newHeight;
    flags = newFlags;
    if (flags & resourceKinds) {
        if (renderDevice->CreateTextureResources(*this, levels, uint32_t(msaa)) != 0) return -1;
        // Noted only after the resources exist.
        msaaMode = msaa;
    }
    // Keeps a running maximum, which is not lowered when textures go.
    renderDevice->SetLargestTextureSize(
        std::max(renderDevice->GetLargestTextureSize(), renderDevice->GetTextureMemorySize(this)));
    return 0;
}

// Format 0 stands for the back buffer's, unless `formatAsGiven` says to take it literally. A
// missing back buffer format is an error only on a device that draws.
int Texture::SetFormat(int format, uint32_t newFlags) {
    if (format == 0 && !(newFlags & formatAsGiven)) {
        format = renderDevice->backBufferFormat;
        if (format == noFormat && !(renderDevice->flags & nullDevice)) {
            SetEngineError(-1, "Unable to set pixel format for surface");
            return -1;
        }
    }
    // The format goes to Direct3D's code and back, so what is stored is what the device really
    // makes of it. One without a counterpart there gets the values of an empty FormatCode.
    const auto wanted = renderDevice->ToD3DFormat(format);
    const RenderDevice::FormatCode code =
        wanted ? renderDevice->FromD3DFormat(*wanted) : RenderDevice::FormatCode();
    bitDepth = code.bits;
    pixelFormat = code.pixelFormat;
    return 0;
}

// Frees the resources but keeps the name, the references and the place among the frames, so the
// texture can be set up again. If the device fails, the fields stay as they were. Without a device
// only the fields are cleared.
int Texture::Release() {
    if (renderDevice && renderDevice->ReleaseTextureResources(*this) != 0) {
        SetEngineError(-1, "Error during surface HW cleanup");
        return -1;
    }
    flags = 0;
    width = height = bitDepth = pitch = 0;
    levels = 1;
    colorKey = 0;
    pixelFormat = noFormat;
    resources.reset();
    return 0;
}

// Finds a picture file and what its head tells. `file` stays open for a caller that wants the picture too. A
// device that never draws reads no file: it only checks that there is one.
static std::optional<TextureFileInfo> OpenPicture(std::string_view path, const char* kind,
                                                  std::unique_ptr<MasFile>& file) {
    const bool reads = renderDevice->GetDirect3D();
    if (reads) file = MasOpenFile(path);
    if (reads ? !file : !MasHasFile(path)) {
        SetEngineError(-1, "Error getting stats for %s %s", kind, std::string(path).c_str());
        return std::nullopt;
    }
    // Without Direct3D `file` stays null, and the device gets an empty span to answer for.
    const auto info = renderDevice->GetImageFileInfo(file ? GetBytes(*file) : std::span<const uint8_t>());
    if (!info) SetEngineError(-1, "Could not get info for image file %s", std::string(path).c_str());
    return info;
}

// Reads the head of the file, settles size, levels and format from it, the options and the user's
// settings, and leaves the pixels to Load. Each step builds on the one before: levels need the
// final size, reduction needs the levels, and the choice of format looks at the reduced size. A
// failure ends in Release, with the error set.
int Texture::LoadFile(std::string_view path, const LoadOptions& options) {
    name = UpperCase(path.substr(0, maxNameLength));
    if (path.empty()) {
        SetEngineError(-1, "Invalid filename for texture file %s", "");
        return -1;
    }
    std::unique_ptr<MasFile> file;
    const std::optional<TextureFileInfo> info = OpenPicture(path, "texture", file);
    if (!info) {
        Release();
        return -1;
    }
    width = info->width, height = info->height;
    pixelFormat = GetLoadedFormat(info->pixelFormat, srgb);
    levels = info->levels;
    const bool target = options.flags & renderTarget;
    // Nothing can be drawn into compressed blocks, so such a file cannot start a target.
    if (target && IsBlockFormat(pixelFormat)) {
        SetEngineError(-1, "Source map for render target %s CANNOT be a DXTn format.",
                       std::string(path).c_str());
        NotifyEngineError();
        Release();
        return -1;
    }
    if (options.width > 0) width = options.width;
    if (options.height > 0) height = options.height;
    if (options.levels > 0) levels = options.levels;
    // -1 asks for a full chain if the file has one level; a file with more keeps its own number. 0
    // stands for a full chain from here on.
    if (options.levels == -1 && levels == 1) levels = 0;
    if (target) levels = 1;
    const int widthLog = RoundedLog2(width), heightLog = RoundedLog2(height);
    // More levels than the shorter edge allows are replaced by the full chain of the longer one:
    // 256 by 64 has logarithms 8 and 6, so 7 levels become 9.
    if (levels == 0 || levels > widthLog || levels > heightLog) levels = std::max(widthLog, heightLog) + 1;
    const int firstLevel =
        options.flags & fullSize ? 0 : ReduceTextureSize(width, height, levels, textureSettings.reduction);

    // A copy, since ChooseFormat can add a flag to it, and `noData` may join below.
    uint32_t creationFlags = options.flags;
    const int format = options.pixelFormat != 0 ? options.pixelFormat : ChooseFormat(*this, creationFlags);
    // Only the top eight bits of the key are kept.
    if (options.flags & colorKeyed) colorKey = options.colorKey & 0xFF000000;
    if (!textureSettings.loadData) creationFlags |= noData;
    if (Load(file.get(), path, width, height, format, creationFlags, firstLevel) != 0) {
        Release();
        return -1;
    }
    flags |= options.flags;
    return 0;
}

// Takes one of three ways. Without a kind of resource, or with `noData`, it only records size and
// flags. A DDS file is read straight into the texture's levels. Any other picture goes through a
// temporary surface. A size of 0 or less does nothing and counts as success.
int Texture::Load(const MasFile* file, std::string_view path, int newWidth, int newHeight, int format,
                  uint32_t newFlags, int firstLevel) {
    if (newWidth <= 0 || newHeight <= 0) return 0;
    if (newFlags & resourceKinds && !(newFlags & noData)) {
        // A string_view need not end in a zero, which "%s" needs.
        const std::string pathText(path);
        const auto fail = [&](const char* message) {
            SetEngineError(-1, "%s %s", message, pathText.c_str());
            return -1;
        };
        if (!file) return fail("Error getting stats for surface");
        const auto info = renderDevice->GetImageFileInfo(GetBytes(*file));
        if (!info) return fail("Could not get info for image file");
        const int loadedFormat = GetLoadedFormat(info->pixelFormat, srgb);
        // A picture with three bytes for each pixel is held with a fourth, unused one.
        const int ownFormat = loadedFormat == rgb888 ? int(rgbX888) : loadedFormat;
        constexpr int ddsKind = int(platform::ImageFileKind::dds);
        // A DDS file keeps its own format; the one passed in is not used on this way.
        if (info->kind == ddsKind) {
            width = newWidth, height = newHeight;
            // The file may lack the level to begin with: then its last one is scaled down.
            const int first = std::min(firstLevel, info->levels - 1);
            // Replaces the number that LoadFile worked out. A file of 9 levels, begun at level 2,
            // gives 7; one of 2 levels, asked to begin at level 3, begins at 1 and gives 1.
            levels = info->levels - first;
            if (Setup(0, 0, ownFormat, newFlags) != 0) return fail("Error initializing image surface");
            if (LoadBitmap(*file, path, first, 0) != 0) return fail("Error loading src temp surface");
        } else {
            // The picture as it is, then scaled and converted into every level.
            Texture picture;
            picture.levels = 1;
            // The key must be on the temporary picture before its pixels are read, since it is
            // applied then.
            if (newFlags & colorKeyed) picture.colorKey = colorKey;
            if (picture.Setup(info->width, info->height, ownFormat, systemSurface) != 0)
                return fail("Error initializing image surface");
            const bool loaded = picture.LoadBitmap(*file, path, 0, 0) == 0;
            if (newFlags & colorKeyed) colorKey = 0;  // it has been applied
            // From here failures are carried in `result` instead of returned, so that the
            // temporary picture is released on each way out.
            int result = loaded ? 0 : fail("Error loading src temp surface");
            // Settles the format first, so that Setup gets a final one. Format 0 takes the
            // picture's own here.
            if (result == 0) result = SetFormat(format != 0 ? format : picture.pixelFormat, newFlags);
            if (result == 0 && Setup(newWidth, newHeight, pixelFormat, newFlags) != 0)
                result = fail("Error initializing dst surface");
            if (result == 0)
                result =
                    renderDevice->CopyTextureLevels(picture, systemSurface, *this, newFlags & resourceKinds);
            picture.Release();
            if (result != 0) return -1;
        }
    } else {
        // Just a record of size and flags, which the memory count below still uses.
        width = newWidth, height = newHeight;
        flags = newFlags;
    }
    renderDevice->SetLargestTextureSize(
        std::max(renderDevice->GetLargestTextureSize(), renderDevice->GetTextureMemorySize(this)));
    return 0;
}

// Fills the resources that Setup has made, from the given level of the file on. `kinds` of 0 means
// those in the texture's flags. When the settings turn data off, it succeeds and leaves the pixels
// alone.
int Texture::LoadBitmap(const MasFile& file, std::string_view path, int firstLevel, uint32_t kinds) {
    if (!textureSettings.loadData) return 0;
    if (renderDevice->LoadTextureFromMemory(GetBytes(file), *this, kinds ? kinds : flags & resourceKinds,
                                            firstLevel) == 0)
        return 0;
    SetEngineError(-1, "Error loading bitmap file %s", std::string(path).c_str());
    return -1;
}

// Gives the pixels of one level, or null if the device has none to give. Unlock must follow with
// the same kind, level and face.
uint8_t* Texture::Lock(uint32_t kind, int level, int cubeFace) {
    return renderDevice->LockSurface(*this, level, kind, cubeFace);
}
void Texture::Unlock(uint32_t kind, int level, int cubeFace) {
    renderDevice->UnlockSurface(*this, level, kind, cubeFace);
}

// Cuts the rectangle to the texture. On a width of 64, x -8 with width 20 becomes x 0 with width
// 12, and x 60 with width 20 keeps 4. One that lies outside ends with a size of 0 or less, which
// callers must test for.
Texture::Rect Texture::ClipRect(Rect rect) const {
    if (rect.x < 0) rect.width += rect.x, rect.x = 0;
    if (rect.y < 0) rect.height += rect.y, rect.y = 0;
    rect.width = std::min({rect.width, width - rect.x, width});
    rect.height = std::min({rect.height, height - rect.y, height});
    return rect;
}

// A width or height of 0 means the whole edge, cut to what lies right of or below the corner: x 10
// and width 0 on 64 fill 54. A rectangle outside the texture fills nothing and is no error.
int Texture::FillRect(Rect rect, uint32_t color) {
    if (rect.width == 0) rect.width = width;
    if (rect.height == 0) rect.height = height;
    rect = ClipRect(rect);
    if (rect.width <= 0 || rect.height <= 0) return 0;
    // The device itself sets or clears `inStep`, as it knows which copy it fills. Clearing that here would
    // bring back the file's picture in a target.
    return renderDevice->FillRect(*this, rect.x, rect.y, rect.width, rect.height, color);
}

// Takes fractions of the texture's size and truncates them to whole pixels: 0.5 of 256 is 128.
int Texture::FillRectRelative(float x, float y, float rectWidth, float rectHeight, uint32_t color) {
    return FillRect({int(x * float(width)), int(y * float(height)), int(rectWidth * float(width)),
                     int(rectHeight * float(height))},
                    color);
}

// Copies without scaling, so the smaller of the two sizes counts. A target size of 0 or less means
// the source's, and pixels outside either texture are left out.
void Texture::CopyRect(Rect source, Texture& target, int targetX, int targetY, uint32_t key, int targetWidth,
                       int targetHeight) {
    // What hangs over the target's edge is skipped in the source: a target of -10 with a source at
    // 0 and width 50 copies 40 pixels from 10. `targetX` is set to 0 last, because the other two
    // steps need it.
    if (targetX < 0) source.x -= targetX, source.width += targetX, targetX = 0;
    if (targetY < 0) source.y -= targetY, source.height += targetY, targetY = 0;
    source = ClipRect(source);
    const Rect room = target.ClipRect({targetX, targetY, targetWidth > 0 ? targetWidth : source.width,
                                       targetHeight > 0 ? targetHeight : source.height});
    source.width = std::min(source.width, room.width);
    source.height = std::min(source.height, room.height);
    if (source.width <= 0 || source.height <= 0) return;
    renderDevice->CopyRect(*this, source.x, source.y, target, room.x, room.y, source.width, source.height,
                           key);
    // The target's copies no longer agree, so the mark that Refresh sets is taken away.
    target.flags &= ~inStep;
}

// With a view the lines are placed in the world, without one on the screen. Either way one copy
// has changed, and the texture is out of step.
void Texture::DrawLines(View* view, std::span<const ScreenLine> lines, uint32_t color) {
    if (view)
        renderDevice->DrawWorldLines(view, this, lines, color);
    else
        DrawScreenRects(*this, lines, color);
    flags &= ~inStep;
}

int Texture::Save(std::string_view fileName, int fileKind) {
    return renderDevice->SaveScreenshot(*this, fileName, fileKind);
}

// Brings one copy of the texture up to date from the other, in either direction. Surfaces pair
// only with surfaces and textures only with textures; `level` counts just for textures. Only
// success marks the copies as in step.
int Texture::Refresh(uint32_t from, uint32_t to, int level) {
    const auto fail = [](const char* message) {
        SetEngineError(-1, "%s", message);
        return -1;
    };
    if (!renderDevice->GetD3DDevice()) return fail("No HW device available for refresh.");
    const auto isPair = [&](uint32_t a, uint32_t b) {
        return (from == a && to == b) || (from == b && to == a);
    };
    if (isPair(systemSurface, videoSurface)) {
        if (renderDevice->RefreshSurface(*this, from, to) != 0)
            return fail("HW error during surface refresh.");
    } else if (isPair(systemTexture, videoTexture)) {
        if (renderDevice->RefreshTexture(*this, from, to, level) != 0)
            return fail("HW error during texture refresh.");
    } else {
        return fail("Invalid src and/or dest surface flags for refresh.");
    }
    flags |= inStep;
    return 0;
}

// Notes the size and depth of a buffer that goes with this texture, without creating resources. A
// later change of the texture's size does not reach the record.
void Texture::CreateZBufferRecord() {
    zBuffer = std::make_unique<Texture>();
    zBuffer->width = width;
    zBuffer->height = height;
    zBuffer->bitDepth = bitDepth;
    zBuffer->levels = levels;
}

// Needs only the head of the file, so the file closes on return.
static std::optional<TextureFileInfo> GetFileInfo(std::string_view path, const char* kind) {
    std::unique_ptr<MasFile> file;
    return OpenPicture(path, kind, file);
}
std::optional<TextureFileInfo> GetTextureFileInfo(std::string_view path) {
    return GetFileInfo(path, "texture");
}

// --- the texture list -----------------------------------------------------------------------------

std::vector<std::unique_ptr<Texture[]>>& GetTextures() { return GetTextureList().listed; }

// Takes ownership of the frames. The returned pointer stays good when the list grows, because the
// list moves its owners and not the arrays. The references are up to the caller.
Texture* AddTexture(std::unique_ptr<Texture[]> frames) {
    return GetTextures().emplace_back(std::move(frames)).get();
}

// Makes a texture of one frame, held by one reference. With flags of 0 it gives an empty record in
// the other list, and the name, size and format are not used.
Texture* CreateTexture(std::string_view name, int width, int height, int format, uint32_t flags, int msaa) {
    auto frames = std::make_unique<Texture[]>(1);
    if (flags == 0) return GetTextureList().bare.emplace_back(std::move(frames)).get();
    if (frames[0].Init(name, width, height, format, flags, msaa) != 0) {
        SetEngineError(-1, "Error initializing texture %s", std::string(name).c_str());
        return nullptr;
    }
    frames[0].references = 1;
    return AddTexture(std::move(frames));
}

// A texture already listed under this name is shared as it is, and the options are not compared
// with those it was loaded with. Each success takes one reference, to be given back by
// ReleaseTexture.
Texture* LoadTexture(std::string_view fileName, const Texture::LoadOptions& options) {
    if (Texture* texture = FindTexture(fileName)) {
        // The search can return a later frame, but the count is in the first: from frame 3, three
        // steps back lead there.
        ++(texture - texture->frameIndex)->references;
        return texture;
    }
    auto frames = std::make_unique<Texture[]>(1);
    if (frames[0].LoadFile(fileName, options) != 0) {
        SetEngineError(-1, "Error initializing texture %s", std::string(fileName).c_str());
        return nullptr;
    }
    frames[0].references = 1;
    return AddTexture(std::move(frames));
}

// Accepts a pointer to any frame of the array. With the last reference, each frame gives back its
// resources before the array is erased, and pointers to the frames are dead. A texture in neither
// list is ignored without an error.
int ReleaseTexture(Texture* texture) {
    if (!texture) {
        SetEngineError(-1, "Invalid texture pointer");
        return -1;
    }
    TextureList& list = GetTextureList();
    if (const auto found = TextureList::Find(list.listed, texture); found != list.listed.end()) {
        Texture* const frames = found->get();
        if (--frames->references > 0) return 0;
        for (int i = 0; i < frames->frameCount; ++i) frames[i].Release();
        list.listed.erase(found);
    } else if (const auto bare = TextureList::Find(list.bare, texture); bare != list.bare.end()) {
        // Bare records are not counted: one call erases them, provided they still have no flags.
        if (texture->flags == 0) list.bare.erase(bare);
    }
    return 0;
}

// Searches each frame of the listed textures, and the first match wins. A name without a dot fits
// any extension, so "wall" finds "WALL.DDS", while "wall.bmp" does not. It takes no reference, and
// bare records are not searched.
Texture* FindTexture(std::string_view name) {
    if (name.empty()) return nullptr;
    const bool anyExtension = name.find('.') == std::string_view::npos;
    for (const auto& frames : GetTextures()) {
        for (int i = 0; i < frames[0].frameCount; ++i) {
            const std::string& own = frames[size_t(i)].name;
            if (TextEqualNoCase(anyExtension ? WithoutExtension(own) : own, name)) return &frames[size_t(i)];
        }
    }
    return nullptr;
}
