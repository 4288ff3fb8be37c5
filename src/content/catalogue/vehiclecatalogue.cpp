#include "content/catalogue/vehiclecatalogue.h"

#include <set>

#include "content/career/career.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/filterexpression.h"
#include "content/contentfile.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"

namespace {

constexpr int longestVehicleFileName = 23;  // the name has to fit into replays and network messages

using Entries = std::vector<std::unique_ptr<VehicleEntry>>;
Entries vehicles;
std::map<std::string, int, LessNoCase> indexByPath;
int currentVehicle = 0;

int FindIndexByFileName(std::string_view name) {
    const auto found = std::find_if(vehicles.begin(), vehicles.end(), [&](const auto& entry) {
        return TextEqualNoCase(GetPathFileName(entry->file), name);
    });
    return found == vehicles.end() ? -1 : int(found - vehicles.begin());
}

// Every mod has pace cars such as the safety car, but nobody races in them.
bool IsPaceCar(const VehicleEntry& entry) { return ParseFilterExpression(entry.classes, "PACECAR"); }

// The vehicle to use when none was chosen; -1 when there is none to race in.
int FindFallback() {
    const auto found = std::ranges::find_if(vehicles, [](const auto& entry) { return !IsPaceCar(*entry); });
    return found == vehicles.end() ? -1 : int(found - vehicles.begin());
}

// --- building -------------------------------------------------------------------------------------

// The mod's vehicle filter, which pace cars always pass.
std::string GetModFilter() {
    const auto filter = contentSettings.root.GetValue("Vehicle Filter");
    return filter ? std::string(*filter) + "|PACECAR" : "*";
}

// The folders with cars or archives in them. A folder comes before its sub-folders, so that an old copy
// further down does not replace a car. Only the vehicles folder itself comes last. Hidden folders are left
// out: they hold deleted files.
std::vector<std::string> ListVehicleFolders() {
    const std::string root = MakePath(Folder::vehicles);
    DirectoryScan scan;
    for (const char* pattern : {"*.veh", "*.mas"})
        scan.Scan(pattern, root, {.recursive = true, .append = true, .archives = false});
    std::set<std::string> below;
    for (const std::string& path : scan)
        if (path.find("\\.", root.size() - 1) == path.npos) below.emplace(StripToFolder(path));
    below.erase(root);
    std::vector<std::string> folders(below.begin(), below.end());
    folders.push_back(root);
    return folders;
}

bool IsUsableVehicleName(const std::string& path) {
    const std::string fileName(GetPathFileName(path));
    if (const int other = FindIndexByFileName(fileName); other >= 0) {
        TRACE(1, "ATTENTION: Skipping vehicle %s because %s has the same filename", path.c_str(),
              vehicles[size_t(other)]->file.c_str());
        return false;
    }
    const int excess = int(fileName.size()) - longestVehicleFileName;
    if (excess > 0)
        TRACE(1,
              "ATTENTION: Skipping vehicle because the filename %s exceeds the maximum length by %d "
              "character(s)",
              fileName.c_str(), excess);
    return excess <= 0;
}

void AddVehicle(const std::string& path, std::string_view filter, Entries& old) {
    const auto kept = std::find_if(old.begin(), old.end(), [&](const auto& entry) {
        return entry && entry->file == path && ParseFilterExpression(entry->GetClassText(), filter);
    });
    if (kept != old.end()) {
        vehicles.push_back(std::move(*kept));
        return;
    }
    auto entry = std::make_unique<VehicleEntry>();
    entry->file = path;
    if (ReadVehicleFile(*entry, filter, vehicles) != 0) {
        // A car that belongs to another mod is no reason for a warning.
        const bool ofAnotherMod = !entry->classes.empty() && !ParseFilterExpression(entry->classes, filter);
        TRACE(ofAnotherMod ? 4 : 1, "Did not add vehicle %s (either because it did not pass filter or error)",
              path.c_str());
        return;
    }
    for (const auto& other : vehicles)
        if (TextEqualNoCase(other->drivers[0], entry->drivers[0]))
            TRACE(1, "Drivers repeated for vehicles %s and %s", path.c_str(), other->file.c_str());
    vehicles.push_back(std::move(entry));
}

// Reads the vehicles of each folder while the same archives are open as when they are driven: those of the
// folder and of its parents.
void ScanVehicles(Entries& old) {
    const std::string filter = GetModFilter();
    for (const std::string& folder : ListVehicleFolders()) {
        const VehicleArchives archives(folder);
        DirectoryScan scan;
        scan.Scan("*.veh", folder);
        for (const std::string& found : scan) {
            // The folder's name keeps its letter case: another folder may differ from it in letter case
            // alone.
            const std::string path = std::string(StripToFolder(found)) + UpperCase(GetPathFileName(found));
            if (IsUsableVehicleName(found)) AddVehicle(path, filter, old);
        }
    }
}

void SortByCategory() {
    const auto before = [](const auto& a, const auto& b) {
        return CompareNoCase(a->category, b->category) < 0;
    };
    for (auto place = vehicles.begin(); place != vehicles.end(); ++place)
        std::iter_swap(place, std::min_element(place, vehicles.end(), before));
}

// Gives each entry its new index. Slots whose vehicle was kept get its new index too.
void Renumber() {
    std::map<int, int> newIndices;
    for (int i = 0; const auto& entry : vehicles) {
        newIndices[std::exchange(entry->catalogueIndex, i)] = i;
        indexByPath[entry->file] = i++;
    }
    for (VehicleSlot& slot : dynMan->slots)
        if (const auto moved = newIndices.find(slot.vehicleIndex); moved != newIndices.end())
            slot.vehicleIndex = moved->second;
    const VehicleEntry* const current = GetVehicleEntry(currentVehicle);
    if (!current || IsPaceCar(*current)) currentVehicle = FindFallback();
}

}  // namespace

