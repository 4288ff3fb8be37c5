// Editing, moving and deleting pages and layers.
#include <algorithm>

#include "foundation/text.h"
#include "ui/builder/optionsbuilder.h"
#include "ui/builder/pickers.h"
#include "ui/builder/prompts.h"
#include "ui/optionsscreens.h"
#include "ui/script/oscreader.h"
#include "ui/widgets/scrollbox.h"
#include "ui/widgets/tabnavbar.h"

namespace {

constexpr size_t longestName = 64;

// Tries the name as it is, then with ".BMP" added, then with ".JPG" in place of its extension.
OptionsSurface* LoadBackground(Options_Screens& screens, const std::string& name) {
    for (const std::string& file : {name, name + ".BMP", std::string(StripExtension(name)) + ".JPG"})
        if (OptionsSurface* picture = screens.LoadSurface(UpperCase(file))) return picture;
    return nullptr;
}

// Puts the page with its new picture in the middle of its layer. The widgets keep their places on the page.
void SetCentredBackground(Options_Page& page, OptionsSurface& picture) {
    const MenuPoint before{page.left, page.top};
    page.SetBackground(&picture, true);
    page.SetSize(picture.width, picture.height);
    for (const GizmoPointer& gizmo : page.gizmos) gizmo->MoveBy(page.left - before.x, page.top - before.y);
}

void ChangeTarget(std::string Options_Page::*target) {
    Options_Page* const page = PickPage();
    if (!page) return;
    const Options_BaseGizmo* gizmo = PickGizmoFromList(page->parent, page);
    page->*target = gizmo ? gizmo->GetName() : "";
    if ((page->*target).empty()) ShowSystemMessage("Target gizmo must have a name!");
}

Options_Page* AskForPage(std::string_view request) {
    return ShowSystemMessage(request) ? PickPage() : nullptr;
}

// A core script for another resolution is not written. What moves into it would then be lost, and what moves
// out of it would be there twice.
bool CanMove(const Options_Screens& screens, ScriptFile from, ScriptFile to) {
    if (from == to || screens.reader->CanWriteCoreScript()) return true;
    ShowSystemMessage("Not moved: the core script has another resolution and is not written");
    return false;
}

void ForgetFollower(OptionsNavTab& tab, const Options_BaseGizmo& gizmo) {
    if (tab.follower == &gizmo) tab.follower = nullptr;
    for (const auto& child : tab.children) ForgetFollower(*child, gizmo);
}

}  // namespace

// --- the menus ------------------------------------------------------------------------------------

void OptionsBuilder::EditPage() {
    BuilderMenu::Run([&](BuilderMenu& menu) {
        menu.AddTitle("Options Editor Sub Menu - Page");
        menu.Add("Add Gizmo", [&] { NewGizmoOnPage(nullptr); });
        menu.Add("Change Background Image", [&] {
            OptionsSurface* picture =
                LoadBackground(screens, PromptForText({}, "Enter new bitmap name", longestName));
            if (!picture)
                ShowSystemMessage("Could not load bitmap");
            else if (Options_Page* page = PickPage())
                SetCentredBackground(*page, *picture);
        });
        menu.Add("Change ENTER Tgt ()", [] { ChangeTarget(&Options_Page::enterTarget); });
        menu.Add("Change ESC Tgt ()", [] { ChangeTarget(&Options_Page::escapeTarget); });
        menu.Add("Point A Page To Another ()", [] {
            Options_Page* const page = PickPage();
            if (const Options_Page* other = page ? PickPage() : nullptr) page->pagePointer = other->GetName();
        });
        menu.AddLast("Back");
    });
}

void OptionsBuilder::EditLayer() {
    BuilderMenu::Run([&](BuilderMenu& menu) {
        menu.AddTitle("Options Editor Sub Menu - " +
                      (activeLayer ? activeLayer->GetName() : "no Layer selected"));
        menu.Add("Add Gizmo", [&] { NewGizmoOnLayer(activeLayer); });
        menu.Add("Pick Active Layer", [&] { activeLayer = PickLayer(); });
        menu.AddLast("Back");
        if (!activeLayer) return;
        const ScriptFile from = activeLayer->script;
        const bool inCore = from == ScriptFile::core;
        menu.Add(inCore ? "Layer placed in Core OSC (click to change)"
                        : "Layer placed in Config OSC (click to change)",
                 [&, from, to = inCore ? ScriptFile::ui : ScriptFile::core] {
                     if (CanMove(screens, from, to)) activeLayer->script = to;
                 });
    });
}

