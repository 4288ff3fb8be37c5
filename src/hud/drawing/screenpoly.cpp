/*
 * Keeps one quad in step with a stored corner, size, depth and colour. Creation loads the texture
 * if one is named, builds the polygon and places it; the setters then change their own fields and
 * rewrite the vertices from all of them.
 */
#include "hud/drawing/screenpoly.h"

#include <optional>

#include "hud/drawing/alignedtext.h"
#include "render/polygon.h"

bool ScreenPoly::Create(std::string_view archive, std::string_view textureFile, uint32_t color, int x, int y,
                        int z, int width, int height, int anchor) {
    Release();
    if (!textureFile.empty()) {
        std::optional<ScopedArchive> files;
        // The archive object lives until the end of this block, so it spans the loading of the
        // texture.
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
    // Half a pixel is added before ToPixel: 0.1 of a width of 1024 goes in as 102.9.
    const auto whole = [](float value) { return ToPixel(value + 0.5f); };
    return Create(archive, textureFile, color, whole(fx * area.width), whole(fy * area.height), whole(z),
                  whole(fw * area.width), whole(fh * area.height), anchor);
}

void ScreenPoly::Release() {
    polygon.reset();
    texture.reset();
    corner = size = {};
    depth = 0, tint = 0;
}

void ScreenPoly::Place(int anchor, int x, int y, int z) {
    corner = AnchorRect(anchor, x, y, size.x, size.y);
    depth = z;
    UpdateVertices();
}

// The anchor is not kept, so the box grows from its present corner; call Place to anchor the new
// size.
void ScreenPoly::SetSize(int width, int height) {
    size = {width, height};
    UpdateVertices();
}

void ScreenPoly::SetColor(uint32_t color) {
    tint = color;
    UpdateVertices();
}

void ScreenPoly::UpdateVertices() {
    if (!polygon) return;
    SetQuad(*polygon, 0, {float(corner.x), float(corner.y), float(size.x), float(size.y)}, {0, 0, 1, 1}, tint,
            float(depth));
}
