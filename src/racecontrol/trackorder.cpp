#include "racecontrol/trackorder.h"

#include "game/events/raceevents.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/field.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"

namespace {

constexpr uint8_t nobodyByte = 255;

VehicleSlot& SlotOf(const OrderLine::Entry& entry) { return dynMan->slots[size_t(entry.slot)]; }
bool IsClient() { return !game->HasAuthority(); }
bool MustJoinLongestLine(const VehicleSlot& slot) { return slot.scoring->CountLongestLinePenalties() > 0; }

// A vehicle's laps without those under the caution. So a vehicle further down the queue, which has yet to
// cross the line, does not seem to be a lap down.
int32_t GetLapsBeforeCaution(const VehicleSlot& slot) {
    return slot.scoring->laps - slot.scoring->cautionLaps;
}

// Tells the player when he has another car to follow, and when the queue has split into two lines.
void RefreshFollowMessage(bool split = false) {
    VehicleSlot* player = field::Player();
    if (!player || !player->scoring->IsRunning() || !trackOrder.Contains(*player)) return;
    const VehicleSlot* followed = trackOrder.GetFollowedSlot(*player);
    constexpr int32_t theSafetyCar = -1;
    const int32_t ahead = safetyCar.deployed ? theSafetyCar : OrderLine::none;
    player->scoring->ShowStayBehind(followed ? followed->index : ahead, split);
}

// Writes a line of vehicles into a message: the first slot, then each further one with the slot that it
// follows.
template <class Bytes>
void Pack(const OrderLine& line, Bytes& bytes) {
    for (const OrderLine::Entry& entry : line.entries) {
        bytes.push_back(uint8_t(entry.slot));
        if (&entry != line.entries.begin())
            bytes.push_back(entry.followed < 0 ? nobodyByte : uint8_t(entry.followed));
    }
}

void Unpack(std::span<const uint8_t> bytes, OrderLine& line) {
    const auto add = [&](uint8_t slot, uint8_t followed) {
        if (slot >= OrderLine::capacity) return;
        line.entries.push_back(
            {slot, int16_t(followed < OrderLine::capacity ? followed : OrderLine::none), 0});
    };
    line.Clear();
    if (!bytes.empty()) add(bytes[0], nobodyByte);
    for (size_t i = 1; i + 1 < bytes.size(); i += 2) add(bytes[i], bytes[i + 1]);
}

}  // namespace

// --- one line -------------------------------------------------------------------------------------
int OrderLine::Find(int slot) const {
    const Entry* entry = std::ranges::find(entries, slot, &Entry::slot);
    return entry == entries.end() ? none : int(entry - entries.begin());
}

int OrderLine::FollowedSlotOf(int slot) const {
    const int index = Find(slot);
    return index == none ? none : EntryAt(index).followed;
}

void OrderLine::Insert(float key, int slot, bool append) {
    const auto joinedJustAfter = [key](const Entry& entry) { return entry.key - 1 < key && key < entry.key; };
    Entry* before = append ? entries.end() : std::ranges::find_if(entries, joinedJustAfter);
    entries.insert(before, {int16_t(slot), int16_t(SlotAt(int(before - entries.begin()) - 1)), key});
}

bool OrderLine::Remove(int slot) {
    const int index = Find(slot);
    if (index != none) entries.erase(entries.begin() + index);
    return index != none;
}

bool OrderLine::UpdateFollowing() {
    // All in m. In an unbroken chain each vehicle is at most `longestGap` behind the one before it, and at
    // most `chainOverlap` past it. A vehicle may be `overlap` past the one that it is to follow, or
    // `keptOverlap` when it follows that one already. When it is `detachedOverlap` past, it has no hope of
    // getting behind.
    constexpr float longestGap = 80, chainOverlap = 10, overlap = 12, keptOverlap = 30, detachedOverlap = 40;
    constexpr float silence = 1.5f;  // s
    struct Standing {
        float distance;
        bool chained, detached;
    };
    std::array<Standing, capacity> line;
    if (entries.empty()) return false;

    // The distances can be compared, because the vehicles' caution laps are counted from the safety car's
    // lap.
    float ahead =
        safetyCar.deployed ? safetyCar.GetLapDistance() : field::GetCautionDistance(SlotOf(entries[0]));
    const float head = ahead;
    bool chained = true;
    for (size_t i = 0; i < entries.size(); ++i) {
        const float distance = field::GetCautionDistance(SlotOf(entries[i]));
        chained = chained && distance >= ahead - longestGap && distance <= ahead + chainOverlap;
        line[i] = {ahead = distance, chained, false};
    }
    entries[0].followed = none;
    line[0].detached = head < line[0].distance - detachedOverlap;

    bool changed = false;
    for (size_t j = 1; j < entries.size(); ++j) {
        const int16_t before = std::exchange(entries[j].followed, int16_t(none));
        for (size_t k = j; k-- > 0;) {
            const VehicleSlot& other = SlotOf(entries[k]);
            const bool same = entries[k].slot == before;
            const float past = line[j].distance - line[k].distance;
            if (!(past < (same ? keptOverlap : overlap) || line[k].chained) || line[k].detached) continue;
            if (!other.IsInUse() || !other.inSession || field::IsSilent(other, silence)) continue;
            entries[j].followed = entries[k].slot;
            changed |= !same && past > -1;
            line[j].detached = past > detachedOverlap;
            break;
        }
    }
    return changed;
}

