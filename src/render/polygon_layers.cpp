// The layers of a polygon: each draws it with a shader and textures of its own.
#include "foundation/text.h"
#include "render/polygon.h"
#include "render/renderdevice.h"

// The wanted name is cut to 31 characters like the stored ones, so a name of 40 still finds its
// layer. Two names that differ only after that count as the same. Empty places in the list are
// passed over.
PolygonLayer* Polygon::FindLayer(std::string_view name) {
    if (name.empty()) return nullptr;
    for (const auto& layer : layers)
        if (layer && TextEqualNoCase(layer->name, name.substr(0, PolygonLayer::maxNameLength)))
            return layer.get();
    return nullptr;
}

PolygonLayer* Polygon::FindLayerOrFirst(std::string_view name) {
    PolygonLayer* const layer = FindLayer(name);
    return layer ? layer : GetLayer(0);
}

// Layer n. Of several layers with the same name, it is always the first.
PolygonLayer* Polygon::GetLayer(int n) {
    PolygonLayer* const layer = n >= 0 && n < GetLayerCount() ? layers[size_t(n)].get() : nullptr;
    PolygonLayer* const first = layer ? FindLayer(layer->name) : nullptr;
    // A layer with an empty name can't be found by FindLayer, so it stands for itself.
    return first ? first : layer;
}

// Makes one slot even without a texture, which Setup relies on. The names of texture and target
// are copied because the pointers are looked up again after a device reset. The shader's
// references are left to the caller.
std::unique_ptr<PolygonLayer> Polygon::MakeLayer(std::string_view name, Shader* shader, Texture* texture,
                                                 Texture* target, uint32_t layerFlags) {
    auto layer = std::make_unique<PolygonLayer>();
    layer->flags = layerFlags;
    layer->name = name.substr(0, PolygonLayer::maxNameLength);
    layer->shader = shader;
    layer->slots.push_back({texture, texture ? texture->name : "", clampedTexture});
    layer->target = target;
    layer->targetName = target ? target->name : "";
    return layer;
}

int Polygon::AddLayer(std::string_view name, Shader* shader, Texture* texture, Texture* target,
                      uint32_t layerFlags, int index) {
    // An index past the end is cut to an append: 9 with two layers gives place 2. Layers from that
    // place on move up by one.
    const int place = index < 0 ? GetLayerCount() : std::min(index, GetLayerCount());
    layers.insert(layers.begin() + place, MakeLayer(name, shader, texture, target, layerFlags));
    return GetLayerCount();
}

int Polygon::SetLayer(std::string_view name, Shader* shader, Texture* texture, Texture* target,
                      uint32_t layerFlags, int index) {
    // Counted before the old layer is released, so that setting the same shader again can't drop
    // its last reference in between.
    if (shader) ++shader->references;
    auto layer = MakeLayer(name, shader, texture, target, layerFlags);
    if (index < 0) {
        layers.push_back(std::move(layer));
    } else {
        // Leaves empty places: index 3 with one layer gives a count of 4, with null at 1 and 2.
        // Loops over the layers therefore test each pointer.
        if (index >= GetLayerCount()) layers.resize(size_t(index) + 1);
        // After the swap `layer` holds the replaced one, which is destroyed on return. Pointers to
        // it from FindLayer or GetLayer end here.
        std::swap(layers[size_t(index)], layer);
        if (layer && layer->shader) renderDevice->ReleaseShader(layer->shader);
    }
    return GetLayerCount();
}

void Polygon::RemoveAllLayers() {
    for (const auto& layer : layers)
        if (layer && layer->shader) renderDevice->ReleaseShader(layer->shader);
    layers.clear();
}

void Polygon::ShowLayer(std::string_view name) {
    if (PolygonLayer* layer = FindLayer(name)) layer->enabled = true;
}
void Polygon::HideLayer(std::string_view name) {
    if (PolygonLayer* layer = FindLayer(name)) layer->enabled = false;
}

// The flag describes the whole polygon, not one layer, so the latest call decides. A null shader
// clears it.
void Polygon::NoteShader(const Shader* shader) {
    const bool own = shader && !TextEqualNoCase(shader->name, PolygonLayer::screenShader);
    flags = own ? flags | ownShader : flags & ~uint32_t(ownShader);
}

