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
        excludeNoAI = 1,  // for opponents: the career is not asked whether it may drive the vehicle
        excludeAIOnly = 2,
        skipUnlockTest = 4,
        excludePaceCar = 64,
    };

    std::vector<const VehicleEntry*> candidates;
    std::vector<std::string> classNames;  // of the candidates, sorted by category
    std::vector<int32_t> classFlags;      // for each class: 0, or the `FilterMode` that the filter gives it
    std::string allClassesExpression;
    std::string filterText;  // the filter of the last build
    int position = 0;

    // Fills the list and gives the number of its vehicles. `position` stays.
    int Build(std::string_view filter, uint32_t flags, std::optional<std::string_view> team = {});
    int GetCount() const { return int(listed.size()); }
    const VehicleEntry* GetEntry(int i) const;                 // null outside the list
    int GetIndexAt(int i) const { return listed[size_t(i)]; }  // the vehicle's index among the candidates
    int SetPosition(int i);                                    // does nothing for an index outside the list
    int GetCatalogueIndex(int i);                              // also moves there; 0 outside the list
    // Moves to the vehicle. When it is not listed, gives the player the first vehicle of the list instead,
    // and returns false.
    bool SelectByFile(std::string_view path);

  private:
    std::vector<int> listed;
};

// Shared by the menus, the opponents' choice and the dedicated server: a build replaces what another made.
inline FilteredVehicleList filteredVehicles;

// Starts the list anew with these candidates, or with the whole catalogue.
void SelectVehiclesByFilter(FilteredVehicleList& list, std::span<const VehicleEntry* const> candidates);
void SelectVehiclesByFilter(FilteredVehicleList& list);
// Whether another player drives the vehicle in a network game where each may be driven only once.
[[nodiscard]] bool IsTakenByAnother(std::string_view vehicleFile);
void RefreshVehicleFilter();  // finds the class flags of the shared list anew
