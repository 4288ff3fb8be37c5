// The engine's one path to the graphics hardware. Its operations lie in files by subject, in device/.
//
// A `D3D9Device` draws, once `CreateDevice` has run. A `NullDevice` never does: its operations have no
// effect, and what they give is the neutral answer. Main thread only. Operations that give an int give 0 for
// success and a negative value after an engine error, unless said otherwise.
//
// "D3D" in names and messages means the device of the platform layer (platform/graphics.h): what it offers is
// modelled on that library.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/engineerror.h"
#include "foundation/timer.h"
#include "platform/graphics.h"
#include "render/device/samplerstates.h"
#include "render/devicetypes.h"
#include "render/pixelformat.h"
#include "render/shaders/shader.h"
#include "render/textures/texture.h"
#include "render/truetypefont.h"
#include "render/videodriver.h"

class CascadedShadowMap;
class DeviceQuery;
class Font;
class Instance;
class Material;
class Mesh;
class ParticleSystem;
class Polygon;
class Projector;
class Scene;
class View;
struct BufferPools;
struct Matrix44;
struct MeshPart;
class RenderBucket;
struct ShaderSystem;

class RenderDevice : public EngineObject {
  public:
    explicit RenderDevice(std::unique_ptr<platform::GraphicsDevice> graphics);  // none: it never draws
    ~RenderDevice() override;
    RenderDevice(const RenderDevice&) = delete;
    RenderDevice& operator=(const RenderDevice&) = delete;

    // --- state that the files of this room share -------------------------------------------------
    uint32_t flags = nullDevice;  // `DeviceFlag`
    ShaderCaps shaderCaps;
    bool cacheShaders = true;  // compiled shaders are kept in, and taken from, the cache folders
    std::vector<std::string> shaderArchives, shaderFolders, shaderCacheFolders;
    int frameNumber = 0;  // counts the frames, also those left out, and stamps what each uses
    int streamCount = 1;  // vertex streams in use
    int targetCount = 1;  // targets that can be drawn into at once
    int screenSpan = 1;   // monitors that the picture spans
    float screenFractions[2] = {0, 1};
    int backBufferWidth = 0, backBufferHeight = 0, backBufferFormat = 255;
    bool windowed = true;
    FogState fog;
    View* currentView = nullptr;            // the last one activated
    std::unique_ptr<ShaderSystem> shaders;  // registry, objects and defines (shadersystem.h)
    std::unique_ptr<BufferPools> pools;     // shared vertex and index buffers (bufferpools.h)
    // The engine's colour targets, by what they are for. `screenTargets`: "RenderTarget00", "RenderTarget01",
    // "SunOcclusionTarget", "SunIntensityTarget". `hdTargets`: "HDRenderTarget0" to 5, both luminance
    // histograms, and the bloom target.
    Texture* backBuffer = nullptr;
    Texture* zBuffer = nullptr;
    Texture* hdBackBuffer = nullptr;
    Texture* alternateTarget = nullptr;
    Texture* zTarget = nullptr;
    Texture* frameBufferNull = nullptr;
    Texture* screenCopy = nullptr;  // the target that holds the last copy of `CopyScreenForShaders`
    std::vector<Texture*> screenTargets, hdTargets;
    std::vector<Shader*> depthShaders;  // of the depth pre-pass
    Polygon* alternateQuad = nullptr;   // draws the alternate target onto the screen
    Polygon* hdQuad = nullptr;

    void AddShaderArchive(std::string_view name);  // does nothing for a listed name
    void AddShaderFolder(std::string_view name);
    void AddShaderCacheFolder(std::string_view name);

