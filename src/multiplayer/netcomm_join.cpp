// Hosting, joining and leaving a network session.
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/browser/serverbrowser.h"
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
#include "ui/options.h"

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
