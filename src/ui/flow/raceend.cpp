// How driving ends by itself when the race is over, and what the broadcast shows on the way there.
#include "ui/flow/raceend.h"

#include "camera/cameramanager.h"
#include "camera/replay/replayman.h"
#include "game/automode.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/sessionchanges.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"

namespace {

bool aiDrivesCoolDownLap = false;  // the player has not asked for it

bool HasPlayerStatus(int32_t status) {
    return IsPlayerVehicleActive() && dynMan->GetPlayerSlot()->scoring->finishStatus == status;
}
bool IsPlayerDisqualified() { return HasPlayerStatus(disqualifiedVehicle); }

bool HasWinnerLongFinished() {
    constexpr float minute = 60;  // s
    const VehicleScoring& leader = *steward->GetLeader().scoring;
    return leader.finishStatus == finishedVehicle &&
           game->GetSimTime() > steward->times.phaseStart + leader.finishTime + minute;
}

}  // namespace

void CheckRaceEnd() {
    if (options->skipOptions && netComm->changes->MoveOnWithoutMenus()) return;
    if (options->leaveTimer || options->monitorMode) return;
    if (replayMan->viewActive || replayMan->replayLoaded) {
        if (autoMode->IsActive() && replayMan->GetPositionFraction() == 1) ScheduleLeave();
        return;
    }
    if (game->IsPaused()) return;  // as by the exit menu: the others would stand still behind the monitor
    if (GetTvOverlayPage() != noTvOverlayPage && !IsPlayerDisqualified()) return;
    const bool playerIsDone = IsPlayerDisqualified() || HasPlayerStatus(finishedVehicle);
    if (playerIsDone || (game->GetSessionPhase() == SessionPhase::over && steward->AllVehiclesFinished()))
        ScheduleLeave();
}

void ScheduleLeave() {
    game->RunOnMainThread([] {
        if (autoMode->IsActive()) return autoMode->End();
        const bool thrownOut = IsNetworkGame() && IsPlayerDisqualified();
        // A player who never lets the AI drive brings the car home himself, and leaves when he likes.
        if (options->monitorMode || (playerFile->noAIControl && !thrownOut)) return;
        FadeScreenOut(thrownOut ? 0.2f : 0.5f);
        options->ArmLeaveTimer(thrownOut ? 2 : 5);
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
    // A passenger leaves the car to its driver.
    if (!slot.IsPlayer() || slot.GetControlMode() == remoteVehicle || playerFile->noAIControl) return;
    game->RunOnMainThread([&slot] {
        cameraManager->SelectView(ViewType::firstTrackside, false);
        aiDrivesCoolDownLap |= slot.GetControlMode() == localPhysics;
        slot.vehicle->SetControlMode(aiKinematic, true);
    });
    if (HasWinnerLongFinished() && GetTvOverlayPage() != standingsTvOverlayPage) ScheduleLeave();
}

void EndCoolDownLap() {
    if (!std::exchange(aiDrivesCoolDownLap, false) || !IsPlayerVehicleActive()) return;
    VehicleSlot& player = *dynMan->GetPlayerSlot();
    if (player.GetControlMode() == aiKinematic) player.vehicle->SetControlMode(localPhysics, true);
}
