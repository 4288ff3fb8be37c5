// Choosing series, cars, tracks and opponents, and what the menus tell of them.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "../example/tools/kit/packarchive.h"
#include "content/career/career.h"
#include "content/catalogue/contentlists.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "screens/browsers/carousels.h"
#include "screens/browsers/pathtree.h"
#include "screens/browsers/teamselect.h"
#include "screens/content/descriptions.h"
#include "screens/content/iconbuttons.h"
#include "screens/content/vehiclefigures.h"
#include "screens/gamemessage.h"
#include "screens/lists/checklist.h"
#include "screens/menustate.h"
#include "support/gamemenus.h"
#include "support/plainseries.h"
#include "ui/script/scriptwriter.h"
#include "ui/widgets/clickbutton.h"
#include "ui/widgets/picture.h"
#include "ui/widgets/spinbox.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

using List = Options_ScrollingSelect;
using Tree = Options_PathTreeScrollBox;

constexpr WidgetType teamTree = APP_Selbox_VehicleTreeList, carList = APP_Unique_Selbox_VehicleFileList;
const std::string cars = "Forgeyard/Vehicles/Wren/";

std::vector<std::string> GetRows(const GameMenus& menus, WidgetType type) {
    const List& list = menus.Find<List>(type);
    std::vector<std::string> rows;
    for (int i = 0; i < list.GetItemCount(); ++i) rows.emplace_back(list.GetItemText(i));
    return rows;
}

// The rows of a tree, indented by their depth. A star marks those that are selected or open.
std::vector<std::string> GetOutline(const GameMenus& menus, WidgetType type) {
    std::vector<std::string> rows;
    for (int i = 0; const Tree::Row* row = menus.Find<Tree>(type).GetItem<Tree::Row>(i); ++i)
        rows.push_back(std::string(size_t(row->GetDepth()), ' ') + row->text +
                       (row->state == Tree::Row::on ? "*" : ""));
    return rows;
}

void ClickRow(GameMenus& menus, WidgetType type, std::string_view text) {
    List& list = menus.Find<List>(type);
    const std::vector<std::string> rows = GetRows(menus, type);
    const int row = int(std::ranges::find(rows, text) - rows.begin());
    ASSERT_LT(row, int(rows.size())) << text;
    list.ScrollTo(row);
    menus.Click(MenuPoint{list.left + 40, list.GetRowTop(row - list.topRow) + 6});
}

void ClickItem(GameMenus& menus, WidgetType type, int index) {
    const Options_BaseMenuItem& item = *menus.Find<Options_ScrollBox>(type).GetItem(index);
    menus.Click(MenuPoint{item.x + 60, item.y + 10});
}

// Holds a carousel's right side until the next item has come to rest in its middle.
void MoveOn(GameMenus& menus, WidgetType type) {
    const auto& carousel = menus.Find<Options_MouselessScrollBox>(type);
    const int before = carousel.currentIndex;
    menus.MoveTo({carousel.right - 100, carousel.top + 100});
    menus.Press();
    ASSERT_TRUE(menus.WaitUntil([&] { return carousel.currentIndex != before; }, 2));
    menus.Release();
    menus.Wait(1);
}

std::string GetPictureFile(const GameMenus& menus, WidgetType type) {
    const OptionsSurface* picture = menus.Find<Options_Picture>(type).ownFrame.surface;
    return picture ? UpperCase(GetPathFileName(picture->file)) : "";
}

std::string ChosenCar() {
    return GetVehicleEntry(FindVehicleIndex(playerFile->vehicleFile.current))->description;
}
const std::string& ChosenTrack() { return playerFile->sceneDescription.current; }

void Replace(const StartFolder& folder, const std::string& file, std::string_view from, std::string_view to) {
    std::string text = folder.Read(file);
    folder.Write(file, text.replace(text.find(from), from.size(), to));
}

// The two Teal cars become a class and a category of their own.
void AddClassics(StartFolder& folder) {
    for (const char* file : {"wren_84.veh", "wren_85.veh"}) {
        Replace(folder, cars + file, "Classes=\"WREN\"", "Classes=\"CLASSIC\"");
        Replace(folder, cars + file, "Light Open Cars", "Historic, Sixties");
    }
    Replace(folder, "Forgeyard/KVN/example.kvn", "Vehicle Filter = WREN", "Vehicle Filter = WREN CLASSIC");
}

// --- cars -----------------------------------------------------------------------------------------

