/*
 * Keeps the list that owns the polygons, edits their vertices in ordinary memory and draws them
 * layer by layer. CreatePolygon gives each polygon a first layer, and the vertex setters then grow
 * and fill the array of its type. Draw runs through the enabled layers; for each one it calls the
 * callback, sets target and viewport, copies the vertices into a dynamic buffer and issues the
 * triangles. Since the copy is made anew for each layer, a callback can still change the vertices.
 * The device and the default view are shared with other drawing, so their state is put back after
 * the layers.
 */
#include "render/polygon.h"

#include "foundation/text.h"
#include "render/renderdevice.h"
#include "scene/material.h"
#include "scene/view.h"

namespace {

// Made at the first call, so it is ready even for code that runs during static initialisation. The
// unique_ptr elements keep each polygon at its address when the vector grows, which the raw
// pointers given to callers rely on.
std::vector<std::unique_ptr<Polygon>>& GetPolygonList() {
    static std::vector<std::unique_ptr<Polygon>> polygons;
    return polygons;
}

// The message goes through "%s" so that a percent sign in it is not read as a format. The constant
// result lets callers report and leave in one statement.
int Fail(const char* message) {
    SetEngineError(-1, "%s", message);
    return -1;
}

}  // namespace

Polygon::~Polygon() = default;

const std::vector<std::unique_ptr<Polygon>>& GetPolygons() { return GetPolygonList(); }

// The result is a borrowed pointer: the list stays the owner, and DestroyPolygon ends the
// polygon's life.
Polygon* CreatePolygon(Polygon::Type type, Texture* texture, uint32_t blendFlags, uint32_t textureFlags,
                       std::string_view name) {
    auto polygon = std::make_unique<Polygon>();
    polygon->Setup(type, texture, blendFlags, textureFlags, name);
    return GetPolygonList().emplace_back(std::move(polygon)).get();
}

int DestroyPolygon(Polygon* polygon) {
    if (!polygon) return Fail("Invalid pointer for DestroyPolygon");
    // The pointer is only compared, not followed, so one that is no longer in the list does no
    // harm and gives 0, while null gives -1.
    const auto found = std::find_if(GetPolygonList().begin(), GetPolygonList().end(),
                                    [&](const auto& one) { return one.get() == polygon; });
    if (found == GetPolygonList().end()) return 0;
    // Ownership moves to a local first, so the entry can leave the list while the polygon lives on
    // until the return.
    const std::unique_ptr<Polygon> owned = std::move(*found);
    GetPolygonList().erase(found);
    // Has to come before Release, which clears the layers without handing their shaders back to
    // the device.
    owned->RemoveAllLayers();
    owned->Release();
    return 0;
}

// Meant for a new polygon: the layer added here must become number 0, as the last line writes the
// flags of its first slot. That slot exists even without a texture, because MakeLayer makes one in
// any case.
void Polygon::Setup(Type newType, Texture* texture, uint32_t newBlendFlags, uint32_t textureFlags,
                    std::string_view name) {
    constexpr int firstCapacity = 4;
    const std::string layerName =
        name.empty() ? FormatText("PolyShade%.2d", GetLayerCount()) : std::string(name);
    AddLayer(layerName, nullptr, texture, nullptr, 0);
    if (newType != noVertices) {
        AllocateVertices(newType, firstCapacity);
        const char* const shaderName = newType == world ? "L0NOLIGHTING" : PolygonLayer::screenShader;
        SetLayerShaderByName(renderDevice->FindShader(shaderName, true), layerName);
    }
    // For a world polygon the call above has set ownShader, as its default is not the screen
    // shader. A default does not count as the polygon's own, so the flag is cleared again.
    flags &= ~uint32_t(ownShader);
    blendFlags = newBlendFlags;
    layers[0]->slots[0].flags = textureFlags;
}

// --- vertices -------------------------------------------------------------------------------------------

int Polygon::GetCapacity() const { return int(type == world ? worldVertices.size() : screenVertices.size()); }

// Only one of the two arrays keeps a size; the other is emptied, and all earlier vertices are
// lost. The count of used vertices is not raised to `count`, just cut down to it: 6 used and a new
// size of 4 leave 4. Any other type changes nothing and still gives 0.
int Polygon::AllocateVertices(Type newType, int count) {
    if (newType != screen && newType != world) return 0;
    type = newType;
    screenVertices.assign(size_t(newType == screen ? std::max(count, 0) : 0), {});
    worldVertices.assign(size_t(newType == world ? std::max(count, 0) : 0), {});
    used = std::min(used, GetCapacity());
    start = std::min(start, GetCapacity());
    return 0;
}

