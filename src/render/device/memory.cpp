// Video memory: which textures are there, the buffers of meshes, and the monitor that shows how much is left.
#include "foundation/text.h"
#include "render/device/bufferpools.h"
#include "render/font.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "render/textures/textureresources.h"
#include "scene/instance.h"
#include "scene/mesh.h"

using platform::ImageDescription;
using platform::ImageMemory;
using platform::ImageRef;

// --- textures -------------------------------------------------------------------------------------

bool RenderDevice::LoadTextureToVideo(Texture* texture) {
    // With no texture or no device there is nothing to load, and that counts as success.
    if (!texture || !drawing) return true;
    Texture& t = *texture;
    if (t.Has(Texture::deviceOwned)) return false;  // a surface, which no shader can read
    // Without a video image the texture can't be in step, whatever its flag says. Managed textures
    // are excepted, as CreateVideoTexture makes no image for them.
    if (!GetImage(t, Texture::videoTexture) && !t.Has(Texture::managedTexture))
        t.flags &= ~uint32_t(Texture::inStep);
    if (!t.Has(Texture::inStep)) {
        // Tries the cheapest way first: a new image, then one taken from an idle texture, and last
        // a new one after evicting the others. Only -1 counts as failure, since -2 means that the
        // image is already there.
        if (CreateVideoTexture(t) == -1 && !TakeVideoTexture(t)) {
            EvictTextures(false);
            // More than two of these make UpdateMemoryMonitor lower the detail of textures.
            ++statistics.fullEvictions;
            if (CreateVideoTexture(t) == -1) return false;
        }
        if (!t.Has(Texture::managedTexture)) {
            const ImageRef system = GetImage(t, Texture::systemTexture);
            // Copies the texels from system memory. A texture without a system copy skips this and
            // still counts as in step.
            if (system && !drawing->UpdateImage(GetImage(t, Texture::videoTexture), system)) return false;
            t.flags |= Texture::inStep;
            ++statistics.uploads;
        }
    }
    // The stamp keeps TakeVideoTexture from giving away this image during the same frame.
    t.lastUsedFrame = frameNumber;
    return true;
}

// Takes over the video memory of a texture of the same shape that this frame has not used.
bool RenderDevice::TakeVideoTexture(Texture& taker) {
    // The search doesn't stop at a match, so the last fitting texture in the list gives its image,
    // not the one unused for longest.
    Texture* donor = nullptr;
    for (const auto& frames : GetTextures())
        for (int i = 0; i < frames[0].frameCount; ++i) {
            Texture& other = frames[size_t(i)];
            // A texture stamped with the current frame may already be part of its drawing, so just
            // older ones qualify. Shape, levels, format and size must agree, as the image is taken
            // as it is.
            if (other.lastUsedFrame < frameNumber && other.Has(Texture::inStep) &&
                !other.Has(Texture::neverEvicted) && !other.Has(Texture::renderTarget) &&
                GetImage(other, Texture::videoTexture) &&
                other.Has(Texture::cube) == taker.Has(Texture::cube) && other.levels == taker.levels &&
                other.pixelFormat == taker.pixelFormat && other.width == taker.width &&
                other.height == taker.height)
                donor = &other;
        }
    if (!donor) return false;
    // Held here first, so that the image outlives the release of its donor on the next line.
    const ImageRef image = GetImage(*donor, Texture::videoTexture);
    ReleaseTextureVideo(*donor, false);
    SetImage(taker, Texture::videoTexture, image);
    // inStep is left unset on purpose: the image still shows the donor's texels, and
    // LoadTextureToVideo then copies the right ones over them.
    taker.flags |= Texture::videoTexture;
    taker.lastUsedFrame = frameNumber;
    return true;
}

