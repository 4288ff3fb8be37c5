// The game's screen manager, its commands, and the widgets that belong to no one topic.
#include <gmock/gmock.h>

#include <set>

#include "../example/tools/kit/packarchive.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "foundation/masmanager.h"
#include "game/dynman.h"
#include "game/gamedictionary.h"
#include "game/settings/plrfile.h"
#include "screens/appoptions.h"
#include "screens/gamemessage.h"
#include "screens/general/credits.h"
#include "screens/general/flipbutton.h"
#include "screens/general/slidingmessage.h"
#include "screens/general/verticalnavbar.h"
#include "screens/menustate.h"
#include "support/gamemenus.h"
#include "ui/chatlist.h"
#include "ui/drivercolours.h"
#include "ui/menucommands.h"
#include "ui/options.h"
#include "ui/timeofday.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

const std::string uiFolder = "Forgeyard/Options/UIDATA/";

std::string Button(std::string_view name, std::string_view command, MenuPoint at) {
    return Gizmo(
        "Generic_Button_Normal",
        "NAME=" + std::string(name) + " ; ACTIONS=RELEASE { RUN_CODE=\"" + std::string(command) + "\" ; }",
        at);
}

// An attribute set with so many states, of which some have an animation of 0.2 s.
std::string Frames(std::string_view name, int count, const std::set<int>& animated) {
    const std::string picture = "POS-W-H=(0,0,200,40) ; SURFACE=\"backdrop.tga\"\n";
    std::string set = "ATTRIBUTESET=" + std::string(name) + "\n{\n";
    for (int state = 0; state < count; ++state) {
        set += "FRAME=X { " + picture;
        for (int step = 1; step <= 2 && animated.contains(state); ++step)
            set += "SUBANIMFRAME=1 { " + picture + "}\n";
        set += "}\n";
    }
    return set + "}\n";
}

// --- the screen manager ---------------------------------------------------------------------------

TEST(AppOptions, MakesAUniqueWidgetOnceUntilItIsForgotten) {
    GameMenus menus({.script = PageOf("")});
    AppOptions& app = *GetAppOptions();
    const GizmoPointer first = app.CreateGizmo("app_unique_BUTTON_addprofile");
    ASSERT_TRUE(first);
    EXPECT_EQ(app.GetRegisteredGizmo(1), first.get());
    for (const char* name : {"APP_Unique_Button_AddProfile", "", "APP_Nothing"})
        EXPECT_FALSE(app.CreateGizmo(name));
    EXPECT_TRUE(app.CreateGizmo("APP_Button_AddProfile") && app.CreateGizmo("APP_Button_AddProfile"));
    for (const int index : {-1, 0, 144, 753}) EXPECT_FALSE(app.GetRegisteredGizmo(index));
    app.ForgetGizmo(*first);
    const GizmoPointer second = app.CreateGizmo("APP_Unique_Button_AddProfile");
    ASSERT_TRUE(second);
    app.ForgetGizmo(*second);
    EXPECT_EQ(app.SetStatusText(std::string(200, 'x')), 127);
}

TEST(AppOptions, TheVersionMakesWayForThePointerAndTheSessionKeyNeedsASession) {
    GameMenus menus({.script = PageOf("")});
    for (const auto& [y, atBottom] : {std::pair(50, true), {360, true}, {670, false}, {360, false}}) {
        menus.MoveTo({10, y});
        EXPECT_EQ(GetAppOptions()->versionAtBottom, atBottom) << y;
    }
    menus.Key(TypedKey::ctrl | TypedKey::alt | ScanCode::f12);
    EXPECT_FALSE(GetAppOptions()->showsVersion);
    menus.Key(TypedKey::ctrl | TypedKey::alt | ScanCode::q);
    EXPECT_EQ(options->requestedSession, -1);
}

TEST(AppOptions, AnotherScriptTakesOverAndAMissingOneGivesWayToTheProgramsOwn) {
    const std::string buttons = Gizmo("APP_Button_Cycle_UI") + Gizmo("APP_Button_Reset_UI", "", {400, 100});
    GameMenus menus({.script = PageOf(buttons), .commandLine = "+profile Player +quickrace"});
    std::filesystem::copy(menus.folder / uiFolder, menus.folder / "Forgeyard/Options/Dark");
    menus.Write("Forgeyard/Options/Dark/dark.osc",
                PageOf(buttons + Gizmo("Generic_CheckBox", "NAME=DARK", {100, 300})));
    menus.Click(APP_Button_Cycle_UI);
    EXPECT_EQ(playerFile->optionsFile.current, "ui.osc") << "none is chosen";

    playerFile->runWarmup.SetClamped(true);
    menuState.SelectedUIScript = "Dark\\dark.osc";
    menus.Click(APP_Button_Cycle_UI);
    EXPECT_TRUE(menus.Look("DARK"));
    EXPECT_TRUE(playerFile->runWarmup) << "the command line counts once";

    menuState.SelectedUIScript = "Dark\\dark.osc";
    menus.Click(APP_Button_Reset_UI);
    EXPECT_FALSE(menus.Look("DARK"));
    EXPECT_EQ(menus.Page(), "KV2_MAIN");
}

