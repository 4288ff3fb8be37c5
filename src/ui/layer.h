// A layer: pages of which it shows one, and widgets that it shows over each of them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "ui/page.h"

class Options_Layer : public Options_BaseLocation {
  public:
    enum Type { normal, modal };  // a modal layer is a pop-up

    explicit Options_Layer(Type layerType = normal) : type(layerType) {}

    Type GetType() const { return type; }
    // The first page that is added becomes current.
    Options_Page& AddPage(std::unique_ptr<Options_Page> page);
    std::unique_ptr<Options_Page> RemovePage(const Options_Page* page);
    Options_Page* GetCurrentPage() const { return currentPage; }
    void SetCurrentPage(Options_Page* page);  // does nothing for a null pointer
    Options_BaseGizmo& AddGizmo(GizmoPointer gizmo);
    bool ShowsGizmo(const Options_BaseGizmo* gizmo) const;
    bool Contains(int x, int y) const override;  // true only on the picture of the layer's page

    void RequestPageEnter() { pageEnterPending = true; }
    bool IsPageDue() const { return pageEnterPending; }
    bool ProcessPageEnter();  // true when a page was due
    void ApplyAll();          // does nothing before the page has been entered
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
    bool changingPage = false;  // the page's widgets are being entered or applied
};