// Goes by the index alone, so it can reach the second of two layers with the same name, which
// GetLayer can't.
void Polygon::SetLayerShader(Shader* shader, int n) {
    if (n < 0 || n >= GetLayerCount()) return;
    layers[size_t(n)]->shader = shader;
    NoteShader(shader);
}

int Polygon::SetLayerShaderByName(Shader* shader, std::string_view name) {
    PolygonLayer* const layer = FindLayerOrFirst(name);
    if (!layer) return -1;
    // The new shader gains its reference before the old one loses its own; setting the same shader
    // twice leaves the count as it was.
    if (shader) ++shader->references;
    if (layer->shader) --layer->shader->references;
    layer->shader = shader;
    NoteShader(shader);
    return 0;
}

int Polygon::SetLayerFrameTexture(Texture* texture, int slot, int n) {
    const PolygonLayer* const layer = GetLayer(n);
    return layer ? SetLayerFrameTextureByName(texture, slot, layer->name) : -1;
}

int Polygon::SetLayerFrameTextureByName(Texture* texture, int slot, std::string_view name) {
    PolygonLayer* const layer = FindLayerOrFirst(name);
    if (!layer) return -1;
    if (slot < 0) slot = int(layer->slots.size());
    // Gaps are filled with slots without texture or name: slot 3 in a layer with one slot gives
    // four, with 1 and 2 empty.
    if (slot >= int(layer->slots.size())) layer->slots.resize(size_t(slot) + 1);
    // Replaces the whole slot, flags included, so SetLayerTextureFlagByName has to be called after
    // this, not before.
    layer->slots[size_t(slot)] = {texture, texture ? texture->name : "", clampedTexture};
    return 0;
}

// Reads the place directly and changes nothing; an index or slot out of range gives null, just
// like a slot without a texture.
Texture* Polygon::GetLayerTexture(int slot, int n) {
    const PolygonLayer* const layer = n >= 0 && n < GetLayerCount() ? layers[size_t(n)].get() : nullptr;
    return layer && slot >= 0 && slot < int(layer->slots.size()) ? layer->slots[size_t(slot)].texture
                                                                 : nullptr;
}

int Polygon::SetLayerTextureFlagByName(uint32_t value, int slot, std::string_view name) {
    PolygonLayer* const layer = FindLayerOrFirst(name);
    if (!layer) return -1;
    // A negative slot adds a new one that has flags but no texture.
    if (slot < 0) slot = int(layer->slots.size());
    if (slot >= int(layer->slots.size())) layer->slots.resize(size_t(slot) + 1);
    layer->slots[size_t(slot)].flags = value;
    return 0;
}

int Polygon::SetLayerTarget(Texture* texture, std::string_view name) {
    PolygonLayer* const layer = FindLayerOrFirst(name);
    if (!layer) return -1;
    layer->target = texture;
    layer->targetName = texture ? texture->name : "";
    return 0;
}

int Polygon::SetLayerViewport(int x0, int y0, int x1, int y1, std::string_view name) {
    PolygonLayer* const layer = FindLayerOrFirst(name);
    if (!layer) return -1;
    layer->viewport = {x0, y0, x1, y1};
    // Stretching the quad to the target would work against a viewport of chosen size, so the one
    // flag goes when the other comes. The device is not touched until the layer is drawn.
    layer->flags = (layer->flags & ~uint32_t(PolygonLayer::coverTarget)) | PolygonLayer::viewportPending;
    return 0;
}

int Polygon::SetLayerViewportByIndex(int x0, int y0, int x1, int y1, int n) {
    const PolygonLayer* const layer = GetLayer(n);
    return layer ? SetLayerViewport(x0, y0, x1, y1, layer->name) : -1;
}

void Polygon::SetLayerCallback(PolygonLayer::Callback callback, std::string_view name) {
    PolygonLayer* const layer = FindLayerOrFirst(name);
    // An empty callback is ignored, so this call can replace the one that runs before the layer
    // but not remove it.
    if (layer && callback) layer->before = std::move(callback);
}
