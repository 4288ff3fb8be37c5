// Which cars a node is told of first: the near ones, and whom it has to follow under caution.
#include "game/settings/mpfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/traffic/throttle.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "vehicle/vehicle.h"

namespace {

bool IsSlot(int slot) { return slot >= 0 && slot < VehicleSlot::count; }

}  // namespace

// Where it will be in a second: what is about to come near counts as near.
Vec3 NetCommThrottle::PredictPosition(int index, float now) const {
    if (!IsSlot(index) || !slots[size_t(index)].location) return {};
    const ThrottleSlot& slot = slots[size_t(index)];
    return slot.position + slot.velocity * (now - slot.location->time + 1);
}

// Once a pass, for all nodes.
void NetCommThrottle::GatherCandidates(float now) {
    constexpr float garageFactor = 16;
    for (const int index : registered)
        if (const ThrottleSlot& slot = slots[size_t(index)]; slot.location)
            candidates.push_back(
                {index, slot.ownerNode, PredictPosition(index, now), slot.inGarage ? garageFactor : 1});
}

void NetCommThrottle::RankSlots(int node, const View& view) {
    const float now = field::Now();
    if (candidates.empty()) GatherCandidates(now);
    const Vec3 eye = view.camera ? *view.camera : PredictPosition(view.viewedSlot, now);
    const Vec3 own = IsSlot(view.ownSlot) ? PredictPosition(view.ownSlot, now) : eye;
    const bool caution = steward->caution.state != YellowState::none;
    const VehicleSlot* driven = caution ? field::Find(view.ownSlot) : nullptr;
    const VehicleSlot* ahead = driven ? trackOrder.GetFollowedSlot(*driven) : nullptr;

    slotOrder.clear();
    for (const auto& [index, owner, position, weight] : candidates) {
        if (owner == node) continue;
        float key = weight * std::min((position - eye).LengthSquared(), (position - own).LengthSquared());
        const bool toFollow =
            caution && (index == VehicleSlot::safetyCar || (ahead && index == ahead->index));
        if (toFollow && !slots[size_t(index)].sent[size_t(node)]) key = 0;
        slotOrder.push_back({index, std::isnan(key) ? FLT_MAX : key});
    }
    std::sort(slotOrder.begin(), slotOrder.end(), [](const auto& a, const auto& b) { return a.key < b.key; });
}

// The track's own objects first, then the parts of vehicles as those are ranked.
void NetCommThrottle::SortObjects(const std::vector<GameEvent>& queue) {
    objectOrder.clear();
    if (queue.empty()) return;
    std::array<int, GameEvent::noSlot + 1> ranks;
    ranks.fill(VehicleSlot::count);
    ranks[GameEvent::noSlot] = -1;
    for (int rank = 0; const ThrottlePriorityItem& item : slotOrder) ranks[size_t(item.slot)] = rank++;
    for (const GameEvent& event : queue) objectOrder.push_back(&event);
    std::ranges::sort(objectOrder, {},
                      [&](const GameEvent* event) { return std::pair(ranks[event->slot], event); });
}
