#include "vehicledata/definition/vehicledefinition.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "support/examplecar.h"
#include "support/tracecapture.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class VehicleFile : public testing::Test {
  protected:
    TempFolder folder;
    GarageSetup setup;
    VehicleDefinition car;

    bool Read(const std::string& text, VehicleDefinition::Mode mode = VehicleDefinition::vehicleFile) {
        folder.Write("car.hdv", text);
        return car.Read(folder.Path() + "car.hdv", setup, mode);
    }
};

TEST_F(VehicleFile, ChangesNumbersByOperatorsInTheFilesOwnUnit) {
    ASSERT_TRUE(
        Read("[GENERAL]\nMass=600\nMass+=(20)\nInertia=(1,2,3)\nInertia*=(2,3,4)\n\n"
             "[ENGINE]\nIdleRPMLogic=(1000,2000)\nIdleRPMLogic+=(100,-100)\nOptimumOilTemp="
             "90\nOptimumOilTemp-=10\n"
             "BoostPower=2\nBoostPower/=4\n\n"
             "[DRIVELINE]\nClutchEngineRPM=(3000,6000)\nClutchEngineRPM+=(100,100)\n\n"
             "[CONTROLS]\nUpshiftAlgorithm=(0.9,7000)\nUpshiftAlgorithm+=(0,500)\n"));
    EXPECT_EQ(car.Mass, 620);
    EXPECT_EQ(car.Inertia, Vec3d(2, 6, 12));
    EXPECT_NEAR(car.engine.IdleRPMLogic[0], 1100 * radPerSecPerRpm, 1e-9);
    EXPECT_NEAR(car.engine.IdleRPMLogic[1], 1900 * radPerSecPerRpm, 1e-9);
    EXPECT_NEAR(car.engine.OptimumOilTemp, 353.15, 1e-9);
    EXPECT_NEAR(car.engine.BoostPower, 0.5 * rpmPerRadPerSec, 1e-9);
    EXPECT_NEAR(car.ClutchEngineRPM[1], 6100 * radPerSecPerRpm, 1e-9);
    EXPECT_NEAR(car.UpshiftAlgorithm[1], 7500 * radPerSecPerRpm, 1e-9);
}

TEST_F(VehicleFile, TakesInfinityWhereItMeansNoLimit) {
    ASSERT_TRUE(Read("[FRONTWING]\nFlapRules=(0.5,1e999)\n\n[DIFFUSER]\nDiffuserLimits=(0.1,0.2,1e999)\n"));
    EXPECT_EQ(car.frontWing.FlapRules, (std::array{0.5, double(FLT_MAX)}));
    EXPECT_EQ(car.diffuser.rakeLimit, FLT_MAX);
}

TEST_F(VehicleFile, NamesFileAndLineOfWhatItCannotUseAndReadsTheRest) {
    const TraceCapture trace;
    ASSERT_TRUE(Read(
        "[GENERAL]\nMas=600\nFuelTankMotion=(1,2,3)\nCGRearRange=(0.5,0.01,5)\nCGRearSetting=9\nTireBrand="
        "\"none\"\n"
        "DamageFile=\"none\"\nAIFuelMult=2\n[BODYAERO]\nCGHeight=0.3\n\n[BODYAERO]\nBodyLeft=(0.1,0,0)\n\n"
        "[SUSPENSION]\n\n[CONTROLS]\n\n[ENGINE]\nEngineInertia=0\nIdleRPMLogic=(1500,1000)\nRPMTorque=(1000,"
        "5,2)\n"
        "RPMTorque=(900,0,2)\n\n[DRIVELINE]\nWheelDrive=SIDE\nForwardGears=12\n\n[FRONTLEFT]\n\n[FRONTRIGHT]"
        "\n\n"
        "[REARLEFT]\n"));
    EXPECT_THAT(
        trace.Lines(),
        ElementsAre(
            HasSubstr("Unknown key \"MAS\" is ignored"), HasSubstr("FUELTANKMOTION needs 2 numbers"),
            HasSubstr("CGREARSETTING is 9, but the choices are 0 to 4"), HasSubstr("Non-existent tire brand"),
            HasSubstr("unknown tire compound \"none\""), HasSubstr("Could not find none"),
            HasSubstr("[BODYAERO] is ignored: a blank line"), HasSubstr("+x force applied when moving in +x"),
            HasSubstr("ENGINEINERTIA must be above 0"), HasSubstr("Bad engine idle range"),
            HasSubstr("brake > throttle @ 1000"), HasSubstr("out of order @ 900"), HasSubstr("not \"SIDE\""),
            HasSubstr("1 to 9 forward gears"), HasSubstr("No section [REARRIGHT]")));
    EXPECT_EQ(trace.Count("car.hdv, line "), 14);
    EXPECT_EQ(trace.Count("car.hdv, line 5)"), 1);  // the line of the setting that is out of range
    EXPECT_EQ(car.FuelTankMotion[1], 2);
    EXPECT_EQ(setup.general[GarageSetup::CGRear].chosen, 4);
    EXPECT_EQ(car.ai.AIFuelMult, 2);
    EXPECT_EQ(car.CGHeight, 0.3);
    EXPECT_EQ(car.ForwardGears, 9);
    EXPECT_EQ(car.engine.EngineInertia, 0.1);
}

