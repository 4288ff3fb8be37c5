// The question for the host's time, and the host's answer.
#include <cmath>

#include "net/session/netmanager.h"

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
