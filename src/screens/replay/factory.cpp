// The widgets of replays: their files, and watching one.
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/boundwidgets.h"
#include "screens/replay/replaycontrols.h"
#include "screens/replay/replaydescription.h"
#include "screens/replay/replaydisplay.h"
#include "screens/replay/replayfiles.h"
#include "screens/replay/replaytexts.h"
#include "screens/settings/settingspinbox.h"
#include "screens/widgetfactory.h"

namespace {

class Options_SpinboxReplayIRLength : public Options_SBSpinBox {
  public:
    // The player file must exist before this widget is made, as the constructor already reaches
    // into it for the setting.
    Options_SpinboxReplayIRLength()
        : Options_SBSpinBox(APP_SpinBox_Replay_InstantReplay_Length, playerFile->instantReplayLength.current,
                            {10, 180}, {"Seconds"}) {}

    // Puts the translated unit after the number, for example "30 Seconds" where the translation
    // leaves the word unchanged.
    void RefreshCaption() override {
        SetText(FormatText("%d %s", *value, TranslateText(GetString(0)).c_str()));
    }
};

}  // namespace

// Two ranges of types are settled before the table is searched. One class serves each range, and
// it is given the type to know which button or text it is.
NewWidget CreateReplayWidget(WidgetType type) {
    using Rename = Options_ButtonReplayRename;
    // The two rename types share a class and differ only in the template argument, select or
    // confirm.
    static constexpr WidgetMaker table[] = {
        {APP_Unique_Selbox_ReplayFileList, MakeGizmo<Options_ReplayList>},
        {APP_Selbox_ReplayDescription, MakeGizmo<Options_ReplayDescription>},
        {APP_Button_PlayReplay, MakeGizmo<Options_PlayReplayButton>},
        {APP_Button_ToDeleteReplay, MakeGizmo<Options_ToDeleteReplayButton>},
        {APP_Button_DeleteReplay, MakeGizmo<Options_DeleteReplayButton>},
        {APP_Button_ReplayRenameSelect, MakeGizmo<Rename, Rename::select>},
        {APP_Button_ReplayRenameConfirm, MakeGizmo<Rename, Rename::confirm>},
        {APP_Picture_ReplayDisplay, MakeGizmo<Options_ReplayDisplay>},
        {APP_Slider_Replay, MakeGizmo<Options_ReplaySlider>},
        {APP_TextValue_InstantReplayStatus, MakeGizmo<Options_LiveText, DescribeInstantReplay>},
        {APP_SpinBox_Replay_InstantReplay_Length, MakeGizmo<Options_SpinboxReplayIRLength>}};
    // This relies on the order of the enumeration: a type inserted between these bounds becomes a
    // tool bar button, even if the table has an entry for it.
    if (IsBetween(type, APP_Button_ReplayMinimize, APP_Button_ReplayGotoPrevBookmark))
        return std::make_unique<Options_ButtonReplayToolbar>(type);
    if (IsBetween(type, APP_TextValue_ReplayCurrentDriver, APP_TextValue_ReplayUpgradeCode))
        return std::make_unique<Options_ReplayText>(type);
    return MakeFromTable(table, type);
}
