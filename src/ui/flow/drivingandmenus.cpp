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
    hwInput->SetWheelRange();       // a control set that was loaded in the pits may have another range
    forceFeedback->ResetEffects();  // the steering may have moved to another controller
}

// Tells the player which of the main controls cannot work, and how to assign it. That may be so because the
// wheel was left at home, because the profile came from another machine, because the pedals are a device of
// their own that is not assigned yet, or because the control's key was given up with Escape.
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
    // If the presentation of the race has begun, that selects the starting view when it ends.
    if (!fromMonitor && cameraManager->scriptControl) return;
    cameraManager->RestoreDrivingView();
    if (VehicleSlot* player = dynMan->GetPlayerSlot()) dynMan->SetViewedSlot(player);
    if (VehicleSlot* followed = mpFile->spectatorMode ? FindFollowedSlot() : nullptr)
        dynMan->SetViewedSlot(followed);
    cameraManager->SelectStartingView();
}

// Offline, a fast rolling start begins as soon as the player is in the car.
void StartFormationLapIfDue() {
    if (!game->IsRaceSession() || IsNetworkGame() || !steward->rules.autoSkipFormation) return;
    if (replayMan->replayLoaded) return;
    if (game->GetSessionPhase() >= SessionPhase::formationLap) return;
    steward->ApplyNextPhase(SessionPhase::formationLap, neverTime);
    RemoveMessageCenterMessage(TranslateText("Begin Formation Lap"));
    steward->SkipFormationWithRunningStart();
}

// --- to the menus ---------------------------------------------------------------------------------

// Whether a player who leaves the car before the start may get in again. During the reconnaissance laps he
// may want to change his setup, and online he may have to wait for long. Otherwise, leaving the car on the
// grid means that he gives up.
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

// Shows any page that has a button for driving. The builder may have deleted the monitor's page, and most
// other pages lead neither to the car nor out of the session.
void ShowSpareSessionPage(Options_Screens& screens) {
    for (const auto& layer : screens.layers)
        for (const auto& page : layer->pages)
            if (HasDriveButton(*page)) return void(screens.ShowPage(page.get()));
}

// Leaves the pages of a session that has ended: they may need the session, and do not say why the host has
// ended it. A player who ended it himself has been sent to another page already, which is kept and entered
// now.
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
        constexpr double runIn = 15;  // s of driving before plug-ins count as ready
        game->DelayPluginReadiness(game->GetSimTime() + runIn);
        const bool fromMonitor = options->monitorMode;
        SetDrivingViews(true);
        // Must run while the monitor's flag is still set: then the replay does not bring back its old camera.
        replayMan->PostCameraEvent();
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
        options->RealtimeExitRequest = RealtimeExit::driving;  // closes the exit menu, which may be open
        RevertTemporaryHudOption();
        replayMan->PostCameraEvent();
        if (player && !replayMan->replayLoaded) {
            player->vehicle->StopEngine();
            player->Restart(false, true);
        }
        // Needed here too, for when the car has gone before the player left it.
        pluginManager->NotifyLeaveDriving();
        StopAllSounds();
        cameraManager->RestoreDrivingView();
        cameraManager->SetFreeLook(false);
        FadeScreenIn(0);
        RequestTvOverlayPage(noTvOverlayPage);
        // A player who may not drive on sees the standings, not the page from which he entered the car, such
        // as one of the garage.
        if (!mayDriveOn) ShowSessionPage();
        if (optionsScreens)
            menuResult = MenuResult::stay;
        else
            RunCode("Bounce Back to Main");
        TRACE(1, "Driving ends");
    });
}

void PostReturnToSession() {
    // The movie is played before driving begins. During driving it would hold the simulation, and without
    // simulation steps no key could end the movie.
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
