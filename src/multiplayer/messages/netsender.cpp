/*
 * Sends game events to the other nodes, at once or after an imitated delay. `SendPass` goes
 * through the events of the step: a host files them with the throttle and then serves its clients
 * one by one, while a client sends its own straight away. `SendEvent` chooses between the direct
 * path and the list of delayed messages, and both end in `SendQueuedEvent`, which packs the event
 * and counts its bytes. The delayed list is shared between threads and guarded by `lock`.
 */
#include "multiplayer/messages/netsender.h"

#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/game.h"
#include "multiplayer/messages/messagerules.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/session/sessionchanges.h"
#include "multiplayer/session/spectators.h"
#include "multiplayer/traffic/throttle.h"
#include "net/netinterface.h"

void NetSender::Reset() {
    // What still waits in the list is dropped here, not sent.
    const std::lock_guard held(lock);
    simulated = {};
    imitating = false;
    delayed.clear();
}

void NetSender::SendEvent(const GameEvent& event, SendKind kind, int node) {
    if (!netComm->IsSessionActive()) return;
    // The flag is atomic, so the usual path takes no lock. Once the imitation is switched off,
    // messages already held still leave through `SendDueEvents`.
    imitating ? DelayedSend(event, kind, node) : SendQueuedEvent(event, kind, node);
}

void NetSender::SendQueuedEvent(const GameEvent& event, SendKind kind, int node) {
    const WireMessage message(event);
    const bool reliable = event.delivery == Delivery::reliable;
    const SendParams to = node == noNode ? SendParams::ToAll() : SendParams::ToNode(node);
    const SendOptions options{
        .reliable = reliable, .sendNow = kind == SendKind::urgent, .priority = int(kind)};
    if (netComm->net->SendAppData(message.GetBytes(), &to, options) != NetResult::ok)
        TRACE(1, "Failed to send event %d %d %d %d %f", int(event.category), event.type, int(message.length),
              reliable, double(event.time));
    const bool toClients = node == noNode && netComm->IsHosting();
    // A host's message to all counts once for each client: with 5 players and 100 bytes, 4
    // destinations make 400 bytes. The floor of 0 keeps an empty table from giving -1, which would
    // wrap in the unsigned sum.
    const int destinations = toClients ? std::max(netComm->GetPlayerInfoCount() - 1, 0) : 1;
    bytesSent += uint32_t(message.length) * uint32_t(destinations);
}

// --- each step ------------------------------------------------------------------------------------
void NetSender::SendPass() {
    // Events that are posted on the way to another session or track belong to neither, and are not sent.
    const SessionChanges& changes = *netComm->changes;
    if (!changes.IsRestartPending() && !changes.IsTrackChangePending() && !changes.newEventFollows) {
        const bool hosting = netComm->IsHosting();
        int position = 0;
        while (const GameEvent* event = eventQueues->stepB.ReadNext(position)) {
            if (const MessageRule* rule = FindMessageRule(*event))
                hosting ? netComm->throttle->Enqueue(*event) : SendToHost(*event, *rule);
            else if (event->delivery == Delivery::reliable || event->delivery == Delivery::repeated)
                TRACE(1, "%s is not sent: no message rule has it", GetEventTypeName(event->code).c_str());
        }
        // Comes after the loop, so that the throttle already has this step's events when the
        // clients are served.
        if (hosting) ServeClients();
    }
    SendDueEvents(game->IsPaused());  // while the clock stands, nothing would become due: all is sent
    netComm->net->FlushAppMessages();
}

// The host takes every message to be about the sender's own vehicle, so events about others are not sent.
void NetSender::SendToHost(const GameEvent& event, const MessageRule& rule) {
    if (rule.sender == Standing::host) return;
    if (rule.sender == Standing::driver) {
        const int own = netComm->players->GetMySlot();
        // With own slot 3, events of slot 3 and those without a slot pass, and one of slot 5 does
        // not. Without a slot of his own, a client sends nothing that needs a driver.
        if (own < 0 || (event.slot != own && event.slot != GameEvent::noSlot)) return;
    }
    for (const auto& [node, info] : netComm->players->GetEntries())
        if (info.ready) SendEvent(event, SendKind::normal, node);
}

void NetSender::ServeClients() {
    const int localNode = netComm->GetLocalNodeId();
    for (const auto& [node, info] : netComm->players->GetEntries()) {
        if (node == localNode) continue;
        const NodeView& view = netComm->spectators->views[size_t(node)];
        int followed = view.followedSlot;
        // The followed slot may have been emptied since the client reported it. He is then served
        // as if he followed his own vehicle, or slot 0 if he has none.
        if (followed >= VehicleSlot::count || !dynMan->slots[size_t(followed)].IsInUse())
            followed = info.HasSlot() ? info.vehicle.slot : 0;
        // A passenger counts as having no slot: he has to be told where the vehicle is that he sits in.
        const int ownSlot = info.IsDriver() && info.HasSlot() ? info.vehicle.slot : -1;
        netComm->throttle->SendLowPriority(node, ownSlot, followed, view.camera);
    }
}
