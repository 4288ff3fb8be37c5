#include "multiplayer/traffic/throttle.h"

#include "camera/replay/interpolation.h"
#include "foundation/tracelog.h"
#include "game/events/locationstate.h"
#include "game/settings/mpfile.h"
#include "multiplayer/messages/netsender.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/playertable.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "vehicle/vehicle.h"

namespace {

constexpr int fullLocationSize = 55;  // bytes of its message

bool IsSlot(int slot) { return slot >= 0 && slot < VehicleSlot::count; }

// A node that has had no budget for long loses the older half of what waits for it.
void AppendOthers(std::vector<GameEvent>& queue, const std::vector<GameEvent>& events, int node) {
    constexpr size_t longest = 512;
    for (const GameEvent& event : events) {
        if (event.sender == node) continue;
        if (queue.size() == longest) queue.erase(queue.begin(), queue.begin() + longest / 2);
        queue.push_back(event);
    }
}

GameEvent MakeCompactLocation(const GameEvent& full) {
    const LocationState state = LocationState::Read(full);
    GameEvent compact;
    compact.Init(Delivery::repeated, EventCategory::location, full.time,
                 SimpleTypeOfSpin(state.angularVelocity.y), simpleLocationSize, full.slot);
    std::ranges::copy(PackSimpleLocation(state), compact.payload.begin());
    return compact;
}

void TraceUnsent(int node, std::span<const GameEvent* const> events, size_t sent) {
    TRACE(2, "FAILED to send all low-priority events, nodeid=%d et=%.2f", node, game->GetSimTime());
    for (size_t i = 0; i < events.size(); ++i)
        TRACE(2, "Event %d: class=%d type=%d %s", int(i), int(events[i]->category), events[i]->type,
              i < sent ? "(sent)" : "(not sent)");
}

}  // namespace

// --- nodes and slots ------------------------------------------------------------------------------

NetCommThrottle::NetCommThrottle()
    : send([](const GameEvent& event, int node) {
          netComm->SendEvent(event, SendKind::normal, node, false);
      }) {}

void NetCommThrottle::Reset(int32_t uploadKbps) {
    slots.fill({});
    BeginPass();
    AssignPhases();
    SetTotalRate(uploadKbps);
}

void NetCommThrottle::AssignPhases() {
    const int entries = netComm->GetPlayerInfoCount();
    for (int i = 0; i < maxNodes; ++i)
        nodes[size_t(i)].phase = i < entries ? i % 2 == 1 : (i - entries) % 2 == 0;
}

void NetCommThrottle::SetUnthrottled(int node, bool on) {
    if (IsNodeId(node)) nodes[size_t(node)].unthrottled = on;
}

void NetCommThrottle::ClearUnthrottled() {
    for (ThrottleNode& node : nodes) node.unthrottled = false;
}

void NetCommThrottle::ClearNodeQueues(int node) {
    if (!IsNodeId(node)) return;
    nodes[size_t(node)].generalQueue.clear();
    nodes[size_t(node)].objectQueue.clear();
}

void NetCommThrottle::ForgetNode(int node) {
    if (!IsNodeId(node)) return;
    nodes[size_t(node)] = {};
    for (ThrottleSlot& slot : slots) slot.sent.reset(size_t(node));
}

void NetCommThrottle::ForgetSlot(int slot) {
    if (IsSlot(slot)) slots[size_t(slot)] = {};
    candidates.clear();
}

void NetCommThrottle::DebitNode(int node, int bytes) {
    for (ThrottleNode& debited :
         IsNodeId(node) ? std::span(nodes).subspan(size_t(node), 1) : std::span<ThrottleNode>(nodes))
        debited.carry -= float(bytes);
}

// --- gathering ------------------------------------------------------------------------------------

