// Which elements of the tread touch the ground, and on which plane. Each has a probe, a line from inside the
// tyre out through its tip; the ground is a small grid of heights under the tyre, and the walls beside it.
#include "collision/mesh/collisionmesh.h"
#include "tyre/rigidring/rigidringtire.h"
#include "world/terrainmaterial.h"

namespace {

// The ground's heights at points that are fixed in the world, so that the ground does not change as the tyre
// moves over it.
struct GroundGrid {
    static constexpr int size = 7;
    static constexpr double noGround = -1e17;

    double spacing, inverseSpacing;
    std::array<Vec3d, size * size> samples;
    std::array<const CollisionTriangle*, size * size> surfaces{};
    double lowest = HUGE_VAL, highest = noGround;

    static size_t At(int i, int j) { return size_t(i * size + j); }

    GroundGrid(const CollisionMesh* mesh, const Vec3d& centre, double cellSize, TriangleList& walls)
        : spacing(cellSize), inverseSpacing(1 / cellSize) {
        const auto snap = [&](double v) { return spacing * std::nearbyint(v * inverseSpacing - size / 2); };
        const Vec3d corner(snap(centre.x), centre.y, snap(centre.z));
        const double height = !mesh && centre.y > 0 ? 0 : noGround;
        for (int i = 0; i < size; ++i)
            for (int j = 0; j < size; ++j)
                samples[At(i, j)] = {corner.x + i * spacing, height, corner.z + j * spacing};
        walls.clear();
        if (mesh) mesh->SampleHeightGrid(corner, size, spacing, samples.data(), surfaces.data(), walls);
        for (size_t i = 0; i < samples.size(); ++i) {
            Vec3d& sample = samples[i];
            if (surfaces[i])
                sample.y +=
                    SampleSurfaceNoise(sample.x, sample.z, RoadPatch::FindTerrain(surfaces[i]->surface));
            lowest = std::min(lowest, sample.y), highest = std::max(highest, sample.y);
        }
    }

    // The first and the last cell that a stretch of x or z reaches into.
    std::pair<int, int> CellsBetween(double a, double b, int axis) const {
        const auto cell = [&](double v) {
            const double place = (v - samples[0][axis]) * inverseSpacing;
            return place > 0 ? int(std::min(place, size - 2.0)) : 0;
        };
        return {cell(std::min(a, b)), cell(std::max(a, b))};
    }

    using Corners = std::array<size_t, 3>;
    // Cuts a cell into two triangles; where two surfaces meet in it, along their border.
    std::array<Corners, 2> SplitCell(int i, int j) const {
        const size_t first = At(i, j), right = At(i + 1, j), ahead = At(i, j + 1), last = At(i + 1, j + 1);
        if (surfaces[ahead] == surfaces[right]) return {{{ahead, first, right}, {ahead, right, last}}};
        return {{{first, right, last}, {first, last, ahead}}};
    }
};

}  // namespace

class RigidRingTire::ContactSearch {
  public:
    ContactSearch(RigidRingTire& of, const CollisionMesh* ground, const pTavik::pmRigidBody& ring,
                  double spread)
        : tire(of), mesh(ground), centre(ring.position), axle(ring.orientation.Column(0)) {
        const Vec3d up = ring.orientation.Column(1), back = ring.orientation.Column(2);
        for (size_t a = 0; a < ringAngles; ++a)
            radials[a] = up * ringAngleTable[a].sine + back * ringAngleTable[a].cosine;
        const double length = tire.parameters.bristleLength;
        for (size_t k = 0; k < treadStrips; ++k) {
            const Strip strip = tire.GetStrip(k);
            roots[k] = {strip.x - length * strip.normalX, strip.y - length * strip.normalY};
            tips[k] = {strip.x * spread, strip.y * spread};
            for (const ProfilePosition& end : {roots[k], tips[k]})
                reach = std::max(reach, std::sqrt(end.x * end.x + end.y * end.y));
        }
    }

    void Run() {
        constexpr double cellSize = 0.4;  // of the radius
        const GroundGrid grid(mesh, centre, cellSize * tire.parameters.maxRadiusWithExtension, tire.walls);
        for (size_t k = 0; k < treadStrips; ++k) {
            const double middle = centre.y + axle.y * tips[k].x;
            for (size_t a = 0; a < ringAngles; ++a)
                if (middle + radials[a].y * tips[k].y <= grid.highest) ProbeGround(a, k, grid);
        }
        ProbeWalls();
    }

  private:
    RigidRingTire& tire;
    const CollisionMesh* mesh;
    Vec3d centre, axle;
    std::array<Vec3d, ringAngles> radials;
    std::array<ProfilePosition, treadStrips> roots, tips;
    double reach = 0;  // m from the centre to the farthest end of a probe

    Segment GetProbe(size_t angle, size_t strip) const {
        const auto place = [&](const ProfilePosition& p) {
            return centre + axle * p.x + radials[angle] * p.y;
        };
        return {place(roots[strip]), place(tips[strip])};
    }

    // Takes a contact that was found for an element, and lists that element among the tyre's contacts. An
    // element keeps only its deepest contact: true when it is this one.
    bool Offer(size_t index, double depth, const Vec3d& point, const Vec3d& normal) {
        TreadElement& element = tire.elements[index];
        if (!element.listed) {
            element.listed = true;
            element.penetration = TreadElement::notFound;
            tire.contacts.push_back(uint16_t(index));
        }
        if (!(depth > element.penetration)) return false;
        element.penetration = depth;
        element.normal = normal;
        element.planeOffset = Dot(normal, point);
        return true;
    }

