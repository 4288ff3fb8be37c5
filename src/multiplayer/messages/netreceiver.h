// Takes in what the other nodes have sent, in `Game::StepA`: checks each message, handles the session's own,
// and queues the rest for the game. A host passes what it has queued on to its other clients.
#pragma once

#include <atomic>
#include <span>

#include "game/events/gameevent.h"

struct MessageRule;

class NetReceiver {
  public:
    void ReceiveMessages();
    // Takes in one message. False when it is refused or dropped.
    bool Receive(std::span<const uint8_t> message, int node);
    // Called before a client loads its first track. What has come while the player was in the menus is about
    // sessions and tracks that he was not in: only the chat is still of interest. Main thread.
    static void SkipToPresent();

    [[nodiscard]] uint32_t TakeBytesReceived() { return bytesReceived.exchange(0); }
    std::atomic<float> silence{0};  // s since the last message

  private:
    bool Attribute(GameEvent& event, const MessageRule& rule);
    bool Queue(const GameEvent& event, const MessageRule& rule);
    bool Refuse(const GameEvent& event, const char* why);  // always false
    bool MayComplain();

    std::atomic<uint32_t> bytesReceived{0};
    double nextComplaint = 0;  // s of the wall clock
};
