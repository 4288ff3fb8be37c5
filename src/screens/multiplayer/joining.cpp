#include "screens/multiplayer/joining.h"

#include <algorithm>

#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/mpfile.h"
#include "game/settings/plrfile.h"
#include "multiplayer/browser/serverbrowser.h"
#include "multiplayer/messages/netreceiver.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/playertable.h"
#include "screens/frontend.h"
#include "screens/gamemessage.h"
#include "screens/menustate.h"
#include "screens/multiplayer/chatwidgets.h"
#include "screens/multiplayer/passwords.h"
#include "screens/multiplayer/serverlist.h"
#include "ui/menuresult.h"
#include "ui/widgets/textinputbox.h"

namespace {

constexpr std::string_view joinPage = "KV2_MULTI_JOIN_MAIN";

bool awaitingAnswer = false;
bool isLeadingOn = false;  // a join has just begun or succeeded, and the page that is due belongs to it
bool wasAdmitted = false;  // a server has let the player in, and he has not been told that this has ended
bool watches = false;      // the player joins to watch, and so is not asked for a car

void ShowJoinFailure() {
    optionsScreens->DropPopups();
    if (!optionsScreens->GoToPage("AutoJoin Failure Page")) ShowGameMessage(netComm->failureText, false);
}

bool BarsSpectators(const ServerInfo& server) {
    return server.hasDetails && !server.settings.Has(NetSessionSettings::allowSpectators) &&
           !server.settings.Has(NetSessionSettings::allowPassengers);
}

// Whether a widget of one of the types stands on the shown page itself. Those of the page's layer do not
// count, since they show on any page.
bool StandsOnShownPage(std::initializer_list<WidgetType> types) {
    return std::ranges::any_of(optionsScreens->GetShownGizmos(), [&](const Options_BaseGizmo* gizmo) {
        const std::optional<WidgetType> type = FindWidgetType(gizmo->typeName);
        return gizmo->page && type && std::ranges::count(types, *type) > 0;
    });
}

}  // namespace

std::string_view OrBlank(std::string_view status) { return status.empty() ? "DEV - BLANK" : status; }

void ShowPasswordOfChosenServer() {
    const std::optional<ServerInfo> server = GetSelectedServer();
    typedPasswords.ShowFor(server ? ServerBrowserState::GetJoinAddress(server->listing)
                                  : GetSelectedAddress().value_or(menuState.hostAddress));
}

void ShowPasswordOfPage() {
    const bool ownGame = FindOnShownPage(TextInput_MultiGameName);
    const bool servers = FindOnShownPage(APP_Button_Multiplayer_Join) ||
                         FindOnShownPage(TextInput_Multi_Host_IP_Address) ||
                         FindOnShownPage(APP_Unique_Selbox_Multiplayer_GameList);
    if (ownGame && servers) return;  // the page offers hosting and joining: the password serves either
    const Options_BaseGizmo* const typing = optionsScreens->GetKeyFocus();
    const bool amidAddress = typing && FindWidgetType(typing->typeName) == TextInput_Multi_Host_IP_Address;
    if (ownGame)
        typedPasswords.ShowFor(TypedPasswords::ownGame);
    else if (!amidAddress)
        ShowPasswordOfChosenServer();
}

bool JoinChosenServer() {
    if (game->IsRunning()) return false;
    const std::optional<ServerInfo> server = GetSelectedServer();
    // While the list is being refreshed, its selected server cannot be joined, and nor must the typed address
    // be, which is another server's.
    if (!server && IsListedServerSelected()) {
        ShowGameMessage(netComm->browser->GetQueryStatusText(), false);
        return false;
    }
    const std::string address = GetSelectedAddress().value_or(menuState.hostAddress);
    if (!server && address.empty()) {
        ShowGameMessage(TranslateText("Type the address of the host, or choose a server."), false);
        return false;
    }
    playerFile->SetGameMode(multiplayerMode, false);
    ClearMultiChatOutputs();
    menuState.isAdmin = false;
    netComm->joinPlayerName.clear();
    wasAdmitted = false;
    ShowPasswordOfChosenServer();
    if (server && BarsSpectators(*server)) mpFile->spectatorMode.SetClamped(false);
    awaitingAnswer = server ? netComm->browser->SendJoinRequest(server->index, typedPasswords.shown)
                            : netComm->Join(address, typedPasswords.shown);
    isLeadingOn = awaitingAnswer;
    if (!awaitingAnswer) ShowJoinFailure();
    return awaitingAnswer;
}

