/*
 * Small brand files are written to a temporary folder and read back, to check the curves,
 * compounds and messages that come of them. ReadBrand does this for the first four tests, under
 * one file name that the next call overwrites. Where messages matter, a TraceCapture is set up
 * before the reading, and restarted where a new step must not see the messages of the last. The
 * final test instead lets the global tireManager scan a folder tree, and empties it at the end.
 */
#include "tyre/tirebrand.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "foundation/folderregistry.h"
#include "support/tracecapture.h"
#include "tyre/tiremanager.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr const char* sharp = "[SLIPCURVE]\nName=\"Sharp\"\nStep=0.02\nDropoffFunction=0\nDATA:\n0 1 0.5\n\n";

// The file name has two dots and only its last part is an extension, so the brand is called A.B.
TireBrand ReadBrand(const TempFolder& folder, const std::string& text) {
    folder.Write("a.b.tbc", text);
    TireBrand brand;
    brand.ReadFile(folder.Path() + "a.b.tbc");
    return brand;
}

TEST(TireSlipCurve, HasOnePeakOfOneWhereItIsAskedFor) {
    const TempFolder folder;
    const TireBrand brand =
        ReadBrand(folder, std::string(sharp) +
                              "[SLIPCURVE]\nName=\"Round\"\nDATA:\n0, 0.5, 0.9,\n1.2 1.1, 0.9 0.8\n\n");
    ASSERT_EQ(brand.Name, "A.B");
    // The position is counted in data points, not in slip. With a slope of 1/4 at point 1 and 0 at
    // point 2, the curve between them is 1 + t/4 - 2t^2 + 5t^3/4. That is highest at t = 1/15, so
    // the peak lies at 16/15 and is 1.0081481 high.
    EXPECT_NEAR(brand.FindCurve("sharp")->PeakPosition, 16.0 / 15, 1e-9);
    for (const TireSlipCurve& curve : brand.curves) {
        for (const double peak : {0.05, 0.12, 0.3}) {
            EXPECT_EQ(curve.Evaluate(0, peak), 0);
            EXPECT_NEAR(curve.Evaluate(peak, peak), 1, 1e-12);
            double before = 0;
            for (int i = 1; i < 300; ++i) {
                const double value = curve.Evaluate(i * peak / 100, peak);
                EXPECT_LE(value, 1 + 1e-12);
                EXPECT_TRUE(i <= 100 ? value >= before : value <= before + 1e-12)
                    << curve.Name << " at " << i;
                before = value;
            }
        }
    }
    // Without a dropoff function the curve falls by how far the slip is beyond the peak, wherever that lies.
    const TireSlipCurve& curve = *brand.FindCurve("SHARP");
    EXPECT_NEAR(curve.Evaluate(0.1 + 0.01, 0.1), curve.Evaluate(0.3 + 0.01, 0.3), 1e-12);
    // Far past its last point the curve stays at that point's 0.5. Values are divided by the
    // height of the raw peak, which is what brings the peak to 1.
    EXPECT_NEAR(curve.Evaluate(1e300, 0.1), 0.5 / 1.0081481481, 1e-9);
}

TEST(TireSlipCurve, ReportsAndDropsWhatCannotBeACurve) {
    const struct {
        const char* lines;
        const char* message;
        bool usable;
    } cases[] = {
        {"Step=0\nDATA:\n0 1 0.5", "step must be positive", false},
        {"DATA:\n0 1", "at least 3 data points", false},
        {"DATA:\n0.001 1 0.5", "First data point must be zero", false},
        {"DATA:\n0 0 0", "No data point is above zero", false},
        {"DATA:\n0 1 x 0.5", "Skipping unexpected data point \"X\"", true},
        {"DATA:\n0 2.5E-1 0.1", "Unexpected numeric character in data point \"2.5E-1\"", true},
    };
    const TempFolder folder;
    for (const auto& c : cases) {
        TraceCapture trace;
        const TireBrand brand = ReadBrand(folder, "[SLIPCURVE]\nName=\"X\"\n" + std::string(c.lines) + "\n");
        EXPECT_EQ(trace.Count(c.message), 1) << c.lines;
        // The stray letter is the one case that gives two messages with file and line; it is told
        // by the capital S of its text.
        EXPECT_EQ(trace.Count("a.b.tbc, line "), c.usable && c.message[0] == 'S' ? 2 : 1) << c.lines;
        // A curve without usable data still stands in the list under its name, so a lookup finds
        // it, but it gives nothing above zero.
        ASSERT_NE(brand.FindCurve("x"), nullptr);
        EXPECT_EQ(brand.curves[0].HasData(), c.usable);
        EXPECT_EQ(brand.curves[0].Evaluate(0.2, 0.1) > 0, c.usable);
    }
}

