// The screen manager's life, and its tree of layers, pages and widgets.
#include "ui/optionsscreens.h"

#include <algorithm>

#include "ui/builder/optionsbuilder.h"
#include "ui/drawing/tooltipdisplay.h"
#include "ui/script/oscreader.h"

namespace {
void Append(std::vector<Options_BaseGizmo*>& all, const GizmoList& list) {
    for (const GizmoPointer& gizmo : list) all.push_back(gizmo.get());
}
}  // namespace

Options_Screens::Options_Screens(MenuHost& menuHost)
    : MenuResources(menuHost),
      reader(std::make_unique<Options_OSC_Reader>(*this)),
      builder(std::make_unique<OptionsBuilder>(*this)),
      toolTip(std::make_unique<ToolTipDisplay>()) {}

Options_Screens::~Options_Screens() { DeleteTree(); }

void Options_Screens::ParseCommandLine(std::string_view text) {
    constexpr std::string_view mainMenuKey = "mainmenu=";
    if (const size_t at = FindTextNoCase(text, mainMenuKey); at != std::string_view::npos)
        menuStartOptions.mainMenu = text.substr(at + mainMenuKey.size());
    menuStartOptions.multiplayer = ContainsNoCase(text, "+multiplayer");
}

void Options_Screens::Shutdown() {
    ReleaseKeyFocus();
    if (Options_Layer* top = GetTopLayer()) top->ApplyAll();  // the shown page is left like any other
    if (builderSettings.developmentMode) OfferToSave();
    for (Options_BaseGizmo* gizmo : GetAllGizmos()) gizmo->Shutdown();
    DeleteTree();
    ReleaseResources();
}

// The lists are emptied before the widgets are destroyed, so that no widget's destructor finds half a tree.
void Options_Screens::DeleteTree() {
    stack.clear(), history.clear(), sceneDisplays.clear();
    hovered = keyFocus = nullptr;
    loadingScreenPage = nullptr;
    toolTip->Reset();
    ClearDrag();
    const auto oldGizmos = std::exchange(screenGizmos, {});
    const auto oldLayers = std::exchange(layers, {});
}

// --- the tree -------------------------------------------------------------------------------------

Options_Layer& Options_Screens::AddLayer(std::unique_ptr<Options_Layer> layer) {
    layer->owner = this;
    layer->visible = true;
    return *layers.emplace_back(std::move(layer));
}

Options_BaseGizmo& Options_Screens::AddGizmoToPage(GizmoPointer gizmo, Options_Page& page) {
    return page.AddGizmo(std::move(gizmo));
}

Options_BaseGizmo& Options_Screens::AddGizmoToLayer(GizmoPointer gizmo, Options_Layer& layer) {
    return layer.AddGizmo(std::move(gizmo));
}

Options_BaseGizmo& Options_Screens::AddScreenGizmo(GizmoPointer gizmo) {
    gizmo->Attach(this, nullptr, nullptr);
    return *screenGizmos.emplace_back(std::move(gizmo));
}

void Options_Screens::ForgetGizmo(const Options_BaseGizmo& gizmo) {
    if (keyFocus == &gizmo) ReleaseKeyFocus();
    if (hovered == &gizmo) hovered = nullptr;
    if (toolTip->GetGizmo() == &gizmo) toolTip->Reset();
    // All displays share one scene, which may have been loaded by the widget that goes. So it is released,
    // and the remaining displays load theirs again.
    if (std::ranges::count(sceneDisplays, &gizmo)) {
        ReleaseSceneDisplays();
        std::erase(sceneDisplays, &gizmo);
        for (Options_BaseGizmo* other : sceneDisplays) other->Initialize();
    }
    for (const GizmoPointer& child : gizmo.children) ForgetGizmo(*child);
}

void Options_Screens::ForgetPage(const Options_Page& page) {
    for (const GizmoPointer& gizmo : page.gizmos) ForgetGizmo(*gizmo);
    std::erase(history, &page);
    if (loadingScreenPage == &page) loadingScreenPage = nullptr;
}

bool Options_Screens::RemoveAttributeSet(const Options_GizmoBaseAttributes* set) {
    std::vector<Options_BaseGizmo*> gizmos = GetAllGizmos();
    for (size_t i = 0; i < gizmos.size(); ++i) {
        if (gizmos[i]->attributes == set) gizmos[i]->attributes = nullptr;
        Append(gizmos, gizmos[i]->children);
    }
    return std::erase_if(attributeSets, [&](const auto& each) { return each.get() == set; }) > 0;
}

Options_Page* Options_Screens::FindPage(std::string_view name) const {
    if (name.empty()) return nullptr;
    Options_Page* found = nullptr;
    for (const auto& layer : layers)
        for (const auto& page : layer->pages)
            if (page->HasName(name)) found = page.get();
    return found;
}

Options_BaseGizmo* Options_Screens::FindGizmo(std::string_view name) const {
    if (name.empty()) return nullptr;
    for (Options_BaseGizmo* gizmo : GetAllGizmos())
        if (gizmo->HasName(name)) return gizmo;
    return nullptr;
}

std::vector<Options_BaseGizmo*> Options_Screens::GetAllGizmos() const {
    std::vector<Options_BaseGizmo*> all;
    Append(all, screenGizmos);
    for (const auto& layer : layers) {
        Append(all, layer->gizmos);
        for (const auto& page : layer->pages) Append(all, page->gizmos);
    }
    return all;
}

std::vector<Options_BaseGizmo*> Options_Screens::GetShownGizmos() const {
    std::vector<Options_BaseGizmo*> shown;
    if (const Options_Layer* top = GetTopLayer()) Append(shown, top->gizmos);
    if (Options_Page* page = GetCurrentPage()) Append(shown, page->GetFinalPage().gizmos);
    return shown;
}

void Options_Screens::SetLoadingScreenPage(Options_Page* page) {
    if (page) loadingScreenPage = page;
}

void Options_Screens::RegisterSceneDisplay(Options_BaseGizmo& gizmo) {
    if (!std::ranges::count(sceneDisplays, &gizmo)) sceneDisplays.push_back(&gizmo);
}

void Options_Screens::ReleaseSceneDisplays() {
    for (Options_BaseGizmo* gizmo : sceneDisplays) gizmo->ReleaseScene();
}
