// Small linear algebra in double precision.
#include "foundation/linear.h"

namespace {

// Gauss-Jordan elimination; `exchange` swaps two rows, or the pointers to them.
template <class Rows, class Exchange>
int Eliminate(Rows& rows, int n, Exchange exchange) {
    for (int column = 0; column < n; ++column) {
        int pivot = column;
        for (int row = column + 1; row < n; ++row)
            if (std::fabs(rows[row][column]) > std::fabs(rows[pivot][column])) pivot = row;
        if (rows[pivot][column] == 0) return -1;
        if (pivot != column) exchange(pivot, column);
        const double scale = 1 / rows[column][column];
        for (int k = column; k <= n; ++k) rows[column][k] *= scale;
        for (int row = 0; row < n; ++row) {
            const double factor = rows[row][column];
            if (row == column || factor == 0) continue;
            for (int k = column; k <= n; ++k) rows[row][k] -= factor * rows[column][k];
        }
    }
    return 0;
}

}  // namespace

int SolveLinear3(double (&rows)[3][4]) {
    return Eliminate(rows, 3, [&](int a, int b) { std::swap(rows[a], rows[b]); });
}

int SolveLinear4(double (&rows)[4][5]) {
    return Eliminate(rows, 4, [&](int a, int b) { std::swap(rows[a], rows[b]); });
}

int SolveLinearSystem(double** rows, int n) {
    return Eliminate(rows, n, [&](int a, int b) { std::swap(rows[a], rows[b]); });
}

SymmetricEigen SymmetricEigen3(const Matrix33d& symmetric) {
    constexpr int maxSweeps = 50;  // a few are enough: each one squares what is left beside the diagonal
    SymmetricEigen result;
    Matrix33d a = symmetric;
    Matrix33d& v = result.vectors;
    for (int sweep = 0; sweep < maxSweeps; ++sweep) {
        const double rest = std::fabs(a[0][1]) + std::fabs(a[0][2]) + std::fabs(a[1][2]);
        if (rest == 0) break;
        const double threshold = sweep < 3 ? 0.2 * rest / 9 : 0;
        for (int p = 0; p < 2; ++p)
            for (int q = p + 1; q < 3; ++q) {
                const double element = a[p][q], size = std::fabs(element);
                // The element is too small to change either eigenvalue any more.
                if (sweep > 3 && std::fabs(a[p][p]) + 100 * size == std::fabs(a[p][p]) &&
                    std::fabs(a[q][q]) + 100 * size == std::fabs(a[q][q])) {
                    a[p][q] = a[q][p] = 0;
                    continue;
                }
                if (size <= threshold) continue;
                const double theta = (a[q][q] - a[p][p]) / (2 * element);
                const double t = std::copysign(1 / (std::fabs(theta) + std::hypot(theta, 1.0)), theta);
                const double c = 1 / std::hypot(t, 1.0), s = t * c;
                const int r = 3 - p - q;
                const double arp = a[r][p], arq = a[r][q];
                a[p][p] -= t * element;
                a[q][q] += t * element;
                a[p][q] = a[q][p] = 0;
                a[r][p] = a[p][r] = c * arp - s * arq;
                a[r][q] = a[q][r] = s * arp + c * arq;
                for (int i = 0; i < 3; ++i) {
                    const double vp = v[i][p], vq = v[i][q];
                    v[i][p] = c * vp - s * vq;
                    v[i][q] = s * vp + c * vq;
                }
            }
    }
    result.values = {a[0][0], a[1][1], a[2][2]};
    return result;
}

void SparseLdltSolver::Analyse(const double* const* rows, int n) {
    Free();
    // touched[i * n + k]: the factor has an entry in row i, column k.
    std::vector<char> touched(size_t(n) * size_t(n));
    const auto at = [&](int i, int k) -> char& { return touched[size_t(i) * size_t(n) + size_t(k)]; };
    for (int i = 0; i < n; ++i)
        for (int k = 0; k < i; ++k) at(i, k) = rows[i][k] != 0;
    columnStarts.push_back(0);
    for (int k = 0; k < n; ++k) {
        const size_t start = rowLists.size();
        for (int i = k + 1; i < n; ++i)
            if (at(i, k)) rowLists.push_back(uint8_t(i));
        // Eliminating the column couples every pair of its rows.
        for (size_t a = start; a < rowLists.size(); ++a)
            for (size_t b = start; b < a; ++b) at(rowLists[a], rowLists[b]) = 1;
        columnStarts.push_back(uint32_t(rowLists.size()));
    }
}

void SparseLdltSolver::FactorSolve(double** rows, double* vector, int n) const {
    for (int k = 0; k < n; ++k) {
        const uint8_t* const first = rowLists.data() + columnStarts[size_t(k)];
        const uint8_t* const last = rowLists.data() + columnStarts[size_t(k) + 1];
        const double inverse = 1 / rows[k][k];
        rows[k][k] = inverse;
        const double value = vector[k];
        for (const uint8_t* i = first; i != last; ++i) {
            double* const row = rows[*i];
            const double l = row[k] * inverse;
            // The products need column k as it was before its division by the pivot. The rows from *i on
            // still have it so, those above *i no longer.
            for (const uint8_t* j = i; j != last; ++j) rows[*j][*i] -= l * rows[*j][k];
            row[k] = l;
            vector[*i] -= l * value;
        }
    }
    for (int k = n - 1; k >= 0; --k) {
        double value = vector[k] * rows[k][k];
        for (uint32_t i = columnStarts[size_t(k)]; i < columnStarts[size_t(k) + 1]; ++i)
            value -= rows[rowLists[i]][k] * vector[rowLists[i]];
        vector[k] = value;
    }
}
