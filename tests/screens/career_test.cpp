// The monitor, seasons and upgrades, worked through the example's menus.
#include "content/career/career.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "content/career/seasonoffers.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/folderregistry.h"
#include "game/settings/plrfile.h"
#include "input/controller.h"
#include "platform/system.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "screens/gamemessage.h"
#include "screens/menustate.h"
#include "screens/mods/modstatistics.h"
#include "screens/session/sessiontexts.h"
#include "screens/session/standingscolumns.h"
#include "screens/session/standingslist.h"
#include "screens/upgrades/upgradechoices.h"
#include "screens/upgrades/upgradetree.h"
#include "support/gamemenus.h"
#include "support/plainseries.h"
#include "support/session.h"
#include "ui/menucommands.h"
#include "ui/options.h"
#include "ui/script/scriptwriter.h"
#include "ui/widgets/scrollingselect.h"
#include "vehicle/vehicle.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

using List = Options_ScrollingSelect;

std::vector<std::string> GetRows(const GameMenus& menus, WidgetType type) {
    const List& list = menus.Find<List>(type);
    std::vector<std::string> rows;
    for (int i = 0; i < list.GetItemCount(); ++i) rows.emplace_back(list.GetItemText(i));
    return rows;
}

MenuPoint OnRow(const GameMenus& menus, WidgetType type, int row) {
    const List& list = menus.Find<List>(type);
    return {list.left + 40, list.GetRowTop(row) + 6};
}

MenuPoint OnItem(const Options_ScrollBox& box, int index) {
    return {box.GetItem(index)->x + 60, box.GetItem(index)->y + 10};
}

VehicleSlot& InPlace(int place) {
    for (VehicleSlot& slot : field::Slots())
        if (slot.scoring->place == place) return slot;
    throw std::runtime_error("nobody is in that place");
}

CareerVehicle& Own() { return *career.FindVehicle(playerFile->vehicleFile.current); }

// The program ends and is started again with what the player's folder holds.
void Restart(std::optional<GameMenus>& menus) {
    std::map<std::string, std::string> files;
    for (const std::string name : {"Player.plr", "example.cch"})
        files[name] = menus->Read("Forgeyard/UserData/Player/" + name);
    menus.reset();
    career.Reset();
    menus.emplace(MenusStart{.prepare = [&](StartFolder& folder) {
        for (const auto& [name, text] : files) folder.Write("Forgeyard/UserData/Player/" + name, text);
    }});
}

void EnterWrenCup(GameMenus& menus) {
    const std::string usualCar = playerFile->vehicleFile;
    menus.Click("Career");
    EXPECT_THAT(GetRows(menus, App_Selbox_SeasonList),
                ElementsAre("Wren Cup\tAvailable\tEntry Fee: 500", "Wren Masters\tLocked"));
    menus.Click(OnRow(menus, App_Selbox_SeasonList, 1));
    EXPECT_TRUE(menus.Find("New season").IsDisabled());
    menus.Click(OnRow(menus, App_Selbox_SeasonList, 0));
    EXPECT_TRUE(menus.Find("Continue").IsDisabled());
    menus.Click("New season");
    const auto& cars = menus.Find<Options_ScrollingSelect>(App_Selbox_SeasonVehicleList);
    EXPECT_EQ(cars.GetSelectedText(), FindVehicleEntry(usualCar)->description);
    menus.Click(OnRow(menus, App_Selbox_SeasonVehicleList, 2));
    menus.Click("Next");
    menus.Click("Back");
    EXPECT_EQ(cars.GetSelectedIndex(), 2);
    playerFile->mode[championshipMode].opponents.SetClamped(0);
    playerFile->mode[championshipMode].numQualSessions.SetClamped(1);
    playerFile->mode[championshipMode].failureRate.SetClamped(3);
    menus.Click("Next");
    menus.Spin(APP_SpinBox_CH_NumOpponents);
    menus.Click("Enter season");
}

