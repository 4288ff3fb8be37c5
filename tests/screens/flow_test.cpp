// From the program's start through the menus into a session, between monitor and driving, and out again.
#include <gmock/gmock.h>

#include <thread>

#include "camera/cameramanager.h"
#include "camera/replay/replayman.h"
#include "content/career/career.h"
#include "content/catalogue/trackcatalogue.h"
#include "game/automode.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/osman.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "hud/messagecenter.h"
#include "input/controller.h"
#include "input/hwinput.h"
#include "platform/window.h"
#include "racecontrol/sessiontypes.h"
#include "racecontrol/vehiclescoring.h"
#include "scene/scene.h"
#include "screens/lists/carousel.h"
#include "screens/menustate.h"
#include "support/gamemenus.h"
#include "support/session.h"
#include "support/testinput.h"
#include "ui/flow/exitmenu.h"
#include "ui/menucommands.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"
#include "world/vidman.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// The count goes into the weekend's mode whichever mode is current, so set it before the session
// starts. The player comes on top of it: with 2 here the session has three active cars, as a test
// below checks.
void SetOpponents(int count) { playerFile->mode[grandPrixMode].opponents.SetClamped(count); }

// Goes to a race with a standing start, which waits for the player.
void GoToRace(GameMenus& menus) {
    SetOpponents(1);
    playerFile->mode[grandPrixMode].formationLap.SetClamped(0);
    // The two settings above are those of grandPrixMode. This call puts the quick race's game mode
    // in force before the session is built from them.
    RunCode("Set Gamemode Quickrace");
    menus.StartSession();
    // ASSERT_TRUE returns from this function only, not from the test that called it, so after a
    // failure here the caller goes on and its own checks fail too.
    ASSERT_TRUE(menus.WaitUntil([] { return game->IsRaceSession() && game->IsPaused(); }, 1));
}

// Here the player sits in the car. GoToRace alone stops at the monitor with the race paused, which
// is what tests need that prepare something before driving.
void DriveRace(GameMenus& menus) {
    GoToRace(menus);
    menus.Drive();
}

// One round trip is made twice, because the second pass starts from whatever the first has left
// behind: the check of the page at the top of the loop is also the check that the way back was
// complete.
TEST(MenuFlow, GoesToTheTrackAndBackTwiceAndEndsWithTheProfileSaved) {
    GameMenus menus;
    SetOpponents(0);
    for (int visit = 0; visit < 2; ++visit) {
        ASSERT_EQ(menus.Page(), "KV2_MAIN");
        menus.Click("Test day");
        menus.Click(APP_Button_CircuitSelect);
        ASSERT_TRUE(menus.IsInSession());
        EXPECT_EQ(menus.Page(), "MONITORPAGE");
        EXPECT_TRUE(options->monitorMode);
        // A test day is a session without a race, so choosing it has to bring the number of race
        // sessions down to zero.
        EXPECT_EQ(playerFile->Current().numRaceSessions, 0);

        menus.Drive();
        EXPECT_FALSE(options->monitorMode || hwInput->mouse.IsVisible());
        menus.Wait(0.5f);
        menus.Key(ScanCode::escape);
        ASSERT_TRUE(menus.WaitUntil([] { return options->monitorMode; }, 1));
        menus.Wait(0.2f);
        EXPECT_EQ(menus.Page(), "MONITORPAGE") << "the key that has left the car does nothing here";
        EXPECT_TRUE(hwInput->mouse.IsVisible());

        // This is a press of its own. The one above was used up on leaving the car, and the wait
        // in between shows that it did not reach the monitor's page as well.
        menus.Key(ScanCode::escape);
        menus.Click(APP_Button_BackToMain);
        menus.Frame();
        EXPECT_FALSE(menus.IsInSession() || options->monitorMode);
    }
    // The value is changed just before the exit, so finding it in Player.plr below proves that the
    // file was written after this point and not merely left over from the start.
    playerFile->location.Set("Larkfield");
    menus.Key(ScanCode::escape);
    EXPECT_EQ(menus.Page(), "EXIT GAME");
    menus.Key(ScanCode::enter);
    EXPECT_TRUE(menus.HasEnded());
    // Both conditions tell an orderly end from a failed one: the screens have been taken down, and
    // menusFailed, which a missing script sets, has stayed clear.
    EXPECT_FALSE(optionsScreens || options->menusFailed);
    EXPECT_THAT(menus.Read("Forgeyard/UserData/Player/Player.plr"), HasSubstr("Location=\"Larkfield\""));
}

