/*
 * Creates a slot with its records, answers who moves and drives its vehicle, and fills it from the
 * vehicle catalogue. The records are made together with the slot, and LinkParts gives them their
 * way back to it, except for the upgrade list, which gets none. SetVehicleFile turns a file name
 * into a catalogue index and leaves the rest to SetVehicle, which copies the entry's data but does
 * not load the vehicle. Both need the caller to satisfy HoldsSteps.
 */
#include "game/vehicleslot.h"

#include "ai/driver/aidriver.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

VehicleSlot::VehicleSlot()
    : vehicle(std::make_unique<Vehicle>()),
      scoring(std::make_unique<VehicleScoring>()),
      pitState(std::make_unique<VehiclePitState>()),
      aiDriver(std::make_unique<AIDriver>()),
      upgrades(std::make_unique<UpgradeList>()) {
    LinkParts();
}
VehicleSlot::~VehicleSlot() = default;

void VehicleSlot::LinkParts() {
    vehicle->LinkSlot(*this);
    scoring->slot = pitState->slot = aiDriver->slot = this;
}

// The mode is kept in the vehicle record, so it goes along when two slots exchange their vehicles.
ControlMode VehicleSlot::GetControlMode() const { return ControlMode(vehicle->controlMode); }
bool VehicleSlot::IsPlayer() const { return dynMan->GetPlayerSlot() == this; }
bool VehicleSlot::IsFollowing() const {
    return scoring->IsFollowingSafetyCar() || (game->GetSessionPhase() == SessionPhase::formationLap &&
                                               steward->startType == StartType::rolling);
}

bool VehicleSlot::SharesTrack() const { return !steward->rules.privateSession || playerControl; }

// --- vehicle and drivers --------------------------------------------------------------------------
void VehicleSlot::SetVehicle(int catalogueIndex) {
    Expect(HoldsSteps());
    // The new index is stored in any case, but the graphics are released only if it differs from
    // the old one.
    if (std::exchange(vehicleIndex, catalogueIndex) != catalogueIndex) vehicle->graphics->Release();
    bodySkin.clear(), helmet.clear();  // they may be left from a network player who had the slot
    const VehicleEntry* entry = GetVehicleEntry(catalogueIndex);
    // Without an entry the slot keeps the earlier texts, drivers and upgrades.
    if (!entry) return;
    vehicleFile = entry->file;
    vehicleFolder = StripToFolder(entry->file);
    vehicleDescription = entry->description;
    vehicleClasses = entry->classes;
    teamName = entry->pitGroup.empty() ? entry->team : entry->pitGroup;
    SetNumberText(entry->number);
    driversUsed = 0;
    for (size_t i = 0; i < drivers.size(); ++i) {
        SetDriverName(entry->drivers[i], int(i), i == 0);
        // Counts up to the last name that is not empty, gaps included: names at 0 and 2 give 3.
        if (!entry->drivers[i].empty()) driversUsed = int(i) + 1;
    }
    currentDriver = 0;
    *upgrades = entry->aiUpgrades;
    InstallTrackUpgrades();
}

void VehicleSlot::SetVehicleFile(std::string_view file) {
    const int found = FindVehicleIndex(file);
    SetVehicle(found);
    // The name of a file that is not in the catalogue is still kept, in place of the earlier
    // vehicle's.
    if (found < 0) vehicleFile = file, vehicleFolder = StripToFolder(file);
}