    // --- adapters, creation and release ----------------------------------------------------------
    [[nodiscard]] platform::GraphicsDevice* GetDirect3D() {
        return graphics.get();
    }  // the graphics layer, for its adapters
    [[nodiscard]] platform::GraphicsDevice* GetD3DDevice() {
        return drawing;
    }  // the graphics layer once it can draw, else none
    [[nodiscard]] int CreateDirect3D();
    int ReleaseDirect3D();
    void EnumerateVideoDrivers();
    void AddVideoDriver(const VideoDriverInfo& info);
    bool RemoveVideoDriver(const VideoDriverInfo* info);
    int GetVideoDriverCount() const;
    int GetCurrentVideoDriverIndex() const;  // -1: none
    const VideoDriverInfo* GetVideoDriver(int n) const;
    std::string FormatGUID(const std::array<uint8_t, 16>& identifier) const;
    int DetectDriverCapabilities(VideoDriver& driver);
    // A value below 0 leaves its limit as it is.
    void SetModeSizeLimits(int minWidth, int minHeight, int maxWidth, int maxHeight);
    [[nodiscard]] int CreateDevice(const DeviceRequest& request);
    [[nodiscard]] int RecreateDevice(const DeviceRequest& request);
    void ReleaseDevice();
    [[nodiscard]] int SetupHWDevice(bool placeWindow);
    [[nodiscard]] int CreateScreenTargets(int width, int height);  // 0 x 0: the back buffer's size
    [[nodiscard]] int CreateCoreResources();
    void ReleaseCoreResources();
    [[nodiscard]] int SetShaderVersions(int vertexVersion, int pixelVersion);  // 0x300 for 3.0
    ShaderCaps GetShaderCaps() const;
    void SetShaderModelLimit(uint32_t limits);       // `shaderModelLimits`
    uint32_t GetMultisampleFlag(int samples) const;  // -1: the back buffer's

    // --- display modes and pixel formats ---------------------------------------------------------
    std::optional<DesktopMode> GetDesktopMode(int adapter);
    platform::Rect GetMonitorRect(int driver);
    // None when there is no such pixel format of that depth; depth 0 takes any.
    std::optional<platform::SurfaceFormat> ToD3DFormat(int pixelFormat, int depth = 0) const;
    struct FormatCode {
        int bits = 0, pixelFormat = unknownFormat;
    };
    FormatCode FromD3DFormat(platform::SurfaceFormat format) const;
    int GetScreenFormat(platform::SurfaceFormat format) const;  // of a display, where alpha does not matter
    std::string GetFormatName(int pixelFormat) const;
    int GetTextureFormat(int bits, bool alpha) const;  // the code that suits best; 255 for other depths
    int GetRenderTargetFormat16(bool floating) const;
    int GetRenderTargetFormat32(bool floating) const;
    // Class 1: of the back buffer's depth, 2: 16 bits, 3: 32 bits.
    int GetRenderTargetFormat(int depthClass, bool floating) const;

    // --- frames, loss and gamma ------------------------------------------------------------------
    void BeginScene(bool force = false);  // once a frame, or whenever it is forced
    void EndScene(bool force = false);
    // 0; -1 when a lost device could not be reset; -2 once, when it has just been reset and restored: the
    // caller makes again what it keeps in video memory itself.
    // Without waiting, a frame is left out while the card still works on the one before.
    int Present(bool wait = true);
    bool IsDeviceLost();
    bool WasDeviceReset();
    bool WasFramePresented() const { return framePresented; }
    void SetFlushQueries(bool on) { flushQueries = on; }  // whether a frame waits for the one before
    struct VideoResources {
        bool renderTargets = true, particleSystems = true, core = true, backBuffer = true;
    };
    void ReleaseVideoResources(const VideoResources& which);
    int RestoreVideoResources();
    void SetGammaRamp(const platform::GammaRamp& ramp);  // has an effect in full screen only
    void FadeGammaRamp(const platform::GammaRamp& from, const platform::GammaRamp& to, float seconds,
                       bool wait);
    void AddOverlayPolygon(Polygon* polygon) { overlayPolygons.push_back(polygon); }
    Polygon* GetOverlayPolygon(int n) const;
    void DestroyOverlayPolygons();

    // --- targets, viewports, clears --------------------------------------------------------------
    // The HD back buffer while it is in use, else the alternate target while that is, else the back buffer.
    Texture* GetActiveColorTarget() const;
    bool IsOffscreenTargetActive() const;  // whether the HD back buffer is in use
    void UseOffscreenTarget(bool on);
    void UseAlternateTarget(bool on);
    bool IsZTargetActive() const;
    void UseZTarget(bool on);
    void SetRenderTarget(Texture* texture, View* view = nullptr);  // none: the active colour target
    Texture* GetRenderTarget() const;
    void SetViewport(float x, float y, float width, float height, float minDepth = 0, float maxDepth = 1);
    void SetViewportFromView(const View& view);
    struct ScreenRect {
        int x = 0, y = 0, width = 0, height = 0;
        float minDepth = 0, maxDepth = 1;
    };
    ScreenRect GetScreenCopyRect() const;  // the viewport that was set last
    void SetTransform(platform::TransformKind kind, const Matrix44& matrix);
    enum ClearFlags : uint32_t { clearWholeTarget = 1, clearDepthOnly = 2 };
    void ClearView(View* view, uint32_t clearFlags);
    void Clear(uint32_t color, const platform::Rect* rect = nullptr, bool depthToo = false);  // ARGB
    void ApplyPostProcess(bool copyToHdr, bool finalPass, View* view);