template <class Vertex>
int Polygon::GrowTo(std::vector<Vertex>& vertices, int n) {
    if (n < 0) return Fail("Polygon vertex index out of range");
    // The used count at least doubles when the index lies beyond it. Filling 0 to 3 in order gives
    // 2, 2, 4, 4, which suits a quad, but index 4 then gives 8. Whoever wants exactly 5 vertices
    // drawn calls SetVertexCount(5) after the last one.
    if (n >= used) used = std::max(used == 0 ? 2 : 2 * used, n + 1);
    // May move the array, so a pointer from GetScreenVertex must not be kept across a call that
    // sets a vertex.
    if (used > int(vertices.size())) vertices.resize(size_t(used));
    flags |= changed;
    return 0;
}

int Polygon::SetScreenVertexUVW(int n, float x, float y, float z, float u, float v, float w, uint32_t color) {
    if (type != screen) return Fail("Wrong vertex type -  should be screen vertex");
    if (GrowTo(screenVertices, n) != 0) return -1;
    ScreenVertex& vertex = screenVertices[size_t(n)];
    // An rhw of 1 marks the position as already being in screen space, without perspective.
    vertex.x = x, vertex.y = y, vertex.z = z, vertex.rhw = 1;
    vertex.color = color;
    vertex.uvw[0][0] = u, vertex.uvw[0][1] = v, vertex.uvw[0][2] = w;
    return 0;
}

int Polygon::SetWorldVertex(int n, float x, float y, float z, float u, float v, uint32_t color) {
    if (type != world) return Fail("Wrong vertex type -  should be world vertex");
    if (GrowTo(worldVertices, n) != 0) return -1;
    WorldVertex& vertex = worldVertices[size_t(n)];
    vertex.position = {x, y, z};
    vertex.color = color;
    vertex.uv[0][0] = u, vertex.uv[0][1] = v;
    return 0;
}

const ScreenVertex* Polygon::GetScreenVertex(int n) const {
    if (type != screen) {
        Fail("Wrong vertex type -  should be screen vertex");
        return nullptr;
    }
    if (n < 0 || n >= GetCapacity()) {
        Fail("Polygon vertex index out of range");
        return nullptr;
    }
    return &screenVertices[size_t(n)];
}

int Polygon::SetColor(uint32_t color) {
    // Reaches only the used vertices; those added later keep the colour they are given then.
    for (int i = 0; i < used; ++i)
        (type == world ? worldVertices[size_t(i)].color : screenVertices[size_t(i)].color) = color;
    flags |= changed;
    return 0;
}

int Polygon::SetVertexCount(int n) {
    // A count equal to the capacity is allowed, as it is one past the last index. This call never
    // enlarges the array.
    if (n < 0 || n > GetCapacity()) return Fail("Too many verts specified.");
    used = n;
    return 0;
}

int Polygon::SetStartVertex(int n) {
    if (n < 0 || n > GetCapacity()) return Fail("Invalid start vert specified.");
    start = n;
    return 0;
}

// Copies the used vertices to the device and holds one reference to the buffer that took them. An
// earlier buffer is given up first, so after a failure or on a null device there is none, and
// DrawLayer can test for that.
int Polygon::UploadVertices() {
    if (used <= 0 || type == noVertices) return 0;
    if (buffer) --buffer->references;
    buffer = nullptr;
    constexpr int poolSize = 2048;
    // The used count runs from the start vertex, cut off at the end of the array. With 6 used and
    // room for 8, a start of 2 uploads 6 vertices and a start of 4 uploads 4.
    bufferCount = std::min(used, GetCapacity() - start);
    const uint32_t kind = type == world ? VertexKind::worldVertices : VertexKind::screenVertices;
    if (renderDevice->flags & nullDevice || bufferCount <= 0) return 0;
    const VertexRange range = renderDevice->AllocDynamicVertices(nullptr, poolSize, bufferCount, kind);
    if (!range) return -1;
    buffer = range.buffer;
    bufferStart = range.first;
    ++buffer->references;
    // `data` points to the first locked vertex, not to the start of the buffer. If the lock starts
    // at 96 and the range at 100, the copy begins 4 strides in.
    uint8_t* const target =
        buffer->data + size_t(range.first - buffer->lockStart) * size_t(GetVertexStride(VertexKind(kind)));
    if (type == world)
        std::memcpy(target, &worldVertices[size_t(start)], size_t(bufferCount) * sizeof(WorldVertex));
    else
        std::memcpy(target, &screenVertices[size_t(start)], size_t(bufferCount) * sizeof(ScreenVertex));
    renderDevice->UnlockVertexBuffer(*buffer);
    return 0;
}

