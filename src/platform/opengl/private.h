// What the files of the graphics device share. OpenGL's names are plain numbers here.
#pragma once

#include <map>
#include <unordered_set>

#include "platform/graphics.h"
#include "platform/shaders.h"
#include "platform/window.h"

namespace platform {

// An image of any memory. System and managed images hold their pixels here: face by face, level by level.
class DeviceImage final : public Image {
  public:
    explicit DeviceImage(const ImageDescription& wanted);
    ~DeviceImage() override;

    bool InVideo() const { return description.memory == ImageMemory::video; }
    int Pitch(int level) const;       // bytes of a row of pixels or blocks
    int SlicePitch(int level) const;  // bytes of one depth slice
    size_t LevelBytes(int level) const;
    uint8_t* Pixels(int level, int face) { return pixels.data() + offsets[size_t(face * levels + level)]; }
    bool Contains(const Surface& surface) const;

    int levels = 1, faces = 1;
    std::vector<uint8_t> pixels;  // empty for a video image that was never locked
    std::vector<size_t> offsets;
    bool changed = true;  // managed: the driver's copy is old

    GraphicsDevice::Implementation* device = nullptr;  // the device that has a copy
    uint32_t texture = 0, target = 0;
};

inline DeviceImage& Get(const ImageRef& image) { return static_cast<DeviceImage&>(*image); }

class Buffer {
  public:
    ~Buffer();
    GraphicsDevice::Implementation* device = nullptr;
    BufferKind kind = BufferKind::vertices;
    BufferUse use = BufferUse::plain;
    int bytes = 0;
    uint32_t name = 0;
    std::vector<uint8_t> copy;  // the content of a managed buffer, or what a read-only lock shows
    int lockOffset = 0, lockBytes = 0;
    bool locked = false, written = false;
};

constexpr int maxStreams = 8, maxTargets = 4, maxStages = 8, samplerCount = 20;

class VertexLayout {
  public:
    ~VertexLayout();
    void LetGo(uint32_t buffer);
    struct Stream {
        uint32_t buffer = 0;
        int offset = 0, stride = 0;
        friend bool operator==(const Stream&, const Stream&) = default;
    };
    GraphicsDevice::Implementation* device = nullptr;
    std::vector<VertexElement> elements;
    bool inPixels = false;
    uint32_t name = 0, indices = 0;  // OpenGL's vertex array, and what it was last told
    Stream streams[maxStreams];
};

class DeviceQueryObject;

// A block of shader constants: what was set, and which registers the driver does not have yet.
struct ConstantBlock {
    uint32_t buffer = 0;
    int registers = 0, changedFrom = 0, changedTo = 0;
    std::vector<std::array<uint32_t, 4>> values;
    void Set(int first, const void* source, int count);
    void Send(int used);
};

struct GraphicsDevice::Implementation {
    ~Implementation();

    // --- the host -----------------------------------------------------------------------------------------
    std::unique_ptr<Window> hidden;  // holds the context while no window shows the frames
    void* context = nullptr;
    int contextNumber = 0;  // another one after each reset
    std::string renderer, vendor;
    uint64_t driverVersion = 0;
    Capabilities capabilities;
    int maxSamples = 1;
    bool MakeContext();
    void DropContext();
    void* GetWindow() const {
        return parameters.window ? parameters.window : hidden ? hidden->GetLibraryWindow() : nullptr;
    }

    // --- the device --------------------------------------------------------------------------------
    PresentParameters parameters;
    bool created = false;
    DeviceState state = DeviceState::ready;
    ImageRef backBuffer, front;
    int64_t usedMemory = 0;  // bytes of images and buffers
    std::unordered_set<DeviceImage*> images;
    std::unordered_set<Buffer*> buffers;
    std::unordered_set<VertexLayout*> layouts;
    std::unordered_set<DeviceQueryObject*> queries;
    bool CanDraw() const { return created && state == DeviceState::ready; }
    bool MakeBackBuffer();
    void SetDefaults();

