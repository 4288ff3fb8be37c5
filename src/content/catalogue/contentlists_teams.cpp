// The list of teams, and the player's choice among them.
#include "content/career/career.h"
#include "content/catalogue/contentlists.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/opponentfield.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"

namespace {

uint32_t PlayerVehicleFlags(bool profileFilter) {
    using List = FilteredVehicleList;
    return List::excludeAIOnly | List::excludePaceCar | (profileFilter ? 0u : uint32_t(List::skipUnlockTest));
}

// In the shared list.
const VehicleEntry* FindFirstOfTeam(std::string_view team, bool onlyDrivable = false) {
    for (int i = 0; const VehicleEntry* vehicle = filteredVehicles.GetEntry(i); ++i)
        if (TextEqualNoCase(vehicle->team, team) &&
            (!onlyDrivable || career.FindVehicle(vehicle->file) || career.CanDriveVehicle(vehicle)))
            return vehicle;
    return nullptr;
}

}  // namespace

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
