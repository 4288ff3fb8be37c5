// The widgets of replays: their files, watching one, and the settings of recording.
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/replay/replaycontrols.h"
#include "screens/replay/replaydescription.h"
#include "screens/replay/replaydisplay.h"
#include "screens/replay/replayfiles.h"
#include "screens/replay/replaytexts.h"
#include "screens/settings/sbspinbox.h"
#include "screens/widgetfactory.h"

namespace {

class Options_SpinboxReplayIRLength : public Options_SBSpinBox {
  public:
    Options_SpinboxReplayIRLength()
        : Options_SBSpinBox(APP_SpinBox_Replay_InstantReplay_Length, playerFile->instantReplayLength.current,
                            {10, 180}, {"Seconds"}) {}

    void RefreshCaption() override {
        SetText(FormatText("%d %s", *value, TranslateText(GetString(0)).c_str()));
    }
};

NewWidget CreateSpinBox(WidgetType type, PFLong& setting, bool wrap,
                        std::initializer_list<std::string_view> texts) {
    const SpinRange range{0, int32_t(texts.size()) - 1, wrap};
    return std::make_unique<Options_SBSpinBox>(type, setting.current, range, texts);
}

}  // namespace

NewWidget CreateReplayWidget(WidgetType type) {
    if (IsBetween(type, APP_Button_ReplayMinimize, APP_Button_ReplayGotoPrevBookmark))
        return std::make_unique<Options_ButtonReplayToolbar>(type);
    if (IsBetween(type, APP_TextValue_ReplayCurrentDriver, APP_TextValue_ReplayUpgradeCode))
        return std::make_unique<Options_ReplayText>(type);
    switch (type) {
        case APP_Unique_Selbox_ReplayFileList:
            return std::make_unique<Options_ReplayList>();
        case APP_Selbox_ReplayDescription:
            return std::make_unique<Options_ReplayDescription>();
        case APP_Button_PlayReplay:
            return std::make_unique<Options_PlayReplayButton>();
        case APP_Button_ToDeleteReplay:
            return std::make_unique<Options_ToDeleteReplayButton>();
        case APP_Button_DeleteReplay:
            return std::make_unique<Options_DeleteReplayButton>();
        case APP_Button_ReplayRenameSelect:
            return std::make_unique<Options_ButtonReplayRename>(Options_ButtonReplayRename::select);
        case APP_Button_ReplayRenameConfirm:
            return std::make_unique<Options_ButtonReplayRename>(Options_ButtonReplayRename::confirm);
        case APP_Picture_ReplayDisplay:
            return std::make_unique<Options_ReplayDisplay>();
        case APP_Slider_Replay:
            return std::make_unique<Options_ReplaySlider>();
        case APP_TextValue_InstantReplayStatus:
            return std::make_unique<Options_TextValueInstantReplayStatus>();
        case APP_SpinBox_Replay_InstantReplay_Length:
            return std::make_unique<Options_SpinboxReplayIRLength>();
        case APP_SpinBox_Replay_ReplayFidelity:
            return CreateSpinBox(type, playerFile->replayBaseFidelity, false,
                                 {"Minimum", "Low", "Medium", "High", "Full"});
        case APP_SpinBox_Replay_RecordHotLaps:
            return CreateSpinBox(type, playerFile->recordHotlaps, false, {"Off", "On"});
        case APP_ToggleButton_Replay:
            return CreateSpinBox(type, playerFile->recordReplays, true, {"Off", "On"});
        default:
            return nullptr;
    }
}
