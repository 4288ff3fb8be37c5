#include "net/transport/socket.h"

#include <limits>

#include "net/transport/hostresolver.h"

namespace nTavik {

using platform::SocketError;

namespace {
constexpr int receiveWait = 1, sendWait = 500;  // ms between two looks whether to go on
constexpr int untilResumed = std::numeric_limits<int>::max();
}  // namespace

// --- the threads ----------------------------------------------------------------------------------

SocketRecvThread::SocketRecvThread(platform::Socket& connected)
    : Thread([this](Thread&) { Run(); }), socket(connected) {}

void SocketRecvThread::Run() {
    if (!Enter()) return;
    platform::SocketWaiter waiter;
    const size_t index = waiter.Add(socket, true, false);
    Packet packet;
    while (KeepRunning()) {
        waiter.Wait(receiveWait);
        while (waiter.IsReady(index) && IsRunning() && ReceiveInto(packet)) received.Push(packet, true);
    }
    Leave();
}

bool SocketRecvThread::ReceiveInto(Packet& packet) {
    std::array<uint8_t, Packet::capacity> buffer;
    const platform::Transfer read = socket.ReceiveFrom(buffer);
    if (read.count == 0) return false;
    packet.SetData(std::span(buffer).first(read.count), Packet::datagram);
    packet.sender = NetAddress::Of(read.from);
    packet.ReadHeader();
    return true;
}

SocketSendThread::SocketSendThread(platform::Socket& connected)
    : Thread([this](Thread&) { Run(); }), socket(connected) {}

SocketSendThread::~SocketSendThread() {
    Stop(0);
    scheduler.Interrupt();
    Stop();
}

void SocketSendThread::Run() {
    if (!Enter()) return;
    while (KeepRunning()) {
        const std::unique_ptr<Packet> packet = scheduler.Next();
        if (!packet)
            scheduler.Wait(sendWait);
        else if (SendPacket(*packet))
            sent.Push(*packet, true);
    }
    Leave();
}

// The socket is connected, so whatever the packet's destination says, it goes to that peer.
bool SocketSendThread::SendPacket(const Packet& packet) { return socket.Send(packet.GetData()).count > 0; }

// --- Socket ---------------------------------------------------------------------------------------

void Socket::Close() {
    receiver.reset();
    sender.reset();
    handle.Close();
}

bool Socket::Send(Packet& packet) {
    if (!sender) return false;
    if (!packet.destination.IsSet()) packet.destination = remote;
    return sender->scheduler.Queue(packet);
}

int Socket::Receive(Packet& packet) {
    const std::unique_ptr<Packet> oldest = receiver ? receiver->received.PopFront() : nullptr;
    if (!oldest) return -1;
    packet.CopyFrom(*oldest);
    return int(packet.GetLength());
}

void Socket::PauseReceive() {
    if (receiver) receiver->SetWaitInterval(untilResumed);
}
void Socket::ResumeReceive() {
    if (receiver) receiver->Wake();
}
void Socket::PauseSend() {
    if (sender) sender->SetWaitInterval(untilResumed);
}
void Socket::ResumeSend() {
    if (sender) sender->Wake();
}

void Socket::ReadAddresses() {
    local = NetAddress::Of(handle.GetLocal());
    remote = NetAddress::Of(handle.GetPeer());
}

bool Socket::StartReceiveThread() {
    if (receiver) return false;
    receiver = std::make_unique<SocketRecvThread>(handle);
    return receiver->Start();
}

bool Socket::StartSendThread() {
    if (sender) return false;
    sender = std::make_unique<SocketSendThread>(handle);
    return sender->Start();
}

// --- UDP ------------------------------------------------------------------------------------------

bool UDP::Open() {
    Close();
    handle = platform::Socket::Datagram();
    if (!handle.SetOption(platform::Socket::Option::reuseAddress, true) || !SetBroadcast(broadcast))
        handle.Close();
    return handle.IsOpen();
}

bool UDP::SetBroadcast(bool on) {
    if (!handle.SetOption(platform::Socket::Option::broadcast, on)) return false;
    broadcast = on;
    return true;
}

bool UDP::SendDatagram(Packet& packet) {
    packet.kindFlags |= Packet::datagram;
    packet.sender = local;
    return Send(packet);
}

bool UDPClient::Connect(uint16_t port, uint32_t address) {
    if (!handle.IsOpen() && !Open()) return false;
    if (handle.Connect({broadcast ? platform::broadcastAddress : address, port}) != SocketError::none)
        return false;
    ReadAddresses();
    return StartReceiveThread() && StartSendThread();
}

bool UDPClient::Connect(uint16_t port, std::string_view host) {
    const uint32_t address = HostResolver::Resolve(host);
    return address != 0 && Connect(port, address);
}

}  // namespace nTavik
