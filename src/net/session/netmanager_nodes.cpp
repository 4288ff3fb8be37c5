// The node table and the session's description, and how both reach every node. A client sends its own record
// to the host; the host passes every marked record on to all, the publisher included.
#include "net/session/netmanager.h"

// --- the description ------------------------------------------------------------------------------

SessionDesc NetManager::GetSessionDesc() const {
    const Lock lock(mutex);
    SessionDesc description = session;
    description.endpoint.port = udpSocket.GetLocal().port;
    return description;
}

uint16_t NetManager::GetListenPort() const {
    const Lock lock(mutex);
    return listenSocket.GetLocal().port;
}

void NetManager::SetSessionDesc(const SessionDesc& description) {
    const Lock lock(mutex);
    session = description;
    session.data.resize(std::min(session.data.size(), SessionDesc::maxDataSize));
    rules.SetNodeLimit(session.maxPlayers);
    if (IsHosting()) SendSessionUpdate(SendParams::ToAll());
}

void NetManager::SendSessionUpdate(const SendParams& to) {
    QueueMessage(NetMessageKind::sessionUpdate, AsNetBytes(session.Write()), to, reliably);
}

void NetManager::HandleSessionUpdate(NetConnection&, NetBytes payload) {
    const std::optional<SessionDesc> description = SessionDesc::Read(payload);
    if (!description) return;
    SetSessionDesc(*description);
    GetResponse().SessionUpdate(*description);
}

// --- looking at the table -------------------------------------------------------------------------

std::vector<uint8_t> NetManager::GetLocalNodeData() const {
    const Lock lock(mutex);
    return localNode.data;
}

int NetManager::GetLocalNodeIndex() const {
    const Lock lock(mutex);
    return std::max(nodes.IndexOf(localId), 0);
}

size_t NetManager::GetNodeCount() const {
    const Lock lock(mutex);
    return nodes.records.size();
}

std::optional<NodeRecord> NetManager::CopyNodeAt(size_t index) const {
    const Lock lock(mutex);
    if (index >= nodes.records.size()) return std::nullopt;
    return nodes.records[index];
}

std::optional<NodeRecord> NetManager::CopyNodeById(int id) const {
    const Lock lock(mutex);
    return CopyNodeAt(size_t(nodes.IndexOf(id)));
}

void NetManager::ReportAllNodeData() {
    const Lock lock(mutex);
    for (size_t index = 0; index < nodes.records.size(); ++index) {
        const NodeRecord& node = nodes.records[index];
        GetResponse().NodeData(int(index), node.id, node.kind, node.data);
    }
}

uint32_t NetManager::GetNodeAddress(int id) const {
    const Lock lock(mutex);
    const NetConnection* connection = FindConnection(id);
    return connection ? connection->tcpAddress.address : 0;
}

// --- coming and going -----------------------------------------------------------------------------

NodeRecord& NetManager::AddNode(int id, NodeKind kind) {
    inbox.Forget(id);  // or the unread words of the id's last owner would count as this one's
    nodes.records.push_back({id, kind});
    packer.SetNodes(nodes.GetIds());
    return nodes.records.back();
}

void NetManager::AdoptLocalNode(int id) {
    localNode = *nodes.Find(id);
    localId = id;
}

bool NetManager::RemoveNode(int id) {
    const Lock lock(mutex);
    // The node's last messages go first, and no update of it may follow the news that it has gone.
    SendAllQueued();
    if (!nodes.Find(id)) return false;
    const bool wasServer = nodes.Find(id)->kind == NodeKind::server;
    std::erase_if(nodes.records, [&](const NodeRecord& node) { return node.id == id; });
    packer.SetNodes(nodes.GetIds());
    for (NodeRecord& node : nodes.records) node.Mark();  // their indices have moved: all are sent again

    if (NetConnection* connection = FindConnection(id)) {
        const uint32_t address = connection->tcpAddress.address;
        SendTcp(NetFrame(NetMessageKind::connectionClosed, {}), *connection);
        connection->dropFlag = true;
        connection->node = noNode;
        rules.NoteDeparture(address);
        GetResponse().NodeRemove(platform::AddressText(address), id, 0);
        Report(routine, "removing connection because node is associated with removed server");
    }
    if (IsHosting())
        SendTcp(NetFrame(NetMessageKind::nodeRemoved, NumberPayload(uint32_t(id))), SendParams::ToAll());
    if (wasServer && state == NetSessionState::joined) LeaveSession();
    return true;
}

