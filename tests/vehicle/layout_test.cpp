// The example car, laid out from its files.
#include <gtest/gtest.h>

#include "support/dataroot.h"
#include "support/testcar.h"

namespace {

class Layout : public testing::Test {
  protected:
    Layout() {
        EXPECT_TRUE(wren.isRead);
        car.BindModelBodies(ExampleCarFile("wren.pm"));
    }
    void Build() {
        EXPECT_TRUE(car.BuildChassisLayout(wren.setup, wren.definition, ExampleCarGraphics()));
        car.TransferDefinition(wren.setup, wren.definition);
    }
    const pmModelBody& Body(std::string_view name) const {
        for (const pmModelBody& body : car.GetModel().bodies)
            if (body.name == name) return body;
        ADD_FAILURE() << "no body " << name;
        return car.GetModel().bodies[0];
    }
    DataRoot root;
    ExampleCar wren;
    HighDetailVehicle car;
};

TEST_F(Layout, WeighsAndBalancesTheCar) {
    Build();
    EXPECT_TRUE(car.GetModel().HasFixedSolver());
    double mass = 0;
    Vec3d centre;
    for (const pmModelBody& body : car.GetModel().bodies) {
        if (body.name == "FUEL_TANK") continue;
        mass += body.mass;
        centre += body.position * body.mass;
    }
    centre = centre / mass;
    EXPECT_NEAR(mass, wren.definition.Mass, 0.6);  // the empty tank belongs to it
    const Vec3d front = Body("FL_WHEEL").position, rear = Body("RL_WHEEL").position;
    EXPECT_NEAR(front.x - Body("FR_WHEEL").position.x, 1.52, 1e-5);  // as the graphics have it
    const double share = (centre.z - front.z) / (rear.z - front.z);
    EXPECT_NEAR(share, wren.setup.GetValue(GarageSetup::CGRear), 0.002);
    EXPECT_NEAR(centre.x, (front.x + Body("FR_WHEEL").position.x) / 2, 1e-6);

    // The wheels stand with toe and camber, and their uprights with them.
    const Vec3d axle = Body("FL_WHEEL").orientation.Column(0);
    EXPECT_NEAR(axle.y, std::sin(-wren.setup.GetValue(0, GarageSetup::Camber)), 1e-3);
    EXPECT_NEAR(Body("FL_SPINDLE").orientation.Column(0).y, axle.y, 1e-9);
    for (const WheelDefinition& wheel : wren.definition.wheels) {
        EXPECT_GT(wheel.motionRatio, 0.1);
        EXPECT_LT(wheel.motionRatio, 1);
        EXPECT_GT(wheel.staticDeflection, 0.005);
    }
}

TEST_F(Layout, LeavesTheLinksWithoutStrain) {
    Build();
    pmModel& model = const_cast<pmModel&>(car.GetModel());
    model.ClearForces();
    model.Solve();
    model.ApplyConstraintForces();
    for (const pmModelBody& body : model.bodies) {
        EXPECT_LT(body.force.Length(), 1e-6) << body.name;
        EXPECT_LT(body.torque.Length(), 1e-6) << body.name;
    }
}

TEST_F(Layout, WheelsCanBeMovedApart) {
    wren.setup.general[GarageSetup::FrontWheelTrack].ResetTo(1.6);
    wren.definition.LeftWheelBase = 2.6;
    Build();
    EXPECT_NEAR(Body("FL_WHEEL").position.x - Body("FR_WHEEL").position.x, 1.6, 1e-9);
    EXPECT_NEAR(Body("RL_WHEEL").position.z - Body("FL_WHEEL").position.z, 2.6, 1e-9);
    EXPECT_NEAR(Body("RR_WHEEL").position.z - Body("FR_WHEEL").position.z, 2.55, 1e-5);
}

TEST_F(Layout, CarsWithoutAModelAreRefused) {
    car.BindModelBodies("nothing.pm");
    EXPECT_FALSE(car.BuildChassisLayout(wren.setup, wren.definition, ExampleCarGraphics()));
    EXPECT_EQ(car.GetVelocity(), Vec3d());
}

TEST_F(Layout, LiveSettingsReachTheirParts) {
    Build();
    const double drag = car.GetRepairableDamage();
    EXPECT_EQ(drag, 0);
    car.ApplyDamage1(1);
    EXPECT_NEAR(car.GetRepairableDamage(), (0.23 + 0.18) * (0.25 + 0.75), 1e-9);
    car.Repair(false);
    EXPECT_NEAR(car.GetRepairableDamage(), 0.15 + 0.12, 1e-9);
    car.SetSetupValue(GarageSetup::Radiator, 4);
    EXPECT_EQ(car.GetDamageScale(), 4);
    car.PunctureTire(1);
    EXPECT_TRUE(car.IsTirePunctured(1));
    EXPECT_FALSE(car.IsTirePunctured(0));
}

}  // namespace
