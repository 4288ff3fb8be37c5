// What the menus draw besides text. Places are in design units unless they are called pixels; without a
// device that draws, nothing happens. Main thread.
#pragma once

#include <cstdint>
#include <optional>

#include "hud/drawing/flat.h"
#include "ui/location.h"

class OptionsSurface;

// The pixels of the screen over which the design space is stretched: its own size until somebody says.
[[nodiscard]] FlatRect GetMenuViewport();
void SetMenuViewport(const std::optional<FlatRect>& pixels);
[[nodiscard]] Texture* GetMenuTarget();  // none when nothing is drawn
[[nodiscard]] PixelPoint ToPixels(MenuPoint point);
[[nodiscard]] FlatRect ToPixels(const MenuRect& rect);  // without its right and bottom edge
// A pixel's centre lies at its whole coordinates: a polygon that covers it begins half a pixel before.
[[nodiscard]] FlatRect ToPolygonEdges(const FlatRect& pixels);

// Colours are RGB, and cover what is below, unless they are called ARGB.
void FillRect(const MenuRect& rect, uint32_t colour);
void BlendRect(const MenuRect& rect, uint32_t argb);
void FillPixels(const FlatRect& pixels, uint32_t colour);
void FillScreen(uint32_t colour);
void DrawLine(MenuPoint from, MenuPoint to, uint32_t colour);  // one pixel wide
void DrawOutline(const MenuRect& rect, uint32_t colour);

// A picture, or a part of it in its own pixels, stretched over the place. Nothing for none.
void DrawSurface(OptionsSurface* surface, const MenuRect& place, uint32_t tint = opaqueWhite);
void DrawSurfaceRegion(OptionsSurface* surface, const MenuRect& source, const MenuRect& place);
void BlitToScreenBuffer(Texture* picture, const MenuRect& source, const MenuRect& place);
