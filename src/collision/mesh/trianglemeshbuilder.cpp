#include "collision/mesh/trianglemeshbuilder.h"

#include <bit>
#include <limits>

#include "platform/largepages.h"

namespace {

constexpr int largestFanCount = 4;

uint32_t HashPoint(const Vec3d& point) {
    uint64_t hash = 0;
    for (int axis = 0; axis < 3; ++axis) {
        hash ^= std::bit_cast<uint64_t>(point[axis] + 0.0);  // -0 is the same place as 0
        hash ^= hash >> 32;
        hash *= 0x9E3779B97F4A7C15u;
    }
    return uint32_t(hash >> 32);
}

}  // namespace

// The triangles around a vertex, in groups that are each one consistently wound piece of surface.
struct TriangleMeshBuilder::Fans {
    uint32_t vertex = 0;
    int count = 0;
    IndexList triangles[largestFanCount];
    bool twoSided[largestFanCount] = {};  // another fan is the other side of the same sheet
};

// --- adding ---------------------------------------------------------------------------------------

template <class Point>
TriangleMeshBuilder::VertexSet<Point>::Place& TriangleMeshBuilder::VertexSet<Point>::FindPlace(
    const Vec3d& point, uint32_t hash) {
    for (size_t i = hash;; ++i) {
        Place& place = places[i & (places.size() - 1)];
        if (place.vertex == none || (place.hash == hash && vertices[place.vertex].position == point))
            return place;
    }
}

template <class Point>
void TriangleMeshBuilder::VertexSet<Point>::MakePlaces(size_t count) {
    const size_t size = std::bit_ceil(count + count / 3 + 4);
    platform::ReserveInLargePages(places, size);
    places.assign(size, {});
    for (uint32_t i = 0; i < vertices.size(); ++i) {
        const uint32_t hash = HashPoint(vertices[i].position);
        if (Place& place = FindPlace(vertices[i].position, hash); place.vertex == none) place = {i, hash};
    }
}

template <class Point>
uint32_t TriangleMeshBuilder::VertexSet<Point>::FindOrAdd(const Vec3d& point) {
    if (4 * vertices.size() >= 3 * places.size()) MakePlaces(2 * vertices.size());
    const uint32_t hash = HashPoint(point);
    Place& place = FindPlace(point, hash);
    if (place.vertex == none) place = {Add(point + Vec3d(0, 0, 0)), hash};
    return place.vertex;
}

template <class Point>
uint32_t TriangleMeshBuilder::VertexSet<Point>::Add(const Vec3d& point) {
    vertices.emplace_back(point);
    return uint32_t(vertices.size()) - 1;
}

template <class Point>
void TriangleMeshBuilder::VertexSet<Point>::Reserve(size_t count) {
    platform::ReserveInLargePages(vertices, count);
    MakePlaces(count);
}

void TriangleMeshBuilder::Reserve(size_t triangleCount) {
    platform::ReserveInLargePages(triangles, triangleCount);
    // A wide surface has half as many corners as triangles, and one and a half times as many edges. Its
    // border adds a few.
    const size_t border = triangleCount / 64;
    corners.Reserve(triangleCount / 2 + border);
    midpoints.Reserve(triangleCount * 3 / 2 + border);
}

void TriangleMeshBuilder::AddTriangle(const Vec3d& p0, const Vec3d& p1, const Vec3d& p2,
                                      const CollisionTriangleAttributes& attributes,
                                      const CollisionSource& source, int32_t triangleIndex, float thickness) {
    if (!p0.IsFinite() || !p1.IsFinite() || !p2.IsFinite()) return;
    if (p0 == p1 || p1 == p2 || p2 == p0) return;
    Triangle triangle;
    triangle.attributes = attributes;
    triangle.triangleIndex = triangleIndex;
    const Vec3d* const points[] = {&p0, &p1, &p2};
    for (int k = 0; k < 3; ++k) triangle.corners[k] = corners.FindOrAdd(*points[k]);

    for (const uint32_t other : corners.vertices[triangle.corners[0]].triangles) {
        Triangle& existing = triangles[other];
        const int k = CornerOf(existing, triangle.corners[0]);
        if (existing.corners[(k + 1) % 3] == triangle.corners[1] &&
            existing.corners[(k + 2) % 3] == triangle.corners[2]) {
            if (attributes.filterId < existing.attributes.filterId) existing.attributes = attributes;
            return;
        }
    }

    for (int k = 0; k < 3; ++k) {
        const uint32_t a = triangle.corners[k], b = triangle.corners[(k + 1) % 3];
        const uint32_t shared = FindEdgeMidpoint(a, b);
        triangle.midpoints[k] =
            shared != none
                ? shared
                : midpoints.FindOrAdd((corners.vertices[a].position + corners.vertices[b].position) * 0.5);
    }
    triangle.source = FindOrAddSource(source);
    const uint32_t index = uint32_t(triangles.size());
    triangles.push_back(triangle);
    for (const uint32_t corner : triangle.corners) {
        Vertex& vertex = corners.vertices[corner];
        vertex.triangles.push_back(index);
        vertex.thickness = std::max(vertex.thickness, thickness);
    }
}

