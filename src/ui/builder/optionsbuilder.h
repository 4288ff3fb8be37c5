// The editor inside the running menus.
#pragma once

#include "ui/basegizmo.h"
#include "ui/pointer.h"

class OptionsBuilder {
  public:
    explicit OptionsBuilder(Options_Screens& owner) : screens(owner) {}

    void OnKeys(KeyCodes keys);                                     // every frame
    void OnMouseEvent(MouseEvent event, Options_BaseGizmo& gizmo);  // while it is active
    void DrawOverlay();
    void WriteScripts(bool waitForAnswer, bool drawQuestion);  // nobody to answer means no

    Options_Screens& screens;
};
