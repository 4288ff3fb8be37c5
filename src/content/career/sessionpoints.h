// The points that the drivers score in the current session, and how strong they are as opponents.
#pragma once

class VehicleSlot;

// Points for the given place in the driver's class, or without it for his place overall.
[[nodiscard]] float ScoringPoints(const VehicleSlot& slot, int classPlace = -1);
// Fewer laps than this score no points for a place in a race.
[[nodiscard]] int GetMinimumLaps(const VehicleSlot& slot);
// 1 for another person, or for an AI driver at a strength of 100, if his vehicle is as good as the player's.
[[nodiscard]] float OpponentStrength(const VehicleSlot& slot);

// True in a replay, and in a race that the program drives by itself while nobody is there.
[[nodiscard]] bool IsShow();
[[nodiscard]] const VehicleSlot* GetCountedPlayer();  // null while `IsShow` is true
// A player who leads the race but leaves it before the end has not won.
[[nodiscard]] bool HasWon(const VehicleSlot& player);
