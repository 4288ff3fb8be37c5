// Joining, from both sides. The joining node asks for the host's TCP port with a datagram, connects, tells
// its UDP address and asks to join; the host answers with all nodes, the session and the newcomer's id.
#include "net/session/netmanager.h"

using platform::SocketError;

namespace {

constexpr int lastConnectAttempt = 50;

// A stranger's text, fit for a line of the log.
std::string Printable(std::string_view text) {
    std::string printable(text);
    std::ranges::replace_if(
        printable, [](char c) { return c < ' ' || c > '~'; }, '?');
    return printable;
}

}  // namespace

void NetManager::HandleHandshakeText(std::string_view text, const platform::Transfer& datagram) {
    if (IsHosting()) {
        if (const std::optional<PortRequest> request = PortRequest::Read(text))
            AnswerPortRequest(*request, datagram);
        return;
    }
    if (datagram.from != join.host) return;  // whoever is believed here gets the password
    const bool asking = state == NetSessionState::portRequested && !join.connecting;
    if (const std::optional<PortAnswer> answer = PortAnswer::Read(text)) {
        if (!asking) return Report(routine, "Received TCP port info, but there is no join in progress");
        Report(routine, "Received TCP Info:");
        Report(routine, "%s", Printable(text).c_str());
        ConnectToHost(*answer);
    } else if (const std::optional<JoinFailure> refusal = ReadPortRefusal(text); refusal && asking) {
        FailJoin(*refusal);
    }
}

// --- the host -------------------------------------------------------------------------------------

void NetManager::AnswerPortRequest(const PortRequest& request, const platform::Transfer& datagram) {
    // The datagram proves that its sender has this address and is joining anew, so an older connection with
    // it is dead.
    if (NetConnection* const before = FindNodeConnection(datagram.from)) before->lineLost = true;
    const std::string theirs = request.applicationId.value_or(params.applicationId);
    const JoinFailure refusal = theirs != params.applicationId
                                    ? JoinFailure::otherApplication
                                    : rules.JudgePortRequest(request.flagged, nodes.records.size());
    const std::string answer = refusal == JoinFailure::none
                                   ? PortAnswer{listenSocket.GetLocal().port, datagram.from}.Write()
                                   : WritePortRefusal(refusal, params.applicationId);
    // A machine with several addresses answers from the one that was asked: the caller believes no other.
    if (udpSocket.SendTo(AsNetBytes(answer), datagram.from, datagram.at).count != answer.size()) return;
    if (refusal == JoinFailure::none) {
        Debug("Received TCP Info request, return sending:");
        Debug("%s", answer.c_str());
    } else {
        Debug("DENYING TCP Info request, invalid app ID");
        Debug("incoming=\"%s\" local=\"%s\"", Printable(theirs).c_str(), params.applicationId.c_str());
    }
}

void NetManager::HandleImplData(NetConnection& from, NetBytes payload) {
    // The address must be the connection's own, or a stranger could turn the host's datagrams on another
    // machine.
    const std::optional<Endpoint> address = ReadImplData(payload);
    if (!address || address->address != from.tcpAddress.address || address->port == 0) return;
    // Players behind one router share an address: the port must not be another one's, or he would lose his
    // datagrams.
    if (const NetConnection* const holder = FindNodeConnection(*address); holder && !holder->lineLost) return;
    from.udpAddress = *address;
    Debug("Received Updated UDP Address for another node (%s)", EndpointText(*address).c_str());
}

void NetManager::HandleJoinRequest(NetConnection& from, NetBytes payload) {
    const std::optional<JoinRequestPayload> request = JoinRequestPayload::Read(payload);
    if (!request) return;
    const JoinFailure refusal = rules.JudgeJoin(*request, from.tcpAddress.address, nodes.records.size());
    if (refusal != JoinFailure::none) {
        SendTcp(NetFrame(NetMessageKind::joinRefused, NumberPayload(uint16_t(refusal))), from);
        from.dropFlag = true;  // one guess at the password for each connection
        return;
    }
    SendAllQueued();  // what was meant for the id's last owner must not reach this one
    const int id = from.node = AddNode(nodes.GetSmallestFreeId(), NodeKind::client).id;
    from.lastActivity = GetTime();
    BroadcastNodeUpdates(id, true);
    SendSessionUpdate(SendParams::ToNode(id));
    QueueMessage(NetMessageKind::joinAcknowledged, NumberPayload(uint16_t(id)), SendParams::ToNode(id),
                 reliably);
}