TEST_F(VehicleFile, NamesWhatABlankLineHasCutOffAndSpringsInAnotherUnit) {
    const TraceCapture trace;
    ASSERT_TRUE(
        Read("[GENERAL]\nMass=600\n\nCGHeight=0.3\nGraphicalOffset=(0,0,0)\n\n[RigidBody]\nName=\"a\"\n\n"
             "[FRONTLEFT]\nSpringRange=(60,5,25)\nSpringSetting=3\n\n"
             "[FRONTRIGHT]\nSpringRange=(60,5,25)\nSpringMult=1000\n"));
    EXPECT_EQ(trace.Count("CGHEIGHT and what follows is ignored"), 1);
    EXPECT_EQ(trace.Count("car.hdv, line 4)"), 1);
    EXPECT_EQ(trace.Count("what follows"), 1);
    EXPECT_EQ(trace.Count("is SpringRange given in N/m?"), 1);
    EXPECT_EQ(trace.Count("car.hdv, line 11)"), 1);
}

TEST_F(VehicleFile, IsNamedAlsoWhenItsCopyWithUpgradesIsRead) {
    const TraceCapture trace;
    folder.Write("copy.hdv", "[GENERAL]\nMas=600\n");
    ASSERT_TRUE(car.Read(folder.Path() + "copy.hdv", setup, VehicleDefinition::vehicleFile, "car.hdv"));
    EXPECT_EQ(trace.Count("is ignored (car.hdv, line 2)"), 1);
    EXPECT_EQ(trace.Count("copy.hdv"), 0);
}

TEST_F(VehicleFile, LaterLinesReplaceEarlierOnes) {
    setup.notes = "older";
    ASSERT_TRUE(Read(
        "[GENERAL]\nCGHeightRange=(0.2,0.1,5)\nCGHeight=0.3\nNotes=\"first \"\n\n"
        "[SUSPENSION]\nRearWheelTrack=1.5\nRearWheelTrackRange=(1.4,0.1,3)\nSpringBasedAntiSway=1\n"
        "RearAntiSwayParams=(0,1,0)\n\n"
        "[FRONTLEFT]\nBrakeOptimumTemp=300\nBrakeResponseCurve=(100,400,600,900)\nStiffnessTableEntry=1\n"
        "StiffnessTableEntry=2\nStiffnessTableEntry=3\n\n[FRONTLEFT]\nStiffnessTableEntry=4\n\n"
        "[FRONTRIGHT]\nBrakeResponseCurve=(100,400,600,900)\nBrakeOptimumTemp=300\n\n"
        "[AIDPENALTIES]\nTC=(0.1,0.2,0.4)\n\n[PITMENU]\nDamage=0\nFuelTime=(1,2,3,4,5)\n\n"
        "[GENERAL]\nNotes=\"second\"\nSymmetric=0\n"));
    EXPECT_EQ(setup.general[GarageSetup::CGHeight].choices, 1);
    EXPECT_EQ(setup.GetValue(GarageSetup::CGHeight), 0.3);
    EXPECT_EQ(setup.general[GarageSetup::RearWheelTrack].choices, 3);
    EXPECT_TRUE(car.frontAntiSway.springBased);
    EXPECT_FALSE(car.rearAntiSway.springBased);
    EXPECT_EQ(car.wheels[0].brakeOptimumLow, 400);
    EXPECT_EQ(car.wheels[0].brakeOptimumHigh, 600);
    EXPECT_EQ(car.wheels[1].brakeOptimumHigh, 300);
    EXPECT_THAT(car.wheels[0].stiffnessTable, ElementsAre(4));
    EXPECT_NEAR(car.aidPenalties.levels[AidPenalties::TC][2], 0.3, 1e-12);
    EXPECT_FALSE(setup.pitParams.damageEntry);
    EXPECT_EQ(setup.pitParams.FuelTime[4], 5);
    EXPECT_EQ(setup.notes, "first second");
    EXPECT_FALSE(setup.symmetric);
}

