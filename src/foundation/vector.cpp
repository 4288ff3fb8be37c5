#include "foundation/vector.h"

#include <algorithm>
#include <limits>

template <class T>
void Matrix3<T>::SetEuler(T x, T y, T z) {
    const T sx = std::sin(x), cx = std::cos(x);
    const T sy = std::sin(y), cy = std::cos(y);
    const T sz = std::sin(z), cz = std::cos(z);
    *this = {{{cz * cy + sz * sy * sx, cz * sy * sx - sz * cy, sy * cx},
              {sz * cx, cz * cx, -sx},
              {sz * cy * sx - cz * sy, cz * cy * sx + sz * sy, cy * cx}}};
}

template <class T>
Vector3<T> Matrix3<T>::GetEuler() const {
    if (std::abs(m[1][2]) >= 1)
        return {-std::asin(std::clamp<T>(m[1][2], -1, 1)), std::atan2(-m[2][0], m[0][0]), 0};
    return {-std::asin(m[1][2]), std::atan2(m[0][2], m[2][2]), std::atan2(m[1][0], m[1][1])};
}

template <class T>
void Matrix3<T>::SetRotationYZ(T a, T b) {
    const T sa = std::sin(a), ca = std::cos(a), sb = std::sin(b), cb = std::cos(b);
    *this = {{{ca * cb, -ca * sb, sa}, {sb, cb, 0}, {-sa * cb, sa * sb, ca}}};
}

template <class T>
void Matrix3<T>::SetProduct(const Matrix3& a, const Matrix3& b) {
    *this = a * b;
}
template <class T>
void Matrix3<T>::SetProductTransposed(const Matrix3& a, const Matrix3& b) {
    *this = a * Transposed(b);
}
template <class T>
void Matrix3<T>::SetTransposeProduct(const Matrix3& a, const Matrix3& b) {
    *this = Transposed(a) * b;
}

namespace {

// Rotates columns a and b of the matrix within the plane that they span.
template <class T>
void MixColumns(Matrix3<T>& matrix, int a, int b, T angle) {
    const T s = std::sin(angle), c = std::cos(angle);
    const Vector3<T> columnA = matrix.Column(a), columnB = matrix.Column(b);
    matrix.SetColumn(a, columnA * c + columnB * s);
    matrix.SetColumn(b, columnB * c - columnA * s);
}

template <class T>
Matrix3<T> RodriguesMatrix(T s, T oneMinusC, const Vector3<T>& u) {
    const T c = 1 - oneMinusC;
    return {{{c + u.x * u.x * oneMinusC, u.x * u.y * oneMinusC - u.z * s, u.x * u.z * oneMinusC + u.y * s},
             {u.y * u.x * oneMinusC + u.z * s, c + u.y * u.y * oneMinusC, u.y * u.z * oneMinusC - u.x * s},
             {u.z * u.x * oneMinusC - u.y * s, u.z * u.y * oneMinusC + u.x * s, c + u.z * u.z * oneMinusC}}};
}

void ApplyTurn(Matrix33& matrix, const Matrix33& turn) { matrix = matrix * turn; }
void ApplyTurn(Matrix33d& matrix, const Matrix33d& turn) { matrix = turn * matrix; }

}  // namespace

template <class T>
void Matrix3<T>::RotateX(T angle) {
    MixColumns(*this, 1, 2, angle);
}
template <class T>
void Matrix3<T>::RotateY(T angle) {
    MixColumns(*this, 2, 0, angle);
}
template <class T>
void Matrix3<T>::RotateZ(T angle) {
    MixColumns(*this, 0, 1, angle);
}

template <class T>
void Matrix3<T>::RotateAxisAngle(T angle, const Vector3<T>& axis) {
    ApplyTurn(*this, RodriguesMatrix(std::sin(angle), 1 - std::cos(angle), axis));
}

