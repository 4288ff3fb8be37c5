#include "multiplayer/session/playertable.h"

#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/kicks.h"
#include "net/netinterface.h"
#include "net/session/netmanager.h"

namespace {

using Lock = std::lock_guard<std::recursive_mutex>;

constexpr int hostNode = 0;
constexpr int firstAISlot = NetSessionSettings::firstAISlot, lastSlot = VehicleSlot::fieldCount - 1;

bool IsInField(int slot) { return slot >= 0 && slot <= lastSlot; }
bool Claims(const NetPlayer& player, int slot) {
    return player.info.IsDriver() && player.info.vehicle.slot == slot;
}
std::optional<NetPlayer> Copy(const NetPlayer* player) {
    return player ? std::optional(*player) : std::nullopt;
}

}  // namespace

PlayerTable::PlayerTable() : entries(maxNodes), delivered(maxNodes) { Clear(); }

void PlayerTable::Clear() {
    const Lock held(lock);
    count = 0;
    withoutSlot.reset();
    releaseCounter = 0;
    for (int slot = 0; slot <= lastSlot; ++slot) ReleaseSlot(slot);
}

// --- the nodes ------------------------------------------------------------------------------------
const NetPlayer* PlayerTable::FindNode(int node) const {
    for (const NetPlayer& player : GetEntries())
        if (player.node == node) return &player;
    return nullptr;
}

const NetPlayer* PlayerTable::FindDriver(int slot) const {
    if (!IsInField(slot) || slots[size_t(slot)].owner == noNode || slots[size_t(slot)].ai) return nullptr;
    const NetPlayer* owner = FindNode(slots[size_t(slot)].owner);
    return owner && owner->info.vehicle.slot == slot ? owner : nullptr;
}

std::vector<NetPlayer> PlayerTable::CopyEntries() const {
    const Lock held(lock);
    return {GetEntries().begin(), GetEntries().end()};
}

std::optional<NetPlayer> PlayerTable::GetPlayerInfo(int entry) const {
    const Lock held(lock);
    return Copy(size_t(entry) < count ? &entries[size_t(entry)] : nullptr);
}

std::optional<NetPlayer> PlayerTable::GetPlayerInfoOfNode(int node) const {
    const Lock held(lock);
    return Copy(FindNode(node));
}

std::optional<NetPlayer> PlayerTable::GetPlayerInfoOfSlot(int slot) const {
    const Lock held(lock);
    return Copy(FindDriver(slot));
}

std::string PlayerTable::GetNodeName(int node) const {
    if (const auto player = GetPlayerInfoOfNode(node)) return player->info.name;
    TRACE(1, "*** Could not find name for nodeid %d", node);
    return "?";
}

int PlayerTable::GetPlayerInfoCount() const {
    const Lock held(lock);
    return int(count);
}

int PlayerTable::GetEntryIndex(int node) const {
    const Lock held(lock);
    const NetPlayer* player = FindNode(node);
    return player ? int(player - entries.data()) : -1;
}

int PlayerTable::GetMyEntryIndex() const { return GetEntryIndex(netComm->GetLocalNodeId()); }

int PlayerTable::Count(PlayerKind kind) const {
    const Lock held(lock);
    return int(std::ranges::count(GetEntries(), kind, [](const NetPlayer& one) { return one.info.kind; }));
}

// --- the slots ------------------------------------------------------------------------------------
int PlayerTable::GetSlotOwner(int slot) const {
    const Lock held(lock);
    return IsInField(slot) ? slots[size_t(slot)].owner : noNode;
}

int PlayerTable::GetSlotOfNode(int node) const {
    if (node == noNode) return noSlot;
    const Lock held(lock);
    const auto found =
        std::ranges::find_if(slots, [&](const Slot& one) { return one.owner == node && !one.ai; });
    return found == slots.end() ? noSlot : int(found - slots.begin());
}

int PlayerTable::GetMySlot() const {
    const int slot = GetSlotOfNode(netComm->GetLocalNodeId());
    return slot == noSlot ? -1 : slot;
}

// Whether the slot can be given to a player. The vehicle of one who has left may still stand in it.
bool PlayerTable::IsFree(int slot) const {
    return slots[size_t(slot)].owner == noNode && !dynMan->slots[size_t(slot)].IsInUse();
}

int PlayerTable::PickAmong(int first, int last) const {
    const Lock held(lock);
    int best = -1;
    for (int slot = first; slot <= last; ++slot)
        if (IsFree(slot) && (best < 0 || slots[size_t(slot)].releaseOrder < slots[size_t(best)].releaseOrder))
            best = slot;
    return best;
}

int PlayerTable::PickFreeSlot() const {
    int slot = PickAmong(0, spareSlot - 1);
    if (slot < 0) slot = PickFreeAISlot();
    return slot < 0 ? PickAmong(spareSlot, spareSlot) : slot;
}

int PlayerTable::PickFreeAISlot() const { return PickAmong(firstAISlot, lastSlot); }

int PlayerTable::CountFreeAISlots() const {
    const Lock held(lock);
    int free = 0;
    for (int slot = firstAISlot; slot <= lastSlot; ++slot) free += IsFree(slot);
    return free;
}

