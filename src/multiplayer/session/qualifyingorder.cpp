#include "multiplayer/session/qualifyingorder.h"

#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/playertable.h"
#include "racecontrol/field.h"
#include "racecontrol/vehiclescoring.h"

namespace {

struct Starter {
    int slot, node, place;  // -1 for no slot and no place
};

std::vector<Starter> ListStarters() {
    std::vector<Starter> starters;
    const auto add = [&](int slot, int node) {
        if (slot >= VehicleSlot::fieldCount) return starters.push_back({-1, node, -1});
        const VehicleSlot& vehicle = dynMan->slots[size_t(slot)];
        starters.push_back({slot, node, vehicle.IsInUse() ? vehicle.gridNumber : -1});
    };
    for (const auto& [node, info] : netComm->players->GetEntries())
        if (info.IsDriver()) add(netComm->players->GetSlotOfNode(node), node);
    for (const NetAIEntry& entry : netComm->opponents->GetEntries())
        add(entry.info.vehicle.slot, netComm->GetLocalNodeId());
    return starters;
}

// Starters without a place come last. Of two with the same place, the one further down the list goes
// first.
void Sort(std::vector<Starter>& starters) {
    std::ranges::reverse(starters);
    std::ranges::stable_sort(starters, {}, [](const Starter& one) {
        return one.place == -1 ? std::pair(true, one.slot) : std::pair(false, one.place);
    });
}

void SetPlace(VehicleSlot& slot, int place) { slot.gridNumber = slot.scoring->SetPlace(place); }

}  // namespace

void QualifyingOrder::BuildQualifyingOrder() {
    for (int i = 0; const VehicleSlot* slot = dynMan->GetSlot(i); ++i)
        TRACE(1, "Server PRESORT Qual View: slot[%2.2d] qual=%2.2d %s", slot->index, slot->gridNumber,
              slot->GetDriverName().c_str());
    std::vector<Starter> starters = ListStarters();
    Sort(starters);
    starters.resize(std::min<size_t>(starters.size(), VehicleSlot::fieldCount));

    for (int slot = 0; slot < VehicleSlot::fieldCount; ++slot)
        dynMan->slots[size_t(slot)].gridNumber = slot + 1;
    order.clear();
    for (const Starter& starter : starters) {
        order.push_back(uint8_t(starter.slot));
        VehicleSlot* slot = starter.slot < 0 ? nullptr : &dynMan->slots[size_t(starter.slot)];
        TRACE(1, "Server Qual View: [%2.2d] %3.3d %s", int(order.size()), starter.node,
              slot ? slot->GetDriverName().c_str() : "<driver name not set yet>");
        if (slot) SetPlace(*slot, int(order.size()));
    }
}

void QualifyingOrder::ApplyServerQualifyingOrder() const {
    TRACE(1,
          "Looking at last sync notify message to find local qualify position in server's view of the game");
    TRACE(1, "  %d positions listed", int(order.size()));
    for (int i = 0; const uint8_t index : order) TRACE(1, "    [%d]: unmappedSlotID=%d", i++, index);

    VehicleSlot* own = IsPlayerVehicleActive() ? dynMan->GetPlayerSlot() : nullptr;
    for (int place = 0; const uint8_t index : order) {
        ++place;
        if (index >= VehicleSlot::fieldCount) continue;
        VehicleSlot& slot = dynMan->slots[index];
        SetPlace(slot, place);
        TRACE(1, "--Set slot %d to place %d %s", index, place, &slot == own ? "(local)" : "");
    }
    if (!own || Lists(own->index)) return;
    SetPlace(*own, dynMan->GetActiveCount());
    TRACE(1, "!!!!!  Could not find self in server's qualification view, setting self in last position (%d)",
          own->gridNumber);
}

void QualifyingOrder::NumberLatecomers(int newcomer) const {
    if (order.empty()) return;
    std::vector<VehicleSlot*> late;
    for (VehicleSlot& slot : field::Slots())
        if (const auto listed = std::ranges::find(order, slot.index); listed != order.end())
            slot.gridNumber = int(listed - order.begin()) + 1;
        else
            late.push_back(&slot);
    std::ranges::stable_sort(late, {}, [=](const VehicleSlot* slot) {
        return std::pair(slot->index == newcomer, slot->gridNumber);
    });
    for (int place = int(order.size()); VehicleSlot * slot : late) slot->gridNumber = ++place;
}

bool QualifyingOrder::Lists(int slot) const { return std::ranges::count(order, slot) > 0; }

GameEvent QualifyingOrder::MakeSyncNotify() const {
    const size_t count = game->IsRaceSession() ? order.size() : 0;
    GameEvent event = MakeNetEvent(EventCategory::system, SystemEvent::SyncNotify, 1 + int(count));
    event.Put(0, uint8_t(count));
    std::copy_n(order.begin(), count, &event.payload[1]);
    return event;
}

void QualifyingOrder::ReadSyncNotify(const GameEvent& event) {
    order.clear();
    for (int i = 1; i <= event.Get<uint8_t>(0) && i < event.payloadLength; ++i)
        order.push_back(event.Get<uint8_t>(i));
}
