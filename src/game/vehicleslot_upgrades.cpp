// The upgrades that a slot's vehicle has installed.
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "game/physicsthread.h"
#include "game/vehicleslot.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

// Installs the upgrades that the car takes on the current track: the package of a class, or single levels.
void VehicleSlot::InstallTrackUpgrades() {
    Expect(HoldsSteps());
    const VehicleEntry* entry = GetVehicleEntry(vehicleIndex);
    const TrackEntry* track = GetCurrentTrackEntry();
    const UpgradeConfig* config =
        entry && entry->upgrades && track ? entry->upgrades->FindTrackConfig(track->name) : nullptr;
    if (!config) return;
    const UpgradeClass* package = entry->upgrades->FindClass(config->value);
    for (const UpgradeListEntry& level : package ? package->aiList.entries : config->list.entries)
        upgrades->InstallLevel(level.name, level.installed);
}

void VehicleSlot::SetUpgradeCode(const UpgradeCode& code) {
    Expect(HoldsSteps());
    const VehicleEntry* entry = GetVehicleEntry(vehicleIndex);
    if (entry && entry->upgrades) entry->upgrades->UnpackInstalled(code, *upgrades);
}

UpgradeCode VehicleSlot::GetUpgradeCode() const {
    UpgradeCode code{};
    const VehicleEntry* entry = GetVehicleEntry(vehicleIndex);
    if (entry && entry->upgrades) entry->upgrades->PackInstalled(code, *upgrades);
    return code;
}
