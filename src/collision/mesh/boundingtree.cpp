#include "collision/mesh/boundingtree.h"

#include "platform/largepages.h"

namespace {

constexpr uint32_t largestLeaf = 3;

// A key for sorting: such integers have the same order as the floats that they are made from.
uint32_t MakeSortKey(float value) {
    const uint32_t bits = std::bit_cast<uint32_t>(value + 0.0f);  // -0 is the same as 0
    return bits >> 31 ? ~bits : bits | 1u << 31;
}

// Splits ranges of items that are kept sorted along all three axes, so that no level sorts again.
class TreeBuilder {
  public:
    TreeBuilder(std::span<const FloatBox> boxes, BoundingTree& t)
        : items(boxes), tree(t), goesLeft(boxes.size()), scratch(boxes.size()) {
        std::vector<uint64_t> centres(items.size());  // keys for sorting, with the item in the lower half
        for (int axis = 0; axis < 3; ++axis) {
            for (size_t i = 0; i < items.size(); ++i)
                centres[i] =
                    uint64_t(MakeSortKey((items[i].min[axis] + items[i].max[axis]) * 0.5f)) << 32 | i;
            std::sort(centres.begin(), centres.end());
            sorted[axis].resize(items.size());
            std::ranges::transform(centres, sorted[axis].begin(), [](uint64_t c) { return uint32_t(c); });
        }
        platform::ReserveInLargePages(tree.nodes, CountTreeNodes(uint32_t(items.size())));
        tree.order.reserve(items.size());
        if (!items.empty()) Build(0, items.size());
    }

  private:
    // What a split costs. The boxes of flat ground have no volume: the smaller surfaces decide then.
    struct Cost {
        float volume = FloatBox::largest, surface = FloatBox::largest;
        bool operator<(const Cost& other) const {
            return volume != other.volume ? volume < other.volume : surface < other.surface;
        }
    };
    struct Split {
        Cost cost;
        int axis = 0;
        size_t count = 0;  // items on the left
    };

    static float Surface(const FloatBox& box) {
        const float x = box.max[0] - box.min[0], y = box.max[1] - box.min[1], z = box.max[2] - box.min[2];
        return x * y + y * z + z * x;
    }
    static Cost Add(const FloatBox& left, const FloatBox& right) {
        return {left.Volume() + right.Volume(), Surface(left) + Surface(right)};
    }

    FloatBox Bound(int axis, size_t begin, size_t end) const {
        FloatBox box;
        for (size_t i = begin; i < end; ++i) box.Add(items[sorted[axis][i]]);
        return box;
    }

    Split FindSplit(size_t begin, size_t end) const {
        Split best;
        const size_t count = end - begin, half = count / 2;
        for (int axis = 0; axis < 3; ++axis) {
            const FloatBox left = Bound(axis, begin, begin + half), right = Bound(axis, end - half, end);
            const auto offer = [&](const FloatBox& l, const FloatBox& r, size_t split) {
                const Cost cost = Add(l, r);
                if (best.count == 0 || cost < best.cost) best = {cost, axis, split};
            };
            if (count % 2 == 0) {
                offer(left, right, half);
            } else {  // the middle item goes with the right half or with the left one
                const FloatBox& middle = items[sorted[axis][begin + half]];
                FloatBox larger = right;
                larger.Add(middle);
                offer(left, larger, half);
                larger = left;
                larger.Add(middle);
                offer(larger, right, half + 1);
            }
        }
        return best;
    }

    void Build(size_t begin, size_t end) {
        while (end - begin > largestLeaf) {
            const size_t node = tree.nodes.size();
            tree.nodes.emplace_back();
            const Split split = FindSplit(begin, end);
            const size_t middle = begin + split.count;
            Partition(split.axis, begin, middle, end);
            Build(begin, middle);
            tree.nodes[node].link = uint32_t(tree.nodes.size());
            begin = middle;
        }
        CollisionNode leaf;
        leaf.word = uint32_t(end - begin);
        leaf.link = uint32_t(tree.order.size());
        tree.nodes.push_back(leaf);
        for (size_t i = begin; i < end; ++i) tree.order.push_back(sorted[0][i]);
    }

    // Brings the other two axes' orders into line with the split.
    void Partition(int splitAxis, size_t begin, size_t middle, size_t end) {
        for (size_t i = begin; i < end; ++i) goesLeft[sorted[splitAxis][i]] = i < middle;
        for (int axis = 0; axis < 3; ++axis) {
            if (axis == splitAxis) continue;
            size_t left = begin, right = 0;
            for (size_t i = begin; i < end; ++i) {
                const uint32_t item = sorted[axis][i];
                if (goesLeft[item])
                    sorted[axis][left++] = item;
                else
                    scratch[right++] = item;
            }
            std::copy_n(scratch.begin(), right, sorted[axis].begin() + ptrdiff_t(left));
        }
    }

    std::span<const FloatBox> items;
    BoundingTree& tree;
    std::vector<uint32_t> sorted[3];
    std::vector<uint8_t> goesLeft;
    std::vector<uint32_t> scratch;
};

uint32_t CountParts(uint32_t n, uint32_t inner) {
    return n <= largestLeaf ? 1 : CountParts(n - n / 2, inner) + CountParts(n / 2, inner) + inner;
}

}  // namespace

uint32_t CountTreeNodes(uint32_t n) { return CountParts(n, 1); }
uint32_t CountTreeLeaves(uint32_t n) { return CountParts(n, 0); }

BoundingTree BuildBoundingTree(std::span<const FloatBox> items) {
    BoundingTree tree;
    TreeBuilder(items, tree);
    return tree;
}
