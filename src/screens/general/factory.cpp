// The plain widgets: buttons, bars and read-outs that belong to no one topic.
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "game/commandline.h"
#include "game/settings/plrfile.h"
#include "screens/general/buttons.h"
#include "screens/general/credits.h"
#include "screens/general/messageline.h"
#include "screens/general/readouts.h"
#include "screens/general/smalldisplay.h"
#include "screens/general/smartbutton.h"
#include "screens/general/verticalnavbar.h"
#include "screens/widgetfactory.h"

namespace {
NewWidget MakeText(Options_LiveText::Source source) { return std::make_unique<Options_LiveText>(source); }
}  // namespace

NewWidget CreateGeneralWidget(WidgetType type) {
    using std::make_unique;
    // clang-format off
    switch (type) {
        case APP_Button_ExitGame:            return make_unique<Options_ExitGameButton>();
        case APP_Button_BackToMain:          return make_unique<Options_BackToMainButton>();
        case APP_Button_Cycle_UI:            return make_unique<Options_ButtonChangeUI>(Options_ButtonChangeUI::cycle);
        case APP_Button_Reset_UI:            return make_unique<Options_ButtonChangeUI>(Options_ButtonChangeUI::reset);
        case APP_Button_BasicControlNav:     return make_unique<Options_BasicControlNavButton>();
        case APP_Button_Cancel_To_MainMeun:  return make_unique<Options_ButtonCancelToMainMenu>();
        case APP_Button_FullScreenBink:      return make_unique<Options_FullScreenBink>();
        case APP_Button_HideOnScroll:        return make_unique<Options_ElusiveButton>();
        case APP_Button_Popup:               return make_unique<Options_ButtonPopup>();
        case APP_Button_Smart:               return make_unique<Options_SmartButton>();
        case AOO_Button_OptionsDisplay:      return make_unique<Options_Options_SmallDisplay>();
        case APP_NavBar_Vertical:            return make_unique<Options_Vertical_Nav_Bar>();

        case APP_CheckBox_LimitedHours:      return make_unique<Options_ReadOnlyCheckBox>("LimitHours");
        case APP_CheckBox_LimitedWeather:    return make_unique<Options_ReadOnlyCheckBox>("LimitWeather");
        case APP_Animation_Credits:          return make_unique<Options_Credits>();
        case APP_Picture_Locked:             return make_unique<Options_LockedPicture>();
        case APP_Picture_ProgressBar:        return make_unique<Options_PictureProgressBar>();
        case APP_TextValue_GameMessage:      return make_unique<Options_GameMessage>();
            // clang-format on

        case APP_TextValue_GameVersion:
            return MakeText([] { return FormatText("%.3f", ProgramVersion); });
        case APP_TextValue_WorkingDir:
            return MakeText([] { return UpperCase(FolderRegistry::Get().GetUserDataRoot()); });
        case APP_TextValue_WriteableDir:
            return MakeText([] { return UpperCase(playerFile->GetProfileFolder()); });
        case APP_TextValue_GamedataDir:
            return MakeText([] { return std::string("Forgeyard\\"); });
        case APP_TextValue_ErrorMessage:
            return MakeText([] { return TranslateText("Error message goes here"); });
        default:
            return nullptr;
    }
}
