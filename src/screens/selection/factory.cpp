// The widgets of what the next session is made of, and the buttons that begin it.
#include "screens/selection/circuitselectbutton.h"
#include "screens/selection/contentnames.h"
#include "screens/selection/teamdriverbutton.h"
#include "screens/selection/trackstats.h"
#include "screens/widgetfactory.h"

NewWidget CreateSelectionWidget(WidgetType type) {
    switch (type) {
        case APP_Button_CircuitSelect:
            return std::make_unique<Options_CircuitSelectButton>();
        case APP_Button_TeamDriver:
            return std::make_unique<Options_TeamDriverButton>();
        case APP_Button_TrackPageBack:
            return std::make_unique<Options_ButtonTrackPageBack>();
        case APP_TextValue_TrackStats:
            return std::make_unique<Options_TrackStatsText>();
        case APP_Unique_Display_TrackStats:
            return std::make_unique<Options_TextValuePlayerTrackStats>();
        case APP_TextValue_CarClass:
            return std::make_unique<Options_TextValueCarClass>();
        case APP_TextValue_CurrentTrack:
            return std::make_unique<Options_TextValueCurrentTrackName>();
        case APP_TextValue_CurrentKVN:
            return std::make_unique<Options_TextValueCurrentKVNName>();
        default:
            return nullptr;
    }
}
