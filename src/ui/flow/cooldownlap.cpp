// The lap after the finish: the computer takes over the car, until the next session begins.
#include "ui/flow/cooldownlap.h"

#include "camera/cameramanager.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "ui/sessionflow.h"
#include "vehicle/vehicle.h"

namespace {

bool aiDrivesCoolDownLap = false;  // the AI has taken the car over without being asked by the player

bool HasWinnerLongFinished() {
    constexpr float minute = 60;  // s
    const VehicleScoring& leader = *steward->GetLeader().scoring;
    return leader.finishStatus == finishedVehicle &&
           game->GetSimTime() > steward->times.phaseStart + leader.finishTime + minute;
}

}  // namespace

void OnPlayerFinished(VehicleSlot& slot) {
    if (slot.scoring->place == 1) RequestTvOverlayPage(standingsTvOverlayPage);
    // The player may be only a passenger: then the car is left to its driver.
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
