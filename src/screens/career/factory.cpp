// The widgets of careers and seasons.
#include "screens/career/careerbuttons.h"
#include "screens/career/careerdisplays.h"
#include "screens/career/seasonchoice.h"
#include "screens/widgetfactory.h"

NewWidget CreateCareerWidget(WidgetType type) {
    if (IsBetween(type, APP_Button_Career_BuyUpgrade, APP_Button_Career_SellVehicleForce))
        return std::make_unique<Options_CareerButton>(type);
    switch (type) {
        case App_Selbox_SeasonList:
            return std::make_unique<Options_SeasonList>();
        case App_Selbox_SeasonVehicleList:
            return std::make_unique<Options_SeasonVehicleList>();
        case APP_Button_CH_SelectSeasonResume:
            return std::make_unique<Options_CH_SelectSeason>(Options_CH_SelectSeason::resume);
        case APP_Button_CH_SelectSeasonCreate:
            return std::make_unique<Options_CH_SelectSeason>(Options_CH_SelectSeason::create);
        case APP_Button_CH_SelectVehicle:
            return std::make_unique<Options_CH_SelectVehicle>();
        case APP_Button_CH_NewSeason:
            return std::make_unique<Options_CH_NewSeason>();
        case APP_Button_CH_ResumeSeason:
            return std::make_unique<Options_CH_ResumeSeason>();
        case APP_SpinBox_CH_NumOpponents:
            return std::make_unique<Options_Spinbox_CH_NumOpponents>();
        case APP_Unique_SelBox_DisplayCareerStats:
            return std::make_unique<Options_SelboxCareerStats>();
        case APP_Unique_Selbox_CH_PreraceDriverStandings:
        case APP_Selbox_CH_DriverStandings:
            return std::make_unique<Options_SelBoxChampStandings>();
        case APP_TextValue_SeasonStatus:
            return std::make_unique<Options_TextValueSeason>();
        case APP_TextValue_CareerCredits:
            return std::make_unique<Options_TextValueCareer>();
        default:
            return nullptr;
    }
}
