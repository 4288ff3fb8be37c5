// The text files of a vehicle's looks: its cockpit info and its graphics file.
#include <gmock/gmock.h>

#include "content/catalogue/vehicleentry.h"
#include "foundation/smartfile.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "support/dataroot.h"
#include "vehicle/vehicle.h"
#include "vehicledata/upgrades/vehicleupgrades.h"
#include "world/cockpit/cockpitinfo.h"
#include "world/vehiclegraphics/vehiclegenfile.h"

using testing::HasSubstr;

namespace {

// Gives each test an upgrade with two levels and a vehicle entry that refers to it. The installed
// list starts empty, so an upgrade has no effect until a test installs a level.
struct VehicleFiles : testing::Test {
    DataRoot root;
    VehicleUpgrades upgrades;
    UpgradeList installed;
    VehicleEntry entry;

    void SetUp() override {
        UpgradeType& wing = upgrades.types.emplace_back();
        wing.name = "Wing";
        wing.levels.resize(2);
        wing.levels[0].tokens = {{"Wing", "small"}};
        wing.levels[1].tokens = {{"Wing", "large"}};
        wing.levels[1].cpitLines = {"Eyepoint=(0,1,0)"};
        entry.upgrades = &upgrades;
        // Number tokens pick characters from this string, counted from 1: <21> gives B and then A,
        // while 3 and 0 are outside and come out as unknown tokens.
        entry.genString = "AB";
        entry.graphicsFile = entry.spinnerGraphicsFile = root.Path() + "car.gen";
    }
    CockpitInfo ReadCockpit(std::string_view text) {
        root.Write("cockpit.ini", text);
        CockpitInfo info;
        info.ReadWithUpgrades(root.Path() + "cockpit.ini", &upgrades, installed);
        return info;
    }
    std::string Evaluate(std::string_view text, std::string_view showroom = {}) {
        root.Write("car.gen", text);
        // The result is written under a name that ReadWholeFile can read back. The 5 is the slot
        // number, which <id> turns into 005.
        EXPECT_TRUE(ReadVehicleGenFile(entry, "?|out.scn", 5, &installed, showroom));
        return ReadWholeFile("?|out.scn").value();
    }
};

TEST_F(VehicleFiles, TheEyePlacesWhatTheCockpitFileHasNotPlacedYet) {
    CockpitInfo info = ReadCockpit("Eyepoint=(0.1, 0.8, -0.2)");
    EXPECT_EQ(info.cameraTarget, Vec3(0.1f, 0.8f, -0.2f));
    // Without a place of its own the mirror is put relative to the eye, here 0.09 lower and 0.95
    // further along negative z.
    EXPECT_LT((info.mirrorPosition - Vec3(0.1f, 0.71f, -1.15f)).Length(), 1e-6);

    installed.InstallLevel("Wing", 1);
    // The mirror is placed before the eye is read, so it stays. The upgrade's line is applied
    // after the file and moves the eye again.
    info = ReadCockpit("MirrorPos=(1,2,3)\nEyepoint=(0.1,0.8,-0.2)");
    EXPECT_EQ(info.mirrorPosition, Vec3(1, 2, 3));
    EXPECT_EQ(info.cameraTarget, Vec3(0, 1, 0)) << "the upgrade has the last word";
}

TEST_F(VehicleFiles, CockpitValuesComeInTheirUnitsAndBadOnesAreReported) {
    const CockpitInfo info = ReadCockpit(R"(RearFlapOriChange=(90,0,0)
CockpitVibrationMag=0.5
SpeedometerRange=(0,300)
LightRainTrans=(1,5,2)
WiperMeshRates=(1,2,3,4,5)
GearsAlphaColor=(128,255,0,0)
OilTempDigitFont="Small"
TVOffset=(1,high,3)
Eypoint=(0,1,0))");
    // Angles are given in degrees and kept in radians: 90 becomes half of pi.
    EXPECT_FLOAT_EQ(info.flaps[1].angles.x, 1.5707963f);
    EXPECT_FLOAT_EQ(info.vibrationMagnitude, 0.00005f);
    EXPECT_EQ(info.gauges[CockpitInfo::speedometer].maximum, 300);
    EXPECT_EQ(info.gauges[CockpitInfo::speedometer].startAngle, 302);
    EXPECT_EQ(info.rainFrames[0].last, 5);
    // The rates are taken in pairs. The fifth value starts the third pair, and its missing partner
    // is 1.
    EXPECT_THAT(info.wiperMeshRates[2], testing::ElementsAre(5, 1));
    // The four numbers are alpha, red, green and blue, so 128 ends up as the top byte, 0x80.
    EXPECT_EQ(info.readouts[CockpitInfo::gears].color, 0x80FF0000);
    EXPECT_EQ(info.readouts[CockpitInfo::oilTempDigit].font, "SMALL");
    // One bad part spoils the whole vector: 1 and 3 are not taken over either.
    EXPECT_EQ(info.tvOffset, Vec3());
    EXPECT_THAT(root.ReadTrace(), HasSubstr("cockpit.ini, line 8"));
    EXPECT_THAT(root.ReadTrace(), testing::ContainsRegex("Unknown key \"EYPOINT\".*line 9"));
}

TEST_F(VehicleFiles, TokensChooseDetailUpgradesAndNames) {
    // The opponents' medium detail is chosen, so <MED> vanishes, while a token that does not hold
    // becomes // and turns the rest of its line into a comment.
    playerFile->opponentDetail.current = 1;
    installed.InstallLevel("Wing", 1);
    const std::pair<const char*, const char*> cases[] = {
        {"slot<id> // gone\n// gone too", "SLOT005\n"},
        {"<MED>a<HIGH>b", "A//B"},
        {"<NOTSPIN><DASHLOW>a<SPIN>", "A//"},
        {"<STARTUPGRADES>\n<WING><UPNUMBER>\n<STOPUPGRADES>", "//\nlarge\n//"},
        {"<21><3><0>", "BAunknown_token_3unknown_token_0"},
        {"a<b", "A<B"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(Evaluate(text), expected + std::string("\n\n"));
    EXPECT_THAT(root.ReadTrace(), HasSubstr("Vehicle gen token \"3\" unknown"));
    EXPECT_THAT(root.ReadTrace(), HasSubstr("does not have matching >"));

    // Slot 5 is now driven by the local player, so the detail for opponents no longer decides.
    dynMan->slots[5].vehicle->controlMode = localPhysics;
    EXPECT_EQ(Evaluate("<MAX><DASHHIGH>a"), "A\n\n");
    entry.graphicsFile = "nowhere.gen";
    EXPECT_FALSE(ReadVehicleGenFile(entry, "?|out.scn", 5, nullptr));
}

TEST_F(VehicleFiles, TheShowroomGetsEveryLevelOfAnUpgrade) {
    root.Write("room.scn", "room");
    // In the showroom the block is repeated with a running number, and what follows <STOPUPGRADES>
    // is written after each pass, commented out after the last. The room's own text comes first.
    EXPECT_EQ(Evaluate("<SPIN><STARTUPGRADES>\n<WING><UPNUMBER>\n<STOPUPGRADES>x", root.Path() + "room.scn"),
              "ROOM\n\nsmall_0\nX\nlarge_1\nX\nlarge_2\n//X\n\n");
    EXPECT_EQ(Evaluate("<MAX>a", root.Path() + "room.scn"), "ROOM\nA\n\n") << "a file that knows no showroom";
}

}  // namespace
