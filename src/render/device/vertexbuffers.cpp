// Vertex and index buffers of the render device, and the pools that share them.
#include <algorithm>

#include "render/device/bufferpools.h"
#include "render/renderdevice.h"

namespace {

// MakeFlags lets these flags through from a caller. It deals with managedBuffer on its own,
// outside this mask.
constexpr uint32_t callerFlags = 0xF | pooledBuffer | survivingBuffer;

struct StreamKind {
    VertexKind kind;
    int component;  // stream index of a component, -1 for an interleaved kind
    const char* error;
};
// A kind needs a row here to get a stream at all, because creation, partial release and
// ForEachStream all walk this table. The kinds with component -1 share the single interleaved
// slot, so a buffer can keep only one of them, while the component kinds each have a slot and can
// be combined.
constexpr StreamKind streamKinds[] = {
    {standardVertices, -1, "Error creating standard vertex stream"},
    {slVertices, -1, "Error creating SL vertex stream"},
    {screenVertices, -1, "Error creating screen vertex stream"},
    {geometryVertices, 0, "Error creating geometry stream"},
    {boneVertices, 1, "Error creating bone stream"},
    {bumpVertices, 2, "Error creating bump stream"},
    {texture0Vertices, 3, "Error creating texture 0 stream"},
    {texture1Vertices, 4, "Error creating texture 1 stream"},
    {worldVertices, -1, "Error creating world vertex stream"},
    {worldBumpVertices, -1, "Error creating world bump vertex stream"},
    {particleVertices, -1, "Error creating particle vertex stream"},
};

std::unique_ptr<VertexStream>& GetStream(VertexBuffer& buffer, const StreamKind& kind) {
    return kind.component < 0 ? buffer.interleaved : buffer.components[size_t(kind.component)];
}

// A kinds value of 0 stands for the buffer's own kinds. Slots without a stream are skipped, so a
// kind that was released earlier causes no call.
template <class Function>
void ForEachStream(VertexBuffer& buffer, uint32_t kinds, Function function) {
    for (const StreamKind& kind : streamKinds)
        if ((kinds == 0 ? buffer.kinds : kinds) & kind.kind)
            if (const auto& stream = GetStream(buffer, kind)) function(*stream, kind);
}

// Gives up the streams but leaves the struct with its kinds, capacity and references, because
// users may still point to it. The releasedBuffer flag then keeps the pool searches and
// LockVertexBuffer away from it.
void DropStreams(VertexBuffer& buffer) {
    buffer.interleaved.reset();
    buffer.components = {};
    buffer.componentData = {};
    buffer.data = nullptr;
    buffer.flags = (buffer.flags & ~lockedBuffer) | releasedBuffer;
}
// The index counterpart of DropStreams: the struct stays valid for its users, and the flag keeps
// the pool searches from handing it out again.
void DropObject(IndexBuffer& buffer) {
    buffer.buffer.reset();
    buffer.data = nullptr;
    buffer.flags = (buffer.flags & ~lockedBuffer) | releasedBuffer;
}

// Deletes the buffers that nobody uses. The others stay until their users give them back.
template <class Buffer>
void PurgePool(std::vector<Buffer*>& pool) {
    // The predicate runs once for each element, so a buffer is deleted once and its pointer leaves
    // the pool in the same pass.
    std::erase_if(pool, [](Buffer* buffer) {
        if (buffer->references > 0) return false;
        delete buffer;
        return true;
    });
}

template <class Buffer>
void SortScreenFirst(std::vector<Buffer*>& pool) {
    // The sort is stable, so buffers keep their age order within each group: SL, screen A,
    // standard, screen B becomes screen A, screen B, SL, standard. Two screen buffers compare as
    // equal, which the ordering rules of the sort require.
    std::stable_sort(pool.begin(), pool.end(), [](const Buffer* a, const Buffer* b) {
        return a->kinds == screenVertices && b->kinds != screenVertices;
    });
}

platform::BufferUse GetUse(uint32_t flags) {
    // managedBuffer wins when both flags are set.
    return flags & managedBuffer   ? platform::BufferUse::managed
           : flags & dynamicBuffer ? platform::BufferUse::dynamic
                                   : platform::BufferUse::plain;
}

// Managed buffers lose the flags in droppedWhenManaged. For a vertex buffer, pooled, dynamic,
// write-only and managed together come out as pooled and managed, so later locks do not take the
// dynamic path.
uint32_t MakeFlags(uint32_t given, uint32_t droppedWhenManaged) {
    const uint32_t flags = given & callerFlags;
    return given & managedBuffer ? (flags & ~droppedWhenManaged) | managedBuffer : flags;
}

}  // namespace

