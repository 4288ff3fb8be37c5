// Vertex and index buffers, and how the vertices lie in them.
#include <epoxy/gl.h>

#include "platform/opengl/private.h"

namespace platform {

Buffer::~Buffer() {
    if (!device) return;
    device->buffers.erase(this);
    if (!name) return;
    device->usedMemory -= bytes;
    for (VertexLayout* layout : device->layouts) layout->LetGo(name);
    glDeleteBuffers(1, &name);
}

BufferRef GraphicsDevice::CreateBuffer(BufferKind kind, int bytes, BufferUse use) {
    if (!self || !self->CanDraw() || bytes <= 0) return nullptr;
    auto buffer = std::make_shared<Buffer>();
    buffer->kind = kind, buffer->use = use, buffer->bytes = bytes;
    if (use == BufferUse::managed) buffer->copy.resize(size_t(bytes));
    glCreateBuffers(1, &buffer->name);
    // Drivers keep a buffer that can be mapped for reading outside the card's own memory.
    glNamedBufferStorage(buffer->name, bytes, nullptr, GL_MAP_WRITE_BIT | GL_DYNAMIC_STORAGE_BIT);
    buffer->device = self.get();
    self->buffers.insert(buffer.get());
    self->usedMemory += bytes;
    return buffer;
}

void* GraphicsDevice::LockBuffer(Buffer& buffer, int offset, int bytes, BufferLock lock) {
    if (bytes == 0) bytes = buffer.bytes - offset;
    if (buffer.locked || !buffer.name || !self || !self->CanDraw() || offset < 0 || bytes <= 0 ||
        bytes > buffer.bytes - offset)
        return nullptr;
    buffer.lockOffset = offset, buffer.lockBytes = bytes;
    buffer.written = lock != BufferLock::readOnly;
    void* data = nullptr;
    if (buffer.use == BufferUse::managed) {
        data = buffer.copy.data() + offset;
    } else if (!buffer.written) {
        buffer.copy.resize(size_t(bytes));
        glGetNamedBufferSubData(buffer.name, offset, bytes, buffer.copy.data());
        data = buffer.copy.data();
    } else {
        const GLbitfield access =
            lock == BufferLock::discard       ? GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_BUFFER_BIT
            : lock == BufferLock::noOverwrite ? GL_MAP_WRITE_BIT | GL_MAP_UNSYNCHRONIZED_BIT
                                              : GL_MAP_WRITE_BIT;
        data = glMapNamedBufferRange(buffer.name, offset, bytes, access);
    }
    buffer.locked = data != nullptr;
    return data;
}

void GraphicsDevice::UnlockBuffer(Buffer& buffer) {
    if (!buffer.locked) return;
    buffer.locked = false;
    if (!buffer.name || !self || !self->context) return;
    if (!buffer.written) return;
    if (buffer.use != BufferUse::managed)
        glUnmapNamedBuffer(buffer.name);
    else
        glNamedBufferSubData(buffer.name, buffer.lockOffset, buffer.lockBytes,
                             buffer.copy.data() + buffer.lockOffset);
}

// --- vertex layouts -------------------------------------------------------------------------------

VertexLayout::~VertexLayout() {
    if (!device) return;
    device->layouts.erase(this);
    if (name) glDeleteVertexArrays(1, &name);
}

// Takes a buffer that is deleted out of the vertex array. That would otherwise keep the buffer's memory, and
// take a new buffer with the same number for the old one.
void VertexLayout::LetGo(uint32_t buffer) {
    if (indices == buffer) glVertexArrayElementBuffer(name, indices = 0);
    for (GLuint i = 0; i < maxStreams; ++i) {
        if (streams[i].buffer != buffer) continue;
        glVertexArrayVertexBuffer(name, i, 0, 0, 0);
        streams[i] = {};
    }
}

VertexLayoutRef GraphicsDevice::CreateVertexLayout(std::span<const VertexElement> elements) {
    if (!self || !self->context || elements.empty()) return nullptr;
    auto layout = std::make_shared<VertexLayout>();
    for (const VertexElement& element : elements) {
        if (element.stream >= maxStreams) return nullptr;
        layout->inPixels |= element.usage == VertexUsage::positionT;
    }
    layout->elements.assign(elements.begin(), elements.end());
    layout->device = self.get();
    self->layouts.insert(layout.get());
    return layout;
}

namespace {

int LocationOf(const VertexElement& element) {
    constexpr std::string_view semantics[] = {"POSITION",  "BLENDWEIGHT", "BLENDINDICES", "NORMAL",
                                              "PSIZE",     "TEXCOORD",    "TANGENT",      "BINORMAL",
                                              "POSITIONT", "COLOR",       "FOG"};
    return GetAttributeLocation(semantics[size_t(element.usage)], element.index);
}

void MakeVertexArray(VertexLayout& layout) {
    glCreateVertexArrays(1, &layout.name);
    for (const VertexElement& element : layout.elements) {
        const int location = LocationOf(element);
        if (location < 0) continue;
        const GLuint slot = GLuint(location);
        glEnableVertexArrayAttrib(layout.name, slot);
        glVertexArrayAttribBinding(layout.name, slot, element.stream);
        const auto floats = [&](int count) {
            glVertexArrayAttribFormat(layout.name, slot, count, GL_FLOAT, GL_FALSE, element.offset);
        };
        switch (element.type) {
            case VertexType::float1:
                floats(1);
                break;
            case VertexType::float2:
                floats(2);
                break;
            case VertexType::float3:
                floats(3);
                break;
            case VertexType::float4:
                floats(4);
                break;
            case VertexType::color:
                glVertexArrayAttribFormat(layout.name, slot, GL_BGRA, GL_UNSIGNED_BYTE, GL_TRUE,
                                          element.offset);
                break;
            case VertexType::ubyte4:
                glVertexArrayAttribFormat(layout.name, slot, 4, GL_UNSIGNED_BYTE, GL_FALSE, element.offset);
                break;
        }
    }
}

}  // namespace

void GraphicsDevice::SetVertexLayout(const VertexLayoutRef& layout) {
    if (!self || self->layout == layout) return;
    self->layout = layout;
    self->streamsChanged = self->programChanged = true;
}

void GraphicsDevice::SetStream(int stream, const BufferRef& buffer, int offset, int stride) {
    if (!self || stream < 0 || stream >= maxStreams) return;
    self->streams[size_t(stream)] = {buffer, offset, stride};
    self->streamsChanged = true;
}

void GraphicsDevice::SetIndices(const BufferRef& buffer) {
    if (self) self->indices = buffer, self->streamsChanged = true;
}

bool GraphicsDevice::Implementation::PrepareVertices(bool indexed) {
    if (!layout || (indexed && (!indices || !indices->name || indices->locked))) return false;
    if (!streamsChanged) return true;
    VertexLayout& l = *layout;
    if (!l.name) MakeVertexArray(l);
    glBindVertexArray(l.name);
    for (const VertexElement& element : l.elements) {
        const size_t i = element.stream;
        const Stream& stream = streams[i];
        const VertexLayout::Stream wanted{stream.buffer ? stream.buffer->name : 0, stream.offset,
                                          stream.stride};
        if (!wanted.buffer) return false;
        if (l.streams[i] == wanted) continue;
        glVertexArrayVertexBuffer(l.name, GLuint(i), wanted.buffer, wanted.offset, wanted.stride);
        l.streams[i] = wanted;
    }
    const uint32_t wantedIndices = indices ? indices->name : 0;
    if (l.indices != wantedIndices) glVertexArrayElementBuffer(l.name, l.indices = wantedIndices);
    streamsChanged = false;
    return true;
}

}  // namespace platform
