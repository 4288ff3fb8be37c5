// The example car on flat ground: it must do what physics says a car does.
#include <gtest/gtest.h>

#include <numbers>
#include <span>

#include "../collision/terrain.h"
#include "../example/tools/kit/packarchive.h"
#include "foundation/smartfile.h"
#include "foundation/units.h"
#include "support/dataroot.h"
#include "support/testcar.h"
#include "vehicle/plugintelemetry.h"

namespace {

// Runs a simulated car over ground made of two large triangles and compares its place, speed and
// wheel loads with values worked out by hand. The constructor lays flat ground before a test
// builds its TestCar, and a test that needs a slope calls MakeTrack again. The car is then placed,
// given its controls and run. Ahead is -z and left is +x; wheels 0 and 1 are the front pair, 2 and
// 3 the rear, with the odd ones on the right.
class Drive : public testing::Test {
  protected:
    Drive() { MakeTrack(0); }
    // Ahead is -z, which is why the slope enters with a minus: with 0.15, the point 10 m ahead (z
    // = -10) lies 1.5 m high. The origin stays at height 0 for any values, so tests can place the
    // car there.
    void MakeTrack(double slope, double bank = 0) {  // m of rise for each m ahead, and to the left
        TriangleMeshBuilder builder;
        const auto point = [&](double x, double z) { return Vec3d(x, x * bank - z * slope, z); };
        const double size = 3000;
        builder.AddTriangle(point(-size, -size), point(size, -size), point(size, size), GroundAttributes());
        builder.AddTriangle(point(-size, -size), point(size, size), point(-size, size), GroundAttributes());
        // The mesh is shared by all tests. Without clearing it, the ground laid before would
        // remain and the car could stand on that instead of the new slope.
        TrackCollisionMesh.Clear();
        MakeGround(TrackCollisionMesh, builder);
        LayAsphalt();
    }
    // Builds the car anew with its tyre brand in the start folder, where the files of the ring tyres are
    // missing.
    void RebuildWithMovedBrand(TestCar& car) {
        root.Write("wren.tbc", *ReadWholeFile(ExampleCarFile("wren.tbc")));
        tireManager.Clear();
        tireManager.LoadBrandFile("wren.tbc");
        ASSERT_TRUE(car.files.definition.Read(ExampleCarFile("wren.hdv"), car.files.setup));
        ASSERT_TRUE(car.model.Build(car.files.setup, car.files.definition, ExampleCarGraphics()));
    }
    DataRoot root;
};

double Weight(const TestCar& car) {
    double mass = 0;
    for (const pmModelBody& body : car.model.GetModel().bodies)
        if (body.name != "DRIVER_HEAD") mass += body.mass;  // the car does not feel the head's weight
    return mass * gravity;
}

TEST_F(Drive, StandsStillOnItsWheels) {
    TestCar car;
    ASSERT_TRUE(car.built) << root.ReadTrace();
    car.Place({0, 0, 0});
    car.Run(2);
    const Vec3d place = car.Origin();
    car.Run(10);
    EXPECT_LT((car.Origin() - place).Length(), 0.001);
    const double weight = Weight(car);
    EXPECT_NEAR(weight / gravity, 610 + 25 * 0.74, 1);
    EXPECT_NEAR(car.TotalLoad(), weight, 0.002 * weight);
    EXPECT_NEAR(car.model.GetTireLoad(0), car.model.GetTireLoad(1), 5);
    const double rear = car.model.GetTireLoad(2) + car.model.GetTireLoad(3);
    EXPECT_NEAR(rear / weight, 0.56, 0.01);  // the share that its file gives
    EXPECT_NEAR(place.y, 0, 0.005);          // the height that its file gives
}

TEST_F(Drive, KeepsItsSlipCurvesWithoutRingTyreFiles) {
    TestCar car(false);
    RebuildWithMovedBrand(car);
    // The message proves that the ring tyre files were really missing, so the load below is
    // carried without them.
    EXPECT_NE(root.ReadTrace().find("Could not find tire file"), std::string::npos);
    car.Place({0, 0, 0});
    car.Run(1);
    EXPECT_NEAR(car.TotalLoad(), Weight(car), 0.01 * Weight(car));
}

TEST_F(Drive, GetsPackedRingTyresAtAPitStopToo) {
    TestCar car(false);
    std::vector<PackedFile> tyres;
    for (const char* const name :
         {"wren_front.tgm", "wren_rear.tgm", "wren_wet_front.tgm", "wren_wet_rear.tgm"})
        tyres.push_back({name, *ReadWholeFile(ExampleCarFile(name))});
    root.Write("tyres.mas", PackArchive(tyres));
    MasArchive* archive = nullptr;
    ASSERT_EQ(MasOpenArchive(archive, "tyres.mas"), 0);
    RebuildWithMovedBrand(car);
    // From here on the archive is released, so the change of compound below must get by with what
    // was read while it was open.
    MasReleaseArchive(archive);  // as the game does after loading

    constexpr int wet = 2;
    for (int wheel = 0; wheel < 4; ++wheel) car.model.SetTireCompound(wheel, wet);
    EXPECT_EQ(root.ReadTrace().find("Could not find tire file"), std::string::npos);
}

TEST_F(Drive, HoldsOnASlopeByItsBrakesAlone) {
    MakeTrack(0.15);
    TestCar car;
    ASSERT_TRUE(car.built);
    car.PlaceOrigin({0, 0.01, 0}, {std::atan(0.15), 0, 0});
    car.controls.brake = 1;
    car.Run(2);
    const Vec3d place = car.Origin();
    car.Run(5);
    EXPECT_LT((car.Origin() - place).Length(), 0.01);
    car.controls.brake = 0;
    car.Run(2);  // rolls back as a body on wheels does, less some friction
    // Along the slope gravity pulls with 9.81 x 0.148, or 1.46 m/s2, which makes -2.9 m/s after 2
    // s. Rolling back is negative, so the speed has to lie between -2.9 and -2.2.
    const double free = -gravity * std::sin(std::atan(0.15)) * 2;
    EXPECT_LT(car.Speed(), 0.75 * free);
    EXPECT_GT(car.Speed(), free);
}

TEST_F(Drive, StandsAcrossABank) {
    constexpr double bank = 0.2;
    MakeTrack(0, bank);
    TestCar car;
    ASSERT_TRUE(car.built);
    car.PlaceOrigin({0, 0.01, 0}, {0, 0, std::atan(bank)});
    car.Run(2);
    const Vec3d place = car.Origin();
    car.Run(3);
    EXPECT_LT((car.Origin() - place).Length(), 0.01);
    const double weight = Weight(car), level = std::cos(std::atan(bank));
    EXPECT_NEAR(car.TotalLoad(), weight * level, 0.01 * weight);
    const double right = car.model.GetTireLoad(1) + car.model.GetTireLoad(3);  // the lower side
    constexpr double centreHeight = 0.31, track = 1.52;
    // The part of the weight along the bank acts at the height of the centre of mass and tips load
    // to the lower side: 0.2 x 0.31 / 1.52 is 0.041, so the right wheels carry 54 percent.
    EXPECT_NEAR(right / car.TotalLoad(), 0.5 + bank * centreHeight / track, 0.02);
}

TEST_F(Drive, CoastingLosesEnergy) {
    for (const double slope : {0.0, 0.08, -0.04}) {
        SCOPED_TRACE(slope);
        MakeTrack(slope);
        TestCar car;
        ASSERT_TRUE(car.built);
        const double pitch = std::atan(slope);
        car.PlaceOrigin({0, 0.005, 0}, {pitch, 0, 0});
        // The velocity follows the ground, at 0.08 with 3.2 m/s upwards, so the start neither
        // presses the wheels into the slope nor lifts them off it.
        car.model.SetVelocity(Vec3d(0, std::sin(pitch), -std::cos(pitch)) * 40);
        car.controls.clutch = 1;
        // Kinetic and potential energy together, so that climbing or falling does not count as a
        // loss or a gain. At 40 m/s and height 0 it is 800.
        const auto energy = [&] {  // J/kg
            return car.model.GetVelocity().LengthSquared() / 2 + gravity * car.Origin().y;
        };
        const double start = energy();
        double before = start;
        for (int i = 0; i < 10; ++i) {
            car.Run(0.5);
            EXPECT_LT(energy(), before);
            before = energy();
        }
        // A car that stops dead would also lose energy; after 5 s, 280 of the 800 J/kg must be
        // left.
        EXPECT_GT(before, 0.35 * start);
        // The car rolls straight on, apart from what the engine's torque does to it.
        EXPECT_LT(std::fabs(car.Origin().x), 0.5);
    }
}

TEST_F(Drive, EqualInputsGiveEqualResults) {
    Vec3d places[2];
    // Each round builds its own car and feeds it the same controls by step number, so a difference
    // would point to state left over from the first round or to unset values.
    for (Vec3d& place : places) {
        playerFile->shiftMode.SetClamped(3);
        TestCar car;
        ASSERT_TRUE(car.built);
        car.model.ApplyDriverAids();
        car.Place({0, 0, 0});
        car.model.StartEngine(true);
        for (int i = 0; i < 3000; ++i) {
            car.controls.throttle = i < 2000 ? 1.f : 0.f;
            car.controls.brake = i < 2000 ? 0.f : 0.7f;
            car.controls.steering = 0.2f * std::sin(float(i) * 0.005f);
            car.Step();
        }
        place = car.Origin();
    }
    // Two cars that never moved would agree too, so it must have gone more than 20 m.
    EXPECT_LT(places[0].z, -20);
    EXPECT_EQ(places[0], places[1]);
}

// Keeps the body out of walls and ground by forces at its corners, as the collisions with the track do.
void PushOut(TestCar& car, std::span<const Vec3d> corners, const Vec3d& wall, const Vec3d& normal) {
    constexpr double stiffness = 200000, damping = 20000;  // N/m, N s/m
    // Forces are added corner by corner, so those of the previous step have to go first.
    car.model.ClearCollisionForce();
    const Matrix33d& orientation = car.model.GetOrientation();
    for (const Vec3d& corner : corners) {
        const Vec3d offset = orientation * corner, place = car.Origin() + offset;
        // Above 0 when the corner is behind the plane through wall. A corner at z = -8.02 against
        // a wall at -8 with normal +z is 0.02 deep, which gives 4000 N when it is still.
        const double depth = Dot(wall - place, normal);
        const Vec3d velocity = car.model.GetVelocity() + Cross(car.model.GetAngularVelocity(), offset);
        const double push = stiffness * depth - damping * Dot(velocity, normal);
        // Damping can outweigh the spring while a corner leaves: 0.01 deep and 0.2 m/s outwards
        // makes 2000 - 4000 N. Such a push is dropped, as a wall cannot pull.
        if (depth > 0 && push > 0) car.model.AddCollisionForceAtPoint(place, normal * push);
    }
}

TEST_F(Drive, StaysWholeInTheAirOnItsRoofAndAgainstAWall) {
    TestCar car;
    ASSERT_TRUE(car.built);
    car.Place({0, 1, 0});
    car.model.SetVelocity({0, 0, -20});
    car.Run(0.2);
    EXPECT_NEAR(car.model.GetVelocity().y, -gravity * 0.2, 0.05);
    EXPECT_EQ(car.TotalLoad(), 0);
    car.Run(4);  // it lands on its wheels
    EXPECT_NEAR(car.TotalLoad(), Weight(car), 0.05 * Weight(car));
    EXPECT_GT(car.model.GetOrientation()[1][1], 0.99);

    const Vec3d roof[] = {{0.4, 0.9, -0.9}, {-0.4, 0.9, -0.9}, {0.4, 0.9, 0.9}, {-0.4, 0.9, 0.9}};
    // Rolled by half a turn, the roof points 0.9 m above the origin become the lowest ones, 0.3 m
    // over the ground. Once the car lies on them, its origin must be at 0.9.
    car.PlaceOrigin({0, 1.2, 0}, {0, 0, std::numbers::pi});
    car.model.StopMotion();
    car.controls.throttle = 1;
    for (int i = 0; i < 1600; ++i) PushOut(car, roof, {}, {0, 1, 0}), car.Step();
    EXPECT_EQ(car.TotalLoad(), 0);
    EXPECT_LT(car.model.GetVelocity().Length(), 0.1);
    EXPECT_NEAR(car.Origin().y, 0.9, 0.05);

    const Vec3d nose[] = {{0.3, 0.2, -1.8}, {-0.3, 0.2, -1.8}};
    car.model.ClearCollisionForce();
    car.Place({0, 0, 0});
    car.model.SetVelocity({0, 0, -15});
    for (int i = 0; i < 2400; ++i) PushOut(car, nose, {0, 0, -8}, {0, 0, 1}), car.Step();
    EXPECT_LT(car.model.GetVelocity().Length(), 0.2);
    // The nose points are 1.8 m ahead of the origin and the wall is at -8, so the car rests at
    // -6.2.
    EXPECT_NEAR(car.Origin().z, -6.2, 0.2);
}

TEST_F(Drive, SoftGroundSlowsItOnEitherTyreModel) {
    double lost[2];  // m/s
    for (const bool oldTireModel : {false, true}) {
        double left[2];
        for (const bool gravel : {false, true}) {
            specialFX->materials[0].resistance = gravel ? 20000.f : 0.f;
            TestCar car(oldTireModel);
            ASSERT_TRUE(car.built);
            car.Place({0, 0, 0});
            car.model.SetVelocity({0, 0, -40});
            car.controls.clutch = 1;
            car.Run(3);
            left[gravel] = car.Speed();
        }
        // The difference from asphalt takes out what air and tyres cost anyway and leaves the
        // ground's share.
        lost[oldTireModel] = left[0] - left[1];
    }
    EXPECT_GT(lost[true], 5);
    EXPECT_NEAR(lost[false], lost[true], 0.2 * lost[true]);
}

TEST_F(Drive, TellsPlugInsOfItsWheelsOnEitherTyreModel) {
    PluginWheelTelemetry told[2];
    for (const bool oldTireModel : {false, true}) {
        TestCar car(oldTireModel);
        ASSERT_TRUE(car.built);
        car.Place({0, 0, 0});
        car.model.SetVelocity({0, 0, -25});
        car.controls.clutch = 1;
        car.controls.steering = 0.1f;
        car.controls.brake = 0.15f;
        car.Run(0.5);
        car.model.GetWheelTelemetry(0, told[oldTireModel]);
    }
    const auto &ring = told[0], &slipCurves = told[1];
    EXPECT_NEAR(ring.longitudinalVelocity, slipCurves.longitudinalVelocity, 0.5);
    EXPECT_NEAR(ring.lateralVelocity, slipCurves.lateralVelocity, 0.2);
    EXPECT_NEAR(ring.longitudinalSlide, slipCurves.longitudinalSlide, 0.4);
    EXPECT_NEAR(ring.lateralSlide, slipCurves.lateralSlide, 0.2);
    EXPECT_NEAR(ring.camber, slipCurves.camber, 0.005);
    // The tolerance is a fifth of the force itself and would be negative for a force below 0, so
    // this also demands the sign.
    EXPECT_NEAR(ring.longitudinalForce, slipCurves.longitudinalForce, 0.2 * slipCurves.longitudinalForce);
}

TEST_F(Drive, TurnsAsFarAsItsLockAllows) {
    for (const float side : {1.f, -1.f}) {
        TestCar car(false);
        car.files.setup.general[GarageSetup::SteerLock].ResetTo(58 * radiansPerDegree);
        // TestCar has already built itself with the usual lock, so the model is built again for
        // the new one.
        ASSERT_TRUE(car.model.Build(car.files.setup, car.files.definition, ExampleCarGraphics()));
        car.Place({0, 0, 0});
        car.model.SetVelocity({0, 0, -3});
        car.controls.clutch = 1;
        for (int i = 0; i <= 10; ++i) car.controls.steering = side * 0.1f * float(i), car.Run(0.05);
        EXPECT_GT(car.model.GetVelocity().Length(), 1);
    }
}

TEST_F(Drive, SteersAlsoWhenItsWishbonesHaveOtherNames) {
    std::string text = *ReadWholeFile(ExampleCarFile("wren.pm"));
    // 13 is the length of the old name. If the name were not there, replace would throw and the
    // test would fail instead of comparing two equal cars.
    text.replace(text.find("fr_fore_lower"), 13, "fr_front_lower");
    root.Write("own.pm", text);
    const auto turn = [](const std::string& modelFile) {
        TestCar car;
        car.files.definition.physicsModelFile = modelFile;
        EXPECT_TRUE(car.model.Build(car.files.setup, car.files.definition, ExampleCarGraphics()));
        car.Place({0, 0, 0});
        car.model.SetVelocity({0, 0, -15});
        car.controls.steering = 0.2f;
        car.Run(1.5);
        return car.model.GetAngularVelocity().y;
    };
    const double usual = turn(ExampleCarFile("wren.pm"));
    EXPECT_NEAR(turn("own.pm"), usual, 0.1 * std::fabs(usual));
}

TEST_F(Drive, TurnsWhereItIsSteered) {
    for (const double side : {1.0, -1.0}) {
        TestCar car;
        ASSERT_TRUE(car.built);
        car.Place({0, 0, 0});
        car.model.SetVelocity({0, 0, -15});
        car.controls.steering = float(0.2 * side);
        car.Run(1.5);
        // To the right is -x. The outer wheels carry more, and the tyres' push is m v^2 / r.
        const Vec3d velocity = car.model.GetVelocity();
        EXPECT_LT(velocity.x * side, 0);
        const int outer = side > 0 ? 0 : 1;
        // outer ^ 1 is the other front wheel: 0 gives 1 and 1 gives 0.
        EXPECT_GT(car.model.GetTireLoad(outer), 1.2 * car.model.GetTireLoad(outer ^ 1));
        const double yaw = car.model.GetAngularVelocity().y, speed = velocity.Length();
        // Since the yaw rate is v / r, speed times yaw rate is v^2 / r: 15 m/s at 0.4 rad/s makes
        // 6 m/s2.
        const double lateral = speed * std::fabs(yaw);
        EXPECT_NEAR(car.model.GetAcceleration().Length(), lateral, 0.15 * lateral);
        EXPECT_GT(lateral, 3);
    }
}

}  // namespace
