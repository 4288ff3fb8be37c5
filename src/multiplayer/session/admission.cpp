#include "multiplayer/session/admission.h"

#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "multiplayer/messages/sessionmessages.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/consistency.h"
#include "multiplayer/session/netcommresponse.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/traffic/serverclock.h"

namespace {

// A player who rode in a friend's car, and got out or lost him, drives again from the next session on.
void SendPlayerReady() {
    const std::optional<NetPlayerInfo> published = netComm->GetMyPlayerInfo();
    const NetPlayerInfo info =
        published && published->HasSlot() ? *published : Admission::DescribeLocalPlayer();
    netComm->SendEvent(MakeNetEvent(EventCategory::system, SystemEvent::PlayerReady,
                                    PlayerReady{uint8_t(info.kind), info.uniqueId, info.name}),
                       SendKind::urgent);
}

}  // namespace

void Admission::Restart() {
    verified = false;
    untilReady = 0;
    asked = false;
}

// A host that is in another session does not answer. Asked for its time, it tells which session it is in.
void Admission::Advance(float step) {
    constexpr float patience = 3;  // s
    if (verified || netComm->IsTrackChangePending() || (untilReady -= step) > 0) return;
    untilReady = patience;
    if (std::exchange(asked, true)) netComm->clockSync->SendSyncRequest();
    SendPlayerReady();
}

void Admission::HandlePlayerVerify(const GameEvent& event) {
    const PlayerVerify answer = PlayerVerify::Read(event);
    const int given = answer.slot, slot = given < VehicleSlot::fieldCount ? given : -1;
    TRACE(1, "Received server verify, setting self as ready...");
    netComm->response->Log("Recv'd server verify, setting self as slot %d", slot);
    const bool ofThisSession = event.session == game->GetSession();
    for (const uint32_t word : answer.vehicles) {
        const auto listed = int(word >> PlayerVerify::slotShift);
        if (ofThisSession && listed < VehicleSlot::fieldCount && listed != netComm->players->GetMySlot())
            UnpackLapWord(word, dynMan->slots[size_t(listed)]);
    }
    if (!answer.first) return;

    TRACE(1, "Converted %d to %d", given, slot);
    SetSelfAsReady(slot);
    if (ofThisSession) verified = true;
    netComm->consistency->receivedSeeds = answer.seeds;
    if (IsPlayerVehicleActive()) netComm->consistency->SendConsistencyAnswer();
}
