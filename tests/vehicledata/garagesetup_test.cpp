#include "vehicledata/setup/garagesetup.h"

#include <gtest/gtest.h>

#include "foundation/keywordfile.h"
#include "support/examplecar.h"
#include "support/tracecapture.h"

namespace {

using G = GarageSetup;

G WithChoices(int count) {
    G setup;
    for (int i = 0; i < G::parameterCount; ++i) {
        setup.GetParameter(i).choices = count;
        setup.GetParameter(i).step = 1;
        setup.GetParameter(i).chosen = setup.GetParameter(i).defaultChoice = 5;
    }
    return setup;
}

TEST(GarageSetup, SymmetricEditing) {
    const struct {
        const char* name;
        int wheel, k, index;
        int partnerWheel, partner;  // `anyWheel`: the partner belongs to the whole car
        int partnerChoices, expectedPartner;
        bool custom;
    } cases[] = {
        {"camber goes to the other front wheel", 0, G::Camber, 8, 1, G::Camber, 11, 8, true},
        {"and back", 1, G::Camber, 8, 0, G::Camber, 11, 8, true},
        {"rear springs likewise", 3, G::Spring, 2, 2, G::Spring, 11, 2, true},
        {"not to the other axle", 0, G::Camber, 8, 2, G::Camber, 11, 5, true},
        {"not over another range", 0, G::Camber, 8, 1, G::Camber, 12, 5, true},
        {"left caster to right", G::anyWheel, G::LeftCaster, 7, G::anyWheel, G::RightCaster, 11, 7, true},
        {"right caster to left", G::anyWheel, G::RightCaster, 7, G::anyWheel, G::LeftCaster, 11, 7, true},
        {"fuel is no custom setup", G::anyWheel, G::Fuel, 9, G::anyWheel, G::Pitstop1, 11, 5, false},
        {"beyond the last choice", G::anyWheel, G::RW, 99, G::anyWheel, G::FW, 11, 5, true},
    };
    for (const auto& c : cases) {
        G setup = WithChoices(11);
        setup.custom = false;
        const auto get = [&](int wheel, int k) -> GarageParameter& {
            return setup.GetParameter(wheel == G::anyWheel ? 4 * G::wheelCount + k
                                                           : wheel * G::wheelCount + k);
        };
        get(c.partnerWheel, c.partner).choices = c.partnerChoices;
        if (c.wheel == G::anyWheel)
            setup.SetValue(c.index, c.k);
        else
            setup.SetWheelValue(c.index, c.wheel, c.k);
        EXPECT_EQ(get(c.wheel, c.k).chosen, std::min(c.index, 10)) << c.name;
        EXPECT_EQ(get(c.partnerWheel, c.partner).chosen, c.expectedPartner) << c.name;
        EXPECT_TRUE(setup.modified) << c.name;
        EXPECT_EQ(setup.custom, c.custom) << c.name;
    }
}

TEST(GarageSetup, RulesBetweenParameters) {
    G setup = WithChoices(11);
    setup.symmetric = false;
    setup.SetWheelValue(3, 0, G::SlowBump);  // a softer slow damper softens the fast one
    EXPECT_EQ(setup.wheels[0][G::FastBump].chosen, 3);
    setup.SetWheelValue(8, 0, G::FastBump);  // a stiffer fast damper stiffens the slow one
    EXPECT_EQ(setup.wheels[0][G::SlowBump].chosen, 8);
    setup.ApplySlowToFastDampers = true;
    setup.SetValue(2, G::Front3rdSlowBump);
    EXPECT_EQ(setup.general[G::Front3rdFastBump].chosen, 2);

    setup.general[G::RW].locked = true;
    setup.SetValue(9, G::RW);
    EXPECT_EQ(setup.general[G::RW].chosen, 5);
    EXPECT_FALSE(setup.CanChange(G::anyWheel, G::RW));
    setup.modified = false;
    EXPECT_TRUE(setup.CanChange(G::anyWheel, G::FW));
    EXPECT_FALSE(setup.modified);

    setup.pitParams.CompoundRestrictions = 2;
    setup.SetValue(1, G::RearTireCompound);
    EXPECT_EQ(setup.general[G::FrontTireCompound].chosen, 1);
    setup.SetValue(4, G::FrontTireCompound);
    EXPECT_EQ(setup.general[G::RearTireCompound].chosen, 4);
}

TEST(GarageSetup, GearsStayInOrderAndSlidersSetUpTheCar) {
    G setup = ExampleCar().setup;
    const auto ratio = [&](int g) { return setup.GetGearRatio(G::Gear1 + g); };
    setup.SetValue(0, G::Gear1 + 2);  // asks for a third gear that is shorter than the second
    EXPECT_GT(ratio(1), ratio(2));
    setup.RevertPlayerSetup();

    const struct {
        float downforce, balance, ride, gearing;
        int frontWing, rearWing, rearBrake, frontSway,
            spring;  // 1: more than in the car's own setup, -1: less
    } cases[] = {
        {0.5f, 0.5f, 0.5f, 0.5f, 0, 0, 0, 0, 0},
        {0, 0.5f, 0.5f, 0.5f, -1, -1, 0, 0, 0},
        {1, 0.5f, 1, 0.5f, 1, 1, 0, 1, 1},
        {0.5f, 0, 0.5f, 0.5f, -1, 1, -1, 1, 0},  // towards the rear: less front wing, brakes forward
        {0.5f, 1, 0, 0.5f, 1, -1, 1, -1, -1},
    };
    const G own = setup;
    const auto compare = [](const GarageParameter& now, const GarageParameter& before) {
        return (now.chosen > before.chosen) - (now.chosen < before.chosen);
    };
    for (const auto& c : cases) {
        setup.sliders = {c.downforce, c.balance, c.ride, c.gearing};
        setup.ApplyBasicSettings();
        EXPECT_EQ(compare(setup.general[G::FW], own.general[G::FW]), c.frontWing);
        EXPECT_EQ(compare(setup.general[G::RW], own.general[G::RW]), c.rearWing);
        EXPECT_EQ(compare(setup.general[G::RearBrake], own.general[G::RearBrake]), c.rearBrake);
        EXPECT_EQ(compare(setup.general[G::FrontAntiSway], own.general[G::FrontAntiSway]), c.frontSway);
        EXPECT_EQ(compare(setup.wheels[0][G::Spring], own.wheels[0][G::Spring]), c.spring);
    }

    double topBefore = HUGE_VAL;
    for (const float gearing : {0.f, 0.25f, 0.5f, 0.75f, 1.f}) {
        setup.SetBasicSlider(G::Gearing, gearing);
        EXPECT_FALSE(setup.custom);
        for (int g = 1; g < 5; ++g)
            EXPECT_LT(ratio(g), ratio(g - 1)) << "gearing " << gearing << ", gear " << g + 1;
        EXPECT_LE(ratio(4), topBefore);
        topBefore = ratio(4);
    }
}

TEST(GarageSetup, ARatioSetChoosesAlsoGearsThatTheDriverMayNotChange) {
    G setup = ExampleCar().setup;
    GarageParameter &second = setup.general[G::Gear1 + 1], &set = setup.general[G::RatioSet];
    for (int k = G::Gear1; k <= G::Gear9; ++k) setup.general[size_t(k)].locked = true;
    set.choices = 2;
    set.specials.resize(2);
    set.specials[0].value = "0,5", set.specials[1].value = "0,6";
    setup.SetValue(1, G::RatioSet);
    EXPECT_EQ(second.chosen, 6);
    setup.SetValue(8, G::Gear1 + 1);
    EXPECT_EQ(second.chosen, 6);
    setup.ApplyRules(G::allParameters, G::allParameters);
    EXPECT_EQ(second.chosen, 6) << "as when the car is loaded";
}

TEST(GarageParameter, SpecialTextsAndSetupLines) {
    const TempFolder folder;
    folder.Write("lines",
                 "WingRange=(1,2,4)\nWingSetting=2\nWingSpecial=(1,\"Low, \",downforce,\"a,b\")\n"
                 "WingSpecial=(1,,,\\+\",c\")\nWingSpecial=(9,a,b,c)\nWingSpecial=(2,a\n");
    KeywordFile file;
    ASSERT_TRUE(file.Open(folder.Path() + "lines"));
    const TraceCapture trace;
    GarageParameter wing;
    while (file.NextKeyLine()) wing.Read(file, "Wing", 10);
    EXPECT_EQ(wing.GetValue(), 50);
    ASSERT_EQ(wing.specials.size(), 4u);
    EXPECT_EQ(wing.specials[1].prefix, "Low, ");
    EXPECT_EQ(wing.specials[1].suffix, "DOWNFORCE");
    EXPECT_EQ(wing.specials[1].value, "a,b,c");
    EXPECT_EQ(trace.Count("Error parsing special value"), 2);

    wing.valueText = "50";
    SmartFile out;
    ASSERT_TRUE(out.OpenWrite("?|lines"));
    wing.WriteLine(out, "WingSetting");
    wing.defaultChoice = 2;
    wing.WriteLine(out, "WingSetting");
    wing.present = false;
    wing.WriteLine(out, "WingSetting");
    out.Close();
    EXPECT_EQ(ReadWholeFile("?|lines"), "WingSetting=2//50\n//WingSetting=2//50\n");

    wing.choices = 11, wing.defaultChoice = 4;
    const std::pair<float, int> fractions[] = {{0, 0},  {0.25f, 2}, {0.5f, 4}, {0.75f, 7},
                                               {1, 10}, {2, 10},    {-1, 0}};
    for (const auto& [fraction, choice] : fractions) {
        wing.SetFromFraction(fraction);
        EXPECT_EQ(wing.chosen, choice) << fraction;
    }
}

TEST(VehicleFileGears, AreSpreadOverTheCarsNumberOfGears) {
    const TempFolder folder;
    folder.Write("gears.ini",
                 "[GEAR_RATIOS]\nratio=(10,20)\nratio=(10,40)\nratio=(10,30)\nratio=(10,25)\nratio=(10,15)\n"
                 "ratio=(10,12)\n\n[FINAL_DRIVE]\nratio=(10,30)\nbevel=(2,3)\n");
    folder.Write("car.hdv",
                 "[DRIVELINE]\nGearFile=\"gears\"\nForwardGears=3\nGear1Setting="
                 "0\nGear2Setting=1\n"
                 "Gear3Setting=2\nGear4Setting=3\nGear5Setting=4\n");
    G setup;
    VehicleDefinition car;
    ASSERT_TRUE(car.Read(folder.Path() + "car.hdv", setup));
    EXPECT_EQ(setup.CountForwardGears(), 3);
    for (int g = 0; g < 3; ++g) EXPECT_EQ(setup.general[size_t(G::Gear1 + g)].chosen, 2 * g);
    EXPECT_EQ(setup.GetFinalDriveRatio(), 4.5);
    EXPECT_EQ(setup.gearTable.GetFinalDriveRatio(0), 4.5);
    EXPECT_EQ(setup.gearTable.GetGear(0).driven, 40);

    folder.Write("car.hdv",
                 "[DRIVELINE]\nGearFile=\"gears\"\nForwardGears=5\nGear1Setting=0\nGear2Setting=1\n"
                 "Gear3Setting=2\nGear4Setting=3\nGear5Setting=4\n\n[DRIVELINE]\nGear4Setting=4\n"
                 "Gear5Setting=5\n");
    ASSERT_TRUE(car.Read(folder.Path() + "car.hdv", setup));
    for (int g = 0; const int choice : {0, 1, 2, 4, 5})
        EXPECT_EQ(setup.general[size_t(G::Gear1 + g++)].chosen, choice) << "an upgrade's section names two";

    folder.Write("car.hdv", "[DRIVELINE]\nAllowGearingChanges=0\n");
    ASSERT_TRUE(car.Read(folder.Path() + "car.hdv", setup));
    EXPECT_TRUE(setup.general[G::Gear1].locked && setup.general[G::Reverse].locked);
    EXPECT_FALSE(setup.general[G::FinalDrive].locked);
}

}  // namespace