TEST(MenuFlow, AQuickRaceIsThreeClicksAwayAndEndsAtTheMonitor) {
    GameMenus menus;
    SetOpponents(1);
    playerFile->mode[grandPrixMode].raceLaps.SetClamped(1);
    playerFile->mode[grandPrixMode].formationLap.SetClamped(0);
    // Click takes a caption as well as the name of a widget type. The types are written as strings
    // here so that one array can hold all three steps.
    for (const char* button : {"Quick race", "APP_Button_CircuitSelect", "APP_Button_ToRealtime"})
        menus.Click(button);
    ASSERT_TRUE(menus.WaitUntil([] { return game->GetSessionPhase() == SessionPhase::green; }, 30));
    VehicleSlot& player = *dynMan->GetPlayerSlot();
    EXPECT_FALSE(player.vehicle->IsInGarage());
    // Nothing in this test steers, so the AI gets the car and drives the single lap that raceLaps
    // asks for. The return to the monitor then has to come from the finish and not from a key.
    player.ToggleAIControl();
    ASSERT_TRUE(menus.WaitUntil([] { return options->monitorMode; }, 300));
    menus.Wait(0.2f);
    EXPECT_EQ(player.scoring->finishStatus, finishedVehicle);
    EXPECT_EQ(player.scoring->laps, 1);
}

TEST(MenuFlow, AfterATestDayTheWeekendsSessionsAreChosenAnew) {
    GameMenus menus;
    // The comma operator fixes the order: the click is carried out first, and the page is read
    // after it.
    const auto click = [&](const char* button) { return menus.Click(button), menus.Page(); };
    EXPECT_EQ(click("Test day"), "SELECTCIRCUITPAGE");
    EXPECT_EQ(click("Rules"), "RULES");
    EXPECT_EQ(click("Weather"), "KV2_MAINMODE_TEMP WEATHER") << "that of the only session";
    EXPECT_EQ(click("Back"), "SELECTCIRCUITPAGE");
    EXPECT_EQ(click("Back"), "KV2_MAIN");
    EXPECT_EQ(click("Race weekend"), "SESSIONS");
    // The click turns the box over, so a count of 1 means that it was off before. Had a race still
    // been chosen, the same click would have taken it away.
    menus.Click(APP_CheckBox_RunRace1);
    EXPECT_EQ(playerFile->mode[grandPrixMode].numRaceSessions, 1);
}

TEST(MenuFlow, FromACareerTheSettingsLeadBackToTheWeekend) {
    GameMenus menus;
    // The career is opened first, so that the settings are entered from there. Back must then
    // restore the weekend's mode as well as the page.
    for (const char* button : {"Career", "Settings", "Back"}) menus.Click(button);
    EXPECT_EQ(menus.Page(), "KV2_MAIN");
    EXPECT_EQ(playerFile->GetGameMode(), grandPrixMode) << "where its cars and tracks are chosen for";
}

TEST(MenuFlow, TheWeekendsSettingsReachTheSessionUnlessThereIsNobodyToRace) {
    GameMenus menus;
    menus.GoTo("SELECTCIRCUITPAGE");
    GameModeSettings& weekend = playerFile->mode[grandPrixMode];
    // No car belongs to this class, so the two opponents asked for cannot be found, and the menus
    // must say so instead of starting a session for the player alone.
    weekend.allowedVehicles.Set("NoSuchClass");
    SetOpponents(2);
    menus.Click(APP_Button_CircuitSelect);
    EXPECT_EQ(menus.Page(), "NO_OPPONENTS");
    // Escape leaves the message, and the same button can be tried again at once. With every class
    // allowed, the two opponents and the player make 3 cars.
    menus.Key(ScanCode::escape);
    weekend.allowedVehicles.Set("*");
    menus.Click(APP_Button_CircuitSelect);
    ASSERT_TRUE(menus.IsInSession());
    EXPECT_EQ(dynMan->GetActiveCount(), 3);
}

