#include "collision/mesh/heightgrid.h"

#include <climits>
#include <limits>
#include <numeric>

#include "collision/mesh/collisionmesh.h"
#include "platform/largepages.h"

// A triangle seen from above.
struct GroundTriangle {
    const CollisionTriangle& source;
    const Vec3d &v0, &v1, &v2;

    GroundTriangle(const CollisionMesh& mesh, uint32_t index)
        : source(mesh.triangles[index]),
          v0(mesh.GetCorner(source, 0)),
          v1(mesh.GetCorner(source, 1)),
          v2(mesh.GetCorner(source, 2)) {}

    Vec3d GetNormal() const { return Cross(v2 - v0, v1 - v0); }  // not of unit length
    bool IsGround() const { return source.IsGround() && GetNormal().y > 0; }
    // Points on an edge are inside.
    bool Contains(double x, double z) const {
        const double dx = x - v0.x, dz = z - v0.z;
        // All three edges are always tested: the processor cannot predict which one rules the point out.
        return !((dz * (v0.x - v1.x) + dx * (v1.z - v0.z) > 0) |
                 (dz * (v2.x - v0.x) + dx * (v0.z - v2.z) > 0) |
                 ((z - v1.z) * (v1.x - v2.x) + (x - v1.x) * (v2.z - v1.z) > 0));
    }
};

namespace {

// The surface over a ground triangle: its plane, and what the edges' bulges add.
struct GroundSurface {
    const GroundTriangle& triangle;
    double slopeX, slopeZ, offset;

    GroundSurface(const CollisionMesh& mesh, const GroundTriangle& ground) : triangle(ground) {
        const Vec3d normal = ground.GetNormal();
        slopeX = -normal.x / normal.y, slopeZ = -normal.z / normal.y;
        const uint32_t surface = ground.source.surface;
        offset = surface < mesh.surfaceOffsets.size() ? double(mesh.surfaceOffsets[surface]) : 0;
    }

    double GetHeight(double x, double z) const {
        const auto& [source, v0, v1, v2] = triangle;
        const int8_t* const bulges = source.bulges;
        const double dx = x - v0.x, dz = z - v0.z;
        const double plane = v0.y + slopeX * dx + slopeZ * dz;
        if ((bulges[0] | bulges[1] | bulges[2]) == 0) return plane - offset;
        const double area = (v0.z - v2.z) * (v0.x - v1.x) - (v2.x - v0.x) * (v1.z - v0.z);
        const double w2 = ((v1.x - x) * dz - (v1.z - z) * dx) / area;
        const double w1 = ((v2.z - z) * dx - (v2.x - x) * dz) / area;
        const double w0 = 1 - w1 - w2;
        // Each weight reaches 1 in a corner, where `1 - weight` would lead to a division by zero.
        constexpr double justOver1 = 1.000001;
        const double bulge = w0 * w1 * bulges[0] / (justOver1 - w2) + w1 * w2 * bulges[1] / (justOver1 - w0) +
                             w0 * w2 * bulges[2] / (justOver1 - w1);
        return plane + 2 * CollisionTriangle::bulgeUnit * bulge - offset;
    }
};

// Finds the ground that is nearest to the point in height, and less than `range` above it.
struct NearestGround {
    const CollisionMesh& mesh;
    const Vec3d& point;
    double range;
    double best = std::numeric_limits<double>::max();
    GroundHit hit;

    void Test(const GroundTriangle& ground) {
        if (ground.Contains(point.x, point.z)) Offer(ground);
    }
    void Offer(const GroundTriangle& ground) {
        const GroundSurface surface(mesh, ground);
        const double height = surface.GetHeight(point.x, point.z), above = height - point.y;
        if (!(above < range) || !(std::fabs(above) < best)) return;
        best = std::fabs(above);
        hit = {&ground.source, height, {-surface.slopeX, 1, -surface.slopeZ}};
    }
    GroundHit GetResult() {
        if (hit) hit.normal = hit.normal.Normalized();
        return hit;
    }
};

}  // namespace

// --- the grid -------------------------------------------------------------------------------------

HeightGrid::TileRange HeightGrid::GetTiles(const GroundTriangle& t) const {
    const auto [lowX, highX] = std::minmax({t.v0.x, t.v1.x, t.v2.x});
    const auto [lowZ, highZ] = std::minmax({t.v0.z, t.v1.z, t.v2.z});
    // A query computes the tile of its point in the same way. So rounding never puts a point of the triangle
    // outside the triangle's tiles.
    return {std::min(int((lowX - minX) * tilesPerMetreX), columns - 1),
            std::min(int((highX - minX) * tilesPerMetreX), columns - 1),
            std::min(int((lowZ - minZ) * tilesPerMetreZ), rows - 1),
            std::min(int((highZ - minZ) * tilesPerMetreZ), rows - 1)};
}

