// The render engine's 4 x 4 matrices (row vectors: point times matrix, translation in the fourth row) and
// the transform that objects and views are placed with.
#pragma once

#include <cstdint>

#include "foundation/vector.h"

struct Matrix44 {
    static constexpr uint32_t identityBit = 1;

    uint32_t flags = identityBit;
    float m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

    void SetProduct(const Matrix44& a, const Matrix44& b);  // a b
    void PostMultiply(const Matrix44& b) { SetProduct(Matrix44(*this), b); }
    void SetRigidInverse(const Matrix44& rigid);
    Matrix44 InvertRigid() const;
    const float* Data() const { return &m[0][0]; }
};

void Matrix44Multiply(const float* a, const float* b, float* out);  // 16 floats each; out may be a or b

class EngineTransform {
  public:
    // A view maps world to view space: its position (the negated eye) is added before the rotation.
    enum Mode : int32_t { view = 1, object = 2 };

    Matrix44 matrix;
    int32_t mode = object;
    Vec3 position;
    Vec3 angles;  // radians
    Vec3 scale{1, 1, 1};

    void SetPosition(float x, float y, float z);
    void SetPosition(const Vec3& p) { SetPosition(p.x, p.y, p.z); }
    const Vec3& GetPosition() const { return position; }
    const Vec3& GetAngles() const { return angles; }
    void SetAngles(float x, float y, float z);  // each reduced to one turn
    void SetAngles(const Vec3& a) { SetAngles(a.x, a.y, a.z); }
    void SetScale(const Vec3& factors);  // pending until ApplyScale
    void ApplyScale();

  private:
    void RebuildTranslation();
    bool scalePending = false;
};

// The angles that give a matrix's rotation in an object's transform.
Vec3 GetMatrixAngles(const Matrix44& matrix);
Vec3 TransformPoint(const Vec3& point, const Matrix44& matrix);
Vec3 RotateVector(const Vec3& direction, const Matrix44& matrix);
// The matrix (identity when none) times the reflection about the plane ax + by + cz + d = 0.
Matrix44 ReflectMatrix(const Matrix44* matrix, float a, float b, float c, float d);

// The matrix from clip space to the coordinates of a texture of this size that shows it. The bias is added to
// the depth.
Matrix44 ClipToTexture(int width, int height, float depthBias = 0);

// True when the axis-aligned box, swept along the direction without end, overlaps the volume. Corner i of the
// volume has its x, y and z side by the bits 0, 1 and 2 of i.
[[nodiscard]] bool BoxIntersectsVolume(const Vec3& boxMin, const Vec3& boxMax, const Vec3 (&corners)[8],
                                       const Vec3& direction);
