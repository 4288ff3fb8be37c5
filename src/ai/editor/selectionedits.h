// What can be done to the selected waypoints. The caller holds the step lock and works out what follows from
// the change. A function that gives false has changed nothing, and has told why where a person could not
// guess it.
#pragma once

#include <ranges>

#include "ai/path/aidatabase.h"

inline auto SelectedWaypoints(AIDatabase& path) {
    return path.waypoints | std::views::filter([](const Waypoint& w) { return w.inUse && w.selected; });
}

// --- links ---
void DeleteSelected(AIDatabase& path);
[[nodiscard]] bool InsertBetween(AIDatabase& path);
[[nodiscard]] bool DeleteLink(AIDatabase& path);
[[nodiscard]] bool JoinSelected(AIDatabase& path, bool asBranch);

// --- values ---
[[nodiscard]] float MarkedFraction(AIDatabase& path);  // how many have a speed limit: 1 all, 0.5 some, 0 none
void SetSpecialKind(AIDatabase& path, Waypoint::SpecialEvent kind);
void RecomputeSelectedCorridors(AIDatabase& path);
void BlendSelectedWidths(AIDatabase& path);
void ResetOrientations(AIDatabase& path, size_t line);  // along the line, upright on the ground

// Turns the waypoints in even steps, from the first to the last of the run: the unbroken stretch of selected
// waypoints around the first selected one.
void NormalizeOrientations(AIDatabase& path, size_t line);
// Bends the line evenly along that run of selected waypoints, from the line's direction before the run to its
// direction after it.
[[nodiscard]] bool NormalizeCurve(AIDatabase& path, size_t line, bool linear);
