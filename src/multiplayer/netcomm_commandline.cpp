// Hosting, joining and the dedicated server by the command line.
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/osman.h"
#include "game/physicsthread.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "multiplayer/browser/serverbrowser.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/launchoptions.h"
#include "screens/frontend.h"
#include "screens/gamemessage.h"
#include "screens/multiplayer/joining.h"
#include "screens/multiplayer/passwords.h"
#include "ui/options.h"
#include "ui/widgets/scrollingselect.h"

namespace {

void ShowMenuPage(std::string_view name) {
    if (optionsScreens) optionsScreens->GoToPage(name);
}

// Shows the page of the server list. A player who goes back to it from the choice of a car leaves the
// session.
bool ShowJoinPage() {
    if (!optionsScreens->GoToPage("KV2_MULTI_JOIN_MAIN")) return false;
    optionsScreens->EnterShownPage();  // entered later, the page would give up the join
    return true;
}

// Joins the first listed server as a person would. Gives an error text when the menus lack something for
// that.
std::string_view PressJoinButton(std::string_view password) {
    if (!ShowJoinPage()) return "Could not find options page \"MPLOBBY\" for auto-join";
    auto* servers = GetUniqueWidget<Options_ScrollingSelect>(APP_Unique_Selbox_Multiplayer_GameList);
    if (!servers)
        return "Could not find options gizmo \"APP_Unique_Selbox_Multiplayer_GameList\" for auto-join";
    servers->ClearItems();
    servers->Update();
    servers->SelectIndex(0);
    const auto buttons = optionsScreens->FindGizmos<Options_JoinButton>();  // they may be on another page
    if (buttons.empty()) return "Could not find options gizmo \"APP_Button_Multiplayer_Join\" for auto-join";
    ShowPasswordOfChosenServer();
    typedPasswords.shown = password;
    buttons.front()->OnClick();
    return {};
}

}  // namespace

void NetComm::ParseCommandLine(std::string_view text) {
    *launch = LaunchOptions::Parse(text);
    if (launch->queryDevelopment) browser->EnableDevelopmentQuery();
    if (launch->mode != LaunchOptions::Mode::dedicated) return;
    config->WindowedMode = true;
    game->PlayerVehicleFlag = false;
    dedicatedServer->SetMode(launch->serverDisplay);
}

// Called once Multiplayer.ini has been read.
void NetComm::ApplyLaunchSettings() {
    if (launch->port) mpFile->wanJoinPort.SetClamped(mpFile->lanJoinPort.SetClamped(*launch->port));
    if (launch->mode == LaunchOptions::Mode::dedicated) {  // as if typed on the server's options page
        if (!launch->gameName.empty()) mpFile->defaultGameName.Set(launch->gameName);
        if (!launch->password.empty()) mpFile->joinPassword.Set(launch->password);
    }
    if (launch->mode != LaunchOptions::Mode::host) return;
    if (launch->maxPlayers > 0) mpFile->maxMPPlayers.SetClamped(launch->maxPlayers);
    SetSessionPassword(launch->password);
}

bool NetComm::IsAutoMode() const {
    return launch->mode == LaunchOptions::Mode::host || launch->mode == LaunchOptions::Mode::join;
}

bool NetComm::RunDedicatedServer() {
    Expect(!physicsThread->IsCurrentThread());
    if (launch->mode != LaunchOptions::Mode::dedicated) return false;
    runFailed = !dedicatedServer->Run();
    return true;
}

bool NetComm::AutoHost() {
    Expect(!physicsThread->IsCurrentThread());
    if (launch->mode != LaunchOptions::Mode::host) return false;
    playerFile->SetGameMode(multiplayerMode, false);
    mpFile->announceHost.SetClamped(true);
    if (options->skipOptions) return Host(false);
    ShowMenuPage(launch->gameName.empty() ? "MULTIPLAYER_CREATEGAME" : "SELECTCIRCUITPAGE");
    return true;
}

void NetComm::AutoJoin() {
    if (launch->mode != LaunchOptions::Mode::join) return;
    playerFile->SetGameMode(multiplayerMode, false);
    if (launch->joinsByName ? JoinListedServer() : JoinAddress()) return;
    if (options->endProgram) return LeaveSession();  // the player has closed the window meanwhile
    if (!optionsScreens) return ShowMessage(failureText, "Error");
    ShowGameMessage(failureText, false);
    ShowMenuPage("AutoJoin Failure Page");
}

bool NetComm::JoinAddress() {
    if (optionsScreens) (void)ShowJoinPage();
    if (!Join(launch->joinAddress, launch->password) || !AwaitJoin()) return false;
    if (optionsScreens) FollowAdmission();
    return true;
}

bool NetComm::JoinListedServer() {
    browser->details.StopAllDetailsFetches();
    browser->ApplyEndpoint();
    // The account comes from the environment: there may be no menus in which to type it, and other users of
    // the machine can read a command line.
    const char *email = std::getenv("KELVANE_MATCHMAKER_EMAIL"),
               *word = std::getenv("KELVANE_MATCHMAKER_PASSWORD");
    if (!email || !word || !browser->matchmaker.HasEndpoint()) {
        TRACE(1,
              "A server's name is looked up at the \"Matchmaker Address\", with the account in "
              "KELVANE_MATCHMAKER_EMAIL and KELVANE_MATCHMAKER_PASSWORD");
        return Fail(TranslateText("There is no matchmaker to ask for that server."));
    }
    browser->matchmaker.SetAccount(email, word);
    browser->matchmaker.RetrieveServersAndWait("ascend", "server_name", "is", launch->joinAddress);
    if (browser->matchmaker.GetServerCount() == 0) return Fail(TranslateText(GetJoinTimeoutText()));
    if (!optionsScreens) return browser->SendJoinRequest(0, launch->password) && AwaitJoin();
    const std::string_view missing = PressJoinButton(launch->password);
    return missing.empty() || Fail(TranslateText(missing));
}

bool NetComm::AwaitJoin() {
    constexpr double pollInterval = 20;  // ms
    JoinState state = JoinState::waiting;
    while (!options->endProgram && (state = PollJoin()) == JoinState::waiting) {
        osMan->PumpMessages();
        platform::SleepMs(pollInterval);
    }
    return state == JoinState::joined;
}