TEST(AppOptions, InstalledPackagesBringTheProgramsOwnMenusAndOthers) {
    const auto pack = [](std::string_view script, std::string_view widget) {
        return PackArchive(
            {{std::string(script), PageOf(Gizmo("APP_Button_Cycle_UI", "NAME=" + std::string(widget)))},
             {"later.txt", std::string(widget)}},
            true);
    };
    GameMenus menus({.prepare = [&](StartFolder& folder) {
        std::filesystem::remove(folder.folder / uiFolder / "ui.osc");
        folder.Write("Forgeyard/Options/Kelvane2 UI 1.mas", pack("ui.osc", "OLD"));
        folder.Write("Forgeyard/Options/Kelvane2 UI 2.mas", pack("ui.osc", "OWN"));
        folder.Write("Forgeyard/Options/Kelvane2 UI 3.mas", pack("ui.osc", "CUT OFF").substr(0, 300));
        folder.Write("Forgeyard/Options/The Dark One.mas", pack("dark.osc", "DARK"));
        folder.Write("Forgeyard/KVN/the dark one.kvn", "Mod Name = The mod that it came with\n");
        std::filesystem::copy(folder.folder / uiFolder, folder.folder / "Forgeyard/Options/Dark");
    }});
    const auto readLater = [] {
        ClosePackageArchives();  // as after each car and track that is loaded
        std::string line;
        const auto file = MasOpenFile("later.txt");
        return file && MasGets(*file, line) ? line : "";
    };
    EXPECT_EQ(readLater(), "OWN");
    menuState.SelectedUIScript = "Dark\\dark.osc";
    menus.Click("OWN");
    EXPECT_TRUE(menus.Look("DARK"));
    EXPECT_EQ(readLater(), "DARK");
}

// --- commands -------------------------------------------------------------------------------------

TEST(RunCode, ShowsThePageThatSuitsTheSettings) {
    const struct {
        std::vector<std::string_view> commands;
        std::string_view page;
    } cases[] = {
        {{"Goto Perfered Car Page"}, "KV2_CAR"},
        {{"Toggle perfered Car Selection", "Goto Perfered Car Page"}, "KV2_CAR_LIST"},
        {{"Goto Perfered Track Page"}, "KV2_TRACK"},
        {{"Toggle Perfered Track Selection", "Goto Perfered Track Page"}, "KV2_TRACK_LIST"},
        {{"Set Gamemode Multiplayer", "Goto Perfered Car Page"}, "KV2_CLIENT_CAR_LIST"},
        {{"Go to Best Main Page"}, "KV2_MULTI_JOIN_MAIN"},
        {{"Set Gamemode Quickrace", "Go to Best Weather Page"}, "KV2_RACE_OPTIONS"},
        {{"Check, then goto practice"}, "SELECTCIRCUITPAGE"},
        {{"Go to Best Weather Page"}, "KV2_MAINMODE_TEMP WEATHER"},
        {{"Check, then exit game"}, "EXIT GAME"},
        {{"Detect and Load Default device"}, "NO CONTROLLER"},
        {{"Bounce Back to Main"}, "KV2_MAIN"},
    };
    std::string pages;
    for (const auto& each : cases) pages += PageBlock(each.page);
    GameMenus menus({.script = ScriptOf(LayerBlock("MAIN", pages))});
    for (const auto& [commands, page] : cases) {
        for (const std::string_view command : commands) EXPECT_EQ(RunCode(command), 0);
        EXPECT_EQ(menus.Page(), page);
    }
    EXPECT_EQ(RunCode("save profile"), -1);
    ASSERT_EQ(GetRunCodeNames().size(), 53u);
    for (const std::string_view name : GetRunCodeNames()) EXPECT_EQ(RunCode(name), 0) << name;
    EXPECT_THAT(menus.ReadTrace(), HasSubstr("Could not run the mod development program"));
}

