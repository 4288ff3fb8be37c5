#include "ui/flow/runcode_multiplayer.h"

#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/filterexpression.h"
#include "game/game.h"
#include "game/settings/mpfile.h"
#include "game/vehicleslot.h"
#include "multiplayer/netcomm.h"
#include "screens/frontend.h"
#include "screens/multiplayer/joining.h"
#include "screens/session/gridselection.h"
#include "ui/widgets/scrollingselect.h"
#include "ui/widgets/textinputbox.h"

// --- the filter -----------------------------------------------------------------------------------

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

// --- the network ----------------------------------------------------------------------------------

// An input performs its actions on Escape too, with which nobody asks to join.
void InitiateMultiplayerJoin(Options_BaseGizmo* caller) {
    const auto* input = dynamic_cast<const Options_TextInputBox*>(caller);
    if (optionsScreens && !(input && input->IsGivenUp())) JoinFromAnyPage();
}

namespace {

bool NamesADriver(std::string_view instruction) {
    constexpr std::string_view commands[] = {"/subpenalty",   "/addpenalty", "/changelaps", "/callvote kick",
                                             "/callvote ban", "/editgrid",   "/setmass",    "/unthrottle"};
    return std::ranges::any_of(
        commands, [&](std::string_view command) { return ContainsNoCase(instruction, command); });
}

}  // namespace

void SendNetworkInstruction(Options_BaseGizmo* caller) {
    constexpr int longest = 256;
    if (!caller || !IsNetworkGame()) return;
    std::string instruction = CopyStringN(caller->caption2, longest);
    if (const VehicleSlot* target = NamesADriver(instruction) ? FindSelectedVehicle() : nullptr)
        instruction = CopyStringN(instruction + target->GetDriverName(), longest);
    if (!instruction.empty()) game->RunOnMainThread([&] { netComm->SendChat(instruction); });
}
