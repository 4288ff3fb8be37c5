// Camera definitions: their entries in camera files, and how they move.
#include <gtest/gtest.h>

#include "camera/definitions/localcam.h"
#include "camera/definitions/trackingcam.h"
#include "foundation/keywordfile.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/units.h"
#include "scene/view.h"
#include "support/tracecapture.h"

using namespace oxaCam;

namespace {

constexpr const char* fileName = "?|test.cam";

template <class Camera>
Camera Read(const std::string& block, std::string_view name = "TEST") {
    KeywordFile file;
    EXPECT_TRUE(WriteBinaryFile(fileName, block) && file.Open(fileName));
    Camera camera;
    camera.Parse(file, name);
    return camera;
}

std::string Written(const oxaBaseCam& camera) {
    SmartFile file;
    EXPECT_TRUE(file.OpenWrite(fileName));
    camera.Write(file);
    file.Close();
    std::string text = ReadWholeFile(fileName).value_or("");
    std::erase(text, '\r');
    return text;
}

// Where a world point is for a view with the camera's pose: x right, y up, z ahead.
Vec3 Seen(const oxaBaseCam& camera, const Vec3& point) {
    View view;
    view.SetPositionAndOrientation(camera.position, camera.orientation);
    return TransformPoint(point, view.transform.matrix);
}

CameraTarget At(const Vec3& position, float time = 0.1f, const Vec3& angles = {}, const Vec3& velocity = {}) {
    return {position, angles, velocity, time, time};
}

#define EXPECT_CLOSE(a, b) EXPECT_LT(((a) - (b)).Length(), 2e-3f) << (a).x << " " << (a).y << " " << (a).z

constexpr std::string_view commonKeys =
    "  Fov=(40.000000, 30.000000)\n  Clear=FALSE\n  Color=(1, 2, 3)\n  ClipPlanes=(0.500000, 900.000000)\n"
    "  LODMultiplier=(2.000000)\n  Size=(1.000000, 0.500000)\n  Center=(0.500000, 0.250000)\n"
    "  MipmapLODBias=(-1.000000)\n  Flags1=(1)\n  Flags2=(7)\n  SoundName=\"Wind.wav\"\n"
    "  SoundParams=(0.500,0,3)\n  MinShadowRange=(0.200)\n  MaxShadowRange=(90.000)\n  "
    "ShadowSplitRatio=(0.800)\n"
    "  ShadowParams=(0.000100,1.000,3.000)\n  ShadowParams=(0.000200,1.500,9.000)\n"
    "  ShadowParams=(0.000300,2.000,30.000)\n  ShadowParams=(0.000400,2.500,90.000)\n";
const std::string placeKeys =
    "  Position=(1.000000, 2.000000, 3.000000)\n  Orientation=(0.100000, 0.200000, 0.300000)\n" +
    std::string(commonKeys) +
    "  TRIGGER=(4.000000, 5.000000, 6.000000)\n  TRIGGER_OFFSET=(0.000000, 1.000000, 0.000000)\n"
    "  TRIGGER_FOV=(20.000000, 15.000000, 5.000000)\n"
    "  ActivationLocation=(7.000000, 8.000000, 9.000000)\n  ActivationRadius=(25.000000)\n";

std::string StraightPath(int points) {
    std::string text = "MovementPath\n{\n";
    for (int i = 0; i < points; ++i) text += FormatText("ControlPoint=(%d,0,0)\n", -10 * i);
    return text + "}\n";
}

}  // namespace

