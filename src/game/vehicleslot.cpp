#include "game/vehicleslot.h"

#include "ai/driver/aidriver.h"
#include "ai/driver/talent.h"
#include "content/catalogue/nationality.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/results/results.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"
#include "vehicledata/upgrades/vehicleupgrades.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {
constexpr int longestName = 63, longestNumber = 7;
}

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

ControlMode VehicleSlot::GetControlMode() const { return ControlMode(vehicle->controlMode); }
bool VehicleSlot::IsPlayer() const { return dynMan->GetPlayerSlot() == this; }
bool VehicleSlot::IsFollowing() const {
    return scoring->IsFollowingSafetyCar() || (game->GetSessionPhase() == SessionPhase::formationLap &&
                                               steward->startType == StartType::rolling);
}

bool VehicleSlot::SharesTrack() const { return !steward->rules.privateSession || playerControl; }

// --- vehicle and drivers --------------------------------------------------------------------------
void VehicleSlot::SetVehicle(int catalogueIndex) {
    if (std::exchange(vehicleIndex, catalogueIndex) != catalogueIndex) vehicle->graphics->Release();
    bodySkin.clear(), helmet.clear();  // those of a network player who has had the slot
    const VehicleEntry* entry = GetVehicleEntry(catalogueIndex);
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
        if (!entry->drivers[i].empty()) driversUsed = int(i) + 1;
    }
    currentDriver = 0;
    *upgrades = entry->aiUpgrades;
    InstallTrackUpgrades();
}

// What the car takes on the current track: the package of a class, or single levels.
void VehicleSlot::InstallTrackUpgrades() {
    const VehicleEntry* entry = GetVehicleEntry(vehicleIndex);
    const TrackEntry* track = GetCurrentTrackEntry();
    const UpgradeConfig* config =
        entry && entry->upgrades && track ? entry->upgrades->FindTrackConfig(track->name) : nullptr;
    if (!config) return;
    const UpgradeClass* package = entry->upgrades->FindClass(config->value);
    for (const UpgradeListEntry& level : package ? package->aiList.entries : config->list.entries)
        upgrades->InstallLevel(level.name, level.installed);
}

void VehicleSlot::SetVehicleFile(std::string_view file) {
    const int found = FindVehicleIndex(file);
    SetVehicle(found);
    if (found < 0) vehicleFile = file, vehicleFolder = StripToFolder(file);
}

void VehicleSlot::SetDriverName(std::string_view name, int driver, bool takeNationality) {
    if (driver < 0 || driver >= driverCount) return;
    drivers[size_t(driver)].name = CopyStringN(name, longestName);
    if (!takeNationality) return;
    constexpr int belowTheirClass = 1;
    const KeyValueNode* talent = talentTree.root.Find(name, belowTheirClass);
    const auto text = talent ? talent->GetValue("Nationality") : std::nullopt;
    if (text) nationality = GetNationalityIndex(*text);
}

void VehicleSlot::ChangeDriver(int driver) {
    if (driver < 0 || driver >= driverCount) return;
    const std::string &older = GetDriverName(), &newer = drivers[size_t(driver)].name;
    if (game->IsRunning() && older != newer) {
        AddResultsStreamEntry("DriverChange", {},
                              FormatText("Slot=%d Vehicle=\"%s\" Old=\"%s\" New=\"%s\"", index,
                                         vehicleDescription.c_str(), older.c_str(), newer.c_str()));
        ++scoring->driverChanges;
        aiDriver->Restart(false);
    }
    currentDriver = driver;
}

void VehicleSlot::SetNumberText(std::string_view text) {
    numberText = CopyStringN(text, longestNumber);
    number = std::atoi(numberText.c_str());
}

// --- upgrades -------------------------------------------------------------------------------------
void VehicleSlot::SetUpgradeCode(const UpgradeCode& code) {
    const VehicleEntry* entry = GetVehicleEntry(vehicleIndex);
    if (entry && entry->upgrades) entry->upgrades->UnpackInstalled(code, *upgrades);
}
UpgradeCode VehicleSlot::GetUpgradeCode() const {
    UpgradeCode code{};
    const VehicleEntry* entry = GetVehicleEntry(vehicleIndex);
    if (entry && entry->upgrades) entry->upgrades->PackInstalled(code, *upgrades);
    return code;
}
