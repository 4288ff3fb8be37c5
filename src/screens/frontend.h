// The game's menus from outside: one frame of them, their beginning and their end. Main thread.
#pragma once

#include "screens/widgettype.h"
#include "ui/optionsscreens.h"

enum class MenuDrawing { here, byCaller };

// Runs one frame of the menus; the first one builds them. `pass` counts the frames since they were last
// entered.
MenuResult RunOptionsScreens(int pass, bool quit, MenuDrawing drawing = MenuDrawing::here);
void LeaveOptionsScreens();  // called before a session is loaded
void CloseOptionsScreens();  // saves the profile, too; does nothing when there are no menus

void ReleaseUnlistedVehicleSlots();  // replaces vehicles of slots that the catalogue does not have any more
void SelectListedTrack();  // replaces the profile's track if the catalogue does not have it any more

// --- widgets by their type: none without such a widget, or without menus ---
template <class Widget = Options_BaseGizmo>
Widget* GetUniqueWidget(WidgetType type) {
    return optionsScreens ? dynamic_cast<Widget*>(optionsScreens->GetRegisteredGizmo(type)) : nullptr;
}
Options_BaseGizmo* FindOnShownPage(WidgetType type);  // widgets of the page's layer count, too
void RefreshCareerStatistics();
// Shows a page that asks about a name that was typed, and keeps that name: the lists of the page that is left
// would replace it by the name that is selected in them.
void AskAbout(std::string& typedName, std::string_view questionPage);