TEST(CareerMenus, ASeasonIsSimulatedToItsEndOverRestartsOfTheProgram) {
    std::optional<GameMenus> menus(std::in_place);
    const std::string usualCar = playerFile->vehicleFile;
    EnterWrenCup(*menus);
    EXPECT_EQ(menus->Find(APP_TextValue_SeasonStatus).caption1, "Not Started");
    EXPECT_EQ(playerFile->vehicleFile.current, usualCar);
    EXPECT_NE(career.GetCurrentSeason()->player.VehFile, usualCar);
    ASSERT_EQ(career.GetCurrentSeason()->CountActiveOpponents(), 3) << "one more than the least";
    ASSERT_TRUE(playerFile->Save());

    std::map<std::string, float> points{{"Player", 0}};  // the player gives up on the grid
    for (const std::string track : {"Larkfield", "Rookmoor"}) {
        Restart(menus);
        menus->Click("Career");
        menus->Click("Current season");
        menus->Click("Go to track");
        ASSERT_EQ(menus->Page(), "MONITORPAGE");
        EXPECT_EQ(GetCurrentTrackEntry()->name, track);
        for (const char* next : {"QUALIFYING", "RACE"}) {
            menus->Wait(0.1f);
            menus->Click("Next session");
            menus->Wait(0.1f);
            EXPECT_THAT(menus->Find(APP_TextValue_CurrentSession).caption1, StartsWith(next));
        }
        EXPECT_TRUE(menus->Find("Next session").IsDisabled());
        EXPECT_TRUE(menus->Find("Skip to the end").IsDisabled());
        points[InPlace(1).GetDriverName()] += 1;
        menus->Click("Drive");
        menus->Wait(0.1f);
        EXPECT_FALSE(dynMan->GetPlayerSlot()->vehicle->IsInGarage());
        menus->LeaveDriving();
        menus->Wait(0.1f);
        menus->Click("Skip to the end");
        EXPECT_TRUE(menus->Find("Drive").IsDisabled());
        for (int place = 0; const float worth : {10, 8, 6}) {
            const VehicleSlot& slot = InPlace(place + 1);
            EXPECT_THAT(GetRows(*menus, APP_Unique_SelBox_RaceGrid).at(size_t(place++)),
                        HasSubstr(slot.GetDriverName()));
            points[slot.GetDriverName()] += worth;
        }
        menus->Click("Results");
        menus->Click("End weekend");
        menus->Wait(0.1f);
        ASSERT_EQ(menus->Page(), "CH_POSTRACEDRIVERSTANDINGS");
        EXPECT_EQ(menus->Find(APP_TextValue_SeasonStatus).caption1,
                  track == "Larkfield" ? "1 / 2 Races Completed" : "Finished");
    }

    Restart(menus);
    menus->Click("Career");
    menus->Click("Current season");
    EXPECT_TRUE(menus->Find("Go to track").IsDisabled());
    std::map<std::string, float> shown;
    for (float above = 100;
         const std::string& row : GetRows(*menus, APP_Unique_Selbox_CH_PreraceDriverStandings)) {
        const float own = shown[row.substr(0, row.find('\t'))] = std::stof(row.substr(row.rfind('\t')));
        EXPECT_GE(std::exchange(above, own), own);
    }
    EXPECT_EQ(shown, points);
    menus->GoTo("RECORDS");
    EXPECT_THAT(GetRows(*menus, APP_Unique_SelBox_DisplayCareerStats), testing::Contains("Starts:\t2"));
}

// The AI drives up to the last metres. After the flag the game comes back to the monitor by itself.
void DriveToTheFlag(GameMenus& menus) {
    menus.Click("Drive");
    ASSERT_TRUE(menus.WaitUntil([] { return !options->monitorMode; }, 1));
    VehicleSlot& player = *dynMan->GetPlayerSlot();
    ASSERT_EQ(player.GetControlMode(), localPhysics)
        << "the cool-down lap of a race is the AI's, but no more";
    player.ToggleAIControl();
    const VehicleScoring& score = *player.scoring;
    ASSERT_TRUE(menus.WaitUntil(
        [&] { return score.lapRecords[0].sector2 > 0 && score.lapDistance > field::LapLength() - 60; }, 200));
    player.ToggleAIControl();
    ASSERT_TRUE(menus.WaitUntil([] { return options->monitorMode; }, 60));
    menus.Wait(0.1f);
    EXPECT_EQ(player.scoring->finishStatus, finishedVehicle);
}

