// Moves a collision mesh with the car or the object that it belongs to, and fits its boxes anew.
#include "collision/mesh/collisionmesh.h"

namespace {

constexpr int leafVertexShift = 8;  // from this bit on, the word of a moving mesh's leaf has the vertex count
constexpr uint32_t leafVertexMask = 0xFF;

// Calls `visit` for each vertex of the leaf's triangles, once.
template <class Visit>
void VisitLeafVertices(const CollisionMesh& mesh, const CollisionNode& leaf, Visit visit) {
    uint32_t seen[9];
    int count = 0;
    for (uint32_t t = 0; t < leaf.LeafCount(); ++t)
        for (const uint32_t vertex : mesh.triangles[leaf.link + t].vertices)
            if (std::find(seen, seen + count, vertex) == seen + count) visit(seen[count++] = vertex);
}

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
    // A vertex may belong to several leaves, so its box is made once, beforehand.
    static thread_local std::vector<WideBox> boxes;
    boxes.resize(std::max(boxes.size(), mesh.vertices.size() + mesh.nodes.size()));
    WideBox *const vertexBoxes = boxes.data(), *const nodeBoxes = vertexBoxes + mesh.vertices.size();
    for (size_t i = 0; i < mesh.vertices.size(); ++i) {
        WideBox box;
        box.Add(mesh.vertices[i].inner);
        box.Add(mesh.vertices[i].surface);
        vertexBoxes[i] = box;
    }
    const uint32_t* vertex = mesh.leafVertices.data();  // it lists the last leaf first, as this loop does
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

void CollisionMesh::RefitBounds() {
    if (!localVertices.empty()) return RefitMoving(*this);
    RefitTree(nodes, [&](CollisionNode& leaf) {
        VisitLeafVertices(*this, leaf, [&](uint32_t vertex) {
            leaf.box.Add(vertices[vertex].inner);
            leaf.box.Add(vertices[vertex].surface);
        });
    });
}
