#include "multiplayer/messages/netreceiver.h"

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/messages/messagehandlers.h"
#include "multiplayer/messages/messagerules.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/rules/kicks.h"
#include "multiplayer/session/admission.h"
#include "multiplayer/session/netcommresponse.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/session/sessionchanges.h"
#include "multiplayer/traffic/latency.h"
#include "multiplayer/traffic/throttle.h"
#include "net/netinterface.h"
#include "ui/options.h"

namespace {

// Events in the queue of `Game::StepA`: beyond the first number only reliable ones join it, beyond the second
// the rest waits in the network layer.
constexpr int crowdedQueue = 256, fullQueue = 448;
constexpr int mostPerStep = 1024;

void SetSlot(GameEvent& event, int slot) {
    event.SetHeader(event.category, event.session, event.delivery, slot, event.type, event.payloadLength);
}

// A new node may get the id of one that has just left, but not its rights.
void MeetSender(int node) {
    const bool reusedId = netComm->response->HasDeparted(node) && netComm->net->GetNodeAddress(node) != 0;
    if (reusedId) netComm->ForgetDepartedNodes();
    if (reusedId || !netComm->players->FindNode(node)) netComm->players->RebuildNodeMaps();
}

void NoteLocation(GameEvent& event) {
    if (event.type < LocationEvent::ZipLocR) return;
    UnpackLocationEvent(event);
    if (event.slot >= VehicleSlot::count) {
        TRACE(2, "received loc event from unknown or invalid owner (slotid=%d, nodeid=%d)", event.slot,
              event.sender);
        return;
    }
    VehicleSlot& slot = dynMan->slots[event.slot];
    // Logged once for a run of events, not for each of them.
    if (!slot.IsInUse() && std::fabs(event.time - slot.receivedTime) > 1)
        TRACE(
            2,
            "received loc event from unloaded slot, which is okay for short periods of time (sid=%d, nid=%d)",
            event.slot, event.sender);
    slot.receivedTime = event.time;
}

std::string DescribeSlot(int slot) {
    const bool known = slot < VehicleSlot::fieldCount;
    return FormatText("[%d] %s", slot,
                      known ? dynMan->slots[size_t(slot)].GetDriverName().c_str() : "<No Player>");
}

}  // namespace

void NetReceiver::ReceiveMessages() {
    const bool hosting = netComm->IsHosting();
    if (hosting) netComm->throttle->PreparePass();
    std::array<uint8_t, WireMessage::longest> buffer;
    // What comes after a change of session or track is for the new one, and waits until that has begun.
    const SessionChanges& changes = *netComm->changes;
    const auto isLeaving = [&] {
        return changes.IsRestartPending() || (!hosting && changes.newEventFollows);
    };
    for (int i = 0; i < mostPerStep && !isLeaving(); ++i) {
        if (eventQueues->stepA.Count() >= fullQueue) break;
        const ReceivedAppData got = netComm->net->ReceiveAppData(buffer);
        if (got.result == NetResult::nothingReceived) break;
        if (got.result == NetResult::ok) Receive(std::span(buffer).first(got.length), got.sender);
    }
    if (!hosting) return;
    int position = 0;
    while (const GameEvent* event = eventQueues->stepA.ReadNext(position))
        if (FindMessageRule(*event)) netComm->throttle->Enqueue(*event);
}

void NetReceiver::SkipToPresent() {
    std::array<uint8_t, WireMessage::longest> buffer;
    for (;;) {
        const ReceivedAppData got = netComm->net->ReceiveAppData(buffer);
        if (got.result == NetResult::nothingReceived) return;
        GameEvent event;
        if (got.result != NetResult::ok ||
            !WireMessage::Read(std::span(buffer).first(got.length), 0, event) ||
            !event.Is(EventCategory::system, SystemEvent::ChatMsg))
            continue;
        std::string line;
        AssignPeerText(line, event.GetText(), NetChat::longestLine);
        AddChatOutputLine(line);
    }
}

