#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "support/examplecar.h"
#include "support/tempfolder.h"
#include "support/tracecapture.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

using testing::ElementsAre;

VehicleUpgrades ReadText(const TempFolder& folder, std::string_view text) {
    folder.Write("car.ini", text);
    VehicleUpgrades upgrades;
    upgrades.Read(folder.Path() + "car.ini");
    return upgrades;
}

UpgradeList Install(std::initializer_list<std::pair<const char*, int>> levels) {
    UpgradeList list;
    for (const auto& [name, level] : levels) list.InstallLevel(name, level);
    return list;
}

TEST(UpgradeList, OwnsAndInstallsLevels) {
    UpgradeList list = Install({{"Engine", 2}, {"engine", 4}, {"Wing", 99}});
    ASSERT_EQ(list.entries.size(), 2u);
    EXPECT_EQ(list.GetLevel("ENGINE"), 4);
    EXPECT_EQ(list.GetLevel("Wing"), 63);
    EXPECT_EQ(list.GetLevel("Brakes"), 0);
    EXPECT_TRUE(list.HasLevel("Brakes", 0));
    EXPECT_FALSE(list.HasLevel("Engine", 3) || list.HasLevel("Engine", 64) || list.HasLevel("Engine", -1));
    list.RemoveLevel("Engine", 0);
    list.RemoveLevel("Engine", 4);
    EXPECT_EQ(list.GetLevel("Engine"), 2);
}

TEST(UpgradeList, ReadsItsBlockAndWritesItBack) {
    const TempFolder folder;
    folder.Write("list.txt",
                 "Engine=2,5,1 // bought\n//Body=3\nno level\nWing=3\nTop = 1, -2147483648 , -1\n"
                 "Tyres (all round)=1\n}\nnext=1\n");
    const auto file = MasOpenFile(folder.Path() + "list.txt");
    ASSERT_TRUE(file);
    UpgradeList list;
    list.Read(*file);
    ASSERT_EQ(list.entries.size(), 4u);
    EXPECT_TRUE(list.HasLevel("Engine", 32));
    EXPECT_TRUE(list.HasLevel("Wing", 3));
    EXPECT_TRUE(list.HasLevel("TOP ", 63));
    std::string next;
    EXPECT_TRUE(MasGets(*file, next));
    EXPECT_EQ(next, "next=1");

    SmartFile written;
    ASSERT_TRUE(written.OpenWrite("?|list"));
    list.Write(written);
    written.Close();
    EXPECT_EQ(ReadWholeFile("?|list"),
              "ENGINE=2,5,1\nWING=3,9,0\nTOP =1,-2147483645,-1\nTYRES (ALL ROUND)=1,3,0\n");
}

TEST(VehicleUpgrades, PacksLevelsIntoAsManyBitsAsTheyNeed) {
    const struct {
        int levels, bits;
    } widths[] = {{1, 1}, {2, 1}, {3, 2}, {4, 2}, {5, 3}, {9, 4}, {17, 5}, {32, 5}, {33, 6}, {64, 6}};
    for (const auto& c : widths) EXPECT_EQ(VehicleUpgrades::BitsForLevelCount(c.levels), c.bits) << c.levels;

    VehicleUpgrades upgrades;
    UpgradeList list;
    for (int i = 0; i < 11; ++i) {
        const std::string name = "T" + std::to_string(i);
        UpgradeType& type = upgrades.types.emplace_back();
        type.name = name, type.levels.resize(i == 3 ? 5 : 8);
        list.InstallLevel(name, i % 8);
    }
    const TraceCapture trace;
    std::array<uint8_t, 4> code;
    upgrades.PackInstalled(code, list);
    EXPECT_EQ(trace.Count("Too much data"), 1);  // the levels need 33 bits
    UpgradeList back = Install({{"Other", 2}});
    code[1] |= 0xE;  // level 7 for the type that has only 5
    upgrades.UnpackInstalled(code, back);
    const int expected[] = {0, 1, 2, 4, 4, 5, 6, 7, 0, 1, 0};
    for (int i = 0; i < 11; ++i) EXPECT_EQ(back.GetLevel("T" + std::to_string(i)), expected[i]) << i;
    EXPECT_EQ(back.GetLevel("Other"), 2);
}

