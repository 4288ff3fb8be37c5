// Solvers for the constraint systems of three common car layouts.
#include "physics/sparsesolver.h"

namespace {

// Rows come in blocks. A block is dense in itself, and two blocks are either fully coupled or not at all.
struct Block {
    int rows;
    uint32_t coupled;  // a bit for each later block that it is coupled with
};

constexpr uint32_t Blocks(std::initializer_list<int> list) {
    uint32_t bits = 0;
    for (int block : list) bits |= 1u << block;
    return bits;
}

// A car with a joint, a hinge and five bars at each of its four corners, all on one chassis.
struct FourCorners {
    static constexpr Block blocks[] = {
        {3, Blocks({2, 8})},      {3, Blocks({3, 9})},   {2, Blocks({8})},  {2, Blocks({9})},
        {3, Blocks({6, 10})},     {3, Blocks({7, 11})},  {2, Blocks({10})}, {2, Blocks({11})},
        {5, Blocks({9, 10, 11})}, {5, Blocks({10, 11})}, {5, Blocks({11})}, {5, 0},
    };
};
// One of two layouts with a rigid rear axle.
struct RigidAxleA {
    static constexpr Block blocks[] = {
        {10, Blocks({2, 4})}, {5, Blocks({6})}, {3, Blocks({4, 6, 7})}, {3, Blocks({5, 7})},
        {1, Blocks({6, 7})},  {2, Blocks({7})}, {5, Blocks({7})},       {5, 0},
    };
};
struct RigidAxleB {
    static constexpr Block blocks[] = {
        {10, Blocks({3})}, {5, Blocks({4})}, {5, Blocks({5})}, {4, Blocks({4, 5})}, {5, Blocks({5})}, {5, 0},
    };
};

template <class Pattern>
struct Layout {
    static constexpr int blockCount = int(std::size(Pattern::blocks));
    static constexpr int size = [] {
        int n = 0;
        for (const Block& block : Pattern::blocks) n += block.rows;
        return n;
    }();

    int first[size] = {}, last[size] = {};  // the span of each row's entries, `last` included
    int offset[size] = {};                  // where the row's column 0 would lie in the storage
    bool coupled[size][size] = {};
    int laterCount[size] = {};  // the rows below the diagonal that are coupled with each row
    uint8_t later[size][size] = {};
    int storage = 0;

    constexpr Layout() {
        int blockOf[size] = {}, row = 0;
        for (int block = 0; block < blockCount; ++block)
            for (int i = 0; i < Pattern::blocks[block].rows; ++i) blockOf[row++] = block;
        for (int i = 0; i < size; ++i) {
            first[i] = size;
            for (int k = 0; k < size; ++k) {
                const int a = std::min(blockOf[i], blockOf[k]), b = std::max(blockOf[i], blockOf[k]);
                coupled[i][k] = a == b || (Pattern::blocks[a].coupled >> b & 1) != 0;
                if (!coupled[i][k]) continue;
                first[i] = std::min(first[i], k), last[i] = k;
                if (k > i) later[i][laterCount[i]++] = uint8_t(k);
            }
            offset[i] = storage - first[i];
            storage += last[i] - first[i] + 1;
        }
    }
};

template <class Pattern>
class FixedSolver final : public pmModelSolver {
  public:
    FixedSolver() {
        for (int i = 0; i < n; ++i) rows[i] = matrix.data() + layout.offset[i];
    }
    double* GetVector() override { return vector.data(); }
    double* const* GetRows() override { return rows.data(); }
    bool AcceptsSize(int size) const override { return size == n; }

    bool MatchesPattern(const double* const* dense, int size) const override {
        if (!AcceptsSize(size)) return false;
        for (int i = 0; i < n; ++i)
            for (int k = i + 1; k < n; ++k)
                if ((dense[i][k] != 0) != layout.coupled[i][k]) return false;
        return true;
    }

    // Factors the matrix into L D Lt in the order of its rows. L is stored in the mirrored entries above the
    // diagonal, where the loops read a row of it in one piece.
    void FactorSolve() override {
        for (int p = 0; p < n; ++p) {
            const uint8_t* const later = layout.later[p];
            const int count = layout.laterCount[p];
            double* const l = rows[p];
            const double inverse = 1 / l[p], value = vector[p] * inverse;
            l[p] = inverse;
            for (int a = 0; a < count; ++a) {
                const int i = later[a];
                double* const row = rows[i];
                const double unscaled = row[p];
                l[i] = unscaled * inverse;
                vector[i] -= unscaled * value;
                for (int b = 0; b <= a; ++b) row[later[b]] -= unscaled * l[later[b]];
            }
            vector[p] = value;
        }
        for (int p = n - 1; p >= 0; --p)
            for (int a = 0; a < layout.laterCount[p]; ++a) {
                const int i = layout.later[p][a];
                vector[p] -= rows[p][i] * vector[i];
            }
    }

    void ReleaseRow(int row) override {
        if (row < 0 || row >= n) return;
        for (int k = 0; k < n; ++k)
            if (k != row && layout.coupled[row][k]) rows[std::max(row, k)][std::min(row, k)] = 0;
        rows[row][row] = 1;
        vector[row] = 0;
    }

    void Clear() override {
        matrix.fill(0);
        vector.fill(0);
    }

  private:
    static constexpr Layout<Pattern> layout{};
    static constexpr int n = Layout<Pattern>::size;
    std::array<double, layout.storage> matrix{};
    std::array<double, n> vector{};
    std::array<double*, n> rows{};
};

}  // namespace

pmModelSolver* GetModelSolver(int type) {
    static FixedSolver<FourCorners> fourCorners;
    static FixedSolver<RigidAxleA> rigidAxleA;
    static FixedSolver<RigidAxleB> rigidAxleB;
    switch (type) {
        case 0:
            return &fourCorners;
        case 1:
            return &rigidAxleA;
        case 2:
            return &rigidAxleB;
        default:
            return nullptr;
    }
}
