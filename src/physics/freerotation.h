// How bodies turn that no torque acts on. The constraint library and the articulated model both use it.
#pragma once

#include "foundation/vector.h"

// The turn (axis times angle, world axes) of a torque-free body over a step, from its angular velocity w, its
// angular momentum l and its world inverse inertia. A third-order series: the plain step * w would feed
// energy into every body that is not a ball.
Vec3d FreeTurn(const Vec3d& w, const Vec3d& l, const Matrix33d& inverseInertia, double step);

// The rotation vector (axis times angle, up to half a turn) of a rotation matrix.
Vec3d RotationVector(const Matrix33d& m);

// Turns an orientation by a rotation vector in world axes.
void TurnOrientation(Matrix33d& orientation, const Vec3d& turn);

// R diag(d) Rt
Matrix33d RotatedDiagonal(const Matrix33d& r, const Vec3d& d);
// R diag(d) Rt v
Vec3d RotatedDiagonalTimes(const Matrix33d& r, const Vec3d& d, const Vec3d& v);
