// Contacts between two meshes: where a vertex of one has passed through a triangle of the other, or two edges
// through each other, somewhere between the inner and the surface layer of the shells.
#include "collision/mesh/contact.h"

#include <bit>

#include "collision/mesh/collisionmesh.h"

namespace {

using Contacts = std::vector<CollisionContact>;

constexpr double foldTolerance = 0.1;  // sine of the angle by which an edge may bend inwards

Vec3d Inner(const CollisionMesh& mesh, uint32_t vertex) { return mesh.vertices[vertex].inner; }
Vec3d Surface(const CollisionMesh& mesh, uint32_t vertex) { return mesh.vertices[vertex].surface; }
// The point between a vertex's inner point (share 0) and its surface point (share 1).
Vec3d Between(const CollisionMesh& mesh, uint32_t vertex, double share) {
    const CollisionVertex& v = mesh.vertices[vertex];
    return v.inner + (v.surface - v.inner) * share;
}
Vec3d Normal(const Vec3d& a, const Vec3d& b, const Vec3d& c) { return Cross(c - a, b - a); }

// --- a triangle's extent along its own normal -----------------------------------------------------

class TriangleSpan {
  public:
    void Update(const CollisionMesh& mesh, uint32_t index) {
        if (triangle == int64_t(index)) return;
        triangle = index;
        const auto& v = mesh.triangles[index].vertices;
        normal = Normal(Surface(mesh, v[0]), Surface(mesh, v[1]), Surface(mesh, v[2]));
        surfaceLevel = Dot(normal, Surface(mesh, v[0]));
        const double inner[] = {Dot(normal, Inner(mesh, v[0])), Dot(normal, Inner(mesh, v[1])),
                                Dot(normal, Inner(mesh, v[2]))};
        innerMin = std::min({inner[0], inner[1], inner[2]});
        innerMax = std::max({inner[0], inner[1], inner[2]});
    }

    // False when the other triangle's shell lies wholly above or wholly below this triangle, along its
    // normal.
    bool Overlaps(const CollisionMesh& mesh, uint32_t index) const {
        const auto& v = mesh.triangles[index].vertices;
        const auto surface = [&](int i) { return Dot(normal, Surface(mesh, v[i])); };
        const auto inner = [&](int i) { return Dot(normal, Inner(mesh, v[i])); };
        if (surface(0) < surfaceLevel)
            return surface(1) > surfaceLevel || surface(2) > surfaceLevel || inner(0) > innerMin ||
                   inner(1) > innerMin || inner(2) > innerMin;
        return surface(1) < surfaceLevel || surface(2) < surfaceLevel || inner(0) < innerMax ||
               inner(1) < innerMax || inner(2) < innerMax;
    }

  private:
    int64_t triangle = -1;
    Vec3d normal;
    double surfaceLevel = 0, innerMin = 0, innerMax = 0;
};

// Keeps the spans that were computed last, as the same triangle is met in several pairs of leaves in a row.
class SpanCache {
  public:
    const TriangleSpan& Get(const CollisionMesh& mesh, uint32_t triangle) {
        TriangleSpan& span = spans[triangle % size];
        span.Update(mesh, triangle);
        return span;
    }

  private:
    static constexpr uint32_t size = 7;
    TriangleSpan spans[size];
};

// --- a vertex against a triangle ------------------------------------------------------------------

void TestVertexTriangle(const CollisionMesh& triangleMesh, uint32_t t, const CollisionMesh& vertexMesh,
                        uint32_t u, bool swapped, Contacts& contacts) {
    const auto& c = triangleMesh.triangles[t].vertices;
    const Vec3d innerNormal =
        Normal(Inner(triangleMesh, c[0]), Inner(triangleMesh, c[1]), Inner(triangleMesh, c[2]));
    const double innerHeight = Dot(innerNormal, Inner(vertexMesh, u) - Inner(triangleMesh, c[0]));
    if (!(innerHeight > 0)) return;
    const Vec3d origin = Surface(triangleMesh, c[0]);
    const Vec3d surfaceNormal = Normal(origin, Surface(triangleMesh, c[1]), Surface(triangleMesh, c[2]));
    const double surfaceHeight = Dot(surfaceNormal, Surface(vertexMesh, u) - origin);
    const double length = surfaceNormal.Length();
    if (surfaceHeight > 0 || length == 0) return;

    // The share at which the vertex lies in the triangle's plane, when both shells are cut at the same share
    // of their thickness.
    const double share = innerHeight / (innerHeight - surfaceHeight);
    const Vec3d corners[] = {Between(triangleMesh, c[0], share), Between(triangleMesh, c[1], share),
                             Between(triangleMesh, c[2], share)};
    const Vec3d point = Between(vertexMesh, u, share);
    const Vec3d normal = Normal(corners[0], corners[1], corners[2]);
    for (int k = 0; k < 3; ++k) {
        const Vec3d side = Cross(normal, corners[(k + 1) % 3] - corners[k]);
        if (Dot(side, point - corners[k]) * Dot(side, corners[(k + 2) % 3] - corners[k]) < 0) return;
    }
    // The vertex must be the tip of its mesh there. When one of its neighbours lies deeper behind the plane,
    // this is no contact.
    const CollisionVertex& vertex = vertexMesh.vertices[u];
    for (uint32_t k = 0; k < vertex.triangleCount; ++k)
        for (const uint32_t w : vertexMesh.triangles[vertexMesh.GetVertexTriangle(vertex, k)].vertices) {
            if (w == u) continue;
            const Vec3d edge = Between(vertexMesh, w, share) - point;
            const double rise = Dot(edge, normal);
            if (rise <= 0 && rise <= -foldTolerance * edge.Length() * normal.Length()) return;
        }

    CollisionContact contact;
    contact.first = {&triangleMesh, ContactFeature::face, t, 0};
    contact.second = {&vertexMesh, ContactFeature::vertex, u, 0};
    contact.normal = surfaceNormal / length;
    contact.depth = -surfaceHeight / length;
    const Vec3d sunk = Surface(vertexMesh, u);
    const double rise = Dot(point - sunk, contact.normal), half = contact.depth * 0.5;
    const Vec3d place = rise <= half ? point : sunk + (point - sunk) * (half / rise);
    const Vec3d onSurface = place - contact.normal * Dot(place - origin, contact.normal);
    contact.firstPoint = triangleMesh.ToLocal(onSurface);
    contact.secondPoint = vertexMesh.ToLocal(onSurface - contact.normal * contact.depth);
    if (swapped) contact.Swap();
    contacts.push_back(contact);
}

// --- an edge against an edge ----------------------------------------------------------------------

struct Edge {
    const CollisionMesh& mesh;
    uint32_t v0, v1;

