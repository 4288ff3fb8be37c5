// The plain widgets: buttons, bars and read-outs that belong to no one topic.
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "game/commandline.h"
#include "game/settings/plrfile.h"
#include "screens/boundwidgets.h"
#include "screens/general/credits.h"
#include "screens/general/exitbuttons.h"
#include "screens/general/flipbutton.h"
#include "screens/general/readouts.h"
#include "screens/general/slidingmessage.h"
#include "screens/general/verticalnavbar.h"
#include "screens/widgetfactory.h"
#include "ui/capitals.h"

namespace {

std::string DescribeVersion() { return FormatText("%.3f", ProgramVersion); }
std::string DescribeDataFolder() { return CapitalLetters(FolderRegistry::Get().GetUserDataRoot()); }
std::string DescribeProfileFolder() { return CapitalLetters(playerFile->GetProfileFolder()); }
std::string DescribeModFolder() { return "Forgeyard\\"; }
std::string DescribeError() { return {}; }  // errors have pages and lines of their own

}  // namespace

NewWidget CreateGeneralWidget(WidgetType type) {
    using ChangeUI = Options_ButtonChangeUI;
    static constexpr WidgetMaker table[] = {
        {APP_Button_ExitGame, MakeGizmo<Options_ExitGameButton>},
        {APP_Button_BackToMain, MakeGizmo<Options_BackToMainButton>},
        {APP_Button_Cycle_UI, MakeGizmo<ChangeUI, ChangeUI::cycle>},
        {APP_Button_Reset_UI, MakeGizmo<ChangeUI, ChangeUI::reset>},
        {APP_Button_BasicControlNav, MakeGizmo<Options_BasicControlNavButton>},
        {APP_Button_Cancel_To_MainMeun, MakeGizmo<Options_ButtonCancelToMainMenu>},
        {APP_Button_FullScreenBink, MakeGizmo<Options_FullScreenBink>},
        {APP_Button_HideOnScroll, MakeGizmo<Options_ElusiveButton>},
        {APP_Button_Popup, MakeGizmo<Options_ButtonPopup>},
        {APP_Button_Smart, MakeGizmo<Options_SmartButton>},
        {APP_NavBar_Vertical, MakeGizmo<Options_Vertical_Nav_Bar>},
        {APP_CheckBox_LimitedHours,
         []() -> NewWidget { return std::make_unique<Options_ReadOnlyCheckBox>("LimitHours"); }},
        {APP_CheckBox_LimitedWeather,
         []() -> NewWidget { return std::make_unique<Options_ReadOnlyCheckBox>("LimitWeather"); }},
        {APP_Animation_Credits, MakeGizmo<Options_Credits>},
        {APP_Picture_ProgressBar, MakeGizmo<Options_PictureProgressBar>},
        {APP_TextValue_GameMessage, MakeGizmo<Options_GameMessage>},
        {APP_TextValue_GameVersion, MakeGizmo<Options_LiveText, DescribeVersion>},
        {APP_TextValue_WorkingDir, MakeGizmo<Options_LiveText, DescribeDataFolder>},
        {APP_TextValue_WriteableDir, MakeGizmo<Options_LiveText, DescribeProfileFolder>},
        {APP_TextValue_GamedataDir, MakeGizmo<Options_LiveText, DescribeModFolder>},
        {APP_TextValue_ErrorMessage, MakeGizmo<Options_LiveText, DescribeError>}};
    return MakeFromTable(table, type);
}
