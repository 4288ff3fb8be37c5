// Tyre files: what is written can be read again, and a damaged file is reported and not driven on.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "foundation/numbertext.h"
#include "foundation/smartfile.h"
#include "smalltire.h"
#include "support/dataroot.h"
#include "support/examplecar.h"
#include "tyre/quasistatic/quasistatictiremodel.h"
#include "tyre/rigidring/rigidringtire.h"

using testing::HasSubstr;

namespace {

TEST(TireFileTest, NumbersAndChecksumHaveTheirForm) {
    EXPECT_EQ(FormatRoundTripNumber(0.1), "0.1");
    // This is 30 degrees taken from radians: it ends one step below 30 and needs all 17 digits to
    // be read back as the same number.
    EXPECT_EQ(FormatRoundTripNumber(0.5235987755982988 * 57.29577951308232), "29.999999999999996");
    // Infinity is written as a number too large for a double, so that reading it overflows to
    // infinity again.
    EXPECT_EQ(FormatRoundTripNumber(-HUGE_VAL), "-1e999");
    RigidRingLookup lookup;
    lookup.data = {std::bit_cast<double>(uint64_t(0x20001))};
    EXPECT_EQ(lookup.Checksum(), 45773);
    lookup.data.assign(338, 0);
    lookup.data.back() = std::bit_cast<double>(uint64_t(1));  // where the checksum's weight has just wrapped
    EXPECT_EQ(lookup.Checksum(), 18);
}

TEST(TireFileTest, AWrittenModelReadsBackTheSame) {
    const TempFolder folder;
    QuasiStaticTireModel model(false), copy(false);
    model.BuildMesh();
    model.results.VolumeLoad = HUGE_VAL;
    ASSERT_TRUE(model.results.AllocateData());
    // The divisor is never zero, as i is whole. The values start at -3.33 and have endless
    // fractions, so a lost digit would show.
    for (size_t i = 0; i < model.results.data.size(); ++i) model.results.data[i] = 1 / (double(i) - 0.3);
    ASSERT_TRUE(model.WriteFile("a.tgm", true));  // there is no file yet, so all of it is written
    ASSERT_TRUE(copy.ReadFile("a.tgm"));
    EXPECT_EQ(copy.results.data, model.results.data);
    ASSERT_TRUE(copy.WriteFile("b.tgm", false));
    EXPECT_TRUE(folder.Read("a.tgm") == folder.Read("b.tgm"));
    EXPECT_THAT(folder.Read("a.tgm"), HasSubstr("Bin=aaaaaaabc00aaaaa"));
    EXPECT_FALSE(model.WriteFile("nowhere\\a.tgm", false));
}

TEST(TireFileTest, NewLookupDataLeavesTheRestAndABackup) {
    const TempFolder folder;
    // The old section has its name in lower case and stands between others, and the last line has
    // no line end. Writing with true replaces the lookup data alone and must keep all the rest,
    // comments included.
    const std::string old = SmallTireText() + "[lookupdata] // stale\nBin=00000000\n[Other]\nKey=1 // mine";
    folder.Write("a.tgm", old);
    QuasiStaticTireModel model(false);
    ASSERT_TRUE(model.ReadFile("a.tgm"));
    EXPECT_TRUE(model.analyse);
    ASSERT_TRUE(model.WriteFile("a.tgm", true));
    EXPECT_EQ(folder.Read("a.tgm.bak"), old);
    std::string written = *ReadWholeFile("a.tgm");
    std::erase(written, '\r');
    EXPECT_TRUE(
        written.starts_with(SmallTireText() + "[Other]\nKey=1 // mine\n[LookupData]\nVersion=1.101\nBin="));
}

TEST(TireFileTest, AProfileMayBeginAtEitherBead) {
    const TempFolder folder;
    const auto measure = [&](const std::string& text) {
        folder.Write("a.tgm", text);
        QuasiStaticTireModel model(false);
        EXPECT_TRUE(model.ReadFile("a.tgm"));
        model.BuildMesh();
        return std::pair(model.CavityVolume(false), model.nodes[1].cords[1].stiffness);
    };
    std::string text = SmallTireText();
    const auto replace = [&text](std::string_view from, std::string_view to) {
        // The search starts from the beginning each time, so it would never end if the new text
        // contained the old one.
        for (size_t at; (at = text.find(from)) != std::string::npos;) text.replace(at, from.size(), to);
    };
    // A ply at 90 degrees is its own mirror image. One at 30 is not, so it shows whether the
    // turned profile gets the same cords.
    replace("PlyParams=(90,0.0005,3)", "PlyParams=(30,0.0005,2)");
    const auto usual = measure(text);
    // The node at x = 0 needs no change, as turning the profile does not move it. The capitals
    // show that the case of a key does not matter.
    for (const char* x : {"0.09,", "0.105,", "0.08,"})
        replace(std::string("Geometry=(") + x, std::string("GEOMETRY=(-") + x);
    const auto turned = measure(text);
    // Two volumes with the same wrong sign would pass the comparison below.
    EXPECT_GT(usual.first, 0);
    EXPECT_NEAR(turned.first, usual.first, 1e-9);
    EXPECT_NEAR(turned.second, usual.second, 1e-6 * usual.second);
}

TEST(TireFileTest, TakesOnlyWholeLinesOfItsSections) {
    const TempFolder folder;
    // PlyMaterial comes before there is a ply, and the first PlyParams is one number short, so
    // both are dropped. The blank line does not end the section. "[Node] more" is not a header,
    // and the ply under it is not taken.
    folder.Write(
        "a.tgm",
        "[NODE] // first\nPlyMaterial=(1,1,1,1,1,1,1)\nPlyParams=(90,1)\n\nPlyParams=(90,1,1.7)\n"
        "[Node] more\nPlyParams=(0,1,3)\n"
        "[Realtime]\nTemporaryCoefficients=(1,0.5)\nTemporaryIncludeDampingHeat=1\nBristleLength=1e999\n"
        "SlidingAdhesionCurve=(-2,0.5,0,1.5,1,0)\nInternalGasSpecificHeatAtConstantVolume=(250,716)\n"
        "InternalGasSpecificHeatAtConstantVolume=(300,718)\n");
    QuasiStaticTireModel model(false);
    RigidRingRealtimeParameters realtime;
    ASSERT_TRUE(model.ReadFile("a.tgm", &realtime));
    ASSERT_EQ(model.nodes.size(), 1u);
    ASSERT_EQ(model.nodes[0].plies.size(), 1u);
    // The 1.7 in the file is rounded.
    EXPECT_EQ(model.nodes[0].plies[0].flags, 2);
    EXPECT_TRUE(model.nodes[0].plies[0].material.rows.empty());
    EXPECT_EQ(realtime.staticBaseCoefficient, 2);
    EXPECT_EQ(realtime.dampingHeatEnergy.carcass, 1);
    // The file's 1e999 is infinite, so the default stays.
    EXPECT_EQ(realtime.bristleLength, 0.2);
    EXPECT_EQ(realtime.gasSpecificHeats, (std::vector<double>{716, 718}));
    // The file pairs log10 of the speed with a friction, while the curve is asked by the natural
    // logarithm. A speed of 0.1 is -1, halfway from -2 to 0, hence (0.5 + 1.5) / 2 = 1. Beyond the
    // first and last pair their friction holds.
    for (const auto& [speed, friction] : {std::pair(1e-5, 0.5), {0.1, 1}, {1, 1.5}, {100, 0}})
        EXPECT_NEAR(realtime.curves[realtime.adhesion].Evaluate(std::log(speed)), friction, 1e-12) << speed;
}

TEST(TireFileTest, ADamagedFileIsReportedAndGivesNoTyre) {
    const DataRoot root;
    const std::string good = *ReadTextFile(ExampleCarFile("wren_front.tgm"));
    // If the text to replace is not found, replace throws, so a case cannot run on an unchanged
    // file unnoticed.
    const auto changed = [&](std::string_view from, std::string_view to) {
        return std::string(good).replace(good.find(from), from.size(), to);
    };
    const auto loads = [](std::string_view name) {
        RigidRingTire tire;
        tire.LoadFromFile(nullptr, name, 0.3, 1, 1, 140000, 300);
        tire.Step(nullptr, nullptr, true, 0.001, -1);
        return tire.IsLoaded();
    };
    std::string zeros = SmallTireText() + "[LookupData]\n";
    // The section has the length that the 7 nodes need, so that the zeros are refused for what
    // they are and not for their number.
    for (int i = 0; i < 24 + 7 * 40; ++i) zeros += "Bin=0000000000000000\n";
    const std::pair<std::string, const char*> cases[] = {
        {good.substr(0, good.size() - 300), "it is cut short (0.tgm, line "},
        {changed("00000000", "00000010"), "its checksum is wrong (1.tgm, line "},
        {changed("GaugePressure=190000", "GaugePressure=100000"),
         "GaugePressure must rise from line to line"},
        {changed("NumNodes=15", "NumNodes=14"), "NumNodes is not the number of nodes"},
        {changed("RotationSquared=50000", ""), "it is longer than its axes and nodes need (4.tgm"},
        {changed("RealtimeCamberLimit=45", "RealtimeCamberLimit=-45"), "has no tread"},
        {SmallTireText(), "\"6.tgm\" is of no use: it has no lookup data"},
        {zeros, "its lookup data is unfinished"},
    };
    // The place in the list becomes the file name, which some of the messages repeat, so a new
    // case belongs at the end.
    for (int i = 0; const auto& [text, message] : cases) {
        const std::string name = FormatText("%d.tgm", i++);
        root.Write(name, text);
        EXPECT_FALSE(loads(name)) << message;
        EXPECT_THAT(root.ReadTrace(), HasSubstr(message));
    }
    EXPECT_FALSE(loads("none.tgm"));
    EXPECT_THAT(root.ReadTrace(), HasSubstr("Could not find tire file \"none.tgm\""));
    // Putting // for the key makes the checksum line a comment. A file may lack its checksum or
    // NumNodes and still load.
    for (const auto& [optional, none] : {std::pair("Checksum", "//"), {"NumNodes=15", ""}}) {
        root.Write("sparse.tgm", changed(optional, none));
        EXPECT_TRUE(loads("sparse.tgm")) << optional;
    }
}

}  // namespace