bool NetReceiver::Receive(std::span<const uint8_t> message, int node) {
    bytesReceived += uint32_t(message.size());
    if (node < 0 || node >= maxNodes) return false;
    silence = 0;
    const double now = game->GetSimTime();
    GameEvent event;
    event.sender = node;
    if (!WireMessage::Read(message, now, event)) return Refuse(event, "it is damaged");
    const MessageRule* rule = FindMessageRule(event);
    if (!rule) return Refuse(event, "it is not for the network");
    if (event.payloadLength < rule->shortest || event.payloadLength > rule->longest)
        return Refuse(event, "its length is wrong");
    if (!Attribute(event, *rule)) return Refuse(event, "that node may not send it");

    netComm->stats->CountReceived(event, float(now));
    if (event.category == EventCategory::location) NoteLocation(event);
    const bool taken = HandleSessionMessage(event) || Queue(event, *rule);
    netComm->changes->FollowServerSession(event);
    return taken;
}

// A host knows from an event's sender which vehicle it is about. A client knows from the vehicle who the
// sender is.
bool NetReceiver::Attribute(GameEvent& event, const MessageRule& rule) {
    PlayerTable& players = *netComm->players;
    if (!netComm->IsHosting()) {
        // The host makes the compact locations itself, but they keep the time stamps of the drivers. So their
        // age is the latency from the driver, who counts as the sender.
        const bool isOwners = rule.sender != Standing::host || event.category == EventCategory::location;
        if (const int owner = players.GetSlotOwner(event.slot); owner != noNode && isOwners)
            event.sender = owner;
        return true;
    }
    MeetSender(event.sender);
    const int slot = players.GetSlotOfNode(event.sender);
    SetSlot(event, slot == PlayerTable::noSlot ? PlayerTable::spareSlot : slot);
    switch (rule.sender) {
        case Standing::anybody:
            return !netComm->boots->IsBeingBooted(event.sender);
        case Standing::driver:
            if (slot == PlayerTable::noSlot && MayComplain())
                TRACE(1, "Cannot map NodeID %d to any slot (et=%.3f)", event.sender, game->GetSimTime());
            return slot != PlayerTable::noSlot;
        case Standing::administrator:
            return dedicatedServer->IsAdministrator(event.sender);
        case Standing::host:
            break;
    }
    return false;
}

bool NetReceiver::Queue(const GameEvent& event, const MessageRule& rule) {
    const bool outOfDate = event.session != game->GetSession() || netComm->IsTrackChangePending();
    const bool hasBegun = !netComm->IsHosting() || netComm->admission->begun[size_t(event.sender)];
    const bool dropped = event.delivery == Delivery::reliable
                             ? (outOfDate || !hasBegun) && rule.sessions == MessageRule::ofThisSession
                             : outOfDate || eventQueues->stepA.Count() > crowdedQueue;
    if (!dropped)
        PostEventCopy(event, eventQueues->stepA);
    else if (MayComplain())
        TRACE(1, "Event %s dropped from \"%s\", Their Session: %d Local: %d  Their ET:%.3f Local ET:%.3f",
              GetEventTypeName(event.code).c_str(), DescribeSlot(event.slot).c_str(), event.session,
              game->GetSession(), double(event.time), game->GetSimTime());
    return !dropped;
}

bool NetReceiver::Refuse(const GameEvent& event, const char* why) {
    if (MayComplain())
        TRACE(1, "Event %s of node %d refused: %s", GetEventTypeName(event.code).c_str(), event.sender, why);
    return false;
}

// No peer shall fill the disk through the log.
bool NetReceiver::MayComplain() {
    constexpr double interval = 1;  // s
    const double now = platform::PerformanceTime();
    if (now < nextComplaint) return false;
    nextComplaint = now + interval;
    return true;
}
