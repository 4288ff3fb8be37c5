// Vertex and index buffers of the render device, and the kinds of vertices that they hold.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "foundation/vector.h"
#include "platform/graphics.h"

// Kinds of vertices. A buffer has one or more of the first five, which are components of a vertex and lie in
// streams of their own, or a single one of the others, whose vertices lie in one stream.
enum VertexKind : uint32_t {
    geometryVertices = 0x1,
    boneVertices = 0x2,
    bumpVertices = 0x4,
    texture0Vertices = 0x10,
    texture1Vertices = 0x20,
    worldVertices = 0x1000,
    screenVertices = 0x2000,
    particleVertices = 0x4000,
    worldBumpVertices = 0x8000,
    standardVertices = 0x10000,
    slVertices = 0x20000,
};

struct WorldVertex {
    Vec3 position, normal;
    uint32_t color = 0, specular = 0;  // ARGB, as all vertex colours
    float uv[4][2] = {};
};
struct ScreenVertex {
    float x = 0, y = 0, z = 0, rhw = 1;  // pixels, and 1 / w
    uint32_t color = 0;
    float uvw[4][3] = {};
};
struct ParticleVertex {
    Vec3 position;
    uint32_t color = 0;
    float uv[2][2] = {};
};
struct SlVertex {
    Vec3 position;
    uint32_t color = 0;
    float uvw[3] = {}, value = 0;
};
// The vertex of meshes, also in their files.
struct MeshVertex {
    Vec3 position, normal;
    uint32_t color = 0;
    float secondColor = 0;  // the triangle's radius in facing parts
    uint8_t bones[4] = {};
    uint32_t boneWeights = 0;
    Vec3 tangent, binormal;
    float uv[4][2] = {};
};
static_assert(sizeof(WorldVertex) == 64 && sizeof(ScreenVertex) == 68 && sizeof(ParticleVertex) == 32 &&
              sizeof(SlVertex) == 32 && sizeof(MeshVertex) == 96);

enum BufferFlag : uint32_t {
    readableBuffer = 0x1,
    writeOnlyBuffer = 0x2,
    dynamicBuffer = 0x4,  // a lock appends, or discards a full buffer
    discardingBuffer = 0x8,
    softwareBuffer = 0x40,
    managedBuffer = 0x80,
    lockedBuffer = 0x10000,
    releasedBuffer = 0x20000,   // without a device object
    pooledBuffer = 0x40000,     // belongs to one of the device's pools
    survivingBuffer = 0x80000,  // kept when the device is reset
};

struct VertexStream {
    int stride = 0;  // bytes
    int index = 0;   // number of the device's stream that it is bound to
    platform::BufferRef buffer;
};

struct VertexBuffer {
    uint32_t flags = releasedBuffer;
    int capacity = 0;                // vertices in each stream
    int fill = 0;                    // next free vertex of a pooled or dynamic buffer
    int lockStart = 0, lockEnd = 0;  // vertices of the current lock
    int references = 0;              // ranges in use
    int lastUsedFrame = 0;           // the device's frame counter when it was last drawn with
    uint32_t kinds = 0;              // `VertexKind`
    const void* key = nullptr;       // owner of all its ranges, where a pool keeps owners apart
    platform::VertexLayoutRef layout;
    std::unique_ptr<VertexStream> interleaved;
    std::array<std::unique_ptr<VertexStream>, 5> components;  // geometry, bone, bump, texture 0 and 1
    std::array<uint8_t*, 5> componentData = {};               // of the locked components
    // The locked interleaved stream at vertex `lockStart`; none while the device is lost.
    uint8_t* data = nullptr;
};

struct IndexBuffer {  // 16-bit indices
    uint32_t flags = releasedBuffer;
    int capacity = 0, fill = 0, lockStart = 0, lockEnd = 0, references = 0, lastUsedFrame = 0;
    const void* key = nullptr;
    platform::BufferRef buffer;
    uint16_t* data = nullptr;  // at index `lockStart`
};

// How the vertices of a buffer lie in its streams; empty for kinds that shaders cannot read.
using VertexDeclaration = std::span<const platform::VertexElement>;
VertexDeclaration GetVertexDeclaration(uint32_t kinds);
int GetVertexStride(VertexKind kind);  // bytes; 0 for an unknown kind
