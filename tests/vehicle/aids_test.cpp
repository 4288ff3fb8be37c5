// Driver aids in use, and the driver's head.
#include <gtest/gtest.h>

#include "foundation/smartfile.h"
#include "game/pluginmanager.h"
#include "game/settings/plrfile.h"
#include "physics/modelbody.h"
#include "support/dataroot.h"
#include "vehicle/drivingaidinfo.h"
#include "vehicle/highdetail/headmodel.h"
#include "vehicle/highdetail/highdetailvehicle.h"

namespace {

// Checks which driver aids a car takes up from the player's settings, and how a head on springs
// moves in its car. The aids test puts records into the shared pluginManager, sets playerFile,
// then has a fresh car apply the aids and compares the car's own values with what a listener
// received. The head test writes its springs to a memory file, settles the head in a chassis that
// stands still, and pushes the head with forces worked out by hand. Both make a DataRoot before
// they touch any shared settings.
struct Listener : PluginObject {
    DrivingAidInfo heard;
    void ReceiveDrivingAids(const DrivingAidInfo& info) override { heard = info; }
};

TEST(DriverAids, SomeBringOthersAlong) {
    DataRoot root;
    Listener listener;
    for (int version : {1, 2}) {  // plug-ins of version 1 have no call that tells them of the aids
        auto plugin = std::make_unique<PluginRecord>();
        plugin->version = version;
        plugin->object = version == 1 ? nullptr : &listener;
        // The listener is expected to hear of the aids even though its record is not enabled.
        plugin->enabled = false;
        pluginManager->GetPlugins().push_back(std::move(plugin));
    }
    struct Case {
        int stability, shifting, clutch, lift, blip;
        int antilock, clutchNow, liftNow, blipNow;
    };
    // Five settings come first, then the four aids the car should have. In the last row shifting 2
    // and clutch 1 give clutch and blip but no lift, while shifting 3 in the second row brings all
    // three.
    constexpr Case cases[] = {
        // Stability control brings antilock brakes. Without automatic clutch, lift and blip stay off.
        {1, 0, 0, 1, 1, 2, 0, 0, 0},
        {0, 3, 0, 0, 0, 0, 1, 1, 1},
        {0, 0, 1, 0, 1, 0, 1, 0, 1},  // the player's own choice
        {0, 2, 1, 0, 0, 0, 1, 0, 1},
    };
    for (const Case& c : cases) {
        // Set back for every row, so that the antilock level 2 of the first row can come from
        // stability control alone.
        playerFile->antilockBrakes.current = playerFile->brakeHelp.current = 0;
        playerFile->stabilityControl.current = c.stability;
        playerFile->shiftMode.current = c.shifting;
        playerFile->autoClutch.current = c.clutch;
        playerFile->autoLift.current = c.lift;
        playerFile->autoBlip.current = c.blip;
        HighDetailVehicle car;
        car.ApplyDriverAids();
        EXPECT_EQ(car.GetDriverAid(aidAntilockBrakes), c.antilock);
        EXPECT_EQ(car.GetDriverAid(aidAutoClutch), c.clutchNow);
        EXPECT_EQ(car.GetDriverAid(aidAutoLift), c.liftNow);
        EXPECT_EQ(car.GetDriverAid(aidAutoBlip), c.blipNow);
        EXPECT_EQ(listener.heard.aids[aidAutoBlip], c.blipNow);
        EXPECT_EQ(listener.heard.repeatShifts, playerFile->repeatShifts);
    }
    // The records point to the listener on this stack, so they must go before it does.
    pluginManager->GetPlugins().clear();
}

TEST(HeadModel, HangsInTheCarAndFollowsIt) {
    DataRoot root;
    playerFile->headPhysics.current = playerFile->headRotation.current = 1;
    constexpr char fileName[] = "?|HEAD_TEST";
    ASSERT_TRUE(WriteWholeFile(fileName, R"(
HeadMass=(5.0)
HeadInertia=(0.05,0.05,0.05)
MinPos=(-0.1,-0.1,-0.1)
MaxPos=(0.1,0.1,0.02)
MinOri=(-10,-10,-10)
MaxOri=(10,10,10)
SpringDir=(1,0,0)  // of no spring yet
Spring=FreeDamping
SpringHead=(0,0.1,0)
SpringBody=(0,0.1,0)
SpringParams=(6000,150)
Spring=FreeDamping
SpringHead=(0,-0.1,0)
SpringBody=(0,-0.1,0)
SpringParams=(6000,150)
)"));
    pmModelBody chassis, head;
    chassis.Init("body", 500, {500, 500, 500});
    chassis.position = {7, 1, 3};
    chassis.SetOrientationEuler({0, 1, 0});
    head.Init("driver_head", 1, {1, 1, 1});
    const Vec3d neutral(0, 0.7, 0.1);
    head.position = chassis.position + chassis.orientation * neutral;
    head.orientation = chassis.orientation;
    head.UpdateWorldInverseInertia();

    HeadModel model;
    model.Load(&head, fileName, neutral);
    EXPECT_EQ(head.mass, 5);
    model.Settle(chassis);
    EXPECT_LT(model.GetPose(chassis, false).offset.Length(), 1e-9);  // at rest where the driver sits

    const auto run = [&](double backwards) {  // the car's acceleration in m/s2
        // 4000 steps of 0.0025 / 6 s make about 1.7 s, time enough for the damped springs to come
        // to rest.
        for (int i = 0; i < 4000; ++i) {
            const Vec3d acceleration = chassis.orientation.Column(2) * backwards;
            head.force = Vec3d(0, -9.81, 0) * head.mass - acceleration * head.mass;  // in the car's frame
            head.torque = {};
            model.ApplyForces(chassis);
            head.StepSemiImplicit(0.0025 / 6);
        }
    };
    run(0);
    EXPECT_LT(model.GetPose(chassis, false).offset.Length(), 1e-3);
    run(20);  // full braking throws it forward
    const HeadModel::Pose braking = model.GetPose(chassis, true);
    // Two springs of 6000 N/m share the load: 5 kg at 20 m/s2 is 100 N, and 100 / 12000 is 8.3 mm
    // towards -z, well inside MinPos.
    EXPECT_NEAR(braking.offset.z, -20 * 5 / 12000.0, 1e-3);
    playerFile->headPhysics.current = 0;
    EXPECT_EQ(model.GetPose(chassis, true).offset, Vec3d());

    model.Load(nullptr, fileName, neutral);
    EXPECT_EQ(model.GetPose(chassis, true).offset, Vec3d());
    DeleteMemoryFile(fileName);
}

}  // namespace
