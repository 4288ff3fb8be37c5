#include "screens/multiplayer/allowedclasses.h"

#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/filterexpression.h"
#include "game/settings/mpfile.h"
#include "ui/optionsscreens.h"
#include "ui/widgets/scrollingselect.h"
#include "ui/widgets/textinputbox.h"

namespace {

constexpr std::string_view inFilter = "GOODLIST", outOfFilter = "BADLIST";

// The widgets of that name on the caller's page. Where it has none, because the buttons have a page of their
// own, those on any page.
template <class Gizmo = Options_ScrollingSelect>
std::vector<Gizmo*> FindNamed(const Options_BaseGizmo* caller, std::string_view name) {
    if (!caller) return {};
    std::vector<Gizmo*> found = caller->screens->FindGizmos<Gizmo>();
    std::erase_if(found, [&](const Gizmo* gizmo) { return !gizmo->HasName(name); });
    const auto isBeside = [&](const Gizmo* gizmo) { return gizmo->page && gizmo->page == caller->page; };
    if (std::ranges::any_of(found, isBeside)) std::erase_if(found, std::not_fn(isBeside));
    return found;
}

void MoveSelectedName(const Options_BaseGizmo* caller, std::string_view from, std::string_view to) {
    const std::vector<Options_ScrollingSelect*> sources = FindNamed(caller, from);
    const std::string name(sources.empty() ? "" : sources.front()->GetSelectedText());
    if (name.empty()) return;
    sources.front()->RemoveItemByText(name);
    for (Options_ScrollingSelect* list : FindNamed(caller, to)) list->AddItem(name);

    for (const Options_ScrollingSelect* list : FindNamed(caller, inFilter)) {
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
    for (Options_BaseGizmo* gizmo : FindNamed<Options_BaseGizmo>(caller, "FILTER")) gizmo->Initialize();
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
