// How large a mesh is: its box, its sphere, and those of its triangles.
#include <cmath>

#include "scene/instance.h"
#include "scene/mesh.h"

namespace {

// Compares squared lengths and takes one root at the end. Without vertices the result is 0.
float FarthestVertex(const std::vector<MeshVertex>& vertices, const Vec3& centre) {
    float squared = 0;
    for (const MeshVertex& vertex : vertices)
        squared = std::max(squared, (vertex.position - centre).LengthSquared());
    return std::sqrt(squared);
}

}  // namespace

// With setCentre false the old centre stays and the radius is measured around it, so the sphere
// still holds all vertices. Clearing boxValid makes the next TransformBox work out the world box
// again.
void Mesh::ComputeBounds(bool setCentre) {
    BoundingBox bounds;
    for (const MeshVertex& vertex : vertices) bounds.Grow(vertex.position);
    if (vertices.empty()) bounds.Grow({});  // a point: an empty box would have its corners far away
    box.SetFromMinMax(bounds.min, bounds.max);
    flags &= ~boxValid;
    if (setCentre) {
        localCentre = box.GetCentre();
        worldCentre = instance ? TransformPoint(localCentre, instance->worldMatrix) : localCentre;
    }
    radius = FarthestVertex(vertices, localCentre);
}

void Mesh::ComputeOrientedBounds(bool setCentre) {
    // Unlike ComputeBounds, this leaves the old box, centre and radius in place when there are no
    // vertices.
    if (vertices.empty()) return;
    std::vector<Vec3d> points;
    points.reserve(vertices.size());
    for (const MeshVertex& vertex : vertices) points.emplace_back(vertex.position);
    const OrientedBox oriented(points);
    // For each corner and each axis of the box: whether the corner is on the far side.
    static constexpr bool sides[8][3] = {{1, 0, 0}, {1, 0, 1}, {0, 0, 1}, {0, 0, 0},
                                         {1, 1, 0}, {1, 1, 1}, {0, 1, 1}, {0, 1, 0}};
    // The order of the corners matters, as ComputeBoxPlanes picks them by number: corners i and i
    // + 4 differ only along the second axis.
    for (int i = 0; i < 8; ++i)
        box.corners[i] = box.transformed[i] = oriented.Corner(sides[i][0], sides[i][1], sides[i][2]);
    box.ComputeMinMax();
    flags &= ~boxValid;
    if (setCentre) {
        localCentre = oriented.centre;
        worldCentre = instance ? TransformPoint(localCentre, instance->worldMatrix) : localCentre;
    }
    radius = FarthestVertex(vertices, localCentre);
}

MeshTriangle::Direction DominantDirection(const Vec3& n) {
    const float x = std::fabs(n.x), y = std::fabs(n.y), z = std::fabs(n.z);
    // Ties go to the later axis: (1, 1, 0) gives plusY and (1, 0, 1) gives plusZ. A zero normal
    // ends up as minusZ.
    if (x > y && x > z) return n.x > 0 ? MeshTriangle::plusX : MeshTriangle::minusX;
    if (x <= y && y > z) return n.y > 0 ? MeshTriangle::plusY : MeshTriangle::minusY;
    return n.z > 0 ? MeshTriangle::plusZ : MeshTriangle::minusZ;
}

void Mesh::ComputeTriangleBounds() {
    constexpr float third = 0.333f;
    for (size_t i = 0; i < triangles.size(); ++i) {
        MeshTriangle& triangle = triangles[i];
        Vec3 a, b, c;
        GetTriangle(int(i), a, b, c);
        // The weights come to 0.334, 0.333 and 0.333, slightly off the true centroid. The radius
        // is measured from this same point, so it still reaches the farthest corner.
        triangle.centre = a + (b - a) * third + (c - a) * third;
        float squared = 0;
        for (const Vec3& corner : {a, b, c})
            squared = std::max(squared, (corner - triangle.centre).LengthSquared());
        triangle.radius = std::sqrt(squared);
        triangle.direction = DominantDirection(planes[size_t(triangle.plane)].normal);
    }
}

void Mesh::ComputeBoxPlanes() {
    // Two edges of each face, as pairs of corners.
    static constexpr int edges[6][4] = {{0, 1, 1, 2}, {3, 2, 2, 6}, {7, 6, 6, 5},
                                        {4, 5, 5, 1}, {1, 5, 5, 6}, {4, 0, 0, 3}};
    for (int k = 0; k < 6; ++k) {
        const Vec3 *corners = box.corners, &a = corners[edges[k][0]];
        const Vec3 edge1 = (a - corners[edges[k][1]]).Normalized();
        const Vec3 edge2 = (corners[edges[k][2]] - corners[edges[k][3]]).Normalized();
        // Swapping the factors, or the corners of one pair in the table, would turn the normal
        // round.
        boxPlanes[k].normal = Cross(edge2, edge1).Normalized();
        // Makes the plane equation 0 at the corner: a normal of (0, 1, 0) through y = 3 gives d =
        // -3, and a point at y = 5 then yields 2.
        boxPlanes[k].d = -Dot(boxPlanes[k].normal, a);
    }
}

void Mesh::TransformBox(const Matrix44* matrix) {
    // A set boxValid wins over the argument: another matrix has no effect until the flag is
    // cleared.
    if (flags & boxValid) return;
    static const Matrix44 identity;
    box.Transform(matrix ? *matrix : instance ? instance->worldMatrix : identity);
    // A turned box has new extremes along the axes, so they are taken again after each transform.
    box.ComputeMinMax();
    flags |= boxValid;
}
