// The example car's files are read whole, without a complaint.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "physics/model.h"
#include "support/examplecar.h"
#include "support/session.h"
#include "support/tracecapture.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

TEST(ExampleCar, ReadsWithoutAComplaint) {
    const TraceCapture trace;
    const ExampleCar car;
    EXPECT_TRUE(car.isRead);
    pmModel model;
    EXPECT_EQ(model.Load(car.definition.physicsModelFile), 0);

    // The car is read without a complaint also with everything that can be bought for it.
    VehicleUpgrades upgrades;
    upgrades.Read(ExampleCarFile("wren_upgrades.ini"));
    UpgradeList best;
    for (const UpgradeType& type : upgrades.types) best.InstallLevel(type.name, int(type.levels.size()) - 1);
    ASSERT_TRUE(upgrades.WriteUpgradedFile("?|best", best, ExampleCarFile("wren.hdv")));
    GarageSetup setup;
    VehicleDefinition upgraded;
    EXPECT_TRUE(upgraded.Read("?|best", setup, VehicleDefinition::vehicleFile, ExampleCarFile("wren.hdv")));
    EXPECT_LT(upgraded.Mass, car.definition.Mass);
    EXPECT_THAT(trace.Lines(), testing::IsEmpty());
}

TEST(ExampleCar, HasTheValuesOfItsFiles) {
    const ExampleCar car;
    const VehicleDefinition& d = car.definition;
    EXPECT_EQ(d.Mass, 610);
    EXPECT_EQ(d.Inertia, Vec3d(720, 790, 130));
    EXPECT_TRUE(d.frontWing.present && d.rearWing.present && d.diffuser.present);
    EXPECT_FALSE(d.leftFender.present);
    EXPECT_EQ(d.body.BodyDragBase, 0.32);
    EXPECT_EQ(d.WheelDrive, VehicleDefinition::rearDrive);
    EXPECT_EQ(d.wheels[2].ReboundTravel, -0.1);
    EXPECT_EQ(d.wheels[1].PushrodBody, Vec3d(0.42, 0.2, 0));
    EXPECT_EQ(d.damage.frontWing.massInertia.mass, 7);
    EXPECT_EQ(d.damage.wheels[3].mass, 19);
    EXPECT_TRUE(d.physicsModelFile.ends_with("wren.pm"));
    EXPECT_TRUE(d.tireFile.ends_with("wren.tbc"));

    const GarageSetup& s = car.setup;
    EXPECT_EQ(s.GetValue(GarageSetup::Fuel), 25);
    EXPECT_NEAR(s.GetValue(0, GarageSetup::Camber), -2.4 * 0.017453292519943295, 1e-12);
    EXPECT_EQ(s.GetValue(3, GarageSetup::Spring), 50000);
    EXPECT_NEAR(s.GetValue(GarageSetup::RevLimit), 8600 * radPerSecPerRpm, 1e-9);
    EXPECT_EQ(s.general[GarageSetup::FrontTireCompound].choices, 3);

    // The gears' ratios: teeth of the driven shaft over those of the driving one, the shortest gear first.
    const double finalDrive = 32.0 / 10;
    EXPECT_NEAR(s.GetFinalDriveRatio(), finalDrive, 1e-12);
    const double ratios[] = {36.0 / 11, 32.0 / 15, 30.0 / 18, 28.0 / 20, 27.0 / 22};
    ASSERT_EQ(s.CountForwardGears(), 5);
    for (int g = 0; g < 5; ++g)
        EXPECT_NEAR(s.GetGearRatio(GarageSetup::Gear1 + g), ratios[g] * finalDrive, 1e-12);
    EXPECT_LT(s.GetGearRatio(GarageSetup::Reverse), 0);
    EXPECT_NEAR(s.GetGearTopSpeed(0, d),
                8600 * 0.985 * radPerSecPerRpm / (ratios[0] * finalDrive) * 0.3 * 0.98, 1e-9);
}

TEST(ExampleCar, KeepsItsEngineAndTyresWhereATrackWantsOthersThatItDoesNotHave) {
    Session session(1, [](StartFolder& folder) {
        constexpr const char* track = "Forgeyard/Locations/Larkfield/Larkfield.gdb";
        std::string text = folder.Read(track);
        text.insert(text.find('{') + 1, "\nRestrictorPlate = 1\nTireBrandOverride = none\n");
        folder.Write(track, text);
    });
    EXPECT_TRUE(session.Load()) << session.ReadTrace();
}

TEST(ExampleCar, EngineHasOneTorquePeakWhereItsFilePutsIt) {
    const ExampleCar car;
    const EngineDefinition& engine = car.definition.engine;
    double best = 0, bestRpm = 0, power = 0;
    int turns = 0;
    for (double rpm = 0, before = 0, rise = 1; rpm <= 10000; rpm += 50) {
        const EngineDefinition::Torque torque = engine.ComputeEngineTorque(rpm * radPerSecPerRpm);
        if (torque.full > best) best = torque.full, bestRpm = rpm;
        power = std::max(power, torque.full * rpm * radPerSecPerRpm);
        if ((torque.full - before) * rise < 0) ++turns, rise = -rise;
        EXPECT_LE(torque.closed, 0);
        before = torque.full;
    }
    EXPECT_NEAR(best, 172, 0.1);
    EXPECT_EQ(bestRpm, 6500);
    EXPECT_EQ(turns, 1);
    EXPECT_NEAR(power, 140000, 1500);
}

}  // namespace