TEST(TireCompound, GroupsSetTheWheelsThatTheyName) {
    const TempFolder folder;
    // The ALL: inside the quoted name is not a group. Width=(9) stands before the first group and
    // Width=(8) under NONE, so neither reaches a wheel.
    const TireBrand brand = ReadBrand(
        folder,
        "[COMPOUND]\nName=\"ALL: one\"\nWidth=(9)\nFRONT:\nWidth=(0.2)\nMinSpeed=0.01\n"
        "REARLEFT:\nWidth=(0.3)\nSoftness=1\nWearGrip=(0.9,0.8,0.7,0.6,0.5,0.4,0.3,0.2)\nNONE:\nWidth=(8)\n\n"
        "[COMPOUND]\nWetWeather=1\nALL:\nLoadSens=(-1e-5,0.5,9000)\nCamberLatLong=(90,0.1,0.2)\n"
        "TempAndPressGrip=(0.7,0.3)\n");
    ASSERT_EQ(brand.compounds.size(), 2u);
    const TireCompound& one = brand.compounds[0];
    // Wheels 0 and 1 are the front ones and 2 is rear left. No group names wheel 3, which keeps
    // its default.
    const double widths[] = {0.2, 0.2, 0.3, 0.365};
    for (size_t w = 0; w < 4; ++w) EXPECT_EQ(one.wheels[w].Width, widths[w]);
    // The file says 0.01, which is raised to 0.1.
    EXPECT_EQ(one.wheels[0].MinSpeed, 0.1);
    EXPECT_EQ(one.wheels[2].MinSpeed, 13);  // not taken from the group before
    // The eight numbers fill every second place: 0.9 at 1, 0.8 at 3, and so on to 0.2 at 15. The
    // places between hold the mean of their neighbours, and place 0 the mean of 1 and 0.9.
    for (size_t i = 0; i < 16; ++i) EXPECT_NEAR(one.wheels[2].WearGrip[i], 0.95 - 0.05 * double(i), 1e-12);
    EXPECT_FLOAT_EQ(one.DryGrip, 1.3f);
    EXPECT_EQ(one.SoftnessRank, 13);  // from a softness of 0.5 on three wheels and 1 on the fourth
    const TireCompound& two = brand.compounds[1];
    EXPECT_TRUE(two.WetWeather);
    EXPECT_EQ(two.wheels[3].LoadSensLong, (std::array<double, 3>{-1e-5, 0.5, 9000}));
    EXPECT_NEAR(two.wheels[3].CamberLatLong[0], std::acos(0), 1e-12);
    // Two numbers serve three places: the first is used twice.
    EXPECT_EQ(two.wheels[3].GripTempPress, (std::array<double, 3>{0.7, 0.7, 0.3}));
}

