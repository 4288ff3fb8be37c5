/*
 * Decides which steps through a race weekend are open to the player, and carries them out. The
 * `UpdateButton` methods read the state of game, steward and network to enable or disable their
 * buttons. Moving on runs through `AdvanceToNextSession`, which takes the locks, simulates the
 * rest where a grid depends on it and then requests a restart. Some updates act without a click:
 * the countdown into the car, a host's overdue session and skipped sessions.
 */
#include "screens/session/sessionbuttons.h"

#include "camera/replay/replayman.h"
#include "foundation/directoryscan.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/netplayerinfo.h"
#include "multiplayer/session/sessionchanges.h"
#include "platform/system.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "screens/session/simulatesession.h"
#include "sound/soundman.h"
#include "ui/options.h"
#include "ui/optionsscreens.h"
#include "ui/sessionflow.h"

namespace {

bool IsPlayerDone(const VehicleScoring& score) {
    const bool mayDriveOn = playerFile->noAIControl;
    if (score.finishStatus == disqualifiedVehicle && (IsNetworkGame() || !mayDriveOn)) return true;
    // With a limit of 12 the player is done at 11 laps, unless `noAIControl` lets him go on; in
    // practice his laps do not count.
    if (IsQualifyingSession()) return !mayDriveOn && score.laps >= steward->lapLimit - 1;
    return game->IsRaceSession() && !score.IsRunning();
}

// A player without a vehicle may go and watch, unless he is a driver whose vehicle has yet to come.
bool MayWatchOnline() {
    const std::optional<NetPlayerInfo> me = netComm->GetMyPlayerInfo();
    return dynMan->GetActiveCount() > 0 && me && !me->IsDriver();
}

bool IsLaterSessionEnabled() {
    const int32_t session = game->GetSession();
    return session >= SessionNumber::practice && IsAnySessionEnabled(session + 1, SessionNumber::count);
}

// Whether the grid of a later session comes from the results of this one.
bool DoesSessionDecideGrid() {
    // A race counts only when the session after it is enabled too. `AdvanceToNextSession` uses the
    // answer to leave out the simulation when no grid hangs on it.
    const int32_t session = game->GetSession();
    return IsQualifyingSession() ? IsSessionEnabled(session)
                                 : game->IsRaceSession() && IsSessionEnabled(session + 1);
}

void AdvanceOverdueServerSession(Options_Screens* screens) {
    const int32_t session = game->GetSession();
    const double overdue = game->GetSimTime() - steward->times.phaseEnd;
    // With a timeout of 30 s and an end at 3600 s, the session stays at 3630 s and moves on after
    // that. Races and the test day are left alone.
    if (session == SessionNumber::testDay || game->IsRaceSession() ||
        overdue <= mpFile->serverSessionEndTimeout)
        return;
    TRACE(2, "Auto Advancing Server Session (%d) at et %.3f after %d seconds past session end", session,
          game->GetSimTime(), int(overdue));
    AdvanceToNextSession(screens);
}

std::string GetReportPath(std::string_view file) {
    return platform::GetWorkingFolder() + "Support\\kVReport\\" + std::string(file);
}
constexpr std::string_view reportTool = "kVReport.exe", reportTemplate = "Templates\\kVReport.xls";

}  // namespace

// --- for everybody --------------------------------------------------------------------------------

int Options_SessionEndButton::OnClick() {
    // The asking page's own button needs an empty second caption to reach `EndSession`. If
    // `GoToPage` returns false, the session ends without the question.
    if (!caption2.empty() && GoToPage(caption2)) return refused;
    return EndSession();
}

// More than a question: while it is true, each call also closes the popups. Both kinds of button
// ask it last, so this happens only when they would otherwise be enabled.
bool Options_SessionEndButton::HasSessionJustBegun() const {
    constexpr float aSecondPress = 2;  // s
    if (!game->IsRunning() || !IsNetworkGame() || field::Now() >= aSecondPress) return false;
    screens->DropPopups();
    return true;
}

// --- into the car ---------------------------------------------------------------------------------

int Options_ToRealtimeButton::OnClick() {
    if (replayMan->replayLoaded)
        GoToPage("REPLAY RESTORE SESSION");
    else
        menuResult = MenuResult::returnToSession;
    return refused;
}

bool Options_ToRealtimeButton::MayDrive() {
    const VehicleSlot* player = field::Player();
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
    // The exchange stands first so that the empty reason is stored as well: a lasting refusal is
    // traced once, and the same refusal after a spell of permission is traced again.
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
    constexpr float skipAgainAfter = 5;  // s
    const bool enabled = MayDrive();
    // The counter moves only in frames that allow driving during an auto test, so the clicks fall
    // on the 1st, 513th and 1025th of these.
    if (enabled && options->autoTest != Options::noAutoTest && testFrames++ % framesPerTestClick == 0)
        ClickUnattended();
    // Read after the test click, which may just have set `menuResult` and so stops the countdown.
    const bool staying = menuResult == MenuResult::stay && !options->drivingRequested;
    // A negative `leaveDelay` switches the countdown off. The reference writes to the option
    // itself, so the time left is kept there and not in the button; 4.2 s show as 5.
    if (float& countdown = options->leaveDelay; enabled && staying && countdown >= 0) {
        if ((countdown -= GetFrameTime()) < 0) {
            // Refilled before the click, so that a click that leads nowhere is repeated 5 s later.
            countdown = skipAgainAfter;
            ClickUnattended();
        }
        caption1 = FormatText("%s %d", TranslateText("Skips In").c_str(), int(std::ceil(countdown)));
    }
    SetDisabled(!enabled);
}

