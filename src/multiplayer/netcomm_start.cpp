// How a network session begins and ends: hosting, joining and leaving, by the menus or by the command line.
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/osman.h"
#include "game/physicsthread.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "multiplayer/browser/serverbrowser.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/messages/netsender.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/rules/consistency.h"
#include "multiplayer/session/admission.h"
#include "multiplayer/session/launchoptions.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/session/sessionchanges.h"
#include "net/netinterface.h"
#include "net/session/netmanager.h"
#include "net/transport/hostresolver.h"
#include "screens/frontend.h"
#include "screens/gamemessage.h"
#include "screens/multiplayer/joining.h"
#include "screens/multiplayer/passwords.h"
#include "ui/options.h"
#include "ui/widgets/scrollingselect.h"

namespace {

constexpr double joinPatience = 7.5;  // s

std::string_view DescribeJoinFailure(JoinFailure failure) {
    switch (failure) {
        case JoinFailure::otherApplication:
            return "The server runs another version of the game.";
        case JoinFailure::sessionFull:
            return "The server is full.";
        case JoinFailure::notAccepting:
            return "The server lets nobody join during this session.";
        case JoinFailure::wrongPassword:
            return "The password is wrong.";
        case JoinFailure::banned:
            return "Banned from server.";
        case JoinFailure::noAnswer:
            return NetComm::GetJoinTimeoutText();
        case JoinFailure::noConnection:
        case JoinFailure::none:
            break;
    }
    return "Cannot connect to the server.";
}

void ShowMenuPage(std::string_view name) {
    if (optionsScreens) optionsScreens->GoToPage(name);
}

// Joins the first listed server as a person would. Gives what the menus lack for that.
std::string_view PressJoinButton(std::string_view password) {
    if (!optionsScreens->GoToPage("KV2_MULTI_JOIN_MAIN"))
        return "Could not find options page \"MPLOBBY\" for auto-join";
    optionsScreens->EnterShownPage();  // later it would give up the join
    auto* servers = GetUniqueWidget<Options_ScrollingSelect>(APP_Unique_Selbox_Multiplayer_GameList);
    if (!servers)
        return "Could not find options gizmo \"APP_Unique_Selbox_Multiplayer_GameList\" for auto-join";
    servers->ClearItems();
    servers->Update();
    servers->SelectIndex(0);
    Options_BaseGizmo* button = FindOnShownPage(APP_Button_Multiplayer_Join);
    if (!button) return "Could not find options gizmo \"APP_Button_Multiplayer_Join\" for auto-join";
    ShowPasswordOfChosenServer();
    typedPasswords.shown = password;
    button->OnClick();
    return {};
}

// The address with its host as a number; empty when the host is unknown.
std::string Resolve(const std::string& address) {
    const size_t colon = address.find(':');
    const uint32_t host = HostResolver::Resolve(address.substr(0, colon));
    return host == 0 ? "" : HostResolver::AddressToText(host) + address.substr(colon);
}

}  // namespace

bool NetComm::BeginAttempt() {
    LeaveSession();
    failureText.clear();
    runFailed = false;
    if (!net) return Fail(TranslateText("There is no network."));
    net->SetNagle(mpFile->nagleAlgorithm);
    return true;
}

// --- hosting --------------------------------------------------------------------------------------
bool NetComm::Host(bool dedicated, std::string_view gameName) {
    if (!BeginAttempt()) return false;
    // Closed until there are settings to send to those who join.
    net->SetAcceptMode(AcceptMode::closed);
    net->SetPassword(sessionPassword);
    if (net->GetManager().Host(uint8_t(mpFile->maxMPPlayers)) != NetResult::ok)
        return Fail(TranslateText("Cannot open a port for the session."));
    role = dedicated ? NetworkRole::server : NetworkRole::host;

    NetSessionSettings settings;
    settings.serverName = gameName.empty() ? launch->gameName : gameName;
    if (settings.serverName.empty()) settings.serverName = playerFile->GetDriverName();
    settings.FillFromLocal();
    WriteSessionSettings(settings);
    Admission::SetSelfAsReady(-1);
    players->RebuildNodeMaps();
    net->SetAcceptMode(AcceptMode::open);
    TRACE(1, "Hosting \"%s\" on port %d for UDP and %d for TCP", settings.serverName.c_str(),
          net->GetSessionDesc().endpoint.port, net->GetManager().GetListenPort());
    return true;
}

void NetComm::SetSessionPassword(std::string_view password) {
    constexpr int longest = 30;
    sessionPassword = CopyStringN(password, longest);
    if (IsHosting()) net->SetPassword(sessionPassword);
}

// --- joining --------------------------------------------------------------------------------------
bool NetComm::Join(std::string_view address, std::string_view password) {
    if (!BeginAttempt()) return false;
    const std::string endpoint = Resolve(WithPort(address, mpFile->wanJoinPort));
    if (endpoint.empty() || net->GetManager().Join(endpoint, password) != NetResult::ok)
        return Fail(TranslateText("Cannot reach the address") + " " + std::string(address));
    role = NetworkRole::joining;
    joinDeadline = platform::PerformanceTime() + joinPatience;
    return true;
}

