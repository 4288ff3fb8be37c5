// The order that is frozen when a yellow comes out.
#include "racecontrol/frozenorder.h"

#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

namespace {

double GetScoredDistance(int32_t slot) {
    const VehicleScoring& score = *dynMan->slots[size_t(slot)].scoring;
    return score.lapDistance + double(score.laps) * field::LapLength();
}

double GetWholeLaps(double distance) { return std::floor(distance / field::LapLength()); }

}  // namespace

int FrozenOrder::Find(int slot) const {
    const Entry* entry = std::ranges::find(entries, slot, &Entry::slot);
    return entry == entries.end() ? -1 : int(entry - entries.begin());
}

// The vehicles are taken in the order in which they run on the road, whatever lap they are on.
void FrozenOrder::Freeze() {
    entries.clear();
    for (const VehicleSlot& slot : field::Slots())
        entries.push_back({slot.index, slot.vehicle->GetTrackDistance()});
    std::ranges::sort(entries, {}, [](const Entry& entry) { return std::pair(-entry.distance, entry.slot); });
    int leader = Find(steward->GetSlotInPlace(0));
    if (leader < 0) leader = std::max(0, Find(steward->GetSlotInPlace(1)));
    std::ranges::rotate(entries, entries.begin() + leader);
    for (Entry& entry : entries) entry.distance = GetScoredDistance(entry.slot);
}

void FrozenOrder::DropAbsent() {
    entries.erase_if([](const Entry& entry) {
        const VehicleSlot* slot = field::Find(entry.slot);
        return !slot || field::IsInPitLane(*slot);
    });
}

void FrozenOrder::DropBack(const VehicleSlot& slot) {
    const int found = Find(slot.index);
    if (found < 0) return;
    for (size_t i = size_t(found); i + 1 < entries.size(); ++i) {
        const Entry &own = entries[i], &other = entries[i + 1];
        const double gap = GetScoredDistance(other.slot) - GetScoredDistance(own.slot);
        if (GetWholeLaps(gap) <= GetWholeLaps(other.distance - own.distance)) return;
        std::swap(entries[i], entries[i + 1]);

        // The vehicle that was passed now counts as half way between its new neighbours on the road. Its
        // distance never grows by that: if need be it counts a lap less.
        const double ahead = entries[i].distance, behind = entries[(i + 2) % entries.size()].distance;
        const double middle = ahead - field::WithinLap(ahead - behind) / 2;
        entries[i + 1].distance -= field::WithinLap(entries[i + 1].distance - middle);
    }
}
