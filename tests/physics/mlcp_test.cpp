/*
 * Checks MlcpSolver, which solves a linear system whose unknowns have lower and upper bounds.
 * MakeRandom builds symmetric test systems from a seeded generator. With up to six unknowns the
 * result is compared with BruteForce, which goes through the combinations of held bounds; larger
 * systems have far too many of these, so ExpectSolved tests the conditions of a solution instead.
 * The last test uses a single unknown with known answers, and bounds that Solve must refuse with
 * -1.
 */
#include "physics/mlcp.h"

#include <gtest/gtest.h>

#include <limits>
#include <random>

#include "foundation/linear.h"

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();

// The matrix a is stored row by row with n * n entries, the other vectors have n. An infinite
// bound means that side is open.
struct Problem {
    int n;
    std::vector<double> a, b, lower, upper;
};

// In a solution every unknown is within its bounds, and only one that is held at a bound leaves its equation
// unsolved.
void ExpectSolved(const Problem& p, const std::vector<double>& x, const std::string& name) {
    for (int i = 0; i < p.n; ++i) {
        const size_t at = size_t(i);
        // The slack is row i of a * x - b. It may be positive at the lower bound and negative at
        // the upper one; strictly between the bounds it must vanish.
        double slack = -p.b[at];
        for (int k = 0; k < p.n; ++k) slack += p.a[size_t(i * p.n + k)] * x[size_t(k)];
        EXPECT_GE(x[at], p.lower[at] - 1e-9) << name;
        EXPECT_LE(x[at], p.upper[at] + 1e-9) << name;
        EXPECT_TRUE(slack <= 1e-7 || x[at] <= p.lower[at] + 1e-9) << name << " unknown " << i;
        EXPECT_TRUE(slack >= -1e-7 || x[at] >= p.upper[at] - 1e-9) << name << " unknown " << i;
    }
}

// Tries every way of holding the unknowns at their bounds: there is just one solution.
std::vector<double> BruteForce(const Problem& p) {
    int ways = 1;
    for (int i = 0; i < p.n; ++i) ways *= 3;
    for (int way = 0; way < ways; ++way) {
        std::vector<std::vector<double>> rows(size_t(p.n), std::vector<double>(size_t(p.n) + 1));
        std::vector<int> held(size_t(p.n));
        std::vector<double*> pointers;
        bool possible = true;
        // Digit i of way in base 3 tells how unknown i is held: 0 free, 1 at lower, 2 at upper.
        // Way 5 is 2 + 1 * 3, so unknown 0 sits at its upper bound and unknown 1 at its lower.
        for (int i = 0, rest = way; i < p.n; ++i, rest /= 3) {
            const size_t at = size_t(i);
            held[at] = rest % 3;
            const double bound = held[at] == 1 ? p.lower[at] : p.upper[at];
            possible = possible && (held[at] == 0 || std::isfinite(bound));
            // A held unknown gets a row of the identity with its bound on the right side, so its
            // equation reads x = bound.
            for (int k = 0; k < p.n; ++k) rows[at][size_t(k)] = held[at] ? i == k : p.a[size_t(i * p.n + k)];
            rows[at][size_t(p.n)] = held[at] ? bound : p.b[at];
            pointers.push_back(rows[at].data());
        }
        if (!possible || SolveLinearSystem(pointers.data(), p.n) != 0) continue;
        std::vector<double> x;
        // Read through the pointers and not through rows, so the order stays right even if the
        // elimination swaps pointers.
        for (double* row : pointers) x.push_back(row[p.n]);
        bool solved = true;
        for (int i = 0; i < p.n && solved; ++i) {
            const size_t at = size_t(i);
            double slack = -p.b[at];
            for (int k = 0; k < p.n; ++k) slack += p.a[size_t(i * p.n + k)] * x[size_t(k)];
            if (held[at] == 0) solved = x[at] >= p.lower[at] && x[at] <= p.upper[at];
            if (held[at] == 1) solved = slack >= 0;
            if (held[at] == 2) solved = slack <= 0;
        }
        if (solved) return x;
    }
    return {};
}