// Makes a new struct when buffer is null, otherwise rebuilds the given one in place so that
// pointers to it stay valid. On failure a new struct is deleted and buffer is null again, while an
// existing one stays behind without streams and marked as released. The return value is 0 or -1.
int RenderDevice::CreateVertexBuffer(VertexBuffer*& buffer, int count, uint32_t kinds, uint32_t bufferFlags) {
    const bool isNew = !buffer;
    if (isNew)
        buffer = new VertexBuffer();
    else
        DropStreams(*buffer);
    // The assignment below resets every field, but the users counted here still hold the struct,
    // so the count is carried over.
    const int references = buffer->references;
    *buffer = VertexBuffer();
    buffer->references = references;
    buffer->kinds = kinds;
    // A null device only records flags and capacity. No streams are made, and the call still
    // counts as a success.
    if (flags & nullDevice) {
        buffer->flags = bufferFlags & 0xF;
        buffer->capacity = count;
        return 0;
    }
    buffer->flags = MakeFlags(bufferFlags, writeOnlyBuffer | dynamicBuffer);
    const char* error = drawing && count > 0 ? nullptr : "Error creating vertex buffer";
    for (const StreamKind& kind : streamKinds) {
        // Once one stream has failed, the remaining kinds are skipped, so the first error is the
        // one reported.
        if (!(kinds & kind.kind) || error) continue;
        const int stride = GetVertexStride(kind.kind);
        auto stream = std::make_unique<VertexStream>();
        stream->stride = stride;
        stream->index = std::max(kind.component, 0);
        // The size is checked in 64 bits before it is multiplied as an int. With a stride of 32, a
        // count of 100,000,000 would need 3,200,000,000 bytes, above the limit of 2,147,483,647,
        // so no buffer is made and the kind's error is set.
        if (int64_t(stride) * count <= INT32_MAX)
            stream->buffer =
                drawing->CreateBuffer(platform::BufferKind::vertices, stride * count, GetUse(buffer->flags));
        if (!stream->buffer) error = kind.error;
        GetStream(*buffer, kind) = std::move(stream);
    }
    if (error) {
        SetEngineError(-1, "%s", error);
        if (isNew) {
            delete buffer;
            buffer = nullptr;
        } else {
            DropStreams(*buffer);
        }
        SetEngineError(-1, "Error creating DirectX vertex buffer");
        return -1;
    }
    // Layouts are cached by the combination of kinds and shared between buffers. The reference
    // lets the first buffer of a combination fill the entry for later ones. An empty declaration
    // leaves the layout unset.
    platform::VertexLayoutRef& layout = pools->layouts[kinds];
    const VertexDeclaration declaration = GetVertexDeclaration(kinds);
    if (!layout && !declaration.empty()) layout = drawing->CreateVertexLayout(declaration);
    buffer->layout = layout;
    buffer->capacity = count;
    return 0;
}

// With some of the kinds given, only those streams go and the buffer lives on with the rest. With
// 0 or exactly the buffer's kinds, all streams go. A pooled struct is then left to the purge,
// which deletes it only when its references have reached zero, and any other struct is deleted at
// once.
void RenderDevice::ReleaseVertexBuffer(VertexBuffer* buffer, uint32_t kinds) {
    if (!buffer) return;
    if (kinds != 0 && kinds != buffer->kinds) {  // only some of its components
        for (const StreamKind& kind : streamKinds)
            if (kinds & buffer->kinds & kind.kind) GetStream(*buffer, kind).reset();
        buffer->kinds &= ~kinds;
        return;
    }
    DropStreams(*buffer);
    if (buffer->flags & pooledBuffer)
        PurgePoolBuffers(true, false);
    else
        delete buffer;
}

