// Solvers for the constraint systems of three common car layouts, whose sparsity never changes.
//
// A solver stores each row from its first entry to the last. Eliminating the rows in their order makes no new
// entries, so the factor replaces the matrix in place, without index lists or allocations.
#pragma once

class pmModelSolver {
  public:
    virtual ~pmModelSolver() = default;
    virtual double* GetVector() = 0;  // the right-hand side; after FactorSolve the solution
    // Row pointers, valid for the columns from a row's first to its last entry.
    virtual double* const* GetRows() = 0;
    virtual bool AcceptsSize(int n) const = 0;
    // True when the entries above the diagonal of a dense matrix are non-zero just where the pattern says.
    virtual bool MatchesPattern(const double* const* rows, int n) const = 0;
    // Factors the matrix, of which it reads the lower triangle, and solves. The matrix is used up.
    virtual void FactorSolve() = 0;
    // Uncouples a row, so that its solution is 0. Rows that aren't there are ignored.
    virtual void ReleaseRow(int row) = 0;
    virtual void Clear() = 0;
};

// The solvers are shared by all models, so only one thread may step them, and a model must have read its
// solution before another one begins. None for an index outside 0 to 2.
pmModelSolver* GetModelSolver(int type);
