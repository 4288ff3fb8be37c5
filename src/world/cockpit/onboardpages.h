// The pages of the small display in a cockpit, drawn into its texture. They follow those of the HUD.
#pragma once

#include "hud/drawing/alignedtext.h"

class OnboardPages {
  public:
    void Setup(const Texture& display);
    void Draw(int32_t page, const TextPen& pen, uint32_t colour) const;         // an `MfdPage`
    static void DrawNotice(int32_t page, const TextPen& pen, uint32_t colour);  // "this car has no such page"

  private:
    void DrawVehicleStatus(const TextPen& pen, uint32_t colour) const;
    void DrawDrivingAids(Texture* target) const;

    OwnedPolygon statusPicture, aidIcons;  // their textures belong to the HUD
};
