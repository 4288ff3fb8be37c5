#include "collision/mesh/collisionmesh.h"

#include "collision/mesh/bytesum.h"
#include "collision/mesh/trianglemeshbuilder.h"
#include "platform/largepages.h"

namespace {

constexpr uint32_t noVertex = UINT32_MAX;
double SquaredLength(const Vec3d& a, const Vec3d& b) { return (a - b).LengthSquared(); }

}  // namespace

void CollisionTriangle::SetEdgeBulge(int edge, double height) {
    const double units = height / bulgeUnit;
    bulges[edge] = int8_t(std::nearbyint(std::clamp(units, -127.0, 127.0)));
}

void CollisionMesh::BuildFromBuilder(const TriangleMeshBuilder& builder) {
    Clear();
    sources = builder.Sources();
    std::vector<FloatBox> boxes;
    platform::ReserveInLargePages(boxes, builder.Triangles().size());
    for (const TriangleMeshBuilder::Triangle& triangle : builder.Triangles()) {
        FloatBox& box = boxes.emplace_back();
        for (const uint32_t corner : triangle.corners) box.Add(builder.Corners()[corner].position);
    }
    BoundingTree tree = BuildBoundingTree(boxes);
    nodes = std::move(tree.nodes);

    platform::ReserveInLargePages(triangles, tree.order.size());
    platform::ReserveInLargePages(vertices, builder.Corners().size());
    platform::ReserveInLargePages(
        adjacency, tree.order.size() * 3 - std::min(tree.order.size() * 3, builder.Corners().size()));
    std::vector<uint32_t> places(builder.Corners().size(), noVertex);
    for (const uint32_t index : tree.order) ConvertTriangle(builder, index, places);
    RefitBounds();
}

void CollisionMesh::ConvertTriangle(const TriangleMeshBuilder& builder, uint32_t index,
                                    std::vector<uint32_t>& places) {
    const TriangleMeshBuilder::Triangle& source = builder.Triangles()[index];
    const uint32_t self = uint32_t(triangles.size());
    CollisionTriangle triangle{};
    triangle.flags = source.attributes.flags;
    triangle.source = uint32_t(source.source);
    triangle.surface = source.attributes.surface;
    triangle.triangleIndex = uint32_t(source.triangleIndex);

    for (int k = 0; k < 3; ++k) {
        const TriangleMeshBuilder::Vertex& corner = builder.Corners()[source.corners[k]];
        const TriangleMeshBuilder::Vertex& next = builder.Corners()[source.corners[(k + 1) % 3]];
        const double midpoint = builder.Midpoints()[source.midpoints[k]].finalHeight;
        triangle.SetEdgeBulge(k, midpoint - (corner.finalPosition.y + next.finalPosition.y) * 0.5);

        const uint32_t cell = uint32_t(source.attributes.surfaceCells[k]);
        uint32_t& place = places[source.corners[k]];
        if (place == noVertex) {
            place = uint32_t(vertices.size());
            CollisionVertex vertex;
            vertex.surface = corner.finalPosition;
            vertex.inner = corner.finalPosition - corner.normal * double(corner.thickness);
            vertex.adjacencyStart = int32_t(adjacency.size()) - 1;
            vertex.surfaceCell = cell;
            vertices.push_back(vertex);
            adjacency.resize(adjacency.size() + corner.triangles.size() - 1);
        } else if (cell != CollisionVertex::noCell) {
            vertices[place].surfaceCell = cell;
        }
        AppendVertexTriangle(place, self);
        triangle.vertices[k] = place;
    }

    const double ab = SquaredLength(GetCorner(triangle, 0), GetCorner(triangle, 1));
    const double bc = SquaredLength(GetCorner(triangle, 1), GetCorner(triangle, 2));
    const double ca = SquaredLength(GetCorner(triangle, 2), GetCorner(triangle, 0));
    const int first = bc > ab && ca > ab ? 2 : bc > ca ? 1 : 0;
    std::rotate(triangle.vertices, triangle.vertices + first, triangle.vertices + 3);
    std::rotate(triangle.bulges, triangle.bulges + first, triangle.bulges + 3);
    triangles.push_back(triangle);
    AssignEdges(self);
}

void CollisionMesh::AppendVertexTriangle(uint32_t index, uint32_t triangle) {
    CollisionVertex& vertex = vertices[index];
    if (vertex.triangleCount == 0)
        vertex.firstTriangle = triangle;
    else
        adjacency[size_t(int64_t(vertex.adjacencyStart) + vertex.triangleCount)] = triangle;
    ++vertex.triangleCount;
}

void CollisionMesh::AssignEdges(uint32_t self) {
    CollisionTriangle& triangle = triangles[self];
    for (int k = 0; k < 3; ++k) {
        const uint32_t a = triangle.vertices[k], b = triangle.vertices[(k + 1) % 3];
        bool owned = false;
        for (uint32_t i = 0; i < vertices[a].triangleCount && !owned; ++i) {
            const uint32_t index = GetVertexTriangle(vertices[a], i);
            if (index == self) continue;
            const CollisionTriangle& other = triangles[index];
            for (int e = 0; e < 3 && !owned; ++e) {
                const uint32_t from = other.vertices[e], to = other.vertices[(e + 1) % 3];
                owned = (other.flags >> e & 1) && ((from == a && to == b) || (from == b && to == a));
            }
        }
        triangle.flags = uint8_t(owned ? triangle.flags & ~(1 << k) : triangle.flags | 1 << k);
    }
}

double CollisionMesh::GetBoundingRadius() const {
    double largest = 0;
    const auto add = [&](const auto& list) {
        for (const auto& vertex : list)
            largest = std::max({largest, vertex.inner.LengthSquared(), vertex.surface.LengthSquared()});
    };
    if (localVertices.empty())
        add(vertices);
    else
        add(localVertices);
    return std::sqrt(largest);
}

uint32_t CollisionMesh::ComputeContentChecksum() {
    ByteSum sum(0x9E3779B1);
    for (const CollisionSource& source : sources)
        for (const std::string* name : {&source.instanceName, &source.meshName, &source.materialName})
            sum.Add(*name);
    sum.Add(triangles.data(), triangles.size() * sizeof(CollisionTriangle));
    sum.Add(vertices.data(), vertices.size() * sizeof(CollisionVertex));
    sum.Add(surfaceOffsets.data(), surfaceOffsets.size() * sizeof(float));
    return contentChecksum = sum.Get();
}
