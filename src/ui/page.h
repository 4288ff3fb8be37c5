// A page: widgets in front of a background picture. One whose page pointer names another page shows that
// page's picture and widgets.
#pragma once

#include <string>

#include "ui/basegizmo.h"

class Options_Page : public Options_BaseLocation {
  public:
    Options_Page* ResolvePointer() const;  // one step; none when it points nowhere
    Options_Page& GetFinalPage();          // at the end of the pointers, or where they close a circle

    // Centring moves the page, with the picture, to the middle of its layer.
    void SetBackground(OptionsSurface* surface, bool centre);
    OptionsSurface* GetBackground() const { return background.surface; }

    // These act on the final page.
    Options_BaseGizmo& AddGizmo(GizmoPointer gizmo);  // whose place is relative to the page
    bool Draw(bool showBackground);                   // false without a background: no widgets then
    void UpdateGizmos();
    void EnterGizmos();

    Options_Screens* owner = nullptr;
    Options_Layer* parent = nullptr;
    GizmoList gizmos;
    std::string pagePointer;
    std::string enterTarget, escapeTarget;  // the widgets that Return and Escape click

  private:
    OptionsSprite background;
};