// Locks the streams of the given kinds and stores their pointers in data or componentData. There
// is no return value: callers look at the pointers. For a dynamic buffer, first is replaced by the
// fill position, so the caller must take the real start from there.
void RenderDevice::LockVertexBuffer(VertexBuffer& buffer, int first, int count, uint32_t kinds) {
    if (IsDeviceLost()) {
        buffer.data = nullptr;
        return;
    }
    // A buffer that is already locked keeps its pointers and its lock range.
    if (buffer.flags & (lockedBuffer | releasedBuffer) || !drawing) return;
    // Comparing count with the space left avoids the sum first + count, which could overflow. With
    // a capacity of 100 and first 80, a count of 30 is refused because only 20 remain.
    if (first < 0 || count < 0 || first > buffer.capacity || count > buffer.capacity - first) return;
    platform::BufferLock mode =
        buffer.flags & readableBuffer ? platform::BufferLock::readOnly : platform::BufferLock::plain;
    // Appends while there is room and starts over otherwise. With capacity 100 and fill 60, a
    // count of 30 locks 60 to 90 without overwriting. The next 30 find only 10 free, so the
    // content is discarded, first becomes 0 and fill becomes 30. The count of 0 then makes the
    // lock cover the whole buffer.
    if (buffer.flags & dynamicBuffer) {
        const bool appends = count > 0 && buffer.capacity - buffer.fill >= count;
        mode = appends ? platform::BufferLock::noOverwrite : platform::BufferLock::discard;
        first = appends ? buffer.fill : 0;
        buffer.fill = appends ? buffer.fill + count : count;
        if (!appends) count = 0;
    }
    // The buffer counts as locked only if every chosen stream returned a pointer.
    bool all = true;
    ForEachStream(buffer, kinds, [&](VertexStream& stream, const StreamKind& kind) {
        uint8_t* data = nullptr;
        if (stream.buffer)
            data = static_cast<uint8_t*>(
                drawing->LockBuffer(*stream.buffer, first * stream.stride, count * stream.stride, mode));
        (kind.component < 0 ? buffer.data : buffer.componentData[size_t(kind.component)]) = data;
        all &= data != nullptr;
    });
    if (!all) return;
    buffer.flags |= lockedBuffer;
    buffer.lockStart = first;
    // A count of 0 means everything up to the capacity. The static allocators compare against this
    // range to see whether a lock can be kept.
    buffer.lockEnd = count == 0 ? buffer.capacity : first + count;
}

// Can be called on a buffer that is not locked: the device is then left alone and only the
// pointers are cleared.
void RenderDevice::UnlockVertexBuffer(VertexBuffer& buffer, uint32_t kinds) {
    if (buffer.flags & lockedBuffer && drawing)
        ForEachStream(buffer, kinds, [&](VertexStream& stream, const StreamKind&) {
            drawing->UnlockBuffer(*stream.buffer);
        });
    buffer.data = nullptr;
    buffer.componentData = {};
    buffer.flags &= ~lockedBuffer;
}

