// Pings keep a silent connection alive. A peer that stays silent for too long is dropped.
#include "foundation/text.h"
#include "net/session/netmanager.h"

using platform::AddressText;

namespace {
constexpr double silenceBeforePing = 0.5, pingInterval = 0.2;  // shares of the connection time-out
}  // namespace

void NetManager::Maintain(NetConnection& connection) {
    const double now = GetTime(), silence = now - connection.lastActivity;
    const double timeout = params.timing.connectionTimeout;
    if (silence > timeout) {
        DropConnection(connection, FormatText("Maint Drop - conET=(%8.4f) lastActivity=(%8.4f) dt=(%8.4f)",
                                              now, connection.lastActivity, silence));
    } else if (connection.dropFlag) {
        DropConnection(connection, "Drop Flag Set");
    } else if (connection.HasNode() && connection.udpAddress.port != 0 &&
               silence > silenceBeforePing * timeout && now - connection.lastPing > pingInterval * timeout) {
        QueuePing(connection.udpAddress);
        connection.lastPing = now;
    }
}

// --- pings ----------------------------------------------------------------------------------------

void NetManager::QueuePing(Endpoint address) {
    QueueMessage(NetMessageKind::ping, NumberPayload(float(GetTime())), SendParams::ToAddress(address), {});
    Report(routine, "Queued ping to %s", EndpointText(address).c_str());
}

void NetManager::HandlePing(NetConnection& from, NetBytes payload) {
    from.lastPing = GetTime();
    Report(routine, "Ping Request from %s", AddressText(from.tcpAddress.address).c_str());
    const float echoed = ReadNumberPayload<float>(payload).value_or(-1);
    SendUdp(NetFrame(NetMessageKind::pingAck, NumberPayload(echoed)), from.udpAddress, from.ownAddress);
}

void NetManager::HandlePingAck(NetConnection& from, NetBytes payload) {
    const std::optional<float> echoed = ReadNumberPayload<float>(payload);
    if (!echoed) return;
    const double roundTrip = double(float(GetTime())) - *echoed;  // rounded as the ping's own time was
    if (!(roundTrip >= 0 && roundTrip <= params.timing.connectionTimeout)) return;
    const int oneWay = int(roundTrip * 1000) / 2;
    pings[from.tcpAddress.address].RecordPing(oneWay);
    Report(routine, "Ping Ack from %s - (%d milliseconds)", AddressText(from.tcpAddress.address).c_str(),
           oneWay);
}

std::optional<PingStats> NetManager::GetNodePing(size_t index) const {
    const Lock lock(mutex);
    if (index >= nodes.records.size()) return std::nullopt;
    const auto found = pings.find(GetNodeAddress(nodes.records[index].id));
    if (found == pings.end()) return std::nullopt;
    return found->second;
}

void NetManager::ResetSenderPing(uint32_t address) {
    const Lock lock(mutex);
    pings.erase(address);
}