TEST(CareerMenus, AWeekendOfTwoRacesIsDriven) {
    GameMenus menus;
    EnterWrenCup(menus);
    constexpr int32_t byLaps = 1;
    GameModeSettings& settings = playerFile->mode[championshipMode];
    settings.numQualSessions.SetClamped(0);
    settings.numRaceSessions.SetClamped(2);
    settings.raceFinishCriteria.SetClamped(byLaps);
    settings.raceLaps.SetClamped(1);
    menus.Click("Go to track");
    const float lapLength = field::LapLength();
    std::map<std::string, float> points;
    for (const char* race : {"RACE 1", "RACE 2"}) {
        menus.Wait(0.1f);
        menus.Click("Next session");
        menus.Wait(0.1f);
        ASSERT_EQ(menus.Find(APP_TextValue_CurrentSession).caption1, race);
        ASSERT_NO_FATAL_FAILURE(DriveToTheFlag(menus));
        if (!steward->AllVehiclesFinished()) menus.Click("Skip to the end");
        for (int place = 0; const float worth : {10, 8, 6, 5})
            points[InPlace(++place).GetDriverName()] += worth;
    }
    menus.Click("Results");
    menus.Click("End weekend");
    menus.Wait(0.1f);
    EXPECT_EQ(menus.Find(APP_TextValue_SeasonStatus).caption1, "1 / 2 Races Completed");
    for (const SeasonDriverRecord* driver : career.GetCurrentSeason()->GetDrivers())
        EXPECT_EQ(driver->SeasonPoints, points[driver->Name]) << driver->Name;
    EXPECT_EQ(career.TotalPointsScored, points["Player"]);
    EXPECT_EQ(career.TotalLaps, 2);
    EXPECT_GT(career.trackStats.at(0).classes.at(0).bestRaceLap, 0);
    EXPECT_GT(career.Money, 5000 - 500 + 2 * 0.15 * lapLength) << "two laps, and a little for the places";

    menus.Click("Continue");
    ASSERT_TRUE(platform::RenameFile(MakePath(Folder::mods, "example.kvn"), MakePath(Folder::mods, "gone")));
    menus.Click("Go to track");
    EXPECT_FALSE(menus.IsInSession());
}

TEST(CareerMenus, AWeekendBesideASeasonKeepsToTheRulesOfTheMod) {
    GameMenus menus;
    EnterWrenCup(menus);
    EXPECT_EQ(GetSeasonNumber("Max Opponents", 0), 19);
    RunCode("Set Gamemode Grandprix");
    menus.GoTo("SELECTCIRCUITPAGE");
    EXPECT_EQ(GetSeasonNumber("Max Opponents", 0), 103);

    const std::string file = "Forgeyard/KVN/example.kvn";
    std::string updated = menus.Read(file);
    menus.Write(file, updated.replace(updated.find("1.0"), 3, "1.1"));
    RunCode("Set Gamemode Championship");
    menus.GoTo("CH_RESUME");
    EXPECT_EQ(GetSeasonNumber("Max Opponents", 0), 19);
}