TEST(ChoosingACar, TeamCarAndLiveryOfTheCarPageAreWhatRaces) {
    GameMenus menus;
    playerFile->playerLivery.Set("");  // as in a new profile
    menus.GoTo("LIVERY");
    EXPECT_THAT(GetRows(menus, APP_Selbox_SkinDescription), ElementsAre("Painted by: Larkfield Works"));
    menus.GoTo("KV2_CAR_LIST");
    ClickRow(menus, APP_Selbox_Teamlist, "Redpoll Racing");
    EXPECT_EQ(ChosenCar(), "#71 Redpoll Racing");
    menus.Spin(APP_SpinBox_Profile_Vehicle, 1);  // one back, which leads from the first car to the last
    EXPECT_EQ(ChosenCar(), "#72 Redpoll Racing");

    menus.GoTo("CAR_QUICK");
    menus.Spin(APP_SpinBox_Profile_Team, 4);
    EXPECT_EQ(playerFile->team.current, "Larkfield Works");
    if (ChosenCar() != "#7 Larkfield Works") menus.Spin(APP_SpinBox_Profile_Vehicle, 1);

    menus.GoTo("KV2_CAR_LIST");
    menus.Spin(APP_SpinBox_Skin_Select, 1);
    EXPECT_EQ(menus.Find<Options_SpinBox>(APP_SpinBox_Skin_Select).GetText(), "Jubilee gold");
    menus.Click("Liveries");
    EXPECT_EQ(menus.Find<List>(APP_Selbox_SkinList).GetSelectedText(), "Jubilee gold");
    ClickRow(menus, APP_Selbox_SkinList, "Winter testing");
    EXPECT_THAT(GetRows(menus, APP_Selbox_SkinDescription), ElementsAre("Painted by: Larkfield Works"));

    playerFile->mode[grandPrixMode].opponents.SetClamped(0);
    menus.StartSession();
    EXPECT_THAT(UpperCase(dynMan->GetPlayerSlot()->vehicleFile), HasSubstr("WREN.VEH"));
    EXPECT_THAT(UpperCase(playerFile->playerLivery.current), HasSubstr("WREN_WHITE"));
}

TEST(ChoosingACar, TheLiveriesOnOfferFollowTheTeamThatIsChosenBesideThem) {
    GameMenus menus;
    menus.GoTo("KV2_CAR_LIST");
    ClickRow(menus, APP_Selbox_Teamlist, "Redpoll Racing");
    menus.GoTo("SELECTCIRCUITPAGE");
    menus.GoTo("KV2_CAR_LIST");
    ClickRow(menus, APP_Selbox_Teamlist, "Larkfield Works");
    menus.Spin(APP_SpinBox_Skin_Select, 1);
    EXPECT_EQ(menus.Find<Options_SpinBox>(APP_SpinBox_Skin_Select).GetText(), "Jubilee gold");
}

TEST(ChoosingACar, TheTreeHandsItsTeamToTheListWhichCommitsOnLeaving) {
    GameMenus menus({.prepare = AddClassics});
    menus.GoTo("CAR_TREE");
    const std::vector<std::string> outline = GetOutline(menus, teamTree);
    ASSERT_EQ(outline.size(), 13u);  // one leaf for each team, not for each car
    EXPECT_THAT(std::span(outline).first(4),
                ElementsAre("Historic", " Sixties", "  Teal Brothers", "Light Open Cars*"));
    EXPECT_THAT(outline, Contains(" Larkfield Works*"));

    for (const int row : {0, 1, 2}) ClickItem(menus, teamTree, row);
    EXPECT_THAT(GetRows(menus, carList), ElementsAre("#84 Teal Brothers", "#85 Teal Brothers"));
    EXPECT_THAT(GetRows(menus, APP_Selbox_VehicleDescription), Contains("Driver\tFelix Amery"));
    ClickRow(menus, carList, "#85 Teal Brothers");
    EXPECT_THAT(menuState.PreviewVehicleFile, HasSubstr("WREN_85"));
    EXPECT_EQ(ChosenCar(), "#7 Larkfield Works");

    menuState.PageOutAction = PageAction::cancel;
    menus.GoTo("CAR_TREE");
    EXPECT_EQ(ChosenCar(), "#7 Larkfield Works");
    EXPECT_EQ(GetCurrentVehicleEntry()->description, ChosenCar());

    ClickRow(menus, carList, "#8 Larkfield Works");
    menus.Click("Back");
    EXPECT_EQ(ChosenCar(), "#8 Larkfield Works");

    menus.GoTo("CAR_TREE");
    for (const std::string_view team : {"Linnet Engineering", "Larkfield Works"}) {
        const std::vector<std::string> rows = GetOutline(menus, teamTree);
        const auto row = std::ranges::find_if(rows, [&](auto& each) { return each.find(team) != each.npos; });
        ClickItem(menus, teamTree, int(row - rows.begin()));
    }
    menus.Click("Back");
    EXPECT_EQ(ChosenCar(), "#8 Larkfield Works") << "he has only looked at another team's";
}