// Appends the cells and tiles that the triangle may cover: all in its range but those that lie wholly outside
// one of its edges, by a margin.
void HeightGrid::AppendCells(const GroundTriangle& t, std::vector<CoveredCell>& cells) const {
    constexpr double margin = 0.004;  // tiles
    // The limit that an edge sets to the rows of the triangle's tiles: in each column it is `atOrigin` +
    // `perColumn` * column. With `last` it is the last row that counts, otherwise the first.
    struct Edge {
        double atOrigin, perColumn;
        bool last;
    };
    const auto makeEdge = [&](const Vec3d& a, const Vec3d& b) {
        const double perColumn = (b.z - a.z) / tilesPerMetreX, perRow = (a.x - b.x) / tilesPerMetreZ;
        if (perRow == 0) return Edge{HUGE_VAL, 0, true};  // the edge runs along z and limits no rows
        const auto innermost = [](double slope) { return slope * (slope > 0 ? -margin : 1 + margin); };
        const double outside = (minX - a.x) * (b.z - a.z) + (minZ - a.z) * (a.x - b.x) +
                               innermost(perColumn) + innermost(perRow);
        return Edge{-outside / perRow, -perColumn / perRow, perRow > 0};
    };
    const Edge edges[] = {makeEdge(t.v0, t.v1), makeEdge(t.v1, t.v2), makeEdge(t.v2, t.v0)};
    const TileRange range = GetTiles(t);

    struct Rows {
        int begin = INT_MAX / 2, end = 0;
    };
    const auto findRows = [&](int column) {
        double first = range.firstRow, last = range.lastRow;
        for (const Edge& edge : edges) {
            const double row = edge.atOrigin + edge.perColumn * column;
            edge.last ? last = std::min(last, row) : first = std::max(first, row);
        }
        if (column < range.firstColumn || column > range.lastColumn || first > last) return Rows();
        return Rows{int(first) + (int(first) < first), int(last) + 1};
    };
    for (int column = range.firstColumn / side; column <= range.lastColumn / side; ++column) {
        Rows strips[side], all;
        for (int k = 0; k < side; ++k) {
            strips[k] = findRows(column * side + k);
            all = {std::min(all.begin, strips[k].begin), std::max(all.end, strips[k].end)};
        }
        for (int row = all.begin / side; row * side < all.end; ++row) {
            const auto below = [&](int limit) { return (1 << std::clamp(limit - row * side, 0, side)) - 1; };
            int tiles = 0;
            for (int k = 0; k < side; ++k)
                tiles |= (below(strips[k].end) & ~below(strips[k].begin)) << k * side;
            cells.push_back({uint32_t(CellIndex(size_t(column), size_t(row))), uint16_t(tiles)});
        }
    }
}

void HeightGrid::SetSize(double cellWidth, double sizeX, double sizeZ) {
    constexpr int longestSide = 2048;  // cells
    columns = side * int(std::clamp(std::ceil(sizeX / cellWidth), 1.0, double(longestSide)));
    rows = side * int(std::clamp(std::ceil(sizeZ / cellWidth), 1.0, double(longestSide)));
    constexpr double smallestSize = 1e-6;  // m, used for ground without extent
    tilesPerMetreX = columns / std::max(sizeX, smallestSize);
    tilesPerMetreZ = rows / std::max(sizeZ, smallestSize);
}

// Chooses the width of the cells. There are several for each triangle, as most triangles crowd on the road,
// but fewer where large triangles would cover very many. Returns an upper limit for the number of entries.
size_t HeightGrid::ChooseSize(std::span<const uint32_t> ground) {
    double maxX = -std::numeric_limits<double>::max(), maxZ = maxX;
    minX = minZ = std::numeric_limits<double>::max();
    for (const uint32_t index : ground) {
        const GroundTriangle t(*mesh, index);
        minX = std::min({minX, t.v0.x, t.v1.x, t.v2.x});
        maxX = std::max({maxX, t.v0.x, t.v1.x, t.v2.x});
        minZ = std::min({minZ, t.v0.z, t.v1.z, t.v2.z});
        maxZ = std::max({maxZ, t.v0.z, t.v1.z, t.v2.z});
    }
    constexpr double cellsPerTriangle = 4, enoughCells = 150'000;
    const double count = double(ground.size()), sizeX = maxX - minX, sizeZ = maxZ - minZ;
    const double cells = std::min(cellsPerTriangle * count, std::max(enoughCells, count / 2));
    const size_t entryLimit = 64 * ground.size() + 1'000'000;
    for (double cellWidth = std::sqrt(std::max(sizeX * sizeZ, 1e-12) / cells);; cellWidth *= 2) {
        SetSize(cellWidth, sizeX, sizeZ);
        size_t most = 0;
        for (const uint32_t index : ground) {
            const TileRange range = GetTiles({*mesh, index});
            most += size_t(range.lastColumn / side - range.firstColumn / side + 1) *
                    size_t(range.lastRow / side - range.firstRow / side + 1);
        }
        if (most <= entryLimit || (columns == side && rows == side)) return most;
    }
}