    // --- textures and surfaces: kinds are `Texture::Flags`, 0 takes the texture's own ------------
    [[nodiscard]] int CreateTextureResources(Texture& texture, int levels, uint32_t msaaMode);
    int ReleaseTextureResources(Texture& texture);
    [[nodiscard]] int CreateZBuffer(const VideoDriver* driver, Texture& texture, int samples,
                                    bool depthTexture);
    int ReleaseZBuffer(Texture& texture);
    [[nodiscard]] platform::Surface GetBestSurface(Texture& texture, int level = 0, uint32_t kind = 0,
                                                   int face = 0);
    // The first pixel, with the row pitch in the texture; none after an engine error.
    [[nodiscard]] uint8_t* LockSurface(Texture& texture, int level = 0, uint32_t kind = 0, int face = 0);
    void UnlockSurface(Texture& texture, int level = 0, uint32_t kind = 0, int face = 0);
    int RefreshSurface(Texture& texture, uint32_t from, uint32_t to);
    int RefreshTexture(Texture& texture, uint32_t from, uint32_t to, int level = 0);
    // Copies within video memory, and stretches the source rectangle to the target's. No rectangle means the
    // whole texture.
    int CopyTexture(Texture& source, const platform::Rect* sourceRect, Texture& target,
                    const platform::Rect* targetRect, int level = 0);
    int CopyRect(Texture& source, int sourceX, int sourceY, Texture& target, int x, int y, int width,
                 int height, uint32_t colorKey);
    int CopyTextureLevels(Texture& source, uint32_t sourceKind, Texture& target, uint32_t targetKind);
    int FillRect(Texture& texture, int x, int y, int width, int height, uint32_t color);
    enum Generator { generateNothing = 1, generateTwoFloats = 2, generateFourFloats = 4 };
    // Fills the texture with one colour. `values` points to as many floats as the generator says, or for a
    // cube to 0xAARRGGBB.
    void FillTextureProcedural(Texture& texture, uint32_t kind, const void* values, int generator);
    void FillNormalizationCube(Texture& texture);
    void GenerateMipLevels(Texture& texture, uint32_t kind = 0);
    [[nodiscard]] std::optional<TextureFileInfo> GetImageFileInfo(std::span<const uint8_t> file);
    [[nodiscard]] int LoadTextureFromMemory(std::span<const uint8_t> file, Texture& texture, uint32_t kind,
                                            int firstLevel);
    // Writes the picture on the screen, or that of a surface texture, to a file. An empty name takes the next
    // free number.
    int SaveScreenshot(Texture& texture, std::string_view fileName, int fileKind);

    // --- video memory ----------------------------------------------------------------------------
    bool LoadTextureToVideo(Texture* texture);  // true when it can be drawn with, or is null
    int CreateVideoTexture(Texture& texture);   // -2: the texture has one already
    void ReleaseTextureVideo(Texture& texture, bool renderTargetsToo);
    void EvictTextures(bool renderTargetsToo, int64_t budget = 0);  // bytes to have free, 0: evicts all
    void SetTextureDetailShift(int levels);     // MIP levels that large textures do without
    int64_t GetAvailableTextureMemory() const;  // bytes
    int GetLargestTextureSize() const { return largestTextureSize; }  // bytes of the largest so far
    void SetLargestTextureSize(int bytes);
    int GetTextureMemorySize(const Texture* texture) const;  // bytes of all levels
    static int RoundUpPowerOfTwo(int size);
    void WriteVertices(const void* source, int firstSource, VertexBuffer& buffer, int count, int first);
    void WriteIndices(const uint16_t* source, IndexBuffer& buffer, int count, int first);
    static constexpr uint32_t refillDynamic = 0x200000;
    bool CreateMeshPartBuffers(MeshPart& part, uint32_t options = 0);  // false: not drawable now
    bool CreateMeshBuffers(Mesh& mesh);
    void ReleaseMeshBuffers(Mesh& mesh);
    void ReleasePolygonBuffers();
    void SetMemoryMonitor(bool on, bool asBar);
    void SetMemoryMonitorPosition(float x, float y);  // fractions of the screen
    void LayoutMemoryMonitor();
    void UpdateMemoryMonitor();