// Gives -2 when an image exists already, -1 when the format is unknown or the image can't be made,
// and 0 when there is nothing to do. After making an image it gives 0 or the result of making its
// depth buffer.
int RenderDevice::CreateVideoTexture(Texture& texture) {
    if (!drawing) return 0;
    if (GetImage(texture, Texture::videoTexture)) return -2;
    if (texture.Has(Texture::managedTexture)) return 0;
    const ImageRef system = GetImage(texture, Texture::systemTexture);
    // The system copy's actual format goes first, because Direct3D copies between the two only
    // when their formats match.
    const auto format = system ? system->GetDescription().format : ToD3DFormat(texture.pixelFormat);
    if (!format) return -1;
    const bool target = texture.Has(Texture::renderTarget);
    ImageDescription description{.format = *format,
                                 .memory = ImageMemory::video,
                                 .width = std::max(texture.width, 1),
                                 .height = std::max(texture.height, 1),
                                 .levels = std::max(texture.levels, 1)};
    description.target = target;
    description.lockable = texture.Has(Texture::lockable);
    if (texture.Has(Texture::cube)) {
        description.shape = platform::ImageShape::cube;
        // The faces of a cube must be square, so the longer side serves for both.
        description.width = description.height = std::max(texture.width, texture.height);
    } else if (texture.Has(Texture::volume)) {
        description.shape = platform::ImageShape::volume;
        // The depth is derived from the longer side: 64 by 32 gives a volume 64 deep.
        description.depth = std::max(texture.width, texture.height);
    } else if (constexpr int smallTexture = 4096;
               texture.width * texture.height > smallTexture && detailShift > 0 && texture.levels != 1) {
        // Short of memory: without the largest levels.
        const int shift = std::min(detailShift, 30);
        // With a shift of 2, a texture of 1024 by 512 with 11 levels becomes 256 by 128 with 9.
        // Textures of up to 4096 texels, such as 64 by 64, and those with one level keep their
        // full size.
        description.width = std::max(description.width >> shift, 1);
        description.height = std::max(description.height >> shift, 1);
        description.levels = std::max(texture.levels - shift, 1);
    }
    const ImageRef image = drawing->CreateImage(description);
    if (!image) return -1;
    SetImage(texture, Texture::videoTexture, image);
    texture.flags |= Texture::videoTexture;
    ++statistics.videoTexturesMade;
    // A render target gets its depth buffer here as well, unless it is barred from one or already
    // has it.
    if (target && !texture.Has(Texture::noZBuffer) && !texture.zBuffer)
        return CreateZBuffer(nullptr, texture, 1, texture.Has(Texture::depthTexture));
    return 0;
}

// A render target keeps its images unless renderTargetsToo is set, but loses inStep and its frame
// stamp either way.
void RenderDevice::ReleaseTextureVideo(Texture& texture, bool renderTargetsToo) {
    if (!drawing) return;
    // Samplers let go first, so that none goes on holding a texture whose image is gone.
    for (SamplerCache& sampler : samplers)
        if (sampler.GetTexture() == &texture) sampler.ClearTexture();
    texture.samplerMask = 0;
    const bool target = texture.Has(Texture::renderTarget);
    if (!target || renderTargetsToo) {
        if (target) {
            ReleaseZBuffer(texture);
            if (currentTarget == &texture) {
                currentTarget = nullptr;
                // Moves the device off a target that is about to lose its surface. For the active
                // colour target just the record of being current is dropped.
                if (&texture != GetActiveColorTarget()) SetRenderTarget(nullptr);
            }
        }
        if (texture.resources) texture.resources->videoSurface = texture.resources->videoTexture = nullptr;
    }
    texture.lastUsedFrame = 0;
    texture.flags &=
        ~uint32_t(target ? Texture::inStep : Texture::inStep | Texture::videoTexture | Texture::videoSurface);
}

// Goes through the textures in list order. A budget above 0 ends the eviction once that many bytes
// are free; with 0 or less there is no such limit.
void RenderDevice::EvictTextures(bool renderTargetsToo, int64_t budget) {
    if (!drawing) return;
    for (const auto& frames : GetTextures()) {
        if (budget > 0 && GetAvailableTextureMemory() >= budget) return;
        const Texture& first = frames[0];
        // The first frame speaks for all frames of a texture, and they are released together.
        if (!first.Has(Texture::inStep) || first.Has(Texture::neverEvicted) ||
            (first.Has(Texture::renderTarget) && !renderTargetsToo))
            continue;
        for (int i = 0; i < first.frameCount; ++i) ReleaseTextureVideo(frames[size_t(i)], renderTargetsToo);
    }
}

