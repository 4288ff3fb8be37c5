// The vehicles that pass a filter, sorted by description, and the classes that a filter could choose from.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct VehicleEntry;

class FilteredVehicleList {
  public:
    enum Flags : uint32_t {
        excludeNoAI = 1,  // also skips the career's test
        excludeAIOnly = 2,
        skipUnlockTest = 4,
        excludePaceCar = 64,
    };

    std::vector<const VehicleEntry*> candidates;
    std::vector<std::string> classNames;  // of the candidates, by category
    std::vector<int32_t> classFlags;      // of each: 0 or the `FilterMode` that the filter gives it
    std::string allClassesExpression;
    std::string filterText;  // of the last build
    int position = 0;

    // Gives the number of listed vehicles; the position stays.
    int Build(std::string_view filter, uint32_t flags, std::optional<std::string_view> team = {});
    int GetCount() const { return int(listed.size()); }
    const VehicleEntry* GetEntry(int i) const;                 // none outside the list
    int GetIndexAt(int i) const { return listed[size_t(i)]; }  // among the candidates
    int SetPosition(int i);                                    // nothing outside the list
    int GetCatalogueIndex(int i);                              // and moves there; 0 outside the list
    // Moves to the vehicle. False when it is not listed: the first one is then the player's.
    bool SelectByFile(std::string_view path);

  private:
    std::vector<int> listed;
};

// Shared by the menus, the opponents' choice and the dedicated server: a build replaces what another made.
inline FilteredVehicleList filteredVehicles;

// Starts the list anew with these candidates, or with the whole catalogue.
void SelectVehiclesByFilter(FilteredVehicleList& list, std::span<const VehicleEntry* const> candidates);
void SelectVehiclesByFilter(FilteredVehicleList& list);
// Somebody else drives it in a network game that allows no copies.
[[nodiscard]] bool IsTakenByAnother(std::string_view vehicleFile);
void RefreshVehicleFilter();  // the class flags of the shared list