    // --- cached states ---------------------------------------------------------------------------
    void SetRenderState(platform::RenderState state, uint32_t value);
    uint32_t GetRenderState(platform::RenderState state) const;
    void SetRenderState(platform::RenderState state, float value);
    void SetZWrite(bool on) { SetRenderState(platform::RenderState::depthWrite, on ? 1u : 0u); }
    void SetCullMode(platform::CullMode mode);
    platform::CullMode GetCullMode() const { return cullMode; }
    static constexpr uint32_t allColors = 15;  // red, green, blue, alpha
    void SetColorWriteMask(uint32_t mask);
    uint32_t GetColorWriteMask() const;
    enum BlendFlags : uint32_t {
        alphaTest = 0x1,
        flatShading = 0x10,
        alsoFlatShading = 0x20,
        gouraudShading = 0x100,
        alphaBlending = 0x800,
        additiveBlending = 0x1000,
    };
    static constexpr uint32_t BlendWord(uint32_t source, uint32_t destination) {
        return source | destination << 16;
    }
    static constexpr uint32_t opaqueBlend = 0x10002;       // one, zero
    static constexpr uint32_t translucentBlend = 0x60005;  // source alpha, inverse source alpha
    void SetBlendMode(uint32_t blendFlags, uint32_t blendWord, uint32_t alphaReference);
    TextureStageCache& GetTextureStage(int n) { return stages[size_t(n)]; }  // 0 to 15
    SamplerCache& GetSampler(int n) { return samplers[size_t(n)]; }          // 0 to 15
    // Binds the textures and sampler settings of the material's stages from `first` on. Count 0 means as many
    // stages as the current pixel shader has.
    void BindMaterialTextures(Material& material, MeshPart* part, bool singleStage = false, int first = 0,
                              int count = 0);
    void SetTextureFilter(int level, int sampler = -1);  // -1 point, 0 bilinear, 1 trilinear, n anisotropic
    void SetLodBias(float bias);
    void ResetSamplerStates();
    void SetFog(const Scene& scene);
    void ResetFog() { fog.enabled = false; }
    bool CanCompressTextures() const { return (flags & blockCompression) != 0; }
    bool CanFilterAnisotropic() const {
        return (flags & (anisotropicMinification | anisotropicMagnification)) != 0;
    }
    int GetMaxAnisotropy() const { return maxAnisotropy; }

    // --- buffers and vertex layouts --------------------------------------------------------------
    // Makes the buffer, or makes an existing one anew.
    [[nodiscard]] int CreateVertexBuffer(VertexBuffer*& buffer, int count, uint32_t kinds,
                                         uint32_t bufferFlags);
    void ReleaseVertexBuffer(VertexBuffer* buffer, uint32_t kinds = 0);
    void LockVertexBuffer(VertexBuffer& buffer, int first, int count, uint32_t kinds);
    void UnlockVertexBuffer(VertexBuffer& buffer, uint32_t kinds = 0);
    [[nodiscard]] int CreateIndexBuffer(IndexBuffer*& buffer, int count, uint32_t bufferFlags);
    void ReleaseIndexBuffer(IndexBuffer* buffer);
    void LockIndexBuffer(IndexBuffer& buffer, int first, int count);
    void UnlockIndexBuffer(IndexBuffer& buffer);
    enum PoolOptions : uint32_t {
        poolDynamic = 0x4,
        poolManaged = 0x80,
        poolOfKey = 0x100,
        poolDiscarding = 0x200
    };
    // The Alloc functions give a range of a shared buffer, locked for writing. Without a pool the buffer is
    // from one of the device's own. `size` is the size of a new buffer, 0 for the usual one. With 0, a static
    // range always gets a new buffer.
    VertexRange AllocDynamicVertices(VertexPool* pool, int size, int count, uint32_t kind,
                                     uint32_t options = 0);
    IndexRange AllocDynamicIndices(IndexPool* pool, int size, int count, uint32_t options = 0);
    VertexRange AllocStaticVertices(VertexPool* pool, int size, int count, uint32_t kind, const void* key,
                                    uint32_t options = 0);
    IndexRange AllocStaticIndices(IndexPool* pool, int size, int count, const void* key,
                                  uint32_t options = 0);
    void UnlockAllPoolBuffers();
    void PurgePoolBuffers(bool vertices, bool indices);  // deletes the buffers without a user
    void ReleasePoolBuffers();                           // before the device is reset
    void RecreatePoolBuffers();                          // after the reset