TEST(CameraFileTest, EveryKindWritesWhatItHasRead) {
    const std::string local =
        "LocalCam=TEST\n{\n" + std::string(commonKeys) +
        "  RadiusLimits=(3.000000, 12.000000)\n  PitchLimits=(0.000000, 0.000000)\n"
        "  OrientationRate=(1.000000, 2.000000, 3.000000)\n  PositionOffset=(4.000000, 5.000000, 6.000000)\n"
        "  OrientationOffset=(0.100000, 0.200000, 0.300000)\n  Radius=(5.000000)\n  ListenerVol=(0.500000)\n"
        "  RainVol=(0.250000)\n  ArrayPos=(1, 2)\n}\n";
    EXPECT_EQ(Written(Read<oxaLocalCam>(local)), local);

    const std::string fixed = "StaticCam=TEST\n{\n" + placeKeys +
                              "  ListenerPos=(-3.402823e+38, -3.402823e+38, -3.402823e+38)\n"
                              "  ListenerVol=(1.000000)\n  RainVol=(1.000000)\n  Groups=3\n}\n";
    const auto camera = Read<oxaStaticCam>(fixed);
    EXPECT_EQ(Written(camera), fixed);
    EXPECT_EQ(camera.GetPosition(), camera.position);

    std::string tracking =
        "TrackingCam=TEST\n{\n" + placeKeys +
        "  TrackingRate=(5.000000)\n  PositionOffset=(0.000000, 0.500000, 0.000000)\n"
        "  ListenerPos=(9.000000, 8.000000, 7.000000)\n  ListenerVol=(1.000000)\n"
        "  RainVol=(1.000000)\n  Groups=8\n  MovementRate=(2.000000)\n  MovementPath\n  {\n";
    for (int i = 0; i < 4; ++i)
        tracking += FormatText("    ControlPoint=(%d.000000, 0.000000, 0.000000)\n", i);
    tracking += "  }\n}\n";
    auto zoomed = Read<oxaTrackingCam>(tracking);
    zoomed.fov = {4, 3};  // a zoom while the camera runs is not saved
    EXPECT_EQ(Written(zoomed), tracking);
    EXPECT_EQ(zoomed.GetPosition(), Vec3(9, 8, 7));
}

TEST(CameraFileTest, PitchLimitsAreKeptInOrder) {
    const struct {
        const char* values;
        float first, second;
    } cases[] = {
        {"(10,200)", -0.17453292f, -3.1101768f}, {"(100,50)", -piF / 2, -piF / 2}, {"(10)", -0.01f, -2.95f}};
    for (const auto& [values, first, second] : cases) {
        const auto camera = Read<oxaLocalCam>(FormatText("PitchLimits=%s\n}", values));
        EXPECT_FLOAT_EQ(camera.pitchLimits[0], first) << values;
        EXPECT_FLOAT_EQ(camera.pitchLimits[1], second) << values;
    }
    EXPECT_NE(Written(oxaLocalCam()).find("PitchLimits=(0.572958, 169.022537)"), std::string::npos);
}

TEST(CameraFileTest, ADamagedEntryKeepsWhatCanBeReadAndNamesItsLines) {
    TraceCapture trace;
    const auto camera = Read<oxaTrackingCam>(
        "{\nTRIGGER_FOV=(1,2,3)\nSoundParams=(0.5)\n\nPosition=(1e999,0,0)\n"
        "Lens=3\nclear=perhaps\n" +
        StraightPath(3) + "Groups=(2)");
    EXPECT_TRUE(camera.triggers.empty());
    EXPECT_EQ(camera.sound.volume, 0.5f);
    EXPECT_EQ(camera.sound.flags, 15);
    EXPECT_EQ(camera.position, Vec3());
    EXPECT_EQ(camera.fov, FieldOfView());
    EXPECT_TRUE(camera.lens.clear);
    EXPECT_TRUE(camera.path.IsEmpty());
    EXPECT_EQ(camera.groups, 2);
    for (const char* line :
         {"Position needs 3 numbers (?|test.cam, line 5)", "\"LENS\" is ignored (?|test.cam, line 6)",
          "needs 4 control points", "ends before \"}\""})
        EXPECT_TRUE(trace.Count(line)) << line;
    EXPECT_EQ(Read<oxaTrackingCam>(StraightPath(21) + "}").path.GetPoints().size(), 20u);
}

