// A scroll box whose items are other widgets of its page, which join it in their `Initialize`.
#pragma once

#include "ui/widgets/scrollbox.h"

class Options_SBGizmoScrollBox : public Options_ScrollBox {
  public:
    int OnFocus() override;
    void OnLostFocus() override;
    int OnMousePress() override;
    int OnMouseRelease() override;
    void OnMouseMove() override;
    void Initialize() override;

    // Does nothing unless `box` is an `Options_SBGizmoScrollBox`, on a page of the same name as the widget's.
    static void AddGizmoItem(Options_BaseGizmo* box, Options_BaseGizmo& widget);

  private:
    Options_BaseGizmo* GetHoveredWidget() const;
};
