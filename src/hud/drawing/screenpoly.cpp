#include "hud/drawing/screenpoly.h"

#include <optional>

#include "hud/drawing/fonttext.h"
#include "render/polygon.h"

bool ScreenPoly::Create(std::string_view archive, std::string_view textureFile, uint32_t color, int x, int y,
                        int z, int width, int height, int anchor) {
    Release();
    if (!textureFile.empty()) {
        std::optional<ScopedArchive> files;
        if (!archive.empty()) files.emplace(archive);
        texture = LoadFlatTexture(textureFile);
        if (!texture) return false;
    }
    polygon = CreateQuads(texture.get());
    if (!polygon) return Release(), false;
    size = {width, height};
    tint = color;
    Place(anchor, x, y, z);
    return true;
}

bool ScreenPoly::CreateAtFractions(std::string_view archive, std::string_view textureFile, uint32_t color,
                                   float fx, float fy, float z, float fw, float fh, int anchor) {
    const FlatRect area = GetHudArea();
    const auto whole = [](float value) { return ToPixel(value + 0.5f); };
    return Create(archive, textureFile, color, whole(fx * area.width), whole(fy * area.height), whole(z),
                  whole(fw * area.width), whole(fh * area.height), anchor);
}

void ScreenPoly::Release() {
    polygon.reset();
    texture.reset();
    corner = size = {};
    depth = 0, tint = 0;
    textureExtent = {1, 1};
}

void ScreenPoly::Place(int anchor, int x, int y, int z) {
    corner = AnchorRect(anchor, x, y, size.x, size.y);
    depth = z;
    UpdateVertices();
}

void ScreenPoly::SetPosition(float fx, float fy) {
    const FlatRect area = GetHudArea();
    Place(Anchor::topLeft, ToPixel(fx * area.width), ToPixel(fy * area.height), 1);
}

void ScreenPoly::SetSize(int width, int height) {
    size = {width, height};
    UpdateVertices();
}

void ScreenPoly::SetSizeFraction(float fw, float fh) {
    const FlatRect area = GetHudArea();
    SetSize(ToPixel(fw * area.width), ToPixel(fh * area.height));
}

void ScreenPoly::SetColor(uint32_t color) {
    tint = color;
    UpdateVertices();
}

void ScreenPoly::SetTextureExtent(float u, float v) {
    textureExtent = {u, v};
    if (polygon) polygon->SetLayerTextureFlag(u == 1 && v == 1 ? Polygon::clampedTexture : 0, 0, 0);
    UpdateVertices();
}

void ScreenPoly::UpdateVertices() {
    if (!polygon) return;
    SetQuad(*polygon, 0, {float(corner.x), float(corner.y), float(size.x), float(size.y)},
            {0, 0, textureExtent.x, textureExtent.y}, tint, float(depth));
}
