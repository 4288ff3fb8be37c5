// What acts on the driving car: air, springs, tyres, brakes, the ground under its floor.
#include <gtest/gtest.h>

#include <numeric>

#include "../collision/terrain.h"
#include "foundation/smartfile.h"
#include "support/dataroot.h"
#include "support/testcar.h"
#include "vehicle/groundpoint.h"
#include "world/weather/weather.h"

namespace {

// Runs the car on flat ground, 8 km square, and checks single forces and what they heat, wear or
// lift. A test brings the car into one state, such as a speed, a puncture or lost wheels, lets it
// run and takes readings. Often it compares two states or two wheels, so that few absolute numbers
// are needed. The shared collision mesh is cleared first, as another test may have left its ground
// there.
class Forces : public testing::Test {
  protected:
    Forces() {
        TriangleMeshBuilder builder;
        AddQuad(builder, {-4000, 0, -4000}, 8000, 8000);
        TrackCollisionMesh.Clear();
        MakeGround(TrackCollisionMesh, builder);
        LayAsphalt();
    }
    static double Weight(const TestCar& car) {
        double mass = 0;
        for (const pmModelBody& body : car.model.GetModel().bodies) mass += body.mass;
        return mass * 9.81;
    }
    DataRoot root;
};

TEST_F(Forces, DownforceAndDragGrowWithTheSquareOfTheSpeed) {
    TestCar car;
    ASSERT_TRUE(car.built);
    double downforce[2], drag[2];
    for (int i = 0; i < 2; ++i) {
        car.Place({0, 0, 0});
        car.model.SetVelocity({0, 0, i == 0 ? -30.0 : -60.0});
        car.controls.clutch = 1;
        car.Run(0.5);
        // Dividing by the square of the speed really reached, not of the one set, makes the two
        // runs comparable: a force that grows with the square gives the same number at 30 and 60
        // m/s.
        const double square = car.Speed() * car.Speed();
        downforce[i] = (car.model.GetFrontDownforce() + car.model.GetRearDownforce()) / square;
        drag[i] = car.model.GetDrag() / square;
        // The tyres carry the downforce too.
        EXPECT_NEAR(car.TotalLoad(), Weight(car) + downforce[i] * square, 0.02 * Weight(car));
    }
    EXPECT_GT(downforce[0], 0.3);
    EXPECT_NEAR(downforce[1] / downforce[0], 1, 0.15);  // the car sinks, and its floor works better
    EXPECT_NEAR(drag[1] / drag[0], 1, 0.05);
}

TEST_F(Forces, SpringsCarryTheCarAtItsRideHeight) {
    TestCar car;
    ASSERT_TRUE(car.built);
    car.Place({0, 0, 0});
    car.Run(3);
    for (int i = 0; i < 4; ++i) {
        const WheelDefinition& wheel = car.files.definition.wheels[size_t(i)];
        // The spring moves by the wheel's deflection times the root of the ratio: with 0.64 and 20
        // mm it would be 16 mm.
        EXPECT_NEAR(car.model.GetSpringTravel(i), wheel.staticDeflection * std::sqrt(wheel.motionRatio),
                    0.002);
        EXPECT_NEAR(car.model.GetFrontRideHeight(), car.files.setup.GetValue(0, GarageSetup::RideHeight),
                    0.003);
    }
}

TEST_F(Forces, BrakesHeatAndCool) {
    TestCar car;
    ASSERT_TRUE(car.built);
    car.Place({0, 0, 0});
    car.model.SetVelocity({0, 0, -50});
    car.controls.clutch = 1;
    const double before = car.model.GetBrakeTemperature(0);
    car.controls.brake = 0.5f;
    car.Run(1.5);
    const double hot = car.model.GetBrakeTemperature(0);
    EXPECT_GT(hot, before + 50);
    EXPECT_GT(hot, car.model.GetBrakeTemperature(2));  // the front brakes do more
    car.controls.brake = 0;
    car.Run(10);
    EXPECT_LT(car.model.GetBrakeTemperature(0), hot);
    EXPECT_GT(car.model.GetBrakeTemperature(0), 15);
}

TEST_F(Forces, TyresWarmAndWearWhereTheyWork) {
    TestCar car;
    ASSERT_TRUE(car.built);
    car.Place({0, 0, 0});
    car.Run(60);  // the tyres of a car that stands cool down
    const double cold = car.model.GetTireTemperatureMean(0);
    EXPECT_LT(cold, 80);
    EXPECT_GT(cold, 19);
    car.model.SetVelocity({0, 0, -22});
    car.controls.steering = 0.35f;
    car.controls.throttle = 0.5f;
    car.Run(20);
    EXPECT_GT(car.model.GetTireTemperatureMean(0), cold + 1);  // the front tyre on the outside of the bend
    // Wear counts down from 1, so the tyre that works harder has the lower value.
    EXPECT_GT(car.model.GetTireWear(0), 0.98);
    EXPECT_LT(car.model.GetTireWear(0), car.model.GetTireWear(1));
}

TEST_F(Forces, FlatTyreLowersItsCorner) {
    for (const bool onSlipCurves : {true, false}) {
        TestCar car(onSlipCurves);
        ASSERT_TRUE(car.built);
        car.Place({0, 0, 0});
        car.Run(2);
        // The height part of the car's x axis, which points to its left, so it falls when the left
        // side sinks. A change of 0.002 is 3 mm across 1.5 m.
        const double level = car.model.GetOrientation()[1][0];
        car.model.PunctureTire(0);
        car.Run(2);
        EXPECT_TRUE(car.model.IsTirePunctured(0));
        EXPECT_LT(car.model.GetOrientation()[1][0], level - 0.002);  // its left side, +x, hangs
        EXPECT_NEAR(car.TotalLoad(), Weight(car), 0.01 * Weight(car));
    }
}

TEST_F(Forces, TheFloorKeepsTheCarOffTheGround) {
    TestCar car;
    ASSERT_TRUE(car.built);
    car.Place({0, 0, 0});
    car.Run(1);
    for (int i = 0; i < 4; ++i) car.model.DetachPart(i);  // all wheels off
    car.Run(3);
    EXPECT_NEAR(car.Origin().y, -0.04, 0.03);  // it lies on its floor
    EXPECT_LT(car.model.GetVelocity().Length(), 0.05);
    // With its wheels gone, the car can rise only by the anchors.
    car.model.SetAnchors({0.1, 0.1, 0.1, 0.1});
    car.Run(3);
    EXPECT_GT(car.Origin().y, 0.05);  // jacked up
}

TEST_F(Forces, SteeringPullsBackToTheMiddleWhicheverBodyABarNamesFirst) {
    std::string text = ReadWholeFile(ExampleCarFile("wren.pm")).value();
    const std::string bar = "posbody=body negbody=fl_spindle pos=(0.24,0.23,-1.42) neg=(0.68,0.23,-1.42)";
    ASSERT_NE(text.find(bar), std::string::npos);
    // Bodies and end points are swapped together, so the bar stays where it was and only its
    // direction in the file changes. The turned car has to steer as before.
    root.Write("turned.pm",
               text.replace(text.find(bar), bar.size(),
                            "posbody=fl_spindle negbody=body pos=(0.68,0.23,-1.42) neg=(0.24,0.23,-1.42)"));
    std::vector<double> torques;
    for (const char* const file : {"", "turned.pm"})
        for (const float side : {0.3f, -0.3f}) {
            TestCar car;
            if (*file) car.files.definition.physicsModelFile = root.Path() + file;
            ASSERT_TRUE(car.model.Build(car.files.setup, car.files.definition, ExampleCarGraphics()));
            car.Place({0, 0, 0});
            car.model.SetVelocity({0, 0, -20});
            car.controls.steering = side;
            car.Run(1);
            torques.push_back(car.model.GetForceFeedbackTorque());
            // The torque works against the steering, so the product is below 0 for either side.
            EXPECT_LT(torques.back() * double(side), 0);
        }
    // Each file adds two torques in turn, so 0 and 2 are those of the usual and the turned file at
    // the same steering of 0.3.
    EXPECT_NEAR(torques[2], torques[0], 0.01 * std::fabs(torques[0]));
}

TEST_F(Forces, WaterOnTheRoadCostsGrip) {
    TriangleMeshBuilder builder;
    CollisionTriangleAttributes wetRoad = GroundAttributes();
    wetRoad.flags |= CollisionTriangleAttributes::wetRoad;
    // Cells 0, 1 and 2, one for each corner, are the three entries given to roadCells below.
    std::iota(wetRoad.surfaceCells, wetRoad.surfaceCells + 3, 0);
    builder.AddTriangle({-100, 0, -100}, {100, 0, -100}, {0, 0, 100}, wetRoad);
    TrackCollisionMesh.Clear();
    MakeGround(TrackCollisionMesh, builder);
    double grip[2];
    for (const uint8_t water : {0, 255}) {
        weather->roadCells = {{0, 0, water, 99}, {0, 0, water, 99}, {0, 0, water, 99}};
        TestCar car;
        ASSERT_TRUE(car.built);
        car.Place({0, 0, 0});
        car.Run(1);
        // water / 255 is 0 for the dry round and 1 for the wet one.
        grip[water / 255] = car.model.GetTireGripLimit(0);
    }
    EXPECT_NEAR(grip[1] / grip[0], 0.75, 0.01);  // as the tyre's file says
    // Each quantity is present at one corner only, and the triangle as a whole gets a third of it:
    // 255 / 255 / 3 times 15 is 5, 51 / 255 / 3 times 15 is 1, and 102 makes 2.
    weather->roadCells = {{255, 0, 0, 99}, {0, 51, 0, 99}, {0, 0, 102, 99}};
    const RoadState state = FindRoadState(TrackCollisionMesh.triangles.front());
    EXPECT_NEAR(state.groove * 15, 5, 1e-9);
    EXPECT_NEAR(state.marbles * 15, 1, 1e-9);
    EXPECT_NEAR(state.water * 15, 2, 1e-9);
    // The triangle still names cells 0 to 2 here, so FindRoadState must cope with an empty list.
    weather->roadCells.clear();  // a track without that data is dry in dry weather
    EXPECT_EQ(FindRoadState(TrackCollisionMesh.triangles.front()).water, 0);
}

}  // namespace