NetComm::JoinState NetComm::PollJoin() {
    if (!IsNetworkGame() || IsHosting()) return JoinState::failed;
    const NetSessionState state = net->GetSessionState();
    if (state == NetSessionState::none) {
        Fail(TranslateText(DescribeJoinFailure(net->GetJoinFailure())));
    } else if (state != NetSessionState::joined) {
        if (platform::PerformanceTime() < joinDeadline) return JoinState::waiting;
        Fail(TranslateText(GetJoinTimeoutText()));
    } else if (!joinDeadline || CompleteJoin()) {
        return JoinState::joined;
    }
    return JoinState::failed;
}

bool NetComm::CompleteJoin() {
    joinDeadline.reset();
    role = NetworkRole::client;
    // Published at once: until then the others take the player for a spectator, and his track may load for
    // long.
    SetMyPlayerInfo(Admission::DescribeLocalPlayer());
    players->RebuildNodeMaps();
    return TakeOverHostSettings();
}

bool NetComm::TakeOverHostSettings() {
    const std::optional<NetSessionSettings> settings = ReadSessionSettings();
    if (!settings) return Fail(TranslateText(DescribeJoinFailure(JoinFailure::otherApplication)));
    TRACE(2, "Join Session was successful, setting local session description:");
    TRACE(2, " ** Session Name:  %s", settings->serverName.c_str());
    TRACE(2, " ** Scene Base:    %s", settings->track.c_str());
    TRACE(2, " ** Human Opp:     %d", players->GetOccupiedVehicleCount());
    TRACE(2, " ** Max Players:   %d", settings->maxPlayers);
    const std::optional<std::string> missing = settings->Apply();
    return !missing || Fail(*missing);
}

std::string NetComm::GetJoinProgressText() const {
    return GetNetworkRole() == NetworkRole::joining ? TranslateText("Joining...") : failureText;
}

// --- leaving --------------------------------------------------------------------------------------
bool NetComm::Fail(std::string reason) {
    TRACE(1, "%s", reason.c_str());
    failureText = std::move(reason);
    runFailed = options->skipOptions;
    LeaveSession();
    return false;
}

void NetComm::LeaveSession() {
    if (!net) return;
    if (IsHosting()) browser->StopPublishing(false);
    net->LeaveSession();
    net->SuspendThread();
    physicsThread->EndNetworkClock();  // that host's pace is no other session's
    role = NetworkRole::none;
    game->SetSessionMode(Game::sessionModeAuthority);
    abandoned = false;
    changes->Reset();
    sender->Reset();
    opponents->Reset();
    *consistency = {};  // the next host has closed no track
    chat->pendingCommands.clear();
    players->Clear();
    ForgetDepartedNodes();
}

void NetComm::AbandonSession(std::string_view reason) {
    if (!abandoned) runFailed = options->skipOptions;
    EndSession(std::string(reason));
}

void NetComm::EndSession(std::string reason) {
    if (abandoned.exchange(true)) return;
    TRACE(1, "%s", reason.c_str());
    net->LeaveSession();
    game->RunOnMainThread([this, reason = std::move(reason)] {
        failureText = reason;
        options->endSessionRequested = true;
    });
}

// --- by the command line --------------------------------------------------------------------------
void NetComm::ParseCommandLine(std::string_view text) {
    *launch = LaunchOptions::Parse(text);
    if (launch->queryDevelopment) browser->EnableDevelopmentQuery();
    if (launch->mode != LaunchOptions::Mode::dedicated) return;
    config->WindowedMode = true;
    game->PlayerVehicleFlag = false;
    dedicatedServer->SetMode(launch->serverDisplay);
}

// Once Multiplayer.ini has been read.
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
    if (launch->mode != LaunchOptions::Mode::dedicated) return false;
    runFailed = !dedicatedServer->Run();
    return true;
}

bool NetComm::AutoHost() {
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
    if (!optionsScreens) return ShowMessage(failureText, "Error");
    ShowGameMessage(failureText, false);
    ShowMenuPage("AutoJoin Failure Page");
}

bool NetComm::JoinAddress() {
    if (!Join(launch->joinAddress, launch->password) || !AwaitJoin()) return false;
    if (optionsScreens) FollowAdmission();
    return true;
}

bool NetComm::JoinListedServer() {
    browser->details.StopAllDetailsFetches();
    browser->ApplyEndpoint();
    // A dedicated server has no menus in which to type the account, and other users of the machine can read a
    // command line.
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
    JoinState state;
    while ((state = PollJoin()) == JoinState::waiting) {
        osMan->PumpMessages();
        platform::SleepMs(pollInterval);
    }
    return state == JoinState::joined;
}
