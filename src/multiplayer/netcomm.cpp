// The life cycle of the network session, in the order in which the game goes through it.
#include "multiplayer/netcomm.h"

#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/commandline.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/osman.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "game/settings/racechoice.h"
#include "multiplayer/browser/serverbrowser.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/departeddriver.h"
#include "multiplayer/messages/netreceiver.h"
#include "multiplayer/messages/netsender.h"
#include "multiplayer/netcomm_racealert.h"
#include "multiplayer/rules/banlist.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/rules/consistency.h"
#include "multiplayer/rules/driverchange.h"
#include "multiplayer/rules/kicks.h"
#include "multiplayer/rules/sharedsetups.h"
#include "multiplayer/session/admission.h"
#include "multiplayer/session/launchoptions.h"
#include "multiplayer/session/netcommresponse.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/netvehicles.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/session/qualifyingorder.h"
#include "multiplayer/session/sessionchanges.h"
#include "multiplayer/session/spectators.h"
#include "multiplayer/traffic/latency.h"
#include "multiplayer/traffic/remotevehicles.h"
#include "multiplayer/traffic/serverclock.h"
#include "multiplayer/traffic/throttle.h"
#include "net/netinterface.h"
#include "racecontrol/sessiontypes.h"
#include "screens/gamemessage.h"
#include "sound/soundsystem.h"
#include "ui/options.h"
#include "world/vidman.h"

namespace {

constexpr auto stepLength = float(Game::stepLength);

// Sessions that are neither qualifying nor race are never closed by this.
bool IsSessionClosed() {
    constexpr int32_t closed = 2;
    return (IsQualifyingSession() && mpFile->closedQualifySessions == closed) ||
           (game->IsRaceSession() && mpFile->closedRaceSessions == closed);
}

}  // namespace

// The parts live as long as this object. The network interface does not: `StartNetwork` makes it
// and `Exit` destroys it.
NetComm::NetComm()
    : launch(std::make_unique<LaunchOptions>()),
      response(std::make_unique<NetCommResponse>()),
      players(std::make_unique<PlayerTable>()),
      vehicles(std::make_unique<NetVehicles>()),
      opponents(std::make_unique<NetOpponents>()),
      admission(std::make_unique<Admission>()),
      spectators(std::make_unique<Spectators>()),
      qualifying(std::make_unique<QualifyingOrder>()),
      changes(std::make_unique<SessionChanges>()),
      sender(std::make_unique<NetSender>()),
      receiver(std::make_unique<NetReceiver>()),
      throttle(std::make_unique<NetCommThrottle>()),
      clockSync(std::make_unique<ServerClock>()),
      stats(std::make_unique<NetStats>()),
      remotes(std::make_unique<RemoteVehicles>()),
      consistency(std::make_unique<ConsistencyRecord>()),
      bans(std::make_unique<BanList>()),
      boots(std::make_unique<NodeBoots>()),
      chat(std::make_unique<NetChat>()),
      setups(std::make_unique<SharedSetups>()),
      driverChanges(std::make_unique<DriverChanges>()),
      browser(std::make_unique<ServerBrowserState>()),
      alert(std::make_unique<Alert>()) {}

NetComm::~NetComm() { DestroyNetInterface(net); }

// --- the program ----------------------------------------------------------------------------------
void NetComm::StartNetwork() {
    TRACE(2, "Entered NetComm::Enter()");
    ApplyLaunchSettings();
    NetInterfaceParams params;
    params.response = response.get();
    params.basePort = anyPort ? 0 : uint16_t(mpFile->wanJoinPort);
    params.applicationId = FormatText("%s %.3f", programName, double(ProgramVersion));
    net = CreateNetInterface(params);
    // Without a network the bans are not loaded, and `Exit` then does not save them either, so the
    // stored list is not replaced by an empty one.
    if (net)
        bans->LoadBans();
    else
        TRACE(1, "There is no network");
    browser->ApplyEndpoint();
    SharedSetups::PrepareReceivedFolder();
}

void NetComm::Exit() {
    TRACE(2, "Entered NetComm::Exit()");
    alert->sound.reset();
    if (net) bans->SaveBans();
    role = NetworkRole::none;
    DestroyNetInterface(net);
    browser->ShutdownMatchmaking();
    response->ReportMissedLines();
}

// Kept up to date on each change of state: true in `Run` and false in every other state.
void NetComm::OnGameStateChange(int32_t state) { response->inMainLoop = state == GameState::Run; }

// --- a track --------------------------------------------------------------------------------------
void NetComm::Setup() {
    TRACE(2, "Entered NetComm::Setup()");
    // A player who has backed out of hosting or joining in the menus races alone.
    if (IsNetworkGame() && game->GameMode() != multiplayerMode) LeaveSession();
    // Asked again, because leaving the session above can have turned this into a game without a
    // network.
    if (!IsNetworkGame()) return;
    vehicles->Reset();
    opponents->Reset();
}