TEST(CareerMenus, ASeriesWithoutOptionalKeysHasItsWeekendAndItsSeason) {
    GameMenus menus({.commandLine = "+profile Player +kvn=plain.kvn", .prepare = AddPlainSeries});
    ASSERT_EQ(FolderRegistry::Get().modName, "plain");
    menus.Frame();
    EXPECT_EQ(menus.Find(APP_TextValue_CurrentKVN).caption1, "plain") << "it has no other name";
    playerFile->mode[grandPrixMode].opponents.SetClamped(5);
    menus.GoTo("TRACK_EVENTS");
    const std::vector<std::string> rows = GetRows(menus, APP_Selbox_TrackList);
    const auto second = std::ranges::find(rows, "Grand Prix") - rows.begin() + 1;
    menus.Click(OnRow(menus, APP_Selbox_TrackList, int(second)));
    menus.GoTo("KV2_MAIN");
    menus.StartSession();
    EXPECT_EQ(GetCurrentTrackEntry()->name, "PlainTwo");
    EXPECT_EQ(GetTrackName(), "PlainTwo");
    EXPECT_EQ(dynMan->GetActiveCount(), 6);
    for (const VehicleSlot& slot : field::Slots()) EXPECT_NE(slot.GetDriverName(), "");
    menus.Drive();
    menus.Wait(1);
    menus.LeaveDriving();
    menus.LeaveSession();
    menus.Wait(0.1f);

    menus.Click("Career");
    menus.Click(OnRow(menus, App_Selbox_SeasonList, 0));
    for (const char* button : {"New season", "Next", "Enter season"}) menus.Click(button);
    for (const char* track : {"PlainTwo", "PlainOne"}) {
        menus.Click("Go to track");
        ASSERT_TRUE(menus.WaitUntil([&] { return menus.IsInSession(); }, 1));
        EXPECT_EQ(GetCurrentTrackEntry()->name, track);
        EXPECT_GT(dynMan->GetActiveCount(), 2);
        while (!game->IsRaceSession()) {
            menus.Wait(0.1f);
            menus.Click("Next session");
            menus.Wait(0.1f);
        }
        menus.GoTo("RESULTS");
        menus.Frame();
        EXPECT_TRUE(menus.Find("End weekend").IsDisabled()) << "he has yet to race";
        menus.GoTo("MONITORPAGE");
        menus.Drive();
        menus.LeaveDriving();
        for (const char* button : {"Skip to the end", "Results", "End weekend", "Continue"}) {
            menus.Click(button);
            menus.Wait(0.1f);
        }
    }
    EXPECT_EQ(menus.Find(APP_TextValue_SeasonStatus).caption1, "Finished");
    EXPECT_THAT(GetRows(menus, APP_Unique_Selbox_CH_PreraceDriverStandings).back(), StartsWith("Player\t"))
        << "without a table of points the finishes decide";
    EXPECT_EQ(career.TotalChampionships, 0);
    EXPECT_EQ(career.Money, 0) << "he has beaten nobody";
}

TEST(CareerMenus, AProgramThatIsClosedOnAPageLeavesThatPage) {
    GameMenus menus;
    const std::string own = playerFile->vehicleFile;
    menus.Click("Career");
    menus.Click(OnRow(menus, App_Selbox_SeasonList, 0));
    menus.Click("New season");
    menus.Click(OnRow(menus, App_Selbox_SeasonVehicleList, 2));
    ASSERT_NE(playerFile->vehicleFile.current, own);
    CloseOptionsScreens();
    EXPECT_EQ(playerFile->vehicleFile.current, own);
}

TEST(CareerMenus, RulesOfASeasonThatIsNotEnteredLeaveTheOthersAlone) {
    GameMenus menus;
    EnterWrenCup(menus);
    const int laps = playerFile->mode[championshipMode].raceLaps;
    menus.Click("Career");
    menus.Click(OnRow(menus, App_Selbox_SeasonList, 0));
    for (const char* button : {"New season", "Start again", "Next"}) menus.Click(button);
    menus.Spin(APP_SpinBox_GameOpt_CH_RaceLaps, 3);
    EXPECT_EQ(playerFile->mode[championshipMode].raceLaps, laps + 3);
    menus.Click("Back");
    EXPECT_EQ(playerFile->mode[championshipMode].raceLaps, laps);
}