TEST(MenuFlow, ASessionThatEndsFromOutsideTakesItsPagesWithIt) {
    GameMenus menus({.commandLine = "+profile Player +testday"});
    ASSERT_TRUE(menus.IsInSession());
    EXPECT_EQ(menus.Page(), "MONITORPAGE");
    // The flag is set by hand so that the end of the session has something to clear. If it stayed
    // set, it would reach into the next session.
    dynMan->keepCurrentField = true;
    // A page that belongs to the session is open when LeaveSession is called directly, so the
    // pages have to be closed by the session's end and not by a button.
    menus.GoTo("LEAVE_SESSION");
    menus.LeaveSession();
    // These frames give the command line its chance to start the test day a second time, which
    // must not happen.
    menus.Wait(0.1f);
    EXPECT_FALSE(menus.IsInSession()) << "the command line counts once";
    EXPECT_EQ(menus.Page(), "KV2_MAIN");
    EXPECT_FALSE(dynMan->keepCurrentField);

    // The first pages of menus and session are missing, as when somebody has deleted them in the menu
    // builder.
    menus.Screens().FindPage("KV2_MAIN")->SetName("NEW");
    // The pages stay where they are and lose only their names, so a search for KV2_MAIN or
    // MONITORPAGE finds nothing. The expectations below want the renamed pages to come up all the
    // same, at the start of a session, on the way back from the settings and after the session.
    menus.Screens().FindPage("MONITORPAGE")->SetName("NEW MONITOR");
    menus.StartSession();
    EXPECT_EQ(menus.Page(), "NEW MONITOR");
    for (const char* button : {"Settings", "Back"}) menus.Click(button);
    EXPECT_EQ(menus.Page(), "NEW MONITOR");
    menus.LeaveSession();
    menus.Wait(0.1f);
    EXPECT_EQ(menus.Page(), "NEW");
}

// How the pages are spread must make no difference to which of them go with the session, so the
// same steps run for four divisions. The trace adds the number of the division to a failure.
TEST(MenuFlow, HoweverPagesAreDividedNoneOutlivesItsSession) {
    for (const PageDivision division :
         {PageDivision::asWritten, PageDivision::apart, PageDivision::together, PageDivision::halves}) {
        SCOPED_TRACE(int(division));
        GameMenus menus({.commandLine = "+profile Player +testday", .division = division});
        // The garage is the page on show when the session ends, which makes it the likeliest one
        // for GoBack to return to afterwards.
        menus.GoTo("GARAGE_GENERAL");
        menus.LeaveSession();
        menus.Wait(0.1f);
        EXPECT_EQ(menus.Page(), "KV2_MAIN");
        menus.Screens().GoBack();
        menus.Frame();
        EXPECT_EQ(menus.Page(), "KV2_MAIN") << "no way back leads into the garage";
    }
}

TEST(MenuFlow, ALostConnectionEndsOnlyTheSessionThatHadIt) {
    GameMenus menus;
    SetOpponents(0);
    menus.StartSession();
    NotifyNetworkSessionEnded();  // the next frame ends the session, and hears of the loss after that
    // The request comes from another thread through RunOnMainThread. Joining that thread before
    // the frame makes sure that the request is queued when the frame runs; otherwise the test
    // would depend on timing.
    std::thread([] { game->RunOnMainThread([] { options->endSessionRequested = true; }); }).join();
    menus.Frame();
    ASSERT_FALSE(menus.IsInSession());
    // The notice of the loss is dealt with in these frames, while there is no session. If it were
    // kept, it would end the next session during the second wait below.
    menus.Wait(0.1f);
    menus.StartSession();
    menus.Wait(0.1f);
    EXPECT_TRUE(menus.IsInSession());
}

