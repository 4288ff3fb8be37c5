/*
 * Prepares the slots for a session and puts its cars in order. `BuildSinglePlayerField` empties
 * the slots, draws the opponents, fills the first slot and then names the drivers; `Fill` sets up
 * each car, the safety car included. The last two functions turn grid numbers into places and go
 * through the slots until `GetSlot` returns null.
 */
#include "content/opponentfield.h"

#include "camera/replay/replayman.h"
#include "content/career/career.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/keyvalue.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

void Fill(VehicleSlot& slot, int vehicleIndex, ControlMode mode) {
    slot.vehicle->SetControlMode(mode);
    // A mode other than the two named here makes the driver a remote one.
    slot.driverKind = mode == localPhysics  ? DriverKind::local
                      : mode == aiKinematic ? DriverKind::ai
                                            : DriverKind::remote;
    slot.SetVehicle(vehicleIndex);
}

// Puts the profile's vehicle into slot 0, under the player's control or the AI's. An unknown
// vehicle is passed on as -1. Without a player, this replaces the opponent that was put there
// before.
void FillFirstSlot(bool hasPlayer) {
    VehicleSlot& slot = dynMan->slots[0];
    const VehicleEntry* entry = FindVehicleEntry(playerFile->vehicleFile.current);
    Fill(slot, entry ? entry->catalogueIndex : -1, hasPlayer ? localPhysics : aiKinematic);
    if (!hasPlayer) return;
    slot.SetDriverName(playerFile->GetDriverName());
    // The assignment replaces the whole upgrade list, so the track's upgrades can be installed
    // only after it.
    const CareerVehicle* owned = career.FindVehicle(slot.vehicleFile);
    *slot.upgrades = owned ? owned->upgrades : UpgradeList();
    slot.InstallTrackUpgrades();
}

}  // namespace

void BuildSinglePlayerField(std::string_view filter) {
    const bool hasPlayer = game->PlayerVehicleFlag && !playerFile->noPlayer;
    // In a private practice no opponent would be seen. They are left out only if no later session of the
    // weekend needs them.
    const bool alone = playerFile->IsPracticeOnlyWeekend() && playerFile->Current().privatePractice != 0 &&
                       playerFile->IsSafetyCarDisabled();
    const int firstOpponent = hasPlayer ? 1 : 0;
    // The 1 is the car in slot 0. With 19 opponents chosen the size is 20: a player leaves 19 to
    // draw, for slots 1 to 19.
    const int size = std::min(1 + playerFile->Current().opponents, VehicleSlot::fieldCount);

    dynMan->ResetAllSlots();
    if (!alone && size > 1) {
        const OpponentList opponents = GenerateOpponentsForVehicle(
            hasPlayer ? playerFile->vehicleFile.current : "", filter, size - firstOpponent);
        for (size_t slot = size_t(firstOpponent); const Opponent& opponent : opponents)
            Fill(dynMan->slots[slot++], opponent.vehicleIndex, aiKinematic);
    }
    FillFirstSlot(hasPlayer);
    dynMan->BuildSlotMap();
    dynMan->SetPlayerSlot(hasPlayer ? &dynMan->slots[0] : nullptr);
    dynMan->SetViewedSlot(&dynMan->slots[0]);
    // Comes last, as it goes through the filled slots and asks each whether it is the player's.
    AssignAIDriverNames();
}

void SetUpSafetyCar() {
    if (!dynMan->IsSafetyCarInUse())  // an earlier session with the same field may have had a safety car
        return dynMan->GetSafetyCar().vehicle->SetControlMode(unloadedVehicle);
    const KeyValueNode* named = FindSeasonKey("SafetyCar");
    const int found = FindVehicleIndex(named ? named->value.value_or("") : "safetycar.veh");
    const bool remote = !game->HasAuthority() && !replayMan->IsPlayingBack();
    // A safety car that is not in the catalogue gives -1, and the first vehicle of the catalogue
    // stands in for it.
    Fill(dynMan->GetSafetyCar(), std::max(found, 0), remote ? remoteVehicle : aiKinematic);
}

void InitStartingPlaces() {
    if (!game->HasAuthority()) return;
    // The grid has to be built first: the loop below wipes the qualifying times and reads the grid
    // numbers.
    steward->BuildStartingGrid(Steward::byQualifyingTimes);
    for (int i = 0; VehicleSlot* slot = dynMan->GetSlot(i); ++i) {
        slot->scoring->weekend.qualifyingBests.fill(WeekendResults::noTime);
        slot->scoring->SetPlace(slot->gridNumber);
    }
}

void SetPlacesFromGridNumbers() {
    constexpr int withoutPlace = 999;
    std::vector<VehicleSlot*> order;
    for (int i = 0; VehicleSlot* slot = dynMan->GetSlot(i); ++i)
        if (slot->gridNumber != -1 && slot->gridNumber < withoutPlace) order.push_back(slot);
    // Cars with equal numbers stay in slot order. The grid numbers 5, -1, 2, 2 give the first car
    // place 3 and the last two places 1 and 2; the second car is left as it is.
    std::ranges::stable_sort(order, {}, &VehicleSlot::gridNumber);
    for (int place = 1; VehicleSlot * slot : order) slot->gridNumber = slot->scoring->SetPlace(place++);
}
