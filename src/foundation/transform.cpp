#include "foundation/transform.h"
#include "foundation/units.h"

#include <algorithm>
#include <limits>

void Matrix44Multiply(const float* a, const float* b, float* out) {
    float product[16];
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            product[4 * i + j] = a[4 * i] * b[j] + a[4 * i + 1] * b[4 + j] + a[4 * i + 2] * b[8 + j] +
                                 a[4 * i + 3] * b[12 + j];
    std::copy_n(product, 16, out);
}

void Matrix44::SetProduct(const Matrix44& a, const Matrix44& b) {
    Matrix44Multiply(a.Data(), b.Data(), &m[0][0]);
    flags &= ~identityBit;
}

Matrix44 Matrix44::InvertRigid() const {
    Matrix44 inverse;
    inverse.flags = flags & identityBit;
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) inverse.m[i][j] = m[j][i];
        inverse.m[3][i] = -(m[3][0] * m[i][0] + m[3][1] * m[i][1] + m[3][2] * m[i][2]);
    }
    return inverse;
}

void Matrix44::SetRigidInverse(const Matrix44& rigid) { *this = rigid.InvertRigid(); }

void EngineTransform::SetPosition(float x, float y, float z) {
    position = {x, y, z};
    RebuildTranslation();
}

void EngineTransform::RebuildTranslation() {
    Vec3 translation = position;
    if (mode == view) {
        Matrix44 rotation = matrix;
        rotation.m[3][0] = rotation.m[3][1] = rotation.m[3][2] = 0;
        translation = TransformPoint(position, rotation);
    }
    matrix.m[3][0] = translation.x, matrix.m[3][1] = translation.y, matrix.m[3][2] = translation.z;
    matrix.flags &= ~Matrix44::identityBit;
}

void EngineTransform::SetAngles(float x, float y, float z) {
    constexpr float turn = 2 * piF;
    angles = {std::fmod(x, turn), std::fmod(y, turn), std::fmod(z, turn)};
    Matrix33 rotation;
    if (mode == view) {
        // Yaw, pitch, roll in row vectors: Ry' Rx' Rz', each the transpose of the column form.
        Matrix33 yaw, pitch, roll;
        yaw.RotateY(angles.y), pitch.RotateX(angles.x), roll.RotateZ(angles.z);
        rotation = roll * pitch * yaw;
    } else {
        rotation.SetEuler(angles);
    }
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) matrix.m[i][j] = rotation.m[j][i];
    RebuildTranslation();
}

void EngineTransform::SetScale(const Vec3& factors) {
    scale = factors;
    scalePending = true;
}

void EngineTransform::ApplyScale() {
    if (!scalePending) return;
    scalePending = false;
    SetAngles(angles);
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) matrix.m[i][j] *= scale[i];
}

Vec3 GetMatrixAngles(const Matrix44& matrix) {
    const auto& m = matrix.m;
    if (std::fabs(m[2][1]) >= 1)
        return {-std::asin(std::clamp(m[2][1], -1.0f, 1.0f)), std::atan2(-m[0][2], m[0][0]), 0};
    return {-std::asin(m[2][1]), std::atan2(m[2][0], m[2][2]), std::atan2(m[0][1], m[1][1])};
}

Vec3 RotateVector(const Vec3& v, const Matrix44& matrix) {
    const auto& m = matrix.m;
    return {v.x * m[0][0] + v.y * m[1][0] + v.z * m[2][0], v.x * m[0][1] + v.y * m[1][1] + v.z * m[2][1],
            v.x * m[0][2] + v.y * m[1][2] + v.z * m[2][2]};
}

Vec3 TransformPoint(const Vec3& point, const Matrix44& matrix) {
    return RotateVector(point, matrix) + Vec3{matrix.m[3][0], matrix.m[3][1], matrix.m[3][2]};
}

Matrix44 ReflectMatrix(const Matrix44* matrix, float a, float b, float c, float d) {
    const Vec3 normal{a, b, c};
    const float length = normal.Length();
    if (length == 0) return matrix ? *matrix : Matrix44();
    const float plane[4] = {a / length, b / length, c / length, d / length};
    Matrix44 reflection;
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 3; ++j) reflection.m[i][j] -= 2 * plane[i] * plane[j];
    reflection.flags = 0;
    if (!matrix) return reflection;
    Matrix44 result;
    result.SetProduct(*matrix, reflection);
    return result;
}

Matrix44 ClipToTexture(int width, int height, float depthBias) {
    Matrix44 matrix;
    matrix.flags = 0;
    matrix.m[0][0] = 0.5f;
    matrix.m[1][1] = -0.5f;
    matrix.m[3][0] = 0.5f + 0.5f / float(std::max(width, 1));
    matrix.m[3][1] = 0.5f + 0.5f / float(std::max(height, 1));
    matrix.m[3][2] = depthBias;
    return matrix;
}

bool BoxIntersectsVolume(const Vec3& boxMin, const Vec3& boxMax, const Vec3 (&corners)[8],
                         const Vec3& direction) {
    // The sweep lengths between which the box and the volume overlap along all axes so far. `clip` narrows
    // them by one more axis, and is false when nothing is left.
    float first = 0, last = std::numeric_limits<float>::max();
    const auto clip = [&](const Vec3& axis) {
        float lowest = std::numeric_limits<float>::max(), highest = -lowest;
        for (const Vec3& corner : corners) {
            const float along = Dot(axis, corner);
            lowest = std::min(lowest, along), highest = std::max(highest, along);
        }
        float boxLow = 0, boxHigh = 0;
        for (int i = 0; i < 3; ++i) {
            boxLow += std::min(axis[i] * boxMin[i], axis[i] * boxMax[i]);
            boxHigh += std::max(axis[i] * boxMin[i], axis[i] * boxMax[i]);
        }
        const float speed = Dot(axis, direction);
        if (speed == 0) return boxHigh >= lowest && boxLow <= highest;
        const float enter = (speed > 0 ? lowest - boxHigh : highest - boxLow) / speed;
        const float leave = (speed > 0 ? highest - boxLow : lowest - boxHigh) / speed;
        first = std::max(first, enter), last = std::min(last, leave);
        return first <= last;
    };
    for (const Vec3& axis : {Vec3{1, 0, 0}, Vec3{0, 1, 0}, Vec3{0, 0, 1}})
        if (!clip(axis)) return false;
    if (!clip(direction)) return false;
    // Three corners of each of the volume's six faces.
    static constexpr int faces[6][3] = {{0, 2, 4}, {1, 3, 5}, {0, 1, 4}, {2, 3, 6}, {0, 1, 2}, {4, 5, 6}};
    for (const auto& face : faces) {
        const Vec3 normal = Cross(corners[face[1]] - corners[face[0]], corners[face[2]] - corners[face[0]]);
        if (normal.LengthSquared() > 0 && !clip(normal)) return false;
    }
    return true;
}
