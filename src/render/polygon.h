// Small runs of vertices drawn through a stack of layers: overlay quads, full-screen passes and chains of
// them, each layer with its own shader, textures and target.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/engineerror.h"
#include "foundation/vector.h"
#include "render/buffers.h"

class Polygon;
class Shader;
class Texture;
class View;

struct PolygonLayer {
    enum Flags : uint32_t {
        viewportPending = 2,  // applied by the next draw
        clearTarget = 4,
        coverTarget = 8,  // a quad of screen vertices takes the target's size before each draw
    };
    static constexpr size_t maxNameLength = 31;
    static constexpr const char* screenShader = "L2SCREENT0";  // of screen polygons without one of their own
    static constexpr uint32_t alphaBlending = 0x800;           // a bit of `blendOptions`
    using Callback = std::function<void(Polygon&)>;
    struct Slot {  // a texture; slots stand in the order of the stages
        Texture* texture = nullptr;
        std::string name;    // finds the texture again after a device reset
        uint32_t flags = 0;  // given to the device with the texture
    };

    uint32_t flags = 0;
    std::string name;
    bool enabled = true;
    uint32_t blendOptions = 256;
    int sourceBlend = 2, destinationBlend = 1;  // one, zero
    std::vector<Slot> slots;
    std::string targetName;
    Texture* target = nullptr;         // none: the target given to the draw
    std::array<int, 4> viewport = {};  // x0, y0, x1, y1 in pixels
    Shader* shader = nullptr;          // none: a default at the first draw
    Callback before, after;
};

class Polygon : public EngineObject {
  public:
    enum Type { noVertices = 0, screen = 1, world = 2 };
    enum Flags : uint32_t {
        triangleList = 1,  // a list of triangles, not a fan of two
        ownShader = 2,     // the last shader set on a layer was not "L2SCREENT0"
        changed = 0x200,
    };
    enum DrawFlags : uint32_t { clearTargets = 4, intoViewTarget = 0x10 };
    static constexpr uint32_t alphaBlended = 0x20;  // a bit of `blendFlags`
    static constexpr uint32_t clampedTexture = 0xC00;

    ~Polygon() override;

    uint32_t flags = 0;
    View* currentView = nullptr;  // of the layer that is drawn, for its callbacks
    int currentLayer = 0;
    uint32_t blendFlags = 0;
    int cullMode = 2;
    Vec3 position, angles, scale{1, 1, 1};  // of world polygons

    // --- vertices: 0, or -1 with the engine error set -------------------------------------------------
    int AllocateVertices(Type newType, int count);
    int SetScreenVertex(int n, float x, float y, float z, float u, float v, uint32_t color) {
        return SetScreenVertexUVW(n, x, y, z, u, v, 0, color);
    }
    int SetScreenVertexUVW(int n, float x, float y, float z, float u, float v, float w, uint32_t color);
    int SetWorldVertex(int n, float x, float y, float z, float u, float v, uint32_t color);
    const ScreenVertex* GetScreenVertex(int n) const;  // none with the engine error set
    int SetColor(uint32_t color);
    void ResetVertexCount() { used = 0; }
    int SetVertexCount(int n);
    int SetStartVertex(int n);
    int UploadVertices();
    void ReleaseDeviceBuffer();
    void Release();
    Type GetType() const { return type; }
    int GetVertexCount() const { return used; }
    int GetCapacity() const;

    // --- layers -----------------------------------------------------------------------------------------
    // An unknown name stands for the first layer, except in FindLayer, ShowLayer and HideLayer.
    PolygonLayer* FindLayer(std::string_view name);
    PolygonLayer* GetLayer(int n);
    int GetLayerCount() const { return int(layers.size()); }
    // AddLayer and SetLayer insert or replace a layer, or append it for index -1, and give the number of
    // layers. SetLayer adds a reference to the shader, AddLayer takes over the caller's.
    int AddLayer(std::string_view name, Shader* shader, Texture* texture, Texture* target,
                 uint32_t layerFlags, int index = -1);
    int SetLayer(std::string_view name, Shader* shader, Texture* texture, Texture* target,
                 uint32_t layerFlags, int index = -1);
    void RemoveAllLayers();
    void ShowLayer(std::string_view name);
    void HideLayer(std::string_view name);
    void SetLayerShader(Shader* shader, int n);  // adds no reference to it
    int SetLayerShaderByName(Shader* shader, std::string_view name);
    int SetLayerFrameTexture(Texture* texture, int slot, int n);
    int SetLayerFrameTextureByName(Texture* texture, int slot, std::string_view name);
    Texture* GetLayerTexture(int slot, int n);
    int SetLayerTextureFlagByName(uint32_t value, int slot, std::string_view name);
    int SetLayerTarget(Texture* texture, std::string_view name);
    int SetLayerViewport(int x0, int y0, int x1, int y1, std::string_view name);
    int SetLayerViewportByIndex(int x0, int y0, int x1, int y1, int n);
    void SetLayerCallback(PolygonLayer::Callback callback, std::string_view name);
    int ResolveTextures(int n = -1);  // -1: of every layer
    int ResolveTargets(int n = -1);

    [[nodiscard]] int Draw(Texture* target, View* view, uint32_t drawFlags = 0);

  private:
    friend Polygon* CreatePolygon(Polygon::Type, Texture*, uint32_t, uint32_t, std::string_view);
    void Setup(Type newType, Texture* texture, uint32_t newBlendFlags, uint32_t textureFlags,
               std::string_view name);
    PolygonLayer* FindLayerOrFirst(std::string_view name);
    std::unique_ptr<PolygonLayer> MakeLayer(std::string_view name, Shader* shader, Texture* texture,
                                            Texture* target, uint32_t layerFlags);
    void NoteShader(const Shader* shader);
    template <class Vertex>
    int GrowTo(std::vector<Vertex>& vertices, int n);
    void CoverTarget(const Texture* target);
    void SetWorldConstants(const View* view);
    int DrawLayer(PolygonLayer& layer, Texture* target, View* view, uint32_t drawFlags);

    Type type = noVertices;
    int used = 0, start = 0;
    std::vector<ScreenVertex> screenVertices;  // empty unless the type is `screen`
    std::vector<WorldVertex> worldVertices;
    VertexBuffer* buffer = nullptr;  // holds the last upload, from vertex `bufferStart` on
    int bufferStart = 0, bufferCount = 0;
    std::vector<std::unique_ptr<PolygonLayer>> layers;
};

// Makes a polygon with one layer, which is called "PolyShade00" when no name is given.
[[nodiscard]] Polygon* CreatePolygon(Polygon::Type type, Texture* texture, uint32_t blendFlags = 0,
                                     uint32_t textureFlags = 0, std::string_view name = {});
int DestroyPolygon(Polygon* polygon);
const std::vector<std::unique_ptr<Polygon>>& GetPolygons();