    Edge(const CollisionMesh& m, uint32_t triangle, int k)
        : mesh(m), v0(m.triangles[triangle].vertices[k]), v1(m.triangles[triangle].vertices[(k + 1) % 3]) {}
    FloatBox GetBox() const {
        FloatBox box;
        for (const uint32_t v : {v0, v1}) box.Add(Inner(mesh, v)), box.Add(Surface(mesh, v));
        return box;
    }
    Vec3d SurfaceVector() const { return Surface(mesh, v1) - Surface(mesh, v0); }
    ContactFeature GetFeature() const {
        return {&mesh, ContactFeature::edge, std::min(v0, v1), std::max(v0, v1)};
    }
    // Whether no triangle at this edge rises from it in the given direction, but for a small tolerance.
    bool IsConvex(const Vec3d& direction) const {
        const Vec3d along = SurfaceVector();
        const CollisionVertex& vertex = mesh.vertices[v0];
        for (uint32_t k = 0; k < vertex.triangleCount; ++k) {
            const auto& corners = mesh.triangles[mesh.GetVertexTriangle(vertex, k)].vertices;
            if (std::find(corners, corners + 3, v1) == corners + 3) continue;
            for (const uint32_t w : corners) {
                if (w == v0 || w == v1) continue;
                Vec3d aside = Surface(mesh, w) - Surface(mesh, v0);
                aside -= along * (Dot(aside, along) / along.LengthSquared());
                const double rise = Dot(aside, direction);
                if (rise >= 0 && rise >= foldTolerance * direction.Length() * aside.Length()) return false;
            }
        }
        return true;
    }
};

struct ClosestPoints {
    double a, b;       // place on each line: 0 at its first point, 1 at its second
    Vec3d difference;  // from b's point to a's
};

std::optional<ClosestPoints> FindClosest(const Vec3d& a0, const Vec3d& a1, const Vec3d& b0, const Vec3d& b1) {
    const Vec3d a = a1 - a0, b = b1 - b0, offset = a0 - b0;
    const double aa = Dot(a, a), ab = Dot(a, b), bb = Dot(b, b);
    const double determinant = aa * bb - ab * ab;
    if (determinant == 0) return std::nullopt;
    const double s = (ab * Dot(b, offset) - bb * Dot(a, offset)) / determinant;
    const double t = (aa * Dot(b, offset) - ab * Dot(a, offset)) / determinant;
    return ClosestPoints{s, t, offset + a * s - b * t};
}

// Whether the two edges, each from its inner to its surface line, are apart along the direction, which is
// perpendicular to both.
bool AreApart(const Edge& a, const Edge& b, const Vec3d& direction) {
    const auto getRange = [&](const Edge& edge) {
        return std::minmax({Dot(direction, Inner(edge.mesh, edge.v0)),
                            Dot(direction, Inner(edge.mesh, edge.v1)),
                            Dot(direction, Surface(edge.mesh, edge.v0))});
    };
    const auto rangeA = getRange(a), rangeB = getRange(b);
    return rangeA.second < rangeB.first || rangeB.second < rangeA.first;
}

void TestEdgeEdge(const Edge& a, const Edge& b, Contacts& contacts) {
    Vec3d across = Cross(a.SurfaceVector(), b.SurfaceVector());
    if (AreApart(a, b, across)) return;

    const auto inner =
        FindClosest(Inner(a.mesh, a.v0), Inner(a.mesh, a.v1), Inner(b.mesh, b.v0), Inner(b.mesh, b.v1));
    const auto surface = FindClosest(Surface(a.mesh, a.v0), Surface(a.mesh, a.v1), Surface(b.mesh, b.v0),
                                     Surface(b.mesh, b.v1));
    if (!inner || !surface) return;
    const Vec3d &in = inner->difference, &out = surface->difference;
    if (Dot(out, in) > 0) return;
    const double atSurface = Dot(out - in, out), atInner = Dot(out - in, in);
    if (atSurface * atInner >= 0) return;
    if (Dot(across, out) < 0) across = -across;

    const double share = atInner / (atInner - atSurface);
    const auto met = FindClosest(Between(a.mesh, a.v0, share), Between(a.mesh, a.v1, share),
                                 Between(b.mesh, b.v0, share), Between(b.mesh, b.v1, share));
    if (!met || !(met->a >= 0 && met->a <= 1 && met->b >= 0 && met->b <= 1)) return;
    if (!a.IsConvex(across) || !b.IsConvex(-across)) return;

    CollisionContact contact;
    contact.first = a.GetFeature();
    contact.second = b.GetFeature();
    contact.normal = across.Normalized();
    contact.depth = std::fabs(Dot(out, contact.normal));
    const Vec3d middle = (Surface(a.mesh, a.v0) + a.SurfaceVector() * met->a + Surface(b.mesh, b.v0) +
                          b.SurfaceVector() * met->b) *
                         0.5;
    contact.firstPoint = a.mesh.ToLocal(middle + contact.normal * (contact.depth * 0.5));
    contact.secondPoint = b.mesh.ToLocal(middle - contact.normal * (contact.depth * 0.5));
    contacts.push_back(contact);
}

// --- triangles and trees --------------------------------------------------------------------------

// Each vertex is tested by its first triangle and each edge by its owner, so that nothing is found twice.
void CollideTrianglePair(const CollisionMesh& first, uint32_t a, const CollisionMesh& second, uint32_t b,
                         Contacts& contacts) {
    const CollisionTriangle &triangleA = first.triangles[a], &triangleB = second.triangles[b];
    for (const uint32_t v : triangleB.vertices)
        if (second.vertices[v].firstTriangle == b) TestVertexTriangle(first, a, second, v, false, contacts);
    for (const uint32_t v : triangleA.vertices)
        if (first.vertices[v].firstTriangle == a) TestVertexTriangle(second, b, first, v, true, contacts);
    FloatBox boxesB[3];
    for (int k = 0; k < 3; ++k)
        if (triangleB.flags >> k & 1) boxesB[k] = Edge(second, b, k).GetBox();
    for (int i = 0; i < 3; ++i) {
        if (!(triangleA.flags >> i & 1)) continue;
        const Edge edge(first, a, i);
        const FloatBox box = edge.GetBox();
        for (int k = 0; k < 3; ++k)
            if (box.Overlaps(boxesB[k])) TestEdgeEdge(edge, Edge(second, b, k), contacts);
    }
}

float BoxVolume(const CollisionNode& inner) {
    return std::bit_cast<float>(inner.word & ~CollisionNode::leafCountMask);
}

}  // namespace