void HeightGrid::Build(const CollisionMesh& m) {
    *this = HeightGrid();
    mesh = &m;
    std::vector<uint32_t> ground;
    for (uint32_t i = 0; i < m.triangles.size(); ++i)
        if (GroundTriangle(m, i).IsGround()) ground.push_back(i);
    if (ground.empty()) return;

    // First lists the covered cells, triangle by triangle, then sorts them into the cells' lists by counting.
    // Going from back to front keeps the order of the triangles.
    std::vector<CoveredCell> cells;
    std::vector<uint32_t> firstCells;
    platform::ReserveInLargePages(cells, ChooseSize(ground));
    for (const uint32_t index : ground) {
        firstCells.push_back(uint32_t(cells.size()));
        AppendCells({m, index}, cells);
    }
    starts.resize(CellIndex(size_t(columns / side), 0) + 1);
    for (const CoveredCell& covered : cells) ++starts[covered.cell];
    std::partial_sum(starts.begin(), starts.end(), starts.begin());
    platform::ReserveInLargePages(entries, cells.size());
    entries.resize(cells.size());
    for (size_t i = ground.size(), end = cells.size(); i-- > 0;)
        while (end > firstCells[i]) {
            const CoveredCell& covered = cells[--end];
            entries[--starts[covered.cell]] = {ground[i], covered.tiles};
        }
}

void CollisionMesh::BuildHeightGrid(HeightGrid& grid) const { grid.Build(*this); }

GroundHit CollisionMesh::QueryHeight(const Vec3d& point, double range) const {
    if (!heightGrid.IsFor(*this)) return {};
    NearestGround nearest{*this, point, range, std::numeric_limits<double>::max(), {}};
    heightGrid.VisitTriangles(point.x, point.z, [&](uint32_t index) { nearest.Test({*this, index}); });
    return nearest.GetResult();
}

GroundHit CollisionMesh::FindGround(const Vec3d& point, double range) const {
    NearestGround nearest{*this, point, range, std::numeric_limits<double>::max(), {}};
    const float x = float(point.x), z = float(point.z);
    VisitLeaves(
        nodes,
        [&](const FloatBox& box) {
            return box.min[0] <= x && x <= box.max[0] && box.min[2] <= z && z <= box.max[2];
        },
        [&](const CollisionNode& leaf) {
            for (uint32_t t = leaf.link; t < leaf.link + leaf.LeafCount(); ++t)
                if (const GroundTriangle ground(*this, t); ground.IsGround()) nearest.Test(ground);
        });
    return nearest.GetResult();
}

void CollisionMesh::SampleHeightGrid(const Vec3d& corner, int n, double spacing, Vec3d* samples,
                                     const CollisionTriangle** sampleTriangles, TriangleList& walls) const {
    const auto at = [n](int i, int j) { return size_t(i) * size_t(n) + size_t(j); };
    FloatBox square;
    square.Add(Vec3d(corner.x, -FloatBox::largest, corner.z));
    square.Add(Vec3d(corner.x + (n - 1) * spacing, FloatBox::largest, corner.z + (n - 1) * spacing));

    const auto testTriangle = [&](uint32_t index) {
        const GroundTriangle ground(*this, index);
        if (!ground.IsGround()) return;
        const auto [minX, maxX] = std::minmax({ground.v0.x, ground.v1.x, ground.v2.x});
        const auto [minZ, maxZ] = std::minmax({ground.v0.z, ground.v1.z, ground.v2.z});
        const GroundSurface surface(*this, ground);
        for (int i = 0; i < n; ++i) {
            if (samples[at(i, 0)].x < minX) continue;
            if (samples[at(i, 0)].x > maxX) break;
            for (int j = 0; j < n; ++j) {
                Vec3d& sample = samples[at(i, j)];
                if (sample.z < minZ || sample.z > maxZ || !ground.Contains(sample.x, sample.z)) continue;
                const double height = surface.GetHeight(sample.x, sample.z);
                if (!(height < corner.y) || (sampleTriangles[at(i, j)] && height <= sample.y)) continue;
                sample.y = height;
                sampleTriangles[at(i, j)] = &triangles[index];
            }
        }
    };
    VisitLeaves(
        nodes, [&](const FloatBox& box) { return box.Overlaps(square); },
        [&](const CollisionNode& leaf) {
            for (uint32_t t = 0; t < leaf.LeafCount(); ++t) {
                const CollisionTriangle& triangle = triangles[leaf.link + t];
                if (triangle.IsGround())
                    testTriangle(leaf.link + t);
                else if (!(triangle.flags &
                           (CollisionTriangleAttributes::hideable | CollisionTriangleAttributes::timingLine)))
                    walls.push_back(&triangle);
            }
        });
}