TEST(RunCode, RewritesTheMultiplayerFilter) {
    const std::string lists =
        Gizmo("Generic_SelectBox", "NAME=GOODLIST") + Gizmo("Generic_SelectBox", "NAME=BADLIST");
    const std::string pages =
        PageBlock("KV2_MAIN", lists) + PageBlock("BUTTONS", Gizmo("Generic_Button_Normal", "NAME=ADD"));
    GameMenus menus({.script = ScriptOf(LayerBlock("MAIN", pages))});
    auto &good = menus.Find<Options_ScrollingSelect>("GOODLIST"),
         &bad = menus.Find<Options_ScrollingSelect>("BADLIST");
    filteredVehicles.classNames = {"GT", "Cup", "Kart"};
    for (const std::string& name : filteredVehicles.classNames) bad.AddItem(name);
    const auto run = [&](std::string_view command) {
        RunCode(command, &good);
        return mpFile->filterListText.current;
    };
    bad.SelectIndex(1);
    RunCode("Multi Filter add", menus.Screens().FindGizmo("ADD"));
    EXPECT_EQ(mpFile->filterListText.current, "Cup ") << "from another page";
    EXPECT_EQ(run("Multi Filter add"), "Cup GT ");
    good.SelectIndex(0);
    EXPECT_EQ(run("Multi Filter remove"), "GT ");
    EXPECT_TRUE(bad.ContainsText("Cup"));
    EXPECT_EQ(run("Multi Filter invert all"), "Cup Kart ");
    EXPECT_EQ(run("Multi Filter add all"), "GT Cup Kart ");
    EXPECT_EQ(run("Multi Filter remove all"), "");
}

TEST(RunCode, TimesOfDayHaveTwelveHours) {
    for (const auto& [text, shown] : {std::pair("0:5", "12:05 AM"),
                                      {"13:30:15.6", "1:30:16 PM"},
                                      {"11:05:03", "11:05:03 AM"},
                                      {"12", "12:00 PM"},
                                      {"dusk", "dusk"}})
        EXPECT_EQ(FormatTimeOfDay(text), shown);
    EXPECT_EQ(FormatMinutesOfDay(750), "12:30 PM");
}

TEST(Chat, LinesReachEveryListInTheirDriversColour) {
    GameMenus menus({.commandLine = "+profile Player +testday"});
    auto& list =
        static_cast<Options_ChatList&>(menus.Screens().AddScreenGizmo(std::make_unique<Options_ChatList>()));
    list.SetRect({0, 0, 100000, 100});
    list.offsetPairs = {{}, {}, {}, {100000, 100}};
    list.Layout();
    SendChatMessage(dynMan->GetSlot(0)->GetDriverName() + ": hello");
    std::thread([] { AddChatOutputLine("The track is open"); }).join();
    menus.Wait(0.1f);
    ASSERT_EQ(list.GetItemCount(), 2);
    EXPECT_EQ(list.GetItem(0)->value, 0xFFFFCCFF) << "entry 17";
    EXPECT_EQ(list.GetItem(1)->value, fontColour);

    std::set<uint32_t> colours;
    for (uint32_t slot = 0; slot < 200; ++slot) colours.insert(GetDevColourBySlot(slot));
    EXPECT_EQ(colours.size(), 132u);
    EXPECT_EQ(GetDevColourForName("ABC!"), GetDevColourBySlot(3));
    EXPECT_THAT(menus.Read("Forgeyard/UserData/Log/devcolorbyslot.txt"), HasSubstr("Slot103: "));
}

// --- widgets --------------------------------------------------------------------------------------

TEST(SmartButton, ClicksWhenItHasTurnedAndUnselectsItsGroup) {
    using Smart = Options_SmartButton;
    const std::string keys = " ; ATTRIBUTESET=SMART ; ACTIONS=RELEASE { RUN_CODE=\"Toggle Credits\" ; }";
    GameMenus menus(
        {.script =
             ScriptOf(Frames("SMART", 9, {Smart::turningSelected, Smart::turningNormal}) +
                      LayerBlock("MAIN", PageBlock("KV2_MAIN", Gizmo("APP_Button_Smart", "NAME=LVL1" + keys) +
                                                                   Gizmo("APP_Button_Smart",
                                                                         "NAME=LVL2" + keys, {400, 100}))))});
    const int32_t& clicks = menuState.CreditsMode;
    menus.Drag(menus.Middle("LVL1"), {900, 600});
    menus.Wait(0.5f);
    EXPECT_EQ(clicks, 0);

    menus.Click("LVL1");
    EXPECT_EQ(clicks, 0);
    menus.Wait(0.3f);
    EXPECT_EQ(clicks, 1);
    EXPECT_EQ(menus.Find("LVL1").GetState(), Smart::selected);
    menus.Click("LVL2");
    menus.Wait(0.3f);
    EXPECT_EQ(clicks, 2);
    EXPECT_EQ(menus.Find("LVL1").GetState(), Smart::normal);
    EXPECT_EQ(menus.Find("LVL2").GetState(), Smart::selected);
}

