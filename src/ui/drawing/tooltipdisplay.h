// The tooltip of the widget on which the pointer rests: it comes after a moment, and grows to its size.
#pragma once

#include "ui/basegizmo.h"

class MenuResources;

class ToolTipDisplay {
  public:
    void Rest(float frameTime);  // the pointer has stayed on the same widget
    void Reset() { *this = {}; }
    void Draw(MenuResources& resources, Options_BaseGizmo* hovered, MenuPoint pointer);
    Options_BaseGizmo* GetGizmo() const { return gizmo; }  // whose tooltip is showing

    // For lines of that size at most, below the widget or else above it, and within the screen.
    static MenuRect Place(const MenuRect& widget, int anchorX, MenuSize line, int lineCount, float growth);

  private:
    float hoverTime = 0;  // s
    Options_BaseGizmo* gizmo = nullptr;
    int anchorX = 0;
    OptionsSurface* background = nullptr;
};