// --- questions ------------------------------------------------------------------------------------
const VehicleSlot* TrackOrder::GetFollowedSlot(const VehicleSlot& slot) const {
    return field::Find((IsInFirstLine(slot) ? first : second).FollowedSlotOf(slot.index));
}

const VehicleSlot* TrackOrder::GetAlongside(const VehicleSlot& slot) const {
    return field::Find(IsInFirstLine(slot) ? second.SlotAt(first.Find(slot.index))
                                           : first.SlotAt(second.Find(slot.index)));
}

bool TrackOrder::IsInFirstLine(const VehicleSlot& slot) const {
    return first.Find(slot.index) != OrderLine::none;
}

bool TrackOrder::Contains(const VehicleSlot& slot) const {
    return IsInFirstLine(slot) || second.Find(slot.index) != OrderLine::none;
}

bool TrackOrder::IsLast(const VehicleSlot& slot) const {
    return first.SlotAt(first.Count() - 1) == slot.index || second.SlotAt(second.Count() - 1) == slot.index;
}

VehicleSlot* TrackOrder::SlotAtIndex(int index) const {
    return field::Find((index < first.Count() ? first : second).SlotAt(index));
}

// --- joining and leaving --------------------------------------------------------------------------
void TrackOrder::Clear() { *this = TrackOrder(); }

void TrackOrder::UpdateFollowing(OrderLine& line) {
    if (line.UpdateFollowing()) lastChange = field::Now();
}

void TrackOrder::BuildFromGrid() {
    Clear();
    twoLines = true;
    const Vec3 pole = aiDatabase->GetGridLocation(0).position, next = aiDatabase->GetGridLocation(1).position;
    const Waypoint* waypoint = aiDatabase->ScanNearestWaypoint(pole, Waypoint::mainPath);
    const bool poleAhead = waypoint && Dot(pole - next, waypoint->lines.front().direction) > 0;

    BoundedList<const VehicleSlot*, OrderLine::capacity> grid;
    for (const VehicleSlot& slot : field::Slots())
        if (slot.inSession) grid.push_back(&slot);
    std::ranges::sort(grid, {},
                      [](const VehicleSlot* slot) { return std::pair(slot->gridNumber, slot->index); });
    for (const VehicleSlot* slot : grid)
        ((slot->gridNumber % 2 != 0) == poleAhead ? first : second).Insert(0, slot->index, true);
}

void TrackOrder::Add(VehicleSlot& slot, float key) {
    if (IsClient()) {
        if (!slot.IsPlayer()) return;
        const TrackOrderAdd request{int16_t(slot.scoring->cautionLaps), key};
        field::PostDecision(SystemEvent::TrackOrderAdd, request, slot.index);
        return;
    }
    if (!field::Find(slot.index) || Contains(slot)) return;
    const bool penalised = twoLines && MustJoinLongestLine(slot);
    const bool lapped = twoLines && slot.scoring->laps < steward->GetLeaderLaps() - 1;
    OrderLine& line = penalised ? GetLongerLine() : lapped ? second : first;
    line.Insert(key, slot.index, penalised);
    if (penalised) slot.scoring->RequestServePenalty(longestLinePenalty);
    if (!twoLines) FollowFrozenOrder();
    UpdateFollowing(line);
}

// Puts the queue into the order that was frozen at the yellow. Also takes back the laps that a vehicle has
// won or lost between the yellow and the moment when it joined the queue.
void TrackOrder::FollowFrozenOrder() {
    const FrozenOrder& frozen = steward->caution.frozenOrder;
    // The leader is sought in the queue alone. One whose crash has brought out the yellow never joins it, and
    // measured by him all the others would be a lap ahead.
    const FrozenOrder::Entry* leader = nullptr;
    for (const FrozenOrder::Entry& entry : frozen.entries)
        if (first.Find(entry.slot) != OrderLine::none && (!leader || entry.distance > leader->distance))
            leader = &entry;
    if (!leader) return;
    const int32_t leaderLaps = GetLapsBeforeCaution(dynMan->slots[size_t(leader->slot)]);

    OrderLine rest = std::exchange(first, {});
    for (const FrozenOrder::Entry& entry : frozen.entries) {
        const int index = rest.Find(entry.slot);
        if (index == OrderLine::none) continue;
        first.Insert(rest.EntryAt(index).key, entry.slot, true);
        rest.Remove(entry.slot);

        VehicleSlot& slot = dynMan->slots[size_t(entry.slot)];
        const double behind = leader->distance - entry.distance;
        const int32_t lapsDown = int32_t(std::floor(behind / field::LapLength()));
        const int32_t change = std::clamp(lapsDown - (leaderLaps - GetLapsBeforeCaution(slot)), -1, 1);
        if (change == 0) continue;
        slot.scoring->cautionLaps += change;
        field::Post(Delivery::reliable, EventCategory::misc, MiscEvent::AdjFormLaps,
                    LapAdjustment{uint8_t(entry.slot), int8_t(change)});
    }
    for (const OrderLine::Entry& entry : rest.entries) first.Insert(entry.key, entry.slot, true);
}

