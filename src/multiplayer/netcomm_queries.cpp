// What this node and the host publish, and what the rest of the game asks about the session.
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/mpfile.h"
#include "multiplayer/messages/netreceiver.h"
#include "multiplayer/messages/netsender.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/admission.h"
#include "multiplayer/session/launchoptions.h"
#include "multiplayer/session/netcommresponse.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/session/qualifyingorder.h"
#include "multiplayer/session/sessionchanges.h"
#include "multiplayer/session/spectators.h"
#include "multiplayer/traffic/latency.h"
#include "multiplayer/traffic/throttle.h"
#include "net/netinterface.h"
#include "racecontrol/sessiontypes.h"

// --- roles ----------------------------------------------------------------------------------------
int32_t NetComm::GetNetworkRole() const {
    const int32_t now = role;
    return now == NetworkRole::joining && IsSessionActive() ? NetworkRole::client : now;
}

bool NetComm::IsHosting() const { return role == NetworkRole::server || role == NetworkRole::host; }

bool NetComm::IsServer() const {
    return role == NetworkRole::server || launch->mode == LaunchOptions::Mode::dedicated;
}

bool NetComm::IsSessionActive() const {
    const NetSessionState state = net ? net->GetSessionState() : NetSessionState::none;
    return state == NetSessionState::joined || state == NetSessionState::hosting;
}

// Without a session, or once it has been lost, this node counts as number 0, the first.
int32_t NetComm::GetLocalNodeId() const { return net ? std::max(net->GetLocalNodeId(), 0) : 0; }

// --- what is published ----------------------------------------------------------------------------
void NetComm::SetMyPlayerInfo(const NetPlayerInfo& info) {
    if (!net) return;
    const std::string bytes = info.Write();
    if (AsNetText(net->GetLocalNodeData()) == bytes)
        return response->Log("SetMyPlayerInfo() called but nothing has changed");
    response->Log(net->SetLocalNodeData(AsNetBytes(bytes)) ? "SetMyPlayerInfo() succeeded"
                                                           : "SetMyPlayerInfo() failed");
}

std::optional<NetPlayerInfo> NetComm::GetMyPlayerInfo() const {
    NetPlayerInfo info;
    return IsSessionActive() && info.Read(net->GetLocalNodeData()) ? std::optional(info) : std::nullopt;
}

std::optional<NetSessionSettings> NetComm::GetSessionSettings() const {
    return IsNetworkGame() ? NetSessionSettings::Read(net->GetSessionDesc().data) : std::nullopt;
}

std::optional<NetSessionSettings> NetComm::ReadSessionSettings() const {
    std::optional<NetSessionSettings> settings = GetSessionSettings();
    if (settings) settings->maxPlayers = net->GetSessionDesc().maxPlayers;
    return settings;
}

void NetComm::WriteSessionSettings(const NetSessionSettings& settings) {
    if (!IsHosting()) return;
    SessionDesc description = net->GetSessionDesc();
    const std::string bytes = settings.Write();
    if (AsNetText(description.data) == bytes) return;
    description.data.assign(bytes.begin(), bytes.end());
    description.maxPlayers = settings.maxPlayers;
    net->SetSessionDesc(description);
}

// --- messages -------------------------------------------------------------------------------------
void NetComm::SendEvent(const GameEvent& event, SendKind kind, int node, bool count) {
    sender->SendEvent(event, kind, node);
    if (count && IsHosting()) throttle->DebitNode(node, int(WireMessage::headerSize) + event.payloadLength);
}

double NetComm::GetLocationSendInterval(int32_t) const {
    return IsHosting() ? 1 / NetSender::mostLocations : sender->locationSendInterval.load();
}

// --- sessions -------------------------------------------------------------------------------------
// A client begins with practice, and learns the host's real session from the first message.
int32_t NetComm::GetServerSession() const { return SessionNumber::practice; }

void NetComm::BuildQualifyingOrder() { qualifying->BuildQualifyingOrder(); }
void NetComm::ApplyServerQualifyingOrder() { qualifying->ApplyServerQualifyingOrder(); }
bool NetComm::IsTrackChangePending() const { return changes->IsTrackChangePending(); }
bool NetComm::IsSyncNotifyRecent() const { return changes->syncNoticeTimer > 0; }

bool NetComm::SessionAllowsVoting() const {
    const auto settings = GetSessionSettings();
    return settings && settings->Has(NetSessionSettings::dedicated);
}

bool NetComm::IsBusy() const {
    return IsNetworkGame() && !IsHosting() && (!admission->IsVerified() || IsTrackChangePending());
}

bool NetComm::IsConnectionStalled() const {
    constexpr float forHost = 20, forClient = 1.25f;  // s
    return receiver->silence > (IsHosting() ? forHost : forClient);
}

// --- players --------------------------------------------------------------------------------------
int32_t NetComm::GetPlayerInfoCount() const { return players->GetPlayerInfoCount(); }
void NetComm::SelectNextPassenger() { Spectators::ToggleRideAlong(); }
bool NetComm::IsAIToggleAllowed() const { return !IsNetworkGame() || mpFile->received.allowAIToggle; }

bool NetComm::IsVehicleTaken(std::string_view vehicleName) const {
    if (!IsNetworkGame() || !mpFile->received.uniqueVehicleCheck) return false;
    const std::string_view name = vehicleName.substr(0, NetPlayerInfo::longestVehicleFile);
    return std::ranges::any_of(players->CopyEntries(), [&](const NetPlayer& other) {
        return other.node != GetLocalNodeId() && other.info.IsDriver() &&
               TextEqualNoCase(other.info.vehicle.file, name);
    });
}

float NetComm::GetSlotLatency(int32_t slot) const {
    const int owner = players->GetSlotOwner(slot);
    return owner == noNode ? 0 : stats->GetNodeLatency(owner, false).seconds;
}

bool NetComm::IsSlotLagging(int32_t slot) const {
    return std::fabs(GetSlotLatency(slot)) > mpFile->received.collisionFadeThreshold;
}

std::optional<int32_t> NetComm::GetMyPlayerRole() const {
    const auto own = GetMyPlayerInfo();
    return own ? std::optional(int32_t(own->kind)) : std::nullopt;
}

int32_t NetComm::GetMyDriverIndex() const {
    const auto own = GetMyPlayerInfo();
    if (!own || own->kind < PlayerKind::passenger || !own->HasSlot()) return -1;
    const VehicleSlot& slot = dynMan->slots[size_t(own->vehicle.slot)];
    for (int32_t i = 0; i < slot.driversUsed; ++i)
        if (slot.drivers[size_t(i)].id == uint16_t(own->uniqueId)) return i;
    return -1;
}
