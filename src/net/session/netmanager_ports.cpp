// The sockets of a node, and the ports that they get.
#include "net/session/netmanager.h"

using platform::Socket;
using platform::SocketError;

namespace {

constexpr int portsToTry = 100;

}  // namespace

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

// Two hosts that start at the same moment can both bind one port. Only the one that listens first keeps it.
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