TEST(CameraFileTest, AVehiclesFileOverridesNamedCamerasAndAddsOthers) {
    VehicleCameras cameras;
    cameras.named[VehicleCameras::cockpit].radius = 2;
    std::string text = "localcam=NoseCam\n{\nRadius=1\n} // done\n";
    for (int i = 0; i < 70; ++i) text += FormatText("LocalCam=On%d\n{\n}\n", i);
    ASSERT_TRUE(WriteBinaryFile(fileName, text) && cameras.ReadFile(fileName));
    EXPECT_EQ(cameras.named[VehicleCameras::nose].radius, 1);
    EXPECT_EQ(cameras.named[VehicleCameras::cockpit].radius, 2);
    ASSERT_EQ(cameras.further.size(), 64u);
    EXPECT_EQ(cameras.further.back().name, "ON63");
    EXPECT_FALSE(cameras.ReadFile("?|none.cam"));

    const TraceCapture trace;
    ASSERT_TRUE(WriteBinaryFile(fileName, "// none of its own\n") && cameras.ReadFile(fileName));
    EXPECT_EQ(trace.Count("There is no camera"), 0);
    ASSERT_TRUE(WriteBinaryFile(fileName, "LocalCam = NoseCam\n{\n}\n") && cameras.ReadFile(fileName));
    EXPECT_EQ(trace.Count("There is no camera"), 1);
}

TEST(LocalCameraTest, LooksAlongTheVehicleFromBehindItsPivot) {
    auto camera = Read<oxaLocalCam>("OrientationRate=(360,360,360)\nPositionOffset=(0,1,0)\nRadius=5\n}");
    const Vec3 place{10, 2, -30}, angles{0.2f, 2.5f, -0.3f};
    Matrix33 body;
    body.SetEuler(angles);
    camera.Update(At(place, 0.1f, angles));
    EXPECT_CLOSE(Seen(camera, place + body * Vec3(0, 1, 0)), Vec3(0, 0, 5));
    // What is to the left of the car is on the left of the picture.
    EXPECT_CLOSE(Seen(camera, place + body * Vec3(1, 2, -3)), Vec3(-1, 1, 8));
}

TEST(LocalCameraTest, EasesTheShortWayRoundAtAnyFrameRate) {
    for (const int frames : {10, 200}) {
        auto camera = Read<oxaLocalCam>("OrientationRate=(0,2,0)\n}");
        camera.currentOrientation.y = 3;
        for (int i = 0; i < frames; ++i) camera.Update(At({}, 0.5f / float(frames), {0.3f, -3, 0.3f}));
        const float covered = (2 * piF - 6) * (1 - std::exp(-1.0f));
        EXPECT_CLOSE(camera.currentOrientation, Vec3(0, 3 + covered - 2 * piF, 0));
        camera.Reset();
        camera.Update(At({}, 0, {0.3f, -3, 0.3f}));
        EXPECT_CLOSE(camera.currentOrientation, Vec3(0.3f, -3, 0));
    }
}

TEST(LocalCameraTest, OnlyTheSwingmanAddsItsOffsetAngleByAngle) {
    for (const auto& [name, pitch] : {std::pair{"Swingman", 0.4f}, {"ONBOARD000", -0.4f}}) {
        auto camera = Read<oxaLocalCam>("OrientationOffset=(0,3.14159,0)\n}", name);
        camera.Reset();
        camera.Update(At({}, 0, {0.4f, 0, 0}));
        EXPECT_NEAR(camera.orientation.x, pitch, 1e-3) << name;
    }
}