TEST(ChoosingACar, ClassesAndOwnershipNarrowTheBrowsers) {
    GameMenus menus({.prepare = AddClassics});
    menus.GoTo("CAR_TREE");
    ClickItem(menus, AGN_UNIQUE_SELBOX_FILTER_SCROLL_BOX, 0);
    EXPECT_EQ(
        menus.Find<Options_FilterScrollBox>(AGN_UNIQUE_SELBOX_FILTER_SCROLL_BOX).BuildFilterExpression(),
        "|CLASSIC");
    EXPECT_THAT(GetRows(menus, carList), IsEmpty());

    std::erase_if(career.vehicles,
                  [](const auto& owned) { return owned->GetEntry()->team.starts_with("Te"); });
    menus.Click(APP_ToggleShowOnlyOwned);
    EXPECT_EQ(GetOutline(menus, teamTree).size(), 9u);  // the safety car's team is not listed
    EXPECT_EQ(ChosenCar(), "#7 Larkfield Works");

    ScriptWriter out;
    menus.Find(teamTree).WriteCustomData(out);
    EXPECT_EQ(out.GetText(), "CUSTOMDATA\n{\n  TEXTOFFSET=24\n}\n");
}

TEST(ChoosingACar, TheCarouselCommitsOrHandsItsChoiceOn) {
    GameMenus menus;
    menus.GoTo("KV2_CAR");
    EXPECT_EQ(menus.Find<Options_ScrollBox>(APP_SELBOX_VEHSCALINGSCROLL).GetItemCount(), 20);
    EXPECT_EQ(GetRows(menus, APP_Selbox_ChoiceList).size(), 20u);
    MoveOn(menus, APP_SELBOX_VEHSCALINGSCROLL);
    menuState.PageOutAction = PageAction::alternative;
    menus.GoTo("CAR_TREE");
    EXPECT_EQ(ChosenCar(), "#7 Larkfield Works");
    EXPECT_THAT(GetOutline(menus, teamTree), Contains(" Redpoll Racing*"));
    EXPECT_EQ(menus.Find<List>(carList).GetSelectedText(), "#71 Redpoll Racing");

    menus.GoTo("KV2_CAR");
    MoveOn(menus, APP_SELBOX_VEHSCALINGSCROLL);
    menus.GoTo("CAR_PICTURES");
    EXPECT_EQ(ChosenCar(), "#72 Redpoll Racing");
    // Every car but the safety car is offered.
    EXPECT_EQ(menus.Find<Options_ScrollBox>(APP_Selbox_VEHButtonList).GetItemCount(), 20);
    ClickItem(menus, APP_Selbox_VEHButtonList, 0);
    EXPECT_EQ(playerFile->team.current, "Dunlin Sport");

    menus.GoTo("TEAMS");
    const auto& teams = menus.Find<Options_TeamSelectScrollBox>(APP_Unique_ScrollBox_TeamSelect);
    EXPECT_EQ(teams.GetCurrentItem<Options_TeamData>()->caption, "Dunlin Sport");
    EXPECT_EQ(teams.GetCurrentItem<Options_TeamData>()->drivers.size(), 2u);
    EXPECT_EQ(GetCurrentVehicleEntry()->description, ChosenCar());
}

TEST(ChoosingACar, EveryTeamHasItsRowWhateverItIsCalled) {
    GameMenus menus({.prepare = [](StartFolder& folder) {
        for (const char* file : {"wren_84.veh", "wren_85.veh"})
            Replace(folder, cars + file, "Team=\"Teal Brothers\"",
                    "Team=\"Smith, Jones\"\nFullTeamName=\"Works Racing\"");
        for (const char* file : {"wren_77.veh", "wren_78.veh"})
            Replace(folder, cars + file, "Team=\"Siskin Motors\"",
                    "Team=\"Siskin Motors\"\nFullTeamName=\"Works Racing\"");
    }});
    menus.GoTo("CAR_TREE");
    std::vector<std::string> listed;
    for (int i = 0; const Tree::Row* row = menus.Find<Tree>(teamTree).GetItem<Tree::Row>(i); ++i) {
        if (row->text != "Works Racing") continue;
        ClickItem(menus, teamTree, i);
        listed.push_back(GetRows(menus, carList).at(0));
    }
    EXPECT_THAT(listed, ElementsAre(HasSubstr("#77"), HasSubstr("#84")));
}

