// The pickers, pictures and descriptions of mods, vehicles, tracks and of the driver.
#include "content/catalogue/contentlists.h"
#include "game/settings/plrfile.h"
#include "screens/content/descriptions.h"
#include "screens/content/pickers.h"
#include "screens/content/picturelists.h"
#include "screens/content/pictures.h"
#include "screens/content/smalldisplays.h"
#include "screens/content/teamselect.h"
#include "screens/widgetfactory.h"

NewWidget CreateContentWidget(WidgetType type) {
    using Tracks = Options_TrackPictureList;
    static constexpr WidgetMaker table[] = {
        {APP_SpinBox_Profile_Series, MakeGizmo<Options_SeriesSB>},
        {APP_SpinBox_Profile_Team, MakeGizmo<Options_TeamSB>},
        {APP_SpinBox_Profile_Helmet,
         []() -> NewWidget {
             return std::make_unique<Options_NamePickerSB>(helmetManager, playerFile->helmet);
         }},
        {APP_SpinBox_Profile_Nationality,
         []() -> NewWidget {
             return std::make_unique<Options_NamePickerSB>(nationalityManager, playerFile->nationality);
         }},
        {APP_SpinBox_Profile_Vehicle, MakeGizmo<Options_VehicleSB>},
        {APP_SpinBox_Skin_Select, MakeGizmo<Options_SkinSelect>},
        {APP_Unique_ScrollBox_TeamSelect, MakeGizmo<Options_TeamSelectScrollBox>},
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
        {APP_Selbox_KVNButtonList, MakeGizmo<Options_KVNPictureList>},
        {APP_Selbox_VEHButtonList, MakeGizmo<Options_VEHPictureList>},
        {APP_Selbox_TrackButtonList, MakeGizmo<Tracks, Tracks::layouts>},
        {APP_Selbox_VenueButtonList, MakeGizmo<Tracks, Tracks::venues>},
        {APP_Selbox_VehicleDescription, MakeGizmo<Options_VehicleDescription>},
        {APP_Selbox_TrackDescription, MakeGizmo<Options_TrackScrollDescription>},
        {APP_Selbox_SkinDescription, MakeGizmo<Options_SkinDescription>},
        {APP_Selbox_HelmetDescription, MakeGizmo<Options_HelmetDescription>},
        {APP_Selbox_KVNDescription, MakeGizmo<Options_KVNDescription>},
        {APP_Button_KVNDISPLAY, MakeGizmo<Options_KVN_SmallDisplay>},
        {APP_Button_VEHDisplay, MakeGizmo<Options_VEH_SmallDisplay>},
        {APP_Button_TrackDisplay, MakeGizmo<Options_SCN_SmallDisplay>}};
    return MakeFromTable(table, type);
}
