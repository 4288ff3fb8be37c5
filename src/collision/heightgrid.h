// Which parts of the track's mesh lie over which cell of the ground: the short way to the height query.
#pragma once

#include <cstdint>
#include <vector>

class CollisionMesh;

struct HeightGridCell {
    static constexpr int entryLimit = 5;

    uint16_t nodeLow[entryLimit] = {};  // tree nodes that hold all the ground over the cell
    uint8_t nodeHigh[entryLimit] = {};
    uint8_t count = 0;

    uint32_t GetNode(int i) const { return nodeLow[i] | uint32_t(nodeHigh[i]) << 16; }
    void AddNode(uint32_t node) {
        nodeLow[count] = uint16_t(node);
        nodeHigh[count++] = uint8_t(node >> 16);
    }
};
static_assert(sizeof(HeightGridCell) == 16);

class HeightGrid {
  public:
    static constexpr int size = 128;  // cells along each side

    double originX = 0, originZ = 0;  // the centre of the first cell
    double invCellWidthX = 1, invCellWidthZ = 1;
    std::vector<HeightGridCell> cells;  // column (x) by column
    const CollisionMesh* mesh = nullptr;

    // Every query walks the mesh's whole tree.
    void BindWhole(const CollisionMesh& mesh);
};

inline HeightGrid heightGrid;  // the track's
