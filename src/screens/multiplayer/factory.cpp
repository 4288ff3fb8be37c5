// The widgets of finding, hosting and running network games.
#include "game/settings/mpfile.h"
#include "screens/boundwidgets.h"
#include "screens/multiplayer/chatwidgets.h"
#include "screens/multiplayer/fieldbuttons.h"
#include "screens/multiplayer/hosting.h"
#include "screens/multiplayer/joining.h"
#include "screens/multiplayer/networkspinboxes.h"
#include "screens/multiplayer/qualorder.h"
#include "screens/multiplayer/requestbuttons.h"
#include "screens/multiplayer/rulestexts.h"
#include "screens/multiplayer/serverdetails.h"
#include "screens/multiplayer/serverlist.h"
#include "screens/widgetfactory.h"

namespace {

using std::make_unique;

NewWidget Cycling(PFLong& setting, std::initializer_list<std::string_view> texts) {
    return make_unique<Options_CyclingSpinBox>(setting, texts);
}

NewWidget YesNo(PFBool& setting, std::string_view no, std::string_view yes) {
    return make_unique<Options_YesNoSpinBox>(setting, no, yes);
}

NewWidget Filter(PFString* setting, std::vector<Options_ServerFilterSpinBox::Entry> entries) {
    return make_unique<Options_ServerFilterSpinBox>(setting, std::move(entries));
}

NewWidget CreateJoiningWidget(WidgetType type) {
    if (IsBetween(type, APP_Button_Multiplayer_Sort_By_Name, APP_Button_Multiplayer_Sort_By_KVN))
        return make_unique<Options_MultiSortButton>(
            ServerBrowserState::Column(type - APP_Button_Multiplayer_Sort_By_Name));
    if (IsBetween(type, APP_TextValues_MPInfo_Session, APP_TextValues_MPInfo_ModName))
        return make_unique<Options_TextValuesMPInfo>(type);
    if (IsBetween(type, APP_CheckBox_DrivingAid_ThrottleControl, APP_CheckBox_FreeDrivingViews))
        return make_unique<Options_CheckBoxMultiDrivingAidsAllowed>(type);
    // clang-format off
    switch (type) {
        case APP_Unique_Selbox_Multiplayer_GameList:
        case APP_Selbox_Multiplayer_Gamelist_Slave:      return make_unique<Options_MultiGameList>();
        case APP_Selbox_SessionDescription:              return make_unique<Options_SessionScrollDescription>();
        case APP_Button_Multiplayer_RefreshGameList:     return make_unique<Options_MultiRefreshList>();
        case APP_Button_Multiplayer_RefreshGameListStop: return make_unique<Options_MultiRefreshStop>();
        case APP_TextValue_MP_Enum_Status:               return make_unique<Options_EnumProgress>();
        case APP_Button_Multiplayer_AddServer:           return make_unique<Options_MultiAddServer>();
        case APP_Button_Multiplayer_Join:                return make_unique<Options_JoinButton>();
        case APP_TextValue_MP_Join_Status:               return make_unique<Options_JoinProgress>();
        case APP_TextValue_MP_Join_Failure_Message:      return make_unique<Options_JoinFailureMessage>();
        case APP_Button_Multiplayer_Bookmark:            return make_unique<Options_MultiBookmarkButton>();
        case APP_Selbox_Multiplayer_Bookmark:            return make_unique<Options_MultiBookmark>();
        case APP_Selbox_Multiplayer_Friends:             return make_unique<Options_MultiFriends>();
        case APP_Button_Multiplayer_AddFriend:
        case APP_Button_Multiplayer_RefreshFriends:      return make_unique<Options_MultiRefreshFriends>();
        case APP_CheckBox_Multiplayer_LocalGames:        return make_unique<Options_LocalGameCheckBox>();
        case APP_CheckBox_Multiplayer_ShowPasswordGames: return make_unique<Options_ShowPasswordProtectedGames>();
        default:                                         return nullptr;
    }
    // clang-format on
}

NewWidget CreateSpinBox(WidgetType type) {
    if (IsBetween(type, APP_SpinBox_MultiAllowedAid_Throttle, APP_SpinBox_MultiForceDrivingView))
        return make_unique<Options_SpinBoxMultiDrivingAidsAllowed>(type);
    switch (type) {
        case APP_SpinBox_MultiGameEnumerationType:
            return Cycling(mpFile->multiplayerEnumType, {"LAN", "Internet"});
        case APP_SpinBox_MultiGameSortType:
            return Cycling(mpFile->multiplayerSortType, {"ASCEND", "DESCEND"});
        case APP_SpinBox_Multi_Search_Field:
            return Filter(nullptr,
                          {{"Game Name"}, {"Race Series"}, {"Circuit"}, {"Less Players"}, {"More Players"}});
        case APP_SpinBox_MultiFilterResultsField:
            return Filter(&mpFile->filterFirstOperand, {{"Wide Area Network IP", "wan_ip"},
                                                        {"Local Area Network IP", "lan_ip"},
                                                        {"Maximum Player Population", "max_players"},
                                                        {"Current Player Population", "cur_players"},
                                                        {"Server Name", "server_name"},
                                                        {"Track Name", "track_name"},
                                                        {"Race Series Name", "mod_name"}});
        case APP_SpinBox_MultiFilterResultsOperand:
            return Filter(
                &mpFile->filterOperator,
                {{"Equals", "is"}, {"Contains", "has"}, {"Less than", "lt"}, {"Greater than", "gt"}});
        case APP_SpinBox_MultiGameSpectate:
            return make_unique<Options_SpinBoxMultiGameSpectate>();
        case APP_SpinBox_MultiFriendAnnounce:
            return YesNo(mpFile->buddyListAnnounce, "Show Offline", "Show Online");
        case APP_SpinBox_MultPlay_ConnectionType:
            return make_unique<Options_MultConnectSpinBox>();
        case APP_SpinBox_MultPlay_Upstream:
            return make_unique<Options_MultThroughputSpinBox>(mpFile->upstreamRatedKBPS);
        case APP_SpinBox_MultPlay_Downstream:
            return make_unique<Options_MultThroughputSpinBox>(mpFile->downstreamRatedKBPS);
        case APP_SpinBox_MultiGameResults:
            return YesNo(mpFile->postResults, "No", "Yes");
        case APP_SpinBox_MultiGameAnnounce:
            return make_unique<Options_SpinBoxMultiGameAnnounce>();
        case APP_SpinBox_MultPlay_Allow_Vehicle_Copies:
            return YesNo(mpFile->uniqueVehicleCheck, "Allowed", "Disallowed");
        default:
            return nullptr;
    }
}

NewWidget CreateChatWidget(WidgetType type) {
    if (IsBetween(type, APP_Unique_Selbox_Multiplayer_LobbyChat, APP_Unigue_Selbox_ClientSettings_IRC_Chat))
        return make_unique<Options_ChatOutput>();
    // clang-format off
    switch (type) {
        case APP_Unique_Selbox_Multiplayer_ChatOutput_Host:
        case APP_Selbox_MultiplayerChat:        return make_unique<Options_MultiChatOutput>();
        case APP_Selbox_ComboCharOutput:        return make_unique<Options_ComboChatOutput>();
        case APP_ToggleComboChatOutput:         return make_unique<Options_ToggleComboChatOut>(false);
        case APP_ToggleInvertedComboChatOutput: return make_unique<Options_ToggleComboChatOut>(true);
        case APP_ToggleAutoscrollChatbox:       return make_unique<Options_SettingToggle>(mpFile->autoscrollChat.current);
        case APP_Button_Whisper:                return make_unique<Options_Whisper>();
        // No service stands behind the lobby's chat: it has no users, and the buttons have only their actions.
        case APP_Selbox_Multiplayer_ChatUsers:  return make_unique<Options_ScrollingSelect>();
        case APP_Button_Multiplayer_ConnectLobbyChat:
        case APP_Button_Multiplayer_DisconnectLobbyChat: return make_unique<Options_ClickButton>();
        default:                                return nullptr;
    }
    // clang-format on
}

NewWidget CreateRunningGameWidget(WidgetType type) {
    using Restart = Options_MultiplayerRestart;
    using Order = Options_SelBoxMPQualOrder;
    using OrderButton = Options_ButtonMPEnactQualPositions;
    if (IsBetween(type, APP_Button_Multiplayer_Call_Vote_Session, APP_Button_Multiplayer_Vote_No))
        return make_unique<Options_MultiVote>(type);
    if (IsBetween(type, APP_TextValue_MPSetting_ThrottleAssist, APP_TextValue_MPSetting_RaceTimeScale))
        return make_unique<Options_MultiplayerSettings>(type);
    // clang-format off
    switch (type) {
        case APP_Button_Multiplayer_SettingsOKButton:      return make_unique<Options_MultiSettingsOK>();
        case APP_Unique_Selbox_Multiplayer_Settings:       return make_unique<Options_MultiSettingsOutput>();
        case APP_Button_Multiplayer_Kick:                  return make_unique<Options_KickButton>();
        case APP_Button_Multiplayer_AddAI:                 return make_unique<Options_AddAIButton>();
        case APP_Button_Multiplayer_Restart_Event:         return make_unique<Restart>(Restart::weekend);
        case APP_Button_Multiplayer_Restart_Race:          return make_unique<Restart>(Restart::race);
        case APP_Button_Multiplayer_Request_Replay:
        case APP_Button_Multiplayer_Send_Setup:            return make_unique<Options_MultiAction>(type);
        case APP_Button_GotoAdminPage:                     return make_unique<Options_Button_GotoAdminPage>();
        case APP_Selbox_Multiplayer_QualOrder_LeftPane:    return make_unique<Order>(Order::unordered);
        case APP_Selbox_Multiplayer_QualOrder_RightPane:   return make_unique<Order>(Order::ordered);
        case APP_Button_GotoMultiplayerEnactQualPositions: return make_unique<OrderButton>(OrderButton::goToEditor);
        case APP_Button_MultiplayerEnactQualPositions:     return make_unique<OrderButton>(OrderButton::enact);
        default:                                           return nullptr;
    }
    // clang-format on
}

}  // namespace

NewWidget CreateMultiplayerWidget(WidgetType type) {
    for (const auto create : {CreateJoiningWidget, CreateSpinBox, CreateChatWidget, CreateRunningGameWidget})
        if (NewWidget widget = create(type)) return widget;
    return nullptr;
}
