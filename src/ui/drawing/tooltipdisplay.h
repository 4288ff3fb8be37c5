// The tooltip of the widget on which the pointer rests: it comes after a moment, and grows to its size.
#pragma once

#include "ui/basegizmo.h"

class MenuResources;

class ToolTipDisplay {
  public:
    void Rest(float frameTime);  // called in each frame in which the pointer stays on a widget
    void Reset() { *this = {}; }
    void Draw(MenuResources& resources, Options_BaseGizmo* hovered, MenuPoint pointer);
    Options_BaseGizmo* GetGizmo() const { return gizmo; }  // the widget whose tooltip is showing

    // The place of the tooltip, below the widget or else above it, and within the screen. `line` is the size
    // of the longest line, and `growth` the share of the full size that the tooltip has reached.
    static MenuRect Place(const MenuRect& widget, int anchorX, MenuSize line, int lineCount, float growth);

  private:
    float hoverTime = 0;  // s
    Options_BaseGizmo* gizmo = nullptr;
    int anchorX = 0;
    OptionsSurface* background = nullptr;
};