// --- moving and deleting --------------------------------------------------------------------------

void OptionsBuilder::Unlink(const Options_BaseGizmo& gizmo) {
    for (Options_ScrollBox* box : screens.FindGizmos<Options_ScrollBox>()) {
        const auto wrapsIt = [&](const auto& item) {
            const auto* wrapper = dynamic_cast<const Options_MenuItemGizmo*>(item.get());
            return wrapper && wrapper->GetGizmo() == &gizmo;
        };
        if (std::erase_if(box->items, wrapsIt) > 0) box->LayoutItems();
    }
    for (Options_TabNavBar* bar : screens.FindGizmos<Options_TabNavBar>())
        if (bar->root) ForgetFollower(*bar->root, gizmo);
}

std::unique_ptr<Options_Page> OptionsBuilder::CutPageFromLayer(Options_Page& page) {
    Options_Layer& layer = *page.parent;
    std::unique_ptr<Options_Page> cut = layer.RemovePage(&page);
    if (layer.pages.empty() && screens.GetTopLayer() == &layer) screens.PopLayer();
    return cut;
}

void OptionsBuilder::MovePage(Options_Page* page) {
    if (!page) page = AskForPage("Select page to move");
    Options_Layer* const layer =
        page && ShowSystemMessage("Select layer to move page to") ? PickLayer() : nullptr;
    if (!layer || !CanMove(screens, page->parent->script, layer->script)) return;
    const MenuRect place = page->GetRect();
    layer->AddPage(CutPageFromLayer(*page)).SetRect(place);
    for (const GizmoPointer& gizmo : page->gizmos) gizmo->Attach(&screens, layer, page);
}

void OptionsBuilder::DeletePage(Options_Page* page) {
    if (!page) page = AskForPage("Select page to delete");
    if (!page) return;
    for (const GizmoPointer& gizmo : page->gizmos) Unlink(*gizmo);
    screens.ForgetPage(*page);
    deletedPages.push_back(CutPageFromLayer(*page));
    screens.MarkChanged();
}

void OptionsBuilder::DeleteLayer(Options_Layer& layer) {
    while (!layer.pages.empty()) DeletePage(layer.pages.back().get());
    for (const GizmoPointer& gizmo : layer.gizmos) screens.ForgetGizmo(*gizmo);
    screens.RemoveLayerFromStack(layer);
    if (activeLayer == &layer) activeLayer = nullptr;
    const auto place = std::ranges::find(screens.layers, &layer, &std::unique_ptr<Options_Layer>::get);
    deletedLayers.push_back(std::move(*place));
    screens.layers.erase(place);
}

void OptionsBuilder::AddLayer() {
    const std::string name = PromptForText({}, "Enter Layer Name", longestName);
    if (name.empty()) return void(ShowSystemMessage("Layer not added (invalid name)"));
    const auto add = [&](Options_Layer::Type type, const char* typeText) {
        Options_Layer& layer = screens.AddLayer(std::make_unique<Options_Layer>(type));
        layer.typeText = typeText;
        layer.SetSize(designSize.width - 1, designSize.height - 1);
        layer.SetName(name);
        ShowIfVerbose("Layer added");
    };
    BuilderMenu menu;
    menu.AddHeaders({"Select Layer Type:"});
    menu.Add("Normal", [&] { add(Options_Layer::normal, "Normal"); });
    menu.Add("Popup", [&] { add(Options_Layer::modal, "Modal"); });
    if (!menu.RunOnce()) ShowSystemMessage("Layer not added (could not instanciate new layer)");
}

void OptionsBuilder::AddPage() {
    Options_Layer* const layer = ShowSystemMessage("Select Parent Layer") ? PickLayer() : nullptr;
    if (!layer) return;
    const std::string name = PromptForText({}, "Enter page name:", longestName);
    if (name.empty()) return void(ShowSystemMessage("Invalid page name"));
    OptionsSurface* const picture =
        LoadBackground(screens, PromptForText({}, "Enter page bitmap name:", longestName));
    if (!picture) return void(ShowSystemMessage("Could not add source surface"));
    Options_Page& page = layer->AddPage(std::make_unique<Options_Page>());
    page.SetName(name);
    SetCentredBackground(page, *picture);
    ShowIfVerbose("Page Added Successfully");
}
