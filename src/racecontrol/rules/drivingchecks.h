// What is checked of the player's driving, fifty times a second.
#pragma once

#include <optional>

class VehicleScoring;
struct Waypoint;

void CheckCutting(VehicleScoring& scoring, const Waypoint& waypoint);
void CheckWallRiding(VehicleScoring& scoring, const Waypoint& waypoint, std::optional<float> push);
void CheckWrongWay(VehicleScoring& scoring, const Waypoint& waypoint);
void CheckHeadlights(VehicleScoring& scoring, const Waypoint& waypoint);

// While the AI drives the player's car, this brings to an end what the player had begun, such as a cut.
void CheckWhatPlayerBegan(VehicleScoring& scoring);
