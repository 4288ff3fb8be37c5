// The dedicated server's loop and its states.
#include "multiplayer/dedicated/dedicatedserver.h"

#include "content/catalogue/trackcatalogue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/physicsthread.h"
#include "game/pluginmanager.h"
#include "game/settings/plrfile.h"
#include "multiplayer/dedicated/frontend.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/launchoptions.h"
#include "multiplayer/session/sessionchanges.h"
#include "net/netinterface.h"
#include "net/session/netmanager.h"
#include "platform/termination.h"
#include "platform/window.h"
#include "racecontrol/field.h"
#include "racecontrol/sessiontypes.h"
#include "ui/options.h"

namespace {

bool DoesAPluginWantToEnd() {
    const std::lock_guard lock(pluginManager->lock);
    return std::ranges::any_of(pluginManager->GetPlugins(), [](const auto& plugin) {
        double value = 0;
        return pluginManager->ShouldCall(*plugin) && plugin->object->HasHardwareControl() &&
               plugin->object->OverrideControl("AlternateEsc", value) && value > 0.5;
    });
}

// Numbers the vehicles on the grid anew when those that came and went have left gaps or equal places.
void RenumberGrid() {
    std::bitset<VehicleSlot::count> taken;
    for (const VehicleSlot& slot : field::Slots())
        if (slot.gridNumber >= 1 && slot.gridNumber <= dynMan->GetActiveCount())
            taken.set(size_t(slot.gridNumber));
    if (int(taken.count()) == dynMan->GetActiveCount()) return;
    for (int place = 0; VehicleSlot * slot : ListByGridPlace()) slot->gridNumber = ++place;
}

}  // namespace

DedicatedServer::DedicatedServer() = default;
DedicatedServer::~DedicatedServer() = default;

void DedicatedServer::SetMode(int newMode) {
    mode = Mode(newMode);
    frontEnd = std::make_unique<ServerFrontEnd>(*this, mode != noWindow);
}

bool DedicatedServer::Run() {
    if (mode == interactive && !frontEnd->HasWindows()) {
        Fail("There is no display for the server's pages: start it with +nowindow");
        End();
        return false;
    }
    const platform::TerminationWatch termination;
    Start();
    while (Tick()) {
        WaitForTick();
        if (termination.IsRequested()) RequestExit();
    }
    return !failed;
}

void DedicatedServer::Start() {
    options->skipOptions = false;  // the option sends a player straight to his car, and a server has none
    frontEnd->CreatePages();
    if (mode == interactive) {
        frontEnd->ShowPage(frontEnd->pages->profile);
    } else {
        frontEnd->InitPagesOfMod();
        frontEnd->LoadTrack();
    }
    tickCount = 0;
    clockOrigin = platform::PerformanceTime();
}

void DedicatedServer::ReadConfig() {
    config.ReadConfig();
    if (const int wanted = netComm->launch->maxPlayers; wanted > 0) {
        config.MaxClients = wanted;
        mpFile->lessenRestrictions.SetClamped(true);
    }
}

void DedicatedServer::RequestExit() {
    exitRequested = true;
    frontEnd->ShowPage(frontEnd->pages->closing);
}

void DedicatedServer::Fail(const char* reason) {
    TRACE(1, "%s", reason);
    if (frontEnd->HasWindows())
        platform::ShowMessageBox(TranslateText(reason), TranslateText(serverCaption));
    else
        std::fprintf(stderr, "%s\n", reason);
    failed = true;
    state = ending;
}

void DedicatedServer::ForgetNode(int node) {
    admins.ForgetNode(node);
    votes.ForgetNode(node);
}

// --- time -----------------------------------------------------------------------------------------

DedicatedServer::Clock DedicatedServer::GetClock() const {
    return {platform::PerformanceTime() - clockOrigin, tickCount};
}

int64_t DedicatedServer::CountSkippedTicks(double lateness) {
    constexpr double madeUpFor = 0.25;  // s
    return std::llround(std::max(lateness - madeUpFor, 0.0) * Game::stepsPerSecond);
}

void DedicatedServer::WaitForTick() {
    const double due = clockOrigin + double(++tickCount) * Game::stepLength;
    const int64_t skipped = CountSkippedTicks(platform::PerformanceTime() - due);
    tickCount += skipped;
    if (game->IsRunning() && !game->IsPaused()) game->AdvanceStepCounter(int32_t(skipped));
    platform::SleepUntil(due);
}

// --- states ---------------------------------------------------------------------------------------

bool DedicatedServer::Tick() {
    frontEnd->HandleInput();
    ProcessCommands();
    if (exitRequested && (state == notStarted || state == running)) state = ending;
    frontEnd->pages->status.CountFrame();
    if (mode != noWindow) frontEnd->Refresh(state != notStarted && state != running);

    if (state == ending) return End(), false;
    if (state == starting)
        StartHosting();
    else if (state == running)
        StepSession();
    else if (state != notStarted)
        ChangeSession();
    game->OnStepCounted(tickCount);
    return true;
}

