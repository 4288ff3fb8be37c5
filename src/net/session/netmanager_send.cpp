// Into the sockets. Nothing here blocks: what a stream does not take waits in its ring.
#include "net/session/netmanager.h"

using platform::AddressText;
using platform::SocketError;

namespace {

// The errors of a datagram that end the connection to its destination.
const char* GetDatagramDropReason(SocketError error) {
    static constexpr std::pair<SocketError, const char*> reasons[] = {
        {SocketError::notSocket, "WSAENOTSOCK"},
        {SocketError::familyNotSupported, "WSAEAFNOSUPPORT"},
        {SocketError::addressNotAvailable, "WSAEADDRNOTAVAIL"},
        {SocketError::networkDown, "WSAENETDOWN"},
        {SocketError::aborted, "WSAECONNABORTED"},
        {SocketError::reset, "WSAECONNRESET"},
        {SocketError::shutDown, "WSAESHUTDOWN"},
        {SocketError::timedOut, "WSAETIMEDOUT"}};
    for (const auto& [known, reason] : reasons)
        if (known == error) return reason;
    return nullptr;
}

}  // namespace

// --- UDP ------------------------------------------------------------------------------------------

// False when a named address was not reached; those that were are taken off the list.
bool NetManager::SendDatagrams(const NetFrame& frame, SendParams& to) {
    if (to.broadcast) to.addresses.clear();
    std::erase_if(to.addresses, [&](Endpoint address) {
        const NetConnection* connection = FindNodeConnection(address);
        return SendUdp(frame, address, connection ? connection->ownAddress : platform::anyAddress);
    });

    // A failure can drop connections, so the list is not walked while sending.
    std::array<std::pair<Endpoint, uint32_t>, maxNodes> targets;
    size_t count = 0;
    for (const auto& connection : connections)
        if (to.Contains(connection->node) && connection->udpAddress.port != 0)
            targets[count++] = {connection->udpAddress, connection->ownAddress};
    for (const auto& [target, ownAddress] : std::span(targets).first(count))
        SendUdp(frame, target, ownAddress);
    return to.addresses.empty();
}

bool NetManager::SendUdp(const NetFrame& frame, Endpoint to, uint32_t ownAddress) {
    const SocketError error = udpSocket.SendTo(frame.GetBytes(), to, ownAddress).error;
    if (error != SocketError::none) {
        const uint32_t a = to.address;
        Report(notable, "Failure to send UDP data to %d %d %d %d:%d \"%s\"", uint8_t(a), uint8_t(a >> 8),
               uint8_t(a >> 16), uint8_t(a >> 24), to.port, SocketErrorText(error));
        if (const char* reason = GetDatagramDropReason(error)) DropConnectionByAddress(to, reason);
        const NetConnection* connection = FindNodeConnection(to);
        if (connection && (error == SocketError::noBuffers || error == SocketError::wouldBlock))
            GetResponse().BufferFull(connection->node);
    }
    if (frame.GetKind() != NetMessageKind::accumulated)
        Debug("<OUT > %s:%d %s (%d bytes)", AddressText(to.address).c_str(), to.port,
              GetMessageKindName(frame.GetKind()), int(frame.GetBytes().size() - NetFrame::headerSize));
    return error == SocketError::none;
}

// --- TCP ------------------------------------------------------------------------------------------

void NetManager::SendTcp(const NetFrame& frame, const SendParams& to) {
    for (const auto& connection : connections) {
        const auto isItsAddress = [&](Endpoint address) { return connection->HasAddress(address); };
        if (to.Contains(connection->node) || std::ranges::any_of(to.addresses, isItsAddress))
            SendTcp(frame, *connection);
    }
}

void NetManager::SendTcp(const NetFrame& frame, NetConnection& to) {
    if (to.dropFlag) return;  // its stream may have a gap
    const std::string address = AddressText(to.tcpAddress.address);
    const char* kind = GetMessageKindName(frame.GetKind());
    if (BufferedSend(to, frame.GetBytes()))
        return Debug("<OUTG> %s %s (%d bytes)", address.c_str(), kind, int(frame.GetBytes().size()));
    to.dropFlag = true;
    Report(notable, "<OUTG> *** SEND FAILURE ***  %s %s", address.c_str(), kind);
}

bool NetManager::BufferedSend(NetConnection& to, NetBytes bytes) {
    if (!FlushStream(to)) {
        Report(notable, "error sending old buffer data");
        return false;
    }
    if (to.outgoing.Peek().empty()) {
        const std::optional<size_t> sent = WriteStream(to, bytes);
        if (!sent) {
            Report(notable, "error sending parameter data on empty out buffer");
            return false;
        }
        if (*sent == bytes.size()) return true;
        bytes = bytes.subspan(*sent);
        thread.Wake();  // it has to watch for room from now on
    }
    if (to.outgoing.Append(bytes)) return true;
    Report(notable, "Out of outgoing buffer room for %s", EndpointText(to.tcpAddress).c_str());
    return false;
}

// False when the stream is broken.
bool NetManager::FlushStream(NetConnection& to) {
    if (to.outgoing.Peek().empty()) return true;
    const std::optional<size_t> sent = WriteStream(to, to.outgoing.Peek());
    to.outgoing.Consume(sent.value_or(0));
    return sent.has_value();
}

std::optional<size_t> NetManager::WriteStream(NetConnection& to, NetBytes bytes) {
    const platform::Transfer sent = to.socket.Send(bytes);
    if (sent.error == SocketError::none || sent.error == SocketError::wouldBlock) return sent.count;
    Report(notable, "Error (%s) sending to %s", SocketErrorText(sent.error),
           EndpointText(to.tcpAddress).c_str());
    return std::nullopt;
}
