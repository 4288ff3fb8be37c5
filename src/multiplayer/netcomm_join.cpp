// Joining a network session, and what a player reads when that fails.
#include <future>

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/admission.h"
#include "multiplayer/session/launchoptions.h"
#include "multiplayer/session/playertable.h"
#include "net/netinterface.h"
#include "net/session/netmanager.h"
#include "net/transport/hostresolver.h"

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

// The host that is being looked up. Name servers are asked on another thread: one that does not answer takes
// ten seconds and more, in which the menus have to go on.
struct {
    std::string address, password;
    std::future<std::string> endpoint;
} lookup;

}  // namespace

bool NetComm::BeginAttempt() {
    LeaveSession();
    failureText.clear();
    runFailed = false;
    if (!net) return Fail(TranslateText("There is no network."));
    net->SetNagle(mpFile->nagleAlgorithm);
    return true;
}

bool NetComm::Join(std::string_view address, std::string_view password) {
    Expect(!physicsThread->IsCurrentThread());
    if (!BeginAttempt()) return false;
    const std::string whole = WithPort(address, mpFile->wanJoinPort);
    std::packaged_task<std::string()> task([whole] { return Resolve(whole); });
    lookup = {std::string(address), std::string(password), task.get_future()};
    platform::ParseEndpoint(whole) ? task() : std::thread(std::move(task)).detach();
    role = NetworkRole::joining;
    return PollJoin() != JoinState::failed;
}

NetComm::JoinState NetComm::PollJoin() {
    Expect(!physicsThread->IsCurrentThread());
    if (!IsNetworkGame() || IsHosting()) return JoinState::failed;
    if (lookup.endpoint.valid()) {
        if (lookup.endpoint.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
            return JoinState::waiting;
        const std::string endpoint = lookup.endpoint.get();
        if (endpoint.empty() || net->GetManager().Join(endpoint, lookup.password) != NetResult::ok) {
            Fail(TranslateText("Cannot reach the address") + " " + lookup.address);
            return JoinState::failed;
        }
        joinDeadline = platform::PerformanceTime() + joinPatience;
    }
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
    // The player's record is published at once: until then the others take him for a spectator, and his track
    // may load for long.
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
