#include "physics/subsystem.h"

#include <set>

namespace pTavik {

void pmSubsystem::AddConstraint(pmBaseConstraint& constraint) {
    // The same constraint twice would leave the group without a solution.
    if (std::find(constraints.begin(), constraints.end(), &constraint) == constraints.end())
        constraints.push_back(&constraint);
}

void pmSubsystem::RemoveConstraint(pmBaseConstraint& constraint) { std::erase(constraints, &constraint); }

void pmSubsystem::ReplaceConstraint(pmBaseConstraint& old, pmBaseConstraint& by) {
    std::replace(constraints.begin(), constraints.end(), &old, &by);
}

void pmSubsystem::Clear() {
    constraints.clear();
    name.clear();
    held = 0;
}

int pmSubsystem::CountRestrictedMotions() const {
    int count = 0;
    for (pmBaseConstraint* constraint : constraints) count += int(constraint->GetRows().size());
    return count;
}

int pmSubsystem::CountUniqueMotions() const {
    std::set<std::pair<const pmPointMass*, bool>> motions;  // true: the body's rotation, false: its velocity
    for (pmBaseConstraint* constraint : constraints) {
        static_cast<void>(
            constraint->GetScalarParam(pmBaseConstraint::CurrentError));  // brings the rows up to date
        for (const pmRow& row : constraint->GetRows())
            for (int i = 0; i < row.partCount; ++i) {
                const pmRow::Part& part = row.parts[size_t(i)];
                if (part.linear != Vec3d() && part.body->inverseMass > 0) motions.emplace(part.body, false);
                if (part.rigid && part.rigid->worldInverseInertia * part.angular != Vec3d())
                    motions.emplace(part.body, true);
            }
    }
    return int(motions.size());
}

// Fills the matrix with the speed that each row gains from another one's impulse of 1. The solver looks for
// whole impulses, not for changes, since its bounds must enclose 0.
void pmSubsystem::Assemble() {
    const size_t n = rows.size();
    matrix.assign(n * n, 0.0);
    wanted.resize(n), lower.resize(n), upper.resize(n), impulses.resize(n);
    for (size_t i = 0; i < n; ++i)
        for (size_t k = 0; k <= i; ++k) {
            double sum = 0;
            for (int a = 0; a < rows[i]->partCount; ++a)
                for (int b = 0; b < rows[k]->partCount; ++b) {
                    const pmRow::Part &p = rows[i]->parts[size_t(a)], &q = rows[k]->parts[size_t(b)];
                    if (p.body != q.body) continue;
                    sum += Dot(p.linear, q.linear) * p.body->inverseMass;
                    if (p.rigid && q.rigid) sum += Dot(p.angular, p.rigid->worldInverseInertia * q.angular);
                }
            matrix[i * n + k] = matrix[k * n + i] = sum;
        }
    for (size_t i = 0; i < n; ++i) {
        const pmRow& row = *rows[i];
        wanted[i] = row.bias - row.Speed();
        for (size_t k = 0; k < n; ++k) wanted[i] += matrix[i * n + k] * rows[k]->impulse;
        lower[i] = row.lower, upper[i] = row.upper;
    }
    // Loops restrict some motions twice. A trace of softness keeps them solvable.
    constexpr double trace = 1e-9;
    for (size_t i = 0; i < n; ++i) matrix[i * n + i] += rows[i]->softness + trace * matrix[i * n + i];
}

// A quick way for most solves, in which no impulse or only one is at its bound. False when there are more.
bool pmSubsystem::SolveWithFewHeld() {
    const size_t n = rows.size();
    size_t fixed = n;  // the row whose impulse is at its bound
    double bound = 0;
    for (int attempt = 0; attempt < 2; ++attempt) {
        trialMatrix = matrix;
        trial = wanted;
        if (fixed < n) {
            for (size_t i = 0; i < n; ++i) {
                trial[i] -= matrix[i * n + fixed] * bound;
                trialMatrix[i * n + fixed] = trialMatrix[fixed * n + i] = i == fixed;
            }
            trial[fixed] = bound;
        }
        LdltFactorSolve(trialMatrix.data(), trial.data(), int(n));
        int outside = 0;
        size_t last = n;
        for (size_t i = 0; i < n; ++i)
            if (i != fixed && !(trial[i] > lower[i] && trial[i] < upper[i])) ++outside, last = i;
        if (outside == 0) {
            held = attempt;
            impulses = trial;
            return true;
        }
        if (outside > 1 || attempt == 1 || std::isnan(trial[last])) return false;
        fixed = last;
        bound = trial[last] <= lower[last] ? lower[last] : upper[last];
    }
    return false;
}

void pmSubsystem::Solve() {
    rows.clear();
    for (pmBaseConstraint* constraint : constraints)
        for (pmRow& row : constraint->GetRows())
            if (row.on) rows.push_back(&row);
    if (rows.empty()) return;
    Assemble();
    if (held > 1 || !SolveWithFewHeld())
        held = solver.Solve(int(rows.size()), matrix.data(), wanted.data(), lower.data(), upper.data(),
                            impulses.data());
    if (held < 0 ||
        std::any_of(impulses.begin(), impulses.end(), [](double x) { return !std::isfinite(x); })) {
        held = 2;  // as if two were at their bounds: the next solve skips the quick way
        return;
    }
    for (size_t i = 0; i < rows.size(); ++i) {
        const double impulse = std::clamp(impulses[i], lower[i], upper[i]);
        rows[i]->Apply(impulse - rows[i]->impulse);
        rows[i]->impulse = impulse;
    }
}

}  // namespace pTavik
