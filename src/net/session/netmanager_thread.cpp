// The network thread's loop, and what goes by the clock: maintenance, pings and the question for the host's
// time.
#include <cmath>

#include "foundation/text.h"
#include "foundation/timer.h"
#include "net/session/netmanager.h"

using platform::AddressText;

namespace {

constexpr double maxPassTime = 10;  // s; a process that stood still does not make up for it
constexpr int passesPerReport = 2500;
constexpr double silenceBeforePing = 0.5, pingInterval = 0.2;  // of the connection time-out

}  // namespace

void NetManager::MainThread() {
    const double interval = params.timing.maintenanceInterval;
    Stopwatch watch;
    double sinceMaintenance = 0;      // s
    int64_t passes = 0, skipped = 0;  // skipped: those that found nothing to do
    while (thread.NextPass()) {
        const double rest = outgoing.GetCount() > 0 ? 0 : std::max(interval - sinceMaintenance, 0.0);
        const int received = ReceivePass(int(std::ceil(rest * 1000)));
        const int sent = SendPass();

        sinceMaintenance += std::clamp(watch.Lap(), 0.0, maxPassTime);
        if (sinceMaintenance > interval) {
            RunMaintenance(sinceMaintenance);
            sinceMaintenance = 0;
        }
        if (received + sent == 0)
            ++skipped;
        else if (++passes % passesPerReport == 0)
            Report(notable, "<<<<<<<<<<<| Completed MainThread() Pass %d (%d s / %d r)", int(passes), sent,
                   received);
    }

    const double seconds = std::max(watch.GetElapsed(), 0.0001);
    const std::string dashes = "------------------------------------------------------------";
    const std::string stars = "|**********************************************************|";
    for (const std::string& line :
         {dashes, stars, stars, std::string("|**       MainThread() Exiting                           **|"),
          FormatText("|** %d passes in %8.2f seconds (%8.3f p/s)", int(passes), seconds,
                     double(passes) / seconds),
          FormatText("|** %d passes skipped in %8.2f seconds (%8.3f p/s)", int(skipped), seconds,
                     double(skipped) / seconds),
          stars, stars, dashes})
        Report(notable, "%s", line.c_str());
}

void NetManager::RunMaintenance(double elapsed) {
    const Lock lock(mutex);
    acceptPaused = false;
    AdvanceRetryQueue(elapsed);
    MaintainJoin();
    watched = connections;
    for (const auto& connection : watched)
        if (!connection->closing) Maintain(*connection);
    watched.clear();
    RunNodeUpdateRound();
}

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

// --- the host's time ------------------------------------------------------------------------------

void NetManager::SendSyncRequest() {
    QueueMessage(NetMessageKind::syncRequest, NumberPayload(sync.BeginRequest(GetTime())),
                 SendParams::ToAll(), {});
}

void NetManager::HandleSyncRequest(NetConnection& from, NetBytes payload) {
    const int node = from.node;
    const Endpoint address = from.udpAddress;
    const uint32_t ownAddress = from.ownAddress;
    const std::optional<uint32_t> id = ReadNumberPayload<uint32_t>(payload);
    const std::optional<SyncAnswer> answer = id ? GetResponse().GetSyncAnswer(node) : std::nullopt;
    if (!answer) return;
    SendUdp(NetFrame(NetMessageKind::syncResponse, AsNetBytes(SyncResponsePayload{*id, *answer}.Write())),
            address, ownAddress);
    Report(routine, "Responded To Sync Request: ID(%d) from NODE(%d) at appET(%.3f)", int(*id), node,
           answer->time);
}

void NetManager::HandleSyncResponse(NetConnection&, NetBytes payload) {
    if (const std::optional<SyncResponsePayload> read = SyncResponsePayload::Read(payload))
        sync.TakeResponse(*read, GetTime());
}
