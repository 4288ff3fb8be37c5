// Makes a mesh coarser by collapsing edges, those first that change its shape least.
#include <set>

#include "collision/mesh/trianglemeshbuilder.h"
#include "foundation/linear.h"

namespace {

// The sum of squared distances from planes, as a function of the point.
struct Quadric {
    double m[4][4] = {};

    void AddPlane(const Vec3d& normal, const Vec3d& point) {
        const double plane[] = {normal.x, normal.y, normal.z, -Dot(normal, point)};
        for (int i = 0; i < 4; ++i)
            for (int j = 0; j < 4; ++j) m[i][j] += plane[i] * plane[j];
    }
    Quadric& operator+=(const Quadric& other) {
        for (int i = 0; i < 4; ++i)
            for (int j = 0; j < 4; ++j) m[i][j] += other.m[i][j];
        return *this;
    }
    double At(const Vec3d& point) const {
        const double p[] = {point.x, point.y, point.z, 1};
        double sum = 0;
        for (int i = 0; i < 4; ++i)
            for (int j = 0; j < 4; ++j) sum += p[i] * m[i][j] * p[j];
        return sum;
    }
    std::optional<Vec3d> FindLowest() const {
        double rows[4][5] = {};
        for (int i = 0; i < 3; ++i) std::copy_n(m[i], 4, rows[i]);
        rows[3][3] = rows[3][4] = 1;
        if (SolveLinear4(rows) != 0) return std::nullopt;
        return Vec3d(rows[0][4], rows[1][4], rows[2][4]);
    }
};

struct CollapseCandidate {
    double cost = 0;
    Vec3d position;  // of the merged corner
    uint32_t endA = 0, endB = 0;
    bool present = false;
};

}  // namespace

class EdgeCollapser {
  public:
    explicit EdgeCollapser(TriangleMeshBuilder& b)
        : builder(b),
          quadrics(b.corners.vertices.size()),
          candidates(b.midpoints.vertices.size()),
          edgeTriangles(candidates.size()) {
        for (uint32_t t = 0; t < b.triangles.size(); ++t)
            for (const uint32_t midpoint : b.triangles[t].midpoints) edgeTriangles[midpoint].push_back(t);
        for (uint32_t i = 0; i < quadrics.size(); ++i)
            for (const uint32_t t : Corner(i).triangles)
                quadrics[i].AddPlane(builder.TriangleNormal(builder.triangles[t]).Normalized(),
                                     Corner(i).position);
        for (uint32_t i = 0; i < edgeTriangles.size(); ++i)
            if (edgeTriangles[i].size() == 1) HoldBorder(i);
        for (uint32_t i = 0; i < candidates.size(); ++i) UpdateCandidate(i);
    }

    void Run(uint32_t targetVertexCount, double maxError) {
        constexpr size_t fewestEdges = 11;  // with fewer, little would remain of the shape
        surplus = int64_t(quadrics.size()) - targetVertexCount;
        while (!queue.empty() &&
               (surplus >= 1 || (queue.size() >= fewestEdges && queue.begin()->first < maxError)))
            Collapse(queue.begin()->second);
    }

  private:
    using Triangle = TriangleMeshBuilder::Triangle;
    static constexpr uint32_t none = TriangleMeshBuilder::none;

    TriangleMeshBuilder::Vertex& Corner(uint32_t i) { return builder.corners.vertices[i]; }

    struct Edge {
        uint32_t a, b;  // corners, in the order in which the triangle has them
    };
    Edge FindEdge(const Triangle& triangle, uint32_t midpoint) const {
        const int k =
            int(std::find(triangle.midpoints, triangle.midpoints + 2, midpoint) - triangle.midpoints);
        return {triangle.corners[k], triangle.corners[(k + 1) % 3]};
    }

    // Adds the plane that stands upright on the triangle along its edge. Its large weight makes it costly to
    // move a border.
    void AddBorder(Quadric& quadric, const Triangle& triangle, const Edge& edge) {
        constexpr double weight = 10;
        const Vec3d &a = Corner(edge.a).position, &b = Corner(edge.b).position;
        quadric.AddPlane(Cross(b - a, builder.TriangleNormal(triangle)).Normalized() * weight, a);
    }

    // Adds the border's plane to both corners of an edge that has only one triangle. Otherwise collapsing the
    // edges that lead away from an opening would shrink the shape.
    void HoldBorder(uint32_t midpoint) {
        const Triangle& triangle = builder.triangles[edgeTriangles[midpoint][0]];
        const Edge edge = FindEdge(triangle, midpoint);
        for (const uint32_t corner : {edge.a, edge.b}) AddBorder(quadrics[corner], triangle, edge);
    }

    void DropCandidate(uint32_t midpoint) {
        if (candidates[midpoint].present) queue.erase({candidates[midpoint].cost, midpoint});
        candidates[midpoint].present = false;
    }

