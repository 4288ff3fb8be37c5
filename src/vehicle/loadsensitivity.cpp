/*
 * Finds the cubic by solving four linear equations for c3 to c0: the value and slope at no load,
 * and the value and slope at the end load. The float version solves in double and then narrows the
 * result.
 */
#include "vehicle/loadsensitivity.h"

#include "foundation/linear.h"

bool LoadSensitivityCurve::Fit(double load, double multiplier, double slope, double sensitivity) {
    const double l = load, s = -std::fabs(slope), v = std::clamp(sensitivity, 0.0, 1.0);
    endLoad = load;
    double rows[4][5] = {
        {0, 0, 0, 1, 1},
        {0, 0, 1, 0, s},
        {l * l * l, l * l, l, 1, v},
        {3 * l * l, 2 * l, 1, 0, 0},
    };
    // SolveLinear4 gives 0 on success and leaves the answer in the last column. A load of 0 has no
    // solution, as the cubic terms vanish from every row.
    const bool solved = SolveLinear4(rows) == 0;
    c3 = solved ? rows[0][4] * multiplier : 0;
    c2 = solved ? rows[1][4] * multiplier : 0;
    c1 = solved ? rows[2][4] * multiplier : 0;
    c0 = solved ? rows[3][4] * multiplier : multiplier;
    return solved;
}

bool LoadSensitivityCurveF::Fit(float slope, float sensitivity, float load) {
    LoadSensitivityCurve curve;
    const bool solved = curve.Fit(load, 1, slope, sensitivity);
    c3 = float(curve.c3), c2 = float(curve.c2), c1 = float(curve.c1), c0 = float(curve.c0);
    endLoad = float(curve.endLoad);
    return solved;
}