TEST(TireBrand, NamesFileAndLineOfEveryMistake) {
    const TempFolder folder;
    TraceCapture trace;
    const TireBrand brand =
        ReadBrand(folder, std::string(sharp) +
                              "[COMPOUND]\nALL:\nRadios=(0.3)\nSpeedEffects=(0.2)\nLatPeak=(0.1,0.2,9000,7)"
                              "\nLatCurve=\"Sharp\"\n"
                              "BrakingCurve=\"Shrap\"\nTractiveCurve=\"Sharp\"\n[COMPOUND]\n");
    EXPECT_THAT(trace.Lines(),
                ElementsAre(HasSubstr("Unknown key \"RADIOS\" is ignored"),
                            HasSubstr("SPEEDEFFECTS needs 2 numbers; those that are missing keep"),
                            HasSubstr("LATPEAK needs 3 numbers; the others are ignored"),
                            HasSubstr("doesn't have curve name Shrap"),
                            HasSubstr("[COMPOUND] is ignored: a blank line"), HasSubstr("caused miscount")));
    EXPECT_EQ(trace.Count("a.b.tbc, line 10)"), 1);
    // The second [COMPOUND] is counted, although it is ignored for want of a blank line before it.
    EXPECT_EQ(brand.compounds.size(), 2u);
    EXPECT_THAT(brand.compounds[0].wheels[0].SpeedEffects, ElementsAre(0.2, 0));
    EXPECT_THAT(brand.compounds[0].wheels[0].LatPeak, ElementsAre(0.1, 0.2, 9000));

    trace.Restart();
    const TireBrand wrongUnits =
        ReadBrand(folder, std::string(sharp) +
                              "[COMPOUND]\nALL:\nRadius=(29.5)\nDryLatLong=(0,0)\nLatCurve=\"Sharp\"\n"
                              "BrakingCurve=\"Sharp\"\nTractiveCurve=\"Sharp\"\n\nSoftness=(0.5)\n");
    EXPECT_THAT(trace.Lines(), ElementsAre(HasSubstr("is it given in metres?"), HasSubstr("without grip"),
                                           HasSubstr("SOFTNESS and what follows is ignored")));
    EXPECT_EQ(wrongUnits.GetTgmPath({}), "");

    trace.Restart();
    EXPECT_EQ(brand.GetCompound(2), nullptr);
    EXPECT_EQ(brand.GetCompound(-1), nullptr);
    EXPECT_EQ(brand.FindCurve("none"), nullptr);
    TireBrand missing;
    EXPECT_FALSE(missing.ReadFile("nowhere\\Slick"));
    EXPECT_EQ(missing.Name, "SLICK");
    EXPECT_EQ(trace.Lines().size(), 4u);
}

TEST(TireManager, FindsBrandsOfFoldersWithTheDeepestFirst) {
    const TempFolder folder;
    folder.Write("Core\\data.path", "UserData\n");
    FolderRegistry::Get().SetUserDataRoot(folder.Path());
    const std::string vehicles = FolderRegistry::Get().GetSetting(Folder::vehicles);
    folder.Write(vehicles + "slick.tbc", "[COMPOUND]\nName=\"outer\"\n");
    folder.Write(vehicles + "Car\\slick.tbc", "[COMPOUND]\nName=\"inner\"\n");
    folder.Write(vehicles + "Car\\rain.tbc", "");
    tireManager.ScanBrands();
    ASSERT_EQ(tireManager.Count(), 3);
    ASSERT_NE(tireManager.FindBrand("Slick"), nullptr);
    EXPECT_EQ(tireManager.FindBrand("Slick", "")->compounds[0].Name, "inner");
    EXPECT_EQ(tireManager.FindBrand("Slick", "other"), nullptr);
    for (const char* name : {"Tyres\\Slick", "Tyres/Slick"})
        EXPECT_EQ(tireManager.FindBrand(name), tireManager.FindBrand("Slick"));
    EXPECT_NE(tireManager.FindBrand("rain")->Checksum, -1);
    // A car gets the brand that lies in its own folder or above it, not one of the same name in another car's
    // folder.
    const auto firstCompound = [&](const std::string& name) {
        return tireManager.FindBrand(vehicles + name)->compounds[0].Name;
    };
    EXPECT_EQ(firstCompound("Car\\slick"), "inner");
    // There is no brand in Team, so the search goes up to Car. Upper and lower case make no
    // difference.
    EXPECT_EQ(firstCompound("CAR\\TEAM\\SLICK"), "inner");
    EXPECT_EQ(firstCompound("Other\\slick"), "outer");
    // No rain brand lies in Other or above it; the one in Car is then taken rather than none.
    EXPECT_NE(tireManager.FindBrand(vehicles + "Other\\rain"), nullptr);
    tireManager.Clear();
    EXPECT_EQ(tireManager.GetBrandAt(0), nullptr);
}

}  // namespace