TEST(ChoosingACar, TheOpponentsFollowToAnotherClassUnlessThatIsOff) {
    GameMenus menus({.prepare = AddClassics});
    const std::string& rivals = playerFile->mode[grandPrixMode].allowedVehicles.current;
    const auto choose = [&](const char* team) {
        menus.GoTo("KV2_CAR_LIST");
        ClickRow(menus, APP_Selbox_Teamlist, team);
    };
    const std::string all = rivals;
    choose("Redpoll Racing");
    EXPECT_EQ(rivals, all) << "a car of the same class changes nothing";
    choose("Teal Brothers");
    EXPECT_EQ(rivals, "CLASSIC");
    playerFile->autoChangeOpponentList.SetClamped(false);
    choose("Redpoll Racing");
    EXPECT_EQ(rivals, "CLASSIC");
}

TEST(ChoosingACar, ASeriesWithoutAFilterOffersAllItsTeams) {
    GameMenus menus({.prepare = [](StartFolder& folder) {
        Replace(folder, "Forgeyard/KVN/example.kvn", "Vehicle Filter = WREN", "");
    }});
    menus.GoTo("KV2_CAR_LIST");
    for (const char* team : {"Redpoll Racing", "Teal Brothers"}) {
        ClickRow(menus, APP_Selbox_Teamlist, team);
        EXPECT_EQ(playerFile->team.current, team);
    }
}

// --- tracks and opponents -------------------------------------------------------------------------

TEST(ChoosingATrack, EveryBrowserEndsInTheProfile) {
    GameMenus menus;
    menus.GoTo("KV2_TRACK_LIST");
    EXPECT_THAT(GetOutline(menus, APP_Selbox_TrackTreeList),
                ElementsAre("Larkfield*", " Larkfield Trophy*", "Rookmoor", " Rookmoor 50"));
    // Opening a venue chooses it. Closing another one changes nothing.
    for (const int row : {2, 0}) ClickItem(menus, APP_Selbox_TrackTreeList, row);
    EXPECT_THAT(GetRows(menus, APP_Selbox_TrackDescription), Contains("Length\t1.1 km"));
    EXPECT_THAT(GetRows(menus, APP_Selbox_TrackDescription), testing::Not(Contains(HasSubstr("Lap record"))));
    EXPECT_EQ(menus.Find(APP_TextValue_CurrentTrack).caption1, "ROOKMOOR SPEEDWAY");
    EXPECT_EQ(ChosenTrack(), "Larkfield");
    menus.Click("Done");
    EXPECT_EQ(ChosenTrack(), "Rookmoor");
    EXPECT_EQ(menus.Find(APP_Button_TrackDisplay).caption2, "Rookmoor 50");

    menus.GoTo("TRACK_EVENTS");
    ClickRow(menus, APP_Selbox_TrackList, "Larkfield Trophy");
    EXPECT_EQ(ChosenTrack(), "Larkfield");
    EXPECT_THAT(GetRows(menus, APP_TextValue_TrackStats),
                ElementsAre("First Grand Prix:\t1962", "Circuit Length:\t2.4 km", "Race Laps (100%): 10"));

    menus.GoTo("KV2_TRACK");
    MoveOn(menus, APP_Selbox_TrackScalingScroll);
    menus.GoTo("VENUES");
    EXPECT_EQ(ChosenTrack(), "Rookmoor");
    ClickItem(menus, APP_Selbox_VenueButtonList, 0);
    menuState.PageOutAction = PageAction::alternative;
    menus.GoTo("KV2_TRACK_LIST");
    EXPECT_EQ(ChosenTrack(), "Rookmoor");
    EXPECT_THAT(GetOutline(menus, APP_Selbox_TrackTreeList), Contains(" Larkfield Trophy*"));
}

TEST(ChoosingATrack, TwoOfOneNameAndOneWithoutAreAllToBeHad) {
    GameMenus menus({.prepare = [](StartFolder& folder) {
        AddLayout(folder, "LarkNorth", "  VenueName = Larkfield\n  EventName = Larkfield Trophy\n");
        AddLayout(folder, "LarkSouth", "  VenueName = Larkfield\n");
    }});
    const std::vector<std::string> names = {"Larkfield", "LarkNorth", "LarkSouth"};
    for (const char* page : {"KV2_TRACK_LIST", "TRACK_EVENTS"}) {
        std::set<std::string> chosen;
        for (int row = 0; row < 3; ++row) {
            menus.GoTo(page);
            if (page == std::string("KV2_TRACK_LIST")) {
                ClickItem(menus, APP_Selbox_TrackTreeList, 1 + row);  // the tracks stand below their venue
            } else {
                const List& list = menus.Find<List>(APP_Selbox_TrackList);
                menus.Click(MenuPoint{list.left + 40, list.GetRowTop(row) + 6});
            }
            menus.GoTo("SELECTCIRCUITPAGE");
            chosen.insert(ChosenTrack());
        }
        EXPECT_THAT(chosen, testing::UnorderedElementsAreArray(names)) << page;
    }
}

