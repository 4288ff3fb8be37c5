#include "multiplayer/session/sessionchanges.h"

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/departeddriver.h"
#include "multiplayer/messages/netsender.h"
#include "multiplayer/messages/sessionmessages.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/consistency.h"
#include "multiplayer/rules/kicks.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/qualifyingorder.h"
#include "multiplayer/traffic/serverclock.h"
#include "racecontrol/racelength.h"
#include "racecontrol/steward.h"
#include "screens/gamemessage.h"
#include "ui/options.h"

namespace {

constexpr int32_t restartAsItIs = SessionNumber::count;  // a value of `Options::requestedSession`

std::string GetName(int32_t session) { return std::string(Game::GetSessionDisplayName(session)); }

void UpdateDepartedDrivers(int32_t next) {
    if (next <= SessionNumber::practice) departedDrivers.clear();
    if (next != SessionNumber::warmup) return;
    // A player who has left in an earlier warm-up has no part in the one that begins.
    const int32_t lastQualifying =
        SessionNumber::qualifying + std::max(playerFile->Current().numQualSessions - 1, 0);
    for (DepartedDriver& driver : departedDrivers)
        if (driver.session == SessionNumber::warmup) driver.session = lastQualifying;
}

void SendSyncNotify() { netComm->SendEvent(netComm->qualifying->MakeSyncNotify()); }

void SendNetRestart(int32_t session) {
    if (game->IsRaceSession()) SendSyncNotify();  // for the grid
    netComm->SendEvent(
        MakeNetEvent(EventCategory::system, SystemEvent::NetRestart, NetRestart{int8_t(session)}),
        SendKind::urgent);
}

}  // namespace

void SessionChanges::Reset() {
    newEventFollows = trackChangePending = restartPending = trackAnnounced = awaitingOpening = false;
    announcedSession.reset();
}

void SessionChanges::Init() {
    const bool stillAwaiting = awaitingOpening;
    Reset();
    awaitingOpening = stillAwaiting;
    followServerSession = !netComm->IsHosting();
}

void SessionChanges::Restart() {
    restartPending = false;
    newEventFollows = false;  // a client whose host has gone on sets it again after `BeginTrackChange`
    syncNoticeTimer = 0;
    if (netComm->IsHosting()) {
        if (!std::exchange(trackAnnounced, true)) SetTrackOpen(true);
    } else if (const auto settings = netComm->ReadSessionSettings()) {
        // The host may have gone on to another track while this one was loading.
        settings->NamesCurrentTrack() ? settings->ApplyRules() : BeginTrackChange(0);
    }
}

// --- the length of the race -----------------------------------------------------------------------
void SessionChanges::PublishLongerRace() {
    std::optional<NetSessionSettings> settings = netComm->ReadSessionSettings();
    if (!settings || !netComm->IsHosting()) return;
    settings->SetRaceLength({steward->lapLimit, GetChosenRaceLength().minutes});
    netComm->WriteSessionSettings(*settings);
    longerRacePublished = true;
}

// Called before the clients are told of the next session.
void SessionChanges::PublishUsualRace() {
    if (!longerRacePublished.exchange(false)) return;
    std::optional<NetSessionSettings> settings = netComm->ReadSessionSettings();
    if (!settings || !netComm->IsHosting()) return;
    settings->FillFromLocal();
    netComm->WriteSessionSettings(*settings);
}

// --- to another session ---------------------------------------------------------------------------
void SessionChanges::ChangeSession(int32_t next) {
    if (next < 0 || next >= SessionNumber::count || trackChangePending) return;
    if (netComm->IsHosting() && mpFile->testDay && next == SessionNumber::practice)
        next = SessionNumber::testDay;
    if (restartPending.exchange(true) && !netComm->IsHosting()) return;
    game->RunOnMainThread([this, next] { GoToSession(next); });
}

void SessionChanges::GoToSession(int32_t next) {
    if (!game->IsRunning() && game->GetState() != GameState::Restart) return;
    TRACE(1, "Changing session (next=%s, previous=%s)", GetName(next).c_str(),
          GetName(game->GetSession()).c_str());
    // The session is ended first: a car that is then carried home crosses the line, and nobody else's results
    // have that lap.
    game->FinishSession();
    if (!options->monitorMode && !options->skipOptions && !netComm->IsServer()) GoToOptions(false);
    PublishUsualRace();
    game->SetRaceGridPlaces(next);
    if (netComm->IsHosting())
        UpdateDepartedDrivers(next);  // only now, since the results of the last session name them
    else
        netComm->clockSync->RequestSoon();

    if (!netComm->IsServer())
        options->requestedSession = restartAsItIs;
    else if (game->Restart() != 0)
        TRACE(1, "The session does not begin");
    if (netComm->IsHosting()) SendNetRestart(next);
}