void FollowJoin() {
    isLeadingOn = false;
    const bool hostHasGone = wasAdmitted && IsNetworkGame() && !netComm->IsSessionActive();
    // When the host has gone, `EnterHostsSession` tells the player.
    if (std::exchange(watches, false) || hostHasGone) return EnterHostsSession();
    if (wasAdmitted && !IsNetworkGame()) {
        wasAdmitted = false;
        // Some refusals, such as a ban, come to light only when the track has been loaded.
        if (!netComm->failureText.empty()) ShowJoinFailure();
    }
    if (netComm->GetNetworkRole() == NetworkRole::client)
        netComm->players->RebuildNodeMaps();  // shows the cars that others choose meanwhile
    awaitingAnswer &= IsNetworkGame();        // outside a network game, the join has been given up
    if (!awaitingAnswer) return;
    const NetComm::JoinState state = netComm->PollJoin();
    awaitingAnswer = state == NetComm::JoinState::waiting;
    if (state == NetComm::JoinState::failed) ShowJoinFailure();
    if (state == NetComm::JoinState::joined) FollowAdmission();
}

void FollowAdmission() {
    wasAdmitted = isLeadingOn = true;
    watches = mpFile->spectatorMode;
    optionsScreens->DropPopups();
    optionsScreens->GoToPage("CLIENT TEAM SELECT");
}

// The host may have moved on to another track while the player chose a car, or have gone.
void EnterHostsSession() {
    if (!netComm->IsSessionActive()) {
        netComm->failureText = TranslateText("The connection to the server has been lost.");
        optionsScreens->GoToPage(joinPage);
        return netComm->LeaveSession();
    }
    NetReceiver::SkipToPresent();
    const std::optional<NetSessionSettings> settings = netComm->ReadSessionSettings();
    if (const std::optional<std::string> missing = settings ? settings->Apply() : std::nullopt)
        return ShowGameMessage(*missing, false);
    optionsScreens->GoToPage("MPCLIENTGRID");
    menuResult = MenuResult::startSession;
}

bool HasTurnedFromJoin() {
    const bool isLedOn = std::exchange(isLeadingOn, false);
    if (!IsNetworkGame() || netComm->IsHosting() || game->IsRunning() || isLedOn) return false;
    if (game->GameMode() != multiplayerMode) return true;
    // Other menus may show hosting or the list of servers on the page of the cars. There a guest can still go
    // on.
    if (!awaitingAnswer && StandsOnShownPage({APP_Button_TeamDriver})) return false;
    // A guest of a game chooses no server, no track and no name for a game.
    return StandsOnShownPage(
        {APP_Button_Multiplayer_Join, APP_Unique_Selbox_Multiplayer_GameList, TextInput_Multi_Host_IP_Address,
         APP_Button_CircuitSelect, TextInput_MultiGameName, APP_Selbox_TrackList, APP_Selbox_TrackTreeList,
         APP_Selbox_TrackScalingScroll, APP_Selbox_TrackButtonList, APP_Selbox_VenueButtonList});
}

void JoinFromAnyPage() {
    if (awaitingAnswer) return;  // a click on the join button has begun the join
    if (Options_BaseGizmo* button = FindOnShownPage(APP_Button_Multiplayer_Join))
        optionsScreens->ActivateGizmo(*button);
    else if (JoinChosenServer())
        optionsScreens->GoToPage(joinPage);
}

void Options_JoinProgress::Update() { SetText(OrBlank(netComm->GetJoinProgressText())); }

void Options_JoinFailureMessage::OnPageEnter() {
    Options_Text::OnPageEnter();
    SetText(netComm->failureText.empty() ? "No Join Failure" : netComm->failureText);
}

Options_SpinBoxMultiGameSpectate::Options_SpinBoxMultiGameSpectate()
    : Options_BoolSpinBox(APP_SpinBox_MultiGameSpectate, mpFile->spectatorMode.current, "Off", "On") {}

void Options_SpinBoxMultiGameSpectate::UpdateInput() {
    // On the page where a game is hosted, the box does not depend on the server that the list has selected.
    const bool joins = FindOnShownPage(APP_Unique_Selbox_Multiplayer_GameList);
    const std::optional<ServerInfo> server = joins ? GetSelectedServer() : std::nullopt;
    const bool barred = server && BarsSpectators(*server);
    if (barred) setting = false;
    if (barred != disabled) SetDisabled(barred);
    RefreshCaption();
}

// A text input performs its actions on Escape as well, but a player who presses that does not ask to join.
void InitiateMultiplayerJoin(Options_BaseGizmo* caller) {
    const auto* input = dynamic_cast<const Options_TextInputBox*>(caller);
    if (optionsScreens && !(input && input->IsGivenUp())) JoinFromAnyPage();
}
