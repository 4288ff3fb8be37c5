// Images that the engine draws with or into, and the engine-wide list that shares them by name.
//
// A texture is an array of frames, each a `Texture`; its users hold the first one, which keeps the count of
// its users. A flag word says which objects the device holds for a frame and how it was made.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/engineerror.h"

struct MasFile;
struct ScreenLine;
struct TextureResources;  // what the device keeps for a frame
class View;

class Texture : public EngineObject {
  public:
    enum Flags : uint32_t {
        fullSize = 0x1,  // exempt from the size reduction at load
        renderTarget = 0x2,
        videoSurface = 0x4,
        mipmapped = 0x8,  // the texture stage asked for MIP levels
        systemSurface = 0x40,
        stageAlpha = 0x80,
        cube = 0x200,
        systemTexture = 0x1000,
        videoTexture = 0x2000,
        uncompressed = 0x8000,   // never turned into a DXT format at load
        libraryStage = 0x20000,  // first frame of a stage of the engine-wide material library
        depthTexture = 0x80000,  // its z-buffer is a texture
        managedTexture = 0x100000,
        noZBuffer = 0x200000,
        volume = 0x800000,
        ownFormat = 0x1000000,  // a render target in the texture's own pixel format
        inStep = 0x2000000,     // the system and the video copy hold the same picture
        colorKeyed = 0x4000000,
        formatAsGiven = 0x8000000,  // pixel format 0 does not stand for the back buffer's
        deviceOwned = 0x10000000,
        lockable = 0x20000000,
        noData = 0x40000000,  // name and size only
        neverEvicted = 0x80000000,
        resourceKinds = systemSurface | videoSurface | systemTexture | videoTexture | managedTexture,
    };
    static constexpr int noFormat = 255;
    static constexpr size_t maxNameLength = 63;

    Texture() = default;
    ~Texture() override;
    Texture(const Texture&) = delete;
    Texture& operator=(const Texture&) = delete;

    uint32_t flags = 0;
    int width = 0, height = 0;  // pixels
    int bitDepth = 0;           // of a pixel
    int pitch = 0;              // bytes a row while locked
    int levels = 1;
    int pixelFormat = noFormat;
    int msaaMode = 0;
    uint32_t colorKey = 0;     // ARGB
    int lastUsedFrame = 0;     // the device's frame counter when it was last drawn with
    std::string name;          // upper case
    int references = 0;        // users of all frames, in the first one
    uint32_t samplerMask = 0;  // samplers it is bound to
    int frameIndex = 0, frameCount = 1;
    bool srgb = false;
    std::unique_ptr<Texture> zBuffer;             // of a render target
    std::shared_ptr<TextureResources> resources;  // none without device objects

    bool Has(uint32_t bits) const { return (flags & bits) != 0; }

    // Init, Setup and SetFormat give 0, or -1 with the engine error set. `levels` has to be set before.
    [[nodiscard]] int Init(std::string_view newName, int newWidth, int newHeight, int format,
                           uint32_t newFlags, int msaa = 0);
    [[nodiscard]] int Setup(int newWidth, int newHeight, int format, uint32_t newFlags, int msaa = 0);
    [[nodiscard]] int SetFormat(int format, uint32_t newFlags);
    // Loads a picture file. Zeroes take the file's own size, format and levels.
    struct LoadOptions {
        int width = 0, height = 0, pixelFormat = 0;
        int levels = 0;  // -1: the file's, or a full chain when it has only one
        uint32_t colorKey = 0;
        uint32_t flags = 0;
    };
    [[nodiscard]] int LoadFile(std::string_view path, const LoadOptions& options);
    int Release();
    void Reset(int frame, int count);  // to a new record that is frame `frame` of `count`

    // Pointer to the first pixel, and the row pitch in `pitch`; none when it cannot be locked.
    [[nodiscard]] uint8_t* Lock(uint32_t kind = 0, int level = 0, int cubeFace = 0);
    void Unlock(uint32_t kind = 0, int level = 0, int cubeFace = 0);

    struct Rect {
        int x = 0, y = 0, width = 0, height = 0;
    };
    Rect ClipRect(Rect rect) const;
    int FillRect(Rect rect, uint32_t color);  // a width or height of 0 means the texture's
    int FillRectRelative(float x, float y, float width, float height, uint32_t color);
    void CopyRect(Rect source, Texture& target, int targetX, int targetY, uint32_t key = 0,
                  int targetWidth = 0, int targetHeight = 0);
    // Draws lines in the world, or in pixels when there is no view. The colour may be `ownLineColors`.
    void DrawLines(View* view, std::span<const ScreenLine> lines, uint32_t color);
    int Save(std::string_view fileName, int fileKind);
    [[nodiscard]] int Refresh(uint32_t from, uint32_t to, int level = 0);
    bool IsBoundToSampler(int sampler) const {  // -1: to any
        return (samplerMask & (sampler < 0 ? 0xFFFFu : 1u << sampler)) != 0;
    }

    void CreateZBufferRecord();

  private:
    int Load(const MasFile* file, std::string_view path, int newWidth, int newHeight, int format,
             uint32_t newFlags, int firstLevel);
    int LoadBitmap(const MasFile& file, std::string_view path, int firstLevel, uint32_t kinds);
};

// Size, pixel format and level count of a picture file; none with the engine error set.
struct TextureFileInfo {
    int width = 0, height = 0, pixelFormat = Texture::noFormat, levels = 1, kind = 0;
};
[[nodiscard]] std::optional<TextureFileInfo> GetTextureFileInfo(std::string_view path);

// --- the texture list -----------------------------------------------------------------------------
// Each gives the first frame with one more user, or none with the engine error set.
[[nodiscard]] Texture* CreateTexture(std::string_view name, int width, int height, int format, uint32_t flags,
                                     int msaa = 0);
[[nodiscard]] Texture* LoadTexture(std::string_view fileName, const Texture::LoadOptions& options);
int ReleaseTexture(Texture* texture);
// The frame of that name, without a new user. A name without a point matches any extension.
[[nodiscard]] Texture* FindTexture(std::string_view name);
// Takes a made texture into the list; gives its first frame, without a user yet.
Texture* AddTexture(std::unique_ptr<Texture[]> frames);
std::vector<std::unique_ptr<Texture[]>>& GetTextures();

struct TextureSettings {
    bool loadData = true;
    bool mipMapping = true;
    bool compression = false;
    int depth = 0;      // 1: 16-bit, 2: 32-bit formats for pictures that are not DXT
    int reduction = 0;  // how many times large textures are halved at load
    bool videoDecoding = true;
};
inline TextureSettings textureSettings;