TEST(ChoosingATrack, WhatStandsInTheMiddleIsTakenAlsoWhileTheCarouselGlides) {
    GameMenus menus({.prepare = [](StartFolder& folder) {
        AddLayout(folder, "LarkNorth", "  VenueName = Larkfield\n  EventName = North\n");
    }});
    menus.GoTo("KV2_TRACK_LIST");
    for (const int row : {2, 1}) ClickItem(menus, APP_Selbox_TrackTreeList, row);
    menus.GoTo("KV2_TRACK");
    const std::string before = ChosenTrack();
    const auto& carousel = menus.Find<Options_MouselessScrollBox>(APP_Selbox_TrackScalingScroll);
    const auto move = [&](int x) {
        const int from = carousel.currentIndex;
        menus.MoveTo({x, carousel.top + 100});
        menus.Press();
        ASSERT_TRUE(menus.WaitUntil([&] { return carousel.currentIndex != from; }, 2));
        menus.Release();
    };
    move(carousel.right - 100), menus.Wait(1);
    move(carousel.left + 100), menus.Wait(1);
    menus.GoTo("KV2_TRACK");
    EXPECT_EQ(ChosenTrack(), before) << "looking at another venue chooses no other layout";

    move(carousel.right - 100);
    ASSERT_TRUE(menuState.CarouselScrolling);
    menus.GoTo("SELECTCIRCUITPAGE");
    EXPECT_EQ(ChosenTrack(), "Rookmoor");
}

TEST(ChoosingATrack, ACancelledCarouselInMotionDoesNotReachTheNextPage) {
    GameMenus menus;
    menus.GoTo("KV2_CAR");
    const auto& carousel = menus.Find<Options_MouselessScrollBox>(APP_SELBOX_VEHSCALINGSCROLL);
    menus.MoveTo({carousel.right - 100, carousel.top + 100});
    menus.Press();
    ASSERT_TRUE(menus.WaitUntil([] { return menuState.CarouselScrolling; }, 2));
    menuState.PageOutAction = PageAction::cancel;
    menus.GoTo("KV2_TRACK_LIST");
    menus.Release();
    EXPECT_TRUE(menus.Find(APP_CheckBox_LimitedWeather).IsVisible());
    for (const int row : {2, 3}) ClickItem(menus, APP_Selbox_TrackTreeList, row);
    menus.Click("Done");
    EXPECT_EQ(ChosenTrack(), "Rookmoor");
}

TEST(ChoosingATrack, VenuesAreToldApartByTheirIcons) {
    const struct {
        const char* rookmoorsLine;
        int inCarousel, inList;
    } cases[] = {{"VenueIcon = Larkfield\\LarkfieldVenue.tga", 1, 1}, {"", 2, 1}};
    for (const auto& [line, inCarousel, inList] : cases) {
        GameMenus menus({.prepare = [&](StartFolder& folder) {
            Replace(folder, "Forgeyard/Locations/Rookmoor/Rookmoor.gdb",
                    "VenueIcon = Rookmoor\\RookmoorVenue.tga", line);
        }});
        menus.GoTo("KV2_TRACK");
        EXPECT_EQ(menus.Find<Options_ScrollBox>(APP_Selbox_TrackScalingScroll).GetItemCount(), inCarousel);
        menus.GoTo("VENUES");
        EXPECT_EQ(menus.Find<Options_ScrollBox>(APP_Selbox_VenueButtonList).GetItemCount(), inList);
    }
}

TEST(ChoosingOpponents, TheTickedClassesRaceAndNoneIsRefused) {
    GameMenus menus({.prepare = AddClassics});
    menus.Click("Race");
    playerFile->mode[grandPrixMode].opponents.SetClamped(2);
    menus.GoTo("OPPONENTS");
    EXPECT_EQ(GetRows(menus, APP_Selbox_OpponentList).size(), 20u);
    for (const int row : {0, 1}) ClickItem(menus, APP_Selbox_OpponentFilter, row);
    EXPECT_THAT(GetRows(menus, APP_Selbox_OpponentList), IsEmpty());
    menus.Click("Done");
    menus.Click(APP_Button_CircuitSelect);
    EXPECT_EQ(menus.Page(), "NO_OPPONENTS");

    menus.GoTo("OPPONENTS");
    ClickItem(menus, APP_Selbox_OpponentFilter, 1);
    menus.StartSession();
    for (const int slot : {1, 2})
        EXPECT_EQ(GetVehicleEntry(dynMan->GetSlot(slot)->vehicleIndex)->team, "Teal Brothers");
}