    // Looks for the ground along a probe. Only the piece of the probe between the grid's lowest and highest
    // point can meet the ground, and that mostly lies in one cell.
    void ProbeGround(size_t angle, size_t strip, const GroundGrid& grid) {
        const Segment probe = GetProbe(angle, strip);
        Vec3d top = probe.start, bottom = probe.end;
        if (const Vec3d way = probe.end - probe.start; way.y < 0) {
            if (top.y > grid.highest) top += way * ((grid.highest - top.y) / way.y);
            if (bottom.y < grid.lowest) bottom += way * ((grid.lowest - bottom.y) / way.y);
        }
        const auto [firstI, lastI] = grid.CellsBetween(top.x, bottom.x, 0);
        const auto [firstJ, lastJ] = grid.CellsBetween(top.z, bottom.z, 2);
        for (int i = firstI; i <= lastI; ++i)
            for (int j = firstJ; j <= lastJ; ++j)
                for (const GroundGrid::Corners& corners : grid.SplitCell(i, j))
                    ProbeTriangle(angle * treadStrips + strip, probe, grid, corners);
    }

    void ProbeTriangle(size_t index, const Segment& probe, const GroundGrid& grid,
                       const GroundGrid::Corners& corners) {
        const Vec3d& base = grid.samples[corners[0]];
        const Vec3d second = grid.samples[corners[1]] - base, third = grid.samples[corners[2]] - base;
        const Vec3d up = Cross(third, second);
        const double above = Dot(up, probe.start - base), below = Dot(up, base - probe.end);
        if (!(above >= 0 && below >= 0 && above + below > 0)) return;
        const Vec3d point = probe.start + (probe.end - probe.start) * (above / (above + below));

        // Whether the point lies in the triangle, seen from above. The margin keeps rounding from opening a
        // gap between two triangles.
        const Vec3d way = point - base;
        const double toSecond = way.x * third.z - way.z * third.x,
                     toThird = second.x * way.z - second.z * way.x;
        const double margin = 1e-9 * up.y;
        if (toSecond < -margin || toThird < -margin || toSecond + toThird > up.y + margin) return;

        const Vec3d normal = up * (1 / up.Length());
        if (Offer(index, Dot(normal, point - probe.end), point, normal))
            tire.elements[index].road.Set(mesh, NearestSurface(grid, corners, point));
    }

    const CollisionTriangle* NearestSurface(const GroundGrid& grid, const GroundGrid::Corners& corners,
                                            const Vec3d& point) const {
        const CollisionTriangle* nearest = grid.surfaces[corners[0]];
        for (const size_t corner : {corners[1], corners[2]}) {
            const CollisionTriangle* const other = grid.surfaces[corner];
            if (!other || other == nearest) continue;
            if (!nearest || mesh->HorizontalDistanceOutside(*other, point) <
                                mesh->HorizontalDistanceOutside(*nearest, point))
                nearest = other;
        }
        return nearest;
    }

    bool IsInReach(const CollisionTriangle& wall) const {
        const Vec3d a = mesh->GetCorner(wall, 0) - centre, b = mesh->GetCorner(wall, 1) - centre,
                    c = mesh->GetCorner(wall, 2) - centre;
        for (int axis = 0; axis < 3; ++axis)
            if (std::min({a[axis], b[axis], c[axis]}) > reach ||
                std::max({a[axis], b[axis], c[axis]}) < -reach)
                return false;
        return std::abs(Dot(Cross(b - a, c - a).Normalized(), a)) <= reach;
    }

    // The tree of probes is moved only when a wall is near, which is rare.
    void ProbeWalls() {
        std::erase_if(tire.walls, [&](const CollisionTriangle* wall) { return !IsInReach(*wall); });
        if (tire.walls.empty()) return;
        SegmentTree& probes = tire.probes;
        for (size_t i = 0; i < nodeCount; ++i)
            probes.segments[probes.toTree[i]] = GetProbe(i / treadStrips, i % treadStrips);
        probes.RefitBounds();
        for (const CollisionTriangle* const wall : tire.walls) {
            tire.hits.clear();
            probes.IntersectTriangle(mesh->GetCorner(*wall, 0), mesh->GetCorner(*wall, 1),
                                     mesh->GetCorner(*wall, 2), tire.hits);
            for (const SegmentHit& hit : tire.hits)
                if (Offer(hit.segment, hit.depth, hit.point, hit.normal))
                    tire.elements[hit.segment].road.Set(mesh, wall);
        }
    }
};

// `lookAhead`: s after this step for which the contacts still have to serve.
void RigidRingTire::FindContacts(const CollisionMesh* ground, double lookAhead, double spin) {
    // An element stays listed, on its old plane, until two searches have missed it.
    std::erase_if(contacts, [&](uint16_t index) {
        TreadElement& element = elements[index];
        element.listed = element.penetration > 0;
        element.penetration = TreadElement::notFound;
        return !element.listed;
    });
    pTavik::pmRigidBody coming = ring;
    coming.IntegratePosition(lookAhead);
    if (!coming.position.IsFinite()) return;
    // Longer probes also find the elements that will roll through the contact patch within `lookAhead`.
    const double spread = 1 / std::max(std::cos((spin + 10) * lookAhead / 2), 0.5);
    ContactSearch(*this, ground, coming, spread).Run();
}
