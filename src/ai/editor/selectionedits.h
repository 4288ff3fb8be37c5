// What can be done to the selected waypoints. The caller holds the step lock and works out what follows from
// the change. Those that answer false have changed nothing, and told why where a person could not guess it.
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
[[nodiscard]] float MarkedFraction(AIDatabase& path);  // with a speed limit: 1 all, 0.5 some, 0 none
void SetSpecialKind(AIDatabase& path, Waypoint::SpecialEvent kind);
void RecomputeSelectedCorridors(AIDatabase& path);
void BlendSelectedWidths(AIDatabase& path);
void ResetOrientations(AIDatabase& path, size_t line);  // along the line, upright on the ground

// Of the run: the unbroken stretch of selected waypoints around the first one.
void NormalizeOrientations(AIDatabase& path, size_t line);  // even steps from its first to its last
// Bends the line evenly from the direction before the run to that after it.
[[nodiscard]] bool NormalizeCurve(AIDatabase& path, size_t line, bool linear);