void TrackOrder::Remove(VehicleSlot& slot) {
    if (!first.Remove(slot.index)) second.Remove(slot.index);
    if (IsClient() && slot.IsPlayer()) field::PostDecision(SystemEvent::TrackOrderRemove, 0, slot.index);
}

void TrackOrder::MoveToBack(VehicleSlot& slot) {
    if (IsClient()) {
        if (slot.IsPlayer()) field::PostDecision(SystemEvent::TrackOrderMoveToBack, 0, slot.index);
    } else if (Contains(slot)) {
        Remove(slot);
        Add(slot, neverTime);
    }
}

// --- lining up for a restart ----------------------------------------------------------------------
void TrackOrder::SendToEndOfFirstLine(const VehicleSlot& slot) {
    if (!first.Remove(slot.index)) return;
    first.Insert(neverTime, slot.index, true);
    UpdateFollowing(first);
}

bool TrackOrder::SplitLapped(int32_t lapsToGo) {
    if (twoLines || steward->lapLimit - steward->GetLeaderLaps() < lapsToGo) return false;
    int32_t leadLap = GetLapsBeforeCaution(steward->GetLeader());
    for (const OrderLine::Entry& entry : first.entries)
        leadLap = std::max(leadLap, GetLapsBeforeCaution(SlotOf(entry)));
    const OrderLine all = std::exchange(first, {});
    for (const OrderLine::Entry& entry : all.entries)
        (GetLapsBeforeCaution(SlotOf(entry)) < leadLap ? second : first).Insert(entry.key, entry.slot, true);
    twoLines = true;
    UpdateFollowing(first);
    UpdateFollowing(second);
    RefreshFollowMessage(true);
    return second.Count() > 0;
}

void TrackOrder::RebuildForRestart() {
    constexpr int32_t longestLineMessage = 41;
    OrderLine penalised;
    for (OrderLine* line : {&first, &second}) {
        const OrderLine all = std::exchange(*line, {});
        for (const OrderLine::Entry& entry : all.entries)
            (MustJoinLongestLine(SlotOf(entry)) ? penalised : *line).Insert(entry.key, entry.slot, true);
    }
    for (const OrderLine::Entry& entry : penalised.entries)
        GetLongerLine().Insert(entry.key, entry.slot, true);
    UpdateFollowing(first);
    UpdateFollowing(second);
    if (penalised.Count() > 0)
        netComm->SendControlMessage(longestLineMessage,
                                    penalised.Count() == 1 ? penalised.SlotAt(0) : nobodyByte);
}

// --- telling the others ---------------------------------------------------------------------------
void TrackOrder::Refresh() {
    constexpr float timeToLeave = 4, interval = 1;  // s
    bool due = field::Now() - lastRefresh >= interval;
    if (game->GetSessionPhase() == SessionPhase::formationLap &&
        field::Now() - steward->times.phaseStart >= timeToLeave)
        for (VehicleSlot& slot : field::Slots())
            if (field::IsInPitLane(slot) && Contains(slot)) {
                Remove(slot);
                due = true;
            }
    if (!due) return;
    lastRefresh = field::Now();
    UpdateFollowing(first);
    UpdateFollowing(second);
    Broadcast();
}

void TrackOrder::NotePayload(std::span<const uint8_t> payload) {
    if (std::ranges::equal(payload, lastPayload)) return;
    lastChange = field::Now();
    lastPayload.clear();
    for (const uint8_t byte : payload) lastPayload.push_back(byte);
}

void TrackOrder::Broadcast() {
    Payload payload;
    payload.push_back(uint8_t(first.Count()));
    Pack(first, payload);
    Pack(second, payload);
    NotePayload(payload);
    {
        const EventHandle event = field::Post(Delivery::repeated, EventCategory::system,
                                              SystemEvent::TrackOrder, int(payload.size()));
        std::ranges::copy(payload, event->payload.begin());
    }
    RefreshFollowMessage();
}

void TrackOrder::ApplyBroadcast(const GameEvent& event) {
    const std::span<const uint8_t> payload(event.payload.data(), event.payloadLength);
    const size_t firstBytes = size_t(std::max(0, 2 * event.Get<uint8_t>(0) - 1));
    if (payload.size() < 1 + firstBytes) return;
    NotePayload(payload);
    const bool wasOneLine = second.Count() == 0;
    Unpack(payload.subspan(1, firstBytes), first);
    Unpack(payload.subspan(1 + firstBytes), second);
    RefreshFollowMessage(wasOneLine && second.Count() > 0);
}