// Unlike CreateVertexBuffer, a failure leaves the new struct in buffer, marked as released. The
// caller has to delete it or pass it in again for another try.
int RenderDevice::CreateIndexBuffer(IndexBuffer*& buffer, int count, uint32_t bufferFlags) {
    if (!buffer) buffer = new IndexBuffer();
    const int references = buffer->references;
    *buffer = IndexBuffer();
    buffer->references = references;
    if (flags & nullDevice) {
        buffer->flags = bufferFlags & 0xF;
        buffer->capacity = count;
        return 0;
    }
    buffer->flags = MakeFlags(bufferFlags, dynamicBuffer);
    // Indices take 2 bytes each, so a count up to 1,073,741,823 keeps the byte size within an int.
    if (drawing && count > 0 && count <= INT32_MAX / 2)
        buffer->buffer =
            drawing->CreateBuffer(platform::BufferKind::indices16, count * 2, GetUse(buffer->flags));
    if (!buffer->buffer) {
        buffer->flags |= releasedBuffer;
        SetEngineError(-1, "Error creating DirectX index buffer");
        return -1;
    }
    buffer->capacity = count;
    return 0;
}

// The device object goes at once. A pooled struct stays until a purge finds it without references.
void RenderDevice::ReleaseIndexBuffer(IndexBuffer* buffer) {
    if (!buffer) return;
    DropObject(*buffer);
    if (buffer->flags & pooledBuffer)
        PurgePoolBuffers(false, true);
    else
        delete buffer;
}

void RenderDevice::LockIndexBuffer(IndexBuffer& buffer, int first, int count) {
    if (IsDeviceLost()) {
        buffer.data = nullptr;
        return;
    }
    if (!buffer.buffer || buffer.flags & lockedBuffer || !drawing) return;
    if (first < 0 || count < 0 || first > buffer.capacity || count > buffer.capacity - first) return;
    platform::BufferLock mode =
        buffer.flags & readableBuffer ? platform::BufferLock::readOnly : platform::BufferLock::plain;
    // Here the caller chooses the position and moves fill, unlike with vertex buffers. Locking 0,
    // 0 asks for a discard of the whole buffer, and any other range promises not to touch indices
    // that are already in use.
    if (buffer.flags & dynamicBuffer) {
        const bool discards = buffer.flags & discardingBuffer || (first == 0 && count == 0);
        mode = discards ? platform::BufferLock::discard : platform::BufferLock::noOverwrite;
    }
    void* const data = drawing->LockBuffer(*buffer.buffer, first * 2, count * 2, mode);
    if (!data) return;
    buffer.data = static_cast<uint16_t*>(data);
    buffer.flags |= lockedBuffer;
    buffer.lockStart = first;
    buffer.lockEnd = count == 0 ? buffer.capacity : first + count;
}

void RenderDevice::UnlockIndexBuffer(IndexBuffer& buffer) {
    if (buffer.flags & lockedBuffer && buffer.buffer && drawing) drawing->UnlockBuffer(*buffer.buffer);
    buffer.data = nullptr;
    buffer.flags &= ~lockedBuffer;
}

// --- pools --------------------------------------------------------------------------------------------

VertexRange RenderDevice::AllocDynamicVertices(VertexPool* pool, int size, int count, uint32_t kind,
                                               uint32_t options) {
    if (flags & nullDevice || count < 0) return {};
    if (!pool) pool = &pools->dynamicVertices;
    // The search asks for total capacity, not free space, because a full dynamic buffer can be
    // started over from the beginning.
    const auto found = std::find_if(pool->begin(), pool->end(), [&](const VertexBuffer* one) {
        return one->kinds == kind && !(one->flags & releasedBuffer) && one->capacity >= count;
    });
    VertexBuffer* buffer = found == pool->end() ? nullptr : *found;
    if (!buffer) {
        uint32_t bufferFlags = pooledBuffer | dynamicBuffer | writeOnlyBuffer;
        if (options & poolManaged) bufferFlags |= managedBuffer;
        if (options & poolDiscarding) bufferFlags |= discardingBuffer;
        // The new buffer holds at least count vertices, even when that exceeds the asked or
        // default size: size 500 and count 800 give 800.
        const int newSize = std::max(size > 0 ? size : pools->dynamicVertexSize, count);
        if (CreateVertexBuffer(buffer, newSize, kind, bufferFlags) != 0) {
            // Textures are evicted to make room before the one retry. The failed call has set
            // buffer back to null, so the retry starts with a fresh struct.
            EvictTextures(false);
            if (CreateVertexBuffer(buffer, newSize, kind, bufferFlags) != 0) {
                SetEngineError(-1, "Error creating new dynamic vertex buffer");
                return {};
            }
        }
        // ReleasePoolBuffers keeps this buffer's struct and streams for RecreatePoolBuffers
        // instead of dropping them.
        if (kind == slVertices) buffer->flags |= survivingBuffer;
        pool->push_back(buffer);
        SortScreenFirst(*pool);
    }
    // LockVertexBuffer does nothing on a locked buffer, so the previous range has to be closed
    // first.
    if (buffer->flags & lockedBuffer) UnlockVertexBuffer(*buffer);
    // With capacity 1000 and fill 900, a count of 200 does not fit the 100 left, so the range
    // starts again at 0. After the discarding lock, fill ends at 200.
    if (count > buffer->capacity - buffer->fill) buffer->fill = 0;
    const int first = buffer->fill;
    if (count == 0) return {buffer, first};
    if (first == 0) buffer->fill = buffer->capacity;  // marked as full, so the lock discards it
    LockVertexBuffer(*buffer, first, count, kind);
    // The lock moves fill only for dynamic buffers. A managed one has lost that flag, so without
    // this line it would keep the old position, or the full mark set above.
    buffer->fill = first + count;
    if (!buffer->data) {
        UnlockVertexBuffer(*buffer);
        return {};
    }
    return {buffer, first};
}