    // --- shaders ---------------------------------------------------------------------------------
    // The registered shader of that name, without a new reference; `load` searches the description files.
    [[nodiscard]] Shader* FindShader(std::string_view name, bool load);
    Shader* CreateShader(std::string_view name, int level, std::string_view description,
                         std::string_view vertexName, std::string_view pixelName,
                         std::string_view longDescription, bool isPublic,
                         std::string_view alternativeDescription);
    int AddShaderPass(Shader& shader, int pass, std::string_view vertexName, std::string_view pixelName);
    void ReleaseShader(Shader* shader);  // gives a reference back
    std::vector<Shader*> FindShadersByVertexConstants(uint32_t mask) const;
    [[nodiscard]] int InitShaderSystem(std::string_view file, const ShaderDefineList* extraDefines,
                                       uint32_t options);
    int InitShaderObjects(std::string_view file, const ShaderDefineList* extraDefines, uint32_t options);
    void ReleaseShaderSystem();
    int LoadCoreShaders(std::string_view file, std::string_view wanted, const ShaderDefineList* extraDefines,
                        uint32_t options, Shader** out = nullptr);
    int LoadShaderFile(std::string_view file, const ShaderDefineList* extraDefines, std::string_view wanted,
                       uint32_t options, Shader** out = nullptr);  // -3: the wanted shader is not there
    int BindMaterialShader(MeshPart& part, uint32_t sceneFlags);
    int SetShaderDefine(std::string_view name, const char* value, bool replace);  // a null value removes it
    [[nodiscard]] std::optional<std::string> GetShaderDefine(std::string_view name) const;
    void ResetShaderConstantCaches();
    ShaderPass SelectShaderPass(const Shader& shader, int pass);  // sets the pass's shaders
    void SetVertexShader(const VertexShader* shader);
    void SetPixelShader(const PixelShader* shader);

    // --- drawing ---------------------------------------------------------------------------------
    void SetVertexBuffers(VertexBuffer* buffer);
    void SetIndexBuffer(IndexBuffer* buffer);
    void BindMeshPartStreams(const MeshPart& part);
    enum DrawModes : uint32_t { drawFront = 1, drawMirrored = 2, drawAlphaOnly = 0x80 };
    // Draws the scene's pass lists; `consume` empties them. Mode 0 takes the scene's own.
    void RenderScene(Scene& scene, View& view, uint32_t drawMode, bool consume);
    void DrawScenePass(Scene& scene, View& view, int pass, uint32_t modes, bool consume);
    void DrawMeshPart(Scene& scene, View& view, MeshPart& part, uint32_t modes);
    enum class Mirror { plain = 1, mirrored = 2 };
    // Draws what a reflection mapper sees, with a bucket for each pass. The alpha-tested bucket is drawn with
    // the second shader, all others with the first.
    void RenderSceneItems(Scene& scene, View& view, std::span<RenderBucket> buckets, Shader* first,
                          Shader* second, Mirror mirror);
    void DrawInstanceList(View& view, RenderBucket& bucket, Shader& shader, Mirror mirror);
    void DrawParticleSystem(View& view, ParticleSystem& system);
    void BindShadowMaps(CascadedShadowMap& maps, bool enabled);
    void DepthPrePass(Scene& scene, View& view, std::span<Shader* const> depthShaders, Texture& target);
    // Draws into the current target's depth: solid meshes with the first shader, textured ones with the
    // second.
    void DrawDepthCasters(View& view, std::vector<Mesh*>& solid, std::vector<Mesh*>& textured,
                          std::span<Shader* const> shaderPair, bool blend);
    void DrawMeshPartProjectors(MeshPart& part, int baseVertex, int sampler);
    struct TriangleDraw {
        VertexBuffer* buffer = nullptr;
        int firstVertex = 0, vertexCount = 0;
        Shader* shader = nullptr;
        uint32_t blendFlags = 0;
        uint32_t alphaReference = 0;
        int fanCount = 0;  // triangles of one fan; 0: a list
    };
    void DrawTexturedTriangles(const TriangleDraw& draw, Texture* texture, uint32_t textureFlags);
    void DrawIndexedTriangles(const TriangleDraw& draw, std::span<Texture* const> textures,
                              std::span<const uint32_t> textureFlags, uint32_t blendWord);

