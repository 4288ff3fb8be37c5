// What a player tells the others of himself: his name, his car and its looks, his slot.
#include "content/career/career.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/nationality.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/ratecode.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/session/admission.h"
#include "multiplayer/session/netcommresponse.h"
#include "multiplayer/session/playertable.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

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

// Two players may confirm the same car while their tracks load. The host gives out the slots one after
// another, so the second player knows by then what the first one drives. Where copies are forbidden he gets
// another car, of the same class if there is one.
const VehicleEntry& FindFreeVehicle(const VehicleEntry& own) {
    if (!IsTakenByAnother(own.file)) return own;
    FilteredVehicleList offered = filteredVehicles;  // a copy, as menus show the shared list
    offered.Build(playerFile->GetVehicleFilter(),
                  FilteredVehicleList::excludeAIOnly | FilteredVehicleList::excludePaceCar);
    const VehicleEntry* other = offered.GetEntry(0);
    for (int i = 0; const VehicleEntry* entry = offered.GetEntry(i); ++i)
        if (entry->GetClassText() == own.GetClassText()) other = entry;
    if (!other) return own;
    NetChat::ShowMessage(TranslateText("Somebody else has taken your car. You drive:") + " " +
                         other->description);
    game->RunOnMainThread([other] {
        playerFile->SetVehicle(other->file);
        ValidateSelectedSkin();  // he would see it painted like the one that he has lost
    });
    return *other;
}

NetPlayerInfo::VehiclePart DescribeOwnVehicle(int slot) {
    NetPlayerInfo::VehiclePart part;
    part.slot = slot;
    part.livery = CopyStringN(playerFile->playerLivery.current, NetPlayerInfo::longestName);
    part.helmet = CopyStringN(playerFile->helmet.current, NetPlayerInfo::longestName);
    const VehicleEntry* entry = GetVehicleEntry(FindVehicleIndex(playerFile->vehicleFile.current));
    if (!entry) entry = GetCurrentVehicleEntry();  // the player has chosen from another mod than the host's
    if (!entry) return part;
    entry = &FindFreeVehicle(*entry);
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