TEST(CareerMenus, LookingAtASeasonLeavesTheNextRaceAsItWas) {
    GameMenus menus;
    EnterWrenCup(menus);
    menus.Click("Home");
    menus.GoTo("TRACK_EVENTS");
    menus.Click(OnRow(menus, APP_Selbox_TrackList, 1));
    ASSERT_EQ(playerFile->sceneDescription.current, "Rookmoor");
    menus.Click("Career");
    menus.Click("Current season");
    EXPECT_EQ(GetCurrentTrackEntry()->name, "Larkfield");
    EXPECT_TRUE(playerFile->Save());
    EXPECT_THAT(menus.Read("Forgeyard/UserData/Player/Player.plr"),
                HasSubstr("Scene Description=\"Rookmoor\""));
    menus.Click("Home");
    EXPECT_EQ(playerFile->sceneDescription.current, "Rookmoor");
    EXPECT_EQ(GetCurrentTrackEntry()->name, "Rookmoor");
}

TEST(CareerMenus, AReplayOfAnotherSeriesLeavesTheChosenOpponentsInTheProfile) {
    GameMenus menus({.prepare = AddPlainSeries});
    playerFile->mode[grandPrixMode].allowedVehicles.Set("WREN !NO_AI");
    playerFile->SetGameMode(replayMode);  // as when a replay is opened
    ASSERT_TRUE(game->LoadMod("plain"));
    ASSERT_TRUE(playerFile->Save());
    EXPECT_THAT(menus.Read("Forgeyard/UserData/Player/Player.plr"),
                HasSubstr("GPRIX Allowed Vehicles=\"WREN !NO_AI\""));
    menus.GoTo("KV2_MAIN");
    playerFile->SetGameMode(grandPrixMode);
    EXPECT_EQ(playerFile->mode[grandPrixMode].allowedVehicles.current, "WREN !NO_AI");
}

TEST(CareerMenus, ABegunSeasonIsNotLostWithoutAQuestion) {
    GameMenus menus({.prepare = [](StartFolder& folder) {
        constexpr std::string_view car = "Forgeyard/Vehicles/Wren/wren_72.veh";  // the car of the season
        folder.Write(car, folder.Read(car) + "\nBaseVehiclePrice=2000\n");
    }});
    EnterWrenCup(menus);
    menus.Click("Seasons");
    menus.Click(OnRow(menus, App_Selbox_SeasonList, 0));
    const int32_t money = std::exchange(career.Money, 499);
    menus.Click("New season");
    EXPECT_EQ(menus.Page(), "CAREER_PAGE_ONE") << "he cannot pay for it again";
    career.Money = money;
    menus.Click("New season");
    EXPECT_EQ(menus.Page(), "CAREER_OVERWRITE_SEASON_WARNING");
    menus.Click("Cancel");

    menus.Click("Upgrades");
    menus.Click("Sell car");
    menus.Click("Sell");
    EXPECT_EQ(career.seasons.size(), 1u);
    menus.Click("Sell anyway");
    EXPECT_TRUE(career.seasons.empty());
    EXPECT_EQ(career.Money, 5000 - 500 + 1560);
    menus.Click("Buy car");
    EXPECT_TRUE(menus.Find("Buy car").IsDisabled());
}

