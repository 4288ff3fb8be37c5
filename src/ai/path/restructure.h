// Changes of the paths as a whole, and what has to follow them. While a session runs, the caller holds the
// step lock.
#pragma once

#include <span>
#include <utility>

#include "ai/path/aidatabase.h"

// Far beyond any track: a damaged number must not take all memory.
constexpr int32_t mostWaypoints = 100000;

// Adds spare slots at the array's end. The links are made anew, all other pointers to waypoints are void.
void GrowWaypoints(AIDatabase& path, size_t count);
// Makes a waypoint in that slot, without links or measures.
Waypoint& TakeWaypoint(AIDatabase& path, int32_t index, int32_t branchId, const Vec3& position);
// Adds linked waypoints at the array's end; gives the first one's index.
int32_t AppendChain(AIDatabase& path, std::span<const Vec3> points, int32_t branchId, bool closed);

void VoidWaypointPointers(AIDatabase& path);  // vehicles and drivers find their waypoints anew
void MeasureNewWaypoints(AIDatabase& path);   // does nothing until the track's corridors have been found
void RecomputeDerivedValues(AIDatabase& path);
void NumberSpurBranches(TrackLocations& places);  // after a count has changed; there must be no spurs

[[nodiscard]] bool IsMainPathClosed(AIDatabase& path);
// m to the waypoint's right at which a straight way meets its perpendicular, seen from above; 0 when
// parallel.
[[nodiscard]] float FindLateralOfCrossing(const Waypoint& waypoint, const Vec3& from, const Vec3& direction);
// Places for two cars side by side, left and right: on the left and the right driving line, or farther apart
// where these are too close.
[[nodiscard]] std::pair<Vec3, Vec3> GetPlacesAbreast(const AIDatabase& path, const Waypoint& waypoint);