void NetCommThrottle::PreparePass() {
    BeginPass();
    const bool byIdentity = mpFile->unthrottleID >= INT16_MIN && mpFile->unthrottleID <= INT16_MAX;
    for (const NetPlayer& entry : netComm->players->GetEntries()) {
        const NetPlayerInfo& player = entry.info;
        if (byIdentity)
            SetUnthrottled(entry.node, player.uniqueId == mpFile->unthrottleID &&
                                           player.name.starts_with(mpFile->unthrottlePrefix.current));
        // Whoever is served, with a car or still waiting for one, takes his share of the line.
        if (!player.ready) MarkNodeActive();
        if (player.IsDriver()) {
            const int slot = player.vehicle.slot;
            if (!field::Find(slot) || netComm->players->GetSlotOwner(slot) != entry.node) continue;
            RegisterSlot(slot, entry.node);
        }
    }
    const int host = netComm->GetLocalNodeId();
    for (const NetAIEntry& opponent : netComm->opponents->GetEntries())
        RegisterSlot(opponent.info.vehicle.slot, host);
    RegisterSlot(VehicleSlot::safetyCar, host);
    ComputeShare();
}

void NetCommThrottle::BeginPass() {
    // The steps that an overloaded host skips are a part of the time too. The simulation's time begins anew
    // with each session, and then a single step counts.
    const double now = game->GetSimTime();
    passTime = float(std::clamp(now - std::exchange(lastPass, now), double(Game::stepLength), 1.0));
    runTime += passTime;
    immediate.clear(), general.clear(), objects.clear();
    registered.clear(), candidates.clear();
    activeCount = 0;
}

void NetCommThrottle::RegisterSlot(int slot, int ownerNode) {
    if (!IsSlot(slot) || !dynMan->slots[size_t(slot)].inSession) return;
    registered.push_back(slot);
    slots[size_t(slot)].ownerNode = ownerNode;
}

void NetCommThrottle::Enqueue(const GameEvent& event) {
    const bool location = event.category == EventCategory::location;
    if (location && event.type >= LocationEvent::ZipLocR && event.type <= LocationEvent::LastSimpleLoc)
        StoreLocation(event);
    else
        (event.delivery == Delivery::reliable ? immediate : location ? objects : general).push_back(event);
}

void NetCommThrottle::StoreLocation(const GameEvent& event) {
    constexpr float restartedClock = 5;  // s: a location older than that is not late: the clock was set back
    const bool full = IsVehicleStateType(event.type);
    if (!IsSlot(event.slot) || event.payloadLength != (full ? LocationState::size : simpleLocationSize))
        return;
    ThrottleSlot& slot = slots[event.slot];
    if (slot.location && slot.location->session == event.session) {
        const float age = slot.location->time - event.time;
        if (age >= 0 && age <= restartedClock) return;
    }

    if (full) {
        slot.location = event;
    } else {
        SimpleLocation compact;
        std::copy_n(event.payload.begin(), compact.size(), compact.begin());
        if (slot.location)
            MergeSimpleLocation(compact, *slot.location, event.time);
        else
            slot.location = ExpandSimpleLocation(event.slot, compact, event.time);
        LocationState state = LocationState::Read(*slot.location);
        state.angularVelocity = {0, SpinOfSimpleType(event.type), 0};
        state.Write(*slot.location);
    }
    const LocationState state = LocationState::Read(*slot.location);
    slot.position = state.position, slot.velocity = state.velocity;
    if (const VehicleSlot& vehicle = dynMan->slots[event.slot]; vehicle.IsInUse())
        slot.inGarage = vehicle.vehicle->IsInGarage();
    slot.sent.reset();
    slot.packed.reset(), slot.compact.reset();
}

// --- serving a node -------------------------------------------------------------------------------

int NetCommThrottle::Send(const GameEvent& event, int node) const {
    send(event, node);
    return event.payloadLength + messageHeaderSize;
}

void NetCommThrottle::SendLowPriority(int node, int ownSlot, int viewedSlot,
                                      const std::optional<Vec3>& camera) {
    if (!IsNodeId(node)) return;
    ThrottleNode& client = nodes[size_t(node)];
    const int32_t rate = NodeRate(node);
    const float mostCarried = float(rate) / 4;
    const float exact = std::clamp(client.carry, -mostCarried, mostCarried) + float(rate) * passTime;
    int budget = RoundFloatToInt(exact);
    const float fraction = exact - float(budget);

    for (const GameEvent& event : immediate)
        if (event.sender != node) budget -= Send(event, node);
    AppendOthers(client.generalQueue, general, node);
    AppendOthers(client.objectQueue, objects, node);

    const float interval = GetSendInterval(rate);
    if ((client.sinceBatch += passTime) >= interval && budget > 0) {
        client.sinceBatch = std::min(client.sinceBatch - interval, interval);
        budget = SendBatch(node, {ownSlot, viewedSlot, camera}, budget);
    }
    client.carry = float(budget) + fraction;
}