void BuildVehicleCatalogue() {
    Entries old = std::move(vehicles);
    ClearVehicleCatalogue();
    ScanVehicles(old);
    if (std::ranges::all_of(vehicles, [](const auto& entry) { return IsPaceCar(*entry); }))
        TRACE(1, "No car that can be used has a class of the KVN filter %s", GetModFilter().c_str());
    SortByCategory();
    Renumber();
    SelectVehiclesByFilter(filteredVehicles);
    career.SplitVehicles();
}

void ClearVehicleCatalogue() {
    filteredVehicles = {};
    indexByPath.clear();
    vehicles.clear();
}

// --- finding and selecting ------------------------------------------------------------------------

VehicleEntries GetVehicleEntries() { return vehicles; }
const VehicleEntry* GetVehicleEntry(int index) {
    return index >= 0 && index < int(vehicles.size()) ? vehicles[size_t(index)].get() : nullptr;
}
void ReloadVehicleSkins() {
    for (const auto& entry : vehicles) {
        const VehicleArchives archives(entry->GetFolder());
        LoadVehicleSkins(*entry);
    }
}

VehicleCameras* GetVehicleCameras(int index) {
    return GetVehicleEntry(index) ? &vehicles[size_t(index)]->cameras : nullptr;
}
const VehicleEntry* GetCurrentVehicleEntry() { return GetVehicleEntry(currentVehicle); }

// Looks for the whole path first, then for the file name alone: profiles, careers and seasons store whole
// paths, and may come from an installation that has its content elsewhere.
int FindVehicleIndex(std::string_view file) {
    const auto found = indexByPath.find(file);
    return found != indexByPath.end() ? found->second : FindIndexByFileName(GetPathFileName(file));
}

void SetCurrentVehicleIndex(int index) { currentVehicle = index; }

void SelectVehicleByPath(std::string_view path) {
    if (const int found = FindVehicleIndex(path); found >= 0) currentVehicle = found;
}

bool SelectVehicleByFileName(std::string_view name) {
    std::string fileName = CopyStringN(name, 27);
    if (!ContainsNoCase(fileName, ".veh")) fileName += ".veh";
    const int found = FindIndexByFileName(fileName);
    currentVehicle = found >= 0 ? found : FindFallback();
    return found >= 0;
}

const VehicleEntry* FindVehicleEntry(std::string_view file) {
    SelectVehicleByPath(file);
    return GetCurrentVehicleEntry();
}

// --- the player's skin ----------------------------------------------------------------------------

void SetSelectedSkin(std::string_view texture) { playerFile->playerLivery.Set(texture); }

void ValidateSelectedSkin() {
    const VehicleEntry* entry = GetCurrentVehicleEntry();
    if (!entry) return;
    const auto find = [&](std::string_view texture) {
        return std::find_if(entry->skins.begin(), entry->skins.end(),
                            [&](const VehicleSkin& skin) { return TextEqualNoCase(skin.texture, texture); });
    };
    if (find(playerFile->playerLivery.current) != entry->skins.end()) return;
    auto skin = find(entry->defaultLivery);
    if (skin == entry->skins.end()) skin = entry->skins.begin();
    SetSelectedSkin(entry->skins.empty() ? "" : skin->texture);
}
