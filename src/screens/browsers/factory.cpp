// The browsers of mods, vehicles, tracks and opponents.
#include "screens/browsers/carousels.h"
#include "screens/browsers/classfilters.h"
#include "screens/browsers/textbrowsers.h"
#include "screens/browsers/trees.h"
#include "screens/widgetfactory.h"

NewWidget CreateBrowserWidget(WidgetType type) {
    constexpr bool forMultiplayer = true, offline = false;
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
        {APP_Toggle_Filters_Relevent, MakeGizmo<Options_ToggleFiltersRelevent>}};
    return MakeFromTable(table, type);
}