TEST(MenuFlow, QuittingAtTheMonitorEndsTheProgram) {
    GameMenus menus({.commandLine = "+profile Player +testday"});
    // The command does not end the program by itself. It puts up a question first, and the key
    // combination is pressed while that page is open.
    RunCode("Check, then exit game");
    EXPECT_EQ(menus.Page(), "CHAMPIONSHIP START NEW SEASON WANING");
    menus.Key(TypedKey::ctrl | TypedKey::alt | ScanCode::backspace);
    EXPECT_TRUE(menus.HasEnded());
    EXPECT_FALSE(optionsScreens);
}

TEST(MenuFlow, ACommandSkipsTheMonitor) {
    // The whole menu is one page with one button, so nothing but the button's RUN_CODE action can
    // start the session and leave the monitor.
    GameMenus menus({.script = PageOf(
                         Gizmo("Generic_Button_Normal",
                               "NAME=GO ; ACTIONS=RELEASE { RUN_CODE=\"Go to realtime skip monitor\" ; }"))});
    // This test chooses no mode, so the opponents are set for whichever mode is current, and not
    // through SetOpponents.
    playerFile->Current().opponents.SetClamped(0);
    menus.Click("GO");
    ASSERT_TRUE(menus.IsInSession());
    EXPECT_TRUE(menus.WaitUntil([] { return !options->monitorMode; }, 1));
}

TEST(MenuFlow, WhoSkipsTheMonitorGoesStraightToTheCarAndFromThereToTheMainMenu) {
    // std::pair deduces const char* for the first row, so options of different lengths fit into
    // the same list.
    for (const auto& [start, session] :
         {std::pair("+testday", SessionNumber::practice), {"+quickrace", SessionNumber::race}}) {
        SCOPED_TRACE(start);
        GameMenus menus({.commandLine = std::string("+profile Player +skipmonitor ") + start});
        ASSERT_TRUE(menus.WaitUntil([] { return !options->monitorMode; }, 1));
        menus.Wait(0.5f);
        ASSERT_TRUE(menus.IsInSession());
        EXPECT_EQ(game->GetSession(), session);

        menus.Key(ScanCode::escape);
        menus.Wait(0.5f);
        // The same key leads to two places. Practice is left for the main menu straight away. In a
        // race the car counts as retired and the player stays at the monitor, where skipping must
        // be off by then, or he would be sent on again.
        if (session == SessionNumber::race) {
            EXPECT_TRUE(options->monitorMode) << "the car has retired";
            EXPECT_FALSE(options->IsSkippingMonitor());
        } else {
            EXPECT_FALSE(menus.IsInSession());
            EXPECT_EQ(menus.Page(), "KV2_MAIN");
        }
    }
}

TEST(MenuFlow, WhoseControllerOrKeyIsNotThereIsToldInTheCar) {
    GameMenus menus;
    // Each call starts a race from the menus, gets into the car, looks for the message and leaves
    // the session again, so that the next call begins from the same place with another assignment
    // or controller.
    const auto isTold = [&](bool drivesHimself = true) {
        GoToRace(menus);
        // The player's slot belongs to the running session, so this cannot come before GoToRace.
        // It has to come before Drive, because the messages are read right after it.
        if (!drivesHimself) dynMan->GetPlayerSlot()->ToggleAIControl();
        menus.Drive();
        const auto isIt = [](const MessageLine& line) {
            // A part of the key is enough, so the rest of the message can be reworded without
            // breaking this test.
            return line.key.find("Settings, Controls") != line.key.npos;
        };
        // The lines are read before LeaveSession, so the answer does not depend on what the end of
        // the session does to the messages.
        const bool told = std::ranges::any_of(messageCenter.messages.GetLines(), isIt);
        menus.LeaveSession();
        return told;
    };
    EXPECT_FALSE(isTold());
    // While no wheel is connected, nothing answers to this assignment. In the loop below a wheel
    // with three axes provides it and one with two does not.
    controller->assignments[CC_Brake].current = {1, 5};
    EXPECT_TRUE(isTold());
    EXPECT_FALSE(isTold(false)) << "the AI needs none";
    for (const int axes : {2, 3}) {  // a wheel without the brake's axis, and one with it
        // The wheel exists until the end of the loop's body, so the first is gone before the
        // second appears, and none is left for the last check.
        const VirtualController wheel({.axes = axes});
        EXPECT_EQ(isTold(), axes == 2);
    }
    controller->assignments[CC_Brake].current = {};
    EXPECT_TRUE(isTold()) << "it has no key either";
}

