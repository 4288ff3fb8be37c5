#include "collision/mesh/heightgrid.h"

#include <limits>

#include "collision/mesh/collisionmesh.h"

namespace {

double GetSurfaceOffset(const CollisionMesh& mesh, uint8_t surface) {
    return surface < mesh.surfaceOffsets.size() ? double(mesh.surfaceOffsets[surface]) : 0;
}

// The nearest ground in height that is less than `range` above the point.
struct NearestGround {
    const CollisionMesh& mesh;
    const Vec3d& point;
    double range;
    double best = std::numeric_limits<double>::max();
    GroundHit hit;

    void Test(const GroundTriangle& ground) {
        if (!ground.Contains(point.x, point.z)) return;
        const double height = ground.GetHeight(point.x, point.z) - GetSurfaceOffset(mesh, ground.surface);
        const double above = height - point.y;
        if (!(above < range) || !(std::fabs(above) < best)) return;
        best = std::fabs(above);
        hit.triangle = &mesh.triangles[ground.triangle];
        hit.height = height;
        hit.normal = {ground.slopeX, 1, ground.slopeZ};
    }
    GroundHit GetResult() {
        if (hit) hit.normal = Vec3d(-hit.normal.x, 1, -hit.normal.z).Normalized();
        return hit;
    }
};

}  // namespace

// --- the height of one triangle -------------------------------------------------------------------

bool GroundTriangle::Set(const CollisionMesh& mesh, uint32_t index) {
    const CollisionTriangle& source = mesh.triangles[index];
    const Vec3d &v0 = mesh.GetCorner(source, 0), &v1 = mesh.GetCorner(source, 1),
                &v2 = mesh.GetCorner(source, 2);
    const Vec3d normal = Cross(v2 - v0, v1 - v0);
    if (!(normal.y > 0)) return false;
    x0 = v0.x, z0 = v0.z, x1 = v1.x, z1 = v1.z, x2 = v2.x, z2 = v2.z;
    y0 = v0.y, slopeX = -normal.x / normal.y, slopeZ = -normal.z / normal.y;
    triangle = index;
    std::copy_n(source.bulges, 3, bulges);
    surface = uint8_t(source.surface);
    return true;
}

double GroundTriangle::GetHeight(double x, double z) const {
    const double dx = x - x0, dz = z - z0;
    const double plane = y0 + slopeX * dx + slopeZ * dz;
    if ((bulges[0] | bulges[1] | bulges[2]) == 0) return plane;
    const double area = (z0 - z2) * (x0 - x1) - (x2 - x0) * (z1 - z0);
    const double w2 = ((x1 - x) * dz - (z1 - z) * dx) / area;
    const double w1 = ((z2 - z) * dx - (x2 - x) * dz) / area;
    const double w0 = 1 - w1 - w2;
    constexpr double justOver1 = 1.000001;  // the weights reach 1 in the corners
    return plane + 2 * CollisionTriangle::bulgeUnit *
                       (w0 * w1 * bulges[0] / (justOver1 - w2) + w1 * w2 * bulges[1] / (justOver1 - w0) +
                        w0 * w2 * bulges[2] / (justOver1 - w1));
}

// --- the grid -------------------------------------------------------------------------------------

HeightGrid::CellRange HeightGrid::GetCells(const GroundTriangle& t) const {
    const auto [lowX, highX] = std::minmax({t.x0, t.x1, t.x2});
    const auto [lowZ, highZ] = std::minmax({t.z0, t.z1, t.z2});
    // By the same sums as a point's cell, so that rounding cannot part them.
    return {std::min(int((lowX - minX) * invCellWidthX), columns - 1),
            std::min(int((highX - minX) * invCellWidthX), columns - 1),
            std::min(int((lowZ - minZ) * invCellWidthZ), rows - 1),
            std::min(int((highZ - minZ) * invCellWidthZ), rows - 1)};
}

// False when an edge has the whole cell, with a margin, on its outside.
bool HeightGrid::MayTouch(const GroundTriangle& t, int column, int row) const {
    constexpr double margin = 0.001;  // cells
    const double x[] = {minX + (column - margin) / invCellWidthX,
                        minX + (column + 1 + margin) / invCellWidthX};
    const double z[] = {minZ + (row - margin) / invCellWidthZ, minZ + (row + 1 + margin) / invCellWidthZ};
    const double corners[][2] = {{t.x0, t.z0}, {t.x1, t.z1}, {t.x2, t.z2}};
    for (int k = 0; k < 3; ++k) {
        const double* const a = corners[k];
        const double* const b = corners[(k + 1) % 3];
        bool outside = true;
        for (int i = 0; i < 4; ++i)
            outside &= (z[i / 2] - a[1]) * (a[0] - b[0]) + (x[i % 2] - a[0]) * (b[1] - a[1]) > 0;
        if (outside) return false;
    }
    return true;
}

