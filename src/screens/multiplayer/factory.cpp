// The widgets of finding, hosting and running network games.
#include "game/settings/mpfile.h"
#include "screens/boundwidgets.h"
#include "screens/multiplayer/allowedaids.h"
#include "screens/multiplayer/chatwidgets.h"
#include "screens/multiplayer/connectionspeed.h"
#include "screens/multiplayer/hosting.h"
#include "screens/multiplayer/joining.h"
#include "screens/multiplayer/rulestexts.h"
#include "screens/multiplayer/serverdetails.h"
#include "screens/multiplayer/serverfilter.h"
#include "screens/multiplayer/serverlist.h"
#include "screens/multiplayer/serverlistbuttons.h"
#include "screens/multiplayer/startingorder.h"
#include "screens/multiplayer/votesandrequests.h"
#include "screens/session/addandremovecars.h"
#include "screens/session/restartbuttons.h"
#include "screens/widgetfactory.h"

namespace {

using std::make_unique;

NewWidget MakeFilter(PFString* setting, std::vector<Options_ServerFilterSpinBox::Entry> entries) {
    return make_unique<Options_ServerFilterSpinBox>(setting, std::move(entries));
}

// Widgets that serve a whole range of types.
NewWidget CreateOfFamily(WidgetType type) {
    if (IsBetween(type, APP_Button_Multiplayer_Sort_By_Name, APP_Button_Multiplayer_Sort_By_KVN))
        return make_unique<Options_MultiSortButton>(
            ServerBrowserState::Column(type - APP_Button_Multiplayer_Sort_By_Name));
    if (IsBetween(type, APP_TextValues_MPInfo_Session, APP_TextValues_MPInfo_ModName))
        return make_unique<Options_TextValuesMPInfo>(type);
    if (IsBetween(type, APP_CheckBox_DrivingAid_ThrottleControl, APP_CheckBox_FreeDrivingViews))
        return make_unique<Options_CheckBoxMultiDrivingAidsAllowed>(type);
    if (IsBetween(type, APP_SpinBox_MultiAllowedAid_Throttle, APP_SpinBox_MultiForceDrivingView))
        return make_unique<Options_SpinBoxMultiDrivingAidsAllowed>(type);
    if (IsBetween(type, APP_Unique_Selbox_Multiplayer_LobbyChat, APP_Unigue_Selbox_ClientSettings_IRC_Chat))
        return make_unique<Options_ChatOutput>();
    if (IsBetween(type, APP_Button_Multiplayer_Call_Vote_Session, APP_Button_Multiplayer_Vote_No))
        return make_unique<Options_MultiVote>(type);
    if (IsBetween(type, APP_TextValue_MPSetting_ThrottleAssist, APP_TextValue_MPSetting_RaceTimeScale))
        return make_unique<Options_MultiplayerSettings>(type);
    return nullptr;
}

constexpr bool forChat = true, forOther = false;
using Restart = Options_MultiplayerRestart;
using Order = Options_SelBoxMPQualOrder;
using OrderButton = Options_ButtonMPEnactQualPositions;

constexpr WidgetMaker widgets[] = {
    // --- finding a game ---
    {APP_Unique_Selbox_Multiplayer_GameList, MakeGizmo<Options_MultiGameList>},
    {APP_Selbox_Multiplayer_Gamelist_Slave, MakeGizmo<Options_MultiGameList>},
    {APP_Selbox_SessionDescription, MakeGizmo<Options_SessionScrollDescription>},
    {APP_Button_Multiplayer_RefreshGameList, MakeGizmo<Options_MultiRefreshList>},
    {APP_Button_Multiplayer_RefreshGameListStop, MakeGizmo<Options_MultiRefreshStop>},
    {APP_TextValue_MP_Enum_Status, MakeGizmo<Options_LiveText, DescribeQuery>},
    {APP_Button_Multiplayer_AddServer, MakeGizmo<Options_MultiAddServer>},
    {APP_Button_Multiplayer_Join, MakeGizmo<Options_JoinButton>},
    {APP_TextValue_MP_Join_Status, MakeGizmo<Options_JoinProgress>},
    {APP_TextValue_MP_Join_Failure_Message, MakeGizmo<Options_JoinFailureMessage>},
    {APP_Button_Multiplayer_Bookmark, MakeGizmo<Options_MultiBookmarkButton>},
    {APP_Selbox_Multiplayer_Bookmark, MakeGizmo<Options_MultiBookmark>},
    {APP_Selbox_Multiplayer_Friends, MakeGizmo<Options_MultiFriends>},
    {APP_Button_Multiplayer_AddFriend, MakeGizmo<Options_MultiRefreshFriends>},
    {APP_Button_Multiplayer_RefreshFriends, MakeGizmo<Options_MultiRefreshFriends>},
    {APP_CheckBox_Multiplayer_LocalGames, MakeGizmo<Options_LocalGameCheckBox>},
    {APP_CheckBox_Multiplayer_ShowPasswordGames,
     []() -> NewWidget {
         return make_unique<Options_SettingCheckBox>(mpFile->filterPasswordServers.current);
     }},
    {APP_SpinBox_Multi_Search_Field,
     [] {
         return MakeFilter(nullptr,
                           {{"Game Name"}, {"Race Series"}, {"Circuit"}, {"Less Players"}, {"More Players"}});
     }},
    {APP_SpinBox_MultiFilterResultsField,
     [] {
         return MakeFilter(&mpFile->filterFirstOperand, {{"Wide Area Network IP", "wan_ip"},
                                                         {"Local Area Network IP", "lan_ip"},
                                                         {"Maximum Player Population", "max_players"},
                                                         {"Current Player Population", "cur_players"},
                                                         {"Server Name", "server_name"},
                                                         {"Track Name", "track_name"},
                                                         {"Race Series Name", "mod_name"}});
     }},
    {APP_SpinBox_MultiFilterResultsOperand,
     [] {
         return MakeFilter(
             &mpFile->filterOperator,
             {{"Equals", "is"}, {"Contains", "has"}, {"Less than", "lt"}, {"Greater than", "gt"}});
     }},
    {APP_SpinBox_MultiGameSpectate, MakeGizmo<Options_SpinBoxMultiGameSpectate>},
    {APP_SpinBox_MultPlay_ConnectionType, MakeGizmo<Options_MultConnectSpinBox>},
    {APP_SpinBox_MultPlay_Upstream,
     []() -> NewWidget { return make_unique<Options_MultThroughputSpinBox>(mpFile->upstreamRatedKBPS); }},
    {APP_SpinBox_MultPlay_Downstream,
     []() -> NewWidget { return make_unique<Options_MultThroughputSpinBox>(mpFile->downstreamRatedKBPS); }},
    {APP_SpinBox_MultiGameAnnounce, MakeGizmo<Options_SpinBoxMultiGameAnnounce>},
    // --- chat ---
    {APP_Unique_Selbox_Multiplayer_ChatOutput_Host, MakeGizmo<Options_MultiChatOutput>},
    {APP_Selbox_MultiplayerChat, MakeGizmo<Options_MultiChatOutput>},
    {APP_Selbox_ComboCharOutput, MakeGizmo<Options_ComboChatOutput>},
    {APP_ToggleComboChatOutput, MakeGizmo<Options_ToggleComboChatOut, forOther>},
    {APP_ToggleInvertedComboChatOutput, MakeGizmo<Options_ToggleComboChatOut, forChat>},
    {APP_ToggleAutoscrollChatbox,
     []() -> NewWidget { return make_unique<Options_SettingToggle>(mpFile->autoscrollChat.current); }},
    {APP_Button_Whisper, MakeGizmo<Options_Whisper>},
    // No service stands behind the lobby's chat: it has no users, and the buttons have only their actions.
    {APP_Selbox_Multiplayer_ChatUsers, MakeGizmo<Options_ScrollingSelect>},
    {APP_Button_Multiplayer_ConnectLobbyChat, MakeGizmo<Options_ClickButton>},
    {APP_Button_Multiplayer_DisconnectLobbyChat, MakeGizmo<Options_ClickButton>},
    // --- the running game ---
    {APP_Button_Multiplayer_SettingsOKButton, MakeGizmo<Options_MultiSettingsOK>},
    {APP_Unique_Selbox_Multiplayer_Settings, MakeGizmo<Options_MultiSettingsOutput>},
    {APP_Button_Multiplayer_Kick, MakeGizmo<Options_KickButton>},
    {APP_Button_Multiplayer_AddAI, MakeGizmo<Options_AddAIButton>},
    {APP_Button_Multiplayer_Restart_Event, MakeGizmo<Restart, Restart::weekend>},
    {APP_Button_Multiplayer_Restart_Race, MakeGizmo<Restart, Restart::race>},
    {APP_Button_Multiplayer_Request_Replay,
     MakeGizmo<Options_MultiAction, APP_Button_Multiplayer_Request_Replay>},
    {APP_Button_Multiplayer_Send_Setup, MakeGizmo<Options_MultiAction, APP_Button_Multiplayer_Send_Setup>},
    {APP_Button_GotoAdminPage, MakeGizmo<Options_Button_GotoAdminPage>},
    {APP_Selbox_Multiplayer_QualOrder_LeftPane, MakeGizmo<Order, Order::unordered>},
    {APP_Selbox_Multiplayer_QualOrder_RightPane, MakeGizmo<Order, Order::ordered>},
    {APP_Button_GotoMultiplayerEnactQualPositions, MakeGizmo<OrderButton, OrderButton::goToEditor>},
    {APP_Button_MultiplayerEnactQualPositions, MakeGizmo<OrderButton, OrderButton::enact>}};

}  // namespace

NewWidget CreateMultiplayerWidget(WidgetType type) {
    NewWidget widget = MakeFromTable(widgets, type);
    return widget ? std::move(widget) : CreateOfFamily(type);
}