TEST(MenuFlow, ASpectatorWhoEscapesAutomaticallyStaysUntilHisDriverHasComeAndGone) {
    GameMenus menus({.commandLine = "+profile Player +testday +autoescape"});
    mpFile->spectatorMode.SetClamped(true);
    // No driver has this name. The program must not take that for a driver who has left, although
    // it is told to escape automatically.
    mpFile->spectateVehicle.Set("Nobody");
    menus.Drive();
    menus.Wait(0.2f);
    // The name is given in capitals, so it has to be matched without regard to case. From here on
    // the driver counts as having been there.
    mpFile->spectateVehicle.Set(UpperCase(dynMan->GetSlot(0)->GetDriverName()));
    menus.Wait(0.2f);
    EXPECT_FALSE(menus.HasEnded());
    // Now the same absence that was harmless at the beginning ends the program, because the driver
    // has been seen in between.
    mpFile->spectateVehicle.Set("Nobody");
    menus.Wait(0.2f);
    EXPECT_TRUE(menus.HasEnded());
}

TEST(MenuFlow, TheSideScreensShowTheTrackOnlyWhileDriving) {
    // 480 by 120 is room for three pictures of 160 by 120 side by side. It is set in the
    // preparation, so that the program finds it when it starts.
    const auto threeScreens = [](StartFolder&) { config->CustomVidRes = {480, 120}, config->SubViews = 2; };
    GameMenus menus({.commandLine = "+profile Player +testday", .prepare = threeScreens});
    // A view that does not exist counts as not shown, so 0 alone could also mean that the views
    // are missing. The 2 while driving proves that both are there and are switched.
    const auto countShown = [] {
        int shown = 0;
        for (const char* name : {"LEFTVIEW", "RIGHTVIEW"})
            if (const View* side = vidMan->trackScene->FindView(name))
                shown += bool(side->flags & View::enabled);
        return shown;
    };
    EXPECT_EQ(countShown(), 0);
    menus.Drive();
    EXPECT_EQ(countShown(), 2);
    menus.LeaveDriving();
    EXPECT_EQ(countShown(), 0);
}

TEST(MenuFlow, AnotherPackageOfMenusIsTakenUpAndPutAway) {
    // The second package has a single button, the one that resets the menus. Once it is in use,
    // that button is the only way back the test has.
    const auto addPackage = [](StartFolder& folder) {
        folder.Write("Forgeyard/Options/Plain/plain.osc", PageOf(Gizmo("APP_Button_Reset_UI", "NAME=PLAIN")));
    };
    GameMenus menus({.script = PageOf(Gizmo("APP_Button_Cycle_UI") +
                                      Gizmo("APP_Selbox_OptionsScalingScroll", {}, {100, 300})),
                     .prepare = addPackage,
                     .window = true});
    EXPECT_EQ(menuState.SelectedUIScript, "UIDATA\\ui.osc");
    menus.Find<Options_MouselessScrollBox>(APP_Selbox_OptionsScalingScroll).CentreOn(0);
    menus.Click(APP_Button_Cycle_UI);
    EXPECT_EQ(playerFile->optionsFile.current, "plain.osc");
    menus.Click("PLAIN");
    // The button for cycling stands in the first package's script and not in the second's, so
    // finding it shows that the first menus are back on the screen.
    EXPECT_TRUE(FindOnShownPage(APP_Button_Cycle_UI));
    EXPECT_FALSE(menus.HasEnded());
}

TEST(MenuFlow, LeavingARaceRetiresTheCarAndWithoutAPictureNothingIsAsked) {
    GameMenus menus;
    GoToRace(menus);
    // The menus are left on a garage page before driving, so that they have a page to return to
    // which is of no use to a retired car.
    ASSERT_TRUE(optionsScreens->GoToPage("GARAGE_GENERAL"));
    menus.Drive();
    EXPECT_FALSE(game->IsPaused());
    // This test asks for no window, so Escape leaves the car directly. With a window the same key
    // opens the exit menu, as a later test shows.
    menus.Key(ScanCode::escape);
    menus.Wait(0.2f);
    EXPECT_TRUE(options->monitorMode);
    EXPECT_EQ(dynMan->GetPlayerSlot()->scoring->finishStatus, retiredVehicle);
    EXPECT_EQ(menus.Page(), "MONITORPAGE") << "not the setup of a car that is out";
}

