// Vectors, 3 x 3 orientation matrices and quaternions. y is up, a body looks along -z, its left is +x.
// Matrices are row-major and turn body vectors, taken as columns, into world vectors.
#pragma once

#include <cmath>

template <class T>
struct Vector3 {
    T x{}, y{}, z{};

    constexpr Vector3() = default;
    constexpr Vector3(T ax, T ay, T az) : x(ax), y(ay), z(az) {}
    template <class U>
    constexpr explicit Vector3(const Vector3<U>& v) : x(T(v.x)), y(T(v.y)), z(T(v.z)) {}

    constexpr T& operator[](int i) { return i == 0 ? x : i == 1 ? y : z; }
    constexpr const T& operator[](int i) const { return i == 0 ? x : i == 1 ? y : z; }
    constexpr Vector3 operator-() const { return {-x, -y, -z}; }
    constexpr Vector3& operator+=(const Vector3& v) { return *this = {x + v.x, y + v.y, z + v.z}; }
    constexpr Vector3& operator-=(const Vector3& v) { return *this = {x - v.x, y - v.y, z - v.z}; }
    constexpr Vector3& operator*=(T s) { return *this = {x * s, y * s, z * s}; }
    friend constexpr Vector3 operator+(Vector3 a, const Vector3& b) { return a += b; }
    friend constexpr Vector3 operator-(Vector3 a, const Vector3& b) { return a -= b; }
    friend constexpr Vector3 operator*(Vector3 a, T s) { return a *= s; }
    friend constexpr Vector3 operator*(T s, Vector3 a) { return a *= s; }
    friend constexpr Vector3 operator/(const Vector3& a, T s) { return {a.x / s, a.y / s, a.z / s}; }
    friend constexpr bool operator==(const Vector3&, const Vector3&) = default;

    constexpr T LengthSquared() const { return x * x + y * y + z * z; }
    T Length() const { return std::sqrt(LengthSquared()); }
    // Unit length; a zero vector stays zero.
    Vector3 Normalized() const {
        const T length = Length();
        return length > 0 ? *this / length : *this;
    }
    bool IsFinite() const { return std::isfinite(x) && std::isfinite(y) && std::isfinite(z); }
};

