/*
 * Ends sessions early and moves the event on to the next one, by a click or by itself.
 * AdvanceToNextSession is the common path for the button, for a host whose session is overdue and
 * for sessions that are to be skipped. It asks the network code when online, and otherwise
 * simulates what the next grid needs before advancing. Success is passed on through menuResult,
 * which also keeps the button's update from advancing a second time before the restart.
 */
#include "screens/session/nextsession.h"

#include "foundation/tracelog.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/sessionchanges.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "screens/session/restofsession.h"
#include "sound/soundman.h"
#include "ui/options.h"
#include "ui/optionsscreens.h"
#include "ui/sessionflow.h"

namespace {

// Session numbers below practice have no successor here. From practice on, any enabled session
// with a higher number will do, not just the next one.
bool IsLaterSessionEnabled() {
    const int32_t session = game->GetSession();
    return session >= SessionNumber::practice && IsAnySessionEnabled(session + 1, SessionNumber::count);
}

// Whether the grid of a later session comes from the results of this one.
bool DoesSessionDecideGrid() {
    // Qualifying counts if it is enabled itself. A race counts only if the session numbered right
    // after it is enabled too.
    const int32_t session = game->GetSession();
    return IsQualifyingSession() ? IsSessionEnabled(session)
                                 : game->IsRaceSession() && IsSessionEnabled(session + 1);
}

// Moves a hosted session on when it has outlasted its end by more than the timeout. With an end at
// 1800 s and a timeout of 30 s, it stays at 1830 and advances just after. Test days and races are
// left to run.
void AdvanceOverdueServerSession(Options_Screens* screens) {
    const int32_t session = game->GetSession();
    const double overdue = game->GetSimTime() - steward->times.phaseEnd;
    if (session == SessionNumber::testDay || game->IsRaceSession() ||
        overdue <= mpFile->serverSessionEndTimeout)
        return;
    TRACE(2, "Auto Advancing Server Session (%d) at et %.3f after %d seconds past session end", session,
          game->GetSimTime(), int(overdue));
    AdvanceToNextSession(screens);
}

}  // namespace

// --- for everybody --------------------------------------------------------------------------------

int Options_SessionEndButton::OnClick() {
    // If caption2 names a page that can be opened, that page takes over and the session goes on.
    // Otherwise the click ends it directly.
    if (!caption2.empty() && GoToPage(caption2)) return refused;
    return EndSession();
}

// Holds the button back for the first two seconds of an online session. It also closes popups, so
// a call is more than a question.
bool Options_SessionEndButton::HasSessionJustBegun() const {
    constexpr float aSecondPress = 2;  // s; an earlier press was meant for the session before
    if (!game->IsRunning() || !IsNetworkGame() || field::Now() >= aSecondPress) return false;
    screens->DropPopups();
    return true;
}

// --- to the end of a session, and on --------------------------------------------------------------

int Options_FinishSessionButton::OnClick() {
    // The game is paused before the simulation begins, and stays paused afterwards.
    game->SetPaused(true);
    SimulateRestOfSession(screens);
    SetDisabled(true);
    return handled;
}

void Options_FinishSessionButton::UpdateButton() {
    const VehicleSlot* player = field::Player();
    // Without a vehicle of the player's this is false, which keeps the button disabled throughout
    // a race.
    const bool playerIsOut = player && (!player->scoring->IsRunning() || !player->inSession);
    SetDisabled(!game->IsRunning() || !game->IsSinglePlayerMode() ||
                (game->IsRaceSession() && !playerIsOut) || steward->times.phaseEnd <= field::Now() ||
                steward->AllVehiclesFinished());
}

// Returns true only if a new session is on its way. Both locks are held until the return, so game
// and physics stay out while the session changes.
bool AdvanceToNextSession(Options_Screens* screens) {
    StopAllSounds();
    const GameLock gameLock;
    const StepLock stepLock;
    if (IsNetworkGame()) {
        // Only a host may advance. Mind the results: this AdvanceSession gives false when it
        // fails, while the one for offline games below gives true when there is nothing to go on
        // to.
        if (!netComm->IsHosting() || !netComm->changes->AdvanceSession(false)) return false;
    } else {
        game->SetPaused(true);
        // Cars still on their way could improve or lose places, so the rest is simulated first if
        // a later grid depends on the result. Otherwise the session is simply cut off.
        if (DoesSessionDecideGrid() && !steward->AllVehiclesFinished()) SimulateRestOfSession(screens);
        if (optionsScreens) optionsScreens->MarkChanged();
        if (AdvanceSession(false)) return false;
    }
    menuResult = MenuResult::restartSession;
    return true;
}

int Options_NextSessionButton::EndSession() { return AdvanceToNextSession(screens) ? handled : refused; }

// Does more than set the button's state: it may itself advance the session, for an overdue host or
// for a session that is to be skipped.
void Options_NextSessionButton::UpdateButton() {
    // The session's number may have changed already, while its times are still those of the old one.
    if (!game->IsRunning() || options->networkSessionEnded || menuResult == MenuResult::restartSession)
        return SetDisabled(true);
    if (netComm->IsHosting()) AdvanceOverdueServerSession(screens);
    const bool decides = game->IsSinglePlayerMode() || netComm->IsHosting();
    const bool mayAdvance = decides && IsLaterSessionEnabled();
    // HasSessionJustBegun is asked only if advancing is possible at all, so popups stay open for
    // those who cannot advance.
    SetDisabled(!mayAdvance || HasSessionJustBegun());
    // One step leads to an enabled session, however many lie between.
    if (mayAdvance && game->GameMode() != championshipMode && game->IsSessionSkipped())
        AdvanceToNextSession(nullptr);
}
