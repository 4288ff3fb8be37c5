// A closed hull around a few points of an instance. It is the collision mesh of instances that have none.
#include <limits>

#include "collision/mesh/collisionmesh.h"
#include "collision/mesh/trianglemeshbuilder.h"
#include "scene/instance.h"
#include "scene/mesh.h"

namespace {

constexpr size_t pointLimit = 16;
constexpr double flatness = 1e-5;  // share of the size: points nearer to a plane than this count as in it

// The vertices that lie farthest out in directions all around.
std::vector<Vec3d> FindSupportPoints(const Instance& instance) {
    constexpr double firstStep = -1.9999999999081726;  // not quite -2, so that no direction leads to a tie
    constexpr int steps = 5;
    std::vector<Vec3d> points;
    for (int i = 0; i < steps * steps * steps; ++i) {
        const Vec3d direction{firstStep + i % steps, firstStep + i / steps % steps,
                              firstStep + i / (steps * steps)};
        constexpr double outer = 1.5;  // only the outer layer of this cube of directions is used
        if (std::max({std::fabs(direction.x), std::fabs(direction.y), std::fabs(direction.z)}) < outer)
            continue;
        double farthest = -std::numeric_limits<double>::max();
        Vec3d point;
        for (const auto& mesh : instance.meshes)
            for (int v = 0; v < mesh->GetVertexCount(); ++v) {
                const Vec3d vertex(mesh->GetVertexPosition(v));
                const double distance = Dot(vertex, direction);
                if (distance > farthest) farthest = distance, point = vertex;
            }
        if (std::find(points.begin(), points.end(), point) == points.end()) points.push_back(point);
    }
    return points;
}

// Chooses a few of the points, as far from each other as possible. The first is the farthest from the origin.
std::vector<Vec3d> Spread(const std::vector<Vec3d>& points) {
    std::vector<Vec3d> chosen;
    while (chosen.size() < std::min(pointLimit, points.size())) {
        double farthest = -1;
        Vec3d best;
        for (const Vec3d& point : points) {
            double distance = chosen.empty() ? point.LengthSquared() : std::numeric_limits<double>::max();
            for (const Vec3d& other : chosen) distance = std::min(distance, (point - other).LengthSquared());
            if (distance > farthest) farthest = distance, best = point;
        }
        chosen.push_back(best);
    }
    return chosen;
}

class Hull {
  public:
    explicit Hull(std::vector<Vec3d> p) : points(std::move(p)) {
        if (points.size() < 3) return;
        // Looks for four points that span a body: each is the farthest from the line or plane through those
        // before.
        const size_t b = FindFarthest([&](const Vec3d& p) { return (p - points[0]).Length(); });
        const Vec3d line = (points[b] - points[0]).Normalized();
        const double size = (points[b] - points[0]).Length(), tolerance = size * flatness;
        const size_t c = FindFarthest([&](const Vec3d& p) { return Cross(p - points[0], line).Length(); });
        const Vec3d normal = Cross(points[c] - points[0], line).Normalized();
        if (!(Cross(points[c] - points[0], line).Length() > tolerance)) return;
        const size_t d = FindFarthest([&](const Vec3d& p) { return std::fabs(Dot(p - points[0], normal)); });
        if (std::fabs(Dot(points[d] - points[0], normal)) <= tolerance) {
            CoverPlane(line, Cross(normal, line));
            return;
        }
        const size_t corners[] = {0, b, c, d};
        for (int k = 0; k < 4; ++k) {
            Face face{{corners[(k + 1) % 4], corners[(k + 2) % 4], corners[(k + 3) % 4]}};
            if (Height(face, points[corners[k]]) > 0) std::swap(face.corners[1], face.corners[2]);
            faces.push_back(face);
        }
        for (size_t p = 0; p < points.size(); ++p) Include(p, tolerance);
    }

    struct Face {
        size_t corners[3];
    };
    std::vector<Vec3d> points;
    std::vector<Face> faces;  // wound as the collision's triangles are

  private:
    template <class Distance>
    size_t FindFarthest(Distance distance) const {
        return size_t(
            std::max_element(points.begin(), points.end(),
                             [&](const Vec3d& p, const Vec3d& q) { return distance(p) < distance(q); }) -
            points.begin());
    }
    double Height(const Face& face, const Vec3d& point) const {
        const Vec3d& origin = points[face.corners[0]];
        const Vec3d normal = Cross(points[face.corners[2]] - origin, points[face.corners[1]] - origin);
        return Dot(normal.Normalized(), point - origin);
    }

    // Takes the point into the hull: the faces that it sees are replaced by new ones, from their border to
    // the point.
    void Include(size_t point, double tolerance) {
        std::vector<std::pair<size_t, size_t>> edges;
        std::erase_if(faces, [&](const Face& face) {
            if (Height(face, points[point]) <= tolerance) return false;
            for (int k = 0; k < 3; ++k) edges.emplace_back(face.corners[k], face.corners[(k + 1) % 3]);
            return true;
        });
        for (const auto& [from, to] : edges)
            if (std::find(edges.begin(), edges.end(), std::pair(to, from)) == edges.end())
                faces.push_back({{from, to, point}});
    }

    // Covers points that all lie in one plane with a sheet that has two sides.
    void CoverPlane(const Vec3d& x, const Vec3d& y) {
        Vec3d centre;
        for (const Vec3d& point : points) centre += point / double(points.size());
        const auto angle = [&](const Vec3d& p) { return std::atan2(Dot(p - centre, y), Dot(p - centre, x)); };
        std::sort(points.begin(), points.end(),
                  [&](const Vec3d& p, const Vec3d& q) { return angle(p) < angle(q); });
        for (size_t p = 1; p + 1 < points.size(); ++p) {
            faces.push_back({{0, p, p + 1}});
            faces.push_back({{0, p + 1, p}});
        }
    }
};

}  // namespace

uint32_t AddSupportHull(TriangleMeshBuilder& builder, const Instance& instance) {
    constexpr uint32_t closedChecksum = 0x48554C31, noneChecksum = 0x48554C30;
    const Hull hull(Spread(FindSupportPoints(instance)));
    for (const Hull::Face& face : hull.faces)
        builder.AddTriangle(hull.points[face.corners[0]], hull.points[face.corners[1]],
                            hull.points[face.corners[2]]);
    return hull.faces.empty() ? noneChecksum : closedChecksum;
}
