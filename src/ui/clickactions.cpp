/*
 * Performs the action of a widget by passing it on to the screens that the widget belongs to. Only
 * the running of code yields a result of its own; the other kinds return 0, as does a widget
 * without screens.
 */
#include "ui/clickactions.h"

#include "ui/optionsscreens.h"

int OptionsAction::Execute(Options_BaseGizmo& gizmo) const {
    if (!gizmo.screens) return 0;
    Options_Screens& screens = *gizmo.screens;
    switch (kind) {
        case ActionKind::doPage:
            screens.GoToPage(name);
            break;
        case ActionKind::dropPopups:
            screens.DropPopups();
            break;
        case ActionKind::exitGame:
            // Only sets the result; loops that call TakeModalFrame end when they see it.
            menuResult = MenuResult::quit;
            break;
        case ActionKind::simulateClick:
            screens.ActivateGizmoByName(name);
            break;
        case ActionKind::doLastPage:
            screens.GoBack();
            break;
        case ActionKind::runCode:
            return screens.RunCode(name, gizmo);
        // These kinds have no effect here.
        case ActionKind::none:
        case ActionKind::doLayer:
        case ActionKind::doSound:
            break;
    }
    return 0;
}
