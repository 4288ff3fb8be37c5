/*
 * Checks the solvers for small, dense and sparse linear systems and the eigenvectors of symmetric
 * matrices, against known answers or against each other. The dense solvers work in place: the last
 * column of each row holds the right side and receives the solution, so a system that is solved
 * twice is copied first.
 */
#include "foundation/linear.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

namespace {

TEST(Linear, SolvesSmallSystems) {
    double three[3][4] = {{0, 2, 1, 7}, {1, 0, 1, 4}, {2, 1, 0, 4}};  // its rows must be exchanged
    ASSERT_EQ(SolveLinear3(three), 0);
    // The solution is 1, 2, 3: the first row gives 2 * 2 + 3 = 7.
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(three[i][3], i + 1, 1e-14);

    double four[4][5] = {{4, 1, 0, 0, 6}, {1, 4, 1, 0, 12}, {0, 1, 4, 1, 18}, {0, 0, 1, 4, 19}};
    double* rows[4] = {four[0], four[1], four[2], four[3]};
    double copy[4][5];
    std::memcpy(copy, four, sizeof four);
    ASSERT_EQ(SolveLinear4(copy), 0);
    ASSERT_EQ(SolveLinearSystem(rows, 4), 0);
    for (int i = 0; i < 4; ++i) {
        EXPECT_NEAR(copy[i][4], i + 1, 1e-14);
        EXPECT_NEAR(rows[i][4], i + 1, 1e-14);
    }

    // The second row has twice the coefficients of the first, so there is no unique solution.
    double singular[3][4] = {{1, 2, 3, 1}, {2, 4, 6, 1}, {0, 0, 1, 1}};
    EXPECT_EQ(SolveLinear3(singular), -1);
}

TEST(Linear, EigenvectorsRebuildTheMatrix) {
    // The second matrix has the eigenvalue 5 twice, and the third has entries of very different
    // sizes.
    for (const Matrix33d& m : {Matrix33d{{{2, -1, 0.5}, {-1, 3, 0.25}, {0.5, 0.25, 1}}},
                               Matrix33d{{{5, 0, 0}, {0, 5, 0}, {0, 0, 2}}},
                               Matrix33d{{{1e3, 1e-6, 0}, {1e-6, 1e-3, 2e-4}, {0, 2e-4, 1e-3}}}}) {
        const SymmetricEigen eigen = SymmetricEigen3(m);
        const Matrix33d unity = eigen.vectors * Transposed(eigen.vectors);
        for (int i = 0; i < 3; ++i) {
            const Vec3d v = eigen.vectors.Column(i);
            EXPECT_LT((m * v - v * eigen.values[i]).Length(), 1e-12 * m[0][0]);
            for (int k = 0; k < 3; ++k) EXPECT_NEAR(unity[i][k], i == k, 1e-14);
        }
    }
}

TEST(Linear, SparseSolverFillsInAndReadsTheLowerTriangleOnly) {
    // The first seven rows are an arrow: only the first row, the first column and the diagonal are filled.
    // Solving fills in the rest of them. The other rows are a chain.
    constexpr int n = 14;
    std::mt19937 random(7);
    double pattern[n][n] = {}, dense[n][n + 1] = {}, lower[n][n], vector[n];
    const double* patternRows[n];
    double *denseRows[n], *lowerRows[n];
    for (int i = 0; i < n; ++i) {
        for (int k = 0; k < i; ++k)
            if ((k == 0 && i < 7) || (k >= 7 && i == k + 1)) {
                pattern[i][k] = pattern[k][i] = 1;
                dense[i][k] = dense[k][i] = double(random() % 100) / 100 - 0.5;
            }
        pattern[i][i] = 1;
        // The diagonal outweighs the rest of its row, as the other numbers are at most 0.5 in size
        // and there are at most six of them.
        dense[i][i] = 5 + i;
        dense[i][n] = vector[i] = i - 3;
        patternRows[i] = pattern[i], denseRows[i] = dense[i], lowerRows[i] = lower[i];
    }
    // A NaN above the diagonal would spread into the solution if the solver ever read it.
    for (int i = 0; i < n; ++i)
        for (int k = 0; k < n; ++k) lower[i][k] = k <= i ? dense[i][k] : std::nan("");
    SparseLdltSolver solver;
    // The analysis needs only the pattern. FactorSolve then takes the numbers and replaces the
    // right side in vector with the solution.
    solver.Analyse(patternRows, n);
    solver.FactorSolve(lowerRows, vector, n);
    ASSERT_EQ(SolveLinearSystem(denseRows, n), 0);
    for (int i = 0; i < n; ++i) EXPECT_NEAR(vector[i], denseRows[i][n], 1e-13);
}

}  // namespace