IndexRange RenderDevice::AllocDynamicIndices(IndexPool* pool, int size, int count, uint32_t options) {
    if (flags & nullDevice || count < 0) return {};
    if (!pool) pool = &pools->dynamicIndices;
    if (size <= 0) size = pools->dynamicIndexSize;
    const auto found = std::find_if(pool->begin(), pool->end(),
                                    [](const IndexBuffer* one) { return !(one->flags & releasedBuffer); });
    IndexBuffer* buffer = found == pool->end() ? nullptr : *found;
    if (buffer && buffer->capacity < count) {  // a larger buffer takes its place
        // Dropping marks the buffer as released, and the purge deletes it if it has no references.
        // If it has some, it stays in the pool but the search above passes over it.
        DropObject(*buffer);
        PurgePool(*pool);
        buffer = nullptr;
    }
    if (!buffer) {
        uint32_t bufferFlags = pooledBuffer | dynamicBuffer | writeOnlyBuffer;
        if (options & poolManaged) bufferFlags |= managedBuffer;
        const int newSize = std::max(size, count);
        if (CreateIndexBuffer(buffer, newSize, bufferFlags) != 0) {
            EvictTextures(false);
            if (CreateIndexBuffer(buffer, newSize, bufferFlags) != 0) {
                // CreateIndexBuffer leaves the struct behind when it fails, and it is not in the
                // pool yet, so it has to be deleted here.
                delete buffer;
                SetEngineError(-1, "Error creating new dynamic index buffer");
                return {};
            }
        }
        pool->push_back(buffer);
    }
    if (buffer->flags & lockedBuffer) UnlockIndexBuffer(*buffer);
    if (count > buffer->capacity - buffer->fill) buffer->fill = 0;
    const int first = buffer->fill;
    // Both calls leave fill alone, so it is still equal to first when count is added below.
    if (first == 0)
        LockIndexBuffer(*buffer, 0, 0);  // discards the content
    else
        LockIndexBuffer(*buffer, first, count);
    if (!buffer->data) return {};
    buffer->fill += count;
    return {buffer, first};
}