void RenderDevice::SetTextureDetailShift(int levels) {
    // Counts for images made from now on; those already in video memory keep their size until they
    // are released. Negative values become 0.
    if (drawing) detailShift = std::max(levels, 0);
}
int64_t RenderDevice::GetAvailableTextureMemory() const {
    return drawing ? int64_t(drawing->GetAvailableTextureMemory()) : 0;
}

// --- sizes ----------------------------------------------------------------------------------------

int RenderDevice::GetTextureMemorySize(const Texture* texture) const {
    if (!texture) return 0;
    // At most one of these is set: bytes for a texel, or for a compressed block of 4 by 4 texels.
    // For a format not listed both stay 0, and so does the result.
    int texelBytes = 0, blockBytes = 0;
    switch (texture->pixelFormat) {
        case rgb4444:
        case rgb555:
        case rgb565:
            texelBytes = 2;
            break;
        case palette8:
            texelBytes = 1;
            break;
        case rgb888:
            texelBytes = 3;
            break;
        case rgb8888:
        case rgbX888:
            texelBytes = 4;
            break;
        case dxt1:
            blockBytes = 8;
            break;
        case dxt2:
        case dxt3:
        case dxt4:
        case dxt5:
            blockBytes = 16;
            break;
        default:
            break;
    }
    // Counted in 64 bits, so that large textures don't overflow before the cap at the end.
    int64_t bytes = 0, width = texture->width, height = texture->height;
    // Adds up the levels, each half as wide and high as the last. A compressed level takes at
    // least one block: dxt1 at 8 by 8 with 4 levels gives 32 + 8 + 8 + 8 = 56 bytes.
    for (int level = 0; level < texture->levels; ++level, width /= 2, height /= 2)
        bytes += blockBytes ? std::max<int64_t>(width / 4, 1) * std::max<int64_t>(height / 4, 1) * blockBytes
                            : width * height * texelBytes;
    return int(std::min<int64_t>(bytes, INT32_MAX));
}

int RenderDevice::RoundUpPowerOfTwo(int size) {
    // 100 gives 128, 64 stays 64, and 0 or less gives 1.
    int power = 1;
    while (power < size) power *= 2;
    return power;
}

// --- meshes ---------------------------------------------------------------------------------------

void RenderDevice::WriteVertices(const void* source, int firstSource, VertexBuffer& buffer, int count,
                                 int first) {
    constexpr uint32_t writable = worldVertices | worldBumpVertices | standardVertices | slVertices;
    // The buffer must be locked, and the whole range must lie inside the lock. Otherwise nothing
    // is written, and the caller is not told.
    if (!(buffer.flags & lockedBuffer) || !buffer.data || !(buffer.kinds & writable) ||
        first < buffer.lockStart || first + count > buffer.lockEnd)
        return;
    const size_t stride = size_t(GetVertexStride(VertexKind(buffer.kinds)));
    // The data starts at the lock, not at the buffer: with a lock from 300, a first vertex of 320
    // and a stride of 32, writing begins at byte 640.
    std::memcpy(buffer.data + size_t(first - buffer.lockStart) * stride,
                static_cast<const uint8_t*>(source) + size_t(firstSource) * stride, size_t(count) * stride);
}

void RenderDevice::WriteIndices(const uint16_t* source, IndexBuffer& buffer, int count, int first) {
    if (!(buffer.flags & lockedBuffer) || !buffer.data || first < buffer.lockStart ||
        first + count > buffer.lockEnd)
        return;
    // Offsets count indices here, so no stride is needed; as with vertices, they start at the
    // lock.
    std::copy_n(source, count, buffer.data + (first - buffer.lockStart));
}

namespace {

// The instance with which a mesh shares its buffers: the top one of its group; none: the pools of all.
Instance* GetBufferOwner(const Mesh& mesh) {
    Instance* instance = mesh.instance;
    if (!instance) return nullptr;
    if (instance->flags & Instance::sharedBuffers) return instance;
    // An instance with neither parent nor children has nobody to share with, so its meshes use the
    // common pools.
    const bool grouped = instance->parent || !instance->children.empty();
    return mesh.IsMoveable() && grouped ? mesh.GetTopInstance() : nullptr;
}

void DropReference(VertexBuffer*& buffer) {
    // Gives back one reference and releases the buffer with the last one. The caller's pointer is
    // cleared in any case, so it can't be dropped twice.
    if (buffer && --buffer->references <= 0) renderDevice->ReleaseVertexBuffer(buffer);
    buffer = nullptr;
}
void DropReference(IndexBuffer*& buffer) {
    if (buffer && --buffer->references <= 0) renderDevice->ReleaseIndexBuffer(buffer);
    buffer = nullptr;
}

}  // namespace

