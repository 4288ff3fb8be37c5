#include "foundation/smartfile.h"

#include <gtest/gtest.h>

#include "foundation/masmanager.h"
#include "foundation/safefile.h"
#include "platform/system.h"
#include "support/tempfolder.h"
#include "support/tracecapture.h"

namespace {

TEST(SmartFile, EveryKindReadsBackWhatItWrote) {
    const TempFolder folder;
    const struct {
        const char* name;
        SmartFile::Kind kind;
    } cases[] = {{"plain.txt", SmartFile::plain},
                 {"small.gz", SmartFile::gzipSmallest},
                 {"?|memory", SmartFile::plain}};
    for (const auto& c : cases) {
        SmartFile file;
        ASSERT_TRUE(file.OpenWrite(c.name, c.kind)) << c.name;
        EXPECT_TRUE(file.Printf("%s %d\r\n", "line", 1));
        EXPECT_TRUE(file.WriteValue(uint32_t(77)));
        EXPECT_TRUE(file.Close());

        std::string line;
        uint32_t number = 0;
        ASSERT_TRUE(file.OpenRead(c.name)) << c.name;  // passes over the header line
        for (int pass = 0; pass < 2; ++pass) {
            EXPECT_TRUE(file.Gets(line));
            EXPECT_EQ(line, "line 1");
            EXPECT_TRUE(file.ReadValue(number));
            EXPECT_EQ(number, 77u);
            EXPECT_FALSE(file.Gets(line));
            EXPECT_FALSE(file.ReadValue(number));
            EXPECT_TRUE(file.Rewind());
        }
        file.Close();

        ASSERT_TRUE(file.OpenAppend(c.name, c.kind));
        EXPECT_TRUE(file.Puts("end"));
        EXPECT_TRUE(file.Close());
        EXPECT_EQ(ReadWholeFile(c.name), std::string("line 1\r\nM\0\0\0end", 15)) << c.name;
    }
    EXPECT_EQ(folder.Read("plain.txt").substr(0, 15), "//[[gT1.002]]\nl");
    SmartFile missing;
    EXPECT_FALSE(missing.OpenRead("none.txt"));
    EXPECT_FALSE(missing.OpenRead("?|none"));
    EXPECT_FALSE(missing.OpenAppend("none.txt"));
    EXPECT_FALSE(missing.IsOpen());
}

TEST(SmartFile, TextInUtf16IsNamedAndNeverReplaced) {
    const TraceCapture trace;
    const TempFolder folder;
    const std::string text("\xFF\xFEM\0o\0d\0", 8);
    folder.Write("cup.kvn", text);
    EXPECT_EQ(ReadTextFile("cup.kvn"), std::nullopt);
    EXPECT_EQ(trace.Count("cup.kvn is saved as UTF-16"), 1);
    EXPECT_FALSE(WriteSafely("cup.kvn", [](SmartFile& file) { file.Puts("new"); }));
    EXPECT_EQ(folder.Read("cup.kvn"), text);
    folder.Write("cup.kvn", "\xEF\xBB\xBFMod");
    EXPECT_EQ(ReadTextFile("cup.kvn"), "Mod");
    EXPECT_TRUE(WriteSafely("cup.kvn", [](SmartFile& file) { file.Puts("new"); }));
}

TEST(SmartFile, LinesOfTextMayEndInACarriageReturnAlone) {
    const TempFolder folder;
    folder.Write("car.hdv", "[GENERAL]\rMass=600");
    EXPECT_EQ(ReadTextFile("car.hdv"), "[GENERAL]\nMass=600");
}

TEST(SmartFile, TextHasTheProgramsLettersHoweverItWasSaved) {
    const TempFolder folder;
    const struct {
        const char *saved, *read;
    } cases[] = {
        {"Name=\"N\xC3\xBCrnberg\"", "Name=\"N\xFCrnberg\""},
        {"Name=\"N\xFCrnberg\"", "Name=\"N\xFCrnberg\""},
        {"Name=N\xC3\xBCrnberg // \xE2\x80\x93", "Name=N\xFCrnberg // \xE2\x80\x93"},
        {"\"\xC3\xA9\", =, \"\xC5\x81\xC3\xB3\"", "\"\xE9\", =, \"\xC5\x81\xC3\xB3\""},
    };
    for (const auto& c : cases) {
        folder.Write("a.txt", c.saved);
        EXPECT_EQ(ReadTextFile("a.txt"), c.read);
        EXPECT_EQ(ReadWholeFile("a.txt"), c.saved);
        std::string line;
        SmartFile file;
        ASSERT_TRUE(file.OpenRead("a.txt") && file.Gets(line));
        EXPECT_EQ(line, c.read);
        const auto loose = MasOpenFile("a.txt");
        ASSERT_TRUE(loose && MasGets(*loose, line));
        EXPECT_EQ(line, c.read);
    }
}

TEST(SmartFile, IsReadWhileItIsWritten) {
    const TempFolder folder;
    for (const char* name : {"recording.bin", "?|recording"}) {
        SmartFile file;
        ASSERT_TRUE(file.OpenWrite(name));
        file.Puts("first second");
        const int64_t end = file.Tell();
        ASSERT_TRUE(file.Rewind());
        char text[6] = {};
        EXPECT_EQ(file.Read(text, 5), 5u);
        EXPECT_STREQ(text, "first");
        EXPECT_TRUE(file.Skip(1));
        EXPECT_EQ(file.Write("SECOND", 6), 6u);
        EXPECT_EQ(file.Tell(), end);
        EXPECT_TRUE(file.SeekEnd());
        file.Puts(" third");
        EXPECT_EQ(file.Seek(-1), -1);
        file.Close();
        EXPECT_EQ(ReadWholeFile(name), "first SECOND third");
    }
}

TEST(SmartFile, MemoryFilesStayUntilTheyAreDeleted) {
    ASSERT_TRUE(WriteWholeFile("?|Car", "one"));
    SmartFile reader;
    ASSERT_TRUE(reader.OpenRead("?|CAR"));
    EXPECT_FALSE(DeleteMemoryFile("?|car"));  // still open
    reader.Close();
    EXPECT_TRUE(DeleteMemoryFile("?|car"));
    EXPECT_FALSE(reader.OpenRead("?|Car"));
}

TEST(SmartFile, ReplacesWholeFilesOnlyWhenTheNewOneIsComplete) {
    const TempFolder folder;
    ASSERT_TRUE(WriteWholeFile("Player.txt", "old"));
    ASSERT_TRUE(WriteWholeFile("Player.txt", "new"));
    EXPECT_EQ(ReadWholeFile("player.TXT"), "new");
    // Where the new file cannot be written, the old one stays.
    folder.Write("Player.txt.new\\blocked", "");
    EXPECT_FALSE(WriteWholeFile("Player.txt", "lost"));
    EXPECT_EQ(ReadWholeFile("Player.txt"), "new");

    EXPECT_TRUE(CopyFileContents("Player.txt", "Copy.txt"));
    EXPECT_EQ(folder.Read("Copy.txt"), folder.Read("Player.txt"));
    EXPECT_FALSE(CopyFileContents("none.txt", "Copy.txt"));
    MakeDirectoryTree("a\\b\\c");
    EXPECT_TRUE(platform::FolderExists("a\\b\\c"));
}

TEST(SmartFile, TellsDamageFromTheEnd) {
    const TempFolder folder;
    ASSERT_TRUE(WriteWholeFile("log.gz", std::string(5000, 'x'), SmartFile::gzipFast));
    const std::string bytes = folder.Read("log.gz");
    folder.Write("log.gz", bytes.substr(0, bytes.size() - 12));
    EXPECT_EQ(ReadWholeFile("log.gz"), std::nullopt);
}

TEST(SmartFile, ChecksumDependsOnEveryByteAndItsPlace) {
    const TempFolder folder;
    folder.Write("a", "abc"), folder.Write("b", "acb");
    const auto a = ComputeFileChecksum("a", 3, 5, 2), b = ComputeFileChecksum("b", 3, 5, 2);
    ASSERT_TRUE(a && b);
    EXPECT_EQ(a->whole, ('a' + 3u) * 6 + ('b' + 3u) * 7 + ('c' + 3u) * 8);
    EXPECT_EQ(a->partial, ('a' + 3u) * 6 + ('b' + 3u) * 7);
    EXPECT_NE(a->whole, b->whole);
    EXPECT_FALSE(ComputeFileChecksum("c", 3, 5));
}

}  // namespace
