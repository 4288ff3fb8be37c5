/*
 * Drives the game's menus through GameMenus and checks how player profiles are made, switched,
 * saved and deleted. The two helpers go to a page and click its button; the tests then look at the
 * page reached, at the shared globals such as playerFile, career and menuState, and at the files
 * under the menus' folder. Unless a test gives its own command line, it starts with a profile
 * named Player in use. Adding a profile also switches to it, which several tests use to have the
 * previous one stored and read back later.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>

#include "content/career/career.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "screens/appoptions.h"
#include "screens/gamemessage.h"
#include "screens/garage/garagestate.h"
#include "screens/menustate.h"
#include "screens/profile/profileandcontrollerchoice.h"
#include "support/gamemenus.h"

namespace {

using testing::ElementsAre;

// Keeps the order of ListProfiles, and ElementsAre compares order as well as content, so the
// expected names have to stand as the listing sorts them.
std::vector<std::string> GetProfileNames() {
    std::vector<std::string> names;
    for (const ListedFile& file : ListProfiles()) names.push_back(file.name);
    return names;
}

// Puts the name straight into menuState instead of typing it. The click may be refused and end on
// another page, so a test that relies on success has to check the outcome itself.
void AddProfile(GameMenus& menus, std::string_view name) {
    menus.GoTo("NEW_PROFILE");
    menuState.newProfileName = name;
    menus.Click(APP_Button_AddProfile);
}

// Takes no name, because the profile in use is the one that goes.
void DeleteProfile(GameMenus& menus) {
    menus.GoTo("DELETE_PROFILE");
    menus.Click(APP_Button_DeleteProfile);
}

TEST(Profiles, TheFirstStartAsksForANameAndSoDoesDeletingTheLast) {
    GameMenus menus({.commandLine = ""});
    ASSERT_EQ(menus.Page(), "FIRST_PROFILE_PAGE");
    EXPECT_TRUE(menus.Find(APP_Unique_Button_AddProfile).IsDisabled());
    menus.Key(ScanCode::enter);  // too early: the name can still be typed
    menus.Type("Jo");
    // Escape empties the field but stays on the page: the name ends up as "J Doe", not "JoJ Doe".
    menus.Key(ScanCode::escape);
    menus.Type("J Doe");
    menus.Key(ScanCode::enter);
    EXPECT_EQ(menus.Page(), "KV2_MAIN");
    EXPECT_EQ(menus.Find(APP_TextValue_ProfileName).caption1, "J Doe");
    EXPECT_THAT(GetProfileNames(), ElementsAre("J Doe"));
    EXPECT_NE(playerFile->GetVehicleFilter(), "") << "it can race";
    EXPECT_NE(playerFile->vehicleFile.current, "");
    EXPECT_EQ(playerFile->mode[grandPrixMode].privatePractice, 1) << "as its rules say";

    // Set to the opposite of what is expected below, so that the check proves the deletion reset
    // it.
    menuState.ShowOnlyOwned = false;
    DeleteProfile(menus);
    EXPECT_EQ(menus.Page(), "FIRST_PROFILE_PAGE");
    EXPECT_TRUE(menuState.ShowOnlyOwned);
    EXPECT_FALSE(std::filesystem::exists(menus.folder / "Forgeyard/UserData/J Doe"));
    EXPECT_NE(menus.ReadTrace(), "") << "the other folders stay";
}

TEST(Profiles, TheMenuBuilderHasTheKeysOnThePageOfTheFirstNameToo) {
    GameMenus menus;
    BuilderSettings& builder = menus.Screens().builderSettings;
    menus.Key(TypedKey::ctrl | ScanCode::d);
    // The key toggles the builder. If neither press did anything, the last expectation would still
    // hold, so the first press has to be proven here.
    ASSERT_TRUE(builder.active);
    menus.GoTo("FIRST_PROFILE_PAGE");
    menus.Frame();  // the field for the name gets the keys
    menus.Key(TypedKey::ctrl | ScanCode::d);
    EXPECT_FALSE(builder.active);
    builder.developmentMode = false;  // or the end would ask whether to write the menus
}

TEST(Profiles, ANetworkGameOfTheCommandLineWaitsForTheFirstName) {
    // The host request is in place before the menus start, yet the name page still comes first;
    // the request decides only which page follows the name.
    GameMenus menus({.commandLine = "", .prepare = [](StartFolder&) {
                         netComm->anyPort = true;
                         netComm->ParseCommandLine("+host");
                     }});
    ASSERT_EQ(menus.Page(), "FIRST_PROFILE_PAGE");
    menus.Type("Ada");
    menus.Key(ScanCode::enter);
    EXPECT_TRUE(menus.WaitUntil([&] { return menus.Page() == "MULTIPLAYER_CREATEGAME"; }, 0.1f));
}

TEST(Profiles, ANameThatIsTakenOrReservedIsRefused) {
    GameMenus menus;
    AddProfile(menus, "a_PlAyErNaMeNeVeRuSeD");
    // A folder without a profile in it, only a foreign file. Its name counts as taken too, which
    // "notes" tries in other letter case.
    menus.Write("Forgeyard/UserData/Notes/mine.txt", "keep");
    // Names clash even when they differ only in case, in spaces around them or in a dot for an
    // underscore. "log" and "Replays" are refused although this test makes no such folders.
    for (const char* name : {"PLAYER", " Player ", "a.PlAyErNaMeNeVeRuSeD", "log", "Replays", "notes"}) {
        AddProfile(menus, name);
        EXPECT_EQ(menus.Page(), "PROFILE EXISTS PAGE") << name;
    }
    EXPECT_EQ(GetAppOptions()->GetStatusText(), "Profile already exists");
    EXPECT_THAT(GetProfileNames(), ElementsAre("a_PlAyErNaMeNeVeRuSeD", "Player"));
}

TEST(Profiles, ANewDriverSitsInTheCarThatTheModGives) {
    GameMenus menus({.prepare = [](StartFolder& folder) {
        constexpr std::string_view mod = "Forgeyard/KVN/example.kvn";
        // The setting goes in front of the mod's own text, so the rest of the mod stays as it was.
        folder.Write(mod, "StartingVehicle = wren_71\n" + folder.Read(mod));
    }});
    // Player gets a different car first, so the new driver's car cannot simply be the one left
    // over from him.
    playerFile->SetVehicle(GetVehicleEntry(FindVehicleIndex("wren_08.veh"))->file);
    AddProfile(menus, "Amy");
    EXPECT_THAT(playerFile->vehicleFile.current, testing::EndsWith("WREN_71.VEH"));
}

TEST(Profiles, OneThatAKilledProgramHasOnlyBegunCanBeMadeAgain) {
    GameMenus menus;
    // Leaves a folder with files of a profile but no Amy.plr. Unlike the Notes folder in the test
    // above, this one must not block the name.
    menus.Write("Forgeyard/UserData/Amy/Controller.ini", "[CONTROLS]");
    menus.Write("Forgeyard/UserData/Amy/Amy.TMP", "[ SESS");
    AddProfile(menus, "Amy");
    EXPECT_THAT(GetProfileNames(), ElementsAre("Amy", "Player"));
}

TEST(Profiles, ACareerWhoseSettingsWereRemovedGoesOnUnderItsName) {
    GameMenus menus;
    AddProfile(menus, "Amy");
    career.AddMoney(11);
    const int32_t money = career.Money;
    // Moves away from Amy, so that her money leaves memory and can later come only from her saved
    // career.
    AddProfile(menus, "zed");
    EXPECT_NE(career.Money, money);
    ASSERT_TRUE(std::filesystem::remove(menus.folder / "Forgeyard/UserData/Amy/Amy.plr"));
    AddProfile(menus, "Amy");
    EXPECT_EQ(playerFile->GetProfileName(), "Amy");
    EXPECT_EQ(career.Money, money);

    // Leaves Amy again before her settings are overwritten, so the next AddProfile has to deal
    // with the damaged file on disk.
    AddProfile(menus, "zoe");
    menus.Write("Forgeyard/UserData/Amy/Amy.plr", "");
    AddProfile(menus, "Amy");
    EXPECT_EQ(playerFile->GetProfileName(), "Amy");
    EXPECT_EQ(career.Money, money) << "also when they were damaged";
}

TEST(Profiles, WhoseSettingsCannotBeSavedIsToldAtTheEnd) {
    GameMenus menus;
    const std::filesystem::path file = menus.folder / "Forgeyard/UserData/Player/Player.plr";
    // A folder under the file's name makes writing fail even for root, whom file permissions would
    // not stop.
    ASSERT_TRUE(std::filesystem::remove(file) && std::filesystem::create_directory(file));
    testing::internal::CaptureStderr();
    CloseOptionsScreens();
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("cannot be written"));
}

TEST(Profiles, WhoHasSavedAFileInAnotherEncodingIsToldWhichOne) {
    GameMenus menus;
    // FF FE is the byte order mark of UTF-16 in little endian, as some editors write it.
    menus.Write("Forgeyard/UserData/Player/Controller.ini", "\xFF\xFE[");
    testing::internal::CaptureStderr();
    CloseOptionsScreens();
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("Controller.ini cannot be read"));
}

TEST(Profiles, WhoMakesRoomOnTheFullDiskAtTheEndLosesNothing) {
    GameMenus menus;
    career.AddMoney(11);
    // Static, because a signal handler has to be a lambda without captures and could not reach a
    // local variable otherwise.
    static rlimit ample;
    getrlimit(RLIMIT_FSIZE, &ample);
    // Only the soft limit drops to 10000 bytes. The hard limit stays, so the handler may raise the
    // soft one again without special rights.
    const rlimit lessThanAProfile{10000, ample.rlim_max};
    // The limit goes as soon as a file did not fit.
    std::signal(SIGXFSZ, [](int) { setrlimit(RLIMIT_FSIZE, &ample); });
    // Has to follow the handler, since SIGXFSZ ends the process by default. With the handler, the
    // write that goes too far just fails, the limit is lifted, and the second attempt finds room.
    setrlimit(RLIMIT_FSIZE, &lessThanAProfile);
    testing::internal::CaptureStderr();
    CloseOptionsScreens();
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("tried once more"));
    EXPECT_THAT(menus.Read("Forgeyard/UserData/Player/example.cch"),
                testing::HasSubstr("Money=" + std::to_string(career.Money)));
}

TEST(Profiles, DeletingOneOfAReservedNameKeepsTheFolder) {
    // The command line can still start a profile under a name that the page for new profiles
    // refuses.
    GameMenus menus({.commandLine = "+profile Replays"});
    // Not part of the profile, so it must outlive the deletion, whereas an ordinary profile's
    // folder goes as a whole.
    menus.Write("Forgeyard/UserData/Replays/best.Vcr", "laps");
    DeleteProfile(menus);
    EXPECT_THAT(GetProfileNames(), ElementsAre());
    EXPECT_EQ(menus.Read("Forgeyard/UserData/Replays/best.Vcr"), "laps");
}

TEST(Profiles, TheSpinBoxSavesOneAndLoadsTheNextWithItsTrack) {
    GameMenus menus;
    AddProfile(menus, "zed");
    AddProfile(menus, "Amy");
    const TrackEntry* usual = GetCurrentTrackEntry();
    // The comparison serves as an index: if the usual track is entry 0 it gives 1, otherwise 0, so
    // the other track always differs. This needs at least two tracks.
    const std::string usualName = usual->name, otherName = GetTrackEntry(usual == GetTrackEntry(0))->name;
    SelectTrackByName(otherName);
    // Records the chosen track in Amy's settings, so that it is saved with her when the box moves
    // on.
    SetCurrentTrackFiles(*playerFile);
    menus.Write("Forgeyard/UserData/Broken/Broken.PLR", "no settings");
    menus.GoTo("PROFILE");
    const auto& box = menus.Find<Options_FileSelectBox>(APP_DropDownSpinbox_PlayerProfile);
    const auto& helmet = menus.Find<Options_SpinBox>(APP_SpinBox_Profile_Helmet);
    const std::string usualHelmet = playerFile->helmet;
    menus.Spin(APP_SpinBox_Profile_Helmet);
    EXPECT_NE(helmet.GetText(), usualHelmet);
    garageState.comparedCar = GarageDefinition.fileName = "wren.hdv";

    // The names sort as Amy, Broken, Player, zed, so one step back from Amy wraps round to zed and
    // the next step forward returns to her.
    menus.Spin(APP_DropDownSpinbox_PlayerProfile, -1);
    EXPECT_EQ(box.GetText(), "zed");
    EXPECT_FALSE(garageState.IsComparing()) << "with what Amy has loaded";
    EXPECT_EQ(helmet.GetText(), usualHelmet);
    EXPECT_EQ(GetCurrentTrackEntry()->name, usualName);
    menus.Spin(APP_DropDownSpinbox_PlayerProfile);
    EXPECT_EQ(playerFile->GetProfileName(), "Amy");
    EXPECT_EQ(GetCurrentTrackEntry()->name, otherName);

    menus.Spin(APP_DropDownSpinbox_PlayerProfile);
    EXPECT_EQ(GetGameMessage(), "The profile cannot be read: Broken");
    EXPECT_EQ(box.GetText(), "Amy");
    // After the failure the box is back on Amy, yet one step now reaches Player: the unreadable
    // profile is passed over.
    menus.Spin(APP_DropDownSpinbox_PlayerProfile);
    EXPECT_EQ(box.GetText(), "Player");
}

TEST(Profiles, TheControllerSelectNamesTheFirstFileAndOpensItsFriend) {
    GameMenus menus(
        {.script = PageOf(Gizmo("APP_DropDownSpinbox_ControllerFile", "NAME=BOX ; FRIENDGIZMO=LIST") +
                          Gizmo("Generic_SelectBox", "NAME=LIST", {100, 200})),
         .prepare = [](StartFolder& folder) {
             // Written in reverse, so "0 pad" does not come first merely because it was made
             // first.
             for (const std::string name : {"zz wheel", "0 pad"})
                 folder.Write("Forgeyard/UserData/Controller/" + name + ".ini", "");
         }});
    auto& box = menus.Find<Options_FileSelectBox>("BOX");
    EXPECT_EQ(box.GetText(), "0 pad");
    box.Step(false);
    EXPECT_EQ(menuState.controllerFileName, "zz wheel");

    EXPECT_FALSE(menus.Find("LIST").IsVisible());
    menus.Click("BOX");
    // A click on the open list leaves it open; only the later click beside both gizmos closes it.
    menus.Click("LIST");
    EXPECT_TRUE(menus.Find("LIST").IsVisible());
    menus.Click(MenuPoint{900, 600});
    EXPECT_FALSE(menus.Find("LIST").IsVisible());
}

}  // namespace
