// The vertices and indices of meshes, brought into video memory and released.
#include "render/device/bufferpools.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "scene/instance.h"
#include "scene/mesh.h"

// `firstSource` counts vertices in the source and `first` counts them in the whole buffer. A
// refused write is silent, so a caller that gets here without the right lock sees no error.
void RenderDevice::WriteVertices(const void* source, int firstSource, VertexBuffer& buffer, int count,
                                 int first) {
    constexpr uint32_t writable = worldVertices | worldBumpVertices | standardVertices | slVertices;
    // The buffer has to be locked, and the lock has to cover the whole range from `first` to
    // `first + count`; a partly covered range is not written at all.
    if (!(buffer.flags & lockedBuffer) || !buffer.data || !(buffer.kinds & writable) ||
        first < buffer.lockStart || first + count > buffer.lockEnd)
        return;
    // The stride comes from the buffer's kind, and the bytes are copied as they are, so the source
    // must already have that layout.
    const size_t stride = size_t(GetVertexStride(VertexKind(buffer.kinds)));
    // `data` points at the first locked vertex, not at the start of the buffer. With a lock from
    // 100, `first` = 120 and a stride of 32, writing begins at byte 640.
    std::memcpy(buffer.data + size_t(first - buffer.lockStart) * stride,
                static_cast<const uint8_t*>(source) + size_t(firstSource) * stride, size_t(count) * stride);
}

// The indices are copied unchanged, without adding a base vertex, so they stay relative to the
// place where the vertices begin.
void RenderDevice::WriteIndices(const uint16_t* source, IndexBuffer& buffer, int count, int first) {
    if (!(buffer.flags & lockedBuffer) || !buffer.data || first < buffer.lockStart ||
        first + count > buffer.lockEnd)
        return;
    std::copy_n(source, count, buffer.data + (first - buffer.lockStart));
}

namespace {

// The instance with which a mesh shares its buffers: the top one of its group. None when the mesh uses
// buffers that everything shares.
Instance* GetBufferOwner(const Mesh& mesh) {
    Instance* instance = mesh.instance;
    if (!instance) return nullptr;
    // This flag makes the instance itself the owner, whatever group it belongs to.
    if (instance->flags & Instance::sharedBuffers) return instance;
    const bool grouped = instance->parent || !instance->children.empty();
    // A mesh that does not move, or whose instance has neither parent nor children, gets no owner
    // and so uses the common pools.
    return mesh.IsMoveable() && grouped ? mesh.GetTopInstance() : nullptr;
}

// Giving up the last reference releases the buffer. The caller's pointer is cleared in either
// case, so a second call does nothing.
void DropReference(VertexBuffer*& buffer) {
    if (buffer && --buffer->references <= 0) renderDevice->ReleaseVertexBuffer(buffer);
    buffer = nullptr;
}
void DropReference(IndexBuffer*& buffer) {
    if (buffer && --buffer->references <= 0) renderDevice->ReleaseIndexBuffer(buffer);
    buffer = nullptr;
}

}  // namespace

// True means that nothing is left to do, which includes having no `drawing`. After false the ready
// flags are still unset, so a later call tries again and reuses a vertex buffer that was already
// obtained.
bool RenderDevice::CreateMeshBuffers(Mesh& mesh) {
    if (!drawing) return true;
    constexpr uint32_t ready = Mesh::verticesReady | Mesh::indicesReady;
    // Without `buffersPrepared` the ready flags do not count: contents are written again, though
    // buffers that the mesh still holds are kept.
    if (!(mesh.flags & Mesh::buffersPrepared)) mesh.flags &= ~ready;
    if ((mesh.flags & ready) == ready) return true;
    if (IsDeviceLost() || mesh.vertices.empty() || mesh.indices.empty()) return false;
    Instance* owner = GetBufferOwner(mesh);
    const uint32_t options = owner ? uint32_t(poolOfKey) : 0;
    const int vertexCount = int(mesh.vertices.size()), indexCount = int(mesh.indices.size());

    // Deformable meshes get only their indices here, although both ready flags are set at the end.
    if (!(mesh.flags & (Mesh::deformable | Mesh::verticesReady))) {
        if (!mesh.vertexBuffer) {
            // A shared buffer is sized for the whole group, but at least for this mesh: a group
            // count of 500 and a mesh of 800 vertices ask for 800.
            const int size =
                owner ? std::max(owner->GetGroupVertexCount(), vertexCount) : pools->staticVertexSize;
            const VertexRange range =
                AllocStaticVertices(nullptr, size, vertexCount, standardVertices, owner, options);
            if (!range) return false;
            mesh.vertexBuffer = range.buffer, mesh.baseVertex = range.first;
        } else if (!(mesh.vertexBuffer->flags & lockedBuffer)) {
            // A kept buffer is locked for this mesh's range alone; without the lock
            // `WriteVertices` would refuse to write.
            LockVertexBuffer(*mesh.vertexBuffer, mesh.baseVertex, vertexCount, standardVertices);
        }
        WriteVertices(mesh.vertices.data(), 0, *mesh.vertexBuffer, vertexCount, mesh.baseVertex);
        UnlockVertexBuffer(*mesh.vertexBuffer);
        // Parts point straight into the mesh's buffer without counting a reference. A mesh at 1000
        // and a part whose first vertex is 40 give a base of 1040.
        for (MeshPart& part : mesh.parts)
            part.vertexBuffer = mesh.vertexBuffer, part.baseVertex = mesh.baseVertex + part.firstVertex;
    }
    if (!(mesh.flags & Mesh::indicesReady)) {
        if (!mesh.indexBuffer) {
            const int size = owner ? std::max(owner->groupIndices, indexCount) : pools->staticIndexSize;
            const IndexRange range = AllocStaticIndices(nullptr, size, indexCount, owner, options);
            if (!range) return false;
            mesh.indexBuffer = range.buffer, mesh.baseIndex = range.first;
        } else if (!(mesh.indexBuffer->flags & lockedBuffer)) {
            // Refilling keeps `baseIndex`, so the mesh must have no more indices than when the
            // room was allocated.
            LockIndexBuffer(*mesh.indexBuffer, mesh.baseIndex, indexCount);
        }
        WriteIndices(mesh.indices.data(), *mesh.indexBuffer, indexCount, mesh.baseIndex);
        UnlockIndexBuffer(*mesh.indexBuffer);
        for (MeshPart& part : mesh.parts)
            part.indexBuffer = mesh.indexBuffer, part.startIndex = mesh.baseIndex + part.firstIndex;
    }
    mesh.flags |= ready | Mesh::buffersPrepared;
    ++statistics.buffersMade;
    return true;
}