TEST(MenuFlow, GettingIntoTheCarEndsAReplayAtTheMonitor) {
    GameMenus menus;
    GoToRace(menus);
    cameraManager->SelectView(ViewType::swingman, false);
    // This is only a request. The replay becomes active in a later frame, so the test waits before
    // it checks viewActive.
    replayMan->viewRequested = true;
    menus.Wait(0.1f);
    ASSERT_TRUE(replayMan->viewActive);
    menus.Drive();
    menus.Wait(0.1f);
    EXPECT_FALSE(replayMan->viewActive || game->IsPaused());
    EXPECT_NE(cameraManager->GetViewType(), ViewType::swingman);
}

TEST(MenuFlow, WhoLeavesHisCarInTheReconnaissanceLapsIsNotOutOfTheRace) {
    for (const int32_t phase : {SessionPhase::pitsOpen, SessionPhase::green}) {
        GameMenus menus;
        playerFile->mode[grandPrixMode].reconnaissance.SetClamped(1);
        DriveRace(menus);
        // The phase is set by hand instead of being waited for. With the pits open the car keeps
        // running after its driver has left it; under green the same step takes it out of the
        // race.
        game->SetSessionPhase(phase);
        const VehicleScoring& scoring = *dynMan->GetPlayerSlot()->scoring;
        GoToOptions(true);
        menus.Wait(0.1f);
        EXPECT_EQ(scoring.IsRunning(), phase == SessionPhase::pitsOpen);
    }
}

TEST(MenuFlow, AClickInAFrameInWhichTheWheelWasTurnedStillCounts) {
    GameMenus menus;
    using Message = platform::WindowMessage;
    const std::string before = menus.Page();
    menus.MoveTo(menus.Middle("Career"));
    // Press and release both arrive before the next frame, and the wheel follows them. A frame
    // that looked only at the latest mouse message would see the wheel and miss the click.
    for (const int down : {1, 0}) osMan->WindowProc({.kind = Message::mouseButton, .value = down});
    osMan->WindowProc({.kind = Message::mouseWheel, .value = 1});
    menus.Wait(0.2f);
    EXPECT_NE(menus.Page(), before);
}

TEST(MenuFlow, AnExitMenuThatIsOpenWhenDrivingEndsDoesNotWaitForTheNextTime) {
    GameMenus menus;
    menus.StartSession();
    menus.Drive();
    // The open menu is set directly, without a key. If driving ended without resetting it, the
    // next drive would begin with the menu still open.
    options->RealtimeExitRequest = RealtimeExit::menuOpen;
    GoToOptions(false);  // as when the last car that can be watched leaves a server
    menus.Drive();
    EXPECT_EQ(options->RealtimeExitRequest, RealtimeExit::driving);
}

