// A rectangle on the screen, textured or plain. Places are in the UI area. Main thread.
#pragma once

#include <cstdint>
#include <string_view>

#include "hud/drawing/flat.h"

class ScreenPoly {
  public:
    virtual ~ScreenPoly() = default;

    // `Create` and `CreateAtFractions` look for the texture in the archive. Both names may be "". On failure
    // they give false, and leave nothing.
    [[nodiscard]] bool Create(std::string_view archive, std::string_view textureFile, uint32_t color, int x,
                              int y, int z, int width, int height, int anchor);
    [[nodiscard]] bool CreateAtFractions(std::string_view archive, std::string_view textureFile,
                                         uint32_t color, float fx, float fy, float z, float fw, float fh,
                                         int anchor);
    void Release();
    bool IsCreated() const { return polygon != nullptr; }

    void Place(int anchor, int x, int y, int z);
    void SetSize(int width, int height);
    void SetColor(uint32_t color);
    PixelPoint GetSize() const { return size; }
    PixelPoint GetPosition() const { return corner; }  // on the screen
    void Draw() const { DrawFlat(polygon); }

  private:
    void UpdateVertices();

    OwnedTexture texture;
    OwnedPolygon polygon;
    PixelPoint corner, size;
    int depth = 0;
    uint32_t tint = 0;
};
