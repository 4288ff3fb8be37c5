// How free bodies turn, for both families of bodies.
#include "physics/rotation.h"

// Works out how far a body turns in a step without torque, and turns its axes and moments along.
// In FreeTurn, -a is the angular acceleration and m its rate of change, which gives the terms in
// the step's square and cube; with w parallel to l, only w * step remains.
Vec3d FreeTurn(const Vec3d& w, const Vec3d& l, const Matrix33d& inverseInertia, double step) {
    const Vec3d gyroscopic = Cross(w, l);
    const Vec3d a = inverseInertia * gyroscopic;
    const Vec3d k = Cross(w, gyroscopic) + Cross(a, l);
    const Vec3d m = inverseInertia * k + Cross(a, w);
    const Vec3d y = m * (step / 3) - a;
    return w * step - a * (0.5 * step * step) + (m / 6 + Cross(y, w) / 12) * (step * step * step);
}

void TurnOrientation(Matrix33d& orientation, const Vec3d& turn) {
    const double angle = turn.Length();
    // Without a turn there is no axis, and the division would give NaN.
    if (angle > 0) orientation.RotateAxisAngleSmall(angle, turn / angle);
}

Matrix33d RotatedDiagonal(const Matrix33d& r, const Vec3d& d) {
    Matrix33d result;
    // Each value is computed once and written to both halves, so the result is exactly symmetric.
    for (int i = 0; i < 3; ++i)
        for (int k = 0; k <= i; ++k)
            result[i][k] = result[k][i] =
                r[i][0] * d.x * r[k][0] + r[i][1] * d.y * r[k][1] + r[i][2] * d.z * r[k][2];
    return result;
}

Vec3d RotatedDiagonalTimes(const Matrix33d& r, const Vec3d& d, const Vec3d& v) {
    const Vec3d local = r.TransposeTimes(v);
    return r * Vec3d(local.x * d.x, local.y * d.y, local.z * d.z);
}
