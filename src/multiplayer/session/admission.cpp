#include "multiplayer/session/admission.h"

#include "content/career/career.h"
#include "content/catalogue/nationality.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "multiplayer/messages/netsender.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/banlist.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/rules/consistency.h"
#include "multiplayer/rules/kicks.h"
#include "multiplayer/session/netcommresponse.h"
#include "multiplayer/session/netvehicles.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/session/sessionchanges.h"
#include "multiplayer/traffic/serverclock.h"
#include "multiplayer/traffic/throttle.h"
#include "net/netinterface.h"
#include "net/session/netmanager.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "vehicledata/upgrades/vehicleupgrades.h"
#include "world/weather/weather.h"

namespace {

struct Ready {  // the payload of System::PlayerReady
    enum { kind = 0, uniqueId = 1, name = 3 };
};
struct Verify {  // and that of System::PlayerVerify
    enum { first = 0, seeds = 1, slot = 3, words = 4 };
    static constexpr int mostWords = 52, slotShift = 25;
};

// --- the local player -----------------------------------------------------------------------------
UpgradeCode GetOwnUpgrades(const VehicleEntry& entry) {
    UpgradeCode code{};
    if (!entry.upgrades) return code;
    const CareerVehicle* owned = career.FindVehicle(entry.file);
    UpgradeList installed = owned ? owned->upgrades : UpgradeList();
    if (mpFile->received.fixedUpgrades) {
        const UpgradeClass* package = entry.upgrades->FindClass(entry.upgrades->DetermineClass(installed));
        installed = package ? package->aiList : UpgradeList();
    }
    entry.upgrades->PackInstalled(code, installed);
    return code;
}

NetPlayerInfo::VehiclePart DescribeOwnVehicle(int slot) {
    NetPlayerInfo::VehiclePart part;
    part.slot = slot;
    part.livery = CopyStringN(playerFile->playerLivery.current, NetPlayerInfo::longestName);
    part.helmet = CopyStringN(playerFile->helmet.current, NetPlayerInfo::longestName);
    const VehicleEntry* entry = GetVehicleEntry(FindVehicleIndex(playerFile->vehicleFile.current));
    if (!entry) entry = GetCurrentVehicleEntry();  // the host's mod is not the one that he has chosen from
    if (!entry) return part;
    part.StoreVehicleFileName(entry->file);
    part.upgradeCode = GetOwnUpgrades(*entry);
    return part;
}

void TakeSlotAsClient(NetPlayerInfo& info, int slot) {
    if (slot < 0) {
        TRACE(1, "NetComm::SetSelfAsReady(): UNKNOWN NODE ID passed back from server.  No need to set slot");
        return;
    }
    if (info.vehicle.slot != slot) info.vehicle = DescribeOwnVehicle(slot);
    netComm->drivingDisabled = false;
    TRACE(1, "NetComm::SetSelfAsReady(): Setting self as slot %d", slot);
    netComm->response->Log("SetSelfAsReady(): setting self as client slot %d", slot);
}

void TakeSlotAsHost(NetPlayerInfo& info) {
    if (const int slot = info.HasSlot() ? -1 : netComm->players->PickFreeSlot(); slot >= 0) {
        info.vehicle = DescribeOwnVehicle(slot);
        netComm->players->SetSlotOwner(netComm->GetLocalNodeId(), slot);
        TRACE(1, "NetComm::SetSelfAsReady(): Setting self as slot %d", slot);
    }
    TRACE(1, "NetComm::SetSelfAsReady(): Setting self as server node");
    netComm->response->Log("SetSelfAsReady(): setting self as server slot %d", info.vehicle.slot);
}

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

// --- the host's answer ----------------------------------------------------------------------------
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
    for (int from = 0; from == 0 || from < count; from += Verify::mostWords) {
        const int words = std::min(count - from, Verify::mostWords);
        GameEvent event =
            MakeNetEvent(EventCategory::system, SystemEvent::PlayerVerify, Verify::words + 4 * words);
        event.Put(Verify::slot, uint8_t(from == 0 && slot >= 0 ? slot : GameEvent::noSlot));
        if (from == 0) {
            event.Put(Verify::first, uint8_t(1));
            for (int at = Verify::seeds; const uint8_t seed : netComm->consistency->seeds)
                event.Put(at++, seed);
        }
        for (int i = 0; i < words; ++i) {
            const VehicleSlot& listed = *dynMan->GetSlot(from + i);
            event.Put(Verify::words + 4 * i,
                      uint32_t(listed.index) << Verify::slotShift | PackLapWord(listed));
        }
        netComm->SendEvent(event, SendKind::urgent, node);
    }
}

}  // namespace