void CollisionMesh::CollectContacts(const CollisionMesh& first, const CollisionMesh& second,
                                    std::vector<CollisionContact>& contacts) {
    if (first.nodes.empty() || second.nodes.empty() || !first.nodes[0].box.Overlaps(second.nodes[0].box))
        return;
    SpanCache firstSpans, secondSpans;
    const auto collideLeaves = [&](const CollisionNode& leafA, const CollisionNode& leafB) {
        for (uint32_t a = leafA.link; a < leafA.link + leafA.LeafCount(); ++a)
            for (uint32_t b = leafB.link; b < leafB.link + leafB.LeafCount(); ++b)
                if (secondSpans.Get(second, b).Overlaps(first, a) &&
                    firstSpans.Get(first, a).Overlaps(second, b))
                    CollideTrianglePair(first, a, second, b, contacts);
    };

    struct NodePair {
        uint32_t a, b;
    } stack[2 * treeStackSize];
    int depth = 0;
    NodePair pair{0, 0};
    for (;;) {
        const CollisionNode &a = first.nodes[pair.a], &b = second.nodes[pair.b];
        if (a.box.Overlaps(b.box)) {
            const bool leafA = a.LeafCount() > 0, leafB = b.LeafCount() > 0;
            if (leafA && leafB) {
                collideLeaves(a, b);
            } else if (leafB || (!leafA && BoxVolume(a) > BoxVolume(b))) {
                stack[depth++] = {a.link, pair.b};
                ++pair.a;
                continue;
            } else {
                stack[depth++] = {pair.a, b.link};
                ++pair.b;
                continue;
            }
        }
        if (depth == 0) return;
        pair = stack[--depth];
    }
}