int32_t TriangleMeshBuilder::FindOrAddSource(const CollisionSource& source) {
    // Triangles are added source by source, so the last source is nearly always the wanted one.
    for (size_t i = sources.size(); i-- > 0;) {
        const CollisionSource& s = sources[i];
        if (s.instance == source.instance && s.mesh == source.mesh && s.material == source.material)
            return int32_t(i);
    }
    sources.push_back(source);
    return int32_t(sources.size()) - 1;
}

uint32_t TriangleMeshBuilder::FindEdgeMidpoint(uint32_t a, uint32_t b) const {
    for (const uint32_t index : corners.vertices[a].triangles) {
        const Triangle& triangle = triangles[index];
        const int k = CornerOf(triangle, a);
        if (triangle.corners[(k + 1) % 3] == b) return triangle.midpoints[k];
        if (triangle.corners[(k + 2) % 3] == b) return triangle.midpoints[(k + 2) % 3];
    }
    return none;
}

// --- finishing ------------------------------------------------------------------------------------

// How a triangle belongs to a fan. 2: it is the back of one of the fan's, with the same corners wound the
// other way. 1: it shares an edge through the vertex with one, and both are wound alike. 0: neither.
int TriangleMeshBuilder::FanLink(uint32_t vertex, uint32_t triangle, const IndexList& fan) const {
    const Triangle& t = triangles[triangle];
    const int i = CornerOf(t, vertex);
    for (const uint32_t member : fan) {
        const Triangle& g = triangles[member];
        const int k = CornerOf(g, vertex);
        const int link = int(g.corners[(k + 1) % 3] == t.corners[(i + 2) % 3]) +
                         int(g.corners[(k + 2) % 3] == t.corners[(i + 1) % 3]);
        if (link != 0) return link;
    }
    return 0;
}

TriangleMeshBuilder::Fans TriangleMeshBuilder::FindFans(uint32_t vertex) const {
    Fans fans;
    fans.vertex = vertex;
    IndexList remaining = corners.vertices[vertex].triangles;
    while (!remaining.empty() && fans.count < largestFanCount) {
        IndexList& fan = fans.triangles[fans.count++];
        fan.push_back(remaining[0]);
        remaining.RemoveUnordered(remaining[0]);
        for (bool moved = true; moved;) {
            moved = false;
            for (size_t i = 0; i < remaining.size();) {
                const uint32_t triangle = remaining[i];
                if (FanLink(vertex, triangle, fan) != 1) {
                    ++i;
                    continue;
                }
                fan.push_back(triangle);
                remaining.RemoveUnordered(triangle);
                moved = true;
            }
        }
    }
    if (remaining.empty()) return fans;

    // There are more fans than can be told apart. The remaining triangles join the fan that faces most like
    // them.
    int nearest = 0;
    double best = -std::numeric_limits<double>::infinity();
    for (int f = 0; f < fans.count; ++f) {
        double low = 1, high = -1;
        for (const uint32_t member : fans.triangles[f])
            for (const uint32_t other : remaining) {
                const double agreement = Dot(TriangleNormal(triangles[member]).Normalized(),
                                             TriangleNormal(triangles[other]).Normalized());
                low = std::min(low, agreement);
                high = std::max(high, agreement);
            }
        if (low + high > best) best = low + high, nearest = f;
    }
    for (const uint32_t triangle : remaining) fans.triangles[nearest].push_back(triangle);
    return fans;
}

void TriangleMeshBuilder::PairSheets(Fans& fans) const {
    int partner[largestFanCount] = {-1, -1, -1, -1};
    const auto merge = [&](int from, int into) {
        if (from == into) return;
        IndexList& source = fans.triangles[from];
        for (const uint32_t triangle : source) fans.triangles[into].push_back(triangle);
        source.clear();
    };
    for (int a = 0; a < fans.count; ++a)
        for (int b = a + 1; b < fans.count; ++b) {
            const auto& other = fans.triangles[b];
            if (std::none_of(other.begin(), other.end(), [&](uint32_t triangle) {
                    return FanLink(fans.vertex, triangle, fans.triangles[a]) == 2;
                }))
                continue;
            if (partner[a] >= 0) {
                merge(b, partner[a]);
            } else if (partner[b] >= 0) {
                merge(a, partner[b]);
            } else {
                partner[a] = b, partner[b] = a;
                fans.twoSided[a] = fans.twoSided[b] = true;
            }
        }
}