// The vertices themselves stay in ordinary memory, so the next draw can upload them into a new
// buffer, for example after a device reset.
void Polygon::ReleaseDeviceBuffer() {
    if (!buffer) return;
    if (--buffer->references <= 0) renderDevice->ReleaseVertexBuffer(buffer);
    buffer = nullptr;
    flags |= changed;
}

void Polygon::Release() {
    screenVertices.clear();
    worldVertices.clear();
    used = start = 0;
    ReleaseDeviceBuffer();
    layers.clear();
}

// --- drawing --------------------------------------------------------------------------------------------

int Polygon::Draw(Texture* target, View* view, uint32_t drawFlags) {
    // This -1 sets no engine error, and the scene is not begun.
    if (used <= 0) return -1;
    renderDevice->BeginScene();
    bool drawn = false;
    for (int i = 0; i < GetLayerCount(); ++i) {
        PolygonLayer* const layer = layers[size_t(i)].get();
        if (!layer || !layer->enabled) continue;
        currentLayer = i;
        currentView = view;
        // May change vertices and slots, as both are read later, but must not remove its own
        // layer, which is still used below.
        if (layer->before) layer->before(*this);
        // Overwrites the parameters, so the layers after this one also draw into the view's target
        // and get no view. It follows the callback, which can thus still choose that target.
        if (view && drawFlags & intoViewTarget) {
            target = view->renderTarget;
            view = nullptr;
        }
        if (DrawLayer(*layer, target, view, drawFlags) != 0) return -1;
        drawn = true;
    }
    // DrawLayer points the default view at the target of each layer; this leads it back to the
    // active colour target for whatever is drawn next.
    if (drawn) {
        GetDefaultView().SetRenderTarget(renderDevice->GetActiveColorTarget());
        GetDefaultView().Activate(View::activateConstants | View::activateTarget | View::activateViewport);
    }
    return 0;
}

int Polygon::DrawLayer(PolygonLayer& layer, Texture* target, View* view, uint32_t drawFlags) {
    if (layer.target) target = layer.target;
    View& defaultView = GetDefaultView();
    // Read before the flag is dropped below, because the clear further down still needs to know
    // whether it is limited to the rectangle.
    const bool pending = layer.flags & PolygonLayer::viewportPending;
    const auto& [x0, y0, x1, y1] = layer.viewport;
    const platform::Rect rect{x0, y0, x1, y1};
    if (pending || target != renderDevice->GetRenderTarget()) {
        constexpr uint32_t bits = View::activateConstants | View::activateOrthographic |
                                  View::activateTarget | View::activateProjection;
        defaultView.SetRenderTarget(target ? target : renderDevice->GetActiveColorTarget());
        // With a viewport of its own the layer leaves out the view's, which would cover the whole
        // target. The corners become origin and size: 10, 20, 110, 70 gives 100 by 50 pixels at
        // 10, 20.
        defaultView.Activate(pending ? bits : bits | View::activateViewport);
        if (pending) renderDevice->SetViewport(float(x0), float(y0), float(x1 - x0), float(y1 - y0));
        layer.flags &= ~uint32_t(PolygonLayer::viewportPending);
    } else {
        defaultView.Activate(View::activateConstants);
    }
    if (drawFlags & clearTargets || layer.flags & PolygonLayer::clearTarget)
        renderDevice->Clear(0, pending ? &rect : nullptr);
    // Has to precede the upload, since it moves the vertices that are about to be copied.
    if (layer.flags & PolygonLayer::coverTarget)
        CoverTarget(target ? target : renderDevice->GetActiveColorTarget());
    if (UploadVertices() != 0) return -1;
    if (!buffer) return 0;  // a device that never draws

    // The shader is stored in the layer, so later draws skip this search. It is set by name, which
    // is why names should be unique within a polygon.
    if (!layer.shader && type != noVertices) {
        const char* const shaderName = type == world ? "L2NOLIGHTING" : PolygonLayer::screenShader;
        SetLayerShaderByName(renderDevice->FindShader(shaderName, true), layer.name);
    }
    if (type == world) SetWorldConstants(view);
    std::array<Texture*, PixelShader::maxStages> textures;
    std::array<uint32_t, PixelShader::maxStages> textureFlags;
    // Slots beyond the number of stages are ignored. The arrays are not initialised past `count`,
    // so the spans below must not reach further.
    const size_t count = std::min(layer.slots.size(), textures.size());
    for (size_t i = 0; i < count; ++i)
        textures[i] = layer.slots[i].texture, textureFlags[i] = layer.slots[i].flags;

    constexpr uint32_t weakAlpha = 3;
    RenderDevice::TriangleDraw draw;
    draw.buffer = buffer;
    draw.firstVertex = bufferStart;
    draw.vertexCount = bufferCount;
    draw.shader = layer.shader;
    draw.blendFlags =
        layer.blendOptions & PolygonLayer::alphaBlending ? blendFlags | alphaBlended : blendFlags;
    draw.alphaReference = weakAlpha;
    draw.fanCount = flags & triangleList ? 0 : 2;
    // Alpha blending, asked for by the polygon or by the layer, overrides the layer's pair of
    // factors. The pair counts only for draws without it.
    const uint32_t blend =
        draw.blendFlags & alphaBlended
            ? RenderDevice::translucentBlend
            : RenderDevice::BlendWord(uint32_t(layer.sourceBlend), uint32_t(layer.destinationBlend));
    renderDevice->SetCullMode(platform::CullMode(cullMode));
    // A layer without any texture draws with its colours alone.
    const bool textured = count > 1 || (count == 1 && textures[0]);
    renderDevice->DrawIndexedTriangles(draw, std::span(textures).first(textured ? count : 0),
                                       std::span(textureFlags).first(textured ? count : 0), blend);
    if (layer.after) layer.after(*this);
    // Comes after the callback, which still runs with the polygon's own cull mode.
    renderDevice->SetCullMode(platform::cullClockwise);
    return 0;
}