void NetComm::Init() {
    TRACE(2, "Entered NetComm::Init()");
    // The steps down to the return also serve a player who races alone; the rest needs a session
    // and its network interface.
    departedDrivers.clear();
    clockSync->Init();
    drivingDisabled = false;
    if (!IsNetworkGame()) return;
    dynMan->keepCurrentField = false;  // the field comes from the table of players
    changes->Init();
    qualifying->Clear();
    remotes->Reset();
    setups->Reset();
    driverChanges->Reset();
    net->SetMaxAppMessageSize(size_t(mpFile->netFlushThreshold.current));
    throttle->Reset(mpFile->upstreamRatedKBPS);
    // The host declares himself ready and publishes the server before the checksums are computed.
    // A client only brings the vehicle of his own choice, if he has made one.
    if (IsHosting()) {
        Admission::SetSelfAsReady(-1);
        browser->PublishServer();
        consistency->ComputeConsistencyChecksums();
    } else if (ownRaceChoice) {
        ownRaceChoice->TakeVehicle(*playerFile);
    }
    alert->LoadSoundFile();
}

void NetComm::Post() {
    TRACE(2, "Entered NetComm::Post()");
    departedDrivers.clear();
    SharedSetups::EmptyReceivedFolder();
    if (!IsNetworkGame()) return;
    CloseChatInputBox();
    vehicles->Reset();
    opponents->Reset();
    // Worked out before publishing stops and before the session is left, since it asks whether the
    // session is still active. A player who has abandoned it or is ending the program does not go
    // on, even if a new event follows.
    const bool goesOn = changes->newEventFollows && !abandoned && !options->endProgram && IsSessionActive();
    browser->StopPublishing(goesOn);
    // A host goes on with his own settings. A client must first take over the host's, and if that
    // fails he leaves the session as at any other end. The settings are only asked for when the
    // session goes on.
    if (goesOn && (IsHosting() || TakeOverHostSettings())) return;

    LeaveSession();
    setups->Reset();  // or a season's race that still waits would start with this weekend's parc fermé
    options->networkSessionEnded = false;
    const bool programEnds = options->skipOptions || (mpFile->autoExit && IsAutoMode());
    if (programEnds) options->endProgram = true;
    // Without a failure text the session has ended in the ordinary way, and there is nothing to
    // show.
    if (failureText.empty()) return;
    // A program that ends here has no menu in which the reason could be read, so a message box shows it.
    if (programEnds && launch->mode == LaunchOptions::Mode::join)
        ShowMessage(failureText, "Error");
    else
        ShowGameMessage(failureText, false);
}

// --- a session ------------------------------------------------------------------------------------
void NetComm::SynchronizeWithServer() {
    TRACE(2, "Entered NetComm::Restart()");
    // A player who races alone waits for nobody, so rendering may begin at once. In a network game
    // the flag is left as it is here.
    if (!IsNetworkGame()) {
        options->delayRender = false;
        return;
    }
    // The departed go first, so that the maps are rebuilt from the players who are left.
    ForgetDepartedNodes();
    players->RebuildNodeMaps();
    remotes->ResetBuffers();
    stats->Reset();
    changes->Restart();
    vehicles->Restart();
    driverChanges->Reset();  // arranged times go by the clock of the session before
    IsHosting() ? RestartAsHost() : RestartAsClient();
    game->raceStartDelay = mpFile->received.raceClientWait;
    // Starts the count afresh, so that silence from before this session is not held against the
    // connection.
    receiver->silence = 0;
    // Makes the very first `StepReceive` of the session follow the players, instead of waiting out
    // an interval.
    untilRebuild = 0;
    if (!IsServer() && game->IsRaceSession()) AlertPlayer();
}

void NetComm::RestartAsHost() {
    // A host who has ridden along in another's car drives again, as his clients do.
    if (const auto own = GetMyPlayerInfo(); own && !own->HasSlot()) Admission::SetSelfAsReady(-1);
    throttle->AssignPhases();
    // Set anew for every session, so a server that was closed for the race opens again when the
    // next session allows it.
    net->SetAcceptMode(IsSessionClosed() ? AcceptMode::closed : AcceptMode::open);
    // Fills the field up to the minimum: with 10 wanted and 4 present, 6 are added. A surplus is
    // left alone, and from the warm-up on nobody is added.
    const int lacking = mpFile->minimumAI - opponents->GetAICount();
    if (game->GetSession() < SessionNumber::warmup && lacking > 0) opponents->AddAIToNetGame(lacking);
    // Has the server's listing filled anew in the first step, when the session's length is known.
    listedPlayers = -1;
    admission->BeginSession();
}

// Restarts what only a client runs in `StepSend`: the clock that follows the host's, his own
// admission and the view that he reports.
void NetComm::RestartAsClient() {
    TRACE(1, "Entering \"SynchronizeWithServer()\"");
    clockSync->Restart();
    admission->Restart();
    spectators->Restart();
}

