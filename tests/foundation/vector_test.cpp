#include "foundation/vector.h"

#include <gtest/gtest.h>

#include "foundation/transform.h"

namespace {

template <class T>
void ExpectNear(const Vector3<T>& a, const Vector3<T>& b, double tolerance = 1e-5) {
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(a[i], b[i], tolerance) << "component " << i;
}

TEST(Vector, AnglesMatricesAndQuaternionsAgree) {
    for (const Vec3 angles : {Vec3{0.3f, -1.2f, 2.0f}, Vec3{-1.1f, 3.0f, -0.4f}, Vec3{0, 0, 0}}) {
        Matrix33 m;
        m.SetEuler(angles);
        ExpectNear(m.GetEuler(), angles);
        ExpectNear(QuaternionToEuler(EulerToQuaternion(angles.x, angles.y, angles.z)), angles);
        ExpectNear(QuaternionToEuler(Matrix33ToQuaternion(m)), angles);

        EngineTransform transform;
        transform.SetAngles(angles);
        ExpectNear(GetMatrixAngles(transform.matrix), angles);
        transform.SetPosition(1, 2, 3);
        ExpectNear(TransformPoint({0, 0, -1}, transform.matrix), Vec3{1, 2, 3} - m.Column(2));
        Matrix44 unity;
        unity.SetProduct(transform.matrix, transform.matrix.InvertRigid());
        ExpectNear(TransformPoint({4, 5, 6}, unity), {4, 5, 6});
    }
}

TEST(Vector, TurnsAboutAxesOfBodyAndWorld) {
    Matrix33d world;
    world.SetEuler(0, 1.5707963267948966, 0);  // a quarter to the left: looks along -x
    ExpectNear(-world.Column(2), Vec3d{-1, 0, 0});
    Matrix33 body;
    body.SetEuler(0, 1.5707964f, 0);
    world.RotateAxisAngle(0.1, {1, 0, 0});  // about the world's x axis, along which it looks: it still does
    ExpectNear(-world.Column(2), Vec3d{-1, 0, 0});
    body.RotateAxisAngle(0.1f, {1, 0, 0});  // about the body's own x axis: it looks up
    EXPECT_NEAR((-body.Column(2)).y, std::sin(0.1), 1e-6);

    const Vec3d axis = Vec3d{1, 2, 3}.Normalized();
    for (const double angle : {0.02, -0.0376, 0.5}) {
        Matrix33d exact, series;
        exact.RotateAxisAngle(angle, axis), series.RotateAxisAngleSmall(angle, axis);
        for (int i = 0; i < 3; ++i) ExpectNear(exact.Column(i), series.Column(i), 1e-12);
    }
}

TEST(Vector, OrthonormalizeFindsTheNearestRotation) {
    Matrix33d rotation;
    rotation.SetEuler(0.4, 0.5, 0.6);
    Matrix33d disturbed = rotation;
    for (auto& row : disturbed.m)
        for (double& value : row) value *= 1.01;
    disturbed.Orthonormalize();
    for (int i = 0; i < 3; ++i) ExpectNear(disturbed.Column(i), rotation.Column(i), 1e-14);
}

TEST(Vector, OrientationStandsUprightForEitherNormal) {
    for (const Vec3 up : {Vec3{0, 1, 0}, Vec3{0, -9.8f, 0}}) {
        Vec3 angles;
        ASSERT_TRUE(OrientationFromVectors({3, 1, -2}, up, angles));
        const OrientationAxes axes = AxesFromOrientation(angles);
        ExpectNear(axes.forward, Vec3{3, 1, -2}.Normalized());
        EXPECT_GT(axes.up.y, 0.9f);
        EXPECT_NEAR(axes.side.y, 0, 1e-6);
    }
    Vec3 angles{7, 7, 7};
    EXPECT_FALSE(OrientationFromVectors({}, {0, 1, 0}, angles));
    EXPECT_EQ(angles, Vec3(7, 7, 7));
}

TEST(Vector, SweptBoxMeetsVolume) {
    Vec3 cube[8];
    for (int i = 0; i < 8; ++i) cube[i] = {float(i & 1), float(i >> 1 & 1), float(i >> 2 & 1)};
    const Vec3 low{-5, 0.2f, 0.2f}, high{-4, 0.8f, 0.8f};
    EXPECT_TRUE(BoxIntersectsVolume(low, high, cube, {1, 0, 0}));
    EXPECT_FALSE(BoxIntersectsVolume(low, high, cube, {-1, 0, 0}));
    EXPECT_FALSE(BoxIntersectsVolume(low, high, cube, {1, 1, 0}));
    EXPECT_TRUE(BoxIntersectsVolume({0.5f, 0.5f, 0.5f}, high, cube, {0, 1, 0}));
}

}  // namespace
