// Rounds the small creases of a faceted road surface, as tyres would otherwise feel every facet.
#include <numbers>

#include "collision/mesh/trianglemeshbuilder.h"

namespace {

constexpr double sharpestCrease = 0.15;  // rad: a sharper crease is intended, such as a kerb's edge

// An edge at a vertex, known by its midpoint, with its neighbours around the vertex.
struct RingEdge {
    uint16_t group;
    uint32_t midpoint;
    uint32_t previous, next;
};

// How far a vertex at the origin should move so that the crease along r becomes a curve. The crease lies
// between two facets, which contain the points p and n.
Vec3d RoundCrease(const Vec3d& r, const Vec3d& p, const Vec3d& n) {
    const Vec3d c1 = Cross(r, n), c2 = Cross(p, r);
    const Vec3d facing = c1 + c2 * (c1.Length() / std::max(1e-50, c2.Length()));
    const Vec3d across = Cross(r, facing).Normalized();
    const Vec3d up = Cross(across, r).Normalized();
    const double a = Dot(across, p), b = Dot(across, n);
    if (!(a * b < 0)) return {};  // both facets lie on one side of the crease
    const double angle = std::fabs(std::atan(Dot(up, n) / b) - std::atan(Dot(up, p) / a));
    if (!(angle <= sharpestCrease)) return {};
    const double height = b / (b - a) * (Dot(up, p) - Dot(up, n)) + Dot(up, n);
    return up * (height * (1 - angle / sharpestCrease) * 0.5);
}

}  // namespace

Vec3d TriangleMeshBuilder::ComputeDisplacement(uint32_t index, double maxDisplacement) const {
    constexpr size_t fewest = 2, most = 12;  // triangles around a vertex that may move
    const Vertex& vertex = corners.vertices[index];
    if (vertex.triangles.size() < fewest || vertex.triangles.size() > most) return {};

    RingEdge ring[most * 2];
    size_t count = 0;
    const auto findEdge = [&](uint16_t group, uint32_t midpoint) -> RingEdge& {
        for (size_t i = 0; i < count; ++i)
            if (ring[i].midpoint == midpoint && ring[i].group == group) return ring[i];
        return ring[count++] = {group, midpoint, none, none};
    };
    for (const uint32_t t : vertex.triangles) {
        const Triangle& triangle = triangles[t];
        const int k = CornerOf(triangle, index);
        const uint32_t first = triangle.midpoints[k], second = triangle.midpoints[(k + 2) % 3];
        RingEdge& a = findEdge(triangle.attributes.filterId, first);
        if (a.next == none) a.next = second;
        RingEdge& b = findEdge(triangle.attributes.filterId, second);
        if (b.previous == none) b.previous = first;
    }

    Vec3d displacement;
    const auto place = [&](uint32_t midpoint) {
        return midpoints.vertices[midpoint].position - vertex.position;
    };
    for (size_t i = 0; i < count; ++i)
        if (ring[i].previous != none && ring[i].next != none)
            displacement +=
                RoundCrease(place(ring[i].midpoint), place(ring[i].previous), place(ring[i].next));
    const double length = displacement.Length();
    return length > maxDisplacement ? displacement * (maxDisplacement / length) : displacement;
}

void TriangleMeshBuilder::FilterHeights(double maxDisplacement) {
    for (uint32_t i = 0; i < corners.vertices.size(); ++i)
        corners.vertices[i].finalPosition =
            corners.vertices[i].position + ComputeDisplacement(i, maxDisplacement);
    // The edge's midpoint goes half-way between the old surface and the straight line between the moved
    // corners. Its height above that line is the edge's bulge.
    for (const Triangle& triangle : triangles)
        for (int k = 0; k < 3; ++k) {
            const Vertex &a = corners.vertices[triangle.corners[k]],
                         &b = corners.vertices[triangle.corners[(k + 1) % 3]];
            Midpoint& midpoint = midpoints.vertices[triangle.midpoints[k]];
            midpoint.finalHeight =
                (midpoint.position.y + (a.finalPosition.y + b.finalPosition.y) * 0.5) * 0.5;
        }
    for (const Triangle& triangle : triangles) PlaceMidpoints(triangle);
    ComputeNormals();
}

void TriangleMeshBuilder::FilterHeightsAgain(double maxDisplacement) {
    for (Vertex& vertex : corners.vertices) vertex.position = vertex.finalPosition;
    for (const Triangle& triangle : triangles) PlaceMidpoints(triangle);
    FilterHeights(maxDisplacement);
}