bool SessionChanges::AdvanceSession(bool straightToRace) {
    const GameLock gameLock;
    const StepLock stepLock;
    if (!netComm->IsHosting()) return false;
    // `restartPending` is set first: a client that asks meanwhile would get the new session with the old
    // one's time.
    const bool wasPending = restartPending.exchange(true);
    PublishUsualRace();
    if (::AdvanceSession(straightToRace)) {
        restartPending = wasPending;
        return false;
    }
    if (game->IsRaceSession() && !mpFile->received.allowSpectators) netComm->boots->BootSpectators();
    SendSyncNotify();
    return true;
}

bool SessionChanges::MoveOnWithoutMenus() {
    if (!IsNetworkGame() || game->IsRaceSession()) return false;
    const bool over = game->GetSessionPhase() == SessionPhase::over &&
                      (steward->AllVehiclesFinished() ||
                       game->GetSimTime() > steward->times.phaseEnd + float(mpFile->delayBetweenSessions));
    if (!netComm->IsHosting() || restartPending || !over) return true;
    if (!AdvanceSession(false)) return false;
    options->requestedSession = restartAsItIs;
    return true;
}

void SessionChanges::HandleSyncNotify(const GameEvent& event) {
    constexpr float noticeTime = 3;  // s
    netComm->qualifying->ReadSyncNotify(event);
    // The grid of the next race must not get into the results of this one.
    if (game->IsRaceSession() && event.session == game->GetSession() && !IsSessionUnderway())
        netComm->qualifying->ApplyServerQualifyingOrder();
    netComm->clockSync->RequestSoon();
    syncNoticeTimer = untilAsking = noticeTime;
    announcedSession = event.session;
}

void SessionChanges::FollowServerSession(const GameEvent& event) {
    if (awaitingOpening) return;
    if (std::exchange(followServerSession, false) && event.session != game->GetSession())
        ChangeSession(event.session);
}

void SessionChanges::Advance(float step) {
    if (trackChangePending) {
        if ((trackChangeCountdown -= step) <= 0) LeaveForNewEvent();
    } else if (announcedSession == game->GetSession()) {
        announcedSession.reset();
    } else if (announcedSession && (untilAsking -= step) <= 0) {
        // The question is repeated, as a host does not answer while it restarts. But each question ends the
        // waiting for the answer to the one before, which takes more than a second on a slow line.
        constexpr float askingInterval = 2;  // s
        untilAsking = askingInterval;
        netComm->clockSync->SendSyncRequest();
    }
}

// --- to another track -----------------------------------------------------------------------------
bool SessionChanges::StartNewEvent() {
    const GameLock gameLock;
    const StepLock stepLock;
    game->FinishSession();
    std::optional<NetSessionSettings> settings = netComm->ReadSessionSettings();
    if (!settings || !netComm->IsHosting()) return false;
    netComm->opponents->RemoveAll();
    SetTrackOpen(false);
    // TrackToLoad is sent before the settings: otherwise clients remove the AI from results that they have
    // yet to write.
    netComm->SendEvent(MakeNetEvent(EventCategory::system, SystemEvent::TrackToLoad), SendKind::urgent);
    netComm->sender->SendHeldEvents();
    settings->aiSlotMask = 0;
    settings->FillFromLocal();
    netComm->WriteSessionSettings(*settings);
    LeaveForNewEvent();
    return true;
}

void SessionChanges::SetTrackOpen(bool open) {
    ConsistencyRecord& notices = *netComm->consistency;
    if (!netComm->IsHosting()) return notices.ShowServerTrackNotice(open);
    open ? notices.AnnounceTrackOpen() : notices.AnnounceTrackClosed();
}

void SessionChanges::HandleTrackToLoad() {
    constexpr float longestWait = 12.5f;  // s
    awaitingOpening = true;
    if (trackChangePending) return;
    BeginTrackChange(longestWait);
    PostGameNoticeEvent(TranslateText("Next Track"), true);
    game->RunOnMainThread([] { game->FinishSession(); });
}

void SessionChanges::HandleTrackOpened() {
    SetTrackOpen(true);
    awaitingOpening = false;
    trackChangeCountdown = 0;
    // The track is left at once: what the host sends next, such as his fixed setup, is for the new one.
    if (trackChangePending) LeaveForNewEvent();
}

void SessionChanges::BeginTrackChange(float wait) {
    trackChangePending = true;
    trackChangeCountdown = wait;
}

void SessionChanges::LeaveForNewEvent() {
    if (newEventFollows.exchange(true) || netComm->IsServer()) return;
    game->RunOnMainThread([] {
        if (game->IsRunning()) NotifyNetworkSessionEnded();
    });
}