void Polygon::CoverTarget(const Texture* target) {
    // The corners are written in the order top left, bottom left, bottom right, top right, so the
    // caller's four vertices must have texture coordinates in that order too.
    if (!target || type != screen || used != 4) return;
    // The half pixel makes the edges of the quad fall between pixel centres, which Direct3D 9 puts
    // at whole numbers. A target of 640 by 480 gets a quad from -0.5 to 639.5 and 479.5, so texels
    // meet pixels one to one.
    const float right = float(target->width) - 0.5f, bottom = float(target->height) - 0.5f;
    const float corners[4][2] = {{-0.5f, -0.5f}, {-0.5f, bottom}, {right, bottom}, {right, -0.5f}};
    for (size_t i = 0; i < 4; ++i) screenVertices[i].x = corners[i][0], screenVertices[i].y = corners[i][1];
}

void Polygon::SetWorldConstants(const View* view) {
    EngineTransform transform;
    transform.SetPosition(position);
    transform.SetAngles(angles);
    transform.SetScale(scale);
    transform.ApplyScale();
    // A copy, because the world matrix is also needed alone, for the transform and for constants 4
    // to 7. Without a view, constants 0 to 3 hold the world matrix as well.
    Matrix44 combined = transform.matrix;
    if (view) combined.PostMultiply(view->viewProjection);
    constexpr float down[] = {0, -1, 0, 0};
    // The transforms are for shaders without a vertex function, the constants for those with one.
    renderDevice->SetTransform(platform::TransformKind::world, transform.matrix);
    renderDevice->SetTransform(platform::TransformKind::view, view ? view->transform.matrix : Matrix44());
    renderDevice->SetTransform(platform::TransformKind::projection, view ? view->projection : Matrix44());
    // The last argument counts registers of four floats: two matrices fill 0 to 7, and the vector
    // follows at 8.
    SetVertexShaderConstants(0, combined.Data(), 4);
    SetVertexShaderConstants(4, transform.matrix.Data(), 4);
    SetVertexShaderConstants(8, down, 1);
    const Color4 color1 = ComputeLightColor1(nullptr, nullptr, nullptr);
    const Color4 color2 = ComputeLightColor2(nullptr, nullptr, nullptr);
    const Color4 color3 = ComputeLightColor3(nullptr, nullptr, nullptr);
    SetPixelShaderConstants(0, &color1.r, 1);
    SetPixelShaderConstants(1, &color2.r, 1);
    SetPixelShaderConstants(2, down, 1);
    SetPixelShaderConstants(3, &color3.r, 1);
}
