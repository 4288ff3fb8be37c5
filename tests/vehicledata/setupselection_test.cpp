// Which setup a car gets, and where the player's setups lie.
#include "vehicledata/setup/setupselection.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "content/catalogue/trackcatalogue.h"
#include "foundation/text.h"
#include "game/commandline.h"
#include "game/components.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "support/examplecar.h"
#include "support/session.h"
#include "support/tempfolder.h"
#include "vehicledata/setup/setupfolders.h"
#include "vehicledata/upgrades/upgradelist.h"

namespace {

using G = GarageSetup;
using testing::ElementsAre;

class SetupSelectionTest : public testing::Test {
  protected:
    SetupSelectionTest() {
        setupSelection = {};
        EXPECT_TRUE(playerFile->CreateProfile("Ada"));
        profile = playerFile->GetProfileFolder();
        ExampleCar car;
        GarageDefinition = car.definition;
        PlayerGarageSetup = car.setup;
    }
    std::string WriteSetup(const std::string& path, int rearWing) const {
        folder.Write(path, FormatText("[REARWING]\nRWSetting=%d\n", rearWing));
        return path;
    }

    const TempFolder folder;
    const Components components;
    std::string profile;
};

TEST_F(SetupSelectionTest, FavouriteFollowsTheKindOfSession) {
    WriteSetup("qualify.svm", 1), WriteSetup("race.svm", 2);
    const char entry[] =
        "AutoLoadEntry\n{\n  Track=\"\"\n  Classes=\"%s\"\n  Session=%d // x\n  File=\"%s\"\n}\n\n";
    folder.Write(profile + "FavoriteAndFixedSetups.gal", FormatText(entry, "GT3 ", 10, "race.svm") +
                                                             FormatText(entry, "", 5, "qualify.svm") +
                                                             FormatText(entry, "Unknown ", 10, "race.svm"));
    const struct {
        int session;
        const char* file;
    } cases[] = {{1, "race.svm"}, {3, "qualify.svm"}, {8, "qualify.svm"}, {9, "race.svm"}, {10, "race.svm"}};
    const VehicleSlot& slot = dynMan->slots[0];
    for (const auto& c : cases) {
        game->SetRaceGridPlaces(c.session);
        EXPECT_EQ(FindFavoriteSetup(slot), c.file) << c.session;
    }

    ASSERT_TRUE(platform::RemoveFile("race.svm"));
    EXPECT_EQ(FindFavoriteSetup(slot), std::nullopt);
    EXPECT_EQ(FindFavoriteSetup(slot), "qualify.svm");
    EXPECT_FALSE(SetFavoriteSetup("new.svm", {}, false));
    EXPECT_TRUE(SetFavoriteSetup("new.svm", "Larkfield", false));
    LoadFavorites();
    ASSERT_EQ(setupSelection.favorites.size(), 2u);
    EXPECT_EQ(setupSelection.favorites[1].Track, "Larkfield");
    EXPECT_EQ(setupSelection.favorites[1].File, "new.svm");
}

TEST_F(SetupSelectionTest, AFavouriteThatDoesNotLoadIsNotNamedAsTheCurrentSetup) {
    ASSERT_TRUE(SetFavoriteSetup(WriteSetup("good.svm", 4)));
    G::SelectSetupFile(dynMan->slots[0], true, true);
    EXPECT_EQ(GetCurrentSetupDisplayName().text, "good");

    folder.Write("bad.svm", "[GENERAL]\nMass=1\n");
    ASSERT_TRUE(SetFavoriteSetup("bad.svm"));
    G::SelectSetupFile(dynMan->slots[0], true, true);
    EXPECT_EQ(GetCurrentSetupDisplayName().text, "<Factory Defaults>*") << "with the changes of before";
    EXPECT_EQ(PlayerGarageSetup.general[G::RW].chosen, 4);
}

TEST_F(SetupSelectionTest, EachProfileHasItsOwnFavourites) {
    const VehicleSlot& slot = dynMan->slots[0];
    ASSERT_TRUE(SetFavoriteSetup(WriteSetup("ada.svm", 1)));
    ASSERT_TRUE(playerFile->CreateProfile("Ben"));
    EXPECT_EQ(FindFavoriteSetup(slot), std::nullopt);
    ASSERT_TRUE(SetFavoriteSetup(WriteSetup("ben.svm", 2)));
    ASSERT_TRUE(playerFile->LoadFile(profile + "Ada.plr"));
    EXPECT_EQ(FindFavoriteSetup(slot), "ada.svm");
}

TEST_F(SetupSelectionTest, CommandLineNamesASetup) {
    const std::string settings = profile + "Settings\\";
    WriteSetup(settings + "my own.svm", 3);
    SetCommandLineText("+skipoptions +setup \"my own\" +x");
    EXPECT_EQ(FindFavoriteSetup(dynMan->slots[0]), settings + "my own.svm");
    SetCommandLineText("");
    EXPECT_EQ(FindFavoriteSetup(dynMan->slots[0]), std::nullopt);
}

TEST_F(SetupSelectionTest, ParcFermeLeavesOnlyTheFreeGroups) {
    const struct {
        int32_t free;
        int wheel, k;
        bool allowed;
    } cases[] = {
        {SetupSelection::everythingFree, 2, G::Camber, true},
        {SetupSelection::everythingFree, G::anyWheel, G::RW, true},
        {255, 2, G::Pressure, false},
        {255, G::anyWheel, G::RW, false},
        {1, G::anyWheel, G::SteerLock, true},
        {2, G::anyWheel, G::HandbrakePress, true},
        {1 | 2 | 8, G::anyWheel, G::Fuel, false},
        {4, G::anyWheel, G::Fuel, true},
        {8, G::anyWheel, G::Pitstop3, true},
        {16, G::anyWheel, G::RearTireCompound, true},
        {32, G::anyWheel, G::RearBrake, true},
        {64, G::anyWheel, G::FW, true},
        {128, G::anyWheel, G::EngineBoost, true},
        {0, G::anyWheel, G::SteerLock, false},
    };
    for (const auto& c : cases) {
        setupSelection.ImposedSetupFreeSettings = c.free;
        EXPECT_EQ(IsSettingFree(c.wheel, c.k), c.allowed) << c.free << " " << c.k;
    }
    EXPECT_EQ(GetCurrentSetupDisplayName().text, "<Fixed Setup>");
    playerFile->Current().parcFerme.SetClamped(1);
    EXPECT_EQ(GetCurrentSetupDisplayName().text, "<Parc Ferme>");
}

TEST_F(SetupSelectionTest, PlayerLoadsChangesAndSaves) {
    setupBrowser.OpenSettingsRoot();
    setupSelection.TempGarageFile = profile + "tempGarage.svm";
    const std::string file = WriteSetup(profile + "Settings\\Larkfield\\wet +~3A 2.svm", 4);
    EXPECT_EQ(GetCurrentSetupDisplayName().text, "<Factory Defaults>");
    ASSERT_TRUE(LoadSetupForSlot(nullptr, file, true, nullptr, true, PlayerGarageSetup));
    EXPECT_EQ(PlayerGarageSetup.general[G::RW].chosen, 4);
    EXPECT_EQ(folder.Read(setupSelection.TempGarageFile), folder.Read(file));
    EXPECT_FALSE(PlayerGarageSetup.estimates[1].empty());

    PlayerGarageSetup.SetValue(6, G::RW);
    EXPECT_EQ(GetCurrentSetupDisplayName().text, "Larkfield\\wet : 2*");
    EXPECT_TRUE(SaveTempGarageSetup());
    EXPECT_TRUE(PlayerGarageSetup.modified);
    ASSERT_TRUE(SavePlayerSetupAs(profile + "Settings\\dry.svm"));
    EXPECT_EQ(GetCurrentSetupDisplayName().text, "dry");
    DiscardPlayerSetupChanges();
    EXPECT_EQ(PlayerGarageSetup.general[G::RW].chosen, PlayerGarageSetup.general[G::RW].defaultChoice);
    ASSERT_TRUE(
        LoadSetupForSlot(nullptr, profile + "Settings\\dry.svm", false, nullptr, true, PlayerGarageSetup));
    EXPECT_EQ(PlayerGarageSetup.general[G::RW].chosen, 6);
    EXPECT_FALSE(LoadSetupForSlot(nullptr, "none.svm", true, nullptr, true, PlayerGarageSetup));
    EXPECT_EQ(PlayerGarageSetup.general[G::RW].chosen, 6);
}

TEST_F(SetupSelectionTest, TheGarageShowsWhatTheSeriesMakesOfTheSetupInANewSession) {
    constexpr int stockCarRules = 1, race = 10;
    setupSelection.TempGarageFile = profile + "tempGarage.svm";
    const GarageParameter& fuel = PlayerGarageSetup.general[G::Fuel];
    PlayerGarageSetup.Rules = stockCarRules;
    PlayerGarageSetup.SetValue(3, G::Fuel);
    ASSERT_EQ(fuel.chosen, 3) << "free on the test day";
    game->SetRaceGridPlaces(race);
    EXPECT_TRUE(SaveTempGarageSetup());
    EXPECT_EQ(fuel.chosen, fuel.choices - 1);
    DiscardPlayerSetupChanges();
    EXPECT_EQ(fuel.chosen, fuel.choices - 1);
    EXPECT_FALSE(PlayerGarageSetup.modified);
}

TEST_F(SetupSelectionTest, HostsSetupStandsAboveThePlayers) {
    std::array<uint8_t, 395> packed;
    GarageSetup wanted = PlayerGarageSetup;
    wanted.SetValue(9, G::RW);
    ASSERT_GT(wanted.Pack(packed), 0);
    const ImposedSetup imposed{packed, {}};
    ASSERT_TRUE(LoadSetupForSlot(nullptr, "none.svm", false, &imposed, true, PlayerGarageSetup));
    EXPECT_EQ(PlayerGarageSetup.general[G::RW].chosen, 9);
    const ImposedSetup broken{std::span(packed).first(25), {}};
    EXPECT_FALSE(LoadSetupForSlot(nullptr, "none.svm", false, &broken, true, PlayerGarageSetup));
    EXPECT_EQ(PlayerGarageSetup.general[G::RW].chosen, 9);
}

TEST_F(SetupSelectionTest, TracksBringTheirSetupsOnce) {
    TrackEntry track;
    track.path = folder.Path() + "Tracks\\larkfield gp", track.name = "S\xE3o LARKFIELD gp";
    WriteSetup("Tracks\\dry.svm", 1), WriteSetup("Tracks\\wet.SVM", 2);
    setupBrowser.OpenSettingsRoot();
    CreateTrackSettingsFolder(track, false);
    setupBrowser.Scan();
    EXPECT_THAT(setupBrowser.GetFolders(), ElementsAre("S\xE3o Larkfield Gp"));
    EXPECT_THAT(setupBrowser.GetFiles(), ElementsAre());
    EXPECT_FALSE(setupBrowser.EnterFolder(".."));
    ASSERT_TRUE(setupBrowser.EnterFolder("s\xE3o larkfield GP"));
    setupBrowser.Scan();
    EXPECT_THAT(setupBrowser.GetFiles(), ElementsAre("dry.svm", "wet.SVM"));

    WriteSetup(setupBrowser.GetPath() + "dry.svm", 7);  // the player has changed his copy
    const std::string own = folder.Read(setupBrowser.GetPath() + "dry.svm");
    CreateTrackSettingsFolder(track, true);
    EXPECT_EQ(folder.Read(setupBrowser.GetPath() + "dry.svm"), own);
    setupBrowser.GoUp();
    EXPECT_TRUE(setupBrowser.IsAtRoot());
    EXPECT_EQ(G::GetReceivedSetupsPath(), profile + "Settings\\Received");
}

TEST(FavouriteSetup, StaysWithACarThatIsUpgraded) {
    Session session;
    ASSERT_TRUE(session.Load());
    ASSERT_TRUE(playerFile->CreateProfile("Ada"));
    session.Write("mine.svm", "[REARWING]\nRWSetting=3\n");
    ASSERT_TRUE(SetFavoriteSetup("mine.svm"));
    VehicleSlot& slot = session.Slot();
    slot.upgrades->InstallLevel("Engine", 1);
    EXPECT_EQ(FindFavoriteSetup(slot), "mine.svm");

    session.Write("club.svm", "[REARWING]\nRWSetting=4\n");
    ASSERT_TRUE(SetFavoriteSetup("club.svm"));
    EXPECT_EQ(FindFavoriteSetup(slot), "club.svm");
    slot.upgrades->InstallLevel("Engine", 0);
    EXPECT_EQ(FindFavoriteSetup(slot), "mine.svm");
}

}  // namespace
