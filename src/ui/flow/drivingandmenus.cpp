// Between the menus and driving: into the car, out of it, and what each way changes. Changes of the session
// and the end of a race are in files of their own beside this one.
#include "ui/sessionflow.h"

#include "camera/cameramanager.h"
#include "camera/presentation/letterboxandlogos.h"
#include "camera/replay/replayman.h"
#include "devtools/editormenu.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/events/programevents.h"
#include "game/game.h"
#include "game/pluginmanager.h"
#include "game/settings/plrfile.h"
#include "game/settings/racechoice.h"
#include "hud/onscreen.h"
#include "input/capture.h"
#include "input/controller.h"
#include "input/forcefeedback.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "scene/scene.h"
#include "screens/frontend.h"
#include "screens/menustate.h"
#include "sound/soundman.h"
#include "ui/flow/introandracemovies.h"
#include "ui/menucommands.h"
#include "ui/options.h"
#include "ui/optionsscreens.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/garagesetup.h"
#include "world/vidman.h"

namespace {

VehicleSlot* GetActivePlayer() { return IsPlayerVehicleActive() ? dynMan->GetPlayerSlot() : nullptr; }

// The outer two of three screens show the track only while driving: the menus have the middle one alone.
void SetDrivingViews(bool driving) {
    if (!vidMan->trackScene) return;
    for (const std::string_view name : {"LEFTVIEW", "RIGHTVIEW"})
        if (View* side = vidMan->trackScene->FindView(name)) side->SetEnabled(driving);
}

// --- to driving -----------------------------------------------------------------------------------

void PrepareInputForDriving() {
    if (optionsScreens) optionsScreens->ReleaseKeyFocus(true);
    if (vidMan->cursorRequests == 0) HideMouseCursor();
    if (std::exchange(options->inputReinitRequested, false)) return hwInput->Reinitialise();
    hwInput->ApplyAxisZones();
    hwInput->SetDefaultControlModes();
    hwInput->SetDefaultKeyModes();
    hwInput->SetWheelRange();       // that of a set which was loaded in the pits
    forceFeedback->ResetEffects();  // the steering may have moved to another controller
}

// After a wheel was left at home, or a profile came from another machine, no key moves the car. Nor does a
// pedal that is a device of its own, until it is assigned, nor a control whose key was given up with Escape.
void TellOfMissingController() {
    for (const int32_t control : {CC_Throttle, CC_Brake, CC_SteerLeft, CC_SteerRight}) {
        const ControlAssignment& assignment = controller->assignments[size_t(control)].current;
        const bool assigned = assignment.IsKey() || assignment.IsOnJoystick();
        if (assigned && hwInput->IsPluggedIn(assignment)) continue;
        return AddMessageCenterMessage(
            TranslateText(GetControlName(control)) + ": " +
            TranslateText(assigned ? "its controller or pedal is not plugged in. Choose another, or a key, "
                                     "under Settings, Controls"
                                   : "it has no key. Choose one under Settings, Controls"));
    }
}

void PutPlayerIntoCar(VehicleSlot& player) {
    pluginManager->NotifyEnterDriving();
    player.Restart(false, true);
    Vehicle& car = *player.vehicle;
    player.pitState->PostExitWorker();
    const int32_t phase = game->GetSessionPhase();
    if (!game->IsRaceSession() || phase < SessionPhase::gridWalk || phase > SessionPhase::countdown) {
        car.StartEngine(false);
        if (car.IsInGarage() && player.GetControlMode() == localPhysics && !car.IsSpeedLimiterOn())
            ShowPitSpeedLimit();
    }
    car.ComputeAIPathSpeeds();
}

void ViewOwnOrFollowedVehicle(bool fromMonitor) {
    // The race's presentation, if it has begun, ends in the starting view.
    if (!fromMonitor && cameraManager->scriptControl) return;
    cameraManager->RestoreDrivingView();
    if (VehicleSlot* player = dynMan->GetPlayerSlot()) dynMan->SetViewedSlot(player);
    if (VehicleSlot* followed = mpFile->spectatorMode ? FindFollowedSlot() : nullptr)
        dynMan->SetViewedSlot(followed);
    cameraManager->SelectStartingView();
}

// Offline a fast rolling start begins as soon as the player is in the car.
void StartFormationLapIfDue() {
    if (!game->IsRaceSession() || IsNetworkGame() || !steward->rules.autoSkipFormation) return;
    if (replayMan->replayLoaded) return;
    if (game->GetSessionPhase() >= SessionPhase::formationLap) return;
    steward->ApplyNextPhase(SessionPhase::formationLap, neverTime);
    RemoveMessageCenterMessage(TranslateText("Begin Formation Lap"));
    steward->SkipFormationWithRunningStart();
}

// --- to the menus ---------------------------------------------------------------------------------

// In the reconnaissance laps he may look after his setup, and online he may have to wait for long. Elsewhere
// who leaves the car on the grid means to give up.
bool MayComeBackToRace() {
    const int32_t phase = game->GetSessionPhase();
    return IsNetworkGame() ? phase < SessionPhase::green && phase != SessionPhase::formationLap
                           : phase <= SessionPhase::pitsOpen && playerFile->Current().reconnaissance != 0;
}

void GiveUpRace(VehicleSlot* player, bool abandon) {
    if (!game->IsRaceSession() || game->GameMode() == replayMode) return;
    if (abandon) {
        if (player && player->scoring->finishStatus == runningVehicle && !MayComeBackToRace())
            player->scoring->PostDNF();
    } else if (game->GameMode() != multiplayerMode && !playerFile->noRaceRestart) {
        options->requestedSession = game->GetSession();
    }
}

bool HasDriveButton(const Options_Page& page) {
    const auto isIt = [](const GizmoPointer& gizmo) {
        return TextEqualNoCase(gizmo->typeName, GetWidgetTypeNames()[APP_Button_ToRealtime]);
    };
    return std::ranges::any_of(page.gizmos, isIt) || std::ranges::any_of(page.parent->gizmos, isIt);
}

// The builder may have deleted the monitor, and other pages lead neither to the car nor out of the session.
void ShowSpareSessionPage(Options_Screens& screens) {
    for (const auto& layer : screens.layers)
        for (const auto& page : layer->pages)
            if (HasDriveButton(*page)) return void(screens.ShowPage(page.get()));
}

// What was shown over the session may need it, and tells nobody why the host has ended it. Who has ended it
// himself was led on to a page, which is entered only now.
void LeaveSessionPages(Options_Screens& screens) {
    RunCode("Move control to options");
    const Options_Page* const ofSession = std::exchange(menuState.sessionPage, nullptr);
    const Options_Layer* const shown = screens.GetTopLayer();
    if (!ofSession || !shown) return;
    const bool ledOn = shown->IsPageDue() && shown->GetCurrentPage() != ofSession;
    if (ledOn || ShowMainPage()) screens.KeepOnlyDuePages();
}

void PostToggle(const ToggleRTOptions& wish) {
    GameEvent event;
    FillEvent(event, Delivery::unrecorded, EventCategory::system, -1, SystemEvent::ToggleRTOptions, wish);
    PostEventCopy(event);
}

}  // namespace

