/*
 * Checks how files are found by name in archives, packages and search folders, which one wins when
 * several hold the same name, and how damaged archives are refused. The tests write files into a
 * temporary folder, open archives or add search paths, and look at what MasOpenFile returns. Open
 * archives, search paths and kept files are shared by the whole process, so the fixture resets
 * them after each test.
 */
#include "foundation/masmanager.h"

#include <gtest/gtest.h>

#include "../example/tools/kit/packarchive.h"
#include "foundation/engineerror.h"
#include "foundation/folderregistry.h"
#include "support/tempfolder.h"

namespace {

// A file that was not found gives "none", which keeps it apart from an empty file, whose content
// is "".
std::string Content(const std::unique_ptr<MasFile>& file) {
    return file ? std::string(file->contents->begin(), file->contents->end()) : "none";
}

// The reset in the destructor's body comes before the folder is deleted, while the files of the
// open archives still exist.
class MasManager : public testing::Test {
  protected:
    ~MasManager() override { ResetMasManager(); }
    TempFolder folder;
    MasArchive* archive = nullptr;
};

TEST_F(MasManager, OpensFilesFromArchivesAndFolders) {
    const std::string large(100000, 'z');
    folder.Write("Track.mas",
                 PackArchive({{"Road.gmt", large}, {"empty.txt", ""}, {"both.txt", "archived"}}));
    folder.Write("Maps\\Both.txt", "loose");
    ASSERT_EQ(MasOpenArchive(archive, "TRACK.mas"), 0);
    EXPECT_EQ(MasGetArchiveEntry(*archive, 0), "ROAD.GMT");
    // The archive has three entries, so index 3 is one past the end and gives an empty name.
    EXPECT_EQ(MasGetArchiveEntry(*archive, 3), "");
    // The folders in front of a name do not count for a file in an archive, nor does its case.
    EXPECT_EQ(Content(MasOpenFile("Any\\Where\\road.GMT")), large);
    EXPECT_EQ(Content(MasOpenFile("empty.txt")), "");
    EXPECT_EQ(MasOpenFile("other.txt"), nullptr);
    EXPECT_TRUE(MasHasFile("Any\\Where\\road.GMT"));
    EXPECT_FALSE(MasHasFile("other.txt"));

    EXPECT_EQ(Content(MasOpenFile("both.txt")), "archived");
    EXPECT_EQ(MasAddSearchPath("maps"), 0);
    EXPECT_EQ(Content(MasOpenFile("both.txt")), "loose");
    EXPECT_TRUE(MasHasFile("both.txt"));
    MasSetDiskFiles(false);
    EXPECT_EQ(Content(MasOpenFile("both.txt")), "archived");
    // allowLoose finds the file on disk even while disk files are switched off.
    EXPECT_EQ(Content(MasOpenFile("both.txt", {.keep = true, .allowLoose = true})), "loose");
    EXPECT_EQ(Content(MasOpenFile("both.txt")), "loose");  // it was opened with `keep`, so it is cached

    EXPECT_EQ(MasFindArchiveFor("any/road.gmt"), "TRACK.mas");
    std::ignore = MasOpenFile("any/road.gmt", {.keep = true});
    MasForgetFile("any/road.gmt");
    MasReleaseArchive(archive);
    EXPECT_FALSE(MasHasFile("any/road.gmt"));
    // Releasing the archive has already closed it, so there is none left to close by name.
    EXPECT_NE(MasCloseArchiveByName("track.mas"), 0);
}

TEST_F(MasManager, FindsNamesWithAccentsHoweverTheyWerePacked) {
    // One name is packed as UTF-8 and the other as Latin-1. Either spelling must find either
    // entry.
    folder.Write("a.mas", PackArchive({{"K\xC3\xB6ln.gmt", "new"}, {"gfx/J\xF6rg.gmt", "old"}}));
    ASSERT_EQ(MasOpenArchive(archive, "a.mas"), 0);
    for (const char* name : {"k\xF6ln.gmt", "k\xC3\xB6ln.gmt", "K\xD6LN.gmt"})
        EXPECT_EQ(Content(MasOpenFile(name)), "new");
    for (const char* name : {"j\xF6rg.gmt", "j\xC3\xB6rg.gmt"}) EXPECT_EQ(Content(MasOpenFile(name)), "old");
}

TEST_F(MasManager, SeesLooseFilesThatComeAndGo) {
    for (int i = 0; i < 3; ++i) {
        // Asking before the file exists makes a remembered miss show up in the next lines. The
        // number in the content likewise shows whether a file of an earlier round is returned.
        EXPECT_EQ(MasOpenFile("sub\\new.txt"), nullptr);
        folder.Write("Sub\\New.txt", std::to_string(i));
        EXPECT_TRUE(MasHasFile("sub/new.txt"));
        EXPECT_EQ(Content(MasOpenFile("sub\\new.txt")), std::to_string(i));
        ASSERT_TRUE(platform::RemoveFolderTree("sub"));
    }
}

TEST_F(MasManager, PackageModeChoosesWhoComesFirst) {
    folder.Write("a.mas", PackArchive({{"x", "ordinary"}}));
    folder.Write("Packs\\b.mas", PackArchive({{"x", "package"}}, true));
    ASSERT_EQ(MasOpenArchive(archive, "a.mas"), 0);
    OpenFolderArchives(folder.Path() + "Packs");
    // Opening a package switches package mode on by itself, and then packages come before ordinary
    // archives. With the mode off, the order is reversed.
    EXPECT_TRUE(MasIsPackageMode());
    EXPECT_EQ(Content(MasOpenFile("x")), "package");
    MasSelectPackageMode(false);
    EXPECT_EQ(Content(MasOpenFile("x")), "ordinary");
    MasSelectPackageMode(true);
    // The backslash at the end makes no difference: this is the folder opened above.
    CloseFolderArchives(folder.Path() + "Packs\\");
    EXPECT_EQ(Content(MasOpenFile("x")), "ordinary");
    OpenFolderArchives(folder.Path() + "Packs");
    ClosePackageArchives();
    EXPECT_FALSE(MasIsPackageMode());
    EXPECT_FALSE(MasIsPackageOpen(folder.Path() + "Packs\\b.mas"));
    {
        // The inner object opens the same folder a second time and closes it again. The package
        // must stay open for the outer one, also after ClosePackageArchives, which ends package
        // mode, so the mode is selected again before reading.
        const FolderArchives archives(folder.Path() + "Packs");
        { const FolderArchives again(folder.Path() + "Packs"); }
        ClosePackageArchives();
        MasSelectPackageMode(true);
        EXPECT_EQ(Content(MasOpenFile("x")), "package") << "only who has opened it closes it";
    }
    EXPECT_EQ(Content(MasOpenFile("x")), "ordinary");
    EXPECT_FALSE(MasIsPackageMode() || MasIsPackageOpen(folder.Path() + "Packs\\b.mas"));
}

TEST_F(MasManager, TheArchivesOfTheNearestFolderCountMost) {
    const std::string cars = folder.Path() + "Cars\\";
    folder.Write("above.mas", PackArchive({{"above", ""}}));
    folder.Write("Cars\\all.mas", PackArchive({{"x", "all"}, {"y", "all"}, {"z", "all"}}));
    // x is in all three archives, y in two and z in one, so the three words that read returns show
    // which folder wins at each level.
    folder.Write("Cars\\Mod\\mod.mas", PackArchive({{"x", "mod"}, {"y", "mod"}}));
    folder.Write("Cars\\Mod\\Team\\team.mas", PackArchive({{"x", "team"}}));
    const auto read = [] {
        return Content(MasOpenFile("x")) + ' ' + Content(MasOpenFile("y")) + ' ' + Content(MasOpenFile("z"));
    };
    // The second path is where the way up ends. Archives of Cars and below are opened, but not
    // above.mas.
    const FolderArchives all(cars, cars);
    auto team = std::make_unique<FolderArchives>(UpperCase(cars) + "MOD\\TEAM\\", cars);
    EXPECT_EQ(read(), "team mod all");
    EXPECT_FALSE(MasHasFile("above"));
    // Another thread may open a folder's archives while those of another folder are in use.
    const auto mod = std::make_unique<FolderArchives>(cars + "Mod\\", cars);
    // The folder opened last comes first, so x is now read from mod.mas, although the team's
    // archive is still open.
    EXPECT_EQ(read(), "mod mod all");
    team.reset();
    EXPECT_TRUE(MasIsPackageMode());
    EXPECT_EQ(read(), "mod mod all");

    // The archive is rewritten while the old one is in use. An object made later must read the new
    // file and not share the old contents.
    folder.Write("Cars\\Mod\\mod.mas", PackArchive({{"x", "new"}, {"y", "new"}}));
    const FolderArchives later(cars + "Mod\\", cars);
    EXPECT_EQ(read(), "new new all");
}

TEST_F(MasManager, ACarDoesNotFindTheLooseFilesOfTheOneBefore) {
    for (const std::string car : {"A", "B"}) {
        folder.Write(car + "\\body", car);
        // Nothing here removes the search path. It goes when archives is destroyed at the end of
        // each round, or B would still find the files of A.
        const FolderArchives archives(folder.Path() + car);
        ASSERT_EQ(MasAddSearchPath(folder.Path() + car, true), 0);
        EXPECT_EQ(Content(MasOpenFile("body")), car);
    }
    EXPECT_FALSE(MasHasFile("body"));
}

TEST_F(MasManager, RefusesDamagedArchives) {
    const std::string good = PackArchive({{"x.txt", "some text"}, {"y.txt", std::string(900, 'y')}});
    // Changes a number in the archive's directory, which is scrambled.
    const auto patched = [&](size_t at, uint32_t value) {
        std::string bytes = good;
        // Scrambling works on blocks of 16 bytes, so the whole block around the number is
        // unscrambled, changed and scrambled again. For at = 20 that is the block from 16 to 31,
        // with the number at byte 4 of it. The number must not cross into the next block.
        uint8_t* const block = reinterpret_cast<uint8_t*>(bytes.data()) + at / 16 * 16;
        UnscrambleBlock16(block, block, MasArchive::scrambling);
        for (size_t i = 0; i < 4; ++i) block[at % 16 + i] = uint8_t(value >> (8 * i));
        ScrambleBlock16(block, block, MasArchive::scrambling);
        return bytes;
    };
    // The numbers of an entry follow its name. Adding entrySize leads to the same number of the
    // next entry, which is Y.TXT.
    const size_t entry = MasArchive::headerSize, numbers = entry + MasArchive::nameSize;
    const struct {
        const char* reason;
        std::string bytes;
    } cases[] = {
        {"shorter than its header", good.substr(0, 20)},
        {"no archive", std::string(400, 'x')},
        {"directory of 4294967295 entries", patched(16, UINT32_MAX)},
        {"no valid name", patched(entry, 0)},
        {"X.TXT lies outside", patched(numbers, 0)},
        {"X.TXT lies outside", patched(numbers, UINT32_MAX)},
        {"X.TXT lies outside", patched(numbers + 4, UINT32_MAX)},
        {"Y.TXT has an impossible size", patched(numbers + MasArchive::entrySize + 8, UINT32_MAX)},
    };
    for (const auto& c : cases) {
        folder.Write("bad.mas", c.bytes);
        EXPECT_NE(MasOpenArchive(archive, "bad.mas"), 0) << c.reason;
        EXPECT_EQ(archive, nullptr);
        EXPECT_THAT(GetEngineError().text, testing::HasSubstr(c.reason));
    }
    // The archive opens although one of its files is damaged. That shows when the file itself is opened.
    std::string bytes = good;
    // The last byte belongs to y.txt, which was packed last, so x.txt can still be read.
    bytes.back() ^= 0x40;
    folder.Write("bad.mas", bytes);
    ASSERT_EQ(MasOpenArchive(archive, "bad.mas"), 0);
    EXPECT_EQ(Content(MasOpenFile("x.txt")), "some text");
    EXPECT_EQ(MasOpenFile("y.txt"), nullptr);
    EXPECT_NE(MasOpenArchive(archive, "none.mas"), 0);
    EXPECT_EQ(GetEngineError().text, "Could not locate MAS file none.mas");
}

TEST_F(MasManager, CountsReferencesOfSearchFolders) {
    folder.Write("Maps\\a.txt", "a");
    FolderRegistry::Get().SetUserDataRoot(folder.Path() + "Maps");
    folder.Write("Maps\\Deep\\b.txt", "b");
    EXPECT_EQ(MasAddSearchPath("deep"), 0);  // found below the data root
    // The folder is already there, which gives -3, but the call still counts. Two removals are
    // therefore needed before b.txt disappears, and a third one fails.
    EXPECT_EQ(MasAddSearchPath("deep\\"), -3);
    EXPECT_EQ(MasRemoveSearchPath("deep"), 0);
    EXPECT_NE(MasOpenFile("b.txt"), nullptr);
    EXPECT_EQ(MasRemoveSearchPath("deep"), 0);
    EXPECT_EQ(MasOpenFile("b.txt"), nullptr);
    EXPECT_EQ(MasRemoveSearchPath("deep"), -1);
    const struct {
        const char *path, *text;
    } cases[] = {{"", "Invalid search path  specified"},
                 {"none", "Search path none does not exist"},
                 {"Maps\\a.txt", "Search path Maps\\a.txt is not a directory"}};
    for (const auto& c : cases) {
        EXPECT_EQ(MasAddSearchPath(c.path), -1);
        EXPECT_EQ(GetEngineError().text, c.text);
    }
}

TEST_F(MasManager, ScenesBringTheirPaths) {
    folder.Write("Track\\Maps\\road.dds", "road");
    folder.Write("Track\\track.mas", PackArchive({{"tree.gmt", "tree"}}));
    folder.Write("Track\\track.scn", "SearchPath=maps // ours\nMASFile=track.mas\nView=main\n{\n}\n");
    MasSetBaseFolder("Track");
    // The names in the scene file are relative to the track's folder, and the comment behind maps
    // is not part of the path. Unmounting takes back both the search path and the archive.
    MountSceneSearchPaths("Track\\track.scn", "Track");
    EXPECT_NE(MasOpenFile("road.dds"), nullptr);
    EXPECT_NE(MasOpenFile("tree.gmt"), nullptr);
    UnmountSceneSearchPaths();
    EXPECT_EQ(MasOpenFile("road.dds"), nullptr);
    EXPECT_EQ(MasOpenFile("tree.gmt"), nullptr);
}

TEST_F(MasManager, SplitsLines) {
    // The length of 14 takes in the zero that ends the literal. Each of \r\n, \n\r, \r and a zero
    // ends one line, and the last zero does not start another.
    folder.Write("lines", std::string("a\r\n\r\nb\n\rc\rd\0e", 14));
    const auto file = MasOpenFile("lines");
    ASSERT_TRUE(file);
    std::string line, joined;
    while (MasGets(*file, line)) joined += line + "|";
    EXPECT_EQ(joined, "a||b|c|d|e|");
    MasSeek(*file, -2, MasSeekOrigin::end);
    char bytes[8];
    // Only e and the last zero are left, so 2 bytes are read although 8 were asked for.
    EXPECT_EQ(MasRead(bytes, *file, 8), 2);
    // Seeking to before the start stops at the start.
    MasSeek(*file, -100, MasSeekOrigin::current);
    EXPECT_EQ(MasRead(bytes, *file, 1), 1);
    EXPECT_EQ(bytes[0], 'a');
}

TEST_F(MasManager, ScramblesAndBack) {
    for (const int mode : {0, 1, 2}) {
        uint8_t block[16] = {200, 1, 2}, scrambled[16], back[16];
        // Here the result goes to a second block, while the damaged archives above are scrambled
        // in place. Both uses must work.
        ScrambleBlock16(block, scrambled, mode);
        EXPECT_NE(std::memcmp(block, scrambled, 16), 0);
        UnscrambleBlock16(scrambled, back, mode);
        EXPECT_EQ(std::memcmp(block, back, 16), 0);
    }
}

}  // namespace
