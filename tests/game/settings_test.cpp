#include "game/settings/settings.h"

#include <gtest/gtest.h>

#include "foundation/smartfile.h"
#include "support/tempfolder.h"

namespace {

struct Entries {
    Entries() { SettingsList::SetRegistering(nullptr); }
    SettingsList list{SettingsList::openStart};
    PFDataSeparator heading{"GROUP"};
    PFLong laps{"Laps", 5, 0, 100, "Race laps"};
    PFFloat speed{"Speed", 0.5f, 0, 2};
    PFBool rain{"Rain", false};
    PFString text{"Text", "none"};
};

TEST(Settings, ReadsLinesAsPeopleLeaveThem) {
    const TempFolder folder;
    const struct {
        const char* line;
        int laps;
        float speed;
        const char* text;
    } cases[] = {
        {"Laps=\"12\" // comment", 12, 0.5f, "none"},
        {"lAPS=7", 7, 0.5f, "none"},
        {"Laps=\"999999999999\"", 100, 0.5f, "none"},
        {"Laps=\"-3\"", 0, 0.5f, "none"},
        {"Laps=\"many\"", 5, 0.5f, "none"},
        {"// Laps=9\n\nUnknown=1\nSpeed=\"1e9\"", 5, 2, "none"},
        {"Speed=\"nan\"\nLaps", 5, 0.5f, "none"},
        {"Text=\"http://a \"b\"\" // note", 5, 0.5f, "http://a \"b\""},
        {"Text=plain // note", 5, 0.5f, "plain"},
        {"Text=\"\"", 5, 0.5f, ""},
        {"\xEF\xBB\xBFLaps = 12\n\tText = \"schl\xC3\xBCssel\" // \xE2\x80\x9Ckey\xE2\x80\x9D", 12, 0.5f,
         "schl\xFCssel"},
    };
    for (const auto& c : cases) {
        folder.Write("a.ini", c.line);
        Entries entries;
        SmartFile file;
        ASSERT_TRUE(file.OpenRead("a.ini"));
        entries.list.Read(file);
        EXPECT_EQ(entries.laps, c.laps) << c.line;
        EXPECT_EQ(entries.speed, c.speed) << c.line;
        EXPECT_EQ(entries.text.current, c.text) << c.line;
    }
}

TEST(Settings, SavesAllItReadsAndKeepsTheOldFileWhenItCannot) {
    const TempFolder folder;
    Entries entries;
    entries.laps.SetClamped(500);
    entries.speed.SetClamped(0.0001234f);
    entries.rain.SetClamped(true);
    entries.text.Set("zw\xF6lf\nlines \"// not\" a comment");
    ASSERT_TRUE(entries.list.Save("a.ini", "[SECTION]\n"));
    const std::string first = folder.Read("a.ini");
    EXPECT_EQ(first,
              "//[[gT1.002]]\n[SECTION]\n\n[ GROUP ]\nLaps=\"100\" // Race laps\nSpeed=\"0.0001234000\"\n"
              "Rain=\"1\"\nText=\"zw\xC3\xB6lf lines '// not\" a comment\"\n");

    Entries again;
    SmartFile file;
    ASSERT_TRUE(file.OpenRead("a.ini"));
    again.list.Read(file);
    file.Close();
    ASSERT_TRUE(again.list.Save("b.ini", "[SECTION]\n"));
    EXPECT_EQ(folder.Read("b.ini"), first);

    again.laps.SetClamped(1);
    folder.Write("a.TMP\\blocks", "");  // a folder in the way of the new file
    EXPECT_FALSE(again.list.Save("a.ini", ""));
    EXPECT_EQ(folder.Read("a.ini"), first);
}

TEST(Settings, RevertsToWhatWasCommitted) {
    Entries entries;
    entries.laps.SetClamped(7);
    EXPECT_FALSE(entries.laps.IsUnchanged());
    entries.list.CommitAll();
    entries.laps.SetClamped(9), entries.text.Set("x");
    entries.list.RevertAll();
    EXPECT_EQ(entries.laps, 7);
    EXPECT_EQ(entries.text.current, "none");
    EXPECT_EQ(entries.list.Find("laps"), &entries.laps);
    EXPECT_EQ(entries.list.Find("pits"), nullptr);
}

}  // namespace
