// What callers hand to the render device and get from it.
#pragma once

#include <cstdint>
#include <vector>

#include "foundation/vector.h"
#include "render/buffers.h"

namespace platform {
class Window;
}
class VideoDriver;
class View;

enum DeviceFlag : uint32_t {
    linearMips = 0x1,
    anisotropicMinification = 0x2,
    shaderModel3Limit = 0x4,  // vertex level at most 16, pixel level 2048
    noShaderModelLimit = 0x8,
    shaderModel2Limit = 0x10,  // vertex level at most 8, pixel level 1024
    shaderModelLimits = shaderModel2Limit | shaderModel3Limit | noShaderModelLimit,
    depthTextures = 0x20,
    shadowCompareTextures = 0x40,
    depth24Textures = 0x80,
    srgbDrawing = 0x200,
    screenAfterShadowMaps = 0x800,  // the first screen target gets the sampler after those of the maps
    presentOverlays = 0x1000,
    alphaToCoverage = 0x2000,
    anisotropicMagnification = 0x4000,
    blockCompression = 0x8000,
    nullTargets = 0x10000,
    hdrTargets = 0x20000,
    multisampledHdrTargets = 0x40000,
    nullDevice = 0x80000,
    mipMapping = 0x200000,
    alphaToCoverageKind = 0xC00000,  // mask: the way to switch alpha to coverage on
    hdrBackBuffer = 0x1000000,
    alternateScreenQuad = 0x2000000,
    zTargetWanted = 0x4000000,
    coreResources = 0x8000000,  // the core resources have been made
};

struct ScreenLine {
    Vec3 from, to;  // in pixels, or in the world
    uint32_t fromColor = 0, toColor = 0;
};
constexpr uint32_t ownLineColors = 0x18273645;  // given as a colour, it lets each line keep its own two

struct FogState {
    bool enabled = false;
    int mode = 0;  // 1 constant, 2 linear, 3 and 4 exponential
    float start = 0, end = 0, density = 0;
    uint32_t color = 0;  // 0xRRGGBB
};

// What shaders can be used. Vertex levels are 1, 2, 8, 16 and 32, pixel levels 256, 512, 1024, 2048 and 4096.
// The profile is their sum.
struct ShaderCaps {
    enum Profile { fixedFunctions = 1 + 256, model1 = 2 + 512, model2 = 8 + 1024, model3 = 16 + 2048 };

    int vertexLevel = 0, pixelLevel = 0, profile = 0;
};

struct DeviceRequest {
    VideoDriver* driver = nullptr;
    platform::Window* window = nullptr;
    int width = 0, height = 0, pixelFormat = 0;
    uint32_t creationFlags = 0;  // `VideoModeRequest::Flags`
    uint32_t multisampling = 0;
    int refresh = 0;
};

struct VertexRange {
    VertexBuffer* buffer = nullptr;  // none when the allocation has failed
    int first = 0;
    explicit operator bool() const { return buffer != nullptr; }
};
struct IndexRange {
    IndexBuffer* buffer = nullptr;
    int first = 0;
    explicit operator bool() const { return buffer != nullptr; }
};
using VertexPool = std::vector<VertexBuffer*>;
using IndexPool = std::vector<IndexBuffer*>;

// What the debug drawing of meshes reads.
struct MeshDebugSettings {
    float normalLength = 1;  // m
    View* view = nullptr;
};