    // --- lines, text and debug drawing -----------------------------------------------------------
    // The colour may be `ownLineColors`.
    void DrawWorldLines(View* view, Texture* target, std::span<const ScreenLine> lines, uint32_t color);
    void DrawWorldLine(View* view, Texture* target, const Vec3& from, const Vec3& to, uint32_t color);
    void DrawScreenLines(Texture* target, std::span<const ScreenLine> lines, uint32_t color);
    void DrawScreenLine(Texture* target, const Vec3& from, const Vec3& to, uint32_t color);
    void DrawBox(Texture* target, const Vec3 (&corners)[8], bool faces);
    void DrawMeshDebug(const MeshDebugSettings& settings, Mesh& mesh, MeshPart& part);
    void DrawMeshPartWireframe(MeshPart& part, int baseVertex, const Material& material, bool withoutMesh);
    // Draws a text at x, y in pixels. Colours of 0 are the font's; the rotation is in radians.
    void DrawFontText(const Font& font, std::string_view text, int x, int y, uint32_t color, uint32_t outline,
                      float rotation);
    int AddUtilityFont(std::shared_ptr<UtilityFont> font);  // -2: listed already
    [[nodiscard]] std::shared_ptr<UtilityFont> FindUtilityFont(const UtilityFontDescription& wanted) const;

    // --- queries and raster ----------------------------------------------------------------------
    [[nodiscard]] DeviceQuery* CreateQuery(std::string_view name, platform::QueryKind kind);
    [[nodiscard]] DeviceQuery* FindQuery(std::string_view name);
    void DestroyQuery(DeviceQuery* query);
    void DestroyQueryByName(std::string_view name);
    int GetScanLine();  // -1 in the vertical blank and where it cannot be read
    void WaitForVerticalBlank(bool forItsEnd, bool withoutYield);

  private:
    // --- setup (device/createdevice.cpp, device/adapters.cpp) ------------------------------------
    bool IsStillDrawing();
    void MarkShownFrame();
    platform::PresentParameters BuildPresentParameters(const DeviceRequest& request);
    void ReadCapabilities(const VideoDriver& driver);
    // The functions from here to `MakeTargetTexture` are steps of `CreateTextureResources`. Those that return
    // int give 0, or -1 after an engine error.
    platform::SurfaceFormat GetOwnFormat(const Texture& texture) const;
    bool MakeImage(Texture& texture, uint32_t kind, const platform::ImageDescription& description);
    int MakeVideoSurface(Texture& texture, uint32_t msaaMode);
    int MakeProcessorTexture(Texture& texture, uint32_t kind, platform::ImageMemory memory, int levels);
    int MakeVideoTexture(Texture& texture, int levels);
    int MakeTargetTexture(Texture& texture);
    void SetDriverDefines(const VideoDriver& driver);
    int CreateHdTargets(int width, int height, uint32_t msaaMode);
    void StartExposure();
    Polygon* CreateScreenQuad(std::string_view layer, Texture* texture, int width, int height);
    void SetInitialStates();

    std::unique_ptr<platform::GraphicsDevice> graphics;
    platform::GraphicsDevice* drawing = nullptr;  // `graphics` while the drawing device exists
    std::vector<std::unique_ptr<VideoDriverInfo>> driverInfos;
    int currentDriverInfo = -1;
    VideoDriver* currentDriver = nullptr;
    platform::Window* deviceWindow = nullptr;  // the window that shows the frames
    int minModeWidth = 800, minModeHeight = 600, maxModeWidth = 16000, maxModeHeight = 12000;
    // The pixel formats that suit the adapter; `{}` where it has none for the purpose.
    struct Formats {
        platform::SurfaceFormat target16{}, target32{}, targetR16F{}, targetR32F{};
        platform::SurfaceFormat textureX888{}, texture8888{}, texture565{}, textureAlpha16{};
        platform::SurfaceFormat depthTexture16{}, depthTexture24{};
    } formats;
    uint32_t shaderFlags = 0;
    std::unique_ptr<Texture> backBufferRecord, zBufferRecord;