// Hands out a range behind those already in the buffer and leaves the buffer locked, so that
// several small ranges can be filled under one lock. Each range adds a reference, which its user
// must give back before a purge can delete the buffer.
VertexRange RenderDevice::AllocStaticVertices(VertexPool* pool, int size, int count, uint32_t kind,
                                              const void* key, uint32_t options) {
    if (flags & nullDevice || count < 0) return {};
    if (!pool) pool = &pools->staticVertices;
    const auto fits = [&](const VertexBuffer* one) {
        if (one->kinds != kind || one->flags & releasedBuffer || one->capacity - one->fill < count)
            return false;
        // With poolOfKey the key decides and the dynamic flag is not looked at. Without it, keys
        // are ignored and poolDynamic accepts only dynamic buffers.
        if (options & poolOfKey ? one->key != key : options & poolDynamic && !(one->flags & dynamicBuffer))
            return false;
        return !(options & poolManaged) || one->flags & managedBuffer;
    };
    // A size of 0 or less skips the search, so such a call makes a new buffer of the default size
    // or larger.
    const auto found = size > 0 ? std::find_if(pool->begin(), pool->end(), fits) : pool->end();
    VertexBuffer* buffer = found == pool->end() ? nullptr : *found;
    if (!buffer) {
        const uint32_t bufferFlags = pooledBuffer | writeOnlyBuffer |
                                     (options & poolManaged   ? survivingBuffer | managedBuffer
                                      : options & poolDynamic ? uint32_t(dynamicBuffer)
                                                              : 0u);
        const int newSize = std::max(size > 0 ? size : pools->dynamicVertexSize, count);
        if (CreateVertexBuffer(buffer, newSize, kind, bufferFlags) != 0) {
            EvictTextures(false);
            if (CreateVertexBuffer(buffer, newSize, kind, bufferFlags) != 0) {
                SetEngineError(-1, "Error creating new static vertex buffer");
                return {};
            }
        }
        // Set only after creation, because CreateVertexBuffer resets the whole struct.
        buffer->key = key;
        pool->push_back(buffer);
        SortScreenFirst(*pool);
    }
    const int first = buffer->fill;
    // An open lock is kept only if it covers the new range. After a lock of 0 to 100, a range of
    // 50 starting at 100 ends at 150, so the buffer is unlocked and locked again for 100 to 150.
    if (buffer->flags & lockedBuffer && (first < buffer->lockStart || first + count > buffer->lockEnd))
        UnlockVertexBuffer(*buffer);
    if (!(buffer->flags & lockedBuffer)) LockVertexBuffer(*buffer, first, count, kind);
    if (!buffer->data) {
        SetEngineError(-1, "Error locking existing static vertex buffer");
        // With references left, other ranges of this buffer are still in use, so it must stay.
        if (buffer->references == 0) ReleaseVertexBuffer(buffer);
        return {};
    }
    ++buffer->references;
    buffer->fill = first + count;
    return {buffer, first};
}

IndexRange RenderDevice::AllocStaticIndices(IndexPool* pool, int size, int count, const void* key,
                                            uint32_t options) {
    if (flags & nullDevice || count < 0) return {};
    if (!pool) pool = &pools->staticIndices;
    // Compared with the vertex search there is no kind to match, and poolDynamic plays no part.
    const auto fits = [&](const IndexBuffer* one) {
        if (one->flags & releasedBuffer || one->capacity - one->fill < count) return false;
        if (options & poolOfKey && one->key != key) return false;
        return !(options & poolManaged) || one->flags & managedBuffer;
    };
    const auto found = size > 0 ? std::find_if(pool->begin(), pool->end(), fits) : pool->end();
    IndexBuffer* buffer = found == pool->end() ? nullptr : *found;
    if (!buffer) {
        const uint32_t bufferFlags =
            pooledBuffer | writeOnlyBuffer | (options & poolManaged ? survivingBuffer | managedBuffer : 0u);
        const int newSize = std::max(size > 0 ? size : pools->dynamicIndexSize, count);
        if (CreateIndexBuffer(buffer, newSize, bufferFlags) != 0) {
            EvictTextures(false);
            if (CreateIndexBuffer(buffer, newSize, bufferFlags) != 0) {
                delete buffer;
                SetEngineError(-1, "Error creating new index buffer for pool");
                return {};
            }
        }
        buffer->key = key;
        pool->push_back(buffer);
    }
    const int first = buffer->fill;
    // The same test as for static vertices: a range outside the open lock needs a new one.
    if (buffer->flags & lockedBuffer && (first < buffer->lockStart || first + count > buffer->lockEnd))
        UnlockIndexBuffer(*buffer);
    if (!(buffer->flags & lockedBuffer)) LockIndexBuffer(*buffer, first, count);
    if (!buffer->data) {
        SetEngineError(-1, "Error locking existing static index buffer");
        if (buffer->references == 0) ReleaseIndexBuffer(buffer);
        return {};
    }
    // Counted per range, not per user, so a buffer with three ranges needs three returns.
    ++buffer->references;
    buffer->fill = first + count;
    return {buffer, first};
}

