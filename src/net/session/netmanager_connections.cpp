// The list of connections: who is added, and what goes when one is dropped.
#include <ranges>
#include <utility>

#include "net/session/netmanager.h"

void NetManager::AddConnection(std::shared_ptr<NetConnection> connection) {
    connection->begun = connection->lastActivity = connection->lastPing = GetTime();
    connection->ownAddress = connection->socket.GetLocal().address;
    ConfigureStream(connection->socket);
    for (const auto& old : Connections(connections)) {
        if (old->tcpAddress != connection->tcpAddress) continue;
        Report(routine, "Found duplicate of connection being added!  Dropping -> (%s)",
               EndpointText(old->tcpAddress).c_str());
        DropConnection(*old, "Duplicate connection");
    }
    connections.push_back(std::move(connection));
}

void NetManager::DropConnection(NetConnection& connection, std::string_view reason) {
    const auto listed = std::ranges::find(connections, &connection, &std::shared_ptr<NetConnection>::get);
    if (listed == connections.end())
        return Report(notable, "ERROR DROPPING CONNECTION! DOES NOT EXIST IN CONNECTION LIST");
    const std::shared_ptr<NetConnection> keptAlive = *listed;
    const uint32_t address = connection.tcpAddress.address;
    const int node = connection.node;
    // Removing its node, below, can end the session, which drops the connection again.
    if (std::exchange(connection.closing, true)) {
        connections.erase(listed);
        return;
    }
    connection.dropFlag = true;
    NoteBriefVisit(connection);
    FlushStream(connection);
    connection.socket.Finish();
    GetResponse().ConnectionClosed(platform::AddressText(address),
                                   reason.empty() ? "Unknown Reason" : reason);

    // The node goes while it still has its connection, so that the owner hears of it.
    if (connection.HasNode()) {
        if (RemoveNode(node))
            Report(routine, "Removed node (%d) successfully", node);
        else
            Report(notable, "COULD NOT REMOVE ASSOCIATED NODE (%d) !!!", node);
    }
    std::erase(connections, keptAlive);
    if (std::ranges::none_of(connections,
                             [&](const auto& other) { return other->tcpAddress.address == address; }))
        ResetSenderPing(address);
    if (state == NetSessionState::joinRequested) FailJoin(JoinFailure::noConnection);
    thread.Wake();  // so that it lets go of the socket
}

void NetManager::DropConnectionByAddress(Endpoint address, std::string_view reason) {
    if (NetConnection* connection = FindNodeConnection(address)) return DropConnection(*connection, reason);
    Report(notable, "*****>> ERROR - could not drop connection addressed (%s) - no associated conInfo",
           platform::AddressText(address.address).c_str());
}

NetConnection* NetManager::FindConnection(int node) const {
    for (const auto& connection : connections)
        if (connection->HasNode() && connection->node == node) return connection.get();
    return nullptr;
}

// A player who reconnects after a crash often has his old address. The newest connection is searched first,
// or the dead one would get his datagrams and be kept alive by them.
NetConnection* NetManager::FindNodeConnection(Endpoint udpAddress) const {
    for (const auto& connection : connections | std::views::reverse)
        if (connection->udpAddress == udpAddress && connection->HasNode()) return connection.get();
    return nullptr;
}

// --- coming and going in a loop -------------------------------------------------------------------
// A player who comes and goes in a loop costs a host the time to load his vehicle each time, and some lines
// of its log. One who mistypes the password or has the wrong mod is back after some seconds, and several may
// sit behind one router.
namespace {
// A brief visit lasts at most 10 s. Each takes 5 s from an allowance of its address, which is full at 30
// times that.
constexpr double briefVisit = 10, visitCost = 5, mostVisits = 30 * visitCost;
}  // namespace

void NetManager::NoteBriefVisit(const NetConnection& visitor) {
    const double now = GetTime();
    if (!IsHosting() || now - visitor.begun > briefVisit) return;
    std::erase_if(visitors, [now](const auto& known) { return known.second.IsFull(now); });
    visitors.try_emplace(visitor.tcpAddress.address, mostVisits).first->second.Take(visitCost, now);
}

bool NetManager::IsRestless(Endpoint caller) {
    const auto known = visitors.find(caller.address);
    if (known == visitors.end() || known->second.GetLeft(GetTime()) >= visitCost) return false;
    if (!std::exchange(known->second.isExceeded, true))
        GetResponse().Flooded(noNode, platform::AddressText(caller.address));
    return true;
}