void NetComm::CloseChatInputBox() { netComm->chat->inCar.Close(); }

// --- a step ---------------------------------------------------------------------------------------
void NetComm::StepReceive() {
    constexpr size_t worthSending = 256;     // bytes
    constexpr float rebuildInterval = 0.1f;  // s
    chat->RunPendingCommand();               // batch files also serve a player who races alone
    if (!IsNetworkGame() || abandoned) return;
    net->FlushAppMessages(worthSending);
    // The timer is set again only where the players are followed. If this step returns early, it
    // stays at or below zero and the next step tries again.
    const bool rebuild = (untilRebuild -= stepLength) <= 0;
    // The settings are read before the messages, so that this step takes every message that the host has sent
    // before them.
    const auto settings = rebuild && !IsHosting() ? GetSessionSettings() : std::nullopt;

    receiver->silence = receiver->silence + stepLength;
    stats->Advance(stepLength);
    untilRelisted -= stepLength;
    receiver->ReceiveMessages();
    // Asked after the messages are taken in, as the session may have ended by then. The players
    // are not followed any more in that case.
    if (!IsSessionActive()) return EndSession(TranslateText("The connection to the server has been lost."));
    // Until the restart has happened, the table of players and the slot timeouts are left alone.
    if (changes->IsRestartPending()) return;
    if (rebuild) {
        untilRebuild = rebuildInterval;
        FollowPlayers(settings);
    }
    boots->CheckSlotTimeouts();
}

// Called about ten times a second from `StepReceive`. The settings are empty on a host, and also
// on a client who could not get them.
void NetComm::FollowPlayers(const std::optional<NetSessionSettings>& hostSettings) {
    ForgetDepartedNodes();
    players->RebuildNodeMaps();
    const int32_t count = players->GetPlayerInfoCount();
    // The listing is renewed when the number of players changes, and otherwise once a minute.
    // `RestartAsHost` sets the listed number to -1, which no count equals, to force the first
    // renewal.
    if (IsHosting() && (listedPlayers != count || untilRelisted <= 0)) {
        constexpr float listingInterval = 60;  // s: the listing tells how many laps and minutes are left
        listedPlayers = count;
        untilRelisted = listingInterval;
        game->RunOnMainThread([this] { browser->RefreshListing(); });
    }
    // The field of a track that is about to be left is not changed any more; the table of players
    // and the listing above still are.
    if (changes->IsTrackChangePending()) return;
    // The computer opponents are matched to the host's mask before `Follow` brings the vehicles up
    // to date.
    if (hostSettings) {
        opponents->FollowMask(hostSettings->aiSlotMask);
        sender->UpdateLocationSendInterval(hostSettings->rateCode, players->GetDriverCount());
    }
    driverChanges->Update();
    vehicles->Follow();
}

void NetComm::ForgetDepartedNodes() {
    // Takes over the set of nodes that have left, for `SynchronizeWithServer` as well as
    // `FollowPlayers`.
    const NodeSet departed = response->TakeDeparted();
    for (int node = 0; node < maxNodes; ++node) {
        if (!departed[size_t(node)]) continue;
        // Each part that keeps something by node number must clear it here. Otherwise a newcomer
        // given the same number would inherit it, for instance the view by which `ServeClients`
        // chooses what he is sent. A new part with such a record needs its own call.
        players->ForgetNode(node);
        admission->ForgetNode(node);
        spectators->views[size_t(node)] = {};
        throttle->ForgetNode(node);
        stats->ResetNode(node);
        boots->ForgetNode(node);
        dedicatedServer->ForgetNode(node);
    }
}

void NetComm::StepSend() {
    if (!IsNetworkGame() || abandoned) return;
    // While a restart is pending a client lets all of these timers stand. `SendPass` below still
    // runs, so that held messages leave and the network is flushed.
    if (!IsHosting() && !changes->IsRestartPending()) {
        admission->Advance(stepLength);
        changes->Advance(stepLength);
        consistency->Advance(stepLength);
        spectators->SendView(stepLength);
        clockSync->SyncTime(stepLength);
    }
    // A host admits players and follows absentees even while a restart is pending.
    if (IsHosting()) {
        admission->AdmitNext(stepLength);
        admission->FollowAbsentees(stepLength);
    }
    // Comes last, so that its flush takes along what the calls above have given to the network.
    sender->SendPass();
}

void NetComm::StepTimer() {
    // Counts in frame time, not in steps, and so must not be called from the physics thread.
    Expect(!physicsThread->IsCurrentThread());
    if (!IsSessionActive()) return;
    // Stops at zero: with 0.01 s left and a frame of 0.016 s, the timer becomes 0 and not
    // negative.
    changes->syncNoticeTimer = std::max(changes->syncNoticeTimer - float(vidMan->frameTime), 0.0f);
    spectators->NoteCamera();
}
