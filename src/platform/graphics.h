// The low-level graphics device that `render` drives: images, buffers, states, shaders, drawing and
// presenting.
//
// Drawing goes through one device, on the main thread. Row 0 of an image is its top row; clip space is that
// of a left-handed projection with depth 0 to 1; pixel centres lie at whole coordinates. Images, buffers,
// vertex layouts and shaders are shared by `std::shared_ptr`: what nobody refers to any more is gone.
//
// A device can be lost. Its images in video memory, queries, and buffers that are not managed then have no
// content: they are released and made again after `Reset`. Images in system and managed memory, managed
// buffers, vertex layouts and shaders survive.
//
// The device is made in `opengl/`:
//   device.cpp, adapters.cpp, present.cpp: its life, display modes, and the way of a frame to the screen
//   texture.cpp, vertexbuffers.cpp, shaderprograms.cpp: images, buffers and shaders
//   rendertargets.cpp, renderstates.cpp, clear.cpp, draw.cpp, overlay.cpp: drawing
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/rect.h"

namespace platform {

// --- images ---------------------------------------------------------------------------------------

// Channels are named from the highest bit of a little-endian word to the lowest.
// clang-format off
enum class SurfaceFormat : uint8_t {
    none,
    r8g8b8, a8r8g8b8, x8r8g8b8, r5g6b5, x1r5g5b5, a1r5g5b5, a4r4g4b4, a2r10g10b10, a16b16g16r16,
    a8, p8, a8p8, l8, l16, a4l4, a8l8, v8u8, v16u16,
    dxt1, dxt2, dxt3, dxt4, dxt5,
    r16f, g16r16f, a16b16g16r16f, r32f, g32r32f, a32b32g32r32f,
    d16, d24x8, d24s8, d32, d32f,
    df16, df24,  // depth that shaders read as a plain value; the other depth formats cannot be read
    nullTarget,  // a colour target without storage
    count
};
// clang-format on
struct FormatInfo {
    int bytes = 0;  // of a pixel, or of a block of 4 x 4 pixels
    bool block = false, depth = false, floating = false, alpha = false;
};
[[nodiscard]] const FormatInfo& GetFormatInfo(SurfaceFormat format);
[[nodiscard]] int64_t GetLevelBytes(SurfaceFormat format, int width, int height);

enum class ImageShape : uint8_t { plain, cube, volume };
enum class ImageMemory : uint8_t {
    system,   // for the processor only
    managed,  // written by the processor, drawn with, survives a loss
    video
};
struct ImageDescription {
    ImageShape shape = ImageShape::plain;
    SurfaceFormat format = SurfaceFormat::a8r8g8b8;
    ImageMemory memory = ImageMemory::system;
    int width = 1, height = 1, depth = 1;
    int levels = 1;         // 0: all down to 1 x 1
    bool target = false;    // can be drawn into; a depth format then makes a z-buffer
    bool lockable = false;  // video images only: the others always are
    int samples = 1;        // per pixel
};

class Image {
  public:
    virtual ~Image() = default;
    [[nodiscard]] const ImageDescription& GetDescription() const { return description; }
    [[nodiscard]] int GetWidth(int level = 0) const { return std::max(description.width >> level, 1); }
    [[nodiscard]] int GetHeight(int level = 0) const { return std::max(description.height >> level, 1); }
    [[nodiscard]] int GetDepth(int level = 0) const { return std::max(description.depth >> level, 1); }

