#include "camera/definitions/movementpath.h"

#include <algorithm>

#include "camera/definitions/cameraentry.h"

bool MovementPath::SetPoints(std::span<const Vec3> positions) {
    if (positions.size() < fewestPoints) return false;
    points = {{positions[0], 0}};
    for (const Vec3& position : positions.subspan(1))
        points.push_back({position, points.back().distance + (position - points.back().position).Length()});
    return true;
}

Vec3 MovementPath::Evaluate(float distance) const {
    if (!(distance >= 0)) return points[1].position;
    if (distance >= GetLength()) return points[points.size() - 2].position;
    const auto p = std::ranges::upper_bound(points, distance, {}, &ControlPoint::distance) - 1;
    const float u = (distance - p[0].distance) / (p[1].distance - p[0].distance), u2 = u * u, u3 = u2 * u;
    return 0.5f * ((-u3 + 2 * u2 - u) * p[0].position + (3 * u3 - 5 * u2 + 2) * p[1].position +
                   (-3 * u3 + 4 * u2 + u) * p[2].position + (u3 - u2) * p[3].position);
}

void MovementPath::Parse(KeywordFile& file) {
    std::vector<Vec3> positions;
    for (CameraEntryReader entry(file); entry.NextLine();)
        if (Vec3 position; entry.Read("ControlPoint", position) && positions.size() < mostInFiles)
            positions.push_back(position);
    if (!SetPoints(positions)) file.Report("A MovementPath needs %zu control points", fewestPoints);
}

void MovementPath::Write(SmartFile& file, int indentation) const {
    if (IsEmpty()) return;
    const CameraEntryWriter entry(file, indentation, "MovementPath");
    for (const ControlPoint& point : points) entry.Vector("ControlPoint", point.position);
}
