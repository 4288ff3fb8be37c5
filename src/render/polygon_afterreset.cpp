// How the layers of a polygon find their textures again after the device was lost and reset.
#include "foundation/text.h"
#include "render/polygon.h"
#include "render/renderdevice.h"

namespace {

int FindTexturesAgain(PolygonLayer* layer) {
    if (!layer) return -1;
    for (PolygonLayer::Slot& slot : layer->slots) {
        // Overwrites the old pointer even when nothing is found. An empty name may stay without a
        // texture; any other miss ends the search, and later slots keep their old pointers.
        slot.texture = FindTexture(slot.name);
        if (!slot.texture && !slot.name.empty()) return -1;
    }
    return 0;
}

// Only two names change the target: an empty one clears it, and "Back Buffer" takes the device's
// current one.
int FindTargetAgain(PolygonLayer* layer) {
    if (!layer) return -1;
    if (layer->targetName.empty()) layer->target = nullptr;
    if (TextEqualNoCase(layer->targetName, "Back Buffer")) layer->target = renderDevice->backBuffer;
    return 0;
}

}  // namespace

int Polygon::ResolveTextures(int n) {
    if (n >= 0) return FindTexturesAgain(GetLayer(n));
    // Stops at the first failure.
    for (const auto& layer : layers)
        if (FindTexturesAgain(layer.get()) != 0) return -1;
    return 0;
}
int Polygon::ResolveTargets(int n) {
    if (n >= 0) return FindTargetAgain(GetLayer(n));
    for (const auto& layer : layers)
        if (FindTargetAgain(layer.get()) != 0) return -1;
    return 0;
}
