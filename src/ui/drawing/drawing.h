// What the menus draw besides text. Places are in design units unless they are called pixels. When there is
// no device to draw on, nothing happens. Main thread.
#pragma once

#include <cstdint>
#include <optional>

#include "hud/drawing/flat.h"
#include "ui/location.h"

class OptionsSurface;

// The part of the screen, in pixels, over which the design space is stretched. While none is set, it has the
// size of the design space.
[[nodiscard]] FlatRect GetMenuViewport();
void SetMenuViewport(const std::optional<FlatRect>& pixels);
[[nodiscard]] Texture* GetMenuTarget();  // null when nothing is drawn
[[nodiscard]] PixelPoint ToPixels(MenuPoint point);
[[nodiscard]] FlatRect ToPixels(const MenuRect& rect);  // the right and bottom edge are left out
// A pixel's centre lies at whole coordinates, so a polygon that covers the pixel begins half a pixel before
// them.
[[nodiscard]] FlatRect ToPolygonEdges(const FlatRect& pixels);

// Colours are RGB and opaque, unless they are called ARGB.
void FillRect(const MenuRect& rect, uint32_t colour);
void BlendRect(const MenuRect& rect, uint32_t argb);
void FillPixels(const FlatRect& pixels, uint32_t colour);
void FillScreen(uint32_t colour);
void DrawLine(MenuPoint from, MenuPoint to, uint32_t colour);  // one pixel wide
void DrawOutline(const MenuRect& rect, uint32_t colour);

// A picture is stretched over the place; `source` is a part of it, in its own pixels. A null picture draws
// nothing.
void DrawSurface(OptionsSurface* surface, const MenuRect& place, uint32_t tint = opaqueWhite);
void DrawSurfaceRegion(OptionsSurface* surface, const MenuRect& source, const MenuRect& place);
void BlitToScreenBuffer(Texture* picture, const MenuRect& source, const MenuRect& place);
