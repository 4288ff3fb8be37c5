#include "game/settings/config.h"

#include <gmock/gmock.h>

#include "foundation/folderregistry.h"
#include "game/commandline.h"
#include "support/dataroot.h"

namespace {

using testing::HasSubstr;
constexpr char file[] = "Forgeyard/UserData/Config.ini";

TEST(CommandLine, FindsOptionsAndTheirValues) {
    const std::string longText(300, 'x');
    const struct {
        std::string line, option;
        std::optional<std::string> value;
    } cases[] = {
        {"+path=C:\\Race +multiple", "+path=", "C:\\Race"},
        {"+profile \"John Doe\" +nosound", "+profile", "John Doe"},
        {"a+kvn=  club.kvn", "+kvn=", "club.kvn"},
        {"+page=\"no end", "+page=", "no end"},
        {"+multiple", "+multiple", ""},
        {"+PATH=x", "+path=", std::nullopt},
        {"+page=" + longText, "+page=", longText.substr(0, 255)},
    };
    for (const auto& c : cases) EXPECT_EQ(FindOptionValue(c.line, c.option), c.value) << c.line;
}

TEST(Config, IsWrittenWithDefaultsAndReadBack) {
    const DataRoot root;
    const std::string defaults = root.Read(file);
    EXPECT_THAT(defaults, HasSubstr("[COMPONENTS]"));
    EXPECT_THAT(defaults, HasSubstr("CustomVidRes=1280 960"));

    config->FSAA = 4;
    config->CustomVidRes = {800, 600};
    config->Mode = Config::Replay;
    config->LaunchTime = 12.5f;
    config->WindowedMode = false;
    config->VideoGUID = "{1-2=3}";
    FolderRegistry::Get().SetSetting(Folder::vehicles, "Garage\\Cars");
    FolderRegistry::Get().replaySubFolder = "Kept\\";
    ASSERT_TRUE(config->Write());
    FolderRegistry::Get().SetSetting(Folder::vehicles, "Elsewhere");
    FolderRegistry::Get().replaySubFolder.clear();
    Config read;
    read.ParseCommandLine("");
    EXPECT_EQ(read.GetMultisampleFlags(), 2u);
    EXPECT_EQ(read.CustomVidRes.width, 800);
    EXPECT_EQ(read.CustomVidRes.height, 600);
    EXPECT_EQ(read.Mode, Config::Replay);
    EXPECT_EQ(read.LaunchTime, 12.5f);
    EXPECT_FALSE(read.WindowedMode);
    EXPECT_EQ(read.VideoGUID, "{1-2=3}");
    EXPECT_THAT(MakePath(Folder::vehicles), testing::EndsWith("Garage\\Cars\\"));
    EXPECT_EQ(FolderRegistry::Get().replaySubFolder, "Kept\\");
    read.ParseCommandLine("+dedicated");
    EXPECT_TRUE(read.WindowedMode);
}

TEST(Config, KeepsDefaultsForWhatItCannotRead) {
    const DataRoot root;
    root.Write(file,
               "//[[gT1.002]]\nFSAA=8\n[COMPONENTS]\nVSync=often\nVideoMode=99999999999\nMinimumVidRes=800\n"
               "MaximumVidRes=-1 5\nNewerKey=1\nrubbish\n  videodriver = 2 \n[AUTOLAUNCH]\nMode=Party\n[");
    Config read;
    read.ParseCommandLine("");
    const Config fresh;
    EXPECT_EQ(read.FSAA, fresh.FSAA);  // the file has it outside of any section
    EXPECT_EQ(read.VSync, fresh.VSync);
    EXPECT_EQ(read.VideoMode, fresh.VideoMode);
    EXPECT_EQ(read.MaximumVidRes.width, fresh.MaximumVidRes.width);
    EXPECT_EQ(read.Mode, Config::Off);
    EXPECT_EQ(read.VideoDriver, 2);
    const std::string trace = root.ReadTrace();
    EXPECT_THAT(trace, HasSubstr("Config.ini, line 4: cannot read \"VSync=often\""));
    EXPECT_THAT(trace, HasSubstr("line 9: cannot read \"rubbish\""));
    EXPECT_THAT(trace, testing::Not(HasSubstr("NewerKey")));

    const std::string vehicles = MakePath(Folder::vehicles);
    root.Write(file, "[INSTALL]\nVehiclesDir=Forgeyard\\Vehi" + std::string(9, '\0'));
    read.ParseCommandLine("");
    EXPECT_EQ(MakePath(Folder::vehicles), vehicles) << "a crash has torn the line";

    const std::string damaged{'\x1f', '\x8b', '\b', '\0'};  // the beginning of a compressed text
    root.Write(file, damaged);
    read.ParseCommandLine("");
    EXPECT_THAT(root.ReadTrace(), HasSubstr("Cannot read"));
    EXPECT_EQ(root.Read(file), damaged) << "what cannot be read is not to be replaced";
}

}  // namespace
