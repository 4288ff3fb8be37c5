// How the driving lines bend and what they run on, and the labels that tell the drivers of the next bend.
#include <algorithm>

#include "ai/path/aidatabase.h"
#include "ai/path/ground.h"
#include "world/specialfx.h"
#include "world/terrainmaterial.h"

namespace {

constexpr float lineProbeRange = 1;  // m

// Lays the point onto the ground, if there is any.
GroundHit Snap(Vec3& point) {
    const GroundHit ground = ProbeGround(point, lineProbeRange);
    if (ground) point.y = float(ground.height);
    return ground;
}

// A line point on the flank of a kerb must not make the road look banked: where the ground nearby leans
// otherwise, the two flattest of three measurements count.
Vec3 FindRoadNormal(const Vec3& centre, const Vec3& normal, const Vec3& along) {
    constexpr float alike = 0.99f;
    Vec3 first = centre + Vec3(-along.x + along.z, 0, -along.x - along.z) * 0.5f;
    Vec3 second = centre + Vec3(-along.x - along.z, 0, along.x - along.z) * 0.5f;
    const GroundHit firstHit = Snap(first), secondHit = Snap(second);
    if (!firstHit || !secondHit) return normal;
    const Vec3 plane = Cross(first - centre, second - centre).Normalized();
    std::array normals{Vec3(firstHit.normal), Vec3(secondHit.normal), plane.y < 0 ? -plane : plane};
    if (Dot(normal, normals[0]) >= alike && Dot(normal, normals[1]) >= alike) return normal;
    std::ranges::sort(normals, {}, &Vec3::y);
    return (normals[1] + normals[2]).Normalized();
}

// The best surface within a car's width.
void FindGrip(Waypoint& waypoint, const Vec3& centre, const Vec3& right) {
    const CollisionTriangle* best = nullptr;
    for (const float aside : {0.0f, -0.35f, 0.35f, -0.7f, 0.7f}) {
        const GroundHit ground = ProbeGround(centre + right * aside, lineProbeRange);
        const TerrainMaterial* const terrain = ground ? GetTerrain(*ground.triangle) : nullptr;
        if (!terrain || (best && terrain->dryGrip <= waypoint.grip)) continue;
        best = ground.triangle;
        waypoint.grip = terrain->dryGrip;
    }
    if (!best) return;
    for (size_t corner = 0; corner < 3; ++corner) {
        const uint32_t cell = TrackCollisionMesh.vertices[best->vertices[corner]].surfaceCell;
        waypoint.surfaceColours[corner] = cell == CollisionVertex::noCell ? -1 : int32_t(cell);
    }
}

// The curvature of the circle through the origin and both points, seen in the plane of two axes; positive
// when it bends towards the first axis.
float CurvatureTowards(const Vec3& axis, const Vec3& forward, const Vec3& a, const Vec3& b) {
    const auto curvature = float(CircleCurvature(double(Dot(axis, a)), double(Dot(forward, a)),
                                                 double(Dot(axis, b)), double(Dot(forward, b))));
    return Dot(axis, a) + Dot(axis, b) < 0 ? -curvature : curvature;
}

void MeasureLine(Waypoint& waypoint, WaypointLine& line, Vec3& before, Vec3& centre, Vec3& after) {
    const bool turnFree = !(line.flags & WaypointLine::turnLocked);
    const bool crestFree = !(line.flags & WaypointLine::crestLocked);
    if (turnFree) line.turnCurvature = 0;
    if (crestFree) line.crestCurvature = 0;
    line.gravity = WaypointLine::levelGravity;

    const GroundHit beforeHit = Snap(before), ground = Snap(centre), afterHit = Snap(after);
    if (!beforeHit || !ground || !afterHit) return;
    const Vec3 normal = FindRoadNormal(centre, Vec3(ground.normal), (after - before).Normalized());
    const Vec3 right = Cross(normal, after - before).Normalized();
    if (right == Vec3()) return;
    const Vec3 forward = Cross(right, normal);
    line.gravity = Vec3(right.y, normal.y, forward.y) * WaypointLine::levelGravity.y;
    FindGrip(waypoint, centre, right);
    if (crestFree) line.crestCurvature = CurvatureTowards(-normal, forward, before - centre, after - centre);
    if (turnFree) line.turnCurvature = CurvatureTowards(right, forward, before - centre, after - centre);
}

void MeasureLines(Waypoint& waypoint, int onlyLine) {
    if (!waypoint.prev || !waypoint.next) return;
    // The last waypoint of the pit lane takes the bend of the main path where it joins that.
    const bool joining = waypoint.branchId == Waypoint::firstPitLane &&
                         waypoint.next->branchId == Waypoint::mainPath && waypoint.next->next;
    Waypoint& centre = joining ? *waypoint.next : waypoint;
    Waypoint& before = joining ? waypoint : *waypoint.prev;
    waypoint.grip = 1;
    waypoint.surfaceColours.fill(-1);
    for (size_t k = 0; k < waypoint.lines.size(); ++k)
        if (onlyLine < 0 || size_t(onlyLine) == k)
            MeasureLine(waypoint, waypoint.lines[k], before.lines[k].point, centre.lines[k].point,
                        centre.next->lines[k].point);
}

bool ChangesDirection(const Waypoint& waypoint) {
    return waypoint.next && waypoint.turnLabel * waypoint.next->turnLabel < 0;
}

}  // namespace

double CircleCurvature(double x1, double y1, double x2, double y2) {
    const double sides = std::hypot(x1, y1) * std::hypot(x2, y2) * std::hypot(x2 - x1, y2 - y1);
    return sides > 0 ? 2 * std::fabs(x1 * y2 - x2 * y1) / sides : 0;
}

void AIDatabase::ComputeLineGeometry(Waypoint* only, int line) {
    if (only) return MeasureLines(*only, line);
    for (Waypoint& waypoint : InUse()) MeasureLines(waypoint, line);
}

void AIDatabase::ClassifyTurns() {
    constexpr float gentlestBend = 0.005f;  // 1/m
    Waypoint* start = nullptr;
    for (Waypoint& waypoint : InUse()) {
        if (waypoint.branchId != Waypoint::mainPath) continue;
        const float curvature = waypoint.lines.front().turnCurvature;
        waypoint.turnLabel = curvature > gentlestBend ? -1 : curvature < -gentlestBend ? 1 : 0;
        if (!start && waypoint.turnLabel != 0) start = &waypoint;
    }
    if (!start) return;

    // Straights take the side of the bend after them; counting will start where the side changes.
    Waypoint* at = start->prev;
    for (int32_t steps = 0; at && at != start && steps < WaypointCount(); ++steps, at = at->prev) {
        if (at->turnLabel == 0 && at->next) at->turnLabel = at->next->turnLabel;
        if (ChangesDirection(*at)) start = at;
    }

    int32_t run = 1;
    at = start;
    for (int32_t steps = 0; at && at != start->next && steps < WaypointCount(); ++steps, at = at->prev) {
        run = ChangesDirection(*at) ? 1 : std::min(run + 1, int32_t(INT16_MAX));
        at->turnLabel = int16_t(at->turnLabel * run);
    }
}
