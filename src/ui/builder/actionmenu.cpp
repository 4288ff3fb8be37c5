// Editing what a widget does when it is clicked.
#include <algorithm>

#include "foundation/text.h"
#include "ui/builder/pickers.h"
#include "ui/builder/prompts.h"
#include "ui/menucommands.h"
#include "ui/optionsscreens.h"
#include "ui/script/actionlines.h"

namespace {

// Shows the menu for a list of click actions and changes that list in place. Entries that need a
// target go through AddAction, which appends an action when a name came back and otherwise shows
// the complaint. The other entries append an action without a target or empty the list. Each pick
// changes the caller's list directly, with no step to confirm it.
void AddAction(ActionList& actions, ActionKind kind, std::string_view target, std::string_view complaint) {
    if (target.empty())
        ShowSystemMessage(complaint);
    else
        actions.push_back({kind, std::string(target)});
}

}  // namespace

void EditActions(ActionList& actions, std::string_view label) {
    constexpr size_t mostShown = 64;
    constexpr std::string_view noTarget = "Could not add action to null page";
    BuilderMenu::Run([&](BuilderMenu& menu) {
        menu.AddTitle(FormatText("Options Editor Sub Menu - Add Gizmo %s Action", std::string(label).c_str()),
                      31);
        menu.Add("Do Page", [&] {
            // A null page becomes an empty target, so a pick without a result ends in the
            // complaint and adds nothing.
            const Options_Page* page = PickPage();
            AddAction(actions, ActionKind::doPage, page ? page->GetName() : "", noTarget);
        });
        menu.Add("Do Action", [&] {
            const std::vector<std::string_view> commands = GetRunCodeNames();
            AddAction(actions, ActionKind::runCode,
                      PickText({}, {commands.begin(), commands.end()}).value_or(""), noTarget);
        });
        menu.Add("Simulate Click", [&] {
            const Options_BaseGizmo* gizmo = PickGizmoFromList(PickLayer(), nullptr);
            AddAction(actions, ActionKind::simulateClick, gizmo ? gizmo->GetName() : "",
                      "Target gizmo must have a name!");
        });
        menu.Add("Drop Popup layers", [&] { actions.push_back({ActionKind::dropPopups}); });
        menu.Add("Goto last page", [&] { actions.push_back({ActionKind::doLastPage}); });
        menu.Add("Delete all actions", [&] { actions.clear(); });
        menu.AddLast("Back");
        menu.Add("----Current Actions----");
        // At most 64 actions are listed; later ones stay in the list unseen. The min is needed
        // because first() must not be asked for more elements than the span has.
        for (const auto& [kind, name] : std::span(actions).first(std::min(actions.size(), mostShown)))
            menu.Add(std::string(GetActionName(kind)) + " => " + name);
    });
}
