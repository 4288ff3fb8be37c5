// A page: widgets in front of a background picture. A page whose `pagePointer` names another page shows the
// picture and widgets of that one.
#pragma once

#include <string>

#include "ui/basegizmo.h"

class Options_Page : public Options_BaseLocation {
  public:
    Options_Page* ResolvePointer() const;  // the page that `pagePointer` names; null when there is none
    Options_Page& GetFinalPage();  // follows the pointers to their end, or to where they close a circle

    // Centring moves the page, with the picture, to the middle of its layer.
    void SetBackground(OptionsSurface* surface, bool centre);
    OptionsSurface* GetBackground() const { return background.surface; }

    // `AddGizmo`, `Draw`, `UpdateGizmos` and `EnterGizmos` act on the final page.
    Options_BaseGizmo& AddGizmo(GizmoPointer gizmo);  // the widget's place is relative to the page
    bool Draw(bool showBackground);  // false without a background: the widgets are not drawn either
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
