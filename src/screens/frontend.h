// The game's menus from outside: one frame of them, their beginning and their end. Main thread.
#pragma once

#include "screens/widgettype.h"
#include "ui/optionsscreens.h"

enum class MenuDrawing { here, byCaller };

// One frame; the first builds them. `pass` counts the frames since they were last entered.
MenuResult RunOptionsScreens(int pass, bool quit, MenuDrawing drawing = MenuDrawing::here);
void LeaveOptionsScreens();  // a session is about to be loaded
void CloseOptionsScreens();  // and saves the profile; nothing when there are none

// What the profile and the slots name gives way to something that the catalogues have.
void ReleaseUnlistedVehicleSlots();
void SelectListedTrack();

// --- widgets by their type: none without such a widget, or without menus ---
template <class Widget = Options_BaseGizmo>
Widget* GetUniqueWidget(WidgetType type) {
    return optionsScreens ? dynamic_cast<Widget*>(optionsScreens->GetRegisteredGizmo(type)) : nullptr;
}
Options_BaseGizmo* FindOnShownPage(WidgetType type);  // or on its layer
void RefreshCareerStatistics();
// Shows a page that asks about a name that was typed. Lists hand on the name that is selected in them when
// their page is left, which is not meant here.
void AskAbout(std::string& typedName, std::string_view questionPage);