    // --- images ------------------------------------------------------------------------------------
    bool MakeTexture(DeviceImage& image);
    void DropTexture(DeviceImage& image);
    void Upload(DeviceImage& to, int level, int face, const Rect& part, const uint8_t* pixels, int pitch);
    void UploadAll(DeviceImage& managed);
    void Download(const Surface& surface, uint8_t* pixels);
    void Blit(const Surface& target, const Rect& targetPart, const Surface& source, const Rect& sourcePart,
              Filter filter);

    // --- targets -----------------------------------------------------------------------------------
    struct Frame {  // a set of surfaces drawn into together: the colours, then the depth
        std::array<const Image*, maxTargets + 1> images{};
        std::array<int, maxTargets + 1> levels{}, faces{};
        uint32_t name = 0;
    };
    std::vector<Frame> frames;
    std::array<Surface, maxTargets> targets;
    Surface depthStencil;
    bool targetsChanged = true;
    uint32_t drawFrame = 0;
    uint32_t GetFrame(const std::array<Surface, maxTargets>& colors, const Surface& depth);
    uint32_t GetFrame(const Surface& color) { return GetFrame({color}, {}); }
    void BindTargets();
    void SuspendClipping(bool on);  // scissor and sRGB, around clears and copies

    // --- states ------------------------------------------------------------------------------------
    std::array<uint32_t, 256> states{};
    struct Stage {
        std::array<uint32_t, 28> values{};
    };
    std::array<Stage, maxStages> stages;
    bool stagesChanged = true;
    struct Sampler {
        uint32_t name = 0, bound = 0;
        std::array<uint32_t, 12> values{};
        ImageRef image;
    };
    std::array<Sampler, samplerCount> samplers;
    uint32_t managedSamplers = 0;  // bit n: sampler n has a managed image
    Rect viewport, scissor;
    float minDepth = 0, maxDepth = 1;
    std::array<std::array<float, 16>, 5> transforms{};  // by `TransformKind`
    bool transformChanged = true, drawStateChanged = true;
    DrawState drawState;
    uint32_t drawStateBuffer = 0;
    void ApplyState(RenderState state);
    void ApplyDepthBias();
    void ApplySampler(int sampler, SamplerState state);
    void BindImage(int sampler);

    // --- vertices and shaders ----------------------------------------------------------------------
    VertexLayoutRef layout;
    BufferRef indices;
    struct Stream {
        BufferRef buffer;
        int offset = 0, stride = 0;
    };
    std::array<Stream, maxStreams> streams;
    bool streamsChanged = true;
    ShaderCodeRef vertexCode, pixelCode;
    ShaderCodeRef fixedPixelCode;  // for the present stage states
    std::map<std::vector<int>, ShaderCodeRef> fixedPixelCodes;
    std::vector<FixedStage> fixedStages;  // used again, to save allocations
    std::vector<int> fixedKey;
    struct Program {
        std::weak_ptr<const ShaderCode> vertex, pixel;  // a program lives no longer than its shaders
        uint32_t name = 0;
        bool IsOrphan() const { return vertex.expired() || pixel.expired(); }
    };
    std::map<std::pair<const ShaderCode*, const ShaderCode*>, Program> programs;
    struct {
        uint32_t name = 0;
        ShaderCodeRef vertex, pixel;
    } program;  // the one in use
    bool programChanged = true;
    std::array<ConstantBlock, 6> constants;  // by `ConstantBinding`
    // 0 when the two shaders cannot be linked.
    uint32_t GetProgram(const ShaderCodeRef& vertex, const ShaderCodeRef& pixel, std::string* log = nullptr);
    void DeleteOrphanedPrograms();
    static const ShaderCodeRef& GetFixedVertex(bool inPixels);
    const ShaderCodeRef& GetFixedPixel();
    bool PrepareDraw();
    bool PrepareVertices(bool indexed);
};

// What the driver calls each pixel format.
struct DriverFormat {
    uint32_t internal = 0, format = 0, type = 0;
    int32_t swizzle[4] = {};
};
const DriverFormat& GetDriverFormat(SurfaceFormat format);

}  // namespace platform
