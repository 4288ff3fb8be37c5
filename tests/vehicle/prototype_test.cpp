// The example's prototype car on Larkfield, and descriptions that give no car.
#include <gmock/gmock.h>

#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "support/prototypesession.h"
#include "support/testinput.h"
#include "vehicle/vehicle.h"

namespace {

using testing::HasSubstr;

// Gives a `prepare` callback that rewrites the prototype's description with `lines` at its end.
// The text is captured by value, so it stays valid whenever the session calls back. Lines that
// belong to a section have to bring its header along, since they follow whatever the file ends
// with.
std::function<void(StartFolder&)> Appending(std::string lines) {
    return [lines](StartFolder& folder) {
        const std::string file = "Forgeyard\\Vehicles\\Wren\\prototype.hdv";
        folder.Write(file, folder.Read(file) + lines);
    };
}

TEST(Prototype, StandsAcceleratesSteersAndBrakes) {
    PrototypeSession session;
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    EXPECT_THAT(session.ReadTrace(), testing::Not(HasSubstr(", line ")));
    const Vehicle& car = session.Car();
    EXPECT_DOUBLE_EQ(car.model->GetTimeStep(), 1 / 800.0);
    session.PutOnGrid();
    TestWheel wheel;
    const auto drive = [&](double steering, double throttle, double brake, double seconds) {
        // The driver refers to this call's arguments, so it may only be used while `drive` runs.
        // Each later run in this test goes through `drive` again and so replaces it.
        session.beforeStep = [&] { wheel.Drive(steering, throttle, brake); };
        session.Run(seconds);
    };

    drive(0, 0, 1, 2);
    EXPECT_LT(car.GetSpeed(), 0.02);
    const float heading = car.angles.y;
    drive(0, 1, 0, 3);
    // The motor's 250 N m work through 4 : 1 on some 680 kg, the turning parts included.
    EXPECT_NEAR(car.GetForwardSpeed(), 12.5, 2);
    EXPECT_NEAR(car.angles.y, heading, 0.02);

    for (const double steering : {0.3, -0.3}) {
        drive(steering, 0.1, 0, 0.7);
        // A quarter of the steering input: 0.3 gives 0.075 rad at the wheels. At 12 m/s the car
        // then has to turn at 12 * 0.075 / 2.55 = 0.35 rad/s.
        const double angle = steering * 0.015 / 0.06, wheelbase = 2.55;
        EXPECT_NEAR(car.model->GetWheelPose(0).upright.GetEuler().y, angle, 0.015);
        EXPECT_NEAR(car.angularVelocity.y, car.GetForwardSpeed() * angle / wheelbase, 0.1);
    }
    drive(0, 0, 1, 1.5);
    EXPECT_LT(car.GetSpeed(), 0.1);
}

TEST(Prototype, ItsShellStandsOverItsWheelsWhateverTheWeight) {
    PrototypeSession session(Appending("\n[GENERAL]\nCGRearRange=(0.45,0,1)\nCGRightRange=(0.48,0,1)\n"));
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    const Vehicle& car = session.Car();
    for (int i = 0; i < 4; ++i) {
        const Vec3 wheel(car.model->GetWheelPose(i).position);
        // The drawn wheels are placed from the body's origin, so `bodyOrigin` has to make up for
        // the centre of mass that the appended ranges have moved. Only x and z are compared, not
        // the height.
        const Vec3 arch = car.graphicsLayout.wheels[size_t(i)] + car.bodyOrigin;
        EXPECT_NEAR(wheel.x, arch.x, 0.02);
        EXPECT_NEAR(wheel.z, arch.z, 0.02);
    }
}

TEST(Prototype, PlacingTurnsItsMotionAlong) {
    PrototypeSession session(Appending("[SystemParameters]\nSampleRate=801\n"));
    ASSERT_TRUE(session.Load());
    AdvancedVehicleModelBase& model = *session.Car().model;
    // A rate of 801 doesn't fit, and the next one that is taken is 1200.
    EXPECT_DOUBLE_EQ(model.GetTimeStep(), 1 / 1200.0);
    model.Place({0, 500, 0}, {});
    // A step of the model covers 1/400 s whatever its own time step is, here three of 1/1200 s. So
    // 400 steps are one second of free fall, to 9.807 m/s downwards.
    for (int step = 0; step < 400; ++step) model.Step(0, true);
    const Vec3d wheel = model.GetWheelPose(0).position;
    // A quarter turn about z takes the fall from -y to +x, which is why the speed is looked for in
    // x below.
    model.Place({1, 400, 3}, {0, 0, std::acos(0.0)});
    EXPECT_LT((model.GetReferencePointWorld() - Vec3d(1, 400, 3)).Length(), 1e-9);
    EXPECT_NEAR(model.GetVelocity().x, 9.807, 0.05);
    // Wheel poses are relative to the car, so placing it leaves them as they were. An index beyond
    // the wheels, such as 7, is expected to answer with wheel 0.
    EXPECT_LT((model.GetWheelPose(7).position - wheel).Length(), 1e-9);
    model.StopMotion();
    EXPECT_EQ(model.GetVelocity(), Vec3d());
}

TEST(Prototype, TheAIAndThePlayerHandItToEachOther) {
    PrototypeSession session;
    ASSERT_TRUE(session.Load());
    session.PutOnGrid();
    session.Run(0.1);
    Vehicle& car = session.Car();
    session.Slot().ToggleAIControl();
    EXPECT_GT(car.fuel, 0);
    EXPECT_GE(car.engineSpeed, car.idleSpeed);
    EXPECT_EQ(car.wheels[0].tread, 1);
    // The speed is set while the AI has the car, and the full model has to take it over when the
    // player gets the car back.
    car.SetForwardSpeed(20);
    session.Slot().ToggleAIControl();
    EXPECT_NEAR(car.model->GetVelocity().Length(), 20, 0.01);
}

TEST(Prototype, OneThatFliesApartIsPutBack) {
    // After one step the speed is so high that its square no longer fits in a double. The second
    // key is unknown there and only has to be reported.
    PrototypeSession session(Appending("[SystemParameters]\nGravityAccel=-1e300\nGravity=1\n"));
    ASSERT_TRUE(session.Load());
    session.Run(0.2);
    EXPECT_TRUE(session.Car().position.IsFinite());
    EXPECT_THAT(session.ReadTrace(), HasSubstr("flies apart"));
    EXPECT_THAT(session.ReadTrace(), HasSubstr("\"GRAVITY=1\" is ignored (")) << "in the car's own file";
    EXPECT_THAT(session.ReadTrace(), HasSubstr("prototype.hdv, line "));
}

TEST(Prototype, OneThatLacksANamedPartIsRefused) {
    PrototypeSession session([](StartFolder& folder) {
        const std::string wren = folder.Read("Forgeyard\\Vehicles\\Wren\\wren.hdv");
        // Wren's ordinary description takes the prototype's place, with a single named body added.
        // That one must not be listed as lacking, so "FR wheel" follows directly on "FL hinge".
        folder.Write("Forgeyard\\Vehicles\\Wren\\prototype.hdv", wren + "\n[RigidBody]\nName=\"FL wheel\"\n");
    });
    EXPECT_FALSE(session.Load());
    EXPECT_THAT(session.ReadTrace(),
                HasSubstr("the prototype lacks \"rear chassis\" \"FL hinge\" \"FR wheel\""));
}

}  // namespace
