// The lists, trees, carousels and spin boxes from which mods, vehicles, tracks, opponents and the like are
// chosen.
#include "content/catalogue/contentlists.h"
#include "game/settings/plrfile.h"
#include "screens/browsers/carousels.h"
#include "screens/browsers/choicelists.h"
#include "screens/browsers/choicespinboxes.h"
#include "screens/browsers/classfilters.h"
#include "screens/browsers/hudandmenucarousels.h"
#include "screens/browsers/opponentslist.h"
#include "screens/browsers/picturelists.h"
#include "screens/browsers/teamselect.h"
#include "screens/browsers/tracklist.h"
#include "screens/browsers/tracktree.h"
#include "screens/browsers/vehiclelist.h"
#include "screens/browsers/vehicletree.h"
#include "screens/widgetfactory.h"

NewWidget CreateBrowserWidget(WidgetType type) {
    constexpr bool forMultiplayer = true, offline = false;
    using List = Options_AttributeList;
    using Tracks = Options_TrackPictureList;
    static constexpr WidgetMaker table[] = {
        {APP_Unique_Selbox_VehicleFileList, MakeGizmo<Options_VehicleList, offline>},
        {APP_SELbox_VehicleList, MakeGizmo<Options_VehicleList, offline>},
        {APP_Unique_Selbox_VehicleFileList_MP, MakeGizmo<Options_VehicleList, forMultiplayer>},
        {APP_Selbox_TrackList, MakeGizmo<Options_TrackList>},
        {APP_Selbox_OpponentList, MakeGizmo<Options_OpponentsList>},
        {APP_SELBOX_VEHSCALINGSCROLL, MakeGizmo<Options_VEHScrollBox>},
        {APP_Selbox_TrackScalingScroll, MakeGizmo<Options_TrackScrollBox>},
        {APP_Unique_ScrollBox_KVN, MakeGizmo<Options_KVNScrollBox>},
        {APP_Selbox_ShowroomScalingScroll, MakeGizmo<Options_ShowroomScrollBox>},
        {APP_Selbox_VehicleTreeList, MakeGizmo<Options_VehicleListTreeScrollBox, offline>},
        {APP_Selbox_VehicleTreeList_MP, MakeGizmo<Options_VehicleListTreeScrollBox, forMultiplayer>},
        {APP_Selbox_TrackTreeList, MakeGizmo<Options_TrackListTreeScrollBox>},
        {AGN_UNIQUE_SELBOX_FILTER_SCROLL_BOX, MakeGizmo<Options_VehicleFilterSB>},
        {APP_Selbox_OpponentFilter, MakeGizmo<Options_OpponentsFilterSB>},
        {APP_ToggleShowOnlyOwned, MakeGizmo<Options_ToggleShowOnlyOwned>},
        {APP_Toggle_Filters_Relevent, MakeGizmo<Options_ToggleFiltersRelevent>},
        {APP_Unique_ScrollBox_Component, MakeGizmo<Options_ComponentScrollBox>},
        {APP_Selbox_HUDScalingScroll, MakeGizmo<Options_HUDScrollBox>},
        {APP_Selbox_OptionsScalingScroll, MakeGizmo<Options_OptionsScrollBox>},
        {APP_Selbox_ChoiceList, MakeGizmo<Options_ChoiceList>},
        {APP_Selbox_SkinList, MakeGizmo<List, List::skins>},
        {APP_Selbox_SeriesList, MakeGizmo<List, List::series>},
        {APP_Selbox_Teamlist, MakeGizmo<List, List::teams>},
        {APP_Selbox_Helmetlist, MakeGizmo<List, List::helmets>},
        {APP_Selbox_NationalityList, MakeGizmo<List, List::nationalities>},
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
        {APP_Selbox_KVNButtonList, MakeGizmo<Options_KVNPictureList>},
        {APP_Selbox_VEHButtonList, MakeGizmo<Options_VEHPictureList>},
        {APP_Selbox_TrackButtonList, MakeGizmo<Tracks, Tracks::layouts>},
        {APP_Selbox_VenueButtonList, MakeGizmo<Tracks, Tracks::venues>}};
    return MakeFromTable(table, type);
}
