// The values of selected waypoints: their widths and marks, and the smoothing of a line along a run of them.
#include <algorithm>

#include "ai/editor/selectionedits.h"
#include "ai/path/ground.h"
#include "ai/path/restructure.h"
#include "foundation/units.h"

namespace {

std::vector<Waypoint*> FindRun(AIDatabase& path) {
    auto selected = SelectedWaypoints(path);
    if (selected.empty()) return {};
    const auto continues = [](const Waypoint* to, const Waypoint* from) {
        return to && to != from && to->selected;
    };
    Waypoint* start = &selected.front();
    for (int32_t steps = 0; continues(start->prev, start) && steps < path.WaypointCount(); ++steps)
        start = start->prev;
    std::vector<Waypoint*> run{start};
    while (continues(run.back()->next, run.back()) && run.back()->next != start &&
           std::ssize(run) < path.WaypointCount())
        run.push_back(run.back()->next);
    return run;
}

// The turn from one orientation to another, each angle the shorter way round.
Vec3 GetTurn(const Vec3& from, const Vec3& to) {
    const Vec3 turn = to - from;
    return {std::remainder(turn.x, 2 * piF), std::remainder(turn.y, 2 * piF),
            std::remainder(turn.z, 2 * piF)};
}

float Ease(float share) { return (std::sin((share - 0.5f) * piF) + 1) / 2; }

}  // namespace

float MarkedFraction(AIDatabase& path) {
    const auto isMarked = [](const Waypoint& w) { return w.specialEvent == Waypoint::speedLimit; };
    if (std::ranges::all_of(SelectedWaypoints(path), isMarked)) return 1;
    return std::ranges::any_of(SelectedWaypoints(path), isMarked) ? 0.5f : 0;
}

void SetSpecialKind(AIDatabase& path, Waypoint::SpecialEvent kind) {
    for (Waypoint& waypoint : SelectedWaypoints(path)) waypoint.specialEvent = kind;
}

void RecomputeSelectedCorridors(AIDatabase& path) {
    for (Waypoint& waypoint : SelectedWaypoints(path)) waypoint.ComputeFrameAndWidths(false);
}

void BlendSelectedWidths(AIDatabase& path) {
    for (Waypoint& waypoint : SelectedWaypoints(path)) waypoint.BlendRoadWidths();
}

void ResetOrientations(AIDatabase& path, size_t line) {
    constexpr float range = 1;  // m: a line's point may lie a little below a banked road
    Vec3 normal, angles;        // where there is no ground, those of the waypoint before serve
    for (Waypoint& waypoint : SelectedWaypoints(path)) {
        WaypointLine& entry = waypoint.lines[line];
        if (const GroundHit ground = ProbeGround(entry.point, range)) normal = Vec3(ground.normal);
        std::ignore = OrientationFromVectors(entry.direction, normal, angles);
        entry.orientation = angles;
    }
}

void NormalizeOrientations(AIDatabase& path, size_t line) {
    constexpr float shortest = 1;  // m
    const std::vector<Waypoint*> run = FindRun(path);
    std::vector<float> along{0};  // m from the first
    for (size_t i = 1; i < run.size(); ++i)
        along.push_back(along.back() + (run[i]->lines[line].point - run[i - 1]->lines[line].point).Length());
    if (along.back() < shortest) return;
    const Vec3 first = run.front()->lines[line].orientation;
    const Vec3 turn = GetTurn(first, run.back()->lines[line].orientation);
    for (size_t i = 1; i + 1 < run.size(); ++i)
        run[i]->lines[line].orientation = first + turn * (along[i] / along.back());
}

bool NormalizeCurve(AIDatabase& path, size_t line, bool linear) {
    const std::vector<Waypoint*> run = FindRun(path);
    const Waypoint* const before = run.empty() ? nullptr : run.front()->prev;
    const Waypoint* const after = run.empty() ? nullptr : run.back()->next;
    if (!before || !before->prev || !after || !after->next) return false;
    const Vec3 start = before->lines[line].point, end = after->lines[line].point;
    const Vec3 entering = start - before->prev->lines[line].point,
               leaving = after->next->lines[line].point - end;

    const size_t n = run.size();
    // Moves the point on to waypoint i in the wanted direction, and gives its offset there.
    const auto advance = [&](Vec3& point, size_t i) {
        const float share = (float(i) + 0.5f) / float(n);
        const Vec3 direction = Vec3Lerp(entering, leaving, linear ? share : Ease(share));
        const float lateral = FindLateralOfCrossing(*run[i], point, direction);
        point = run[i]->position + run[i]->perpendicular * lateral;
        return lateral;
    };
    std::vector<float> fromStart;
    for (Vec3 point = start; fromStart.size() < n;) fromStart.push_back(advance(point, fromStart.size()));
    // The offsets from the start are right near the start, and those from the end are right near the end. So
    // each counts most there.
    Vec3 point = end;
    for (size_t i = n; i-- > 0;) {
        const auto toStart = float(i + 1), toEnd = float(n - i);
        const float weight = toEnd * toEnd / (toStart * toStart + toEnd * toEnd);
        run[i]->lines[line].lateral = std::lerp(advance(point, i), fromStart[i], weight);
    }
    return true;
}