// Hands a triangle over from one corner vertex to another at the same place.
void TriangleMeshBuilder::MoveTriangle(uint32_t index, uint32_t from, uint32_t to) {
    Triangle& triangle = triangles[index];
    const int k = CornerOf(triangle, from);
    triangle.corners[k] = to;
    corners.vertices[from].triangles.RemoveUnordered(index);
    for (const int edge : {k, (k + 2) % 3}) {
        const uint32_t other = triangle.corners[edge == k ? (k + 1) % 3 : edge];
        const uint32_t shared = FindEdgeMidpoint(to, other);
        triangle.midpoints[edge] =
            shared != none
                ? shared
                : midpoints.Add((corners.vertices[to].position + corners.vertices[other].position) * 0.5);
    }
    corners.vertices[to].triangles.push_back(index);
}

void TriangleMeshBuilder::SplitVertex(const Fans& fans) {
    uint32_t vertices[largestFanCount];
    for (int f = 0; f < fans.count; ++f) {
        vertices[f] = fans.vertex;
        if (f == 0 || fans.triangles[f].empty()) continue;
        const Vec3d position = corners.vertices[fans.vertex].position;
        vertices[f] = corners.Add(position);
        corners.vertices[vertices[f]].thickness = corners.vertices[fans.vertex].thickness;
        for (const uint32_t triangle : fans.triangles[f]) MoveTriangle(triangle, fans.vertex, vertices[f]);
    }
    for (int f = 0; f < fans.count; ++f) {
        if (fans.triangles[f].empty()) continue;
        Vertex& vertex = corners.vertices[vertices[f]];
        vertex.normal = ComputeNormal(vertices[f]);
        if (fans.twoSided[f]) vertex.position += vertex.normal * double(vertex.thickness);
    }
    for (int f = 0; f < fans.count; ++f)
        for (const uint32_t triangle : fans.triangles[f]) PlaceMidpoints(triangles[triangle]);
}

void TriangleMeshBuilder::Finish() {
    // All fans are found before the first vertex is split. Afterwards the two sides of a sheet no longer
    // share the corners that show them to be one sheet.
    std::vector<Fans> queue;
    for (uint32_t v = 0; v < corners.vertices.size(); ++v) {
        Fans fans = FindFans(v);
        if (fans.count < 2) continue;
        PairSheets(fans);
        queue.push_back(std::move(fans));
    }
    for (size_t i = queue.size(); i-- > 0;) SplitVertex(queue[i]);
    ComputeNormals();
}

void TriangleMeshBuilder::TakePositionsAsFinal() {
    for (Vertex& corner : corners.vertices) corner.finalPosition = corner.position;
    for (Midpoint& midpoint : midpoints.vertices) midpoint.finalHeight = midpoint.position.y;
}

Vec3d TriangleMeshBuilder::TriangleNormal(const Triangle& triangle) const {
    const Vec3d& origin = corners.vertices[triangle.corners[0]].position;
    return Cross(corners.vertices[triangle.corners[2]].position - origin,
                 corners.vertices[triangle.corners[1]].position - origin);
}

Vec3d TriangleMeshBuilder::ComputeNormal(uint32_t index) const {
    const Vertex& vertex = corners.vertices[index];
    // A little of the way out from the triangles is added, for corners where their normals cancel out.
    constexpr double outwardShare = 1.1920928955078125e-7;
    uint16_t group = CollisionTriangleAttributes::noFilter;
    for (const uint32_t t : vertex.triangles) group = std::min(group, triangles[t].attributes.filterId);

    Vec3d sum;
    for (const uint32_t t : vertex.triangles) {
        const Triangle& triangle = triangles[t];
        if (triangle.attributes.filterId != group) continue;
        const int k = CornerOf(triangle, index);
        const Vec3d a = midpoints.vertices[triangle.midpoints[k]].position - vertex.position;
        const Vec3d b = midpoints.vertices[triangle.midpoints[(k + 2) % 3]].position - vertex.position;
        const double weight = std::acos(std::clamp(Dot(a.Normalized(), b.Normalized()), -1.0, 1.0));
        const Vec3d centroid =
            (corners.vertices[triangle.corners[0]].position + corners.vertices[triangle.corners[1]].position +
             corners.vertices[triangle.corners[2]].position) /
            3.0;
        sum += weight * TriangleNormal(triangle).Normalized();
        sum += weight * outwardShare * (vertex.position - centroid).Normalized();
    }
    return sum.Normalized();
}

void TriangleMeshBuilder::ComputeNormals() {
    for (uint32_t i = 0; i < corners.vertices.size(); ++i) corners.vertices[i].normal = ComputeNormal(i);
}

void TriangleMeshBuilder::PlaceMidpoints(const Triangle& triangle) {
    for (int k = 0; k < 3; ++k)
        midpoints.vertices[triangle.midpoints[k]].position =
            (corners.vertices[triangle.corners[k]].position +
             corners.vertices[triangle.corners[(k + 1) % 3]].position) *
            0.5;
}
