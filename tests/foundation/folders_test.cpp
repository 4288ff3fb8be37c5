// Folder scans and the registry of folders.
#include <gtest/gtest.h>

#include "../example/tools/kit/packarchive.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "support/tempfolder.h"

namespace {

// Puts a blank after each path, so that one comparison checks the number, the order and the
// spelling of the results.
std::string Join(const DirectoryScan& scan) {
    std::string text;
    for (const std::string& path : scan) text += path + " ";
    return text;
}

// The destructor's body runs before the members are destroyed, so the archives are let go before
// the temporary folder that holds them disappears.
class Folders : public testing::Test {
  protected:
    ~Folders() override { ResetMasManager(); }
    TempFolder folder;
};

TEST_F(Folders, ScansFilesFoldersAndArchives) {
    folder.Write("Cars\\b.veh", ""), folder.Write("Cars\\Deep\\a.veh", ""), folder.Write("Cars\\x.txt", "");
    folder.Write("Cars\\._b.veh", "");  // a companion file from a Mac, which no scan lists
    folder.Write("Cars\\Deep\\pack.mas", PackArchive({{"A.VEH", ""}, {"C.VEH", ""}}));
    folder.Write("other.mas", PackArchive({{"D.VEH", ""}}));
    MasArchive* archive = nullptr;
    ASSERT_EQ(MasOpenArchive(archive, "Cars\\Deep\\pack.mas"), 0);
    ASSERT_EQ(MasOpenArchive(archive, "other.mas"), 0);

    DirectoryScan scan;
    scan.Scan("*.veh", "Cars");
    EXPECT_EQ(Join(scan), "Cars\\b.veh ");
    // The archive's C.VEH is listed under the folder that the archive lies in. Its A.VEH is left
    // out, since the loose a.veh there has the same name, and D.VEH belongs to an archive outside
    // Cars.
    scan.Scan("*.veh", "Cars", {.recursive = true, .relativeNames = true});
    EXPECT_EQ(Join(scan), "Deep\\C.VEH Deep\\a.veh b.veh ");
    scan.Sort(DirectoryScan::byName);
    EXPECT_EQ(Join(scan), "Deep\\a.veh b.veh Deep\\C.VEH ");
    // Adds the folder Deep to the three entries kept, but no files. The order by name is lost:
    // C.VEH comes first again, not a.veh.
    scan.Scan("*", "Cars", {.append = true, .archives = false, .folders = true});
    EXPECT_EQ(scan.Count(), 4);
    EXPECT_EQ(scan.GetName(0), "C.VEH");
}

TEST_F(Folders, APathWithAZeroInItIsNotSearchedForEver) {
    MakeDirectoryTree("Cars\\Deep\\");
    // The length of 5 keeps the zero in the path. A plain literal would end before it.
    EXPECT_EQ(MasListFolders({"Cars\0", 5}, -1).size(), 1u);
}

TEST_F(Folders, NamesWithAccentsAreUtf8OnDiskAndThoseOfOlderVersionsAreFound) {
    MakeDirectoryTree("J\xF6rg\\");
    ASSERT_TRUE(WriteWholeFile("J\xF6rg\\\xC9ric.plr", ""));
    EXPECT_TRUE(std::filesystem::exists("J\xC3\xB6rg/\xC3\x89ric.plr"));
    // This name goes to disk as a raw Latin-1 byte, while the calls above convert theirs to UTF-8.
    // Both kinds of folder have to be found.
    std::filesystem::create_directory("K\xF6ln");
    std::ofstream("K\xF6ln/\xC5\x81.plr") << "a letter that Latin-1 does not have";
    std::ofstream("Me\xCC\x81trou\xCC\x88.txt") << "as Macs write it";

    DirectoryScan scan;
    scan.Scan("*.plr", "", {.recursive = true});
    EXPECT_EQ(Join(scan), "K\xF6ln\\\xC5\x81.plr J\xF6rg\\\xC9ric.plr ");
    // Each name differs from the one on disk in its case, its encoding or the way its accents are
    // composed, and must still lead to the file.
    for (const std::string_view name :
         {"j\xF6rg\\\xC9ric.plr", "J\xC3\xB6rg\\\xC3\x89RIC.plr", "k\xF6ln\\\xC5\x81.plr",
          "K\xC3\xB6ln\\\xC5\x81.PLR", "m\xE9trO\xFC.txt", "M\xC3\xA9TROu\xCC\x88.TXT",
          "J\xD6RG\\\xE9RIC.PLR"}) {
        EXPECT_TRUE(platform::FileExists(name)) << name;
        EXPECT_TRUE(MasOpenFile(name, {.allowLoose = true})) << name;
    }
}

TEST_F(Folders, RegistryFindsRootFoldersAndMods) {
    FolderRegistry& registry = FolderRegistry::Get();
    EXPECT_FALSE(registry.Prepare());  // no data.path
    // The byte order mark, the blanks and the line end are dropped, and the slash is accepted as a
    // separator.
    folder.Write("Core\\data.path", "\xEF\xBB\xBF Data/Root \r\n");
    ASSERT_TRUE(registry.Prepare());
    // Nothing has written this folder, so Prepare itself must have created it below the root.
    EXPECT_TRUE(platform::FolderExists("data\\root\\packages"));
    EXPECT_EQ(MakePath(Folder::vehicles, "wren.veh"), "Data\\Root\\Forgeyard\\Vehicles\\wren.veh");
    EXPECT_EQ(registry.MakeCorePath(Folder::sharedContent), folder.Path() + "Core\\Shared\\");

    folder.Write("Data\\Root\\Installed\\Shared\\a.mas", "");
    folder.Write("Core\\Shared\\b.mas", "");
    DirectoryScan scan;
    ScanWithCoreFolder(MakePath(Folder::sharedContent), "*.mas", scan);
    EXPECT_EQ(scan.Count(), 2);

    folder.Write("Data\\Root\\Forgeyard\\KVN\\Example.kvn", "Mod Version = 1.5\n");
    folder.Write("Data\\Root\\Packages\\example.kvmod", PackArchive({{"in.txt", "x"}}, true));
    folder.Write("Data\\Root\\Forgeyard\\KVN\\Cups\\Winter.kvn", "Mod Version = 1\n");
    folder.Write("Data\\Root\\Forgeyard\\KVN\\cups.mas", PackArchive({{"SUMMER.KVN", "Mod Version = 2\n"}}));
    registry.ScanComponents();
    // Example counts once, although it has both a definition and a package. Winter is found in a
    // subfolder and Summer inside an archive.
    ASSERT_EQ(registry.GetComponents().size(), 3u);
    EXPECT_FALSE(registry.IsComponentMissingOrEmpty("Winter", "1"));
    EXPECT_FALSE(registry.IsComponentMissingOrEmpty("Summer", "2"));
    const InstalledComponent* mod = registry.FindComponent("EXAMPLE", "1.5");
    ASSERT_TRUE(mod);
    EXPECT_EQ(registry.FindComponent("Example", "1.5", mod->signature), mod);
    // A signature, when given, must match as well as name and version.
    EXPECT_EQ(registry.FindComponent("Example", "1.5", "other"), nullptr);
    EXPECT_FALSE(registry.IsComponentMissingOrEmpty("Example", "1.5"));
    EXPECT_TRUE(registry.IsComponentMissingOrEmpty("Example", "1.6"));
    EXPECT_EQ(registry.OpenComponentArchive("Example", "1.5", ""), 0);
    // Opening a component that is already open succeeds too.
    EXPECT_EQ(registry.OpenComponentArchive("Example", "1.5", ""), 0);
    EXPECT_NE(MasOpenFile("in.txt"), nullptr);
    EXPECT_EQ(registry.OpenComponentArchive("Example", "2", ""), -1);
    EXPECT_EQ(registry.OpenComponentArchive("", "", "none.mas"), -1);
}

}  // namespace