TEST(VehicleUpgrades, PricesAndClasses) {
    VehicleUpgrades upgrades;
    for (const bool incremental : {true, false}) {
        UpgradeType& type = upgrades.types.emplace_back();
        type.name = incremental ? "Sum" : "Single", type.Incremental = incremental;
        for (int price : {0, 100, 200, 300}) type.levels.emplace_back().Price = price;
    }
    EXPECT_EQ(upgrades.InstalledPrice(Install({{"Sum", 3}})), 600);
    EXPECT_EQ(upgrades.InstalledPrice(Install({{"Single", 3}})), 300);
    EXPECT_EQ(upgrades.InstalledPrice(Install({{"Single", 9}})), 300);
    EXPECT_EQ(upgrades.DetermineClass({}), "");

    for (const int score : {100, 200, 300}) {
        UpgradeClass& found = upgrades.classes.emplace_back();
        found.name = "C" + std::to_string(score), found.MaxScoreForClass = score;
    }
    UpgradeType& single = upgrades.types[1];
    single.levels[1].ClassScore = 160, single.levels[2].ClassScore = 150;
    single.levels[3].ClassScore = 0, single.levels[3].MinimumClass = "c300";
    EXPECT_EQ(upgrades.DetermineClass(Install({{"Single", 1}})), "C200");
    // The score is equally near to two classes: the lower one counts.
    EXPECT_EQ(upgrades.DetermineClass(Install({{"Single", 2}})), "C100");
    EXPECT_EQ(upgrades.DetermineClass(Install({{"Single", 3}})), "C300");
}

TEST(VehicleUpgrades, ReadsTypesClassesAndTracks) {
    const TempFolder folder;
    folder.Write(
        "trackconfig_a.ini",
        "plain text\n\"*\"=\"Club\" // everywhere\n\"Larkfield\":\nEngine=1\n\n\"Broken\n\"*\"=\"Late\"\n");
    const TraceCapture trace;
    const char text[] =
        "BaseVehiclePrice=5000\nUnlockExperience=(7)\nUpgradeType=\"Engine\"\nInstance=\"A\"\nInstance="
        "\"a\"\n"
        "UpgradeLevel=\"L0\"\nPrice=100\nUpgradeLevel=\"L1\"\nDescription=\"one \"\nDescription=\"two\"\n"
        "IconLevel=5\nUpgradeLevel=\"L2\"\nGEN=<Spoiler>=\"High\"\nGEN=Spoiler\nhdv=Mass=( 5 )\n"
        "UpgradeType=\"Empty\"\nPicture=\"p.dds\"\n"
        "UpgradeClass=\"B\"\nMaxScoreForClass=100\nAILIST\nEngine=2\nBody=1\n\n\n"
        "UpgradeClass=\"A\"\nMaxScoreForClass=100\n\nUpgradeClass=\"C\"\n\n";
    const VehicleUpgrades u = ReadText(folder, text);
    EXPECT_EQ(u.BaseVehiclePrice, 5000);
    EXPECT_EQ(u.UnlockExperience, 7);
    ASSERT_EQ(u.types.size(), 1u);  // a type without levels is left out
    const UpgradeType& engine = *u.FindType("ENGINE");
    EXPECT_THAT(engine.instances, ElementsAre("A"));
    ASSERT_EQ(engine.levels.size(), 3u);
    EXPECT_EQ(engine.levels[1].Description, "one two");
    EXPECT_EQ(engine.levels[2].IconLevel, 6);
    EXPECT_EQ(engine.levels[2].tokens.at(0).name, "SPOILER");
    EXPECT_EQ(engine.levels[2].tokens.at(0).value, "High");
    EXPECT_EQ(engine.levels[2].Picture, "p.dds");  // keys go to the level that was named last
    EXPECT_THAT(engine.levels[2].hdvLines, ElementsAre("MASS=(5)"));

    ASSERT_EQ(u.classes.size(), 3u);
    EXPECT_EQ(u.classes[0].name, "C");  // a class without a score gets the price of its package as one
    EXPECT_EQ(u.classes[1].name, "A");
    EXPECT_EQ(u.classes[2].aiList.GetLevel("Engine"), 2);
    EXPECT_EQ(u.classes[2].aiList.GetLevel("Body"), 1);
    EXPECT_FALSE(u.HasClassPackages);

    EXPECT_EQ(u.FindTrackConfig("larkfield")->list.GetLevel("Engine"), 1);
    EXPECT_EQ(u.FindTrackConfig("Elsewhere")->value, "Late");
    for (const char* message : {"is not expected to have a non-zero price (line 7", "missing angle brackets",
                                "Cannot have upgrade type (\"Empty\")", "discontinuous icon level 5",
                                "instance \"a\", at line 5", "Erroneous line->\"Broken"})
        EXPECT_EQ(trace.Count(message), 1) << message;
    // This file's faults are reported only once, those of the track's file each time.
    ReadText(folder, text);
    EXPECT_EQ(trace.Count("angle brackets"), 1);
    EXPECT_EQ(trace.Count("Erroneous line"), 2);
}