// --- series ---------------------------------------------------------------------------------------

TEST(ChoosingASeries, EveryBrowserLoadsItAndGivesThePlayerOneOfItsCars) {
    GameMenus menus;
    menus.GoTo("SERIES_LIST");
    ClickRow(menus, APP_Selbox_SeriesList, "Workshop");
    EXPECT_EQ(menus.Find(APP_TextValue_CurrentKVN).caption1, "Workshop");
    EXPECT_EQ(menus.Find(APP_TextValue_CarClass).caption1, "Wren prototype");
    EXPECT_THAT(playerFile->vehicleFile.current, HasSubstr("PROTOTYPE"));
    EXPECT_EQ(GetPictureFile(menus, APP_Picture_GameIconDisplay), "WORKSHOP.TGA");
    menus.GoTo("SELECTCIRCUITPAGE");

    menus.GoTo("SERIES_PICTURES");
    menus.Spin(APP_SpinBox_Profile_Series, -1);  // the down arrow: from the last series on to the first
    EXPECT_EQ(ChosenCar(), "#7 Larkfield Works");
    menus.GoTo("SERIES");
    MoveOn(menus, APP_Unique_ScrollBox_KVN);
    EXPECT_EQ(LowerCase(menuState.HighlightedKVNFile), "workshop.kvn");
    menus.GoTo("SERIES_PICTURES");
    EXPECT_EQ(ChosenCar(), "Wren prototype");
    ClickItem(menus, APP_Selbox_KVNButtonList, 0);
    EXPECT_EQ(LowerCase(playerFile->gameDescription.current), "example.kvn");
}

TEST(ChoosingASeries, OneInAnArchiveShowsItsLogo) {
    GameMenus menus({.prepare = [](StartFolder& folder) {
        const std::string definition = "Mod Name = Packed\nVehicle Filter = WREN\nTrack Filter = EXAMPLE\n";
        folder.Write("Forgeyard/KVN/packed.mas",
                     PackArchive({{"packed.kvn", definition},
                                  {"packed.tga", folder.Read("Forgeyard/KVN/workshop.tga")}}));
    }});
    menus.GoTo("SERIES_LIST");
    ClickRow(menus, APP_Selbox_SeriesList, "Packed");
    EXPECT_EQ(GetPictureFile(menus, APP_Picture_GameIconDisplay), "PACKED.TGA");
}

TEST(ChoosingASeries, OneThatCannotBeLoadedLeavesTheOldOneAndSaysSo) {
    GameMenus menus({.prepare = [](StartFolder& folder) {
        folder.Write("Forgeyard/KVN/example2.kvn", "Mod Name = Second\nVehicle Filter = WREN\n");
    }});
    menus.GoTo("SERIES");
    EXPECT_EQ(LowerCase(menuState.HighlightedKVNFile), "example.kvn");  // the loaded one, not example2.kvn
    MoveOn(menus, APP_Unique_ScrollBox_KVN);
    std::filesystem::remove("Forgeyard/KVN/example2.kvn");
    menus.GoTo("KV2_MAIN");
    EXPECT_EQ(LowerCase(playerFile->gameDescription.current), "example.kvn");
    EXPECT_THAT(std::string(GetGameMessage()), HasSubstr("cannot be loaded: Second"));
}

TEST(ChoosingASeries, ACareerThatCannotBeSavedIsNotLeft) {
    GameMenus menus;
    menus.GoTo("SERIES_LIST");
    const int32_t money = career.Money += 11;
    // A folder is in the way of the profile's temporary file, so that saving fails as on a full disk.
    std::filesystem::create_directory("Forgeyard/UserData/Player/example.TMP");
    ClickRow(menus, APP_Selbox_SeriesList, "Workshop");
    menus.Wait(0.1f);
    EXPECT_EQ(GetGameMessage(), "The profile cannot be saved");
    EXPECT_EQ(menus.Find<List>(APP_Selbox_SeriesList).GetSelectedText(), "Wren Cup");
    EXPECT_EQ(career.Money, money);
}