TEST(CareerMenus, AnUpgradeIsBoughtCountedAndRacedWith) {
    // The tree and its buttons have to be on one page, because the test reads the tree while it uses them.
    std::optional<GameMenus> menus(std::in_place, MenusStart{.division = PageDivision::asWritten});
    menus->GoTo("UPGRADES");
    const auto& tree = menus->Find<Options_UpgradeTreeScrollBox>(APP_Selbox_UpgradeTreeList);
    const auto text = [&](int row) { return tree.GetItem<Options_MenuItemText>(row)->text; };
    constexpr int clubPackage = 2, worksEngine = 7, brakes = 8, racingBrakes = 10;
    menus->Click(OnItem(tree, clubPackage));
    EXPECT_EQ(menuState.SelectedUpgradePrice, 9500);
    menus->Click(OnItem(tree, worksEngine));
    EXPECT_EQ(menuState.SelectedUpgradePrerequisite, "Club");
    EXPECT_TRUE(menus->Find("Buy").IsDisabled());

    menus->Click(OnItem(tree, racingBrakes));
    EXPECT_EQ(text(racingBrakes), "Racing *");
    menus->Click("Buy");
    EXPECT_EQ(text(racingBrakes), "Racing (installed) *");
    EXPECT_EQ(text(brakes), "Brakes\t\xF3\xF7");
    EXPECT_EQ(GetGameMessage(), "Credits spent: 3,500");
    menus->Wait(1.5f);
    EXPECT_THAT(menus->Find(APP_TextValue_CareerCredits).caption1, StartsWith("3,"));
    menus->Wait(2.2f);
    EXPECT_EQ(menus->Find(APP_TextValue_CareerCredits).caption1, "1,500");
    menus->GoTo("RESULTS");
    career.AddMoney(-200);
    menus->Wait(0.5f);
    menus->GoTo("UPGRADES");  // while the sum on show still counts down
    career.AddMoney(300);
    menus->Wait(0.1f);
    EXPECT_EQ(GetGameMessage(), "Credits earned: 300");
    career.AddMoney(-100);

    ASSERT_TRUE(playerFile->Save());
    Restart(menus);
    playerFile->mode[grandPrixMode].opponents.SetClamped(0);
    menus->StartSession();
    EXPECT_EQ(dynMan->GetPlayerSlot()->upgrades->GetLevel("Brakes"), 1);
    EXPECT_EQ(Own().upgrades.GetLevel("Engine"), 0) << "it was only looked at";
}

TEST(CareerMenus, APartIsBoughtOnAnotherPageThanItWasSelectedOn) {
    GameMenus menus({.division = PageDivision::halves});
    menus.GoTo("UPGRADES");
    const auto& tree = menus.Find<Options_UpgradeTreeScrollBox>(APP_Selbox_UpgradeTreeList);
    constexpr int racingBrakes = 10;
    menus.Click(OnItem(tree, racingBrakes));
    const Options_BaseGizmo& buy = menus.Find("Buy");
    const std::string car = playerFile->vehicleFile;
    for (const auto& vehicle : career.vehicles) {
        playerFile->SetVehicle(vehicle->File);
        menus.Frame();
        EXPECT_EQ(buy.IsDisabled(), vehicle->File != car) << "it was selected for " << car;
    }
    playerFile->SetVehicle(car);
    menus.Click("Buy");
    EXPECT_EQ(Own().upgrades.GetLevel("Brakes"), 1);
}

TEST(CareerMenus, WhatTheCareersPagesSellGoesOnTheCarOfItsSeason) {
    std::optional<GameMenus> menus(std::in_place);
    const std::string usualCar = playerFile->vehicleFile;
    const auto buyRacingBrakes = [&] {
        const auto& tree = menus->Find<Options_UpgradeTreeScrollBox>(APP_Selbox_UpgradeTreeList);
        constexpr int racingBrakes = 10;
        menus->Click(OnItem(tree, racingBrakes));
        menus->Click("Buy");
    };
    const auto brakesOf = [](const std::string& car) {
        return career.FindVehicle(car)->upgrades.GetLevel("Brakes");
    };
    EnterWrenCup(*menus);
    const std::string seasonsCar = career.GetCurrentSeason()->player.VehFile;
    menus->Click("Upgrades");
    menus->Frame();
    EXPECT_EQ(menus->Find(APP_TextValue_CarClass).caption1, FindVehicleEntry(seasonsCar)->description);
    buyRacingBrakes();
    EXPECT_EQ(std::pair(brakesOf(seasonsCar), brakesOf(usualCar)), std::pair(1, 0));
    career.FindVehicle(seasonsCar)->FFBSteeringTorqueMult = 2;
    menus->Click("Seasons");
    menus->Click("Upgrades");
    EXPECT_EQ(controller->steeringTorquePerVehicleMult, 2);

    menus->Click("Race");
    EXPECT_EQ(playerFile->vehicleFile.current, usualCar);
    EXPECT_EQ(controller->steeringTorquePerVehicleMult, 1);
    menus->Click("Upgrades");
    career.Money = 5000;
    buyRacingBrakes();
    EXPECT_EQ(brakesOf(usualCar), 1);

    menus->Click("Career");
    menus->Click("Upgrades");
    ASSERT_TRUE(playerFile->Save());
    EXPECT_EQ(career.SinglePlayerVehicle, usualCar);
    Restart(menus);
    EXPECT_EQ(playerFile->vehicleFile.current, usualCar);
    menus->Click("Career");
    menus->Click("Current season");
    menus->Click("Go to track");
    const VehicleSlot& player = *dynMan->GetPlayerSlot();
    EXPECT_EQ(player.vehicleFile, seasonsCar);
    EXPECT_EQ(player.upgrades->GetLevel("Brakes"), 1);
}

