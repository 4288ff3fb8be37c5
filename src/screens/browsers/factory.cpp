// The browsers of mods, vehicles, tracks and opponents.
#include "screens/browsers/carousels.h"
#include "screens/browsers/classfilters.h"
#include "screens/browsers/textbrowsers.h"
#include "screens/browsers/trees.h"
#include "screens/widgetfactory.h"

NewWidget CreateBrowserWidget(WidgetType type) {
    using std::make_unique;
    switch (type) {
            // clang-format off
        case APP_Unique_Selbox_VehicleFileList:
        case APP_SELbox_VehicleList:               return make_unique<Options_VehicleList>(false);
        case APP_Unique_Selbox_VehicleFileList_MP: return make_unique<Options_VehicleList>(true);
        case APP_Selbox_TrackList:                 return make_unique<Options_TrackList>();
        case APP_Selbox_OpponentList:              return make_unique<Options_OpponentsList>();

        case APP_SELBOX_VEHSCALINGSCROLL:          return make_unique<Options_VEHScrollBox>();
        case APP_Selbox_TrackScalingScroll:        return make_unique<Options_TrackScrollBox>();
        case APP_Unique_ScrollBox_KVN:             return make_unique<Options_KVNScrollBox>();
        case APP_Selbox_ShowroomScalingScroll:     return make_unique<Options_ShowroomScrollBox>();

        case APP_Selbox_VehicleTreeList:           return make_unique<Options_VehicleListTreeScrollBox>(false);
        case APP_Selbox_VehicleTreeList_MP:        return make_unique<Options_VehicleListTreeScrollBox>(true);
        case APP_Selbox_TrackTreeList:             return make_unique<Options_TrackListTreeScrollBox>();

        case AGN_UNIQUE_SELBOX_FILTER_SCROLL_BOX:  return make_unique<Options_VehicleFilterSB>();
        case APP_Selbox_OpponentFilter:            return make_unique<Options_OpponentsFilterSB>();
        case APP_ToggleShowOnlyOwned:              return make_unique<Options_ToggleShowOnlyOwned>();
        case APP_Toggle_Filters_Relevent:          return make_unique<Options_ToggleFiltersRelevent>();
        default:                                   return nullptr;
            // clang-format on
    }
}