// Without `refillDynamic` the part is filled once into static buffers. With it, each call takes
// new vertex room and copies the vertices again, while the indices are kept.
bool RenderDevice::CreateMeshPartBuffers(MeshPart& part, uint32_t options) {
    if (!drawing) return true;
    if (IsDeviceLost() || !part.mesh) return false;
    const MeshVertex* vertices = part.mesh->vertices.data() + part.firstVertex;
    const uint16_t* indices = part.mesh->indices.data() + part.firstIndex;
    // Serves both ways of filling. The part is changed only after the allocation has succeeded.
    const auto fillIndices = [&] {
        const IndexRange range =
            AllocStaticIndices(nullptr, pools->staticIndexSize, part.indexCount, nullptr);
        if (!range) return false;
        WriteIndices(indices, *range.buffer, part.indexCount, range.first);
        UnlockIndexBuffer(*range.buffer);
        part.indexBuffer = range.buffer, part.startIndex = range.first;
        return true;
    };
    if (!(options & refillDynamic)) {
        if (part.vertexBuffer) return true;
        const VertexRange range = AllocStaticVertices(nullptr, pools->staticVertexSize, part.vertexCount,
                                                      standardVertices, nullptr);
        if (!range) return false;
        WriteVertices(vertices, 0, *range.buffer, part.vertexCount, range.first);
        UnlockVertexBuffer(*range.buffer);
        part.vertexBuffer = range.buffer, part.baseVertex = range.first;
        if (!fillIndices()) return false;
        ++statistics.buffersMade;
        return true;
    }
    // The part's vertices change with every draw, so each draw gets new room in a dynamic buffer.
    const auto reserve = [&] {
        return AllocDynamicVertices(nullptr, std::max(pools->dynamicVertexSize, part.vertexCount),
                                    part.vertexCount, standardVertices);
    };
    VertexRange range = reserve();
    if (!range) {
        // Textures are evicted to make room, and then the allocation is tried just once more.
        EvictTextures(false);
        range = reserve();
        if (!range) return false;
    }
    // Only a part with `ownVertexBuffer` holds a reference of its own; a pointer borrowed from the
    // mesh must not be counted down. When the new room lies in the same buffer, the reference
    // already held is enough.
    if (range.buffer != part.vertexBuffer) {
        if (part.flags & MeshPart::ownVertexBuffer) DropReference(part.vertexBuffer);
        part.vertexBuffer = range.buffer;
        part.flags |= MeshPart::ownVertexBuffer;
        ++range.buffer->references;
    }
    part.baseVertex = range.first;
    WriteVertices(vertices, 0, *range.buffer, part.vertexCount, range.first);
    UnlockVertexBuffer(*range.buffer);
    ++statistics.buffersMade;
    return part.indexBuffer || fillIndices();
}

void RenderDevice::ReleaseMeshBuffers(Mesh& mesh) {
    if (drawing) {
        for (MeshPart& part : mesh.parts)
            if (part.flags & MeshPart::ownVertexBuffer) DropReference(part.vertexBuffer);
        DropReference(mesh.vertexBuffer);
        DropReference(mesh.indexBuffer);
    }
    // This also runs without `drawing`; the pointers are then forgotten without counting down any
    // references.
    mesh.vertexBuffer = nullptr, mesh.indexBuffer = nullptr;
    for (MeshPart& part : mesh.parts) {
        part.vertexBuffer = nullptr, part.indexBuffer = nullptr;
        part.flags &= ~uint32_t(MeshPart::ownVertexBuffer);
    }
    // With the flags and pointers gone, the next `CreateMeshBuffers` allocates anew instead of
    // writing to the old ranges.
    mesh.flags &= ~uint32_t(Mesh::verticesReady | Mesh::indicesReady | Mesh::buffersPrepared);
}

void RenderDevice::ReleasePolygonBuffers() {
    if (!drawing) return;
    for (const auto& polygon : GetPolygons()) polygon->ReleaseDeviceBuffer();
}