// Fills whichever of vertices and indices is not ready, and points the mesh's parts at the result.
// Without a device it reports success.
bool RenderDevice::CreateMeshBuffers(Mesh& mesh) {
    if (!drawing) return true;
    constexpr uint32_t ready = Mesh::verticesReady | Mesh::indicesReady;
    // Unless the buffers were prepared, the ready flags can't be relied on; clearing them makes
    // both halves be written again, into existing buffers where there are some.
    if (!(mesh.flags & Mesh::buffersPrepared)) mesh.flags &= ~ready;
    if ((mesh.flags & ready) == ready) return true;
    if (IsDeviceLost() || mesh.vertices.empty() || mesh.indices.empty()) return false;
    Instance* owner = GetBufferOwner(mesh);
    const uint32_t options = owner ? uint32_t(poolOfKey) : 0;
    const int vertexCount = int(mesh.vertices.size()), indexCount = int(mesh.indices.size());

    // A deformable mesh gets indices only; CreateMeshPartBuffers can give its parts vertices that
    // change.
    if (!(mesh.flags & (Mesh::deformable | Mesh::verticesReady))) {
        if (!mesh.vertexBuffer) {
            // For an owner the size covers its whole group, so that the other meshes find room in
            // the same buffer, and is never less than this mesh needs.
            const int size =
                owner ? std::max(owner->GetGroupVertexCount(), vertexCount) : pools->staticVertexSize;
            const VertexRange range =
                AllocStaticVertices(nullptr, size, vertexCount, standardVertices, owner, options);
            if (!range) return false;
            mesh.vertexBuffer = range.buffer, mesh.baseVertex = range.first;
        } else if (!(mesh.vertexBuffer->flags & lockedBuffer)) {
            LockVertexBuffer(*mesh.vertexBuffer, mesh.baseVertex, vertexCount, standardVertices);
        }
        // Both ways above lead here with the range locked, which WriteVertices requires.
        WriteVertices(mesh.vertices.data(), 0, *mesh.vertexBuffer, vertexCount, mesh.baseVertex);
        UnlockVertexBuffer(*mesh.vertexBuffer);
        // A part's place counts from the mesh's: with the mesh at 1000 and firstVertex 40 it is
        // 1040. These pointers are borrowed and take no reference, so ownVertexBuffer stays unset.
        for (MeshPart& part : mesh.parts)
            part.vertexBuffer = mesh.vertexBuffer, part.baseVertex = mesh.baseVertex + part.firstVertex;
    }
    if (!(mesh.flags & Mesh::indicesReady)) {
        if (!mesh.indexBuffer) {
            const int size = owner ? std::max(owner->groupIndices, indexCount) : pools->staticIndexSize;
            const IndexRange range = AllocStaticIndices(nullptr, size, indexCount, owner, options);
            // The vertices made above are kept, but not marked ready, so the next call locks and
            // fills that same range again.
            if (!range) return false;
            mesh.indexBuffer = range.buffer, mesh.baseIndex = range.first;
        } else if (!(mesh.indexBuffer->flags & lockedBuffer)) {
            LockIndexBuffer(*mesh.indexBuffer, mesh.baseIndex, indexCount);
        }
        WriteIndices(mesh.indices.data(), *mesh.indexBuffer, indexCount, mesh.baseIndex);
        UnlockIndexBuffer(*mesh.indexBuffer);
        for (MeshPart& part : mesh.parts)
            part.indexBuffer = mesh.indexBuffer, part.startIndex = mesh.baseIndex + part.firstIndex;
    }
    // Both flags are set for a deformable mesh too, so later calls return early until the buffers
    // are released.
    mesh.flags |= ready | Mesh::buffersPrepared;
    ++statistics.buffersMade;
    return true;
}

