// The host's answer to a player who has loaded the track: a slot in the field, the place of a spectator, or a
// refusal.
#include <cfloat>

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "multiplayer/messages/sessionmessages.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/banlist.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/rules/consistency.h"
#include "multiplayer/rules/kicks.h"
#include "multiplayer/session/admission.h"
#include "multiplayer/session/netcommresponse.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/traffic/throttle.h"
#include "racecontrol/field.h"
#include "racecontrol/sessiontypes.h"

namespace {

enum Closing : int32_t { open, joinersWait, closed };

Closing GetClosing() {
    if (game->IsRaceSession()) return Closing(mpFile->closedRaceSessions.current);
    return IsQualifyingSession() ? Closing(mpFile->closedQualifySessions.current) : open;
}

int AssignSlot(int node) {  // -1 when all are taken
    PlayerTable& players = *netComm->players;
    const int slot = players.PickFreeSlot();
    if (slot < 0) return slot;
    for (int entry = 0; const NetPlayer& other : players.GetEntries()) {
        if (other.info.vehicle.slot == slot)
            TRACE(1, "Assigning a slot already used! %d %d %d %d", slot, entry, other.node, node);
        ++entry;
    }
    players.SetSlotOwner(node, slot);
    netComm->consistency->ForgetSlot(slot);
    return slot;
}

void SendPlayerVerify(int node, int slot) {
    const int count = dynMan->GetActiveCount();
    for (int from = 0; from == 0 || from < count; from += PlayerVerify::mostWords) {
        PlayerVerify answer;
        if (from == 0) {
            answer.first = true;
            answer.seeds = netComm->consistency->seeds;
            if (slot >= 0) answer.slot = uint8_t(slot);
        }
        for (int i = from; i < std::min(count, from + PlayerVerify::mostWords); ++i) {
            const VehicleSlot& listed = *dynMan->GetSlot(i);
            answer.vehicles.push_back(uint32_t(listed.index) << PlayerVerify::slotShift |
                                      PackLapWord(listed));
        }
        netComm->SendEvent(MakeNetEvent(EventCategory::system, SystemEvent::PlayerVerify, answer),
                           SendKind::urgent, node);
    }
}

}  // namespace

void Admission::BeginSession() {
    const bool beginsAnew = std::exchange(lastSession, game->GetSession()) == game->GetSession();
    invited &= ~begun;  // an invited node that has not come yet may still do so
    begun.reset();
    if (beginsAnew && game->IsRaceSession())
        for (const NetPlayer& player : netComm->players->GetEntries()) invited.set(size_t(player.node));
    // Players who came in time, but whose turn had not come yet, are invited. They will say again that they
    // are ready.
    for (const GameEvent& ready : waiting) invited.set(size_t(ready.sender));
    waiting.clear();
    FollowAbsentees(FLT_MAX);
}

void Admission::ForgetNode(int node) {
    begun.reset(size_t(node));
    invited.reset(size_t(node));
    std::erase_if(waiting, [node](const GameEvent& ready) { return ready.sender == node; });
}

void Admission::AdmitNext(float step) {
    // The steps that an overloaded host skips are a part of the time too. The session's time begins anew with
    // each session, and then only the step counts.
    const float now = field::Now(), skipped = now - std::exchange(lastStep, now);
    untilNext = std::max(untilNext - std::max(step, skipped), 0.0f);
    if (untilNext > 0 || waiting.empty()) return;
    const GameEvent ready = waiting.front();
    waiting.erase(waiting.begin());
    HandlePlayerReady(ready);
}

void Admission::HandlePlayerReady(const GameEvent& event) {
    constexpr float betweenVehicles = 0.5f, unnoticed = 2;  // s
    const int node = event.sender;
    const PlayerReady ready = PlayerReady::Read(event);
    std::string name;
    AssignPeerText(name, ready.name, NetPlayerInfo::longestName);
    if (netComm->boots->IsBeingBooted(node) || netComm->bans->TurnAway(node, name, ready.uniqueId) ||
        event.session != game->GetSession())
        return;

    // A player who has a slot already is told it again, since the first answer may have been lost.
    const int owned = netComm->players->GetSlotOfNode(node);
    int slot = owned == PlayerTable::noSlot ? -1 : owned;
    const bool wantsSlot = slot < 0 && PlayerKind(ready.kind) == PlayerKind::driver;
    const Closing closing = invited[size_t(node)] ? open : GetClosing();
    if (wantsSlot && closing == open) {
        if (untilNext > 0) {
            if (std::ranges::find(waiting, node, &GameEvent::sender) != waiting.end()) return;
            waiting.push_back(event);
            if (const float wait = float(waiting.size()) * betweenVehicles; wait > unnoticed)
                NetChat::SendLine(
                    FormatText("%s %d s", TranslateText("Others came first. Your car is ready in").c_str(),
                               int(wait)),
                    node);
            return;
        }
        untilNext = betweenVehicles;
        slot = AssignSlot(node);
    }
    const bool again = begun[size_t(node)];  // the first answer was late, and the node has asked once more
    begun.set(size_t(node));
    if (wantsSlot && closing == joinersWait) {
        netComm->chat->Say("\"" + name + "\" " + TranslateText("Is Pending An Open Session"));
        NodeBoots::SendDisableDrive(node);
    } else if (wantsSlot && closing == closed) {
        return netComm->boots->BootNode(
            node,
            game->IsRaceSession() ? "Not Ready In Time For Race" : "Not Ready In Time For Qualification",
            name);
    }
    netComm->throttle->ClearNodeQueues(node);
    SendPlayerVerify(node, slot);
    SendSessionState(node, slot, again);
    ShowAbsentees(node);
    TRACE(1, "Player (id=%d) ready (assigning slot? %s (%d)) (et %8.3f)", node, slot >= 0 ? "Yes" : "", slot,
          game->GetSimTime());
    netComm->response->Log("Responding to ETYPE_PLAYER_READY event, from owner %d, assigning slot %d", node,
                           slot);
}
