// Which pit stall and garage a vehicle gets.
#include <algorithm>
#include <bitset>

#include "ai/path/aidatabase.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/vehicleslot.h"
#include "racecontrol/field.h"
#include "racecontrol/pits/pitboxes.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

namespace {

// A free place in the garage of a pit that `share` vehicles may use; -1 when it is full.
int FindGarageSpot(const VehicleSlot& slot, int pit, int share) {
    for (const int spot : {0, 2, 1}) {
        const bool taken = std::ranges::any_of(dynMan->slots, [&](const VehicleSlot& other) {
            return &other != &slot && other.IsInUse() && other.pit == pit && other.garageSpot == spot;
        });
        if (spot < share && !taken) return spot;
    }
    return -1;
}

// No two vehicles may stand on one spot, so a vehicle whose own pit is full goes to another one: an empty pit
// if there is one, else one with another vehicle or two. False when all are full.
bool MoveToOtherPit(VehicleSlot& slot) {
    constexpr int mostSharing = 3;
    for (int share = 1; share <= mostSharing; ++share)
        for (int pit = 0; pit < PitBoxes::mostPits; ++pit) {
            const int spot = FindGarageSpot(slot, pit, share);
            if (spot < 0 || !AIDatabase::IsLocationSet(aiDatabase->GetGarageLocation(pit, spot))) continue;
            slot.pit = pit;
            slot.garageSpot = spot;
            return true;
        }
    return false;
}

// A vehicle without a garage still needs a pit stall. It gets the one that the fewest vehicles use.
void ShareStall(VehicleSlot& slot) {
    int64_t fewest = VehicleSlot::count;
    for (int pit = 0; pit < PitBoxes::mostPits; ++pit) {
        if (!AIDatabase::IsLocationSet(aiDatabase->GetPitLocation(pit))) continue;
        const auto users = std::ranges::count_if(dynMan->slots, [&](const VehicleSlot& other) {
            return &other != &slot && other.IsInUse() && other.pit == pit;
        });
        if (users >= fewest) continue;
        fewest = users;
        slot.pit = pit;
        slot.garageSpot = -1;
    }
}

}  // namespace

void VehicleSlot::AssignPit() {
    Expect(HoldsSteps());
    constexpr int pitsWithoutGroups = 15;
    PitBoxes& pits = steward->pitBoxes;
    if (game->IsRaceSession() && steward->rules.pitOrderByQualifying)
        pit = std::clamp(gridNumber, 1, PitBoxes::mostPits) - 1;
    else
        pit = pits.FindPitGroup(teamName).value_or(index % pitsWithoutGroups);
    garageSpot = FindGarageSpot(*this, pit, pits.GetPitGroupShare(pit));

    const auto hasGarage = [this] {
        return AIDatabase::IsLocationSet(aiDatabase->GetGarageLocation(pit, garageSpot));
    };
    if (!IsSafetyCar() && (garageSpot < 0 || !hasGarage()) && !MoveToOtherPit(*this) &&
        !AIDatabase::IsLocationSet(aiDatabase->GetPitLocation(pit)))
        ShareStall(*this);
    pits.numbersStale = true;
    pits.UpdatePitBoxObjects();
}

void PitBoxes::ReassignPits() {
    Expect(HoldsSteps());
    std::bitset<VehicleSlot::fieldCount> parked;
    for (VehicleSlot& slot : field::Slots()) parked[size_t(slot.index)] = slot.vehicle->IsInGarage();
    for (VehicleSlot& slot : field::Slots()) slot.pit = slot.garageSpot = -1;
    for (VehicleSlot& slot : field::Slots()) {
        const VehicleSlot::Place garage = slot.GetGarageLocation();
        if (parked[size_t(slot.index)] && !slot.vehicle->IsInGarage())
            slot.vehicle->SetReferencePose(garage.angles, garage.position, false);
    }
    UpdatePitBoxObjects();
}
