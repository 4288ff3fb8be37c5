// The pickers, pictures and descriptions of mods, vehicles, tracks and of the driver.
#include "screens/content/descriptions.h"
#include "screens/content/pickers.h"
#include "screens/content/picturelists.h"
#include "screens/content/pictures.h"
#include "screens/content/smalldisplays.h"
#include "screens/content/teamselect.h"
#include "screens/widgetfactory.h"

NewWidget CreateContentWidget(WidgetType type) {
    using std::make_unique;
    using Tracks = Options_TrackPictureList;
    switch (type) {
            // clang-format off
        case APP_SpinBox_Profile_Series:          return make_unique<Options_SeriesSB>();
        case APP_SpinBox_Profile_Team:            return make_unique<Options_TeamSB>();
        case APP_SpinBox_Profile_Helmet:          return make_unique<Options_HelmetSB>();
        case APP_SpinBox_Profile_Nationality:     return make_unique<Options_NationalitySB>();
        case APP_SpinBox_Profile_Vehicle:         return make_unique<Options_VehicleSB>();
        case APP_SpinBox_Skin_Select:             return make_unique<Options_SkinSelect>();
        case APP_Unique_ScrollBox_TeamSelect:     return make_unique<Options_TeamSelectScrollBox>();

        case APP_Picture_TeamThemedDisplay:       return make_unique<Options_PictureTeamThemedDisplay>();
        case APP_Picture_TeamParentDirectoryDependent:
            return make_unique<Options_PictureTeamParentDirectoryDependent>();
        case APP_Picture_TrackDependent:          return make_unique<Options_PictureTrackDependent>();
        case APP_Picture_TeamThemeBackground:     return make_unique<Options_TeamThemeBGDisplay>();
        case APP_Picture_TeamThemeMainBackground: return make_unique<Options_TeamThemeMainPageBGDisplay>();
        case APP_Picture_GameIconDisplay:         return make_unique<Options_GameIconDisplay>(".tga");
        case APP_Picture_GameExampleDisplay:      return make_unique<Options_GameIconDisplay>("_logo.tga");
        case APP_Picture_TeamIconDisplay:         return make_unique<Options_TeamIconDisplay>();
        case APP_Picture_FlagIconDisplay:         return make_unique<Options_FlagIconDisplay>();
        case APP_Picture_TeamThemeLogoBink:       return make_unique<Options_TeamThemeLogoBinkDisplay>();
        case APP_Picture_TeamThemeMainBink:       return make_unique<Options_TeamThemeMainPageBinkDisplay>();

        case APP_Selbox_KVNButtonList:            return make_unique<Options_KVNPictureList>();
        case APP_Selbox_VEHButtonList:            return make_unique<Options_VEHPictureList>();
        case APP_Selbox_TrackButtonList:          return make_unique<Tracks>(Tracks::layouts);
        case APP_Selbox_VenueButtonList:          return make_unique<Tracks>(Tracks::venues);

        case APP_Selbox_VehicleDescription:       return make_unique<Options_VehicleDescription>();
        case APP_Selbox_TrackDescription:         return make_unique<Options_TrackScrollDescription>();
        case APP_Selbox_SkinDescription:          return make_unique<Options_SkinDescription>();
        case APP_Selbox_HelmetDescription:        return make_unique<Options_HelmetDescription>();
        case APP_Selbox_KVNDescription:           return make_unique<Options_KVNDescription>();

        case APP_Button_KVNDISPLAY:               return make_unique<Options_KVN_SmallDisplay>();
        case APP_Button_VEHDisplay:               return make_unique<Options_VEH_SmallDisplay>();
        case APP_Button_TrackDisplay:             return make_unique<Options_SCN_SmallDisplay>();
        default:                                  return nullptr;
            // clang-format on
    }
}
