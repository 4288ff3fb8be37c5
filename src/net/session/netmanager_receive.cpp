// From the sockets to the handlers. Nothing that arrives is trusted: each kind of message counts only from
// those who may send it, and no peer gets more than its turn of a pass.
#include "net/session/netmanager.h"

using platform::AddressText;
using platform::SocketError;

namespace {

constexpr int maxAcceptsPerPass = 16;
constexpr int maxDatagramsPerPass = 256;
constexpr size_t maxStrangers = 128;  // connections without a node; the oldest gives way
constexpr int heldBackWait = 2;       // ms between two looks whether the caller has made room

enum class Sender {
    applicant,  // to a host, over a connection that has no node yet
    host,       // to a client
    node,
    nodeOrHost  // the host has no node until it has described itself
};

const char* GetStreamDropReason(SocketError error) {
    static constexpr std::pair<SocketError, const char*> reasons[] = {
        {SocketError::closed, "Closed By Peer"},
        {SocketError::fault, "Fault"},
        {SocketError::invalid, "Invalid"},
        {SocketError::notSocket, "Not Socket"},
        {SocketError::notSupported, "Not Supported"},
        {SocketError::networkDown, "Network Down"},
        {SocketError::networkReset, "Network Reset"},
        {SocketError::aborted, "Aborted"},
        {SocketError::reset, "TCP connection reset"},
        {SocketError::notConnected, "Not Connected"},
        {SocketError::shutDown, "Shutdown"},
        {SocketError::timedOut, "Timed Out"}};
    for (const auto& [known, reason] : reasons)
        if (known == error) return reason;
    return nullptr;
}

bool MaySend(Sender sender, bool hosting, const NetConnection& from) {
    switch (sender) {
        case Sender::applicant:
            return hosting && !from.HasNode();
        case Sender::host:
            return !hosting;  // a client's only connection is to its host
        case Sender::node:
            return from.HasNode();
        default:
            return from.HasNode() || !hosting;
    }
}

}  // namespace

int NetManager::ReceivePass(int waitMs) {
    platform::SocketWaiter& waiter = thread.waiter;
    waiter.Clear();
    std::unique_lock lock(mutex);
    watched = connections;
    for (const auto& connection : watched) {
        const bool alive = !connection->dropFlag, heldBack = IsHeldBack(*connection);
        waiter.Add(connection->socket, alive && !heldBack, alive && !connection->outgoing.Peek().empty());
        if (heldBack || (alive && connection->hasBacklog)) waitMs = std::min(waitMs, heldBackWait);
    }
    const size_t datagrams = waiter.Add(udpSocket, true, false);
    const size_t callers = waiter.Add(listenSocket, listening && !acceptPaused, false);
    const std::shared_ptr<NetConnection> connecting = join.connecting;
    const size_t connected = connecting ? waiter.Add(connecting->socket, false, true) : 0;
    lock.unlock();

    waiter.Wait(waitMs);

    int frames = 0;
    // Streams first: they make the nodes from which datagrams count.
    for (size_t i = 0; i < watched.size(); ++i) {
        if (!waiter.IsReady(i) && !watched[i]->hasBacklog) continue;
        const Lock turn(mutex);
        frames += ReceiveStream(*watched[i], waiter.IsReady(i));
    }
    watched.clear();
    if (waiter.IsReady(datagrams)) frames += ReceiveDatagrams();
    lock.lock();
    if (waiter.IsReady(callers)) AcceptConnections();
    if (connecting && connecting == join.connecting && waiter.IsReady(connected))
        FinishConnecting(connecting->socket.TakeError());
    return frames;
}

void NetManager::AcceptConnections() {
    for (int i = 0; i < maxAcceptsPerPass; ++i) {
        platform::Socket socket;
        if (const SocketError error = listenSocket.Accept(socket); error != SocketError::none) {
            acceptPaused = error != SocketError::wouldBlock;
            return;
        }
        if (!IsHosting() || IsRestless(socket.GetPeer())) continue;
        Report(routine, "Created new TCP Socket @ port %d", socket.GetLocal().port);

        const auto isStranger = [](const auto& connection) { return !connection->HasNode(); };
        if (size_t(std::ranges::count_if(connections, isStranger)) >= maxStrangers)
            DropConnection(**std::ranges::find_if(connections, isStranger), "Too many connections");
        const auto connection = std::make_shared<NetConnection>();
        connection->tcpAddress = socket.GetPeer();
        connection->socket = std::move(socket);
        AddConnection(connection);
        Debug("TCP Connect: %s", AddressText(connection->tcpAddress.address).c_str());
    }
}

int NetManager::ReceiveDatagrams() {
    std::array<uint8_t, 8192> buffer;
    int frames = 0;
    for (int i = 0; i < maxDatagramsPerPass; ++i) {
        const platform::Transfer read = udpSocket.ReceiveFrom(buffer);
        if (read.error == SocketError::tooLong) continue;
        if (read.error != SocketError::none) break;
        const NetBytes datagram(buffer.data(), read.count);
        const Lock lock(mutex);
        if (const std::optional<std::string_view> text = GetHandshakeText(datagram)) {
            HandleHandshakeText(*text, read);
        } else if (NetConnection* from = FindNodeConnection(read.from)) {
            Dispatch(*from, datagram, false);
            ++frames;
        }
    }
    return frames;
}