    // --- frames ----------------------------------------------------------------------------------
    void UpdateGammaFade();
    int ResetLostDevice();
    bool inFrame = false, lost = false, wasReset = false, framePresented = false;
    bool flushQueries = false;              // a frame begins when the one before has been drawn
    std::vector<Polygon*> overlayPolygons;  // drawn over every frame while `presentOverlays` is set
    struct GammaFade {
        platform::GammaRamp from{}, to{};
        float duration = 0;  // s; 0 while no fade runs
        FrameTimer clock;
    } gammaFade;
    std::vector<std::unique_ptr<DeviceQuery>> queries;
    int grabNumber = 0;

    // --- targets ---------------------------------------------------------------------------------
    bool offscreenActive = false, alternateActive = false, zTargetActive = false;
    Texture* currentTarget = nullptr;
    int currentFace = 0;
    ScreenRect screenCopyRect;
    void CopySurfaceToTexture(Texture& source, Texture& target, const platform::Rect& rect);

    // --- video memory ----------------------------------------------------------------------------
    bool TakeVideoTexture(Texture& taker);
    int largestTextureSize = 8 << 20;  // bytes
    int detailShift = 0;
    struct Statistics {
        int fullEvictions = 0, uploads = 0, buffersMade = 0, videoTexturesMade = 0;
    } statistics;
    static std::string FormatMemoryMonitor(int64_t bytes, const Statistics& counts);
    struct MemoryMonitor {
        bool on = false, asBar = true;
        float x = 0, y = 0;  // fractions of the screen
        int textX = 0, textY = 0;
        platform::Rect background, frame, bar, marker;
    } monitor;
    Font* monitorFont = nullptr;

    // --- cached states ---------------------------------------------------------------------------
    void ForgetStates();
    std::array<uint32_t, 256> renderStates;  // 0xFFFFFFFF: not known
    platform::CullMode cullMode = platform::cullClockwise;
    uint32_t colorWriteMask = allColors;
    uint32_t blendMode = 0, blendWord = opaqueBlend, blendAlphaReference = 63;
    uint32_t depthTestDefault = 1;
    int maxAnisotropy = 0, textureFilter = 0, textureFilterLevel = 0;
    float lodBias = 0;
    std::array<TextureStageCache, 16> stages;
    std::array<SamplerCache, 16> samplers;
    ShaderPass currentPass;  // the one selected last
    const platform::ShaderCode *currentVertexCode = nullptr, *currentPixelCode = nullptr;

    // --- drawing ---------------------------------------------------------------------------------
    void DrawPart(const MeshPart& part, int baseVertex);
    void DrawDepthList(View& view, std::vector<Mesh*>& meshes, const Shader& shader, bool withTextures);
    void BeginView(Scene& scene, View& view);
    void DrawBothSides(const ShaderPass& pass, View& view, MeshPart& part, uint32_t modes);
    void DrawListedPart(const ShaderPass& pass, View& view, Material& material, MeshPart& part,
                        uint32_t modes);
    void DrawFadingPasses(Scene& scene, View& view, uint32_t modes, bool consume);
    void DrawScreenReadingPass(Scene& scene, View& view, uint32_t modes, bool consume);
    void CopyScreenForShaders();
    void BeginLines(VertexBuffer& buffer, const Shader* shader, View* view);
    const VertexBuffer* currentVertices = nullptr;
    const void *currentVertexObject = nullptr, *currentIndexObject = nullptr;
    VertexBuffer* lineBuffer = nullptr;  // of world vertices
    VertexBuffer* screenLineBuffer = nullptr;
    IndexBuffer* boxEdges = nullptr;
    Shader *wireframeShader = nullptr, *screenLineShader = nullptr;
    Shader *depthAlphaShader = nullptr, *plainShader = nullptr;  // plain: for views with `View::simpleShader`
    std::vector<std::shared_ptr<UtilityFont>> utilityFonts;
};

class D3D9Device final : public RenderDevice {
  public:
    D3D9Device() : RenderDevice(std::make_unique<platform::GraphicsDevice>()) {}
};
class NullDevice final : public RenderDevice {  // for runs that draw nothing
  public:
    NullDevice() : RenderDevice(nullptr) {}
};

inline RenderDevice* renderDevice = nullptr;

// None when nothing is drawn.
inline platform::GraphicsDevice* GetGraphicsDevice() {
    return renderDevice ? renderDevice->GetD3DDevice() : nullptr;
}
