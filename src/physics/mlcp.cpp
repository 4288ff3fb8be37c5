/*
 * Factors dense symmetric matrices as L D L^T, in place for a plain system and row by row for a
 * set of unknowns that changes. Solve takes up one unknown at a time and holds it at a bound of 0
 * or gives it to Drive, which moves it from event to event. FindDirection reads the factor, Free
 * adds a row to it, and Hold takes one out. Slack is a x - b: 0 for free unknowns, tracked for
 * held ones and the driven one.
 */
#include "physics/mlcp.h"

void LdltFactorSolve(double* a, double* b, int n) {
    for (int i = 0; i < n; ++i) {
        double* const row = a + size_t(i) * size_t(n);
        double diagonal = row[i];
        for (int k = 0; k < i; ++k) {
            const double* const other = a + size_t(k) * size_t(n);
            // Leaves row[k] as the factor entry times its diagonal. The division waits for the
            // next loop, because later k still need the unscaled values.
            for (int j = 0; j < k; ++j) row[k] -= row[j] * other[j];
        }
        for (int k = 0; k < i; ++k) {
            // Scales the row and carries b forward. With a = [4 2; 2 3] and b = [8, 6], row 1 gets
            // the entry 0.5, the diagonal 3 - 2 * 0.5 = 2 and b[1] = 6 - 0.5 * 8 = 2.
            const double scaled = row[k] / a[size_t(k) * size_t(n) + size_t(k)];
            diagonal -= row[k] * scaled;
            row[k] = scaled;
            b[i] -= scaled * b[k];
        }
        row[i] = diagonal;
    }
    for (int i = n - 1; i >= 0; --i) {
        b[i] /= a[size_t(i) * size_t(n) + size_t(i)];
        for (int k = i + 1; k < n; ++k) b[i] -= a[size_t(k) * size_t(n) + size_t(i)] * b[k];
    }
}

// Works out the row that an unknown would add to the LDL^T factor, unscaled and scaled by the diagonal.
void MlcpSolver::SolveRow(int driven) {
    for (size_t i = 0; i < freeOnes.size(); ++i) {
        double value = A(driven, freeOnes[i]);
        const double* const row = Factor(int(i));
        for (size_t k = 0; k < i; ++k) value -= row[k] * solvedRow[k];
        solvedRow[i] = value;
        scaledRow[i] = value * inverseDiagonal[i];
    }
}

// Finds how the free unknowns follow when the driven one moves.
void MlcpSolver::FindDirection(int driven, double sign) {
    SolveRow(driven);
    const int size = int(freeOnes.size());
    for (int i = size - 1; i >= 0; --i) {
        double value = scaledRow[size_t(i)];
        for (int k = i + 1; k < size; ++k) value -= Factor(k)[i] * update[size_t(k)];
        update[size_t(i)] = value;
        // This sign keeps the free slacks at 0. With A = [4 2; 2 3], unknown 0 free and 1 driven
        // upwards, the direction of 0 is -0.5, and its slack changes by 4 * -0.5 + 2 = 0.
        direction[size_t(freeOnes[size_t(i)])] = -sign * value;
    }
}

void MlcpSolver::Free(int index) {
    const size_t size = freeOnes.size();
    double diagonal = A(index, index);
    for (size_t k = 0; k < size; ++k) {
        Factor(int(size))[k] = scaledRow[k];
        diagonal -= scaledRow[k] * solvedRow[k];
    }
    inverseDiagonal[size] = 1 / diagonal;
    freeOnes.push_back(index);
    places[size_t(index)] = free;
}

// Holds an unknown at a bound. If it was free, its row leaves the LDL^T factor, and the rows below get a
// rank-one update.
void MlcpSolver::Hold(int index, Place at) {
    places[size_t(index)] = at;
    const auto found = std::find(freeOnes.begin(), freeOnes.end(), index);
    if (found == freeOnes.end()) return;
    const int removed = int(found - freeOnes.begin()), size = int(freeOnes.size());
    freeOnes.erase(found);
    // The removed column is saved before the move below drops it. Entry i belongs to old row i, so
    // after the move new row k goes with update[k + 1].
    for (int i = removed + 1; i < size; ++i) update[size_t(i)] = Factor(i)[removed];
    double weight = 1 / inverseDiagonal[size_t(removed)];
    for (int i = removed + 1; i < size; ++i) {  // each row moves up by one place
        const double* const from = Factor(i);
        double* const to = Factor(i - 1);
        std::copy(from, from + removed, to);
        std::copy(from + removed + 1, from + i, to + removed);
        inverseDiagonal[size_t(i) - 1] = inverseDiagonal[size_t(i)];
    }
    for (int k = removed; k < size - 1; ++k) {  // adds weight * update * update^T
        const double value = update[size_t(k) + 1], old = 1 / inverseDiagonal[size_t(k)];
        const double diagonal = old + weight * value * value;
        const double gain = weight * value / diagonal;
        weight *= old / diagonal;
        inverseDiagonal[size_t(k)] = 1 / diagonal;
        for (int i = k + 1; i < size - 1; ++i) {
            // The old factor entry must reduce the update before it is changed itself. The reduced
            // value then serves this entry and the columns after it.
            update[size_t(i) + 1] -= value * Factor(i)[k];
            Factor(i)[k] += gain * update[size_t(i) + 1];
        }
    }
}

