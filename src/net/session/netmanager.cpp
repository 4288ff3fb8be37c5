// The beginning and end of a session.
#include "net/session/netmanager.h"

#include <cstdarg>
#include <cstdio>

#include "foundation/text.h"

using platform::Socket;
using platform::SocketError;

namespace {

constexpr size_t maxApplicationIdSize = 23;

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

void NetManager::Report(Brisknet::Response::Level level, const char* format, ...) const {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = FormatTextV(format, arguments);
    va_end(arguments);
    GetResponse().SystemMessage(text, level);
}

// The text is built without the heap, since there is one for every message.
void NetManager::Debug(const char* format, ...) const {
    char text[192];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    GetResponse().DebugMessage(text);
}
