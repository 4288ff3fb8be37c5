// What the profile says of rules, difficulty, display, driver and vehicle. Its files: plrfile_loadsave.cpp.
#include "game/settings/plrfile.h"

#include "content/career/career.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "game/dynman.h"
#include "game/settings/presets.h"
#include "input/controller.h"

PlayerFile::PlayerFile() = default;

bool PlayerFile::IsSafetyCarDisabled() const { return Current().flagRules == 0; }

// --- presets --------------------------------------------------------------------------------------
void PlayerFile::ApplyBasicRules() { Preset::OfRules(*this, basicRules).Apply(); }

void PlayerFile::ApplyDifficulty() { Preset::OfDifficulty(*this, difficulty).Apply(); }

void PlayerFile::ApplyDisplayPreset(int preset) {
    Preset::OfDisplay(*this, preset < 0 ? basicDisplay.current : preset).Apply();
}

// --- driver, vehicle, awards ----------------------------------------------------------------------
const std::string& PlayerFile::GetDriverName() const {
    return playerName.current.empty() ? driverName : playerName.current;
}

void PlayerFile::SetVehicle(std::string_view file) {
    vehicleFile.Set(file);
    const VehicleEntry* entry = FindVehicleEntry(file);
    if (!entry) return;
    vehicleFile.Set(entry->file);
    team.Set(entry->team);
    const CareerVehicle* owned = career.FindVehicle(entry->file);
    if (!owned) return;
    playerLivery.Set(owned->Skin);
    controller->steeringTorquePerVehicleMult.SetClamped(owned->FFBSteeringTorqueMult);
    if (VehicleSlot* player = dynMan->GetPlayerSlot()) *player->upgrades = owned->upgrades;
}