// Moves one unknown until its slack is 0 or it meets a bound. False when that leads nowhere.
bool MlcpSolver::Drive(int driven, double* x, const double* lower, const double* upper) {
    const int mostPasses = 20 * count + 50;  // only singular systems need more: they would never end
    for (int pass = 0; pass < mostPasses; ++pass) {
        const double sign = slack[size_t(driven)] <= 0 ? 1 : -1;
        FindDirection(driven, sign);
        direction[size_t(driven)] = sign;
        for (int i = 0; i < count; ++i) {
            // Free unknowns keep slack 0 by the choice of direction, and untouched ones get theirs
            // in Solve when their turn comes.
            if (i != driven && places[size_t(i)] != atLower && places[size_t(i)] != atUpper) continue;
            double change = sign * A(i, driven);
            for (int k : freeOnes) change += A(i, k) * direction[size_t(k)];
            slackDirection[size_t(i)] = change;
        }

        // Moves only as far as the first event: the driven unknown's slack is gone or it meets its bound, or
        // another unknown reaches a bound or leaves it.
        double step = -slack[size_t(driven)] / slackDirection[size_t(driven)];
        // The step starts as the length that brings the driven slack to 0: slack -6 changing at
        // rate 2 gives 3. If no event is nearer, the driven unknown becomes free.
        int changed = driven;
        Place to = free;
        const auto consider = [&](double length, int index, Place place) {
            if (length < step) step = length, changed = index, to = place;
        };
        if (sign > 0)
            consider(upper[driven] - x[driven], driven, atUpper);
        else
            consider(x[driven] - lower[driven], driven, atLower);
        for (int i = 0; i < count; ++i) {
            const double rate = slackDirection[size_t(i)];
            const bool leaves =
                (places[size_t(i)] == atLower && rate < 0) || (places[size_t(i)] == atUpper && rate > 0);
            // An unknown whose bounds are both 0 has no room to move, so it is never let go.
            if (i != driven && leaves && (lower[i] != 0 || upper[i] != 0))
                consider(-slack[size_t(i)] / rate, i, free);
        }
        for (int i : freeOnes) {
            const double speed = direction[size_t(i)];
            if (speed < 0) consider((lower[i] - x[i]) / speed, i, atLower);
            if (speed > 0) consider((upper[i] - x[i]) / speed, i, atUpper);
        }
        // Catches NaN as well as an infinite step, before either can reach x.
        if (!std::isfinite(step)) return false;

        for (int i : freeOnes) x[i] += step * direction[size_t(i)];
        x[driven] += step * sign;
        for (int i = 0; i < count; ++i)
            if (i == driven || places[size_t(i)] == atLower || places[size_t(i)] == atUpper)
                slack[size_t(i)] += step * slackDirection[size_t(i)];
        if (to == free) {
            slack[size_t(changed)] = 0;
            SolveRow(changed);
            Free(changed);
        } else {
            x[changed] = to == atLower ? lower[changed] : upper[changed];
            // The driven unknown keeps the slack it still has on reaching its bound. Another one
            // comes here from the free set, where slack is 0.
            slack[size_t(changed)] = changed == driven ? slack[size_t(changed)] : 0;
            Hold(changed, to);
        }
        if (changed == driven) return true;
    }
    return false;
}

int MlcpSolver::Solve(int n, const double* a, const double* b, const double* lower, const double* upper,
                      double* x) {
    count = n;
    matrix = a;
    freeOnes.clear();
    places.assign(size_t(n), untouched);
    factor.resize(size_t(n) * size_t(n));
    for (auto* list :
         {&inverseDiagonal, &slack, &solvedRow, &scaledRow, &direction, &slackDirection, &update})
        list->assign(size_t(n), 0.0);
    std::fill_n(x, n, 0.0);
    // The negated test also rejects NaN bounds. Past it, x = 0 lies within all bounds.
    for (int i = 0; i < n; ++i)
        if (!(lower[i] <= 0 && upper[i] >= 0)) return -1;

    const auto isUnbounded = [&](int i) { return std::isinf(lower[i]) && std::isinf(upper[i]); };
    for (bool unbounded : {true, false})  // unknowns without bounds come first, since they always stay free
        for (int i = 0; i < n; ++i) {
            if (isUnbounded(i) != unbounded) continue;
            // Unknowns not taken up yet are still 0 in x, so the residual counts only those
            // already settled.
            double residual = -b[i];
            for (int k = 0; k < n; ++k) residual += A(i, k) * x[k];
            slack[size_t(i)] = residual;
            if (lower[i] == 0 && residual >= 0)
                Hold(i, atLower);
            else if (upper[i] == 0 && residual <= 0)
                Hold(i, atUpper);
            else if (!Drive(i, x, lower, upper))
                return -1;
        }
    return n - int(freeOnes.size());
}
