#include "collision/mesh/collisionmesh.h"

#include "collision/mesh/bytesum.h"
#include "collision/mesh/trianglemeshbuilder.h"
#include "platform/largepages.h"

namespace {

constexpr uint32_t noVertex = UINT32_MAX;
constexpr int leafVertexShift = 8;  // a moving mesh's leaf has its vertex count in these bits of its word
constexpr uint32_t leafVertexMask = 0xFF;

// The leaf's vertices, each once.
template <class Visit>
void VisitLeafVertices(const CollisionMesh& mesh, const CollisionNode& leaf, Visit visit) {
    uint32_t seen[9];
    int count = 0;
    for (uint32_t t = 0; t < leaf.LeafCount(); ++t)
        for (const uint32_t vertex : mesh.triangles[leaf.link + t].vertices)
            if (std::find(seen, seen + count, vertex) == seen + count) visit(seen[count++] = vertex);
}

double SquaredLength(const Vec3d& a, const Vec3d& b) { return (a - b).LengthSquared(); }

}  // namespace

void CollisionTriangle::SetEdgeBulge(int edge, double height) {
    const double units = height / bulgeUnit;
    bulges[edge] = int8_t(std::nearbyint(std::clamp(units, -127.0, 127.0)));
}

// --- building -------------------------------------------------------------------------------------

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

// --- moving ---------------------------------------------------------------------------------------

void CollisionMesh::MakeLocalCopy() {
    localVertices.resize(vertices.size());
    for (size_t i = 0; i < vertices.size(); ++i) localVertices[i] = {vertices[i].inner, vertices[i].surface};
    surfaceOffsets.clear();
    leafVertices.clear();
    for (size_t i = nodes.size(); i-- > 0;) {
        if (nodes[i].LeafCount() == 0) continue;
        const size_t start = leafVertices.size();
        VisitLeafVertices(*this, nodes[i], [&](uint32_t vertex) { leafVertices.push_back(vertex); });
        nodes[i].word = nodes[i].LeafCount() | uint32_t(leafVertices.size() - start) << leafVertexShift;
    }
}

void CollisionMesh::UpdateWorldVertices() {
    for (size_t i = 0; i < localVertices.size(); ++i)
        vertices[i].surface = orientation * localVertices[i].surface + position;
}
void CollisionMesh::UpdateWorldInnerVertices() {
    for (size_t i = 0; i < localVertices.size(); ++i)
        vertices[i].inner = orientation * localVertices[i].inner + position;
}

namespace {

// A box whose axes the processor works on at once: every shape of every car is refitted in every pass.
struct WideBox {
    using Lanes = float __attribute__((vector_size(16)));
    Lanes min = Lanes{} + FloatBox::largest, max = Lanes{} - FloatBox::largest;

    void Add(const WideBox& other) {
        min = other.min < min ? other.min : min;
        max = other.max > max ? other.max : max;
    }
    void Add(const Vec3d& point) {
        const Lanes lanes{float(point.x), float(point.y), float(point.z), 0};
        Add(WideBox{lanes, lanes});
    }
};

void RefitMoving(CollisionMesh& mesh) {
    // Vertices are shared by several leaves: their boxes are made once.
    static thread_local std::vector<WideBox> boxes;
    boxes.resize(std::max(boxes.size(), mesh.vertices.size() + mesh.nodes.size()));
    WideBox *const vertexBoxes = boxes.data(), *const nodeBoxes = vertexBoxes + mesh.vertices.size();
    for (size_t i = 0; i < mesh.vertices.size(); ++i) {
        WideBox box;
        box.Add(mesh.vertices[i].inner);
        box.Add(mesh.vertices[i].surface);
        vertexBoxes[i] = box;
    }
    const uint32_t* vertex = mesh.leafVertices.data();  // the leaves' lists run the same way
    for (size_t i = mesh.nodes.size(); i-- > 0;) {
        CollisionNode& node = mesh.nodes[i];
        WideBox box;
        if (node.LeafCount() > 0) {
            for (uint32_t count = node.word >> leafVertexShift & leafVertexMask; count > 0; --count)
                box.Add(vertexBoxes[*vertex++]);
        } else {
            box = nodeBoxes[i + 1];
            box.Add(nodeBoxes[node.link]);
        }
        nodeBoxes[i] = box;
        node.box = {{box.min[0], box.min[1], box.min[2]}, {box.max[0], box.max[1], box.max[2]}};
        if (node.LeafCount() == 0) node.StoreVolume();
    }
}

}  // namespace

void CollisionMesh::RefitBounds() {
    if (!localVertices.empty()) return RefitMoving(*this);
    RefitTree(nodes, [&](CollisionNode& leaf) {
        VisitLeafVertices(*this, leaf, [&](uint32_t vertex) {
            leaf.box.Add(vertices[vertex].inner);
            leaf.box.Add(vertices[vertex].surface);
        });
    });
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
