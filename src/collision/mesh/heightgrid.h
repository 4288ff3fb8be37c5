// The ground seen from above, laid out for the height query: which ground triangles lie over a cell, each
// with all that its height at a point needs.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "foundation/vector.h"

class CollisionMesh;
struct CollisionTriangle;

// A ground triangle that faces up.
struct GroundTriangle {
    double x0, z0, x1, z1, x2, z2;  // corners in their stored order
    double y0, slopeX, slopeZ;      // its plane: y0 + slopeX (x - x0) + slopeZ (z - z0)
    uint32_t triangle;              // in the mesh
    int8_t bulges[3];
    uint8_t surface;

    // False when the triangle does not face up.
    bool Set(const CollisionMesh& mesh, uint32_t index);
    // Points on an edge are inside.
    bool Contains(double x, double z) const {
        const double dx = x - x0, dz = z - z0;
        // No short cuts: which edge is crossed cannot be predicted.
        return !((dz * (x0 - x1) + dx * (z1 - z0) > 0) | (dz * (x2 - x0) + dx * (z0 - z2) > 0) |
                 ((z - z1) * (x1 - x2) + (x - x1) * (z2 - z1) > 0));
    }
    // The plane's height and what the edges' bulges add.
    double GetHeight(double x, double z) const;
    Vec3d GetNormal() const { return Vec3d(-slopeX, 1, -slopeZ).Normalized(); }
};

class HeightGrid {
  public:
    void Build(const CollisionMesh& mesh);
    bool IsFor(const CollisionMesh& m) const { return mesh == &m; }

    // Calls `visit` for the triangles that may lie over or under a point.
    template <class Visit>
    void VisitTriangles(double x, double z, Visit visit) const {
        const double column = (x - minX) * invCellWidthX, row = (z - minZ) * invCellWidthZ;
        if (!(column >= 0 && column <= columns && row >= 0 && row <= rows)) return;
        const Cell& cell = cells[CellIndex(column, row)];
        for (int i = 0; i < inlineCount; ++i) {
            if (cell.items[i] == none) return;
            visit(triangles[cell.items[i]]);
        }
        for (uint32_t i = cell.more; overflow[i] != none; ++i) visit(triangles[overflow[i]]);
    }

  private:
    static constexpr uint32_t none = UINT32_MAX;
    static constexpr int inlineCount = 3;
    // Most cells have few triangles: those stand in the cell, the rest in a list that ends with `none`.
    struct Cell {
        uint32_t items[inlineCount] = {none, none, none};
        uint32_t more = 0;
    };

    size_t CellIndex(double column, double row) const {
        const int c = std::min(int(column), columns - 1), r = std::min(int(row), rows - 1);
        return size_t(c) * size_t(rows) + size_t(r);
    }
    struct CellRange {
        int firstColumn, lastColumn, firstRow, lastRow;
    };
    CellRange GetCells(const GroundTriangle& triangle) const;
    bool MayTouch(const GroundTriangle& triangle, int column, int row) const;
    void SetSize(double cellWidth, double sizeX, double sizeZ);

    const CollisionMesh* mesh = nullptr;
    double minX = 0, minZ = 0;
    double invCellWidthX = 0, invCellWidthZ = 0;
    int columns = -1, rows = -1;  // -1: no point lies in it
    std::vector<Cell> cells;      // column (x) by column
    std::vector<uint32_t> overflow;
    std::vector<GroundTriangle> triangles;
};

inline HeightGrid heightGrid;  // the track's
