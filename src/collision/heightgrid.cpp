#include "collision/heightgrid.h"

#include <bit>
#include <limits>

#include "collision/collisionmesh.h"

namespace {

constexpr int cellCount = HeightGrid::size * HeightGrid::size;
constexpr double smallestCell = 1e-3;  // m, for a mesh without extent
constexpr uint32_t nodeLimit = 1 << 24;

// The nearest cell's low bits. A point beside the grid comes to a cell on its other side, whose boxes then
// reject it; so does one that is no number.
int CellIndex(double place) {
    constexpr double roundsToInteger = 6755399441055744.0;  // 1.5 x 2^52
    return int(std::bit_cast<uint64_t>(place + roundsToInteger) & (HeightGrid::size - 1));
}

// --- the height of one triangle -------------------------------------------------------------------

// A triangle seen from above, with its upward normal: nothing that depends on the point.
struct GroundTriangle {
    const Vec3d &v0, &v1, &v2;
    Vec3d normal;

    GroundTriangle(const CollisionMesh& mesh, const CollisionTriangle& triangle)
        : v0(mesh.GetCorner(triangle, 0)), v1(mesh.GetCorner(triangle, 1)), v2(mesh.GetCorner(triangle, 2)) {}

    bool Contains(double x, double z) const {
        const double dx = x - v0.x, dz = z - v0.z;
        return !(dz * (v0.x - v1.x) + dx * (v1.z - v0.z) > 0) &&
               !(dz * (v2.x - v0.x) + dx * (v0.z - v2.z) > 0) &&
               !((z - v1.z) * (v1.x - v2.x) + (x - v1.x) * (v2.z - v1.z) > 0);
    }
    bool FacesUp() {
        normal = Cross(v2 - v0, v1 - v0);
        return normal.y > 0;
    }
    // The plane's height and what the edges' bulges add. Only for a triangle that faces up.
    double GetHeight(double x, double z, const CollisionTriangle& triangle) const {
        const double dx = x - v0.x, dz = z - v0.z;
        const double plane = v0.y - (normal.z * dz + normal.x * dx) / normal.y;
        const auto& bulges = triangle.bulges;
        if ((bulges[0] | bulges[1] | bulges[2]) == 0) return plane;
        const double d = (v0.z - v2.z) * (v0.x - v1.x) - (v2.x - v0.x) * (v1.z - v0.z);
        const double w2 = ((v1.x - x) * dz - (v1.z - z) * dx) / d;
        const double w1 = ((v2.z - z) * dx - (v2.x - x) * dz) / d;
        const double w0 = 1 - w1 - w2;
        constexpr double justOver1 = 1.000001;  // the weights reach 1 in the corners
        return plane + 2 * CollisionTriangle::bulgeUnit *
                           (w0 * w1 * bulges[0] / (justOver1 - w2) + w1 * w2 * bulges[1] / (justOver1 - w0) +
                            w0 * w2 * bulges[2] / (justOver1 - w1));
    }
};

double GetSurfaceOffset(const CollisionMesh& mesh, const CollisionTriangle& triangle) {
    return triangle.surface < mesh.surfaceOffsets.size() ? double(mesh.surfaceOffsets[triangle.surface]) : 0;
}

// --- choosing the nodes of a cell -----------------------------------------------------------------

// Finds few nodes whose subtrees together hold all ground over a cell.
class CellNodeFinder {
  public:
    explicit CellNodeFinder(const CollisionMesh& m) : mesh(m), holdsGround(m.nodes.size()) {
        for (size_t i = 0; i < mesh.nodes.size(); ++i)
            for (uint32_t t = 0; t < mesh.nodes[i].LeafCount(); ++t)
                holdsGround[i] |= mesh.triangles[mesh.nodes[i].link + t].IsGround();
    }

    HeightGridCell Find(const FloatBox& columnBox) {
        column = columnBox;
        records.clear();
        candidates.clear();
        groundLeaves = 0;
        const int32_t root = Mark(0);
        while (groundLeaves > HeightGridCell::entryLimit && !candidates.empty()) MergeCheapest();
        HeightGridCell cell;
        Emit(root, cell);
        return cell;
    }

  private:
    struct Record {
        uint32_t node;
        int32_t parent = -1, left = -1, right = -1;
        uint32_t skipped = 0;       // nodes passed over on the way here
        uint32_t size = 1;          // records of its subtree
        uint32_t groundLeaves = 0;  // over the cell
        bool IsTerminal() const { return left < 0 && right < 0; }
    };

