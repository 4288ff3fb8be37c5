#include "multiplayer/session/admission.h"

#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/consistency.h"
#include "multiplayer/session/netcommresponse.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/session/readymessages.h"
#include "multiplayer/traffic/serverclock.h"

namespace {

// A player who rode in a friend's car, and got out or lost him, drives again from the next session on.
void SendPlayerReady() {
    const std::optional<NetPlayerInfo> published = netComm->GetMyPlayerInfo();
    const NetPlayerInfo info =
        published && published->HasSlot() ? *published : Admission::DescribeLocalPlayer();
    GameEvent event =
        MakeNetEvent(EventCategory::system, SystemEvent::PlayerReady, Ready::name + int(info.name.size()));
    event.Put(Ready::kind, uint8_t(info.kind));
    event.Put(Ready::uniqueId, info.uniqueId);
    event.PutText(Ready::name, info.name);
    netComm->SendEvent(event, SendKind::urgent);
}

}  // namespace

void Admission::Restart() {
    verified = false;
    untilReady = 0;
    asked = false;
}

// A host that is in another session says nothing; its clock's answer tells which.
void Admission::Advance(float step) {
    constexpr float patience = 3;  // s
    if (verified || netComm->IsTrackChangePending() || (untilReady -= step) > 0) return;
    untilReady = patience;
    if (std::exchange(asked, true)) netComm->clockSync->SendSyncRequest();
    SendPlayerReady();
}

void Admission::HandlePlayerVerify(const GameEvent& event) {
    const int given = event.Get<uint8_t>(Verify::slot), slot = given < VehicleSlot::fieldCount ? given : -1;
    TRACE(1, "Received server verify, setting self as ready...");
    netComm->response->Log("Recv'd server verify, setting self as slot %d", slot);
    const bool ofThisSession = event.session == game->GetSession();
    for (int at = Verify::words; ofThisSession && at + 4 <= event.payloadLength; at += 4) {
        const auto word = event.Get<uint32_t>(at);
        const auto listed = int(word >> Verify::slotShift);
        if (listed < VehicleSlot::fieldCount && listed != netComm->players->GetMySlot())
            UnpackLapWord(word, dynMan->slots[size_t(listed)]);
    }
    if (event.Get<uint8_t>(Verify::first) == 0) return;

    TRACE(1, "Converted %d to %d", given, slot);
    SetSelfAsReady(slot);
    if (ofThisSession) verified = true;
    netComm->consistency->receivedSeeds = {event.Get<uint8_t>(Verify::seeds),
                                           event.Get<uint8_t>(Verify::seeds + 1)};
    if (IsPlayerVehicleActive()) netComm->consistency->SendConsistencyAnswer();
}
