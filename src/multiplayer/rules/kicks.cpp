#include "multiplayer/rules/kicks.h"

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/physicsthread.h"
#include "multiplayer/messages/sessionmessages.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/traffic/latency.h"
#include "net/netinterface.h"
#include "racecontrol/field.h"

std::string DescribeBoot(std::string_view name, std::string_view reason) {
    return std::string(name) + " " + TranslateText("was removed from the game:") + " " + std::string(reason);
}

void NodeBoots::BootNode(int node, std::string_view reason, std::string_view name) {
    Expect(HoldsSteps());
    if (!netComm->IsHosting() || !IsNodeId(node)) return;
    std::optional<Attempt>& attempt = attempts[size_t(node)];
    if (attempt) {
        TRACE(1, "Already attempted to boot node %d at %f (currently %f)", node, attempt->simTime,
              field::Now());
        return;
    }
    if (node == netComm->GetLocalNodeId()) return NetChat::ShowMessage(TranslateText("Cannot boot server."));

    netComm->SendEvent(MakeNetEvent(EventCategory::system, SystemEvent::ClientKick, ClientKick{node, reason}),
                       SendKind::normal, noNode);
    if (const std::string who = name.empty() ? netComm->players->GetNodeName(node) : std::string(name);
        !who.empty())
        NetChat::ShowMessage(DescribeBoot(who, TranslateText(reason)));
    attempt = {field::Now(), clock()};
}

void NodeBoots::BootSpectators() {
    Expect(HoldsSteps());
    for (const NetPlayer& entry : netComm->players->GetEntries())
        if (entry.info.kind == PlayerKind::spectator && !entry.info.ready)
            BootNode(entry.node, "Spectators Disallowed In Race");
}

void NodeBoots::RemoveSlotOccupant(int slot, bool clearAIMask, std::string_view reason) {
    Expect(HoldsSteps());
    if (!netComm->IsHosting()) return;  // a client knows the AI opponents too, but they are not its own
    if (!netComm->opponents->RemoveAI(slot, clearAIMask))
        BootNode(netComm->players->GetSlotOwner(slot), reason);
}

void NodeBoots::SendDisableDrive(int node) {
    GameEvent event = MakeNetEvent(EventCategory::other, OtherEvent::DisableDrive);
    netComm->SendEvent(event, SendKind::urgent, node);
}

void NodeBoots::CheckSlotTimeouts() {
    Expect(HoldsSteps());
    constexpr float idleLimit = 150, bootLimit = 300, dropLimit = 310;  // s of silence
    if (!netComm->IsHosting()) return;
    for (const VehicleSlot& slot : field::Slots()) {
        NetStats::SlotStats& stats = netComm->stats->slots[size_t(slot.index)];
        if (stats.followTimer <= idleLimit || slot.GetControlMode() != remoteVehicle) continue;
        const int node = netComm->players->GetSlotOwner(slot.index);
        if (!slot.inSession || node == noNode) {  // nothing is expected of it
            netComm->stats->ResetSlot(slot.index);
        } else if (stats.followTimer > dropLimit) {
            TRACE(
                1,
                "Haven't gotten slot %d update from node %d in 5 minutes (and kick didn't work?) ... we are "
                "destroying their node",
                slot.index, node);
            netComm->net->RemoveNode(node);
            netComm->stats->ResetSlot(slot.index);
        } else if (stats.followTimer > bootLimit && !IsBeingBooted(node)) {
            BootNode(node, "Server is not receiving updates from client");
        }
    }
}

bool NodeBoots::ForcePendingBoots() {
    Expect(HoldsSteps());
    constexpr double patience = 3;  // s
    bool forced = false;
    for (int node = 0; node < maxNodes; ++node) {
        if (!IsBeingBooted(node)) continue;
        if (netComm->players->GetPlayerInfoOfNode(node)) {
            if (clock() - attempts[size_t(node)]->realTime <= patience) continue;
            TRACE(1, "Client not responding fast enough to boot, now trying to force it");
            netComm->net->RemoveNode(node);
            forced = true;
        }
        ForgetNode(node);
    }
    return forced;
}

bool NodeBoots::IsBeingBooted(int node) const { return IsNodeId(node) && attempts[size_t(node)]; }

void NodeBoots::ForgetNode(int node) {
    Expect(HoldsSteps());
    if (IsNodeId(node)) attempts[size_t(node)].reset();
}
