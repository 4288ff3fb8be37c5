// Sockets and connections, and the beginning and end of a session.
#include "net/session/netmanager.h"

#include <cstdarg>
#include <cstdio>
#include <ranges>
#include <utility>

#include "foundation/text.h"

using platform::Socket;
using platform::SocketError;

namespace {

constexpr size_t maxApplicationIdSize = 23;
constexpr int portsToTry = 100;

NetInterfaceParams WithShortId(NetInterfaceParams params) {
    params.applicationId = params.applicationId.substr(0, maxApplicationIdSize);
    return params;
}

}  // namespace

NetManager::NetManager(const NetInterfaceParams& given)
    : params(WithShortId(given)),
      response(given.response ? given.response : &nobody),
      clock(given.timing.clock),
      packer(outgoing, given.maxAppMessageSize) {}

NetManager::~NetManager() { CloseSockets(); }

bool NetManager::OpenSockets() {
    CloseSockets();
    const Lock lock(mutex);
    udpSocket = Socket::Datagram();
    const bool ready = OpenListenSocket();
    thread.Start([this] { MainThread(); });
    return udpSocket.IsOpen() && ready;
}

bool NetManager::OpenListenSocket() {
    listenSocket = Socket::Stream();
    // A host that starts again must not have to wait for its old connections to die away.
    return ConfigureStream(listenSocket) && listenSocket.SetOption(Socket::Option::reuseAddress, true);
}

void NetManager::CloseSockets() {
    thread.Stop();
    const Lock lock(mutex);
    LeaveSession();
    udpSocket.Close();
    listenSocket.Close();
    listening = false;
    outgoing.Clear();
    retries.clear();
}

NetResult NetManager::Host(uint8_t maxPlayers) {
    if (!OpenSockets()) return NetResult::socketFailure;
    const Lock lock(mutex);
    ResumeThread();
    session.maxPlayers = maxPlayers;
    session.hosting = true;

    const std::optional<uint16_t> udpPort = BindToPort(udpSocket, 0);
    if (!udpPort) return NetResult::socketFailure;
    Report(routine, "Bound UDP Comm socket to port %d", *udpPort);
    const std::optional<uint16_t> tcpPort = Listen();
    if (!tcpPort) return NetResult::socketFailure;
    Report(routine, "Bound TCP Listen socket to port %d", *tcpPort);

    listening = true;
    AdoptLocalNode(AddNode(nodes.GetSmallestFreeId(), NodeKind::server).id);
    state = NetSessionState::hosting;
    return NetResult::ok;
}

NetResult NetManager::Join(std::string_view address, std::string_view password, bool flagged) {
    const bool opened = OpenSockets();
    const Lock lock(mutex);
    joinFailure = JoinFailure::noConnection;
    rules.SetPassword(password);
    const std::optional<Endpoint> host = platform::ParseEndpoint(address);
    if (!opened || !host) return NetResult::failed;
    ResumeThread();

    const std::optional<uint16_t> port = BindToPort(udpSocket, 0);
    if (!port) {
        Report(routine, "Binding of UDP comm socket FAILED");
        return NetResult::failed;
    }
    Report(routine, "Join: Binding of UDP comm socket to port %d was successful", *port);

    join = {*host, flagged, GetTime()};
    if (!SendPortRequest()) return NetResult::failed;
    joinFailure = JoinFailure::none;
    state = NetSessionState::portRequested;
    Report(routine, "Sent TCP port info request to %s", EndpointText(*host).c_str());
    return NetResult::ok;
}

void NetManager::LeaveSession() {
    const Lock lock(mutex);
    localNode = {};
    if (state.exchange(NetSessionState::none) == NetSessionState::none) return;
    join = {};
    ResumeThread();

    SendTcp(NetFrame(NetMessageKind::connectionClosed, {}), SendParams::ToAll());
    outgoing.Clear();
    retries.clear();
    inbox.Clear();
    sync.Reset();
    while (!nodes.records.empty()) RemoveNode(nodes.records.front().id);
    while (!connections.empty()) DropConnection(*connections.front(), "Leaving Current Session");
    localId = noNode;
}

// --- sockets --------------------------------------------------------------------------------------

std::optional<uint16_t> NetManager::BindToPort(Socket& socket, int offset) {
    const int first = params.basePort == 0 ? 0 : params.basePort + offset;
    const int last = first == 0 ? 0 : std::min(first + portsToTry - 1, UINT16_MAX);
    SocketError error = SocketError::addressNotAvailable;
    for (int port = first; port <= last; ++port) {
        error = socket.Bind({params.localAddress, uint16_t(port)});
        if (error == SocketError::invalid) {
            Report(routine, "Could not bind socket:  Its already bound");
            return std::nullopt;
        }
        if (error != SocketError::none) continue;
        const uint16_t bound = socket.GetLocal().port;
        Report(routine, "Bound Socket to port %d (%d requested), nodelay=%d, keepalive=%d", bound, first,
               socket.GetOption(Socket::Option::noDelay), socket.GetOption(Socket::Option::keepAlive));
        return bound;
    }
    Report(routine, "%s", SocketErrorText(error));
    return std::nullopt;
}

// Two hosts that start at the same moment can both bind one port: only who listens first has it.
std::optional<uint16_t> NetManager::Listen() {
    int offset = tcpPortOffset;
    for (int attempt = 0; attempt < portsToTry; ++attempt) {
        const std::optional<uint16_t> port = BindToPort(listenSocket, offset);
        if (!port) return std::nullopt;
        const SocketError error = listenSocket.Listen();
        if (error == SocketError::none) return port;
        if (error != SocketError::addressInUse || !OpenListenSocket()) break;
        if (params.basePort != 0) offset = *port + 1 - params.basePort;
    }
    return std::nullopt;
}

bool NetManager::ConfigureStream(Socket& socket) const {
    return socket.SetOption(Socket::Option::noDelay, !nagle) &&
           socket.SetOption(Socket::Option::keepAlive, true);
}

void NetManager::SetNagle(bool coalesce) {
    const Lock lock(mutex);
    nagle = coalesce;
    for (const auto& connection : connections) ConfigureStream(connection->socket);
}

// --- connections ----------------------------------------------------------------------------------

void NetManager::AddConnection(std::shared_ptr<NetConnection> connection) {
    connection->lastActivity = connection->lastPing = GetTime();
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
    if (std::exchange(connection.closing, true)) {  // the removal of its node has ended the session
        connections.erase(listed);
        return;
    }
    connection.dropFlag = true;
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
    thread.Wake();  // to let go of the socket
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

// --- the log --------------------------------------------------------------------------------------

void NetManager::Report(Brisknet::Response::Level level, const char* format, ...) const {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = FormatTextV(format, arguments);
    va_end(arguments);
    GetResponse().SystemMessage(text, level);
}

// There is one of these for every message, so it stays off the heap.
void NetManager::Debug(const char* format, ...) const {
    char text[192];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    GetResponse().DebugMessage(text);
}