void PlayerTable::SetSlotOwner(int node, int slot, bool forAI) {
    const Lock held(lock);
    Slot& given = slots.at(size_t(slot));
    given = {.owner = node, .ai = forAI, .releaseOrder = given.releaseOrder};
}

void PlayerTable::ReleaseSlot(int slot) {
    const Lock held(lock);
    slots.at(size_t(slot)) = {.releaseOrder = releaseCounter++};
}

void PlayerTable::AllowHandOver(int slot, int node) {
    const Lock held(lock);
    if (IsInField(slot) && !IsSlotOwner(node)) slots[size_t(slot)].nextDriver = node;
}

void PlayerTable::ForgetNode(int node) {
    const Lock held(lock);
    withoutSlot[size_t(node)] = false;
    for (Slot& slot : slots)
        if (slot.nextDriver == node) slot.nextDriver = noNode;
    if (const int slot = GetSlotOfNode(node); slot != noSlot) FreeOrphanedSlot(slot);
}

// --- rebuilding -----------------------------------------------------------------------------------

void PlayerTable::OnNodeData(int node, NodeKind kind, NetBytes data) {
    if (node < 0 || node >= maxNodes || deliveredCount == delivered.size()) return;
    NetPlayer& player = delivered[deliveredCount++];
    player.node = node;
    player.info.Read(data);
    player.info.ready &= kind == NodeKind::server;
}

void PlayerTable::RebuildNodeMaps() {
    if (!netComm->net) return;
    do {
        deliveredCount = 0;
        netComm->net->ReportAllNodeData();
        const Lock held(lock);
        entries.swap(delivered);
        count = deliveredCount;
    } while (netComm->boots->ForcePendingBoots());

    const Lock held(lock);
    for (const auto& [node, info] : GetEntries()) {
        const bool lacksSlot = info.IsDriver() && !info.HasSlot();
        if (lacksSlot && !withoutSlot[size_t(node)])
            TRACE(1, "!!!!!!!!!!! PLAYER (%s) TAGGED AS READY, BUT NO VALID SLOT WAS AVAILABLE",
                  info.name.c_str());
        withoutSlot[size_t(node)] = lacksSlot;
    }
    if (netComm->IsHosting()) return GrantClaims();
    const auto settings = netComm->GetSessionSettings();
    FollowClaims(settings ? settings->aiSlotMask : 0);
}

// A host believes a driver's record only for the slot that it has given him, or that was handed over to him.
void PlayerTable::GrantClaims() {
    for (NetPlayer& player : std::span(entries.data(), count)) {
        if (!player.info.IsDriver() || !player.info.HasSlot() || player.info.driverChangeRequested) continue;
        const int index = player.info.vehicle.slot;
        const Slot& slot = slots[size_t(index)];
        if (slot.nextDriver == player.node && !IsSlotOwner(player.node)) SetSlotOwner(player.node, index);
        if (slot.owner != player.node) RefuseClaim(player);
    }
    for (int slot = 0; slot <= lastSlot; ++slot)
        if (const int owner = slots[size_t(slot)].owner; owner != noNode && !FindNode(owner))
            FreeOrphanedSlot(slot);
}

// The network layer passes every record on to the other clients, so it gets this one without the slot.
void PlayerTable::RefuseClaim(NetPlayer& player) {
    const int slot = player.info.vehicle.slot, owner = slots[size_t(slot)].owner;
    const auto entry = int(&player - entries.data());
    if (owner == noNode)
        TRACE(1, "Slot NOT tagged!!! %d %d %d", owner, slot, entry);
    else
        TRACE(1, "Slot ALREADY tagged!!! %d %d %d %d", owner, player.node, slot, entry);
    player.info.vehicle = {};
    netComm->net->GetManager().SetNodeData(player.node, AsNetBytes(player.info.Write()), true);
}

void PlayerTable::FreeOrphanedSlot(int slot) {
    const int owner = slots[size_t(slot)].owner;
    TRACE(1, "** Marking slot %d as unused, couldn't find nodeid %d in player list (et %8.3f)", slot, owner,
          game->GetSimTime());
    for (int entry = 0; const NetPlayer& player : GetEntries()) {
        if (player.node != owner && player.info.vehicle.slot == slot)
            TRACE(1, "One of players uses this ID %d %d !!!", entry, slot);
        TRACE(1, "%d=%s", entry++, player.info.name.c_str());
    }
    ReleaseSlot(slot);
}

// On a client a slot stays its driver's until he lets go of it and another has it.
void PlayerTable::FollowClaims(uint32_t aiSlotMask) {
    for (int index = 0; index <= lastSlot; ++index) {
        const NetPlayer* driver = FindDriver(index);
        if (driver && !driver->info.IsDriver()) driver = nullptr;
        for (const NetPlayer& player : GetEntries())
            if (Claims(player, index) && !player.info.driverChangeRequested &&
                (!driver || driver->info.driverChangeRequested))
                driver = &player;
        Slot& slot = slots[size_t(index)];
        slot.ai = index >= firstAISlot && (aiSlotMask >> (index - firstAISlot) & 1);
        slot.owner = slot.ai ? hostNode : driver ? driver->node : noNode;
    }
}