void HeightGrid::SetSize(double cellWidth, double sizeX, double sizeZ) {
    constexpr int longestSide = 2048;
    columns = int(std::clamp(std::ceil(sizeX / cellWidth), 1.0, double(longestSide)));
    rows = int(std::clamp(std::ceil(sizeZ / cellWidth), 1.0, double(longestSide)));
    constexpr double smallestSize = 1e-6;  // m, of ground without extent
    invCellWidthX = columns / std::max(sizeX, smallestSize);
    invCellWidthZ = rows / std::max(sizeZ, smallestSize);
}

void HeightGrid::Build(const CollisionMesh& m) {
    *this = HeightGrid();
    mesh = &m;
    double maxX = -std::numeric_limits<double>::max(), maxZ = maxX;
    minX = minZ = std::numeric_limits<double>::max();
    GroundTriangle ground;
    for (uint32_t i = 0; i < m.triangles.size(); ++i) {
        if (!m.triangles[i].IsGround() || !ground.Set(m, i)) continue;
        triangles.push_back(ground);
        minX = std::min({minX, ground.x0, ground.x1, ground.x2});
        maxX = std::max({maxX, ground.x0, ground.x1, ground.x2});
        minZ = std::min({minZ, ground.z0, ground.z1, ground.z2});
        maxZ = std::max({maxZ, ground.z0, ground.z1, ground.z2});
    }
    if (triangles.empty()) return;

    // Many cells for each triangle, as most triangles crowd on the road; but fewer where large triangles
    // would lie over very many.
    constexpr double cellsPerTriangle = 12;
    const double sizeX = maxX - minX, sizeZ = maxZ - minZ;
    const double entryLimit = 64.0 * double(triangles.size()) + 1e6;
    double cellWidth =
        std::sqrt(std::max(sizeX * sizeZ, 1e-12) / double(triangles.size()) / cellsPerTriangle);
    for (double entries = entryLimit + 1; entries > entryLimit; cellWidth *= 2) {
        SetSize(cellWidth, sizeX, sizeZ);
        entries = 0;
        for (const GroundTriangle& t : triangles) {
            const CellRange range = GetCells(t);
            entries +=
                double(range.lastColumn - range.firstColumn + 1) * (range.lastRow - range.firstRow + 1);
        }
        if (columns == 1 && rows == 1) break;
    }

    std::vector<std::vector<uint32_t>> lists(size_t(columns) * size_t(rows));
    for (uint32_t i = 0; i < triangles.size(); ++i) {
        const CellRange range = GetCells(triangles[i]);
        for (int c = range.firstColumn; c <= range.lastColumn; ++c)
            for (int r = range.firstRow; r <= range.lastRow; ++r)
                if (MayTouch(triangles[i], c, r)) lists[size_t(c) * size_t(rows) + size_t(r)].push_back(i);
    }
    cells.resize(lists.size());
    overflow.push_back(none);  // the end of every list that fits into its cell
    for (size_t c = 0; c < lists.size(); ++c) {
        const std::vector<uint32_t>& list = lists[c];
        const size_t inside = std::min<size_t>(list.size(), inlineCount);
        std::copy_n(list.begin(), inside, cells[c].items);
        if (list.size() <= inside) continue;
        cells[c].more = uint32_t(overflow.size());
        overflow.insert(overflow.end(), list.begin() + ptrdiff_t(inside), list.end());
        overflow.push_back(none);
    }
}

void CollisionMesh::BuildHeightGrid(HeightGrid& grid) const { grid.Build(*this); }

GroundHit CollisionMesh::QueryHeight(const Vec3d& point, double range) const {
    if (!heightGrid.IsFor(*this)) return {};
    NearestGround nearest{*this, point, range, std::numeric_limits<double>::max(), {}};
    heightGrid.VisitTriangles(point.x, point.z, [&](const GroundTriangle& t) { nearest.Test(t); });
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
            GroundTriangle ground;
            for (uint32_t t = leaf.link; t < leaf.link + leaf.LeafCount(); ++t)
                if (triangles[t].IsGround() && ground.Set(*this, t)) nearest.Test(ground);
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
        GroundTriangle ground;
        if (!ground.Set(*this, index)) return;
        const auto [minX, maxX] = std::minmax({ground.x0, ground.x1, ground.x2});
        const auto [minZ, maxZ] = std::minmax({ground.z0, ground.z1, ground.z2});
        const double offset = GetSurfaceOffset(*this, ground.surface);
        for (int i = 0; i < n; ++i) {
            if (samples[at(i, 0)].x < minX) continue;
            if (samples[at(i, 0)].x > maxX) break;
            for (int j = 0; j < n; ++j) {
                Vec3d& sample = samples[at(i, j)];
                if (sample.z < minZ || sample.z > maxZ || !ground.Contains(sample.x, sample.z)) continue;
                const double height = ground.GetHeight(sample.x, sample.z) - offset;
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