NetPlayerInfo Admission::DescribeLocalPlayer() {
    // With the same id in all profiles, bans and returning drivers would go by the name alone.
    if (playerFile->uniqueID == 0)
        playerFile->uniqueID.SetClamped(int32_t(uint32_t(RandomInt()) % INT16_MAX) + 1);
    NetPlayerInfo info;
    const std::string& name = netComm->joinPlayerName;
    info.name = netComm->IsServer() ? "[Server]" : name.empty() ? playerFile->GetDriverName() : name;
    info.name = CopyStringN(info.name, NetPlayerInfo::longestName);
    info.uniqueId = int16_t(playerFile->uniqueID);
    info.nationality = uint8_t(GetNationalityIndex(playerFile->nationality.current));
    info.kind = mpFile->spectatorMode || netComm->IsServer() ? PlayerKind::spectator : PlayerKind::driver;
    info.rateCode = EncodeRateCode(mpFile->downstreamRatedKBPS);
    return info;
}

void Admission::SetSelfAsReady(int slot) {
    const std::optional<NetPlayerInfo> published = netComm->GetMyPlayerInfo();
    NetPlayerInfo info = published && published->HasSlot() ? *published : DescribeLocalPlayer();
    if (published) info.adminLevel = published->adminLevel;
    TRACE(1, "NetComm::SetSelfAsReady(): Setting self as ready");
    info.ready = netComm->IsHosting();
    if (info.IsDriver())
        info.ready ? TakeSlotAsHost(info) : TakeSlotAsClient(info, slot);
    else if (info.ready)
        TRACE(1, "NetComm::SetSelfAsReady(): Setting self as non-participant server node");

    VehicleSlot* ridden = info.kind == PlayerKind::passenger && info.HasSlot()
                              ? &dynMan->slots[size_t(info.vehicle.slot)]
                              : nullptr;
    if (ridden)
        game->RunOnMainThread([ridden] {
            if (ridden->GetControlMode() != remoteVehicle) return;
            dynMan->SetPlayerSlot(ridden);
            dynMan->SetViewedSlot(ridden);
        });
    netComm->SetMyPlayerInfo(info);
}

// --- a client -------------------------------------------------------------------------------------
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

// --- a host ---------------------------------------------------------------------------------------
void Admission::HandlePlayerReady(const GameEvent& event) {
    const int node = event.sender;
    std::string name;
    AssignPeerText(name, event.GetText(Ready::name), NetPlayerInfo::longestName);
    if (netComm->boots->IsBeingBooted(node) ||
        netComm->bans->TurnAway(node, name, event.Get<int16_t>(Ready::uniqueId)) ||
        event.session != game->GetSession())
        return;
    const bool again = netComm->admission->begun[size_t(node)];  // the first answer was late
    netComm->admission->begun.set(size_t(node));

    // A player who has a slot is told it again in any session: the first answer may have been lost.
    const int owned = netComm->players->GetSlotOfNode(node);
    int slot = owned == PlayerTable::noSlot ? -1 : owned;
    if (slot < 0 && PlayerKind(event.Get<uint8_t>(Ready::kind)) == PlayerKind::driver) {
        switch (GetClosing()) {
            case open:
                slot = AssignSlot(node);
                break;
            case joinersWait:
                netComm->chat->Say("\"" + name + "\" " + TranslateText("Is Pending An Open Session"));
                NodeBoots::SendDisableDrive(node);
                break;
            case closed:
                return netComm->boots->BootNode(node,
                                                game->IsRaceSession() ? "Not Ready In Time For Race"
                                                                      : "Not Ready In Time For Qualification",
                                                name);
        }
    }
    netComm->throttle->ClearNodeQueues(node);
    SendPlayerVerify(node, slot);
    SendSessionState(node, slot, again);
    netComm->admission->ShowAbsentees(node);
    TRACE(1, "Player (id=%d) ready (assigning slot? %s (%d)) (et %8.3f)", node, slot >= 0 ? "Yes" : "", slot,
          game->GetSimTime());
    netComm->response->Log("Responding to ETYPE_PLAYER_READY event, from owner %d, assigning slot %d", node,
                           slot);
}