// Has two ways: without refillDynamic a part gets static buffers once; with it, each call writes
// the vertices to a new dynamic range.
bool RenderDevice::CreateMeshPartBuffers(MeshPart& part, uint32_t options) {
    if (!drawing) return true;
    if (IsDeviceLost() || !part.mesh) return false;
    const MeshVertex* vertices = part.mesh->vertices.data() + part.firstVertex;
    const uint16_t* indices = part.mesh->indices.data() + part.firstIndex;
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
        // A part that has a buffer is done; its static vertices are not written again.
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
    // Vertices that change with every draw.
    const auto reserve = [&] {
        // The size is raised to fit a part larger than the usual dynamic buffer.
        return AllocDynamicVertices(nullptr, std::max(pools->dynamicVertexSize, part.vertexCount),
                                    part.vertexCount, standardVertices);
    };
    VertexRange range = reserve();
    if (!range) {
        // Makes room once by evicting textures other than render targets; if that doesn't help,
        // the part fails.
        EvictTextures(false);
        range = reserve();
        if (!range) return false;
    }
    // References change hands only when the range lies in another buffer. Refilling within the
    // same one leaves the count alone.
    if (range.buffer != part.vertexBuffer) {
        // Only a counted pointer may be dropped: one borrowed from the mesh took no reference, and
        // dropping it would release a buffer still in use.
        if (part.flags & MeshPart::ownVertexBuffer) DropReference(part.vertexBuffer);
        part.vertexBuffer = range.buffer;
        part.flags |= MeshPart::ownVertexBuffer;
        ++range.buffer->references;
    }
    part.baseVertex = range.first;
    WriteVertices(vertices, 0, *range.buffer, part.vertexCount, range.first);
    UnlockVertexBuffer(*range.buffer);
    ++statistics.buffersMade;
    // Indices don't change with the vertices, so they are filled the first time and then kept.
    return part.indexBuffer || fillIndices();
}

void RenderDevice::ReleaseMeshBuffers(Mesh& mesh) {
    if (drawing) {
        // The parts' own references go first, while their pointers and flags still tell which ones
        // were counted.
        for (MeshPart& part : mesh.parts)
            if (part.flags & MeshPart::ownVertexBuffer) DropReference(part.vertexBuffer);
        DropReference(mesh.vertexBuffer);
        DropReference(mesh.indexBuffer);
    }
    // Runs without a device too, so that no pointer to a buffer is left in the mesh.
    mesh.vertexBuffer = nullptr, mesh.indexBuffer = nullptr;
    for (MeshPart& part : mesh.parts) {
        part.vertexBuffer = nullptr, part.indexBuffer = nullptr;
        part.flags &= ~uint32_t(MeshPart::ownVertexBuffer);
    }
    mesh.flags &= ~uint32_t(Mesh::verticesReady | Mesh::indicesReady | Mesh::buffersPrepared);
}

void RenderDevice::ReleasePolygonBuffers() {
    if (!drawing) return;
    for (const auto& polygon : GetPolygons()) polygon->ReleaseDeviceBuffer();
}

// --- the monitor ----------------------------------------------------------------------------------

void RenderDevice::SetMemoryMonitor(bool on, bool asBar) {
    if (drawing) monitor.on = on, monitor.asBar = asBar;
}
void RenderDevice::SetMemoryMonitorPosition(float x, float y) {
    if (!drawing) return;
    monitor.x = x, monitor.y = y;
    LayoutMemoryMonitor();
}

void RenderDevice::LayoutMemoryMonitor() {
    if (!drawing) return;
    const float width = float(backBufferWidth), height = float(backBufferHeight);
    const auto place = [&](float x, float y, float w, float h) {
        // Places and sizes are fractions of the back buffer: x 0.5 and w 0.25 on a width of 1000
        // give left 500 and right 750.
        const int left = int(x * width), top = int(y * height);
        return platform::Rect{left, top, left + int(w * width), top + int(h * height)};
    };
    constexpr float border = 0.002f;
    monitor.background = place(monitor.x, monitor.y, 0.0834f, 0.02f);
    monitor.textX = monitor.background.left, monitor.textY = monitor.background.top;
    // The bar begins as wide as its frame; UpdateMemoryMonitor then moves its right edge only.
    monitor.frame = monitor.bar = place(monitor.x + border, monitor.y + border, 0.08f, 0.01f);
    monitor.marker = place(monitor.x + border, monitor.y + 0.0128f, 0.08f, 0.004f);
}