TEST(CareerMenus, TheFoldOutBoxFitsPartsForNothing) {
    GameMenus menus;
    menuState.ShowroomRefreshRequest = false;
    menus.GoTo("COMPONENTS");
    EXPECT_TRUE(menuState.ShowroomRefreshRequest) << "parts that were only tried on come off";
    const auto& box = menus.Find<Options_UpgradeSSelect>(APP_Selbox_UpgradeButtonList);
    menus.Click(OnItem(box, 0));
    menus.Click(MenuPoint{OnItem(box, 0).x, box.bottom + 70});
    EXPECT_EQ(Own().upgrades.GetLevel("Engine"), 2);
    EXPECT_EQ(box.GetItem<Options_FurledMenuItem>(box.GetItemCount() - 1)->selectedEntry, 1);
    EXPECT_EQ(career.Money, 5000);
    ScriptWriter script;
    box.WriteCustomData(script);
    EXPECT_THAT(script.GetText(), HasSubstr("Tab COlor Select=(255, 245, 184, 26)"));
}

TEST(ModWidgets, StatisticsAreRevealedInTurnWhileNoCarouselMoves) {
    GameMenus menus(
        {.script = PageOf(Gizmo("APP_Selbox_KVN_Info_Icons", "CUSTOMDATA { MinTime=1 ; MaxTime=6 ; }") +
                          Gizmo("APP_Button_InstallMOD") + Gizmo("APP_Button_UpdateMOD"))});
    const auto& strip = menus.Find<Options_KVNInfoList>(APP_Selbox_KVN_Info_Icons);
    menuState.HighlightedKVNFile = "example.kvn";
    menus.Wait(1.53f);
    EXPECT_EQ(strip.GetItem<Options_MenuItemSurface>(1)->caption, "2-TRACKS");
    EXPECT_EQ(strip.AnimateValue("40", 0), "40");
    EXPECT_NEAR(std::stof(strip.AnimateValue("12.4", 1)), 6.2, 0.4);
    EXPECT_EQ(strip.AnimateValue("40", 2), "0");

    menuState.CarouselScrolling = true;
    menus.Frame();
    EXPECT_FALSE(strip.IsVisible());
    EXPECT_TRUE(menus.Find(APP_Button_InstallMOD).IsDisabled());
    EXPECT_FALSE(menus.Find(APP_Button_UpdateMOD).IsDisabled());
}

// --- the monitor ----------------------------------------------------------------------------------

