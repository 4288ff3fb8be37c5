// The example car on a wide plain, driven through the input component.
#include "../collision/terrain.h"
#include "input/forces/steeringforce.h"
#include "inputtest.h"
#include "support/testcar.h"

namespace {

class Driving : public InputTest {
  protected:
    Driving() {
        TriangleMeshBuilder builder;
        const double size = 3000;
        builder.AddTriangle({-size, 0, -size}, {size, 0, -size}, {size, 0, size}, GroundAttributes());
        builder.AddTriangle({-size, 0, -size}, {size, 0, size}, {-size, 0, size}, GroundAttributes());
        TrackCollisionMesh.Clear();
        MakeGround(TrackCollisionMesh, builder);
        LayAsphalt();
        playerFile->steeringHelp.SetClamped(0);
        playerFile->stabilityControl.SetClamped(0);
    }
    void Start(double speed) {
        car.emplace();
        car->model.SetControls(nullptr);
        car->model.ApplyDriverAids();
        car->Place({0, 0, 2500});
        car->model.StartEngine(true);
        while (car->Speed() < speed && car->time < 30) wheel->Drive(0, 1, 0), Step(), car->Step();
    }
    // The mean force on the steering wheel while it is held at one angle and the car keeps one speed. 1 is a
    // push to the right at full strength.
    double Feel(double speed, double steering) {
        Start(speed);
        SteeringForce force;
        double sum = 0;
        constexpr int settling = 400, measured = 200;
        for (int i = 0; i < settling + measured; ++i) {
            wheel->Drive(steering * std::min(i / 200.0, 1.0), std::clamp(speed - car->Speed(), 0.0, 0.4), 0);
            Step(), car->Step();
            const float output = force.Step(float(car->model.GetForceFeedbackTorque()), float(car->Speed()));
            if (i >= settling) sum += output;
        }
        return sum / measured;
    }
    std::optional<TestWheel> wheel;
    std::optional<TestCar> car;
};

TEST_F(Driving, TheWheelPushesBackMoreWithSpeedAndLessOnceTheFrontSlides) {
    wheel.emplace();
    controller->steerRatioSpeed.SetClamped(0);
    const double slow = Feel(10, 0.1), fast = Feel(20, 0.1);
    EXPECT_LT(slow, -0.02);
    EXPECT_NEAR(fast / slow, 4, 0.5);  // as the tyres' side force, with the square of the speed
    EXPECT_NEAR(Feel(20, -0.1), -fast, 0.01);
    const double gripping = Feel(20, 0.45), sliding = Feel(20, 1);
    EXPECT_LT(gripping, -0.5);
    EXPECT_GT(sliding, 0.8 * gripping);
    EXPECT_LT(sliding, 0);
}

TEST_F(Driving, ShiftingWithTheClutchKeyDownLeavesTheCarOnItsWheels) {
    Start(-1);
    for (const Control control : {CC_ClutchIn, CC_ShiftUp}) HoldControl(control, true);
    for (int i = 0; i < 200; ++i) {
        Step(), car->Step();
        ASSERT_GT(car->model.GetOrientation().Column(1).y, 0.999);
    }
}

}  // namespace
