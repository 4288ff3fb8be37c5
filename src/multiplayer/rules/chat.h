// Chat lines, whispers and the control messages that carry votes and notices. Under the step lock.
#pragma once

#include <deque>
#include <string>
#include <string_view>

#include "multiplayer/rules/chattyping.h"
#include "multiplayer/rules/noticetexts.h"

struct GameEvent;

class NetChat {
  public:
    static constexpr size_t longestLine = 159, longestTypedLine = 127;

    // A line that was typed here: a command, or chat under the given name, by default this node's.
    void BroadcastChat(std::string_view text, std::string_view sender = {});
    static void PostTypedLine(std::string_view text);  // for the next step to broadcast
    ChatTyping inCar;
    void Say(std::string_view text, std::string_view sender = {});  // never a command
    void HandleChat(const GameEvent& event);
    static void ShowMessage(std::string_view text);  // on this node

    // Sends to a node, or with -1 to all. With `showLocally` this node shows the message too, unless that is
    // a vote button; else it notes it as sent.
    void SendControlMessage(const ControlMessage& message, int node = -1, bool showLocally = true);
    [[nodiscard]] bool HandleVote(const GameEvent& event);  // false when it is no control message

    [[nodiscard]] bool ExecuteChatCommand(std::string_view text);  // false: the line is to be sent
    void RunPendingCommand();  // every step: the lines of "/batch", one at a time
    std::deque<std::string> pendingCommands;

    static void SendWhisper(std::string_view text, std::string_view sender);
    static void SendLine(std::string_view line, int node = -1);  // sends the line as it is

  private:
    void HandleLine(std::string_view text, int sender);
};

[[nodiscard]] std::string HidePassword(std::string_view line);  // "/admin ***"
