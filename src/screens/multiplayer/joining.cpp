#include "screens/multiplayer/joining.h"

#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/mpfile.h"
#include "game/settings/plrfile.h"
#include "multiplayer/browser/serverbrowser.h"
#include "multiplayer/netcomm.h"
#include "screens/frontend.h"
#include "screens/gamemessage.h"
#include "screens/menustate.h"
#include "screens/multiplayer/chatwidgets.h"
#include "screens/multiplayer/passwords.h"
#include "screens/multiplayer/serverlist.h"
#include "ui/widgets/textinputbox.h"

namespace {

bool awaitingAnswer = false;
bool wasAdmitted = false;    // and has not been back on the join page since
bool joinPageIsDue = false;  // a join has begun on another page, and is to be followed there

void ShowJoinFailure() {
    optionsScreens->DropPopups();
    if (!optionsScreens->GoToPage("AutoJoin Failure Page")) ShowGameMessage(netComm->failureText, false);
}

void FollowJoin() {
    if (!awaitingAnswer) return;
    const NetComm::JoinState state = netComm->PollJoin();
    awaitingAnswer = state == NetComm::JoinState::waiting;
    if (state == NetComm::JoinState::failed) ShowJoinFailure();
    if (state == NetComm::JoinState::joined) FollowAdmission();
}

}  // namespace

std::string_view OrBlank(std::string_view status) { return status.empty() ? "DEV - BLANK" : status; }

void ShowPasswordOfChosenServer() {
    const std::optional<ServerInfo> server = GetSelectedServer();
    typedPasswords.ShowFor(server ? ServerBrowserState::GetJoinAddress(server->listing)
                                  : GetSelectedAddress().value_or(menuState.hostAddress));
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
    ShowPasswordOfChosenServer();
    awaitingAnswer = server ? netComm->browser->SendJoinRequest(server->index, typedPasswords.shown)
                            : netComm->Join(address, typedPasswords.shown);
    if (!awaitingAnswer) ShowJoinFailure();
    return awaitingAnswer;
}

void FollowAdmission() {
    wasAdmitted = true;
    optionsScreens->DropPopups();
    optionsScreens->GoToPage("CLIENT TEAM SELECT");
}

void JoinFromAnyPage() {
    if (awaitingAnswer) return;  // the join button's click has begun it
    if (Options_BaseGizmo* button = FindOnShownPage(APP_Button_Multiplayer_Join))
        optionsScreens->ActivateGizmo(*button);
    else if (JoinChosenServer())
        joinPageIsDue = optionsScreens->GoToPage("KV2_MULTI_JOIN_MAIN");
}

void Options_JoinButton::OnPageEnter() {
    Options_ClickButton::OnPageEnter();
    knownAddress = menuState.hostAddress;
    if (std::exchange(joinPageIsDue, false) || game->IsRunning()) return;
    awaitingAnswer = false;
    if (IsNetworkGame()) netComm->LeaveSession();
}

void Options_JoinButton::UpdateButton() {
    // A typed address replaces the server that is selected in the list.
    if (knownAddress != menuState.hostAddress) DropServerSelection();
    knownAddress = menuState.hostAddress;
    const Options_BaseGizmo* const typing = screens->GetKeyFocus();
    if (!typing || FindWidgetType(typing->typeName) != TextInput_Multi_Host_IP_Address)
        ShowPasswordOfChosenServer();
    // A ban, for one, comes to light only when the track has been loaded.
    if (std::exchange(wasAdmitted, false) && !netComm->failureText.empty()) return ShowJoinFailure();
    FollowJoin();
}

void Options_JoinProgress::Update() {
    SetText(OrBlank(netComm->GetJoinProgressText()));
    FollowJoin();
}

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
    const bool barred = server && server->hasDetails &&
                        !server->settings.Has(NetSessionSettings::allowSpectators) &&
                        !server->settings.Has(NetSessionSettings::allowPassengers);
    if (barred) setting = false;
    if (barred != disabled) SetDisabled(barred);
    RefreshCaption();
}

// An input performs its actions on Escape too, with which nobody asks to join.
void InitiateMultiplayerJoin(Options_BaseGizmo* caller) {
    const auto* input = dynamic_cast<const Options_TextInputBox*>(caller);
    if (optionsScreens && !(input && input->IsGivenUp())) JoinFromAnyPage();
}