TEST(VehicleUpgrades, TheFirstCountsAlsoWhenTheFilesLastLineHasNoEnd) {
    const TempFolder folder;
    const VehicleUpgrades upgrades = ReadText(
        folder, "UpgradeType=\"Engine\"\nUpgradeLevel=\"Works\"\nHDV=[ENGINE]\nHDV=GeneralPowerMult=1.12\n");
    folder.Write("car.hdv", "[GENERAL]\nMass=600");
    ASSERT_TRUE(upgrades.WriteUpgradedFile(folder.Path() + "out.hdv", {}, folder.Path() + "car.hdv"));
    EXPECT_EQ(folder.Read("out.hdv"), "[GENERAL]\nMass=600\n\n[ENGINE]\nGENERALPOWERMULT=1.12\n");
    EXPECT_FALSE(upgrades.WriteUpgradedFile("?|gone", {}, folder.Path() + "gone.hdv"));
    folder.Write("utf16.hdv", "\xFF\xFE[");
    EXPECT_FALSE(upgrades.WriteUpgradedFile("?|utf16", {}, folder.Path() + "utf16.hdv"));
}

TEST(VehicleUpgrades, ExampleCarGetsWhatItsLevelsPromise) {
    const TraceCapture trace;
    const ExampleCar standard;
    VehicleUpgrades upgrades;
    upgrades.Read(ExampleCarFile("wren_upgrades.ini"));
    EXPECT_TRUE(upgrades.HasClassPackages);
    const UpgradeList& works = upgrades.FindClass("Works")->aiList;
    EXPECT_EQ(upgrades.DetermineClass(works), "Works");
    EXPECT_EQ(upgrades.DetermineClass({}), "Standard");

    ASSERT_TRUE(upgrades.WriteUpgradedFile("?|wren", works, ExampleCarFile("wren.hdv")));
    GarageSetup setup;
    VehicleDefinition car;
    ASSERT_TRUE(car.Read("?|wren", setup, VehicleDefinition::vehicleFile, ExampleCarFile("wren.hdv")));
    EXPECT_THAT(trace.Lines(), testing::IsEmpty());
    EXPECT_EQ(car.Mass, standard.definition.Mass - 18);
    const auto brakeGain = [&](size_t wheel) {
        return car.wheels[wheel].BrakeTorque / standard.definition.wheels[wheel].BrakeTorque;
    };
    EXPECT_DOUBLE_EQ(brakeGain(1), 1) << "the front wheels lock first: more there lengthens the stop";
    EXPECT_DOUBLE_EQ(brakeGain(3), 1.2);
    const double speed = 7000 * radPerSecPerRpm;
    EXPECT_GT(car.engine.ComputeEngineTorque(speed).full,
              standard.definition.engine.ComputeEngineTorque(speed).full * 1.05);
}

}  // namespace
