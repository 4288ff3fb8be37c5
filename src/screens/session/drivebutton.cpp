/*
 * Decides in each update whether the player may take to the track, and leads there on a click. The
 * verdict of MayDrive enables the button and also allows two kinds of click without the player:
 * one for automatic tests, and one when the countdown in options runs out. Both go through
 * ClickUnattended, which sets up the input before it calls OnClick. A click sets menuResult, or
 * opens the page for restoring the session if a replay is loaded.
 */
#include "screens/session/drivebutton.h"

#include "camera/replay/replayman.h"
#include "foundation/directoryscan.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/netplayerinfo.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "ui/menuresult.h"
#include "ui/options.h"

namespace {

// Disqualification is final online, but offline noAIControl lets the player go on. The same
// setting lifts the lap limit in qualifying, where driving ends one lap short of lapLimit: with a
// limit of 13 it ends at 12 laps. Practice has no limit of its own here.
bool IsPlayerDone(const VehicleScoring& score) {
    const bool mayDriveOn = playerFile->noAIControl;
    if (score.finishStatus == disqualifiedVehicle && (IsNetworkGame() || !mayDriveOn)) return true;
    if (IsQualifyingSession()) return !mayDriveOn && score.laps >= steward->lapLimit - 1;
    return game->IsRaceSession() && !score.IsRunning();
}

// A player without a vehicle may go and watch, unless he is a driver whose vehicle has yet to come.
bool MayWatchOnline() {
    const std::optional<NetPlayerInfo> me = netComm->GetMyPlayerInfo();
    return dynMan->GetActiveCount() > 0 && me && !me->IsDriver();
}

}  // namespace

int Options_ToRealtimeButton::OnClick() {
    if (replayMan->replayLoaded)
        GoToPage("REPLAY RESTORE SESSION");
    else
        menuResult = MenuResult::returnToSession;
    return refused;
}

bool Options_ToRealtimeButton::MayDrive() {
    const VehicleSlot* player = field::Player();
    // The end of the phase counts only in these two phases. In others phaseEnd may already lie in
    // the past without keeping the player out.
    const bool timed =
        game->GetSessionPhase() == SessionPhase::green || game->GetSessionPhase() == SessionPhase::over;
    const bool timeIsUp = timed && steward->times.phaseEnd < field::Now();
    const bool blocked = netComm->drivingDisabled;
    const bool may = game->IsRunning() && (playerFile->noAIControl || !steward->AllVehiclesFinished()) &&
                     (player ? !IsPlayerDone(*player->scoring) : !IsNetworkGame() || MayWatchOnline()) &&
                     !timeIsUp && !blocked;
    const std::string reason =
        may ? ""
            : FormatText("ValidPlayerAvailableNow=%d inProperPhase=%d finishedByTimeout=%d netdisable=%d",
                         player != nullptr, timed, timeIsUp, blocked);
    // The new reason is stored in any case, but traced only if it differs from the last one, so
    // that a lasting refusal does not fill the log. Permission stores an empty text, so the same
    // refusal is traced again if it comes back later.
    if (std::exchange(tracedReason, reason) != reason && !may) TRACE(1, "%s", reason.c_str());
    return may;
}

void Options_ToRealtimeButton::ClickUnattended() {
    RequestInputReinit(true);
    hwInput->SetDefaultKeyModes();
    OnClick();
}

void Options_ToRealtimeButton::UpdateButton() {
    constexpr uint32_t framesPerTestClick = 512;
    constexpr float skipAgainAfter = 5;  // s to the next click, once the player is back here
    const bool enabled = MayDrive();
    // Frames are counted only while the button is enabled and a test is on. The first such frame
    // clicks at once, the next click comes 512 frames later.
    if (enabled && options->autoTest != Options::noAutoTest && testFrames++ % framesPerTestClick == 0)
        ClickUnattended();
    // Once the player is already on the way out, the countdown stands still, so that it does not
    // click a second time.
    const bool staying = menuResult == MenuResult::stay && !options->drivingRequested;
    // The countdown is a reference into options, so it outlives this widget. A negative value
    // switches it off. On passing zero it is set to 5 again, which keeps it running for the next
    // visit. The caption rounds up: 4.2 s left shows as 5.
    if (float& countdown = options->leaveDelay; enabled && staying && countdown >= 0) {
        if ((countdown -= GetFrameTime()) < 0) {
            countdown = skipAgainAfter;
            ClickUnattended();
        }
        caption1 = FormatText("%s %d", TranslateText("Skips In").c_str(), int(std::ceil(countdown)));
    }
    SetDisabled(!enabled);
}