template <class T>
void Matrix3<T>::RotateAxisAngleSmall(T angle, const Vector3<T>& axis) {
    constexpr T seriesLimit = T(0.0377);  // beyond it the short series loses precision
    if (std::abs(angle) >= seriesLimit) return RotateAxisAngle(angle, axis);
    const T a2 = angle * angle;
    const T s = angle * (1 - a2 / 6 * (1 - a2 / 20 * (1 - a2 / 42)));
    const T oneMinusC = a2 / 2 * (1 - a2 / 12 * (1 - a2 / 30));
    ApplyTurn(*this, RodriguesMatrix(s, oneMinusC, axis));
}

template <class T>
void Matrix3<T>::Orthonormalize() {
    constexpr double tolerance = 2.6645352591003757e-15;
    constexpr int mostRounds = 32;  // a float matrix may never meet the tolerance
    const auto squaredNorm = [](const Matrix3& a) {
        T sum = 0;
        for (const auto& row : a.m)
            for (const T value : row) sum += value * value;
        return sum;
    };
    for (int round = 0; round < mostRounds; ++round) {
        const T norm = squaredNorm(*this);
        if (std::abs(double(norm) - 3) <= tolerance) return;
        // The inverse, transposed: its rows are the cross products of this matrix's rows, divided by the
        // determinant.
        Matrix3 inverse;
        for (int i = 0; i < 3; ++i) {
            const Vector3<T> cofactors = Cross(Row((i + 1) % 3), Row((i + 2) % 3));
            inverse.m[i][0] = cofactors.x, inverse.m[i][1] = cofactors.y, inverse.m[i][2] = cofactors.z;
        }
        const T determinant = Dot(Row(0), inverse.Row(0));
        for (auto& row : inverse.m)
            for (T& value : row) value /= determinant;
        const T g = std::sqrt(std::sqrt(squaredNorm(inverse) / norm));
        Matrix3 next;
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j) next.m[i][j] = T(0.5) * (g * m[i][j] + inverse.m[i][j] / g);
        if (next == *this) return;
        *this = next;
    }
}

template <class T>
Quaternion Matrix3<T>::ToQuaternion() const {
    const T trace = m[0][0] + m[1][1] + m[2][2];
    if (1 + trace > T(0.0625)) {
        const T w = std::sqrt(1 + trace) / 2;
        return {float(w), float((m[2][1] - m[1][2]) / (4 * w)), float((m[0][2] - m[2][0]) / (4 * w)),
                float((m[1][0] - m[0][1]) / (4 * w))};
    }
    int i = 0;
    if (m[1][1] > m[0][0]) i = 1;
    if (m[2][2] > m[i][i]) i = 2;
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    const T largest = std::sqrt(std::max<T>(0, 1 + m[i][i] - m[j][j] - m[k][k])) / 2;
    T v[3];
    v[i] = largest;
    v[j] = (m[j][i] + m[i][j]) / (4 * largest);
    v[k] = (m[k][i] + m[i][k]) / (4 * largest);
    return {float((m[k][j] - m[j][k]) / (4 * largest)), float(v[0]), float(v[1]), float(v[2])};
}

template <class T>
void Matrix3<T>::FromQuaternion(const Quaternion& q) {
    const T w = q.w, x = q.x, y = q.y, z = q.z;
    *this = {{{1 - 2 * (y * y + z * z), 2 * (x * y - w * z), 2 * (x * z + w * y)},
              {2 * (x * y + w * z), 1 - 2 * (x * x + z * z), 2 * (y * z - w * x)},
              {2 * (x * z - w * y), 2 * (y * z + w * x), 1 - 2 * (x * x + y * y)}}};
}

template struct Matrix3<float>;
template struct Matrix3<double>;

void Quaternion::Normalize() {
    const float length = std::sqrt(w * w + x * x + y * y + z * z);
    if (length > 0) *this = {w / length, x / length, y / length, z / length};
}

