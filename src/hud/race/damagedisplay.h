// The picture of the viewed car from above: each part in the colour of its damage, each tyre with its wear
// and its temperatures.
#pragma once

#include <vector>

#include "hud/drawing/flat.h"

class DamageDisplay {
  public:
    void Load();  // the pictures "DAMAGE_00.TGA" and on, up to the first that is missing
    void Place(const FlatRect& pixels, uint32_t tint);  // on the screen

    // Brings the picture up to date and gives it; null when no pictures were loaded.
    Texture* DrawDamageDisplay();
    void DrawOnScreen();

  private:
    void UpdateTyreDisplayColours();
    void Stamp(Texture& picture, uint32_t colour, bool first);

    std::vector<OwnedTexture> pictures;
    OwnedTexture canvas;
    OwnedPolygon canvasPolygon, stampPolygon, wheelPolygon;
};