  protected:
    ImageDescription description;
};
using ImageRef = std::shared_ptr<Image>;

// One level of one face of an image. Faces: +x, -x, +y, -y, +z, -z.
struct Surface {
    ImageRef image;
    int level = 0, face = 0;
    explicit operator bool() const { return image != nullptr; }
    friend bool operator==(const Surface&, const Surface&) = default;
};
struct LockedPixels {
    void* pixels = nullptr;  // none: it cannot be locked
    int pitch = 0;           // bytes from a row (of blocks) to the next
};
enum class Filter : uint8_t {
    none,     // the nearest pixel
    linear,   // a mean of the four nearest pixels
    triangle  // a mean of all pixels below the target's; not for copies within video memory
};

struct Color {  // 0 to 1
    float r = 0, g = 0, b = 0, a = 0;
};

// Image files: BMP, JPG, PNG, TGA, HDR, PFM and DDS. The numbers are those of the engine's image kinds.
enum class ImageFileKind { unknown = 9999, bmp = 1, jpg = 2, png = 3, dds = 4, tga = 5, hdr = 6, pfm = 7 };
struct ImageFileInfo {
    ImageFileKind kind = ImageFileKind::unknown;
    SurfaceFormat format = SurfaceFormat::none;
    ImageShape shape = ImageShape::plain;
    int width = 0, height = 0, depth = 1, levels = 1;
    int64_t size = 0;  // bytes that a DDS file of that content has; 0 for others
};
[[nodiscard]] std::optional<ImageFileInfo> ReadImageFileInfo(std::span<const uint8_t> file);
// One level of one face as an image in system memory, in the file's format; none when it cannot be read. Only
// DDS files have several levels or faces.
[[nodiscard]] ImageRef ReadImageFile(std::span<const uint8_t> file, int level = 0, int face = 0);
// The bytes of an image file; empty when the kind or the format cannot be written.
[[nodiscard]] std::vector<uint8_t> WriteImageFile(const Surface& source, ImageFileKind kind,
                                                  const Rect* part = nullptr);

// CreateSystemImage, CopyPixels and FillPixels work on images that the processor can reach: those in system
// and managed memory.
[[nodiscard]] ImageRef CreateSystemImage(const ImageDescription& description);
// Converts the format and scales. The pixels of the colour key, 0xAARRGGBB, become transparent black.
bool CopyPixels(const Surface& target, const Rect* targetPart, const Surface& source, const Rect* sourcePart,
                Filter filter, uint32_t colorKey = 0);
// Calls the generator with each texel's place (0 to 1 and, for cubes, the direction) and the texel's size.
using TexelGenerator = Color (*)(const float place[3], const float size[3], const void* data);
bool FillPixels(const ImageRef& target, TexelGenerator generator, const void* data);

// --- vertices -------------------------------------------------------------------------------------

enum class VertexType : uint8_t { float1, float2, float3, float4, color, ubyte4 };
enum class VertexUsage : uint8_t {
    position,
    blendWeight,
    blendIndices,
    normal,
    pointSize,
    texcoord,
    tangent,
    binormal,
    positionT,
    color,
    fog
};
struct VertexElement {
    uint8_t stream = 0;
    uint8_t offset = 0;  // bytes
    VertexType type = VertexType::float3;
    VertexUsage usage = VertexUsage::position;
    uint8_t index = 0;
    friend bool operator==(const VertexElement&, const VertexElement&) = default;
};
class VertexLayout;
class Buffer;
struct ShaderCode;  // platform/shaders
using VertexLayoutRef = std::shared_ptr<VertexLayout>;
using BufferRef = std::shared_ptr<Buffer>;
using ShaderCodeRef = std::shared_ptr<const ShaderCode>;

enum class BufferKind : uint8_t { vertices, indices16 };
enum class BufferUse : uint8_t {
    plain,
    dynamic,  // written every frame
    managed   // survives a loss
};
enum class BufferLock : uint8_t {
    plain,
    readOnly,
    discard,     // the old content is not needed any more
    noOverwrite  // nothing that a draw uses is written
};

// --- states: the numbers and values are those that materials and scene files hold -----------------------

// clang-format off
enum class RenderState : uint16_t {
    depthTest = 7, fillMode = 8, shadeMode = 9, depthWrite = 14, alphaTest = 15, sourceBlend = 19,
    destinationBlend = 20, cullMode = 22, depthCompare = 23, alphaReference = 24, alphaCompare = 25, dither = 26,
    alphaBlend = 27, fog = 28, specular = 29, stencil = 52, textureFactor = 60, clipping = 136, lighting = 137,
    colorVertex = 141, normalizeNormals = 143, diffuseSource = 145, specularSource = 146, ambientSource = 147,
    emissiveSource = 148, colorWrite = 168, blendOperation = 171, scissorTest = 174,
    slopeDepthBias = 175, alphaToCoverage = 181, srgbWrite = 194, depthBias = 195
};
enum FillMode : uint32_t { fillPoint = 1, fillWireframe, fillSolid };
enum ShadeMode : uint32_t { shadeFlat = 1, shadeGouraud };
enum CullMode : uint32_t { cullNone = 1, cullClockwise, cullCounterClockwise };
enum Compare : uint32_t {
    compareNever = 1, compareLess, compareEqual, compareLessEqual, compareGreater, compareNotEqual,
    compareGreaterEqual, compareAlways
};
enum Blend : uint32_t {
    blendZero = 1, blendOne, blendSourceColor, blendInverseSourceColor, blendSourceAlpha,
    blendInverseSourceAlpha, blendDestinationAlpha, blendInverseDestinationAlpha, blendDestinationColor,
    blendInverseDestinationColor, blendSourceAlphaSaturate
};

// Texture stages are the fixed way from textures to a colour, used while no pixel shader is set.
enum class StageState : uint8_t {
    colorOperation = 1, colorArgument1, colorArgument2, alphaOperation, alphaArgument1, alphaArgument2,
    texcoordIndex = 11, colorArgument0 = 26, alphaArgument0 = 27
};
enum StageOperation : uint32_t {
    stageDisable = 1, stageSelect1, stageSelect2, stageModulate, stageModulate2x, stageModulate4x, stageAdd,
    stageAddSigned, stageAddSigned2x, stageSubtract, stageAddSmooth, stageBlendDiffuseAlpha,
    stageBlendTextureAlpha, stageBlendFactorAlpha, stageDotProduct3 = 24, stageMultiplyAdd, stageLerp
};
enum StageArgument : uint32_t {
    argumentDiffuse, argumentCurrent, argumentTexture, argumentFactor, argumentSpecular,
    argumentComplement = 0x10, argumentAlphaReplicate = 0x20
};

enum class SamplerState : uint8_t {
    addressU = 1, addressV, addressW, borderColor, magnification, minification, mip, lodBias, maxMipLevel,
    maxAnisotropy, srgbTexture
};
enum Address : uint32_t { addressWrap = 1, addressMirror, addressClamp, addressBorder };
enum SamplerFilter : uint32_t { filterNone, filterPoint, filterLinear, filterAnisotropic };
// clang-format on

enum class Primitive : uint8_t { points = 1, lines, lineStrip, triangles, triangleStrip, triangleFan };
enum class TransformKind : uint8_t { world = 1, view = 2, projection = 4 };

// --- adapters and the device -----------------------------------------------------------------------

struct DisplayMode {
    int width = 0, height = 0, refresh = 0;  // pixels, Hz
    SurfaceFormat format = SurfaceFormat::x8r8g8b8;
    friend bool operator==(const DisplayMode&, const DisplayMode&) = default;
};
struct AdapterInfo {
    std::string description;
    uint64_t driverVersion = 0;
    std::array<uint8_t, 16> identifier{};
};
struct Capabilities {
    int maxTextureWidth = 0, maxTextureHeight = 0;
    int maxVertexIndex = 0, maxStreams = 1, maxTargets = 1, maxAnisotropy = 1;
    int vertexShaderVersion = 0x300, pixelShaderVersion = 0x300;  // major x 256 + minor
    bool transformAndLight = true, pureDevice = true, rasterization = true, scanLine = false;
    bool waitForBlank = true, mipMaps = true, linearMip = true;
    bool anisotropicMinification = false, anisotropicMagnification = false;
    uint64_t textureMemory = 0;  // bytes
};
enum class FormatUse : uint8_t { texture, target, targetTexture, cubeTarget, depthSurface, depthTexture };

struct PresentParameters {
    void* window = nullptr;     // the SDL window that shows the frames; none: they are not shown
    int width = 0, height = 0;  // of the back buffer; 0 in a window: its client area
    SurfaceFormat format = SurfaceFormat::x8r8g8b8;
    int samples = 1;
    bool windowed = true;
    int refresh = 0;  // Hz, full screen only; 0 any
    bool waitForBlank = false;
    int adapter = 0;
};
enum class DeviceState : uint8_t { ready, lost, canReset };
enum class PresentResult : uint8_t { shown, failed, lost };
enum class QueryKind : uint8_t { event = 8, occlusion = 9, timestamp = 10, timestampFrequency = 12 };

using GammaRamp = std::array<uint16_t, 768>;  // 256 red, 256 green, 256 blue

class Query {
  public:
    virtual ~Query() = default;
    virtual bool Begin() = 0;
    virtual bool End() = 0;
    // The result, 1 for an event that has come to pass; none while it is not ready.
    virtual std::optional<uint64_t> GetResult(bool flush) = 0;
};

// The adapters of the machine and, once created, the drawing device on one of them.
class GraphicsDevice {
  public:
    GraphicsDevice();
    ~GraphicsDevice();
    GraphicsDevice(const GraphicsDevice&) = delete;
    GraphicsDevice& operator=(const GraphicsDevice&) = delete;

