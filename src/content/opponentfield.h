// Fills the slots of a session with vehicles and drivers.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

class VehicleSlot;
struct VehicleEntry;

struct Opponent {
    int vehicleIndex = -1;  // index in the vehicle catalogue
    float qualifyingAbility = 1;
};
using OpponentList = std::vector<Opponent>;

// Draws opponents from the vehicles that pass the filter. All are used about equally often, and those of the
// players last. The track's limits for each class are kept as long as possible. The list is sorted by
// qualifying ability; it is empty when no vehicle passes the filter.
[[nodiscard]] OpponentList GenerateOpponents(int wanted, std::span<const std::string> playerVehicles,
                                             std::string_view filter);
[[nodiscard]] OpponentList GenerateOpponentsForVehicle(std::string_view playerVehicle,
                                                       std::string_view filter, int wanted);
[[nodiscard]] const VehicleEntry* GetListedVehicle(const OpponentList& list, int i);  // null beyond the list
[[nodiscard]] float QualifyingAbility(std::string_view driver);  // from the driver's talent and some luck

// An opponent gets a new name if he has none, or if his name is taken.
void AssignAIDriverNames();
void AssignAIDriverName(VehicleSlot& slot);
void ResetAIDriverNames();  // called for each new track
[[nodiscard]] std::string InventDriverName();

void BuildSinglePlayerField(std::string_view filter);
void SetUpSafetyCar();
void InitStartingPlaces();
void SetPlacesFromGridNumbers();
// Sets the filter for opponents in race weekends to a class like that of the player's vehicle, unless the
// player has switched that off.
void AutoChangeOpponentFilter();
// Gives the player another vehicle. His choice of opponents stays if that vehicle has the same rivals.
void ChangePlayerVehicle(const VehicleEntry& vehicle);