TEST(Monitor, SkipsToTheRaceListsLapsAndLetsThePlayerDrive) {
    GameMenus menus;
    playerFile->mode[grandPrixMode].opponents.SetClamped(2);
    menus.Click("Quick race");
    menus.StartSession();
    ASSERT_TRUE(menus.WaitUntil([] { return game->IsRaceSession(); }, 1));
    menus.Wait(0.1f);

    VehicleSlot& second = InPlace(2);
    second.scoring->lapRecords[0] = {.sector1 = 20, .sector2 = 45, .time = 62, .place = 2};
    second.scoring->lapRecords[1] = {.sector1 = 19, .sector2 = 43, .time = 60.5f, .place = 1};
    second.scoring->laps = 2, second.scoring->bestLap = 60.5f;
    const MenuPoint row = OnRow(menus, APP_Unique_SelBox_RaceGrid, 1);
    menus.Click(row);
    EXPECT_EQ(dynMan->GetViewedSlot(), &second);
    menus.RightClick(row);
    EXPECT_THAT(
        GetRows(menus, APP_Unique_SelBox_RaceGrid),
        ElementsAre(testing::EndsWith("\t0:20.000  0:25.000  0:17.000\t1\tWREN\t1\t1:02.000\t+0:01.500"),
                    StartsWith("1\t")));
    EXPECT_EQ(menus.Find<List>(APP_Unique_SelBox_RaceGrid).GetSelectedIndex(), 1);
    EXPECT_EQ(menus.Find(APP_TextValue_GridHeadingTeam).caption1, "SECTORS");

    menus.RightClick(row);
    second.inSession = false;
    steward->standings.participants = 2;
    menus.Frame();
    EXPECT_THAT(GetRows(menus, APP_Unique_SelBox_RaceGrid).at(2), HasSubstr("-----"));
    menus.Click("Drive");
    EXPECT_TRUE(menus.WaitUntil([] { return !options->monitorMode; }, 1));
}

TEST(Monitor, TextsTellHowTheRaceStands) {
    Session session;
    session.SetUpRace(3, 20);
    ASSERT_TRUE(session.Load());
    const auto finish = [&](int slot, FinishStatus status, int laps, float time) {
        VehicleScoring& score = *session.Slot(slot).scoring;
        score.finishStatus = status, score.laps = laps, score.finishTime = time, score.place = slot + 1;
        steward->standings.order[size_t(slot)] = uint8_t(slot);
    };
    finish(0, finishedVehicle, 5, 359.9996f);
    finish(1, finishedVehicle, 5, 361.25f);
    finish(2, finishedVehicle, 4, 370);
    finish(3, retiredVehicle, 1, 0);
    session.Slot(3).scoring->retirementReason = RetirementReason::engine;
    const char* expected[] = {"1\t5/20\t0:06:00.000\t 00:00.000", "2\t5/20\t0:06:01.250\t+00:01.250",
                              "3\t4/20\t0:06:10.000\t+1 Lap", "4\t1/20\t--:--.--- Engine\t--:--.---"};
    for (int i = 0; i < 4; ++i) EXPECT_EQ(FormatStandingsRow(session.Slot(i), "pl?xg"), expected[i]);
    EXPECT_NEAR(std::stof(FormatStandingsRow(session.Slot(), "s")), field::LapLength() / 20, 0.01);
    EXPECT_EQ(DescribePlayersTotalTime(), "6:00.00");
    EXPECT_EQ(DescribeSessionTime(), "5/20 laps");

    game->SetSessionPhase(SessionPhase::green);
    steward->times.Begin(0, neverTime);
    game->SetSimTime(1800);
    for (const int slot : {0, 1}) {
        session.Slot(slot).scoring->finishStatus = runningVehicle;
        session.Slot(slot).scoring->sector = 0;
        session.Slot(slot).scoring->lapRecords[5].start = 300 + 3.5f * float(slot);
    }
    EXPECT_EQ(FormatStandingsRow(session.Slot(1), "g"), "+00:03.500");
    const struct {
        int32_t laps;
        float minutes;
        const char* text;
    } limits[] = {{20, 200, "25% complete"},
                  {20, 60, "50% complete"},
                  {noLapLimit, 45, "30/45 mins"},
                  {noLapLimit, 120, "0.5/2.0 hours"}};
    for (const auto& [laps, minutes, text] : limits) {
        steward->lapLimit = laps, steward->times.raceTimeLimit = minutes * 60;
        EXPECT_EQ(DescribeSessionTime(), text);
    }
}

}  // namespace
