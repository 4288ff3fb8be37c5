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
bool wasAdmitted = false;  // and has not been told of the end yet
bool watches = false;      // who does is not asked for a car

void ShowJoinFailure() {
    optionsScreens->DropPopups();
    if (!optionsScreens->GoToPage("AutoJoin Failure Page")) ShowGameMessage(netComm->failureText, false);
}

bool BarsSpectators(const ServerInfo& server) {
    return server.hasDetails && !server.settings.Has(NetSessionSettings::allowSpectators) &&
           !server.settings.Has(NetSessionSettings::allowPassengers);
}

// On the page itself: what stands on its layer shows on any page.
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
    if (ownGame && servers) return;  // it is for what is begun there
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
    if (!server && IsListedServerSelected()) {  // the address that is still typed is another one's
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
    if (std::exchange(watches, false) || hostHasGone) return EnterHostsSession();  // which tells him so
    if (wasAdmitted && !IsNetworkGame()) {
        wasAdmitted = false;
        // A ban, for one, comes to light only when the track has been loaded.
        if (!netComm->failureText.empty()) ShowJoinFailure();
    }
    if (netComm->GetNetworkRole() == NetworkRole::client)
        netComm->players->RebuildNodeMaps();  // others choose their cars meanwhile
    awaitingAnswer &= IsNetworkGame();  // else it has been given up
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
    // Other menus may offer hosting or the servers beside the cars, where a guest can still go on.
    if (!awaitingAnswer && StandsOnShownPage({APP_Button_TeamDriver})) return false;
    // A guest of a game chooses no server, and neither a track nor a name for it.
    return StandsOnShownPage(
        {APP_Button_Multiplayer_Join, APP_Unique_Selbox_Multiplayer_GameList, TextInput_Multi_Host_IP_Address,
         APP_Button_CircuitSelect, TextInput_MultiGameName, APP_Selbox_TrackList, APP_Selbox_TrackTreeList,
         APP_Selbox_TrackScalingScroll, APP_Selbox_TrackButtonList, APP_Selbox_VenueButtonList});
}

void JoinFromAnyPage() {
    if (awaitingAnswer) return;  // the join button's click has begun it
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
    // The box may also stand on the page where a game is hosted.
    const bool joins = FindOnShownPage(APP_Unique_Selbox_Multiplayer_GameList);
    const std::optional<ServerInfo> server = joins ? GetSelectedServer() : std::nullopt;
    const bool barred = server && BarsSpectators(*server);
    if (barred) setting = false;
    if (barred != disabled) SetDisabled(barred);
    RefreshCaption();
}

// An input performs its actions on Escape too, with which nobody asks to join.
void InitiateMultiplayerJoin(Options_BaseGizmo* caller) {
    const auto* input = dynamic_cast<const Options_TextInputBox*>(caller);
    if (optionsScreens && !(input && input->IsGivenUp())) JoinFromAnyPage();
}