    int32_t AddRecord(uint32_t node) {
        records.push_back({node});
        return int32_t(records.size()) - 1;
    }
    Record& At(int32_t record) { return records[size_t(record)]; }

    int32_t Mark(uint32_t index) {
        const CollisionNode& node = mesh.nodes[index];
        const bool overlaps = node.box.Overlaps(column);
        if (node.LeafCount() > 0) {
            const int32_t leaf = AddRecord(index);
            At(leaf).groundLeaves = overlaps && holdsGround[index];
            groundLeaves += At(leaf).groundLeaves;
            return leaf;
        }
        if (!overlaps) return AddRecord(index);

        const int32_t left = Mark(index + 1), right = Mark(node.link);
        const uint32_t inLeft = At(left).groundLeaves, inRight = At(right).groundLeaves;
        // With ground on one side alone, that side stands for both.
        if ((inLeft > 0) != (inRight > 0)) {
            const int32_t kept = inLeft > 0 ? left : right, dropped = inLeft > 0 ? right : left;
            At(kept).skipped += At(dropped).size + 1;
            return kept;
        }
        const int32_t self = AddRecord(index);
        At(self).left = left;
        At(self).right = right;
        for (const int32_t child : {left, right}) {
            At(child).parent = self;
            At(self).size += At(child).size + At(child).skipped;
            At(self).groundLeaves += At(child).groundLeaves;
        }
        if (inLeft == 1 && inRight == 1) candidates.push_back(self);
        return self;
    }

    // Replaces two nodes by the one above them, where that adds the fewest others.
    void MergeCheapest() {
        size_t best = 0;
        uint32_t bestCost = UINT32_MAX;
        for (size_t i = 0; i < candidates.size(); ++i) {
            const Record& record = At(candidates[i]);
            const uint32_t cost = At(record.left).skipped + At(record.right).skipped + 1;
            if (cost < bestCost) bestCost = cost, best = i;
        }
        Record& merged = At(candidates[best]);
        merged.left = merged.right = -1;
        --groundLeaves;
        candidates[best] = candidates.back();
        candidates.pop_back();
        if (merged.parent < 0) return;
        const Record& parent = At(merged.parent);
        if (At(parent.left).IsTerminal() && At(parent.right).IsTerminal())
            candidates.push_back(merged.parent);
    }

    void Emit(int32_t index, HeightGridCell& cell) {
        const Record record = At(index);
        if (!record.IsTerminal()) {
            Emit(record.left, cell);
            Emit(record.right, cell);
        } else if (record.groundLeaves > 0) {
            cell.AddNode(record.node);
        }
    }

    const CollisionMesh& mesh;
    std::vector<uint8_t> holdsGround;  // by node
    FloatBox column;
    std::vector<Record> records;
    std::vector<int32_t> candidates;  // records with two terminal children
    uint32_t groundLeaves = 0;
};

}  // namespace

void HeightGrid::BindWhole(const CollisionMesh& m) {
    originX = originZ = 0;
    invCellWidthX = invCellWidthZ = 1;
    HeightGridCell whole;
    if (!m.nodes.empty()) whole.AddNode(0);
    cells.assign(cellCount, whole);
    mesh = &m;
}

void CollisionMesh::BuildHeightGrid(HeightGrid& grid) const {
    if (nodes.empty() || nodes.size() > nodeLimit) {  // a node's number has 24 bits
        grid.BindWhole(*this);
        return;
    }
    const FloatBox& root = nodes[0].box;
    const double minX = root.min[0], minZ = root.min[2];
    const double widthX = std::max((root.max[0] - minX) / HeightGrid::size, smallestCell);
    const double widthZ = std::max((root.max[2] - minZ) / HeightGrid::size, smallestCell);
    grid.originX = minX + widthX * 0.5;
    grid.originZ = minZ + widthZ * 0.5;
    grid.invCellWidthX = 1 / widthX;
    grid.invCellWidthZ = 1 / widthZ;
    grid.cells.resize(cellCount);
    grid.mesh = this;

    // A point on the line between two cells is rounded to either.
    constexpr double margin = 1e-3;  // cells
    CellNodeFinder finder(*this);
    FloatBox column;
    column.min[1] = -FloatBox::largest, column.max[1] = FloatBox::largest;
    for (int c = 0; c < HeightGrid::size; ++c) {
        column.min[0] = float(minX + (c - margin) * widthX);
        column.max[0] = float(minX + (c + 1 + margin) * widthX);
        for (int r = 0; r < HeightGrid::size; ++r) {
            column.min[2] = float(minZ + (r - margin) * widthZ);
            column.max[2] = float(minZ + (r + 1 + margin) * widthZ);
            grid.cells[size_t(c * HeightGrid::size + r)] = finder.Find(column);
        }
    }
}