TEST(TrackingCameraTest, KeepsItsTargetInTheMiddleAndZoomsWithDistance) {
    auto camera =
        Read<oxaTrackingCam>("Position=(-5,-3,-7)\nFov=(40,30)\nFlags1=1\nPositionOffset=(0,1,0)\n}");
    const Vec3 direction = Vec3(-2, -0.3f, 1).Normalized();
    for (const auto& [distance, factor] :
         {std::pair{10.f, 1.f}, {35.f, 0.95f}, {70.f, 0.5f}, {900.f, 0.1f}}) {
        const Vec3 aim = Vec3(5, 3, 7) + direction * distance;
        camera.Update(At(aim - Vec3(0, 1, 0)));
        EXPECT_CLOSE(Seen(camera, aim), Vec3(0, 0, distance));
        EXPECT_NEAR(camera.fov.vertical, 30 * factor, 1e-3);
    }
    camera.Update(At({5, 2, 7}));
    EXPECT_EQ(camera.orientation, Vec3());

    // A camera with a tracking rate lags behind its target, and catches up.
    camera.trackingRate = 5;
    camera.Update(At({25, 2, 27}));
    EXPECT_GT(Seen(camera, {25, 3, 27}).x, 5);
    camera.Update(At({25, 2, 27}, 3));
    EXPECT_NEAR(Seen(camera, {25, 3, 27}).x, 0, 0.01);
}

TEST(TrackingCameraTest, ATriggerHoldsFromWhereItIsPassed) {
    auto camera = Read<oxaTrackingCam>(
        "Fov=(40,30)\nFlags1=1\nTRIGGER=(100,0,0)\nTRIGGER_OFFSET=(0,1,0)\nTRIGGER_FOV=(0,20,4)\n}");
    camera.Update(At({93, 0, 0}, 1));
    EXPECT_EQ(camera.fov, FieldOfView(40, 30));
    camera.Update(At({95, 0, 0}, 1));
    EXPECT_EQ(camera.fov, FieldOfView(40, 26));
    camera.Update(At({300, 0, 0}, -2));  // a replay that runs backwards
    EXPECT_EQ(camera.fov, FieldOfView(40, 20));
    EXPECT_CLOSE(Seen(camera, {300, 1, 0}), Vec3(0, 0, Vec3(300, 1, 0).Length()));
    EXPECT_EQ(camera.positionOffset, Vec3());  // a trigger does not change the saved offset
}

TEST(TrackingCameraTest, TravelsItsPathAndChasesFromTheNearerEnd) {
    auto camera = Read<oxaTrackingCam>("MovementRate=5\n" + StraightPath(6) + "}");
    for (const float x : {15.f, 20.f}) {
        camera.Update(At({}, 1));
        EXPECT_CLOSE(-camera.position, Vec3(x, 0, 0));
    }
    EXPECT_CLOSE(camera.running.velocity, Vec3(5, 0, 0));
    camera.Update(At({}, 100));
    EXPECT_CLOSE(-camera.position, Vec3(40, 0, 0));

    camera.flags1 = oxaBaseCam::chaseFlag, camera.movementRate = 0.5f;
    camera.Reset();
    for (const float x : {40.f, 28.f, 16.f, 10.f}) {
        camera.Update(At({60, 0, 5}, 1, {}, {0, 0, 24}));
        EXPECT_CLOSE(-camera.position, Vec3(x, 0, 0));
    }
}

TEST(StaticCameraTest, ZonesAndZoomKeepTheirLimits) {
    oxaStaticCam camera;
    EXPECT_EQ(camera.GetActivationDistance({}), oxaStaticCam::noZone);
    camera.AddActivationLocation({-100, 0, 0});
    camera.AddActivationLocation({-10, 0, 0});
    EXPECT_EQ(camera.GetActivationDistance({10, 0, 5}), 25 - 625);
    EXPECT_TRUE(camera.DeleteActivationLocation());
    EXPECT_FALSE(camera.DeleteActivationLocation());
    EXPECT_EQ(camera.GetActivationZone().location.x, -10);

    for (int i = 0; i < 100; ++i) camera.Zoom(-0.9f, 0.1f);
    EXPECT_NEAR(camera.fov.horizontal, 163, 7);
    for (int i = 0; i < 100; ++i) camera.Zoom(0.9f, 0.1f);
    EXPECT_NEAR(camera.fov.vertical, 3.15f, 0.15f);
}
