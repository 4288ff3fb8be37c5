// The example car, laid out from its files.
#include <gtest/gtest.h>

#include "../collision/terrain.h"
#include "foundation/smartfile.h"
#include "support/dataroot.h"
#include "support/testcar.h"

namespace {

// How far back the centre of mass lies, without the fuel: 0 at the front wheels, 1 at the rear ones.
double RearShare(const pmModel& model) {
    // The share is the way from the front wheels to the centre of mass, divided by the wheelbase.
    // With the wheels at z = 0 and 2.5 and the centre at 1.35 it is 0.54. The signs cancel out, so
    // the place of the origin does not matter.
    double mass = 0, moment = 0, front = 0, rear = 0;
    for (const pmModelBody& body : model.bodies) {
        if (body.name == "FL_WHEEL") front = body.position.z;
        if (body.name == "RL_WHEEL") rear = body.position.z;
        if (body.name == "FUEL_TANK" || body.name == "DRIVER_HEAD") continue;
        mass += body.mass;
        moment += body.position.z * body.mass;
    }
    return (moment / mass - front) / (rear - front);
}

// The constructor only binds the bodies of the example car. A test changes the setup, the
// definition or the model file first and then calls Build, which lays the car out from them.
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
        // ADD_FAILURE does not leave the function, and a reference has to be returned, so a wrong
        // name yields the first body together with a failed test.
        ADD_FAILURE() << "no body " << name;
        return car.GetModel().bodies[0];
    }
    // Members are made in this order and destroyed in reverse, so the data root is there before
    // the car's files are read and outlasts both cars.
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
        if (body.name == "FUEL_TANK" || body.name == "DRIVER_HEAD") continue;
        mass += body.mass;
        centre += body.position * body.mass;
    }
    centre = centre / mass;
    EXPECT_NEAR(mass, wren.definition.Mass, 0.6);  // the file's mass includes the empty tank
    const Vec3d front = Body("FL_WHEEL").position;
    EXPECT_NEAR(front.x - Body("FR_WHEEL").position.x, 1.52, 1e-5);  // as the graphics have it
    EXPECT_NEAR(RearShare(car.GetModel()), wren.setup.GetValue(GarageSetup::CGRear), 0.002);
    EXPECT_NEAR(centre.x, (front.x + Body("FR_WHEEL").position.x) / 2, 1e-6);

    // The wheels stand with toe and camber, and their uprights with them.
    const Vec3d axle = Body("FL_WHEEL").orientation.Column(0);
    // The first column of the orientation is the wheel's axle, and its height component is the
    // sine of the negative camber. A camber of -0.05 gives about 0.05. The tolerance leaves room
    // for the small share of the toe.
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
    // No outer force is left after the clearing, so whatever the solver adds comes from links
    // whose ends do not meet. A layout that fits leaves no force or torque on the bodies.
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
    // Only the left side is lengthened. The right one has to stay at 2.55, which shows that the
    // two sides are laid out apart.
    wren.definition.LeftWheelBase = 2.6;
    Build();
    EXPECT_NEAR(Body("FL_WHEEL").position.x - Body("FR_WHEEL").position.x, 1.6, 1e-9);
    EXPECT_NEAR(Body("RL_WHEEL").position.z - Body("FL_WHEEL").position.z, 2.6, 1e-9);
    EXPECT_NEAR(Body("RR_WHEEL").position.z - Body("FR_WHEEL").position.z, 2.55, 1e-5);
}

TEST_F(Layout, ATrailingArmKeepsItsLengthWhereverTheWeightIs) {
    std::string text = *ReadWholeFile(ExampleCarFile("wren.pm"));
    const size_t bars = text.find("[BAR]\nname=rl_fore_upper");
    // The bars of the rear left corner give way to one hinge between the spindle and the body,
    // which makes it a trailing arm.
    text.replace(bars, text.find("// rear right") - bars,
                 "[JOINT&HINGE]\nposbody=rl_spindle negbody=body pos=(0.70,0.30,0.75) axis=(1,0,0)\n\n");
    root.Write("arm.pm", text);
    for (const double rear : {0.5, 0.6}) {
        // The model is bound anew in each round, so that the second layout starts from the file
        // and not from the bodies that the first one has moved.
        car.BindModelBodies("arm.pm");
        wren.setup.general[GarageSetup::CGRear].ResetTo(rear);
        Build();
        const pmModelJoint& arm = car.GetModel().joints[3];
        const Vec3d way = arm.point - Body("RL_SPINDLE").position;
        EXPECT_LT((way - Vec3d(0, 0, -0.5)).Length(), 1e-6) << rear;
    }
}

TEST_F(Layout, CarsWithoutAModelAreRefused) {
    car.BindModelBodies("nothing.pm");
    EXPECT_FALSE(car.BuildChassisLayout(wren.setup, wren.definition, ExampleCarGraphics()));
    // A refused car may still be asked for its velocity and answers with zero.
    EXPECT_EQ(car.GetVelocity(), Vec3d());
}

