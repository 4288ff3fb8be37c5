#include "screens/multiplayer/allowedclasses.h"

#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/filterexpression.h"
#include "game/settings/mpfile.h"
#include "ui/page.h"
#include "ui/widgets/scrollingselect.h"
#include "ui/widgets/textinputbox.h"

namespace {

constexpr std::string_view inFilter = "GOODLIST", outOfFilter = "BADLIST";

template <class Gizmo = Options_ScrollingSelect>
std::vector<Gizmo*> FindOnPage(const Options_BaseGizmo* caller, std::string_view name) {
    std::vector<Gizmo*> found;
    if (!caller || !caller->page) return found;
    for (const GizmoPointer& gizmo : caller->page->gizmos)
        if (auto* wanted = dynamic_cast<Gizmo*>(gizmo.get()); wanted && wanted->HasName(name))
            found.push_back(wanted);
    return found;
}

void MoveSelectedName(const Options_BaseGizmo* caller, std::string_view from, std::string_view to) {
    const std::vector<Options_ScrollingSelect*> sources = FindOnPage(caller, from);
    const std::string name(sources.empty() ? "" : sources.front()->GetSelectedText());
    if (name.empty()) return;
    sources.front()->RemoveItemByText(name);
    for (Options_ScrollingSelect* list : FindOnPage(caller, to)) list->AddItem(name);

    for (const Options_ScrollingSelect* list : FindOnPage(caller, inFilter)) {
        std::string filter;
        for (int row = 0; row < list->GetItemCount(); ++row) filter.append(list->GetItemText(row)) += ' ';
        mpFile->filterListText.Set(filter);
    }
}

// The filter becomes the known names that pass the test.
void SetFilter(const Options_BaseGizmo* caller, bool (*passes)(const std::string& name)) {
    if (!caller) return;
    std::string filter;
    for (const std::string& name : filteredVehicles.classNames)
        if (passes(name)) filter += name + ' ';
    mpFile->filterListText.Set(filter);
    for (Options_BaseGizmo* gizmo : FindOnPage<Options_BaseGizmo>(caller, "FILTER")) gizmo->Initialize();
}

}  // namespace

void AddToMultiplayerFilter(Options_BaseGizmo* caller) { MoveSelectedName(caller, outOfFilter, inFilter); }
void RemoveFromMultiplayerFilter(Options_BaseGizmo* caller) {
    MoveSelectedName(caller, inFilter, outOfFilter);
}

void FillMultiplayerFilter(Options_BaseGizmo* caller) {
    SetFilter(caller, [](const std::string&) { return true; });
}

void EmptyMultiplayerFilter(Options_BaseGizmo* caller) {
    SetFilter(caller, [](const std::string&) { return false; });
}

void InvertMultiplayerFilter(Options_BaseGizmo* caller) {
    SetFilter(caller, [](const std::string& name) {
        return !ParseFilterExpression(name, mpFile->filterListText.current);
    });
}