void RenderDevice::UnlockAllPoolBuffers() {
    for (VertexPool* pool : {&pools->staticVertices, &pools->dynamicVertices})
        for (VertexBuffer* buffer : *pool) UnlockVertexBuffer(*buffer);
    for (IndexPool* pool : {&pools->staticIndices, &pools->dynamicIndices})
        for (IndexBuffer* buffer : *pool) UnlockIndexBuffer(*buffer);
}

void RenderDevice::PurgePoolBuffers(bool vertices, bool indices) {
    if (vertices) PurgePool(pools->staticVertices), PurgePool(pools->dynamicVertices);
    if (indices) PurgePool(pools->staticIndices), PurgePool(pools->dynamicIndices);
}

// Managed buffers keep their content over a reset. Other buffers that survive it are emptied, to be made
// again afterwards. The rest is released.
void RenderDevice::ReleasePoolBuffers() {
    // Must come first: dropping a buffer clears its locked flag without telling the device, and a
    // later unlock would then do nothing.
    UnlockAllPoolBuffers();
    // Dropped buffers that still have references stay in the pool as empty structs, so their users
    // do not hold dangling pointers.
    const auto isGone = [](auto* buffer) {
        if (!(buffer->flags & releasedBuffer) || buffer->references > 0) return false;
        delete buffer;
        return true;
    };
    for (VertexPool* pool : {&pools->staticVertices, &pools->dynamicVertices}) {
        for (VertexBuffer* buffer : *pool) {
            // For a surviving buffer only the device object inside each stream goes. The stream
            // keeps its stride, from which RecreatePoolBuffers works out the size.
            if (!(buffer->flags & survivingBuffer))
                DropStreams(*buffer);
            else if (!(buffer->flags & managedBuffer))
                ForEachStream(*buffer, 0,
                              [](VertexStream& stream, const StreamKind&) { stream.buffer.reset(); });
        }
        std::erase_if(*pool, isGone);
    }
    for (IndexPool* pool : {&pools->staticIndices, &pools->dynamicIndices}) {
        for (IndexBuffer* buffer : *pool) {
            if (!(buffer->flags & survivingBuffer))
                DropObject(*buffer);
            else if (!(buffer->flags & managedBuffer))
                buffer->buffer.reset();
        }
        std::erase_if(*pool, isGone);
    }
}

void RenderDevice::RecreatePoolBuffers() {
    if (!drawing) return;
    // Dropped vertex buffers have no streams left, so the loop passes them by. Index buffers have
    // no such sign and need the releasedBuffer test below.
    for (VertexPool* pool : {&pools->staticVertices, &pools->dynamicVertices})
        for (VertexBuffer* buffer : *pool)
            ForEachStream(*buffer, 0, [&](VertexStream& stream, const StreamKind&) {
                if (!stream.buffer)
                    stream.buffer =
                        drawing->CreateBuffer(platform::BufferKind::vertices,
                                              buffer->capacity * stream.stride, GetUse(buffer->flags));
            });
    for (IndexPool* pool : {&pools->staticIndices, &pools->dynamicIndices})
        for (IndexBuffer* buffer : *pool)
            if (!buffer->buffer && !(buffer->flags & releasedBuffer))
                buffer->buffer = drawing->CreateBuffer(platform::BufferKind::indices16, buffer->capacity * 2,
                                                       GetUse(buffer->flags));
}
