// Small linear algebra in double precision.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/vector.h"

// Gauss-Jordan elimination with partial pivoting, in place. The last column holds the right-hand side, then
// the solution, component i in row i. 0, or -1 with the rows partly reduced when a pivot is exactly 0.
[[nodiscard]] int SolveLinear3(double (&rows)[3][4]);
[[nodiscard]] int SolveLinear4(double (&rows)[4][5]);
[[nodiscard]] int SolveLinearSystem(double** rows,
                                    int n);  // n pointers to rows of n + 1 values, swapped by pivoting

struct SymmetricEigen {
    Vec3d values;
    Matrix33d vectors;  // as columns
};
SymmetricEigen SymmetricEigen3(const Matrix33d& symmetric);

// Sparse L D Lt solver for symmetric systems of at most 256 unknowns whose pattern stays the same.
class SparseLdltSolver {
  public:
    // Finds, from the non-zero entries, which rows each column of the factor touches.
    void Analyse(const double* const* rows, int n);
    // Factors the lower triangle in place, with the structure that `Analyse` found, and solves for the vector
    // in place. Reads only entries with row >= column.
    void FactorSolve(double** rows, double* vector, int n) const;
    void Free() { *this = SparseLdltSolver(); }

  private:
    std::vector<uint32_t> columnStarts;  // where each column's row list begins
    std::vector<uint8_t> rowLists;
};
