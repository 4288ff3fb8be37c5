// Chat lines and control messages on their way; the commands among the lines are in chat_commands.cpp.
#include "multiplayer/rules/chat.h"

#include "foundation/text.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/messagecenter.h"
#include "hud/onscreen.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/adminorder.h"
#include "multiplayer/session/playertable.h"
#include "racecontrol/field.h"
#include "racecontrol/results/results.h"
#include "ui/options.h"

namespace {

// The text as one line without control characters, since what others have written goes into logs and files.
std::string MakePrintable(std::string_view text) {
    std::string line = CopyStringN(text, NetChat::longestLine);
    std::ranges::replace_if(
        line, [](char character) { return uint8_t(character) < ' '; }, ' ');
    return line;
}

std::string GetOwnName() {
    return IsNetworkGame() ? netComm->players->GetNodeName(netComm->GetLocalNodeId())
                           : playerFile->GetDriverName();
}

void ShowReceivedLine(std::string_view line) {
    if (netComm->IsServer()) return dedicatedServer->AddChatLine(line);
    if (!options->monitorMode && mpFile->allowChatInCar) PostAddMessageEvent(line);
    SendChatMessage(line);
}

bool MayChat(const NetPlayerInfo& player) {
    if (player.kind == PlayerKind::spectator) return mpFile->received.allowSpectatorChat;
    return player.kind != PlayerKind::passenger || mpFile->received.allowPassengerChat;
}

}  // namespace

std::string HidePassword(std::string_view line) {
    for (const std::string_view command : {"/admin", "/apwd"})
        if (StartsWithNoCase(line, command)) return std::string(line.substr(0, command.size())) + " ***";
    return CopyStringN(line, NetChat::longestLine);
}

void NetChat::ShowMessage(std::string_view text) {
    Expect(HoldsSteps());
    if (netComm->IsServer()) return dedicatedServer->AddChatLine(text);
    PostAddMessageEvent(text);
    SendChatMessage(text);
}

// --- sending --------------------------------------------------------------------------------------

void NetChat::SendLine(std::string_view line, int node) {
    Expect(HoldsSteps());
    if (!IsNetworkGame() || line.empty()) return;
    GameEvent event =
        MakeNetEvent(EventCategory::system, SystemEvent::ChatMsg, int(std::min(line.size(), longestLine)));
    event.PutText(0, line);
    netComm->SendEvent(event, SendKind::chat, node);
}

void NetChat::BroadcastChat(std::string_view text, std::string_view sender) {
    Expect(HoldsSteps());
    text = TrimBlanks(text);  // or a password after " /admin" would be sent as chat
    if (!ExecuteChatCommand(text)) Say(text, sender);
}

void NetChat::PostTypedLine(std::string_view text) {
    Expect(HoldsSteps());
    if (text.empty()) return;
    text = text.substr(0, longestTypedLine);
    const EventHandle event = eventQueues->stepB.AddEvent();
    event->Init(Delivery::unrecorded, EventCategory::misc, float(game->GetSimTime()), MiscEvent::ChatLine,
                int(text.size()) + 1);
    event->PutText(0, text);
}

void NetChat::Say(std::string_view text, std::string_view sender) {
    Expect(HoldsSteps());
    text = text.substr(0, longestTypedLine);
    if (IsNetworkGame() && !netComm->IsHosting()) return SendLine(text);  // the host adds the name
    const std::string line = FormatChatLine(text, sender.empty() ? GetOwnName() : std::string(sender));
    if (!line.empty()) ShowMessage(line);
    SendLine(line);
}

void NetChat::SendControlMessage(const ControlMessage& message, int node, bool showLocally) {
    Expect(HoldsSteps());
    if (!ControlMessage::IsType(message.type)) return;
    if (IsNetworkGame()) netComm->SendEvent(message.MakeEvent(), SendKind::normal, node);
    if (showLocally && !ControlMessage::IsVoteButton(message.type))
        ShowReceivedLine(message.GetText());
    else
        AddResultsStreamEntry("Sent", {}, message.GetText());
}

// --- receiving ------------------------------------------------------------------------------------

void NetChat::HandleChat(const GameEvent& event) { HandleLine(MakePrintable(event.GetText()), event.sender); }

bool NetChat::HandleVote(const GameEvent& event) {
    Expect(HoldsSteps());
    const std::optional<ControlMessage> message = ControlMessage::Read(event);
    if (!message) return false;
    // Buttons go to the host, notices come from it.
    if (ControlMessage::IsVoteButton(message->type) == netComm->IsHosting())
        HandleLine(MakePrintable(message->GetText()), event.sender);
    return true;
}

void NetChat::HandleLine(std::string_view text, int sender) {
    Expect(HoldsSteps());
    if (text.empty()) return;
    if (!netComm->IsHosting()) return ShowReceivedLine(text);
    const auto player = netComm->players->GetPlayerInfoOfNode(sender);
    if (!player || (!MayChat(player->info) && sender != netComm->GetLocalNodeId())) return;
    if (StartsWithNoCase(text, "/w")) return SendWhisper(text, player->info.name);
    if (netComm->IsServer() && dedicatedServer->HandleChatCommand(text, player->info.name, sender)) return;

    const std::string line = FormatChatLine(HidePassword(text), player->info.name);
    ShowReceivedLine(line);
    if (!text.starts_with('/')) SendLine(line);
}

// --- for the rest of the game ---------------------------------------------------------------------

void NetComm::SendChat(std::string_view text) { chat->BroadcastChat(text); }
void NetComm::SendChatAs(std::string_view sender, std::string_view text) { chat->Say(text, sender); }
void NetComm::SendControlMessage(int32_t type, int32_t value) { chat->SendControlMessage({type, value}); }
