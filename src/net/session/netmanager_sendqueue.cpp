// The outgoing queue: what waits in it, what is tried again, and when a message is given up.
#include "net/session/netmanager.h"

namespace {

constexpr int maxSendAttempts = 6;
constexpr int maxMessagesPerPass = 512;  // then receiving has its turn

}  // namespace

NetResult NetManager::SendAppData(NetBytes data, const SendParams& to, const SendOptions& options) {
    if (data.size() > NetFrame::maxPayloadSize) return NetResult::failed;
    if (options.reliable || options.sendNow || data.size() > AppMessageAccumulator::maxEntrySize)
        return QueueMessage(NetMessageKind::appData, data, to, options) ? NetResult::ok
                                                                        : NetResult::queueFull;
    const AppMessagePacker::Outcome outcome = packer.Add(data, to, options);
    if (outcome != AppMessagePacker::Outcome::waiting) thread.Wake();
    return outcome == AppMessagePacker::Outcome::queueFull ? NetResult::queueFull : NetResult::ok;
}

void NetManager::FlushAppMessages(size_t minimumFill) {
    if (packer.Flush(minimumFill)) thread.Wake();
}

bool NetManager::QueueMessage(NetMessageKind kind, NetBytes payload, const SendParams& to,
                              const SendOptions& options) {
    const bool queued = outgoing.Push(kind, payload, to, options);
    thread.Wake();
    return queued;
}

void NetManager::AdvanceRetryQueue(double elapsed) {
    for (NetMessage& message : retries) message.retryDelay -= elapsed;
    std::erase_if(retries, [&](const NetMessage& message) {
        return message.retryDelay <= 0 && outgoing.Push(message.kind, message.payload, message.destinations,
                                                        message.options, message.attempts);
    });
}

int NetManager::SendPass() {
    {
        const Lock lock(mutex);
        for (const auto& connection : connections)
            if (!connection->dropFlag && !FlushStream(*connection)) connection->dropFlag = true;
    }
    for (int sent = 0; sent < maxMessagesPerPass; ++sent) {
        const Lock lock(mutex);
        if (!SendNextMessage()) return sent;
    }
    return maxMessagesPerPass;
}

void NetManager::SendAllQueued() {
    for (size_t left = outgoing.GetCount(); left > 0 && SendNextMessage(); --left) {
    }
}

bool NetManager::SendNextMessage() {
    NetMessage& message = messageInHand;
    if (sending || !outgoing.Pop(message)) return false;
    sending = true;
    const NetFrame frame(message.kind, message.payload);
    if (message.options.reliable) {
        SendTcp(frame, message.destinations);
    } else if (!SendDatagrams(frame, message.destinations)) {
        message.retryDelay = params.timing.retryDelay;
        if (++message.attempts < maxSendAttempts)
            retries.push_back(message);
        else
            GetResponse().SendFailure(int(message.kind), message.payload);
    }
    sending = false;
    return true;
}