    // Finds the adapters, one for each monitor. Fails when the machine cannot draw at all.
    [[nodiscard]] bool Open();
    [[nodiscard]] int GetAdapterCount() const;
    [[nodiscard]] AdapterInfo GetAdapter(int adapter) const;
    [[nodiscard]] Capabilities GetCapabilities(int adapter) const;
    [[nodiscard]] std::vector<DisplayMode> GetModes(int adapter) const;  // by size, then refresh rate
    [[nodiscard]] std::optional<DisplayMode> GetDesktopMode(int adapter) const;
    [[nodiscard]] Rect GetMonitorRect(int adapter) const;
    [[nodiscard]] bool SupportsFormat(SurfaceFormat format, FormatUse use) const;
    [[nodiscard]] bool SupportsSamples(SurfaceFormat format, int samples) const;

    // Creates the drawing device, which images, buffers and queries need. `Destroy` takes their content.
    [[nodiscard]] bool Create(const PresentParameters& parameters);
    void Destroy();
    [[nodiscard]] bool IsCreated() const;
    [[nodiscard]] const PresentParameters& GetPresentParameters() const;  // with the real size
    [[nodiscard]] DeviceState GetState() const;
    [[nodiscard]] bool Reset(const PresentParameters& parameters);
    // Loses the device as a failing driver does. It can be reset at once, or after `AllowReset`.
    void Lose(bool canReset = true);
    void AllowReset();