// --- the joining node -----------------------------------------------------------------------------

bool NetManager::IsJoining() const {
    return state == NetSessionState::portRequested || state == NetSessionState::joinRequested;
}

bool NetManager::SendPortRequest() {
    const std::string request = PortRequest{join.flagged, params.applicationId}.Write();
    return udpSocket.SendTo(AsNetBytes(request), join.host).count == request.size();
}

void NetManager::ConnectToHost(const PortAnswer& answer) {
    join.ownAddress = answer.requester;
    join.connecting = std::make_shared<NetConnection>();
    NetConnection& connection = *join.connecting;
    connection.udpAddress = join.host;
    connection.tcpAddress = {join.host.address, answer.tcpPort};

    SocketError outcome = SocketError::addressInUse;
    for (int attempt = 0; attempt <= lastConnectAttempt; ++attempt) {
        connection.socket = platform::Socket::Stream();
        if (!connection.socket.IsOpen()) return FinishConnecting(SocketError::noDescriptors);
        BindToPort(connection.socket, tcpPortOffset + attempt);  // failing that, any port will do
        outcome = connection.socket.Connect(connection.tcpAddress);
        if (outcome != SocketError::addressInUse && outcome != SocketError::addressNotAvailable) break;
        Report(routine, "Address was tagged as IN USE, trying next port");
    }
    if (outcome != SocketError::wouldBlock) FinishConnecting(outcome);
}

void NetManager::FinishConnecting(SocketError outcome) {
    const std::shared_ptr<NetConnection> connection = std::move(join.connecting);
    const std::string host = EndpointText(connection->tcpAddress);
    if (outcome != SocketError::none) {
        Report(routine, "%s", SocketErrorText(outcome));
        Report(routine, "*********************");
        Report(routine, "* Initial join \"connect()\" failure to %s:", host.c_str());
        Report(routine, "*********************");
        return FailJoin(JoinFailure::noConnection);
    }
    Report(routine, "Pre-Join Node Clear, contents were:");
    Report(routine, "  NODEID: %d", localNode.id);
    Report(routine, "  NODEINDEX: %d", GetLocalNodeIndex());
    Report(routine, "  App Data Size: %d", int(localNode.data.size()));
    localNode = {};
    AddConnection(connection);
    state = NetSessionState::joinRequested;

    SendTcp(NetFrame(NetMessageKind::implData, AsNetBytes(WriteImplData(join.ownAddress))), *connection);
    Report(routine, "Successful join to %s", host.c_str());
    const JoinRequestPayload request{rules.GetPassword(), join.flagged};
    SendTcp(NetFrame(NetMessageKind::joinRequest, AsNetBytes(request.Write())), *connection);
    Report(routine, "Sending official session join request to %s", host.c_str());
}

void NetManager::HandleJoinAcknowledged(NetConnection& from, NetBytes payload) {
    const std::optional<uint16_t> id = ReadNumberPayload<uint16_t>(payload);
    // The host has described both itself and the newcomer by now.
    if (!id || !IsJoining() || !from.HasNode() || *id == from.node || !nodes.Find(*id)) return;
    AdoptLocalNode(*id);
    GetResponse().JoinResult(true, platform::AddressText(from.tcpAddress.address));
    state = NetSessionState::joined;
}

void NetManager::HandleJoinRefused(NetConnection&, NetBytes payload) {
    const std::optional<uint16_t> code = ReadNumberPayload<uint16_t>(payload);
    if (!code) return;
    if (IsJoining())
        FailJoin(RefusalOfCode(*code));
    else
        LeaveSession();
}

void NetManager::MaintainJoin() {
    if (!IsJoining()) return;
    if (GetTime() - join.startTime > params.timing.joinTimeout) return FailJoin(JoinFailure::noAnswer);
    // The request or the host's answer may have been lost.
    if (state == NetSessionState::portRequested && !join.connecting) SendPortRequest();
}

void NetManager::FailJoin(JoinFailure reason) {
    joinFailure = reason;
    GetResponse().JoinResult(false, platform::AddressText(join.host.address));
    LeaveSession();
}
