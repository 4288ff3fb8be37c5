// Linear systems whose unknowns have bounds.
#pragma once

#include <vector>

// Solves a symmetric positive definite system of n unknowns in place by LDL^T factorisation, reading the
// lower triangle. `a` is used up, `b` becomes the solution.
void LdltFactorSolve(double* a, double* b, int n);

// A mixed linear complementarity problem with bounds, by Dantzig's principal pivoting. Finds x with a x = b +
// w, in which every unknown is either between its bounds with w = 0, or at the lower one with w >= 0, or at
// the upper one with w <= 0. Unknowns are taken up one by one. Those taken up before are kept right: they
// move between the bounds and the factored part of the matrix. It serves joints; contacts iterate by
// themselves (contact.h).
class MlcpSolver {
  public:
    // `a` is symmetric and positive definite, row by row; the bounds must enclose 0 and may be infinite.
    // Returns the number of unknowns at a bound, or -1 when the values allow no solution.
    int Solve(int n, const double* a, const double* b, const double* lower, const double* upper, double* x);

  private:
    enum Place : char { untouched, free, atLower, atUpper };

    double A(int i, int k) const { return matrix[size_t(i) * size_t(count) + size_t(k)]; }
    double* Factor(int row) { return factor.data() + size_t(row) * size_t(count); }
    void FindDirection(int driven, double sign);
    void SolveRow(int driven);
    void Free(int index);  // `SolveRow` must have been called for this index just before
    void Hold(int index, Place at);
    bool Drive(int driven, double* x, const double* lower, const double* upper);

    int count = 0;
    const double* matrix = nullptr;
    std::vector<double> factor, inverseDiagonal;  // L D Lt of the free unknowns, in the order of `freeOnes`
    std::vector<int> freeOnes;
    std::vector<Place> places;
    std::vector<double> slack, solvedRow, scaledRow, direction, slackDirection, update;
};