TEST(VerticalNavBar, OpensOneMenuAndSlidesTheOthersAndTheirFriendsAway) {
    const std::string bar = Gizmo("APP_NavBar_Vertical",
                                  "NAME=NAVBAR ; CUSTOMDATA { Tab=Root { Tab=Race { Tab=Car { Do page=CAR ; "
                                  "} ; Tab=Track { VisOnUnselected=1 ; } ; } ; "
                                  "Tab=Rest { Friend=MARK ; FriendPos=(-20,3) ; } ; } ; }");
    GameMenus menus({.script = ScriptOf(LayerBlock(
                         "MAIN", bar + Gizmo("Generic_CheckBox", "NAME=MARK ; WIDTH_HEIGHT=(9,9)") +
                                     Button("ONE", "Select Menu One", {600, 100}) + PageBlock("KV2_MAIN") +
                                     PageBlock("CAR")))});
    const auto& navBar = menus.Find<Options_Vertical_Nav_Bar>("NAVBAR");
    const Options_BaseGizmo& mark = menus.Find("MARK");
    EXPECT_EQ(MenuPoint(mark.left, mark.top), MenuPoint(80, 148));

    menus.Click(MenuPoint{150, 120});
    EXPECT_EQ(navBar.GetOpenMenu(), 0);
    EXPECT_TRUE(mark.top >= 148 && mark.top < 228) << mark.top;
    menus.Screens().ActivateGizmoByName("NAVBAR");
    EXPECT_EQ(navBar.GetOpenMenu(), 0) << "it takes no click while it slides";
    menus.Wait(0.3f);
    EXPECT_EQ(mark.top, 228);
    menus.Click(MenuPoint{150, 160});
    EXPECT_EQ(menus.Page(), "CAR");
    EXPECT_EQ(navBar.GetOpenMenu(), 0);

    menus.Click("ONE");
    menus.Wait(0.3f);
    EXPECT_EQ(menus.Page(), "KV2_MAIN");
    EXPECT_EQ(mark.top, 148);
    menus.Click("ONE");
    RunCode("Reset Main Nav Menu");
    EXPECT_EQ(navBar.GetOpenMenu(), -1);
    EXPECT_EQ(mark.top, 148);
}

TEST(GameMessage, SlidesInStaysThreeSecondsOrIsThereAtOnce) {
    GameMenus menus;
    const Options_BaseGizmo& line = menus.Find(APP_TextValue_GameMessage);
    ShowGameMessage("Saved", false);
    menus.Frame();
    EXPECT_EQ(line.GetState(), Options_GameMessage::slidingIn);
    menus.Wait(2.9f);
    EXPECT_EQ(line.caption1, "Saved");
    menus.Wait(0.5f);
    EXPECT_EQ(line.caption1, "");
    EXPECT_EQ(GetGameMessage(), "");

    ShowGameMessage("Loading", true);
    EXPECT_EQ(line.caption1, "Loading");
    menus.Frame();
    EXPECT_EQ(line.GetState(), Options_GameMessage::showing);
}

TEST(Credits, NameThePlayerRollAndGiveWayToTheMods) {
    GameMenus menus({.script = PageOf(Gizmo("APP_Animation_Credits", "WIDTH_HEIGHT=(400,400)")),
                     .prepare = [](StartFolder& folder) {
                         folder.Write(uiFolder + "credits.txt",
                                      "<titel>\r\nDriver\r\n\r\nand <Your Name Here>\r\n<TITEL>\r\n");
                         folder.Write(uiFolder + "examplecredits.txt", "<TITEL>\nThe mod\n");
                     }});
    const auto& credits = menus.Find<Options_Credits>(APP_Animation_Credits);
    EXPECT_THAT(credits.strings, ElementsAre("Driver"));
    EXPECT_EQ(credits.GetLines().at(3).text, "Player");
    const int before = credits.GetFirstLineTop();
    menus.Wait(0.2f);
    EXPECT_EQ(credits.GetFirstLineTop(), before - 10);
    for (const char* title : {"The mod", "Driver"}) {
        RunCode("Toggle Credits");
        menus.Frame();
        EXPECT_THAT(credits.strings, ElementsAre(title));
    }
}

}  // namespace