    void UpdateCandidate(uint32_t midpoint) {
        DropCandidate(midpoint);
        const IndexList& users = edgeTriangles[midpoint];
        if (users.empty()) return;
        const Triangle& triangle = builder.triangles[users[0]];
        const Edge edge = FindEdge(triangle, midpoint);
        CollapseCandidate& candidate = candidates[midpoint];
        candidate.endA = edge.a, candidate.endB = edge.b;
        const Vec3d &a = Corner(candidate.endA).position, &b = Corner(candidate.endB).position;
        Quadric quadric = quadrics[candidate.endA];
        quadric += quadrics[candidate.endB];
        if (users.size() == 1) AddBorder(quadric, triangle, edge);
        const Vec3d middle = (a + b) * 0.5;
        candidate.position = middle;
        candidate.cost = quadric.At(middle);
        const auto offer = [&](const Vec3d& point) {
            const double cost = quadric.At(point);
            if (cost < candidate.cost) candidate.cost = cost, candidate.position = point;
        };
        offer(a), offer(b);
        const std::optional<Vec3d> lowest = quadric.FindLowest();
        if (lowest && (*lowest - middle).LengthSquared() <= (a - middle).LengthSquared()) offer(*lowest);
        candidate.present = true;
        queue.insert({candidate.cost, midpoint});
    }

    void LeaveCorner(uint32_t corner, uint32_t triangle) {
        IndexList& users = Corner(corner).triangles;
        users.Remove(triangle);
        if (users.empty()) --surplus;
    }
    void LeaveMidpoint(uint32_t midpoint, uint32_t triangle) {
        IndexList& users = edgeTriangles[midpoint];
        users.Remove(triangle);
        if (users.empty()) DropCandidate(midpoint);
    }

    void RemoveTriangle(uint32_t index) {
        Triangle& triangle = builder.triangles[index];
        for (int k = 0; k < 3; ++k) {
            LeaveCorner(triangle.corners[k], index);
            LeaveMidpoint(triangle.midpoints[k], index);
            triangle.corners[k] = none;
        }
    }

    // Replaces the triangle's corner b by a.
    void Reattach(uint32_t index, uint32_t a, uint32_t b) {
        Triangle& triangle = builder.triangles[index];
        const int k = int(std::find(triangle.corners, triangle.corners + 2, b) - triangle.corners);
        for (const int edge : {k, (k + 2) % 3}) {
            const uint32_t other = triangle.corners[edge == k ? (k + 1) % 3 : edge];
            const uint32_t shared = builder.FindEdgeMidpoint(a, other), old = triangle.midpoints[edge];
            if (shared == none || shared == old) continue;
            triangle.midpoints[edge] = shared;
            edgeTriangles[shared].push_back(index);
            LeaveMidpoint(old, index);
        }
        triangle.corners[k] = a;
        if (Corner(a).triangles.empty()) ++surplus;
        Corner(a).triangles.push_back(index);
        LeaveCorner(b, index);
    }

    void Collapse(uint32_t midpoint) {
        const CollapseCandidate chosen = candidates[midpoint];
        const uint32_t a = chosen.endA, b = chosen.endB;
        quadrics[a] += quadrics[b];
        Corner(a).position = chosen.position;
        const IndexList around = Corner(b).triangles;
        for (const uint32_t index : around) {
            const auto& corners = builder.triangles[index].corners;
            if (std::find(corners, corners + 3, a) != corners + 3)
                RemoveTriangle(index);
            else
                Reattach(index, a, b);
        }
        UpdateCandidate(midpoint);  // no triangle has this edge any more, so it leaves the queue
        for (const uint32_t index : Corner(a).triangles) {
            const Triangle& triangle = builder.triangles[index];
            for (int k = 0; k < 3; ++k)
                if (triangle.corners[k] == a || triangle.corners[(k + 1) % 3] == a)
                    UpdateCandidate(triangle.midpoints[k]);
        }
    }

    TriangleMeshBuilder& builder;
    std::vector<Quadric> quadrics;
    std::vector<CollapseCandidate> candidates;  // by midpoint
    std::vector<IndexList> edgeTriangles;       // by midpoint
    std::set<std::pair<double, uint32_t>> queue;
    int64_t surplus = 0;  // corners above the target
};

void TriangleMeshBuilder::Simplify(uint32_t targetVertexCount, double maxError) {
    if (targetVertexCount >= corners.vertices.size() && !(maxError > 0)) return;
    EdgeCollapser(*this).Run(targetVertexCount, maxError);
    RemoveUnusedParts();
    for (const Triangle& triangle : triangles) PlaceMidpoints(triangle);
    TakePositionsAsFinal();
}

void TriangleMeshBuilder::RemoveUnusedParts() {
    std::erase_if(triangles, [](const Triangle& triangle) { return triangle.corners[0] == none; });
    const auto compact = [&](auto& set, uint32_t(Triangle::*vertices)[3]) {
        std::vector<uint32_t> places(set.vertices.size(), none);
        for (const Triangle& triangle : triangles)
            for (const uint32_t vertex : triangle.*vertices) places[vertex] = 0;
        uint32_t used = 0;
        for (size_t i = 0; i < places.size(); ++i) {
            if (places[i] == none) continue;
            if (used != i) set.vertices[used] = std::move(set.vertices[i]);
            places[i] = used++;
        }
        set.vertices.erase(set.vertices.begin() + used, set.vertices.end());
        set.ForgetPlaces();
        for (Triangle& triangle : triangles)
            for (uint32_t& vertex : triangle.*vertices) vertex = places[vertex];
    };
    compact(corners, &Triangle::corners);
    compact(midpoints, &Triangle::midpoints);
    for (Vertex& corner : corners.vertices) corner.triangles.clear();
    for (uint32_t t = 0; t < triangles.size(); ++t)
        for (const uint32_t corner : triangles[t].corners) corners.vertices[corner].triangles.push_back(t);
}
