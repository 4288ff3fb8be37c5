// What the drivers of the current session score, and what they weigh as opponents.
#pragma once

class VehicleSlot;

// For that place in its class, or for its place overall.
[[nodiscard]] float ScoringPoints(const VehicleSlot& slot, int classPlace = -1);
[[nodiscard]] int GetMinimumLaps(const VehicleSlot& slot);  // to score for a place in a race
// 1 for a person, or an AI driver at full strength, in a vehicle like the player's.
[[nodiscard]] float OpponentStrength(const VehicleSlot& slot);

// A replay, or the race that the program drives by itself while nobody is there.
[[nodiscard]] bool IsShow();
[[nodiscard]] const VehicleSlot* GetCountedPlayer();  // none in a show
// Leaving the race from the first place is no win.
[[nodiscard]] bool HasWon(const VehicleSlot& player);
