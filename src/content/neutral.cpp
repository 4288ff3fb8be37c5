// Answers for what is not built yet: the pieces that stand here are missing.
#include "content/career/career.h"
#include "content/catalogue/contentlists.h"
#include "content/catalogue/nationality.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/opponentfield.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "game/settings/plrfile.h"

void Career::Reset() {}
bool Career::Load(std::string_view) { return true; }
bool Career::Save(std::string_view) const { return true; }
void Career::StoreSeasonSettings(const GameModeSettings&) {}
void Career::AwardQualifying() {}
void Career::AwardRaceResult() {}
void Career::RecordCurrentSeasonRace() {}

const VehicleEntry* FindVehicleEntry(std::string_view) { return nullptr; }
const VehicleEntry* GetVehicleEntry(int) { return nullptr; }

void Career::UpdateTrackStats() {}
void BuildVehicleCatalogue() {}
void BuildTrackCatalogue() {}
void SelectTrackByName(std::string_view) {}
// Without a catalogue there is the first track of the folder.
void SetCurrentTrackFiles(PlayerFile& profile) {
    DirectoryScan scan;
    scan.Scan("*.scn", MakePath(Folder::locations), {.recursive = true});
    scan.Sort();
    if (scan.Count() > 0) profile.sceneFile.Set(scan.GetPath(0));
}
void ListMods() {}
void ListTeams() {}
void ListHelmets() {}
void ListNationalities() {}
bool ModManager::FindModFile(std::string_view, bool) { return false; }
int GetNationalityIndex(std::string_view) { return 0; }
void BuildSinglePlayerField(std::string_view) {}
void SetUpSafetyCar() {}
int FindVehicleIndex(std::string_view) { return -1; }
std::optional<std::string> GetTrackProperty(std::string_view, std::string_view) { return {}; }
std::string GetVehicleClasses(const VehicleEntry& entry, const UpgradeList*, bool) { return entry.classes; }
const TrackEntry* GetCurrentTrackEntry() { return nullptr; }
const TrackEntry* GetTrackEntry(int) { return nullptr; }
const KeyValueNode* GetSeasonRacesNode(std::string_view) { return nullptr; }
const CareerVehicle* Career::FindVehicle(std::string_view) const { return nullptr; }