GroundHit CollisionMesh::QueryHeight(const Vec3d& point, double range) const {
    GroundHit hit;
    const HeightGrid& grid = heightGrid;
    if (grid.mesh != this) return hit;
    const int column = CellIndex((point.x - grid.originX) * grid.invCellWidthX);
    const int row = CellIndex((point.z - grid.originZ) * grid.invCellWidthZ);
    const HeightGridCell& cell = grid.cells[size_t(column * HeightGrid::size + row)];

    const float x = float(point.x), z = float(point.z);
    double best = std::numeric_limits<double>::max();
    const auto testLeaf = [&](const CollisionNode& leaf) {
        for (uint32_t t = 0; t < leaf.LeafCount(); ++t) {
            const CollisionTriangle& triangle = triangles[leaf.link + t];
            if (!triangle.IsGround()) continue;
            GroundTriangle ground(*this, triangle);
            if (!ground.Contains(point.x, point.z) || !ground.FacesUp()) continue;
            const double height =
                ground.GetHeight(point.x, point.z, triangle) - GetSurfaceOffset(*this, triangle);
            const double above = height - point.y;
            if (above < range && std::fabs(above) < best) {
                best = std::fabs(above);
                hit.triangle = &triangle;
                hit.height = height;
                hit.normal = ground.normal;
            }
        }
    };

    uint32_t stack[treeStackSize];
    for (int entry = 0; entry < cell.count; ++entry) {
        int depth = 0;
        uint32_t current = cell.GetNode(entry);
        for (;;) {
            const CollisionNode& node = nodes[current];
            if (node.box.min[0] <= x && x <= node.box.max[0] && node.box.min[2] <= z &&
                z <= node.box.max[2]) {
                if (node.LeafCount() == 0) {
                    stack[depth++] = node.link;
                    ++current;
                    continue;
                }
                testLeaf(node);
            }
            if (depth == 0) break;
            current = stack[--depth];
        }
    }
    if (hit) hit.normal = hit.normal.Normalized();
    return hit;
}

void CollisionMesh::SampleHeightGrid(const Vec3d& corner, int n, double spacing, Vec3d* samples,
                                     const CollisionTriangle** sampleTriangles, TriangleList& walls) const {
    const auto at = [n](int i, int j) { return size_t(i) * size_t(n) + size_t(j); };
    std::vector<double> best(at(n, 0), std::numeric_limits<double>::max());
    FloatBox square;
    square.Add(Vec3d(corner.x, -FloatBox::largest, corner.z));
    square.Add(Vec3d(corner.x + (n - 1) * spacing, FloatBox::largest, corner.z + (n - 1) * spacing));

    const auto testTriangle = [&](const CollisionTriangle& triangle) {
        GroundTriangle ground(*this, triangle);
        if (!ground.FacesUp()) return;
        const auto [minX, maxX] = std::minmax({ground.v0.x, ground.v1.x, ground.v2.x});
        const auto [minZ, maxZ] = std::minmax({ground.v0.z, ground.v1.z, ground.v2.z});
        const double offset = GetSurfaceOffset(*this, triangle);
        for (int i = 0; i < n; ++i) {
            if (samples[at(i, 0)].x < minX) continue;
            if (samples[at(i, 0)].x > maxX) break;
            for (int j = 0; j < n; ++j) {
                Vec3d& sample = samples[at(i, j)];
                if (sample.z < minZ || sample.z > maxZ || !ground.Contains(sample.x, sample.z)) continue;
                const double height = ground.GetHeight(sample.x, sample.z, triangle) - offset;
                const double below = corner.y - height;
                if (!(below > 0) || !(below < best[at(i, j)])) continue;
                best[at(i, j)] = below;
                sample.y = height;
                sampleTriangles[at(i, j)] = &triangle;
            }
        }
    };
    VisitLeaves(
        nodes, [&](const FloatBox& box) { return box.Overlaps(square); },
        [&](const CollisionNode& leaf) {
            for (uint32_t t = 0; t < leaf.LeafCount(); ++t) {
                const CollisionTriangle& triangle = triangles[leaf.link + t];
                if (triangle.IsGround())
                    testTriangle(triangle);
                else if (!(triangle.flags &
                           (CollisionTriangleAttributes::hideable | CollisionTriangleAttributes::timingLine)))
                    walls.push_back(&triangle);
            }
        });
}
