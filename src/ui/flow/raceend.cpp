// How driving ends by itself when the race is over or the driver who was followed has gone.
#include "ai/editor/waypointeditor.h"
#include "camera/cameramanager.h"
#include "camera/editor/cameraeditor.h"
#include "camera/replay/replayman.h"
#include "game/automode.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/editor/hudeditor.h"
#include "hud/onscreen.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/sessionchanges.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "ui/options.h"
#include "ui/sessionflow.h"
#include "world/vidman.h"

namespace {

bool HasPlayerStatus(int32_t status) {
    return IsPlayerVehicleActive() && dynMan->GetPlayerSlot()->scoring->finishStatus == status;
}
bool IsPlayerDisqualified() { return HasPlayerStatus(disqualifiedVehicle); }

}  // namespace

void CheckRaceEnd() {
    if (options->skipOptions && netComm->changes->MoveOnWithoutMenus()) return;
    if (options->leaveTimer || options->monitorMode) return;
    if (replayMan->viewActive || replayMan->replayLoaded) {
        if (autoMode->IsActive() && replayMan->GetPositionFraction() == 1) ScheduleLeave();
        return;
    }
    // While the exit menu is open, for example, the race is paused: the monitor would show all cars standing
    // still.
    if (game->IsPaused()) return;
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

void Options::ArmLeaveTimer(float seconds) {
    if (!leaveTimer) leaveTimer = seconds;
}

void Options::RunLeaveTimer() {
    if (!leaveTimer || (*leaveTimer -= float(vidMan->frameTime)) > 0) return;
    leaveTimer.reset();
    RealtimeExitRequest = RealtimeExit::leaveNow;
}

void Options::CheckAutoEscape() {
    const bool followsAnybody = mpFile->spectateVehicle.current.empty();
    if (followsAnybody ? dynMan->GetActiveCount() > 0 : FindFollowedSlot() != nullptr)
        autoEscapeSeen = true;
    else if (autoEscapeSeen)
        RealtimeExitRequest = RealtimeExit::leaveNow;
}

void Options::LeaveDriving() {
    Expect(!physicsThread->IsCurrentThread());
    if (!monitorMode &&
        !(waypointEditor->ConfirmSaveBeforeLeaving() && cameraEditor.AskToSave() && AskToSaveHud()))
        // Tries again in the next frame, until the user has answered the editor.
        RealtimeExitRequest = RealtimeExit::leaveNextFrame;
    else if (batch)
        game->SetState(GameState::Post);
    else if (skipOptions || autoEscape)
        endProgram = true;
    else if (autoMode->IsQuickRaceOrReplay())
        autoMode->End();
    else if (monitorMode)
        RealtimeExitRequest = RealtimeExit::driving;  // driving has ended already
    else
        LeaveForMenus();
}