TEST(MenuFlow, TheExitMenuPausesAndCancelsRestartsOrLeaves) {
    GameMenus menus({.prepare = [](StartFolder&) { config->CustomVidRes = {320, 240}; }, .window = true});
    playerFile->shadows.SetClamped(0);
    DriveRace(menus);
    const ExitMenu& exitMenu = *options->exitMenu;
    // Each call opens the menu with Escape and clicks one entry, as a player would. The ASSERT
    // leaves this lambda only; the test itself goes on.
    const auto choose = [&](ExitMenu::Entry entry) {
        menus.Key(ScanCode::escape);
        ASSERT_EQ(options->RealtimeExitRequest, RealtimeExit::menuOpen);
        EXPECT_TRUE(game->IsPaused() && hwInput->mouse.IsVisible());
        menus.Wait(0.1f);
        // The row is looked up each time because the entries change with the race: at first there
        // are three without a restart, and restartRace is chosen once the phase is green.
        const size_t row = std::ranges::find(exitMenu.GetEntries(), entry) - exitMenu.GetEntries().begin();
        const FlatRect middle = exitMenu.GetRowRect(row).Part({0.5f, 0.5f});
        // The row lies in pixels of the 320 by 240 picture, while Click expects the menus' own
        // units. Multiplying before dividing keeps the precision of whole numbers: pixel 160
        // becomes half of designSize.width.
        menus.Click(
            MenuPoint{int(middle.x) * designSize.width / 320, int(middle.y) * designSize.height / 240});
    };
    choose(ExitMenu::cancel);
    EXPECT_THAT(exitMenu.GetEntries(),
                ElementsAre(ExitMenu::exitToMonitor, ExitMenu::instantReplay, ExitMenu::cancel));
    EXPECT_FALSE(game->IsPaused() || options->monitorMode);
    for (const int last : {ScanCode::escape, ScanCode::enter}) {
        for (const int key : {ScanCode::escape, ScanCode::enter}) menus.Key(uint16_t(key));
        EXPECT_EQ(options->RealtimeExitRequest, RealtimeExit::menuOpen) << "nothing has been chosen";
        // No entry is marked when the menu opens, which is why Enter did nothing above. Three
        // steps down reach the third of three entries, cancel; Enter then chooses it, and Escape
        // closes the menu as well. The plus signs make the codes int, the type of last, so that
        // the list has one type.
        for (const int key : {+ScanCode::down, +ScanCode::down, +ScanCode::down, last})
            menus.Key(uint16_t(key));
        menus.Wait(0.1f);
        EXPECT_FALSE(game->IsPaused() || options->monitorMode) << "the keys alone cancel it as well";
    }
    HoldKey(ScanCode::escape, true);
    EXPECT_TRUE(menus.WaitUntil([] { return game->IsPaused(); }, 0.2f));
    // This wait is meant to run out. A key that is held must not count as a second press, which
    // would close the menu again; the release and the new press below do that.
    EXPECT_FALSE(menus.WaitUntil([] { return !game->IsPaused(); }, 1)) << "the key is only held";
    HoldKey(ScanCode::escape, false);
    menus.Key(ScanCode::escape);

    game->SetSessionPhase(SessionPhase::green);
    // A restart sets the simulation's clock back, so a smaller time afterwards tells it from a
    // mere closing of the menu.
    const double before = game->GetSimTime();
    choose(ExitMenu::restartRace);
    EXPECT_LT(game->GetSimTime(), before);
    EXPECT_FALSE(game->IsPaused() || options->monitorMode);

    choose(ExitMenu::exitToMonitor);
    EXPECT_TRUE(menus.WaitUntil([] { return options->monitorMode; }, 0.2f));

    menus.Drive();
    playerFile->exitMenu.SetClamped(2);
    menus.Key(ScanCode::escape);
    // The race is finished by hand while the menu is open, so the timer for leaving has its reason
    // to start but must wait until the menu is closed.
    dynMan->GetPlayerSlot()->scoring->finishStatus = finishedVehicle;
    menus.Wait(0.1f);
    EXPECT_FALSE(options->leaveTimer) << "driving does not end under the menu";
    menus.Key(ScanCode::escape);
    menus.Wait(0.1f);
    // Once the timer is armed, Escape does not open the menu again. It leaves for the monitor at
    // once and without a pause.
    options->ArmLeaveTimer(5);
    menus.Key(ScanCode::escape);
    EXPECT_TRUE(menus.WaitUntil([] { return options->monitorMode; }, 0.2f)) << "he is leaving already";
    EXPECT_FALSE(game->IsPaused());
}

