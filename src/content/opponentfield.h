// Fills the slots of a session with vehicles and drivers.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

class VehicleSlot;
struct VehicleEntry;

struct Opponent {
    int vehicleIndex = -1;  // in the catalogue
    float qualifyingAbility = 1;
};
using OpponentList = std::vector<Opponent>;

// Uses the vehicles that pass the filter evenly, the players' own last, and keeps to the track's limits for
// classes as long as it can. Sorted by qualifying ability; empty when no vehicle passes.
[[nodiscard]] OpponentList GenerateOpponents(int wanted, std::span<const std::string> playerVehicles,
                                             std::string_view filter);
[[nodiscard]] OpponentList GenerateOpponentsForVehicle(std::string_view playerVehicle,
                                                       std::string_view filter, int wanted);
[[nodiscard]] const VehicleEntry* GetListedVehicle(const OpponentList& list, int i);  // none beyond the list
[[nodiscard]] float QualifyingAbility(std::string_view driver);  // the talent's, and a little luck

// Opponents get another name when theirs is taken, or when they have none.
void AssignAIDriverNames();
void AssignAIDriverName(VehicleSlot& slot);
void ResetAIDriverNames();  // for a new track
[[nodiscard]] std::string InventDriverName();

void BuildSinglePlayerField(std::string_view filter);
void SetUpSafetyCar();
void InitStartingPlaces();
void SetPlacesFromGridNumbers();
// The race weekend's opponents become those of a class like the player's, unless he has forbidden that.
void AutoChangeOpponentFilter();
// The player changes vehicles. His choice of opponents stays as long as the new one has the same rivals.
void ChangePlayerVehicle(const VehicleEntry& vehicle);