TEST(ChoosingASeries, OneWithoutCarsOrTracksGivesEmptyBrowsers) {
    GameMenus menus({.prepare = [](StartFolder& folder) {
        folder.Write("Forgeyard/KVN/void.kvn",
                     "Mod Name = Void\nVehicle Filter = NONE\nTrack Filter = NONE\n");
    }});
    menus.GoTo("SERIES_LIST");
    ClickRow(menus, APP_Selbox_SeriesList, "Void");
    for (const char* page :
         {"KV2_CAR_LIST", "LIVERY", "CAR_PICTURES", "CAR_TREE", "TEAMS", "KV2_CAR", "CAR_OF_TEAM",
          "CAR_QUICK", "KV2_TRACK_LIST", "VENUES", "KV2_TRACK", "TRACK_EVENTS", "THEMES", "OPPONENTS"}) {
        menus.GoTo(page);
        for (const MenuPoint point : {MenuPoint{70, 220}, {410, 220}, {500, 220}, {320, 540}})
            menus.Click(point);
    }
    menus.GoTo("SELECTCIRCUITPAGE");
    menus.Click(APP_Button_CircuitSelect);
    EXPECT_EQ(menus.Page(), "NO_CARS_OR_TRACKS");
}

// --- the driver, and pictures ---------------------------------------------------------------------

TEST(ContentPictures, FollowTheProfileAndFallBack) {
    GameMenus menus({.prepare = [](StartFolder& folder) {
        folder.Write("Forgeyard/Helmets/Blue.Red.tga", folder.Read("Forgeyard/Helmets/Ember.tga"));
        folder.Write("Forgeyard/Helmets/Blue.Red.tga.txt", "Two colours\nand a visor");
        std::filesystem::remove("Forgeyard/Vehicles/Wren/wren_08SMicon.dds");
    }});
    menus.GoTo("PROFILE");
    EXPECT_EQ(menus.Find<Options_SpinBox>(APP_SpinBox_Profile_Helmet).GetText(), "Blue.Red");
    EXPECT_THAT(GetRows(menus, APP_Selbox_HelmetDescription), ElementsAre("Two colours", "and a visor"));
    menus.Spin(APP_SpinBox_Profile_Helmet, 1);
    EXPECT_EQ(menus.Find<List>(APP_Selbox_Helmetlist).GetSelectedText(), "Willow");
    ClickRow(menus, APP_Selbox_NationalityList, "Finnish");
    EXPECT_EQ(GetPictureFile(menus, APP_Picture_FlagIconDisplay), "FINNISH.JPG");
    menus.Spin(APP_SpinBox_Profile_Nationality, 1);
    EXPECT_EQ(playerFile->nationality.current, "Fijian");
    EXPECT_EQ(GetPictureFile(menus, APP_Picture_FlagIconDisplay), "DFCARICON.BMP");

    menus.GoTo("TEAMS");
    ClickRow(menus, APP_Selbox_Teamlist, "Merlin Cars");
    EXPECT_EQ(GetPictureFile(menus, APP_Picture_TeamIconDisplay), "MERLIN CARSICON.TGA");
    menus.GoTo("THEMES");
    EXPECT_EQ(GetPictureFile(menus, APP_Picture_GameExampleDisplay), "EXAMPLE_LOGO.TGA");
    EXPECT_EQ(GetPictureFile(menus, APP_Picture_TeamParentDirectoryDependent), "VEHICLESLOGO.TGA");
    EXPECT_EQ(GetPictureFile(menus, APP_Picture_TeamThemeBackground), "WRENTEAMS.TGA");
    EXPECT_EQ(GetPictureFile(menus, APP_Picture_TeamThemeMainBackground), "WRENMAINBK.JPG");
    EXPECT_THAT(LowerCase(menus.Find(APP_Picture_TeamThemeLogoBink).caption1),
                testing::EndsWith("example_logo.bik"));

    const auto labelFor = [&](const char* file) {
        playerFile->vehicleFile.Set(file[0] == 'w' ? GetVehicleEntry(FindVehicleIndex(file))->file : file);
        menus.GoTo("SELECTCIRCUITPAGE");
        return menus.Find<Options_KVN_SmallDisplay>(APP_Button_VEHDisplay).GetLabel();
    };
    EXPECT_EQ(labelFor("wren_08.veh"), "#8 Larkfield Works");
    EXPECT_EQ(labelFor("gone.veh"), "");
    EXPECT_EQ(ChosenCar(), "#84 Teal Brothers");  // the car in the middle of the list
}

TEST(ContentPictures, ATeamsBackgroundLeavesTheCarPickerItsCars) {
    GameMenus menus(
        {.script = PageOf(Gizmo("APP_Unique_ScrollBox_TeamSelect") + Gizmo("APP_SpinBox_Profile_Vehicle") +
                          Gizmo("APP_Picture_TeamThemeBackground"))});
    menus.Find<Options_SpinBox>(APP_SpinBox_Profile_Vehicle).Step(true);
    menus.Frame();
    menus.Frame();
    EXPECT_EQ(ChosenCar(), "#8 Larkfield Works");
}

// --- descriptions ---------------------------------------------------------------------------------