TEST_F(VehicleFile, EngineFilesAndFractions) {
    folder.Write("engine.ini",
                 "Normal=\"engine\"\nVolumeFract=(9)\nRPMTorque=(1000,-1,50)\nVolumeFract=(0, 1)\n"
                 "MixtureFract=(0,4,0)\nEngineSound=(1,2,3)\nEngineEmission=(4,5,6)\n\nFuelDensity=3\n");
    TraceCapture trace;
    ASSERT_TRUE(Read("[ENGINE]\nNormal=\"engine\"\nRestrictorPlate=\"missing\"\n"));
    EXPECT_EQ(trace.Count("Engine files that name each other"), 1);
    EXPECT_EQ(trace.Count("Could not find missing"), 1);
    EXPECT_GE(trace.Count("FUELDENSITY and what follows is ignored"), 1);
    EXPECT_TRUE(car.engineFile.ends_with("engine.INI"));
    ASSERT_EQ(car.engine.torquePoints.size(), 1u);
    const TorquePoint& point = car.engine.torquePoints[0];
    for (size_t i = 0; i < 16; ++i) EXPECT_NEAR(point.volumeFractions[i], double(i) / 15, 1e-6);
    EXPECT_NEAR(point.mixtureFractions[3], 4 * 3 / 7.5, 1e-5);
    EXPECT_NEAR(point.mixtureFractions[15], 0, 1e-5);
    EXPECT_EQ(car.engine.EngineSound[0], 1);
    EXPECT_EQ(car.engine.EngineEmission[0], 4);
    // The file's own value stands after the blank line, and is ignored.
    EXPECT_EQ(car.engine.FuelDensity, 0.74);
    EXPECT_EQ(car.engine.ComputeEngineTorque(500).full, 50);
}

TEST_F(VehicleFile, SetupFilesMayOnlyChoose) {
    ASSERT_TRUE(Read("[GENERAL]\nMass=600\nFuelRange=(1,1,50)\n\n[FRONTLEFT]\nCamberRange=(-4,0.1,41)\n"));
    const struct {
        const char* line;
        bool allowed;
    } cases[] = {{"FuelSetting=7", true},       {"CamberSetting=5 // -3.5", true},
                 {"UpgradeSetting=x", true},    {"Notes=\"Mass=1\"", true},
                 {"Mass=500", false},           {"Plugin=\"x\"", false},
                 {"FuelRange=(1,1,90)", false}, {"FuelSetting+=7", false},
                 {"MassSetting=1", true},       {"FuelSpecial=(1,a,b,c)", false},
                 {"X=1 FuelSetting=7", false}};
    for (const auto& c : cases) {
        const TraceCapture trace;
        EXPECT_EQ(
            Read("[GENERAL]\nFuelSetting=3\n" + std::string(c.line) + "\n", VehicleDefinition::setupFile),
            c.allowed)
            << c.line;
        EXPECT_EQ(trace.Count("is an illegal .SVM file"), c.allowed ? 0 : 1);
    }
    EXPECT_EQ(car.Mass, 600);
    EXPECT_EQ(setup.general[GarageSetup::Fuel].choices, 50);
    EXPECT_TRUE(Read("[GENERAL]\nNotes=\"a +~2\"\nNotes=\"2soft+~22 one\"\n", VehicleDefinition::setupFile));
    EXPECT_EQ(setup.notes, "a \"soft\" one");
    EXPECT_FALSE(Read("", VehicleDefinition::vehicleFile) && car.Read("nowhere", setup));
}