TEST_F(Layout, LiveSettingsReachTheirParts) {
    Build();
    const double drag = car.GetRepairableDamage();
    EXPECT_EQ(drag, 0);
    car.ApplyDamage1(1);
    // At full damage this is 0.41 times 1. The repair below leaves 0.27 of it, so not everything
    // can be mended.
    EXPECT_NEAR(car.GetRepairableDamage(), (0.23 + 0.18) * (0.25 + 0.75), 1e-9);
    car.Repair(false);
    EXPECT_NEAR(car.GetRepairableDamage(), 0.15 + 0.12, 1e-9);
    car.SetSetupValue(GarageSetup::Radiator, 4);
    EXPECT_EQ(car.GetDamageScale(), 4);
    car.PunctureTire(1);
    EXPECT_TRUE(car.IsTirePunctured(1));
    EXPECT_FALSE(car.IsTirePunctured(0));
}

// The same car on a rigid rear axle, with three links and a track bar.
constexpr char axleModel[] = R"([BODY]
name=rear_axle mass=(40) inertia=(1,4,4) pos=(0,0.30,1.10)

[BODY]
name=rl_wheel mass=(14) inertia=(0.8,0.5,0.5) pos=(0.76,0.30,1.25)

[BODY]
name=rr_wheel mass=(14) inertia=(0.8,0.5,0.5) pos=(-0.76,0.30,1.25)

[JOINT&HINGE]
posbody=rl_wheel negbody=rear_axle pos=rl_wheel axis=(1,0,0)

[JOINT&HINGE]
posbody=rr_wheel negbody=rear_axle pos=rr_wheel axis=(1,0,0)

[BAR]
name=left_link posbody=body negbody=rear_axle pos=(0.5,0.25,0.6) neg=(0.5,0.22,1.2)

[BAR]
name=right_link posbody=body negbody=rear_axle pos=(-0.5,0.25,0.6) neg=(-0.5,0.22,1.2)

[BAR]
name=top_link posbody=body negbody=rear_axle pos=(0,0.45,0.7) neg=(0,0.45,1.2)

[BAR]
name=track_bar posbody=body negbody=rear_axle pos=(-0.5,0.25,1.4) neg=(0.5,0.25,1.4)
)";

TEST(RigidAxle, CarriesTheCar) {
    DataRoot root;
    TriangleMeshBuilder builder;
    AddQuad(builder, {-1000, 0, -1000}, 2000, 2000);
    TrackCollisionMesh.Clear();
    MakeGround(TrackCollisionMesh, builder);
    LayAsphalt();

    std::string front = ReadWholeFile(ExampleCarFile("wren.pm")).value();
    // The front half of the example car is kept up to the rear left corner, and the rigid axle is
    // appended in place of its rear suspension.
    front.resize(front.find("// rear left"));
    constexpr char fileName[] = "?|AXLE_TEST";
    ASSERT_TRUE(WriteWholeFile(fileName, front + axleModel));
    TestCar car;
    car.files.definition.physicsModelFile = fileName;
    car.files.setup.general[GarageSetup::LeftTrackBar].ResetTo(0.25);
    car.files.setup.general[GarageSetup::RightTrackBar].ResetTo(0.25);
    ASSERT_TRUE(car.model.Build(car.files.setup, car.files.definition, ExampleCarGraphics()))
        << root.ReadTrace();
    DeleteMemoryFile(fileName);
    EXPECT_TRUE(car.model.GetModel().HasFixedSolver());
    EXPECT_NEAR(RearShare(car.model.GetModel()), car.files.setup.GetValue(GarageSetup::CGRear), 0.001);

    car.Place({0, 0, 0});
    car.Run(3);
    EXPECT_LT(car.model.GetVelocity().Length(), 1e-3);
    EXPECT_NEAR(car.Origin().y, 0, 0.005);
    EXPECT_NEAR(car.model.GetTireLoad(2), car.model.GetTireLoad(3), 10);
    const double before = car.Origin().x;
    // The bar is 1 m long. Raising one end by 0.1 m shortens its sideways reach to the root of
    // 0.99, about 0.995 m, so the car should move by some 5 mm and not by the 50 that are allowed.
    car.model.SetSetupValue(GarageSetup::RightTrackBar, 0.35);  // raised at the chassis
    car.Run(2);
    EXPECT_LT(std::fabs(car.Origin().x - before), 0.05);

    car.model.SetVelocity({0, 0, -20});
    car.controls.throttle = 0.5f;
    car.Run(3);
    EXPECT_GT(car.Speed(), 21);
    // The car is pushed off straight ahead with even throttle, so a turn of the body would mean
    // that the axle steers it.
    EXPECT_LT(std::fabs(car.model.GetAngularVelocity().y), 0.05);
}

}  // namespace