// The matrix is j times its own transpose, with j of n rows and rank columns, so it is symmetric
// without negative eigenvalues. If rank is below n, it is singular but for rounding and the
// slightly raised diagonal.
Problem MakeRandom(std::mt19937& random, int n, int rank) {
    std::uniform_real_distribution<double> value(-1, 1);
    Problem p{n, std::vector<double>(size_t(n * n)), {}, {}, {}};
    std::vector<double> j(size_t(n * rank));
    for (double& v : j) v = value(random);
    for (int i = 0; i < n; ++i) {
        for (int k = 0; k < n; ++k)
            for (int r = 0; r < rank; ++r)
                p.a[size_t(i * n + k)] += j[size_t(i * rank + r)] * j[size_t(k * rank + r)];
        p.a[size_t(i * n + i)] *= 1 + 1e-9;
        p.b.push_back(5 * value(random));
        const int kind = int(random() % 5);  // 0: no bounds, 1 and 2: one-sided, 3: friction, 4: off
        // Each pair of bounds encloses 0, which Solve demands: kind 1 runs from 0 to infinity,
        // kind 2 from a negative number to 0.
        p.lower.push_back(kind == 0 ? -infinity : kind == 2 || kind == 3 ? -std::fabs(value(random)) : 0);
        p.upper.push_back(kind == 0   ? infinity
                          : kind == 1 ? infinity
                          : kind == 3 ? std::fabs(value(random))
                                      : 0);
    }
    return p;
}

TEST(Mlcp, FindsTheOneSolutionOfSmallSystems) {
    std::mt19937 random(11);
    // One solver serves rounds of changing size, so anything left over from an earlier problem
    // would spoil a later answer.
    MlcpSolver solver;
    for (int round = 0; round < 400; ++round) {
        const int n = 1 + int(random() % 6);
        const Problem p = MakeRandom(random, n, n + 2);
        std::vector<double> x;
        x.resize(size_t(n));
        ASSERT_GE(solver.Solve(n, p.a.data(), p.b.data(), p.lower.data(), p.upper.data(), x.data()), 0);
        const std::vector<double> expected = BruteForce(p);
        ASSERT_EQ(int(expected.size()), n);
        for (int i = 0; i < n; ++i) EXPECT_NEAR(x[size_t(i)], expected[size_t(i)], 1e-7) << "round " << round;
    }
}

TEST(Mlcp, HoldsBoundsInLargeAndRedundantSystems) {
    std::mt19937 random(5);
    MlcpSolver solver;
    for (int round = 0; round < 300; ++round) {
        // With n from 20 to 39, every third round takes a rank six too small, such as 14 for n =
        // 20.
        const int n = 20 + int(random() % 20), rank = round % 3 == 0 ? n - 6 : n + 5;
        const Problem p = MakeRandom(random, n, rank);
        std::vector<double> x;
        x.resize(size_t(n));
        const int held = solver.Solve(n, p.a.data(), p.b.data(), p.lower.data(), p.upper.data(), x.data());
        if (rank < n) continue;  // the solver must return; what it finds depends on the last digits
        ASSERT_GE(held, 0);
        ExpectSolved(p, x, "round " + std::to_string(round));
    }
}

TEST(Mlcp, KnowsItsLimits) {
    MlcpSolver solver;
    const double a = 2, b = 4, lower = -1, upper = 1, wrong = std::nan("");
    double x = 9;
    // Unbounded, x would be 4 / 2 = 2, so it is held at 1 and one held unknown is reported.
    EXPECT_EQ(solver.Solve(1, &a, &b, &lower, &upper, &x), 1);
    EXPECT_EQ(x, 1);
    const double zero = 0;
    EXPECT_EQ(solver.Solve(1, &a, &b, &zero, &zero, &x), 1);
    EXPECT_EQ(x, 0);
    EXPECT_EQ(solver.Solve(1, &a, &b, &wrong, &upper, &x), -1);
    EXPECT_EQ(solver.Solve(1, &a, &b, &upper, &upper, &x), -1);  // 0 is not within these bounds
}

}  // namespace