void NetManager::SetTrusted(int id, bool trusted) {
    const Lock lock(mutex);
    if (NetConnection* connection = FindConnection(id)) connection->isTrusted = trusted;
}

bool NetManager::PurgeOrphanNodes() {
    const Lock lock(mutex);
    if (!IsHosting()) return false;
    bool removed = false;
    for (int id = 0; id < maxNodes; ++id)
        if (nodes.IndexOf(id) > 0 && !FindConnection(id)) removed |= RemoveNode(id);
    return removed;
}

void NetManager::HandleConnectionClosed(NetConnection& from, NetBytes) { RemoveNode(from.node); }

void NetManager::HandleNodeRemoved(NetConnection&, NetBytes payload) {
    const std::optional<int32_t> id = ReadNumberPayload<int32_t>(payload);
    if (!id) return;
    if (*id == localId && state == NetSessionState::joined)
        LeaveSession();
    else
        RemoveNode(*id);
}

// --- published data -------------------------------------------------------------------------------

bool NetManager::SetLocalNodeData(NetBytes data) {
    if (data.size() > AppDataSegment::maxDataSize) return false;
    const Lock lock(mutex);
    localNode.data.assign(data.begin(), data.end());
    localNode.Mark();
    RunNodeUpdateRound();
    return true;
}

bool NetManager::SetNodeData(int id, NetBytes data, bool mark) {
    const Lock lock(mutex);
    NodeRecord* node = nodes.Find(id);
    if (!node || data.size() > AppDataSegment::maxDataSize) return false;
    node->data.assign(data.begin(), data.end());
    if (mark) node->Mark();
    return true;
}

void NetManager::ShowAbsentNode(int to, int id, NetBytes data) {
    const Lock lock(mutex);
    const AppDataSegment segment{NodeKind::client, id, int(nodes.records.size()), data};
    QueueMessage(NetMessageKind::nodeUpdate, AsNetBytes(segment.Write()), SendParams::ToNode(to), reliably);
}

void NetManager::HideAbsentNode(int to, int id) {
    const Lock lock(mutex);
    QueueMessage(NetMessageKind::nodeRemoved, NumberPayload(uint32_t(id)), SendParams::ToNode(to), reliably);
}

void NetManager::ApplyNodeUpdate(NetConnection& from, NetBytes payload) {
    const std::optional<AppDataSegment> segment = AppDataSegment::Read(payload);
    if (!segment || segment->id == noNode || segment->id >= maxNodes) return;
    // A client speaks for itself only, and a session has one server.
    if (IsHosting() && segment->id != from.node) return;
    const bool isServer = !IsHosting() && (segment->id == from.node || !from.HasNode());
    if (segment->kind != NodeKind::client && !(segment->kind == NodeKind::server && isServer)) return;

    NodeRecord* node = nodes.Find(segment->id);
    if (!node) node = &AddNode(segment->id, segment->kind);
    if (node->kind != segment->kind) return;
    node->data.assign(segment->data.begin(), segment->data.end());
    node->updateCounter = IsHosting();
    if (node->kind == NodeKind::server) from.node = node->id;
}

void NetManager::BroadcastNodeUpdates(int destination, bool force) {
    if (NodeRecord* own = nodes.Find(localId); own && (force || localNode.IsMarked())) {
        own->data = localNode.data;
        own->Mark();
        localNode.Unmark();
    }
    if (destination == localId) return;
    for (size_t index = 0; index < nodes.records.size(); ++index) {
        const NodeRecord& node = nodes.records[index];
        if (!force && !node.IsMarked()) continue;
        if (!IsHosting() && node.id != localId) continue;
        // A client sends its local data: its entry in the table may hold an older state that the host has
        // sent back.
        const AppDataSegment segment{node.kind, node.id, int(index),
                                     IsHosting() ? node.data : localNode.data};
        QueueMessage(NetMessageKind::nodeUpdate, AsNetBytes(segment.Write()), SendParams::ToNode(destination),
                     reliably);
    }
}

void NetManager::RunNodeUpdateRound() {
    for (const NodeRecord& node : nodes.records)
        if (IsHosting() || node.kind == NodeKind::server) BroadcastNodeUpdates(node.id, false);
    for (NodeRecord& node : nodes.records) node.Unmark();
}