TEST_F(VehicleFile, ReferencesAreNamedButNotRead) {
    folder.Write("damage.ini", "[PHYSICAL]\nRadiusAdd=5\nPart11Pos=(1,2,3)\n\n[PHYSICAL]\nRadiusAdd=6\n");
    folder.Write("gears.ini", "[GEAR_RATIOS]\nratio=(10,30)\n");
    const std::string text =
        "[GENERAL]\nDamageFile=\"damage\"\nFuelRange=(1,1,9)\n\n[DRIVELINE]\nGearFile="
        "\"gears\"\nForwardGears=1\n";
    setup.general[GarageSetup::Fuel].min = 5;
    ASSERT_TRUE(Read(text, VehicleDefinition::references));
    EXPECT_EQ(car.damage.RadiusAdd, 0);
    EXPECT_TRUE(setup.gearTable.gears.empty());
    EXPECT_TRUE(car.damageFile.ends_with("damage.INI"));
    EXPECT_TRUE(car.gearFile.ends_with("gears.INI"));
    ASSERT_TRUE(Read(text));
    EXPECT_EQ(car.damage.RadiusAdd, 6);
    EXPECT_EQ(car.damage.parts[11].Pos, Vec3(1, 2, 3));
    EXPECT_EQ(car.damage.WallSkidThresh, FLT_MAX);
    EXPECT_EQ(setup.gearTable.gears.size(), 1u);
}

TEST(EngineDefinition, ShapesItsTorque) {
    EngineDefinition engine;
    engine.torquePoints.resize(2);
    engine.torquePoints[0].speed = 100, engine.torquePoints[0].closed = -10, engine.torquePoints[0].full = 50;
    engine.torquePoints[1].speed = 300, engine.torquePoints[1].closed = -30,
    engine.torquePoints[1].full = 100;
    // The curve's last line goes on beyond its last point.
    EXPECT_NEAR(engine.ComputeEngineTorque(400).full, 125, 1e-9);
    EXPECT_NEAR(engine.ComputeEngineTorque(200, 0, 0).closed, -20, 1e-9);
    engine.TorqueCurveShift = 2;
    EXPECT_NEAR(engine.ComputeEngineTorque(400).full, 75, 1e-9);
    engine.TorqueCurveShift = 1;
    engine.GeneralEngineBrakeMult = 2;
    EXPECT_NEAR(engine.ComputeEngineTorque(200).closed, -40, 1e-9);
    engine.GeneralPowerMult = 1.1;
    EXPECT_NEAR(engine.ComputeEngineTorque(300).full, 110, 1e-9);
    engine.BoostTorque = 0.1;
    EXPECT_NEAR(engine.ComputeEngineTorque(300, 0, 1).full, 1.1 * (110 - 60) + 60, 1e-9);

    EngineCurvePoint point;
    const EngineDefinition::Torque torque = engine.ComputeEngineTorque(250, 0, 0, &point);
    EXPECT_NEAR(point.closed + point.excess, torque.full, 1e-4);
    EXPECT_EQ(point.throttle.front(), 0);
    EXPECT_EQ(point.throttle.back(), 255);
    EXPECT_TRUE(std::is_sorted(point.throttle.begin(), point.throttle.end()));

    EngineTorqueCurve curve;
    for (int i = 0; i < 60; ++i) {
        const EngineDefinition::Torque t = engine.ComputeEngineTorque(8 * i);
        curve.samples.push_back({float(t.closed), float(t.full - t.closed)});
    }
    for (const double speed : {104.0, 203.5, 299.0})
        EXPECT_NEAR(curve.Torque(float(speed), 1, 0), engine.ComputeEngineTorque(speed).full, 0.5);
    EXPECT_NEAR(curve.Torque(203.5f, 0, 0), engine.ComputeEngineTorque(203.5).closed, 0.1);
}

TEST(AeroDefinition, MissingPartsGiveNoForce) {
    VehicleDefinition car;
    car.frontWing.lift = car.rearWing.lift = car.leftFender.lift = {1, 1, 1};
    car.diffuser.base = {1, 1, 1, 1};
    EXPECT_EQ(car.frontWing.FrontWingForces(0, 1).lift, 0);
    EXPECT_EQ(car.rearWing.RearWingForces(1).lift, 0);
    EXPECT_EQ(car.leftFender.Forces(1).lift, 0);
    EXPECT_EQ(car.diffuser.DiffuserDownforce(0.1, 0.1), 0);
    car.frontWing.present = car.diffuser.present = true;
    car.frontWing.FWLiftHeight = {1, 2, 3};
    car.frontWing.centre.y = 0.2;
    EXPECT_FLOAT_EQ(car.frontWing.FrontWingForces(0.05, 2).lift, float(7 + 0.5 + 2 * 0.25 + 3 * 0.0625));
    car.diffuser.base = {}, car.diffuser.DiffuserRake = {0, 1, 0}, car.diffuser.rakeLimit = 0.01;
    EXPECT_NEAR(car.diffuser.DiffuserDownforce(0.05, 0.1), 0.01, 1e-12);
}

}  // namespace