void GoToRealtime() {
    game->RunOnMainThread([] {
        constexpr double runIn = 15;  // s
        game->DelayPluginReadiness(game->GetSimTime() + runIn);
        const bool fromMonitor = options->monitorMode;
        SetDrivingViews(true);
        replayMan->PostCameraEvent();  // while the monitor shows: its camera is not wanted back
        hwInput->CheckDeviceChange();
        options->SetMonitorFlag(false);
        ResumeAllSounds();
        SetSoundServiceMode(false);
        if (!replayMan->replayLoaded) game->SetPaused(false);
        PrepareInputForDriving();
        FadeScreenIn(0);
        if (fromMonitor) ClearMessageCenter();
        if (VehicleSlot* player = GetActivePlayer(); player && game->GameMode() != replayMode) {
            PutPlayerIntoCar(*player);
            if (player->GetControlMode() == localPhysics) TellOfMissingController();
        }
        ViewOwnOrFollowedVehicle(fromMonitor);
        StartFormationLapIfDue();
        replayMan->ShowInstantReplayHint();
        TRACE(1, "Driving begins: %s", std::string(Game::GetSessionDisplayName(game->GetSession())).c_str());
    });
}

void GoToOptions(bool abandon) {
    game->RunOnMainThread([abandon] {
        letterboxFade.Reset();
        SetDrivingViews(false);
        forceFeedback->ResetEffects();
        VehicleSlot* player = GetActivePlayer();
        const bool mayDriveOn = !player || (player->scoring->IsRunning() &&
                                            !(abandon && game->IsRaceSession() && !MayComeBackToRace()));
        GiveUpRace(player, abandon);
        SetSoundServiceMode(true);
        puppetMaster->CloseAllEditors();
        NetComm::CloseChatInputBox();
        options->SetMonitorFlag(true);
        options->leaveTimer.reset();
        options->RealtimeExitRequest = RealtimeExit::driving;  // the exit menu may be open
        RevertTemporaryHudOption();
        replayMan->PostCameraEvent();
        if (player && !replayMan->replayLoaded) {
            player->vehicle->StopEngine();
            player->Restart(false, true);
        }
        pluginManager->NotifyLeaveDriving();  // also when the car has gone first
        StopAllSounds();
        cameraManager->RestoreDrivingView();
        cameraManager->SetFreeLook(false);
        FadeScreenIn(0);
        RequestTvOverlayPage(noTvOverlayPage);
        if (!mayDriveOn) ShowSessionPage();  // with the results; he may have left from the garage's pages
        if (optionsScreens)
            menuResult = MenuResult::stay;
        else
            RunCode("Bounce Back to Main");
        TRACE(1, "Driving ends");
    });
}