    // Frames.
    bool BeginScene();
    bool EndScene();
    PresentResult Present();
    [[nodiscard]] Surface GetBackBuffer() const;
    // The picture last shown, as a system image of format a8r8g8b8.
    [[nodiscard]] ImageRef GetFrontBuffer() const;
    void SetGammaRamp(const GammaRamp& ramp);

    // Images. None on failure.
    [[nodiscard]] ImageRef CreateImage(const ImageDescription& description);
    [[nodiscard]] LockedPixels Lock(const Surface& surface, const Rect* part = nullptr,
                                    bool readOnly = false);
    void Unlock(const Surface& surface);
    bool UpdateImage(const ImageRef& video, const ImageRef& system);  // every level and face
    bool UpdateSurface(const Surface& video, int x, int y, const Surface& system, const Rect* part = nullptr);
    bool ReadTarget(const Surface& system, const Surface& video);  // both of one size and format
    bool Stretch(const Surface& target, const Rect* targetPart, const Surface& source, const Rect* sourcePart,
                 Filter filter);  // both surfaces lie in video memory; they may be the same
    void GenerateMipLevels(const ImageRef& image);
    bool FillSurface(const Surface& surface, const Rect* part, uint32_t color);  // 0xAARRGGBB, of a target
    [[nodiscard]] uint64_t GetAvailableTextureMemory() const;                    // bytes