// Does two jobs: it lowers the detail of textures when memory keeps running out, even with the
// monitor off, and then draws the monitor if it is on.
void RenderDevice::UpdateMemoryMonitor() {
    if (!drawing) return;
    constexpr int mostEvictions = 2, mostShift = 2;
    if (statistics.fullEvictions > mostEvictions && !IsDeviceLost()) {
        // Memory runs out again and again: do with less detail.
        if (detailShift < mostShift) {
            // Raised before the release, so that the images made afterwards are already the
            // smaller ones.
            ++detailShift;
            ReleaseVideoResources(
                {.renderTargets = true, .particleSystems = false, .core = false, .backBuffer = false});
            RestoreVideoResources();
        }
        // Starts a new count even when the detail can't go lower, so the test above waits for
        // three more full evictions.
        statistics = {};
    }
    if (!monitor.on) return;
    const int64_t available = GetAvailableTextureMemory();
    // Capped because it picks one of three colours, while SetTextureDetailShift allows larger
    // shifts.
    const int shortage = std::min(detailShift, mostShift);
    if (monitor.asBar) {
        constexpr uint32_t colors[] = {0x00FF00, 0xFFFF00, 0xFF0000};
        constexpr uint32_t unknown = 0x888888, white = 0xFFFFFF, red = 0xFF0000;
        const uint64_t all = currentDriver ? currentDriver->textureMemory : 0;
        // 2 stands for an unknown total. Any share above 1 gives the grey colour, and is then cut
        // to 1 to keep the bar inside its frame.
        double share = all ? double(available) / double(all) : 2;
        const uint32_t color = share > 1 ? unknown : colors[shortage];
        share = std::min(share, 1.0);
        // 0.08 is the frame's width too, so a full share fills it. Half of the memory on a back
        // buffer 1600 wide gives a bar of 64 pixels.
        monitor.bar.right = monitor.bar.left + int(share * 0.08 * backBufferWidth);
        // Drawn from back to front, as each rectangle covers part of the one before.
        Clear(0, &monitor.background);
        Clear(white, &monitor.frame);
        Clear(color, &monitor.bar);
        // The marker shows that video textures were made since the last update of the bar, which
        // is why the count is cleared next.
        if (statistics.videoTexturesMade > 0) Clear(red, &monitor.marker);
        statistics.videoTexturesMade = 0;
        return;
    }
    constexpr int size = 8, weight = 400;
    constexpr uint32_t textColors[] = {0xFFFFFFFF, 0xFFFFFF00, 0xFFFF0000};
    // Loaded at first use and then kept; after a failure the next update tries again.
    if (!monitorFont) monitorFont = LoadFont("Arial", "MemoryMonitor", size, weight, textColors[0], 0, 0);
    if (!monitorFont) return;
    monitorFont->SetColor(textColors[shortage]);
    monitorFont->DrawText(FormatMemoryMonitor(available, statistics), monitor.textX, monitor.textY,
                          backBuffer);
}

std::string RenderDevice::FormatMemoryMonitor(int64_t bytes, const Statistics& counts) {
    // Picks three digits of the number: for 1234567 and a unit of 1000 it gives 1234 % 1000 = 234.
    const auto group = [&](int64_t unit) { return unsigned(bytes / unit % 1000); };
    const std::string figures = FormatText(".%d.%d.%d.%d", counts.fullEvictions, counts.uploads,
                                           counts.buffersMade, counts.videoTexturesMade);
    constexpr int64_t thousand = 1000, million = 1000000, billion = 1000000000;
    // The fourth group appears only from a billion up. Below that, zeros fill three groups, so
    // 1234567 becomes 001,234,567, followed by the counts.
    if (bytes >= billion)
        return FormatText("%3u,%3.3u,%3.3u,%3.3u", unsigned(bytes / billion), group(million), group(thousand),
                          group(1)) +
               figures;
    return FormatText("%3.3u,%3.3u,%3.3u", group(million), group(thousand), group(1)) + figures;
}