// --- to the end of a session, and on --------------------------------------------------------------

int Options_FinishSessionButton::OnClick() {
    game->SetPaused(true);
    SimulateRestOfSession(screens);
    SetDisabled(true);
    return handled;
}

void Options_FinishSessionButton::UpdateButton() {
    const VehicleSlot* player = field::Player();
    // Without a vehicle this is false, which keeps the button disabled throughout a race; other
    // sessions do not ask.
    const bool playerIsOut = player && (!player->scoring->IsRunning() || !player->inSession);
    SetDisabled(!game->IsRunning() || !game->IsSinglePlayerMode() ||
                (game->IsRaceSession() && !playerIsOut) || steward->times.phaseEnd <= field::Now() ||
                steward->AllVehiclesFinished());
}

bool AdvanceToNextSession(Options_Screens* screens) {
    StopAllSounds();
    // `SimulateRestOfSession` takes the same two locks in the same order, so they have to allow
    // nesting within a thread.
    const GameLock gameLock;
    const StepLock stepLock;
    if (IsNetworkGame()) {
        if (!netComm->IsHosting() || !netComm->changes->AdvanceSession(false)) return false;
    } else {
        game->SetPaused(true);
        // Results that decide a grid must be complete first; otherwise the rest of the session is
        // dropped. `screens` may be null, as it is for skipped sessions, and nothing is drawn
        // then.
        if (DoesSessionDecideGrid() && !steward->AllVehiclesFinished()) SimulateRestOfSession(screens);
        if (optionsScreens) optionsScreens->MarkChanged();
        // True means that there is nowhere to go, the reverse of the network call above.
        if (AdvanceSession(false)) return false;
    }
    menuResult = MenuResult::restartSession;
    return true;
}

int Options_NextSessionButton::EndSession() { return AdvanceToNextSession(screens) ? handled : refused; }

void Options_NextSessionButton::UpdateButton() {
    // The session's number may have changed already, while its times are still those of the old one.
    if (!game->IsRunning() || options->networkSessionEnded || menuResult == MenuResult::restartSession)
        return SetDisabled(true);
    // The overdue session moves on only from here, so that depends on this button being updated.
    if (netComm->IsHosting()) AdvanceOverdueServerSession(screens);
    const bool decides = game->IsSinglePlayerMode() || netComm->IsHosting();
    const bool mayAdvance = decides && IsLaterSessionEnabled();
    SetDisabled(!mayAdvance || HasSessionJustBegun());
    // One step leads to an enabled session, however many lie between.
    if (mayAdvance && game->GameMode() != championshipMode && game->IsSessionSkipped())
        AdvanceToNextSession(nullptr);
}

// --- after the race -------------------------------------------------------------------------------

int Options_ButtonPostRaceNav::OnClick() {
    // Noted before `AbandonSession`, so that the page follows from the mode of the session being
    // left.
    const int32_t mode = game->GameMode();
    AbandonSession();
    GoToPage(mode == championshipMode  ? "CH_POSTRACEDRIVERSTANDINGS"
             : mode == multiplayerMode ? "KV2_MULTI_JOIN_MAIN"
                                       : "KV2_MAIN");
    return handled;
}

// Before he has raced, one careless click would cost the player a season's race.
void Options_ButtonPostRaceNav::UpdateButton() {
    const VehicleSlot* player = field::Player();
    SetDisabled(game->IsRunning() && game->GameMode() == championshipMode && game->IsRaceSession() &&
                player && player->scoring->IsRunning());
}

void Options_Button_PrintResults::OnPageEnter() {
    Options_ClickButton::OnPageEnter();
    toolInstalled = platform::FileExists(GetReportPath(reportTool));
    DirectoryScan scan;
    scan.Scan("autoprint*", platform::GetWorkingFolder() + "Support\\", {.archives = false});
    // A matching name in Support is enough to print unasked, each time the page is entered with
    // the tool and results at hand.
    if (scan.Count() > 0 && toolInstalled && !steward->lastResultsFile.empty()) OnClick();
}

int Options_Button_PrintResults::OnClick() {
    constexpr float printingShownFor = 7.5f;  // s
    const std::string tool = GetReportPath(reportTool);
    if (!platform::StartProcess(
            tool, {playerFile->GetDriverName(), platform::DiskPath(GetReportPath(reportTemplate)),
                   platform::DiskPath(steward->lastResultsFile)})) {
        TRACE(1, "Cannot start %s", tool.c_str());
        screens->AddStatusLine(TranslateText("The report tool cannot be started"));
        return refused;
    }
    printingTime = printingShownFor;
    return handled;
}

void Options_Button_PrintResults::UpdateButton() {
    printingTime = std::max(printingTime - GetFrameTime(), 0.f);
    caption1 = printingTime > 0 ? "Printing..." : "Print Results";
    SetDisabled(!toolInstalled || steward->lastResultsFile.empty());
}
