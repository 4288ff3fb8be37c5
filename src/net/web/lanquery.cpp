#include "net/web/lanquery.h"

#include "net/transport/socket.h"

namespace wTavik {

QueryRequestThread::QueryRequestThread() : Thread([this](Thread&) { Run(); }) {}

void QueryRequestThread::SetTarget(uint32_t address, uint16_t port, int waitMs) {
    const std::lock_guard lock(guard);
    targetAddress = address;
    targetPort = port;
    replyWait = waitMs;
}

std::optional<ServerDetails> QueryRequestThread::GetReply() const {
    const std::lock_guard lock(guard);
    if (!replied) return std::nullopt;
    return details;
}

void QueryRequestThread::Run() {
    static constexpr uint8_t question[] = "QUERY";  // with its terminator
    std::unique_lock lock(guard);
    if (!Enter()) return;
    nTavik::UDPClient client;
    nTavik::Packet packet;
    packet.SetData(question, nTavik::Packet::datagram);
    replied = client.Connect(targetPort, targetAddress) && client.SendDatagram(packet) &&
              client.WaitForReceive(replyWait) && client.Receive(packet) >= 0;
    if (replied) details.FromQueryReply(packet.GetData());
    lock.unlock();
    client.Close();
    Leave();
}

QueryResponseThread::QueryResponseThread()
    : Thread([](Thread& thread) {
          if (thread.Enter()) thread.Leave();
      }) {}

}  // namespace wTavik