int NetCommThrottle::SendBatch(int node, const View& view, int budget) {
    // Batches are by turns larger and smaller, so that it is not always the same vehicle that is left out.
    constexpr int swing = 31;  // bytes
    ThrottleNode& client = nodes[size_t(node)];
    client.phase = !client.phase;
    budget += client.phase ? swing : -swing;
    for (const GameEvent& event : client.generalQueue) budget -= Send(event, node);

    if (const int affordable = budget / fullLocationSize; affordable > 0) {
        RankSlots(node, view);
        SortObjects(client.objectQueue);
        int fullOnes = std::max(affordable / 2, 1);
        MoveUpWaiting(node, fullOnes);
        size_t sentObjects = 0;
        for (size_t i = 0; budget > 0 && i < std::max(slotOrder.size(), objectOrder.size()); ++i) {
            if (ThrottleSlot* slot = i < slotOrder.size() ? &slots[size_t(slotOrder[i].slot)] : nullptr;
                slot && !slot->sent[size_t(node)])
                budget -= SendLocation(*slot, node, --fullOnes >= 0);
            if (i < objectOrder.size() && budget > 0) budget -= Send(*objectOrder[sentObjects++], node);
        }
        if (sentObjects < objectOrder.size()) TraceUnsent(node, objectOrder, sentObjects);
    }
    ClearNodeQueues(node);
    return budget;
}

int NetCommThrottle::SendLocation(ThrottleSlot& slot, int node, bool full) {
    slot.sent.set(size_t(node));
    nodes[size_t(node)].lastSent[slot.location->slot] = float(runTime);
    if (full && !slot.packed) PackLocationEvent(slot.packed.emplace(*slot.location));
    if (!full && !slot.compact) slot.compact = MakeCompactLocation(*slot.location);
    return Send(full ? *slot.packed : *slot.compact, node);
}

// --- ranking --------------------------------------------------------------------------------------
// A node is told first of the near cars, and of the car that it has to follow under caution.

// Where the vehicle will be in a second: what is about to come near counts as near.
Vec3 NetCommThrottle::PredictPosition(int index, float now) const {
    if (!IsSlot(index) || !slots[size_t(index)].location) return {};
    const ThrottleSlot& slot = slots[size_t(index)];
    return slot.position + slot.velocity * (now - slot.location->time + 1);
}

// Done once a pass, for all nodes.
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

// The near cars alone may fill the line. A player who turned to a far one would then see it where it was long
// ago. So each batch moves up the car that has waited longest, right behind those that are sent in full: the
// nearest lose nothing.
void NetCommThrottle::MoveUpWaiting(int node, int fullOnes) {
    constexpr float patience = 1;  // s
    const ThrottleNode& client = nodes[size_t(node)];
    const auto isSent = [&](const ThrottlePriorityItem& item) {
        return slots[size_t(item.slot)].sent[size_t(node)];
    };
    auto place = slotOrder.begin();
    for (; place != slotOrder.end() && fullOnes > 0; ++place) fullOnes -= !isSent(*place);

    const auto waitsSince = [&](const ThrottlePriorityItem& item) {
        const float last = client.lastSent[size_t(item.slot)];
        return last + patience < runTime && !isSent(item) ? last : FLT_MAX;
    };
    const auto longest = std::ranges::min_element(place, slotOrder.end(), {}, waitsSince);
    if (longest != slotOrder.end() && waitsSince(*longest) < FLT_MAX)
        std::rotate(place, longest, longest + 1);
}

// The track's own objects come first, then the parts of vehicles, in the order in which the vehicles are
// ranked.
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