void PostReturnToSession() {
    // Played before driving begins, not while it does: that holds the simulation, and without its steps no
    // key could end the movie.
    if (options->monitorMode) PlayRaceMovie();
    options->drivingRequested = true;
    PostToggle({.toMenus = false});
}

void LeaveForMenus() {
    if (options->monitorMode) return;
    PostToggle({.toMenus = true, .abandoning = true});
    options->RealtimeExitRequest = RealtimeExit::driving;
}

VehicleSlot* FindFollowedSlot() {
    for (int i = 0; VehicleSlot* slot = dynMan->GetSlot(i); ++i)
        if (TextEqualNoCase(slot->GetDriverName(), mpFile->spectateVehicle.current)) return slot;
    return nullptr;
}

// --- the menus' side ------------------------------------------------------------------------------

void EnterMonitor(bool showMonitorPage) {
    SetDrivingViews(false);
    options->SetMonitorFlag(true);
    if (showMonitorPage) ShowSessionPage();
    SetSoundServiceMode(true);
    PlayerGarageSetup.readouts = {};
}

void ShowSessionPage() {
    if (!optionsScreens) return;
    const int32_t mode = game->GameMode();
    const char* const page = mode == replayMode        ? "MONITOR MAXIMIZED"
                             : mode != multiplayerMode ? "MONITORPAGE"
                             : netComm->IsHosting()    ? "MPHOSTGRID"
                                                       : "MPCLIENTGRID";
    if (!optionsScreens->GoToPage(page)) ShowSpareSessionPage(*optionsScreens);
    menuState.sessionPage = optionsScreens->GetCurrentPage();
}

void ReturnToMonitorMenus() {
    optionsScreens->MarkChanged();
    SetSoundServiceMode(false);
}

void ResumeOptions() {
    ShowMouseCursor();
    options->SetMonitorFlag(false);
    dynMan->keepCurrentField = false;
    ReturnToOwnRace();
    LeaveSessionPages(*optionsScreens);
    if (game->GameMode() == championshipMode && game->IsRaceSession()) SelectCareerRaceTrack();
    RefreshCareerStatistics();
    StartMusic();
}