template <class T>
constexpr T Dot(const Vector3<T>& a, const Vector3<T>& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
template <class T>
constexpr Vector3<T> Cross(const Vector3<T>& a, const Vector3<T>& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

using Vec3 = Vector3<float>;
using Vec3d = Vector3<double>;

struct Quaternion;

template <class T>
struct Matrix3 {
    T m[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

    constexpr T* operator[](int row) { return m[row]; }
    constexpr const T* operator[](int row) const { return m[row]; }
    constexpr Vector3<T> Column(int i) const { return {m[0][i], m[1][i], m[2][i]}; }
    constexpr Vector3<T> Row(int i) const { return {m[i][0], m[i][1], m[i][2]}; }
    constexpr void SetColumn(int i, const Vector3<T>& v) { m[0][i] = v.x, m[1][i] = v.y, m[2][i] = v.z; }
    friend constexpr bool operator==(const Matrix3&, const Matrix3&) = default;

    // Turns a body vector into a world vector. `TransposeTimes` turns it back.
    constexpr Vector3<T> operator*(const Vector3<T>& v) const {
        return {m[0][0] * v.x + m[0][1] * v.y + m[0][2] * v.z, m[1][0] * v.x + m[1][1] * v.y + m[1][2] * v.z,
                m[2][0] * v.x + m[2][1] * v.y + m[2][2] * v.z};
    }
    constexpr Vector3<T> TransposeTimes(const Vector3<T>& v) const {
        return {m[0][0] * v.x + m[1][0] * v.y + m[2][0] * v.z, m[0][1] * v.x + m[1][1] * v.y + m[2][1] * v.z,
                m[0][2] * v.x + m[1][2] * v.y + m[2][2] * v.z};
    }

    // Sets Ry(y) Rx(x) Rz(z), with angles in radians. `GetEuler` gives the angles back.
    void SetEuler(T x, T y, T z);
    void SetEuler(const Vector3<T>& angles) { SetEuler(angles.x, angles.y, angles.z); }
    Vector3<T> GetEuler() const;
    // Sets Ry(a) Rz(b).
    void SetRotationYZ(T a, T b);

    void SetProduct(const Matrix3& a, const Matrix3& b);            // A B
    void SetProductTransposed(const Matrix3& a, const Matrix3& b);  // A Bt
    void SetTransposeProduct(const Matrix3& a, const Matrix3& b);   // At B

    // M := M R(angle) about a body axis.
    void RotateX(T angle);
    void RotateY(T angle);
    void RotateZ(T angle);

    // A turn about a unit axis. The axis is one of the body for floats and one of the world for doubles,
    // as the angular velocities of their users are. The small form is quick for tiny angles.
    void RotateAxisAngle(T angle, const Vector3<T>& axis);
    void RotateAxisAngleSmall(T angle, const Vector3<T>& axis);

    // The nearest rotation; the determinant must be positive.
    void Orthonormalize();

    Quaternion ToQuaternion() const;
    void FromQuaternion(const Quaternion& q);
};

template <class T>
constexpr Matrix3<T> operator*(const Matrix3<T>& a, const Matrix3<T>& b) {
    Matrix3<T> product;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            product.m[i][j] = a.m[i][0] * b.m[0][j] + a.m[i][1] * b.m[1][j] + a.m[i][2] * b.m[2][j];
    return product;
}
template <class T>
constexpr Matrix3<T> Transposed(const Matrix3<T>& a) {
    Matrix3<T> result;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) result.m[i][j] = a.m[j][i];
    return result;
}

using Matrix33 = Matrix3<float>;
using Matrix33d = Matrix3<double>;
extern template struct Matrix3<float>;
extern template struct Matrix3<double>;

struct Quaternion {
    float w = 1, x = 0, y = 0, z = 0;

    void Normalize();  // unchanged at length 0
    // Spherical blend of unit quaternions along the shorter way.
    static Quaternion Slerp(const Quaternion& a, const Quaternion& b, float t);
};

Quaternion EulerToQuaternion(float x, float y, float z);
Vec3 QuaternionToEuler(const Quaternion& q);
Quaternion Matrix33ToQuaternion(const Matrix33& m);
Matrix33 QuaternionToMatrix33(const Quaternion& q);
Vec3 QuaternionToRotationVector(const Quaternion& q);  // axis times angle

// --- small helpers --------------------------------------------------------------------------------
inline float AsinFloat(float v) { return std::asin(v); }
inline float Atan2Float(float y, float x) { return std::atan2(y, x); }
inline int RoundFloatToInt(float v) { return int(std::lrint(v)); }  // halves to even
constexpr Vec3 Vec3Lerp(const Vec3& a, const Vec3& b, float t) { return a + (b - a) * t; }

// A vector in whole steps of 1/128. Parts beyond 255.99 are cut to that.
struct ShortVec3 {
    short x, y, z;
};
ShortVec3 RoundVec3ToShort(const Vec3& v);

struct OrthonormalBasis {
    Vec3d u, p1, p2;  // u along the given vector
};
OrthonormalBasis MakeOrthonormalBasis(const Vec3d& v);

// The rotation (axis times angle) that takes one unit vector to another.
Vec3d RotationVectorBetween(const Vec3d& a, const Vec3d& b);

// The angles whose forward axis is the direction and whose up axis lies in the plane of both, upright.
// False, with the angles unchanged, when either is zero.
[[nodiscard]] bool OrientationFromVectors(const Vec3& direction, const Vec3& up, Vec3& angles);

struct OrientationAxes {
    Vec3 forward, up, side;
};
OrientationAxes AxesFromOrientation(const Vec3& angles);