TEST(Descriptions, TemplatesAreExpandedLineByLine) {
    const struct {
        const char* file;
        std::vector<std::string> rows;
    } cases[] = {{"A <Driver>, <unknown>.\r\n", {"A Ada Fenn, ."}},
                 {"kept\nlost without a line end", {"kept"}},
                 {"OK! fine\nERROR! bad\nOK!\n", {"fine", "bad", ""}},
                 {"1 < 2\n", {"1 < 2"}}};
    GameMenus menus({.script = PageOf("")});
    for (const auto& [file, rows] : cases) {
        menus.Write("Forgeyard/Options/UIDATA/panel.txt", file);
        Options_VehicleDescription panel;
        panel.Attach(&menus.Screens(), nullptr, nullptr);
        panel.SetRect({0, 0, 400, 200});
        panel.caption1 = "panel.txt";
        panel.Initialize();
        ASSERT_EQ(panel.GetItemCount(), int(rows.size())) << file;
        for (int i = 0; i < panel.GetItemCount(); ++i) EXPECT_EQ(panel.GetItemText(i), rows[size_t(i)]);
        if (rows[0] != "fine") continue;
        EXPECT_EQ(panel.GetItem(0)->icon->name, "g_check0100.bmp");
        EXPECT_EQ(panel.GetItem(1)->value, 0xFFFF0000);
    }
}

TEST(Descriptions, FiguresComeFromCareerAndPhysicsInThePlayersUnits) {
    GameMenus menus({.script = PageOf("")});
    const VehicleEntry& wren = *GetCurrentVehicleEntry();
    career.FindVehicle(wren.file)->MetersDriven = 1234567;
    const struct {
        const char *figure, *metric, *imperial;
    } cases[] = {{"odometer", "1,234.5 km", "767.1 miles"},
                 {"mass", "610 kg", "1,345 lbs"},
                 {"torque", "172 Nm @ 6,500 RPM", "127 ft-lbs @ 6,500 RPM"},
                 {"power", "140 kW @ 8,500 RPM", "187 hp @ 8,500 RPM"}};
    for (const bool metric : {true, false}) {
        playerFile->speedUnits.SetClamped(metric);
        playerFile->measurementUnits.SetClamped(!metric);
        for (const auto& each : cases)
            EXPECT_EQ(DescribeVehicleFigure(wren, each.figure), metric ? each.metric : each.imperial);
    }
    EXPECT_FALSE(std::filesystem::exists("Forgeyard/UserData/~temp.hdv"));

    career.vehicles.clear();
    std::filesystem::remove(cars + "wren.hdv");
    for (const char* figure : {"odometer", "moneyspent", "sellingprice", "power"})
        EXPECT_EQ(DescribeVehicleFigure(wren, figure), "N/A");
}

TEST(Descriptions, RecordsAreListedByTrackAndClass) {
    GameMenus menus;
    career.trackStats = {{"Gone", "gone.scn", {{"*", 1200, 125.5f, 0, 59.9999f}}},
                         {"Larkfield Ring", "Larkfield.scn", {}}};
    menus.GoTo("RECORDS");
    EXPECT_THAT(GetRows(menus, APP_Unique_Display_TrackStats),
                ElementsAre("Circuit: Gone", " \t-Class-\t-Laps-\t-Best-\t-Qualifying-\t-Race-",
                            " \t* OVERALL *\t1,200\t2:05.500\t-:--.---\t1:00.000", "", "Circuit: Larkfield",
                            " \t-Class-\t-Laps-\t-Best-\t-Qualifying-\t-Race-", ""));
}

TEST(TeamDriverButton, LeadsToTheNextStepOfTheGameMode) {
    const std::string pages = PageBlock("KV2_MAIN", Gizmo("APP_Button_TeamDriver")) +
                              PageBlock("SELECTCIRCUITPAGE") + PageBlock("CH_RESUME") +
                              PageBlock("MPRULESSETTINGS");
    GameMenus menus({.script = ScriptOf(LayerBlock("MAIN", pages))});
    const std::pair<ProfileMode, const char*> cases[] = {{currentMode, "KV2_MAIN"},
                                                         {grandPrixMode, "SELECTCIRCUITPAGE"},
                                                         {championshipMode, "CH_RESUME"},
                                                         {multiplayerMode, "MPRULESSETTINGS"}};
    for (const auto& [mode, page] : cases) {
        menus.GoTo("KV2_MAIN");
        playerFile->SetGameMode(mode);
        mpFile->spectatorMode.SetClamped(true);
        menus.Click(APP_Button_TeamDriver);
        EXPECT_EQ(menus.Page(), page);
    }
    EXPECT_FALSE(mpFile->spectatorMode) << "a host who has taken a car means to drive it";
}

}  // namespace
