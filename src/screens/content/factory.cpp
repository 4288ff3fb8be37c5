// The pictures, icons and descriptions of the chosen mod, vehicle and track, and of the driver.
#include "screens/content/descriptions.h"
#include "screens/content/iconbuttons.h"
#include "screens/content/pictures.h"
#include "screens/widgetfactory.h"

NewWidget CreateContentWidget(WidgetType type) {
    static constexpr WidgetMaker table[] = {
        {APP_Picture_TeamThemedDisplay, MakeGizmo<Options_PictureTeamThemedDisplay>},
        {APP_Picture_TeamParentDirectoryDependent, MakeGizmo<Options_PictureTeamParentDirectoryDependent>},
        {APP_Picture_TrackDependent, MakeGizmo<Options_PictureTrackDependent>},
        {APP_Picture_TeamThemeBackground, MakeGizmo<Options_TeamThemeBGDisplay>},
        {APP_Picture_TeamThemeMainBackground, MakeGizmo<Options_TeamThemeMainPageBGDisplay>},
        {APP_Picture_GameIconDisplay,
         []() -> NewWidget { return std::make_unique<Options_GameIconDisplay>(".tga"); }},
        {APP_Picture_GameExampleDisplay,
         []() -> NewWidget { return std::make_unique<Options_GameIconDisplay>("_logo.tga"); }},
        {APP_Picture_TeamIconDisplay, MakeGizmo<Options_TeamIconDisplay>},
        {APP_Picture_FlagIconDisplay, MakeGizmo<Options_FlagIconDisplay>},
        {APP_Picture_TeamThemeLogoBink,
         []() -> NewWidget { return std::make_unique<Options_TeamThemeBinkDisplay>("_logo.bik"); }},
        {APP_Picture_TeamThemeMainBink,
         []() -> NewWidget { return std::make_unique<Options_TeamThemeBinkDisplay>(".bik"); }},
        {APP_Selbox_VehicleDescription, MakeGizmo<Options_VehicleDescription>},
        {APP_Selbox_TrackDescription, MakeGizmo<Options_TrackScrollDescription>},
        {APP_Selbox_SkinDescription, MakeGizmo<Options_SkinDescription>},
        {APP_Selbox_HelmetDescription, MakeGizmo<Options_HelmetDescription>},
        {APP_Selbox_KVNDescription, MakeGizmo<Options_KVNDescription>},
        {APP_Button_KVNDISPLAY, MakeGizmo<Options_KVN_SmallDisplay>},
        {APP_Button_VEHDisplay, MakeGizmo<Options_VEH_SmallDisplay>},
        {APP_Button_TrackDisplay, MakeGizmo<Options_SCN_SmallDisplay>},
        {AOO_Button_OptionsDisplay, MakeGizmo<Options_Options_SmallDisplay>}};
    return MakeFromTable(table, type);
}
