// Makers divide their menus as they like, so every widget does its work on any page, beside any other, and
// also while a session runs.
#include <gtest/gtest.h>

#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/opponentfield.h"
#include "game/dynman.h"
#include "game/framelock.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "racecontrol/sessiontypes.h"
#include "screens/menustate.h"
#include "screens/multiplayer/passwords.h"
#include "support/gamemenus.h"
#include "vehicle/vehicle.h"

namespace {

const std::string& ChosenCar() { return playerFile->vehicleFile.current; }
const std::string& ChosenTrack() { return playerFile->sceneDescription.current; }

// A script with an empty first page, and a page for each of the widgets.
std::string PagesOf(std::span<const WidgetType> types) {
    std::string pages = PageBlock("KV2_MAIN");
    for (const WidgetType type : types) {
        const std::string_view name = GetWidgetTypeNames()[type];
        pages += PageBlock(name, Gizmo(name, "POS-W-H=(40,40,900,500)"));
    }
    return ScriptOf(LayerBlock("MAIN", pages));
}

TEST(AnyPage, ABrowserLeavesAloneWhatIsChosenBesideIt) {
    constexpr WidgetType browsers[] = {APP_Unique_Selbox_VehicleFileList, APP_SELBOX_VEHSCALINGSCROLL,
                                       APP_Selbox_VehicleTreeList,        APP_SpinBox_Profile_Vehicle,
                                       APP_SpinBox_Profile_Team,          APP_Selbox_TrackTreeList,
                                       APP_Selbox_TrackScalingScroll,     APP_Selbox_VenueButtonList,
                                       APP_Selbox_TrackButtonList,        APP_Selbox_TrackList,
                                       APP_Selbox_OpponentFilter};
    GameMenus menus({.script = PagesOf(browsers)});
    const std::string firstCar = ChosenCar();
    for (const WidgetType browser : browsers) {
        SCOPED_TRACE(GetWidgetTypeNames()[browser]);
        menus.GoTo(GetWidgetTypeNames()[browser]);
        menus.Frame();
        const bool atFirst = ChosenCar() == firstCar;
        const VehicleEntry& car = *FindVehicleEntry(atFirst ? "wren_84.veh" : GetPathFileName(firstCar));
        ChangePlayerVehicle(car);
        SelectTrackByName(ChosenTrack() == "Larkfield" ? "Rookmoor" : "Larkfield");
        SetCurrentTrackFiles(*playerFile);
        const std::string track = ChosenTrack();
        playerFile->mode[playerFile->GetGameMode()].allowedVehicles.Set("WREN");
        menus.Frame();
        filteredVehicles.Build("*", 0);  // as another list may do for itself
        menus.Frame();
        menus.GoTo("KV2_MAIN");
        EXPECT_EQ(ChosenCar(), car.file);
        EXPECT_EQ(ChosenTrack(), track);
        EXPECT_EQ(playerFile->mode[playerFile->GetGameMode()].allowedVehicles.current, "WREN");
    }
}

TEST(AnyPage, ATeamThatWasNamedForAnotherCarHasLapsed) {
    GameMenus menus({.script = PagesOf(std::array{APP_Unique_Selbox_VehicleFileList})});
    menuState.VehicleListTeam.Set("Siskin Motors", ChosenCar());
    const VehicleEntry& car = *FindVehicleEntry("wren_84.veh");
    ChangePlayerVehicle(car);
    menus.GoTo(GetWidgetTypeNames()[APP_Unique_Selbox_VehicleFileList]);
    menus.GoTo("KV2_MAIN");
    EXPECT_EQ(ChosenCar(), car.file);
    menuState.VehicleListTeam.Set("Siskin Motors", ChosenCar());
    menus.GoTo(GetWidgetTypeNames()[APP_Unique_Selbox_VehicleFileList]);
    menus.GoTo("KV2_MAIN");
    EXPECT_EQ(playerFile->team.current, "Siskin Motors");
}

// The player's own car may be missing from a list, as in a network game where somebody else drives it.
TEST(AnyPage, WhoseOwnCarIsNotOfferedTakesTheOneThatIsShown) {
    constexpr WidgetType browsers[] = {APP_Unique_Selbox_VehicleFileList, APP_SELBOX_VEHSCALINGSCROLL};
    GameMenus menus({.script = PagesOf(browsers), .prepare = [](StartFolder& folder) {
                         const std::string file = "Forgeyard/Vehicles/Wren/wren_84.veh";
                         std::string text = folder.Read(file);
                         folder.Write(file, text.replace(text.find("=\"WREN\""), 7, "=\"WREN AI_ONLY\""));
                     }});
    for (const WidgetType browser : browsers) {
        const VehicleEntry& own = *FindVehicleEntry("wren_84.veh");
        ChangePlayerVehicle(own);
        menus.GoTo(GetWidgetTypeNames()[browser]);
        menus.Frame();
        menus.GoTo("KV2_MAIN");
        EXPECT_NE(ChosenCar(), own.file) << GetWidgetTypeNames()[browser];
        menus.GoTo(GetWidgetTypeNames()[browser]);
        menus.Frame();
        ChangePlayerVehicle(own);
        menus.Frame();
        menus.GoTo("KV2_MAIN");
        EXPECT_EQ(ChosenCar(), own.file) << "chosen beside " << GetWidgetTypeNames()[browser];
        menus.GoTo(GetWidgetTypeNames()[browser]);
        menus.Frame();
        ChangePlayerVehicle(own);
        menus.Frame();
        const MenuPoint shown = menus.Middle(GetWidgetTypeNames()[browser]);
        menus.Click(
            {shown.x, browser == APP_SELBOX_VEHSCALINGSCROLL ? shown.y : menus.Find(browser).top + 5});
        menus.GoTo("KV2_MAIN");
        EXPECT_NE(ChosenCar(), own.file) << "then clicked in " << GetWidgetTypeNames()[browser];
    }
}

TEST(AnyPage, APasswordTypedWhereNobodyIsNamedIsForWhoeverIsNamedNext) {
    const struct {
        const char *first, *typed, *next, *shown;
    } cases[] = {{"", "secret", "own game", "secret"},
                 {"10.0.0.1", "secret", "own game", "secret"},
                 {"own game", "", "10.0.0.1", ""},
                 {"own game", "secret", "10.0.0.1", "secret"}};
    for (const auto& [first, typed, next, shown] : cases) {
        TypedPasswords passwords;
        passwords.ShowFor(first);
        passwords.shown = *first ? "first's" : "";
        passwords.ShowFor(first);  // every frame of the page shows it again
        if (*typed) passwords.shown = typed;
        passwords.ShowFor(next);
        EXPECT_EQ(passwords.shown, shown) << first << " to " << next;
        passwords.ShowFor(first);
        EXPECT_EQ(passwords.shown, *first ? "first's" : "");
    }
    TypedPasswords passwords;
    passwords.ShowFor(TypedPasswords::ownGame);
    passwords.shown = "secret";
    passwords.KeepFor(TypedPasswords::ownGame);  // the game is hosted from the next page
    passwords.ShowFor("10.0.0.1");
    EXPECT_EQ(passwords.shown, "") << "a stranger's server must not be told";
}

TEST(AnyPage, APasswordIsTypedWhereOneMayHostAndJoin) {
    const char* const widgets[] = {"TextInput_MultiGameName", "TextInput_MultiGamePassword",
                                   "TextInput_Multi_Host_IP_Address", "APP_Button_Multiplayer_Join",
                                   "APP_Unique_Selbox_Multiplayer_GameList"};
    std::string page;
    for (int y = 0; const char* widget : widgets) page += Gizmo(widget, {}, {100, y += 100});
    GameMenus menus({.script = PageOf(page)});
    menus.Click(TextInput_MultiGamePassword);
    menus.Type("sesame");
    menus.Key(ScanCode::enter);
    EXPECT_EQ(typedPasswords.shown, "sesame");
}

// Some widgets load another series. That is refused while cars of the current series are in the session.
TEST(AnyPage, EachWidgetMayBeClickedWhileARaceRuns) {
    std::string pages = PageBlock("MONITORPAGE");
    for (int32_t type = 0; type < widgetTypeCount; ++type)
        if (const std::string_view name = GetWidgetTypeNames()[size_t(type)]; !name.empty())
            pages += PageBlock(name, Gizmo(name, "POS-W-H=(40,40,900,500)"));
    GameMenus menus({.script = ScriptOf(LayerBlock("MAIN", PageBlock("KV2_MAIN") +
                                                               PageBlock("SELECTCIRCUITPAGE",
                                                                         Gizmo("APP_Button_CircuitSelect"))) +
                                        LayerBlock("SESSION", pages))});
    GameModeSettings& race = playerFile->mode[grandPrixMode];
    race.opponents.SetClamped(2), race.numQualSessions.SetClamped(0), race.formationLap.SetClamped(0);
    playerFile->runPractice1.SetClamped(false);
    const auto goOn = [&] {
        for (int i = 0; i < dynMan->GetActiveCount(); ++i) {
            const FrameLock lock;
            dynMan->GetSlot(i)->vehicle->SetTyreCompounds(1, 1, true, true);
        }
        menus.Wait(2);
    };
    for (int32_t type = 0; type < widgetTypeCount; ++type) {
        const std::string_view name = GetWidgetTypeNames()[size_t(type)];
        if (name.empty() || !menus.Screens().FindPage(name)) continue;
        SCOPED_TRACE(name);
        if (!menus.IsInSession()) menus.StartSession();
        menus.GoTo(name);
        menus.Frame();
        for (const MenuPoint point : {MenuPoint{60, 60}, {60, 95}, {490, 290}, {920, 60}, {920, 530}}) {
            if (menus.HasEnded() || !menus.IsInSession()) break;
            menus.Click(point);
        }
        ASSERT_FALSE(menus.HasEnded());
        if (menus.IsInSession() && type % 25 == 0) goOn();
    }
}

}  // namespace