TEST(MenuFlow, AnAbandonedSeasonRaceIsRunToItsEndAndCountsOnce) {
    GameMenus menus;
    playerFile->mode[championshipMode].opponents.SetClamped(3);
    menus.Click("Career");
    menus.Click(menus.Inside("App_Selbox_SeasonList", 20, 8));
    for (const char* button : {"New season", "Next", "Enter season", "Go to track"}) menus.Click(button);
    ASSERT_TRUE(menus.WaitUntil([&] { return menus.IsInSession(); }, 1));
    EXPECT_EQ(GetCurrentTrackEntry()->name, career.GetCurrentRaceInfo(0).trackName);
    // The session is asked for directly, which takes the weekend to its race without driving the
    // sessions before it.
    options->requestedSession = SessionNumber::race;
    ASSERT_TRUE(menus.WaitUntil([] { return game->IsRaceSession(); }, 1));
    menus.Frame();
    RunCode("Check, then goto Main");
    // The command above can stop at a question and hold its action back. This one carries that
    // action out, as an answer to the question would.
    RunCode("Run delayed Action");
    EXPECT_EQ(menuResult, MenuResult::sessionEnded);
    // The index was 0 while the first race was on. Counting the race twice would make it 2, and
    // not counting it would leave it at 0.
    EXPECT_EQ(career.GetCurrentRaceIndex(), 1);
    EXPECT_EQ(menus.Page(), "KV2_MAIN");
}

TEST(MenuFlow, IdleMenusStartTheDemonstrationWhichEscapeEnds) {
    GameMenus menus;
    SetOpponents(1);
    // With a launch time of 0 no idle time is needed, so the next frame starts the demonstration.
    config->Mode = Config::QuickRace, config->LaunchTime = 0;
    menus.Frame();
    // The time is raised again once the session runs. Otherwise the menus would start another
    // demonstration as soon as Escape had led back to them, and the last check would fail.
    config->LaunchTime = 1000;
    ASSERT_TRUE(menus.IsInSession());
    menus.Wait(0.2f);
    EXPECT_TRUE(game->IsRaceSession() && !options->monitorMode);
    menus.Key(ScanCode::escape);
    EXPECT_FALSE(menus.IsInSession() || menus.HasEnded() || autoMode->IsActive());
}

TEST(MenuFlow, WithoutAScriptTheProgramEndsWithAnError) {
    const GameMenus menus({.prepare = [](StartFolder& folder) {
        // The package that the menus start with is gone. What is written next has one page among
        // the settings and no first page, so there is a script to read but nothing to begin with.
        std::filesystem::remove(folder.folder / "Forgeyard/Options/UIDATA/ui.osc");
        folder.Write("Forgeyard/Options/Core/core.osc", LayerBlock("SETTINGS", PageBlock("DIFFICULTY")));
    }});
    EXPECT_TRUE(menus.HasEnded() && options->menusFailed);
}

TEST(MenuFlow, ABatchRunsEveryTrackOrEveryUsableFileOfItsList) {
    Session session;
    // The options are in capitals here and in small letters below, and both are understood. Given
    // together, skipping the options prevails: the setup succeeds and no batch step is traced.
    options->ParseCommandLine("+BATCH +SKIPOPTIONS");
    EXPECT_TRUE(options->skipOptions);
    ASSERT_EQ(game->Setup(), 0);
    EXPECT_THAT(session.ReadTrace(), Not(HasSubstr("Batch step")));

    const auto runBatch = [] {
        options->ParseCommandLine("+batch");
        std::vector<std::string> events;
        // Setup returns 0 for as long as the batch has something to run. Its first other result
        // ends the loop, so the list holds one entry, track and laps, for each step.
        while (game->Setup() == 0)
            events.push_back(FormatText("%s %d", GetCurrentTrackEntry()->name.c_str(),
                                        int(playerFile->Current().raceLaps)));
        return events;
    };
    const std::vector<std::string> tracks = runBatch();
    ASSERT_EQ(int(tracks.size()), GetTrackCount());
    EXPECT_THAT(tracks.front(), testing::StartsWith(GetTrackEntry(0)->name));

    // Four lines of the list must lead to no run: the comment, the empty line, a file that does
    // not exist and the list's own name. The two that are left give 2 and 30 laps, in the order of
    // the list.
    session.Write("Forgeyard/UserData/batch.txt", "// runs\nshort.txt\n\nmissing.txt\nbatch.txt\nlong.txt\n");
    session.Write("Forgeyard/UserData/short.txt", "GPRIX Race Laps=\"2\"\n");
    session.Write("Forgeyard/UserData/long.txt", "GPRIX Race Laps=\"30\"\n");
    EXPECT_THAT(runBatch(), ElementsAre(testing::EndsWith(" 2"), testing::EndsWith(" 30")));
}

}  // namespace
