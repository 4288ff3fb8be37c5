#include "ui/sessionflow.h"

#include "camera/cameramanager.h"
#include "camera/letterboxfade.h"
#include "camera/replay/replayman.h"
#include "content/career/career.h"
#include "devtools/puppetmaster.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/automode.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/pluginmanager.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "input/forcefeedback.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/sessionchanges.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "sound/soundman.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"

namespace {

constexpr int noticeLevel = 3;  // in the message centre

VehicleSlot* GetActivePlayer() { return IsPlayerVehicleActive() ? dynMan->GetPlayerSlot() : nullptr; }

// --- to driving -----------------------------------------------------------------------------------

void PrepareInputForDriving() {
    if (std::exchange(options->inputReinitRequested, false)) return hwInput->Reinitialise();
    hwInput->SetDefaultControlModes();
    hwInput->SetDefaultKeyModes();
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

void ViewOwnOrFollowedVehicle() {
    // Without menus the race's presentation has begun a frame ago; it ends in the starting view.
    if (options->skipOptions && cameraManager->scriptControl) return;
    cameraManager->RestoreDrivingView();
    if (VehicleSlot* player = dynMan->GetPlayerSlot()) dynMan->SetViewedSlot(player);
    for (int i = 0; VehicleSlot* slot = mpFile->spectatorMode ? dynMan->GetSlot(i) : nullptr; ++i)
        if (TextEqualNoCase(slot->GetDriverName(), mpFile->spectateVehicle.current))
            dynMan->SetViewedSlot(slot);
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

bool IsPlayerMovingFasterThan(float speed) {
    constexpr float falling = -20;  // m/s: who has left the world may always go
    const VehicleSlot* player = GetActivePlayer();
    if (!player || player->GetControlMode() != localPhysics) return false;
    const Vec3 velocity = player->vehicle->GetWorldVelocity();
    return Dot(velocity, velocity) > speed * speed && velocity.y > falling;
}

bool IsPlayerDisqualified() {
    const VehicleSlot* player = GetActivePlayer();
    return player && player->scoring->finishStatus == disqualifiedVehicle;
}

}  // namespace

void GoToRealtime() {
    game->RunOnMainThread([] {
        constexpr double runIn = 15;  // s
        game->DelayPluginReadiness(game->GetSimTime() + runIn);
        options->monitorMode = false;
        ResumeAllSounds();
        SetSoundServiceMode(false);
        replayMan->PostCameraEvent();
        if (!replayMan->replayLoaded) game->SetPaused(false);
        PrepareInputForDriving();
        FadeScreenIn(0);
        if (VehicleSlot* player = GetActivePlayer(); player && game->GameMode() != replayMode)
            PutPlayerIntoCar(*player);
        ViewOwnOrFollowedVehicle();
        StartFormationLapIfDue();
        replayMan->ShowInstantReplayHint();
        TRACE(1, "Driving begins: %s", std::string(Game::GetSessionDisplayName(game->GetSession())).c_str());
    });
}

void GoToOptions(bool abandon) {
    game->RunOnMainThread([abandon] {
        letterboxFade.Reset();
        forceFeedback->ResetEffects();
        VehicleSlot* player = GetActivePlayer();
        if (game->IsRaceSession() && game->GameMode() != replayMode && abandon && player)
            player->scoring->PostDNF();
        SetSoundServiceMode(true);
        puppetMaster->CloseAllEditors();
        options->monitorMode = true;
        replayMan->PostCameraEvent();
        if (player && !replayMan->replayLoaded) {
            player->vehicle->StopEngine();
            player->Restart(false, true);
            pluginManager->NotifyLeaveDriving();
        }
        StopAllSounds();
        cameraManager->RestoreDrivingView();
        cameraManager->SetFreeLook(false);
        FadeScreenIn(0);
    });
}

void PostReturnToSession() {
    GameEvent event;
    event.Init(Delivery::unrecorded, EventCategory::system, -1, SystemEvent::ToggleRTOptions, 1);
    event.Put<uint8_t>(0, 0);
    PostEventCopy(event);
}

void OnExitKey() {
    constexpr float stopped = 2.5f;  // m/s
    if (options->RealtimeExitRequest != RealtimeExit::driving) return;
    if (replayMan->IsInstantReplay()) return;  // the key ends only that
    if (autoMode->IsActive())
        autoMode->End();
    else if (IsNetworkGame() && mpFile->mustBeStopped && IsPlayerMovingFasterThan(stopped))
        AddMessageCenterMessage(TranslateText("Vehicle must be stopped before exiting in multiplayer"),
                                noticeLevel);
    else
        options->RealtimeExitRequest = RealtimeExit::leaveNow;
}

// --- sessions -------------------------------------------------------------------------------------

bool AdvanceSession(bool force) {
    const PlayerFile& profile = *playerFile;
    const bool practices[] = {profile.runPractice1, profile.runPractice2, profile.runPractice3,
                              profile.runPractice4};
    const int32_t qualifyings = profile.Current().numQualSessions;
    const bool warmupIsAllThereIs =
        game->GameMode() == multiplayerMode && std::ranges::count(practices, true) + qualifyings == 0;
    const auto isEnabled = [&](int32_t session) {
        if (session >= SessionNumber::race)
            return session - SessionNumber::race < profile.Current().numRaceSessions;
        if (session == SessionNumber::warmup) return (!force && profile.runWarmup) || warmupIsAllThereIs;
        if (session >= SessionNumber::qualifying)
            return !force && session - SessionNumber::qualifying < qualifyings;
        return !force && practices[session - SessionNumber::practice];
    };

    if (game->GetSession() < SessionNumber::practice) return true;
    for (int32_t next = game->GetSession() + 1; next < SessionNumber::count; ++next) {
        // The way to a race always leads through the warm-up, where the grid is settled.
        if (isEnabled(next) || next == SessionNumber::warmup) game->SetRaceGridPlaces(next);
        if (isEnabled(next)) return false;
    }
    return true;
}

bool SkipDisabledSessions() {
    if (!options->skipOptions) return false;
    const int32_t before = game->GetSession();
    while (!replayMan->replayLoaded && game->IsSessionSkipped() && !AdvanceSession(false)) continue;
    if (game->GetSession() != before) return true;
    PostReturnToSession();
    return false;
}

void ApplyRequestedSession() {
    const int32_t requested = std::exchange(options->requestedSession, -1);
    if (requested < 0) return;
    game->RunOnMainThread([requested] {
        if (game->IsRaceSession()) {
            if (steward->halfDistance) career.AwardRaceResult();
            for (int i = 0; VehicleSlot* slot = dynMan->GetSlot(i); ++i)
                slot->scoring->SetPlace(slot->gridNumber);
        }
        if (VehicleSlot* player = GetActivePlayer(); player && player->GetControlMode() == aiKinematic)
            player->vehicle->SetControlMode(localPhysics);
        if (requested == game->GetSession())
            game->FinishSession();
        else if (requested < SessionNumber::count)
            game->SetRaceGridPlaces(requested);
    });
}

// --- the end of a race ----------------------------------------------------------------------------

void CheckRaceEnd() {
    if (options->skipOptions && netComm->changes->MoveOnWithoutMenus()) return;
    if (options->leaveTimer || options->monitorMode) return;
    if (replayMan->viewActive || replayMan->replayLoaded) {
        if (autoMode->IsActive() && replayMan->GetPositionFraction() == 1) ScheduleLeave();
        return;
    }
    if (GetTvOverlayPage() != noTvOverlayPage && !IsPlayerDisqualified()) return;
    const VehicleSlot* player = GetActivePlayer();
    const bool playerIsDone =
        IsPlayerDisqualified() || (player && player->scoring->finishStatus == finishedVehicle);
    if (playerIsDone || (game->GetSessionPhase() == SessionPhase::over && steward->AllVehiclesFinished()))
        ScheduleLeave();
}

void ScheduleLeave() {
    game->RunOnMainThread([] {
        if (autoMode->IsActive()) return autoMode->End();
        const bool thrownOut = IsNetworkGame() && IsPlayerDisqualified();
        // Who never lets the AI drive brings the car home, and leaves when he likes.
        if (options->monitorMode || (playerFile->noAIControl && !thrownOut)) return;
        FadeScreenOut(thrownOut ? 0.2f : 0.5f);
        if (!options->leaveTimer) options->leaveTimer = thrownOut ? 2 : 5;
    });
}

void OnLapCompleted(const VehicleSlot& slot) {
    constexpr int32_t every = 5;  // laps
    const int32_t laps = slot.scoring->laps;
    if (&slot == dynMan->GetViewedSlot() && laps % every == 1) RequestTvOverlayPage(driverTvOverlayPage);
    if (slot.scoring->place == 1 && laps % every == 2) RequestTvOverlayPage(standingsTvOverlayPage);
}

void OnPlayerFinished(VehicleSlot& slot) {
    if (slot.scoring->place == 1) RequestTvOverlayPage(standingsTvOverlayPage);
    if (!slot.IsPlayer() || playerFile->noAIControl) return;
    game->RunOnMainThread([&slot] {
        cameraManager->SelectView(ViewType::firstTrackside, false);
        slot.vehicle->SetControlMode(aiKinematic, true);
    });
}
