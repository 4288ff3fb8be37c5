// The code that all lists of content share, then the list of each kind.
#include "content/catalogue/contentlists.h"

#include "content/career/career.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/nationality.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/opponentfield.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/settings/plrfile.h"

namespace {

uint32_t PlayerVehicleFlags(bool profileFilter) {
    using List = FilteredVehicleList;
    return List::excludeAIOnly | List::excludePaceCar | (profileFilter ? 0u : uint32_t(List::skipUnlockTest));
}

// The first vehicle of the team in the shared vehicle list.
const VehicleEntry* FindFirstOfTeam(std::string_view team, bool onlyDrivable = false) {
    for (int i = 0; const VehicleEntry* vehicle = filteredVehicles.GetEntry(i); ++i)
        if (TextEqualNoCase(vehicle->team, team) &&
            (!onlyDrivable || career.FindVehicle(vehicle->file) || career.CanDriveVehicle(vehicle)))
            return vehicle;
    return nullptr;
}

}  // namespace

const GenericManager::Entry& GenericManager::GetEntry(int i) const {
    static const Entry none;
    return Has(i) ? entries[size_t(i)] : none;
}

const std::string& GenericManager::GetListedName(int position) const {
    return GetName(position >= 0 && position < GetListedCount() ? listed[size_t(position)] : -1);
}

bool GenericManager::Select(int i) {
    if (Has(i)) current = i;
    return true;
}

void GenericManager::SelectByName(std::string_view name) {
    const auto found =
        std::ranges::find_if(entries, [&](auto& entry) { return TextEqualNoCase(entry.name, name); });
    current = found == entries.end() ? 0 : int(found - entries.begin());
}

void GenericManager::ListAll(std::vector<Entry> found) {
    entries = std::move(found);
    listed.resize(entries.size());
    std::iota(listed.begin(), listed.end(), 0);
}

// --- mods -----------------------------------------------------------------------------------------

void ModManager::List() {
    const std::string folder = MakePath(Folder::mods);
    const FolderArchives archives(folder);
    DirectoryScan scan;
    scan.Scan("*.KVN", folder, {.recursive = true, .relativeNames = true});
    scan.Sort();
    std::vector<Entry> mods;
    for (const std::string& file : scan) {
        KeyValueTree definition;
        (void)definition.ReadFile(folder + file);  // a file that cannot be read gives no name
        std::string name(StripExtension(GetPathFileName(file)));
        for (const char* key : {"Game Name", "Mod Name"})
            if (const auto given = definition.root.GetValue(key); given && !given->empty()) name = *given;
        mods.push_back({name, {}, file});
    }
    ListAll(std::move(mods));
}

bool ModManager::SelectMod(int i, bool load) {
    if (!Has(i)) return false;
    current = i;
    const std::string file = GetEntry(i).file;  // a copy, since loading a mod fills this list anew
    return load && game->LoadMod(file);
}

bool ModManager::FindModFile(std::string_view fileName, bool load) {
    for (int i = 0; i < GetCount(); ++i)
        if (TextEqualNoCase(GetEntry(i).file, fileName)) return SelectMod(i, load);
    TRACE(1, "Could not find mod file \"%s\"", std::string(fileName).c_str());
    return false;
}

std::optional<std::string> ModManager::GetModNameForFile(std::string_view fileName) const {
    const auto found = std::ranges::find(entries, fileName, &Entry::file);
    return found == entries.end() ? std::nullopt : std::optional(found->name);
}

std::optional<std::string> ModManager::GetModFile(int i) const {
    return Has(i) ? std::optional(GetEntry(i).file) : std::nullopt;
}

// --- teams ----------------------------------------------------------------------------------------

void TeamManager::List() {
    entries.clear();
    for (const auto& vehicle : GetVehicleEntries()) {
        const auto team = std::ranges::find(entries, vehicle->team, &Entry::name);
        if (team == entries.end())
            entries.push_back({vehicle->team, vehicle->description, {}});
        else if (!ContainsNoCase(team->text, vehicle->description))
            team->text += ',' + vehicle->description;
    }
    Rebuild(false);
}

void TeamManager::Rebuild(bool profileFilter) {
    filteredVehicles.Build(profileFilter ? playerFile->GetVehicleFilter() : "*",
                           PlayerVehicleFlags(profileFilter));
    listed.clear();
    current = 0;
    for (int i = 0; i < GetCount(); ++i) {
        const VehicleEntry* first = FindFirstOfTeam(GetName(i));
        if (!first) continue;
        if (TextEqualNoCase(first->file, playerFile->vehicleFile.current)) current = GetListedCount();
        listed.push_back(i);
    }
}

int TeamManager::SelectTeam(std::optional<std::string_view> team, bool profileFilter) {
    const std::string filter = filteredVehicles.filterText;
    const uint32_t flags = PlayerVehicleFlags(profileFilter);
    if (team && !TextEqualNoCase(*team, playerFile->team.current)) {
        career.RefreshVehicleClasses();
        filteredVehicles.Build(filter, flags);
        career.ClearVehicleClassOverrides();
        if (const VehicleEntry* first = FindFirstOfTeam(*team, profileFilter)) ChangePlayerVehicle(*first);
    }
    return filteredVehicles.Build(filter, flags, playerFile->team.current);
}

bool TeamManager::SelectTeamAt(int position, bool profileFilter) {
    if (position < 0 || position >= GetListedCount()) return false;
    current = position;
    SelectTeam(GetListedName(position), profileFilter);
    return true;
}

bool TeamManager::SelectByName(std::string_view team, bool profileFilter) {
    SelectTeam(team, profileFilter);
    GenericManager::SelectByName(team);
    const auto position = std::ranges::find(listed, current);
    if (position != listed.end()) current = int(position - listed.begin());
    return position != listed.end();
}

const VehicleEntry* TeamManager::FindVehicleOfTeam(int position) const {
    for (const auto& vehicle : GetVehicleEntries())
        if (vehicle->team == GetListedName(position)) return vehicle.get();
    return nullptr;
}

// --- helmets and nationalities --------------------------------------------------------------------

void HelmetManager::List() {
    std::vector<Entry> helmets;
    for (const char* pattern : {"*.dds", "*.tga"}) {
        DirectoryScan scan;
        scan.Scan(pattern, MakePath(Folder::helmets));
        scan.Sort();
        for (const std::string& path : scan)
            helmets.push_back({std::string(StripExtension(GetPathFileName(path))), {}, path});
    }
    ListAll(std::move(helmets));
}

bool HelmetManager::Select(int i) {
    if (Has(i)) playerFile->helmet.Set(GetName(current = i));
    return Has(i);
}

std::string HelmetManager::FindHelmetFile(std::string_view name) const {
    const auto found = std::ranges::find(entries, name, &Entry::name);
    return found == entries.end() ? "" : found->file;
}

void NationalityManager::List() {
    std::vector<Entry> all;
    for (const std::string_view name : GetNationalities()) all.push_back({std::string(name), {}, {}});
    ListAll(std::move(all));
}

bool NationalityManager::Select(int i) {
    if (Has(i)) playerFile->nationality.Set(GetName(current = i));
    return Has(i);
}
