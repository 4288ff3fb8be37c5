// The widgets of careers and seasons.
#include "screens/career/careerbuttons.h"
#include "screens/career/careerdisplays.h"
#include "screens/career/seasonchoice.h"
#include "screens/widgetfactory.h"

NewWidget CreateCareerWidget(WidgetType type) {
    using SelectSeason = Options_CH_SelectSeason;
    static constexpr WidgetMaker table[] = {
        {App_Selbox_SeasonList, MakeGizmo<Options_SeasonList>},
        {App_Selbox_SeasonVehicleList, MakeGizmo<Options_SeasonVehicleList>},
        {APP_Button_CH_SelectSeasonResume, MakeGizmo<SelectSeason, SelectSeason::resume>},
        {APP_Button_CH_SelectSeasonCreate, MakeGizmo<SelectSeason, SelectSeason::create>},
        {APP_Button_CH_SelectVehicle, MakeGizmo<Options_CH_SelectVehicle>},
        {APP_Button_CH_NewSeason, MakeGizmo<Options_CH_NewSeason>},
        {APP_Button_CH_ResumeSeason, MakeGizmo<Options_CH_ResumeSeason>},
        {APP_SpinBox_CH_NumOpponents, MakeGizmo<Options_Spinbox_CH_NumOpponents>},
        {APP_Unique_SelBox_DisplayCareerStats, MakeGizmo<Options_SelboxCareerStats>},
        {APP_Unique_Selbox_CH_PreraceDriverStandings, MakeGizmo<Options_SelBoxChampStandings>},
        {APP_Selbox_CH_DriverStandings, MakeGizmo<Options_SelBoxChampStandings>},
        {APP_TextValue_SeasonStatus, MakeGizmo<Options_TextValueSeason>},
        {APP_TextValue_CareerCredits, MakeGizmo<Options_TextValueCareer>},
        {APP_Picture_Locked, MakeGizmo<Options_LockedPicture>}};
    if (IsBetween(type, APP_Button_Career_BuyUpgrade, APP_Button_Career_SellVehicleForce))
        return std::make_unique<Options_CareerButton>(type);
    return MakeFromTable(table, type);
}
