// Makes the links of a path file safe to walk along.
#pragma once

#include <span>
#include <string_view>

class AIDatabase;

// Sets the waypoints' pointers from their indices. A link to a waypoint that is not there, or one that closes
// another circle than the lap, is cut and reported with its line of the file. The main path is no longer
// complete when that breaks the lap.
void CheckLinks(AIDatabase& path, std::string_view fileName, std::span<const int> lineOfWaypoint);