// Reliable messages must not be dropped. While the caller leaves a node's share of them unread, that node's
// stream is not read either, and TCP makes it wait.
bool NetManager::IsHeldBack(const NetConnection& connection) {
    return connection.hasBacklog && connection.HasNode() && !inbox.HasRoom(connection.node, true);
}

int NetManager::ReceiveStream(NetConnection& from, bool readable) {
    if (readable && !from.hasBacklog && !from.dropFlag) {
        const platform::Transfer read = from.socket.Receive(from.incoming.GetRoom());
        from.incoming.Commit(read.count);
        if (const char* reason = GetStreamDropReason(read.error)) DropConnection(from, reason);
    }
    int frames = 0;
    from.hasBacklog = false;
    while (!from.dropFlag) {
        const NetBytes waiting = from.incoming.Peek();
        if (waiting.size() < NetFrame::headerSize || waiting.size() < NetFrame::SizeOf(waiting)) break;
        from.hasBacklog = from.HasNode() && NetFrame::KindOf(waiting) == NetMessageKind::appData &&
                          !inbox.HasRoom(from.node, true);
        if (from.hasBacklog) break;
        const NetBytes frame = waiting.first(NetFrame::SizeOf(waiting));
        from.incoming.Consume(frame.size());
        Dispatch(from, frame, true);
        ++frames;
    }
    return frames;
}

void NetManager::Dispatch(NetConnection& from, NetBytes frame, bool overTcp) {
    struct Route {
        NetMessageKind kind;
        Sender sender;
        bool tcpOnly;
        void (NetManager::*handle)(NetConnection&, NetBytes);
    };
    using enum NetMessageKind;
    static constexpr Route routes[] = {
        {joinRequest, Sender::applicant, true, &NetManager::HandleJoinRequest},
        {joinAcknowledged, Sender::host, true, &NetManager::HandleJoinAcknowledged},
        {joinRefused, Sender::host, true, &NetManager::HandleJoinRefused},
        {implData, Sender::applicant, true, &NetManager::HandleImplData},
        {connectionClosed, Sender::node, true, &NetManager::HandleConnectionClosed},
        {nodeUpdate, Sender::nodeOrHost, true, &NetManager::ApplyNodeUpdate},
        {nodeRemoved, Sender::host, true, &NetManager::HandleNodeRemoved},
        {sessionUpdate, Sender::host, true, &NetManager::HandleSessionUpdate},
        {ping, Sender::node, false, &NetManager::HandlePing},
        {pingAck, Sender::node, false, &NetManager::HandlePingAck},
        {syncRequest, Sender::node, false, &NetManager::HandleSyncRequest},
        {syncResponse, Sender::host, false, &NetManager::HandleSyncResponse},
        {accumulated, Sender::node, false, &NetManager::HandleAccumulated},
    };

    // What a message of the layer's own kinds costs, in seconds: a client sends one or two of them a second.
    constexpr double ownCost = 0.05;
    if (!NetFrame::IsWhole(frame)) return;
    if (from.HasNode()) from.lastActivity = GetTime();  // connections without a node gain no time by talking
    const NetMessageKind kind = NetFrame::KindOf(frame);
    const NetBytes payload = frame.subspan(NetFrame::headerSize);
    const bool isAppData = kind == appData && from.HasNode();
    if (kind != accumulated) {
        if (!Charge(from, isAppData ? GetResponse().GetCost(payload) : ownCost, overTcp)) return;
        const Endpoint source = overTcp ? from.tcpAddress : from.udpAddress;
        Debug("<IN%s > %s:%d %s (%d bytes)", overTcp ? "G" : " ", AddressText(source.address).c_str(),
              source.port, GetMessageKindName(kind), int(payload.size()));
    }
    if (isAppData) return inbox.Push(from.node, payload, overTcp);
    const Route* route = std::ranges::find(routes, kind, &Route::kind);
    if (route != std::end(routes) && (overTcp || !route->tcpOnly) &&
        MaySend(route->sender, IsHosting(), from))
        (this->*route->handle)(from, payload);
}

void NetManager::HandleAccumulated(NetConnection& from, NetBytes payload) {
    SplitAccumulatedMessages(payload, [&](NetBytes message) {
        if (Charge(from, GetResponse().GetCost(message), false)) inbox.Push(from.node, message, false);
    });
}

// A client who floods a host would take the room of the others' messages. The last of his allowance is kept
// for messages that cost less, and for reliable ones, which are sent only once: the sparks of a long slide
// must not cost him a lap.
bool NetManager::Charge(NetConnection& from, double cost, bool overTcp) {
    const double kept = cost * (overTcp ? 10 : 50);
    if (!IsHosting() || from.isTrusted || from.allowance.Take(cost, GetTime(), kept)) return true;
    if (!std::exchange(from.allowance.isExceeded, true))
        GetResponse().Flooded(from.node, AddressText(from.tcpAddress.address));
    return false;
}
