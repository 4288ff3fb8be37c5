// How bodies turn that no torque acts on. The constraint library and the articulated model both use it.
#include "physics/freerotation.h"

Vec3d FreeTurn(const Vec3d& w, const Vec3d& l, const Matrix33d& inverseInertia, double step) {
    const Vec3d gyroscopic = Cross(w, l);
    const Vec3d a = inverseInertia * gyroscopic;
    const Vec3d k = Cross(w, gyroscopic) + Cross(a, l);
    const Vec3d m = inverseInertia * k + Cross(a, w);
    const Vec3d y = m * (step / 3) - a;
    return w * step - a * (0.5 * step * step) + (m / 6 + Cross(y, w) / 12) * (step * step * step);
}

// Works out the quaternion first, from a component that is not near 0, so that half turns come out right too.
Vec3d RotationVector(const Matrix33d& m) {
    double w, v[3];
    const double trace = m[0][0] + m[1][1] + m[2][2];
    if (1 + trace > 0.0625) {
        w = std::sqrt(1 + trace) / 2;
        v[0] = (m[2][1] - m[1][2]) / (4 * w);
        v[1] = (m[0][2] - m[2][0]) / (4 * w);
        v[2] = (m[1][0] - m[0][1]) / (4 * w);
    } else {
        int i = m[1][1] > m[0][0] ? 1 : 0;
        if (m[2][2] > m[i][i]) i = 2;
        const int j = (i + 1) % 3, k = (i + 2) % 3;
        v[i] = std::sqrt(1 + m[i][i] - m[j][j] - m[k][k]) / 2;
        v[j] = (m[i][j] + m[j][i]) / (4 * v[i]);
        v[k] = (m[i][k] + m[k][i]) / (4 * v[i]);
        w = (m[k][j] - m[j][k]) / (4 * v[i]);
    }
    const Vec3d vector = Vec3d(v[0], v[1], v[2]) * (w < 0 ? -1 : 1);
    const double length = vector.Length();
    return length < 1e-12 ? vector * 2 : vector * (2 * std::atan2(length, std::fabs(w)) / length);
}

void TurnOrientation(Matrix33d& orientation, const Vec3d& turn) {
    const double angle = turn.Length();
    if (angle > 0) orientation.RotateAxisAngleSmall(angle, turn / angle);
}

Matrix33d RotatedDiagonal(const Matrix33d& r, const Vec3d& d) {
    Matrix33d result;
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
