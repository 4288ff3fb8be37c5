/*
 * Checks how filter expressions choose vehicles by class, and how a vehicle's text file becomes a
 * VehicleEntry. The fixture writes a small car into a temporary folder that serves as the user's
 * data. Read() then adds car.veh and runs ReadVehicleFile, which gives 0 for a car that can be
 * used and -1 for a refused one. Further files must be written before Read(), because the reading
 * looks for them on disk.
 */
#include "content/catalogue/vehicleentry.h"

#include <gtest/gtest.h>

#include "content/catalogue/filterexpression.h"
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "game/components.h"
#include "game/settings/config.h"
#include "support/tempfolder.h"
#include "vehicledata/upgrades/vehicleupgrades.h"
#include "world/vidman.h"

namespace {

// Case does not matter, and commas, blanks and tabs all part words. A leading & asks for all
// words. Words after ! exclude: "A !NO_AI PACECAR" refuses "A PACECAR" although A matches.
// Exclusion alone accepts nothing, and * needs at least one word.
TEST(FilterExpression, PassesClassWords) {
    const struct {
        const char *expression, *words;
        bool passes;
    } cases[] = {
        {"A|B", "x,b", true},
        {"A|B", "C", false},
        {"&A B", "a b c", true},
        {"&A B", "A", false},
        {"*!NO_AI", "GT", true},
        {"*!NO_AI", "GT no_ai", false},
        {"", "A", false},
        {"!A", "B", false},
        {"*", "", false},
        {"and: a b", "A\tB", true},
        {"A !NO_AI PACECAR", "A PACECAR", false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ParseFilterExpression(c.words, c.expression), c.passes)
            << c.expression << " on " << c.words;
}

// A car whose file has a few lines, in a folder below that of all vehicles.
class VehicleFile : public testing::Test {
  protected:
    VehicleFile() {
        FolderRegistry::Get().SetUserDataRoot(root.Path());
        for (const char* name : {"car.hdv", "head.ini", "car.sfx", "car.gen", "car.cam"})
            Write(name, "// empty\n");
    }
    // The registry outlives the test, so its root must not go on naming the temporary folder.
    ~VehicleFile() override { FolderRegistry::Get().SetUserDataRoot(".\\"); }

    void Write(std::string_view name, std::string_view text) {
        root.Write("Forgeyard\\Vehicles\\Team\\Car\\" + std::string(name), text);
    }
    // The further lines come last, so one that repeats a key, such as Sounds="none", replaces the
    // value above it. The folder in HDVehicle does not exist; the physics file is still found
    // beside car.veh by its name.
    int Read(std::string_view furtherLines, std::string_view filter = "*") {
        Write("car.veh",
              "HDVehicle=\"Old\\Folder\\car.hdv\"\nHeadPhysics=\"head\"\nSounds=\"car\"\n"
              "Graphics=\"car\"\nCameras=\"car\"\n" +
                  std::string(furtherLines));
        entry = VehicleEntry();
        entry.file = UpperCase(MakePath(Folder::vehicles, "Team\\Car\\car.veh"));
        return ReadVehicleFile(entry, filter);
    }
    TempFolder root;
    VehicleEntry entry;
};

TEST_F(VehicleFile, DescribesTheVehicle) {
    // The file of the upgrades may lie in the folder above the car's.
    root.Write("Forgeyard\\Vehicles\\Team\\up.ini", "");
    Write("CarSkins\\Red.dds", ""), Write("CarSkins\\Red.txt", "Painter=\"Ada\"\n");
    Write("car.tga", ""), Write("other.tga", "");
    ASSERT_EQ(Read("Team=\"Works\"\nNumber=\"12345678\"\nClasses=\"b, A  c a\"\nCategory=\"GT,GT3\"\n"
                   "Driver=\"Fenn\"\nDriver3=\"Holt\"\nColor=(255,0,16)\nUpgrades=\"up\"\n"
                   "TrackLivery=\"Larkfield , blue.dds\"\nExtra2=\"dirt.dds\"\nExtra2TexStage=(3)\n"),
              0);
    // Seven of the eight characters are kept, and the description shows the first four.
    EXPECT_EQ(entry.number, "1234567");
    EXPECT_EQ(entry.pitGroup, "Works");
    EXPECT_EQ(entry.description, "#1234 Works");
    EXPECT_EQ(entry.classes, "A a b c");
    EXPECT_EQ(entry.category, "GT,GT3,Works");
    EXPECT_EQ(entry.drivers[2], "Holt");
    // Full alpha, then 255, 0 and 16 as FF, 00 and 10.
    EXPECT_EQ(entry.color, 0xFFFF0010u);
    EXPECT_TRUE(EndsWithNoCase(entry.physicsFile, "Team\\Car\\car.hdv"));
    EXPECT_TRUE(EndsWithNoCase(entry.upgradesFile, "Vehicles\\Team\\up.ini"));
    EXPECT_EQ(entry.spinnerGraphicsFile, entry.graphicsFile);
    ASSERT_EQ(entry.trackLiveries.size(), 1u);
    EXPECT_EQ(entry.trackLiveries[0].track, "Larkfield");
    EXPECT_EQ(entry.trackLiveries[0].livery, "blue.dds");
    EXPECT_EQ(entry.extraStages[2], 3);
    ASSERT_EQ(entry.skins.size(), 2u);
    EXPECT_EQ(entry.skins[1].name, "Red");
    EXPECT_EQ(entry.skins[1].painter, "Ada");
}

TEST_F(VehicleFile, RefusesWhatCannotBeDriven) {
    EXPECT_EQ(Read("Classes=\"GT\"\n", "CUP"), -1);
    EXPECT_EQ(Read("Classes=\"GT\"\n", "CUP|GT"), 0);
    EXPECT_EQ(Read("Classes=\"GT\"\nSounds=\"none\"\n"), -1);
    EXPECT_EQ(Read("Classes=\"GT\"\nCameras=\"none\"\n"), -1);
    Write("car.hdv", "TireBrand=\"none\"\n");  // what the physics file names must be there too
    EXPECT_EQ(Read("Classes=\"GT\"\n"), -1);
    // Set directly, because Read() would write a car and put its path here again.
    entry.file = "NOWHERE.VEH";
    EXPECT_EQ(ReadVehicleFile(entry, "*"), -1);
}

TEST_F(VehicleFile, HasFurtherCamerasWithSideViews) {
    Write("car.cam", "LocalCam=COCKPIT\n{}\nLocalCam=Wing\n{}\n");
    root.Write("Forgeyard\\Vehicles\\spec_cams.cam",
               "LocalCam=COCKPIT\n{}\nLocalCam=Left\n{}\nLocalCam=Right\n{}\n");
    const auto readNames = [&] {
        EXPECT_EQ(Read("Classes=\"GT\"\n"), 0);
        std::string names;
        for (const oxaCam::oxaLocalCam& camera : entry.cameras.further) names += camera.name + " ";
        return names;
    };
    const Components components;
    // COCKPIT is not among the further cameras, and the names come out in upper case.
    EXPECT_EQ(readNames(), "WING ");
    config->SubViews = 2;
    // The screen is three times as wide as the part for the UI (5760 = 3 * 1920). With SubViews at
    // 2, the left and right cameras of spec_cams.cam then follow the car's own.
    vidMan->screenWidth = 5760, vidMan->uiWidth = 1920, vidMan->uiNarrowed = true;
    EXPECT_EQ(readNames(), "WING LEFT RIGHT ");
}

}  // namespace