    // Sets the target of that index. A surface without an image means the back buffer for target 0, and none
    // for the others and for the depth.
    bool SetRenderTarget(int index, const Surface& surface);
    bool SetDepthStencil(const Surface& surface);
    [[nodiscard]] const Surface& GetDepthStencil() const;
    void SetViewport(const Rect& rect, float minDepth = 0, float maxDepth = 1);
    void SetScissorRect(const Rect& rect);
    // Clears the rectangle, or everything without one, within the viewport and the scissor rectangle if that
    // is on.
    void Clear(const Rect* rect, bool colorToo, uint32_t color, bool depthToo, float depth = 1,
               int stencil = 0);

    // Buffers and layouts.
    [[nodiscard]] BufferRef CreateBuffer(BufferKind kind, int bytes, BufferUse use);
    [[nodiscard]] void* LockBuffer(Buffer& buffer, int offset, int bytes,
                                   BufferLock lock);  // 0 for `bytes`: to the buffer's end
    void UnlockBuffer(Buffer& buffer);
    [[nodiscard]] VertexLayoutRef CreateVertexLayout(std::span<const VertexElement> elements);
    void SetVertexLayout(const VertexLayoutRef& layout);
    void SetStream(int stream, const BufferRef& buffer, int offset, int stride);
    void SetIndices(const BufferRef& buffer);

    // Shaders. A pair is linked when it first draws, or by `LinkShaders`, which tells what the driver
    // refuses. Without a vertex shader the transforms place the vertices; without a pixel shader the texture
    // stages make the colour. `LinkShaders` without a vertex shader links for vertices in pixels.
    void SetVertexShader(const ShaderCodeRef& code);
    void SetPixelShader(const ShaderCodeRef& code);
    [[nodiscard]] bool LinkShaders(const ShaderCodeRef& vertex, const ShaderCodeRef& pixel, std::string& log);
    void SetVertexFloats(int first, const float* values, int registers);  // registers of four, up to 256
    void SetPixelFloats(int first, const float* values, int registers);   // registers of four, up to 224
    void SetVertexInts(int first, const int32_t* values, int registers);  // registers of four, up to 16
    void SetPixelInts(int first, const int32_t* values, int registers);
    void SetVertexBools(int first, const bool* values, int count);  // up to 16
    void SetPixelBools(int first, const bool* values, int count);

    // Sets a state. A value of type float is handed over as its bits.
    void SetState(RenderState state, uint32_t value);
    void SetStageState(int stage, StageState state, uint32_t value);  // stages 0 to 7
    void SetSamplerState(int sampler, SamplerState state,
                         uint32_t value);  // samplers 0 to 15, and 16 to 19 for vertex shaders
    void SetTexture(int sampler, const ImageRef& image);
    void SetTransform(TransformKind kind, const float matrix[16]);  // row vectors times matrix

    // Drawing.
    bool Draw(Primitive primitive, int firstVertex, int primitiveCount);
    bool DrawIndexed(Primitive primitive, int baseVertex, int vertexCount, int firstIndex,
                     int primitiveCount);

    // What the function draws is blended onto the back buffer, texture 0 times the vertices' colours, within
    // the scissor rectangle. It may set that, the texture, the layout and stream 0: all is put back
    // afterwards.
    void DrawOverlay(const std::function<void()>& draw);

    [[nodiscard]] std::unique_ptr<Query> CreateQuery(QueryKind kind);  // none: not supported

    struct Implementation;

  private:
    std::unique_ptr<Implementation> self;
};

}  // namespace platform
