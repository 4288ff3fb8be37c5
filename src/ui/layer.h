// A layer: pages of which it shows one, and widgets that it shows over each of them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "ui/page.h"

class Options_Layer : public Options_BaseLocation {
  public:
    enum Type { normal, modal };  // a modal one is a pop-up

    explicit Options_Layer(Type layerType = normal) : type(layerType) {}

    Type GetType() const { return type; }
    Options_Page& AddPage(std::unique_ptr<Options_Page> page);  // the first becomes current
    std::unique_ptr<Options_Page> RemovePage(const Options_Page* page);
    Options_Page* GetCurrentPage() const { return currentPage; }
    void SetCurrentPage(Options_Page* page);  // nothing for none
    Options_BaseGizmo& AddGizmo(GizmoPointer gizmo);
    bool ShowsGizmo(const Options_BaseGizmo* gizmo) const;
    bool Contains(int x, int y) const override;  // only on the picture of its page

    void RequestPageEnter() { pageEnterPending = true; }
    bool IsPageDue() const { return pageEnterPending; }
    bool ProcessPageEnter();  // true when one was pending
    void ApplyAll();          // nothing on a page that has not been entered
    void Update();
    void Draw();

    Options_Screens* owner = nullptr;
    Type type;
    std::string typeText;  // as the script spells it
    std::vector<std::unique_ptr<Options_Page>> pages;
    GizmoList gizmos;
    bool visible = true;
    std::string focusSound, lostFocusSound;
    ScriptFile script = ScriptFile::ui;

  private:
    Options_Page* currentPage = nullptr;
    bool pageEnterPending = false;
    bool changingPage = false;  // its widgets are being entered or applied
};
