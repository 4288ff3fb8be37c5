// Balanced trees of axis-aligned boxes, in an array in pre-order: the left child of an inner node is the
// next node.
#pragma once

#include <bit>
#include <cstdint>
#include <span>
#include <vector>

#include "foundation/vector.h"

// Boxes that share a face count as touching. An empty box touches none, and adding a point that is no number
// leaves a box as it was.
struct FloatBox {
    float min[3] = {largest, largest, largest};
    float max[3] = {-largest, -largest, -largest};

    static constexpr float largest = 3.4028235e38f;

    void Add(const Vec3d& point) {
        for (int axis = 0; axis < 3; ++axis) {
            const float value = float(point[axis]);
            if (value < min[axis]) min[axis] = value;
            if (value > max[axis]) max[axis] = value;
        }
    }
    void Add(const FloatBox& other) {
        for (int axis = 0; axis < 3; ++axis) {
            if (other.min[axis] < min[axis]) min[axis] = other.min[axis];
            if (other.max[axis] > max[axis]) max[axis] = other.max[axis];
        }
    }
    bool Overlaps(const FloatBox& other) const {
        return min[0] <= other.max[0] && other.min[0] <= max[0] && min[2] <= other.max[2] &&
               other.min[2] <= max[2] && min[1] <= other.max[1] && other.min[1] <= max[1];
    }
    float Volume() const { return (max[0] - min[0]) * (max[2] - min[2]) * (max[1] - min[1]); }
};

struct CollisionNode {
    FloatBox box;
    uint32_t word = 0;  // a leaf's item count (1 to 3), or 0 with the upper bits of the box volume
    uint32_t link = 0;  // the right child, or a leaf's first item

    static constexpr uint32_t leafCountMask = 3;
    uint32_t LeafCount() const { return word & leafCountMask; }
    void StoreVolume() { word = std::bit_cast<uint32_t>(box.Volume()) & ~leafCountMask; }  // in an inner node
};
static_assert(sizeof(CollisionNode) == 32);

// How many nodes the tree of n items has.
uint32_t CountTreeNodes(uint32_t n);
uint32_t CountTreeLeaves(uint32_t n);

struct BoundingTree {
    std::vector<CollisionNode> nodes;  // with the boxes still empty
    std::vector<uint32_t> order;       // the items in the order of the leaves
};
BoundingTree BuildBoundingTree(std::span<const FloatBox> items);

// A tree of n items is ceil(log2(n / 3)) + 1 levels deep, so this is enough for any 32-bit n.
constexpr int treeStackSize = 40;

// Calls `visit` for every leaf whose box, and those of the nodes above it, pass the test.
template <class Test, class Visit>
void VisitLeaves(std::span<const CollisionNode> nodes, Test test, Visit visit) {
    if (nodes.empty()) return;
    uint32_t stack[treeStackSize];
    int depth = 0;
    uint32_t current = 0;
    for (;;) {
        const CollisionNode& node = nodes[current];
        if (test(node.box)) {
            if (node.LeafCount() == 0) {
                stack[depth++] = node.link;
                ++current;
                continue;
            }
            visit(node);
        }
        if (depth == 0) return;
        current = stack[--depth];
    }
}

// Makes all boxes anew, from the last node to the first. `addItems` adds a leaf's items to its box.
template <class AddItems>
void RefitTree(std::span<CollisionNode> nodes, AddItems addItems) {
    for (size_t i = nodes.size(); i-- > 0;) {
        CollisionNode& node = nodes[i];
        node.box = FloatBox();
        if (node.LeafCount() > 0) {
            addItems(node);
            continue;
        }
        node.box.Add(nodes[i + 1].box);
        node.box.Add(nodes[node.link].box);
        node.StoreVolume();
    }
}