void DedicatedServer::StartHosting() {
    startTime = GetClock().seconds;
    frontEnd->pages->events.OnServerStarted();
    netComm->SetSessionPassword(mpFile->joinPassword.current);  // before anybody can join
    const std::string& name = mpFile->defaultGameName;
    if (!netComm->Host(true, name.empty() ? "My Server" : name)) return Fail(netComm->failureText.c_str());
    if (!frontEnd->HasWindows())
        std::fprintf(stderr, "The server listens on the ports %d (UDP) and %d (TCP). Ctrl+C ends it.\n",
                     netComm->net->GetSessionDesc().endpoint.port,
                     netComm->net->GetManager().GetListenPort());
    ApplyEventOptions();
}

void DedicatedServer::ApplyEventOptions() {
    ServerFrontEnd::Pages& pages = *frontEnd->pages;
    config.SetRotation(pages.events.GetRotation());
    std::optional<NetSessionSettings> settings = netComm->GetSessionSettings();
    if (!settings) return Fail("The server has lost its network session");

    playerFile->basicRules.SetClamped(0);
    pages.options.Apply();
    playerFile->SetGameMode(multiplayerMode);
    config.MaxClients = pages.events.GetPlayerLimit();
    mpFile->maxMPPlayers.SetClamped(config.MaxClients + 1);  // one more for the server's own node

    if (const std::string& name = mpFile->defaultGameName; !name.empty())
        settings->serverName = CopyStringN(name, longestGameName);
    settings->FillFromLocal();
    netComm->SetSessionPassword(mpFile->joinPassword.current);
    netComm->WriteSessionSettings(*settings);
    state = loadingEvent;
    config.WriteConfig();
}

void DedicatedServer::ChangeSession() {
    const State asked = state;
    if (asked == loadingEvent && !PrepareEvent()) return;
    state = running;
    if (asked == restartingSession) netComm->changes->ChangeSession(game->GetSession());
    if (asked == restartingWarmup) netComm->changes->ChangeSession(SessionNumber::warmup);
    if (asked == restartingWeekend) netComm->changes->ChangeSession(SessionNumber::practice);
    if (asked == advancing || asked == advancingToRace) AdvanceAndRestart(asked == advancingToRace);
    votes.ClearVote();
    sessionEnd.Restart();
}

void DedicatedServer::AdvanceAndRestart(bool straightToRace) {
    if (netComm->changes->AdvanceSession(straightToRace)) {
        if (game->Restart() != 0) Fail("The server cannot begin the session");
    } else if (game->IsSessionSkipped()) {
        state = loadingEvent;  // the weekend has nothing more to offer
    } else {
        netComm->changes->ChangeSession(game->GetSession());  // the session begins anew, and clients are told
    }
}

bool DedicatedServer::PrepareEvent() {
    const TrackEntry* requested = requestedEvent.empty() ? nullptr : FindTrackByEventLabel(requestedEvent);
    requestedEvent.clear();
    const std::optional<std::string> track = requested ? requested->name : config.TakeNextEvent();
    if (!track) return Fail("The server has no event to run"), false;
    TRACE(1, "Dedicated server prepping event: %s", track->c_str());

    SelectTrackByName(*track);
    SetCurrentTrackFiles(*playerFile);
    (void)netComm->changes->StartNewEvent();
    if (std::exchange(eventLoaded, false))
        game->Post();
    else
        dynMan->ResetAllSlots();
    if (mode != noWindow) frontEnd->Refresh(true);
    if (game->Setup(false) != 0 || game->Init() != 0 || game->Restart() != 0)
        return Fail("The server cannot load the event"), false;

    eventLoaded = true;
    options->monitorMode = true;
    votes.Reset();
    frontEnd->pages->status.RestartSampling();
    return true;
}

void DedicatedServer::StepSession() {
    if (game->IsSessionSkipped()) {
        state = advancing;
        return;
    }
    const GameLock gameLock;
    const StepLock stepLock;  // the simulation thread runs no steps here, but it still samples the controls
    // The ticks that an overloaded server skips are a part of a vote's time too.
    const int64_t ticks = std::max<int64_t>(tickCount - std::exchange(lastVoteTick, tickCount), 1);
    votes.Tick(float(double(ticks) * Game::stepLength));
    if (!game->IsRunning()) {
        game->OnStepCounted(tickCount);  // or clients would be told the time that loading has taken
        game->SetState(GameState::Run);
    }
    game->StepA();
    game->StepB();
    eventQueues->Process(eventQueues->mainLoop);
    if (!game->IsRaceSession()) RenumberGrid();

    constexpr State afterVerdict[] = {running, advancing, restartingWeekend, loadingEvent};
    state = afterVerdict[sessionEnd.AutoSessionChange()];
    pluginManager->DeliverStreamText();
    if (DoesAPluginWantToEnd()) state = ending;
}

void DedicatedServer::End() {
    if (std::exchange(eventLoaded, false)) game->Post();
    frontEnd.reset();
}