Quaternion Quaternion::Slerp(const Quaternion& a, const Quaternion& b, float t) {
    constexpr float linearBelow = 0.02f;  // nearly parallel: the sine in the divisor would vanish
    float cosine = a.w * b.w + a.x * b.x + a.y * b.y + a.z * b.z;
    const float sign = cosine < 0 ? -1.0f : 1.0f;
    cosine *= sign;
    float fromA = 1 - t, fromB = t;
    if (1 - cosine >= linearBelow) {
        const float angle = std::acos(cosine), sine = std::sin(angle);
        fromA = std::sin((1 - t) * angle) / sine;
        fromB = std::sin(t * angle) / sine;
    }
    fromB *= sign;
    return {fromA * a.w + fromB * b.w, fromA * a.x + fromB * b.x, fromA * a.y + fromB * b.y,
            fromA * a.z + fromB * b.z};
}

Quaternion EulerToQuaternion(float x, float y, float z) {
    const float sx = std::sin(x / 2), cx = std::cos(x / 2);
    const float sy = std::sin(y / 2), cy = std::cos(y / 2);
    const float sz = std::sin(z / 2), cz = std::cos(z / 2);
    return {cx * cy * cz + sx * sy * sz, sx * cy * cz + cx * sy * sz, cx * sy * cz - sx * cy * sz,
            cx * cy * sz - sx * sy * cz};
}

Vec3 QuaternionToEuler(const Quaternion& q) { return QuaternionToMatrix33(q).GetEuler(); }
Quaternion Matrix33ToQuaternion(const Matrix33& m) { return m.ToQuaternion(); }
Matrix33 QuaternionToMatrix33(const Quaternion& q) {
    Matrix33 m;
    m.FromQuaternion(q);
    return m;
}

Vec3 QuaternionToRotationVector(const Quaternion& q) {
    if (std::fabs(q.w) >= 1) return {};
    const float scale = 2 * std::acos(q.w) / std::sqrt(1 - q.w * q.w);
    return Vec3{q.x, q.y, q.z} * scale;
}

ShortVec3 RoundVec3ToShort(const Vec3& v) {
    const auto round = [](float value) -> short {
        if (value > 255.99f) return 32767;
        if (value < -255.99f) return -32767;
        return short(RoundFloatToInt(value * 128));
    };
    return {round(v.x), round(v.y), round(v.z)};
}

OrthonormalBasis MakeOrthonormalBasis(const Vec3d& v) {
    const Vec3d u = v.Normalized();
    const Vec3d helper = std::abs(u.x) >= 0.7 ? Vec3d{0, 1, 0} : Vec3d{1, 0, 0};
    const Vec3d p1 = Cross(u, helper).Normalized();
    return {u, p1, Cross(u, p1).Normalized()};
}

Vec3d RotationVectorBetween(const Vec3d& a, const Vec3d& b) {
    const Vec3d axis = Cross(a, b);
    const double length = axis.Length(), cosine = Dot(a, b);
    if (length == 0 || cosine > 1) return {};
    return axis * (std::acos(std::max(cosine, -1.0)) / length);
}

bool OrientationFromVectors(const Vec3& direction, const Vec3& up, Vec3& angles) {
    if (direction.LengthSquared() == 0 || up.LengthSquared() == 0) return false;
    const Vec3 d = direction.Normalized();
    Vec3 side = Cross(d, up).Normalized();
    Vec3 upright = Cross(side, d);
    if (upright.y < 0) side = -side, upright = -upright;
    angles = {std::asin(std::clamp(d.y, -1.0f, 1.0f)), std::atan2(-d.x, -d.z), std::atan2(side.y, upright.y)};
    return true;
}

OrientationAxes AxesFromOrientation(const Vec3& angles) {
    Matrix33 m;
    m.SetEuler(angles);
    return {-m.Column(2), m.Column(1), m.Column(0)};
}
