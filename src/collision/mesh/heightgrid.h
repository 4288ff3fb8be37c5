// The ground seen from above, laid out for the height query: which ground triangles lie over a cell.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

class CollisionMesh;
struct GroundTriangle;

class HeightGrid {
  public:
    void Build(const CollisionMesh& mesh);
    bool IsFor(const CollisionMesh& m) const { return mesh == &m; }

    // Those of the mesh's triangles that face up and may lie over or under a point.
    std::span<const uint32_t> GetTriangles(double x, double z) const {
        const double column = (x - minX) * invCellWidthX, row = (z - minZ) * invCellWidthZ;
        if (!(column >= 0 && column <= columns && row >= 0 && row <= rows)) return {};
        const size_t cell = CellIndex(std::min(int(column), columns - 1), std::min(int(row), rows - 1));
        return {entries.data() + starts[cell], entries.data() + starts[cell + 1]};
    }

  private:
    size_t CellIndex(int column, int row) const { return size_t(column) * size_t(rows) + size_t(row); }
    struct CellRange {
        int firstColumn, lastColumn, firstRow, lastRow;
    };
    CellRange GetCells(const GroundTriangle& triangle) const;
    void AppendCells(const GroundTriangle& triangle, std::vector<uint32_t>& cells) const;
    void SetSize(double cellWidth, double sizeX, double sizeZ);
    size_t ChooseSize(std::span<const uint32_t> ground);

    const CollisionMesh* mesh = nullptr;
    double minX = 0, minZ = 0;
    double invCellWidthX = 0, invCellWidthZ = 0;
    int columns = -1, rows = -1;    // -1: no point lies in it
    std::vector<uint32_t> starts;   // of each cell's entries, column (x) by column, and their end
    std::vector<uint32_t> entries;  // triangles of the mesh
};

inline HeightGrid heightGrid;  // the track's
