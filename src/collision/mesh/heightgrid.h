// The ground seen from above, laid out for the height query: which ground triangles lie over a cell, and over
// which of its 16 tiles. The tiles spare a query most of the triangles, and take little memory.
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

    // Calls `visit` for each triangle that faces up and may lie above or below the point.
    template <class Visit>
    void VisitTriangles(double x, double z, Visit visit) const {
        const double inX = (x - minX) * tilesPerMetreX, inZ = (z - minZ) * tilesPerMetreZ;
        if (!(inX >= 0 && inX <= columns && inZ >= 0 && inZ <= rows)) return;
        const auto column = unsigned(std::min(int(inX), columns - 1)),
                   row = unsigned(std::min(int(inZ), rows - 1));
        const size_t cell = CellIndex(column / side, row / side);
        const unsigned tile = 1u << (column % side * side + row % side);
        for (const Entry& entry : std::span(entries.data() + starts[cell], entries.data() + starts[cell + 1]))
            if (entry.tiles & tile) visit(uint32_t(entry.triangle));
    }

  private:
    static constexpr int side = 4;  // tiles along a side of a cell
    struct [[gnu::packed]] Entry {
        uint32_t triangle;  // of the mesh
        uint16_t tiles;     // the cell's tiles that the triangle may cover: a bit each, column by column
    };
    struct CoveredCell {
        uint32_t cell;
        uint16_t tiles;
    };
    struct TileRange {
        int firstColumn, lastColumn, firstRow, lastRow;
    };

    size_t CellIndex(size_t column, size_t row) const { return column * size_t(rows / side) + row; }
    TileRange GetTiles(const GroundTriangle& triangle) const;
    void AppendCells(const GroundTriangle& triangle, std::vector<CoveredCell>& cells) const;
    void SetSize(double cellWidth, double sizeX, double sizeZ);
    size_t ChooseSize(std::span<const uint32_t> ground);

    const CollisionMesh* mesh = nullptr;
    double minX = 0, minZ = 0;
    double tilesPerMetreX = 0, tilesPerMetreZ = 0;
    int columns = -1, rows = -1;   // in tiles; -1: the grid is empty
    std::vector<uint32_t> starts;  // where each cell's entries begin, column (x) by column, and their end
    std::vector<Entry> entries;
};

inline HeightGrid heightGrid;  // the track's
