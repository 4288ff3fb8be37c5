// The component's life, and its part in the frames of a session. Before a session: flow/beforesession.cpp.
#include "ui/options.h"

#include "ai/editor/waypointeditor.h"
#include "camera/editor/cameraeditor.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/automode.h"
#include "game/commandline.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/pluginmanager.h"
#include "game/settings/mpfile.h"
#include "game/settings/plrfile.h"
#include "input/devices/mouse.h"
#include "screens/frontend.h"
#include "ui/flow/batchrun.h"
#include "ui/flow/cooldownlap.h"
#include "ui/flow/exitmenu.h"
#include "ui/flow/unsavedwork.h"
#include "ui/optionsscreens.h"

Options::Options() : exitMenu(std::make_unique<ExitMenu>()) {}
Options::~Options() = default;

void Options::Init() {
    TRACE(2, "Entered Options::Init()");
    exitMenu->CreatePicture();
}

void Options::Restart() {
    TRACE(2, "Entered Options::Restart()");
    menuFrame = 0;
    drivingRequested = false;
    RealtimeExitRequest = RealtimeExit::driving;
    networkSessionEnded = false;
    leaveTimer.reset();
    EndCoolDownLap();
    pluginManager->NotifyLeaveDriving();  // the player may still be in the car when the next session begins
}

void Options::Post() {
    TRACE(2, "Entered Options::Post()");
    menuFrame = 0;
    inputReinitRequested = false;
    endSessionRequested = false;  // drops a request that came while the session was ending anyway
    exitMenu->DestroyPicture();
    if (std::exchange(startSession, false) && skipOptions) endProgram = true;
    pluginManager->NotifyLeaveDriving();  // the player may still be in the car when the session ends
}

void Options::Exit() {
    TRACE(2, "Entered Options::Exit()");
    exitMenu->DestroyPicture();
}

// --- a frame of a session -------------------------------------------------------------------------

int32_t Options::NextState() {
    Expect(!physicsThread->IsCurrentThread());
    const bool endWaits = endProgram && IsEditorAskingToSave();
    if (endSessionRequested.exchange(false) || networkSessionEnded || (endProgram && !endWaits)) {
        requestedSession = -1;
        return GameState::Post;
    }
    if (autoMode->IsActive()) autoMode->Update();
    if (monitorMode && (skipOptions || batch)) {
        RealtimeExitRequest = RealtimeExit::leaveNow;
    } else if (monitorMode) {
        if (const std::optional<int32_t> next = RunMonitorFrame()) return *next;
    }
    RunLeaveTimer();
    if (autoEscape && mpFile->spectatorMode) CheckAutoEscape();
    if (!monitorMode) exitMenu->Update();
    CheckRaceEnd();

    if (RealtimeExitRequest == RealtimeExit::leaveNow) LeaveDriving();
    if (RealtimeExitRequest == RealtimeExit::leaveNextFrame) RealtimeExitRequest = RealtimeExit::leaveNow;
    if (endProgram && !endWaits) return GameState::Post;
    return requestedSession >= 0 ? int32_t(GameState::Restart) : game->GetState();
}

// The state that the menus want the game to go to, if any.
std::optional<int32_t> Options::RunMonitorFrame() {
    Expect(!physicsThread->IsCurrentThread());
    if (!optionsScreens) return std::nullopt;
    switch (RunOptionsScreens(menuFrame++, false, MenuDrawing::byCaller)) {
        case MenuResult::quit:
            endProgram = true;
            return GameState::Post;
        case MenuResult::sessionEnded:
            return GameState::Post;
        case MenuResult::restartSession:
            return GameState::Restart;
        default:
            return std::nullopt;
    }
}

void Options::SetMonitorFlag(bool on) {
    if (on != monitorMode) menuFrame = 0;
    monitorMode = on;
    drivingRequested = false;
}

// A monitor that is to be left at once is not drawn in its first frames. If it is still there after those, it
// is drawn: there may be no car to get into.
bool Options::IsSkippingMonitor() const {
    constexpr int32_t framesOfASkip = 10;
    return leaveDelay >= 0 && menuFrame < framesOfASkip;
}

// --- for other rooms ------------------------------------------------------------------------------

void RequestInputReinit(bool on) {
    const int32_t state = game->GetState();
    options->inputReinitRequested = on && state >= GameState::Init && state <= GameState::Run;
}

void NotifyNetworkSessionEnded() {
    options->networkSessionEnded = true;
    game->RunOnMainThread(HideMouseCursor);
}

void DrawMenus() {
    // While a session is being unloaded, the menus are not drawn: that would enter the page that follows it
    // too soon.
    if (optionsScreens && game->IsRunning()) optionsScreens->Draw(!options->IsSkippingMonitor());
}

void DrawExitMenu() { options->exitMenu->Draw(); }

// --- the command line -----------------------------------------------------------------------------

void Options::ParseCommandLine(std::string_view text) {
    const auto has = [&](std::string_view option) { return ContainsNoCase(text, option); };
    const auto hasExactly = [&](std::string_view option) {
        return text.find(option) != std::string_view::npos;
    };
    if (constexpr std::string_view page = "+page="; has(page))
        menuStartOptions.page =
            FindOptionValue(text, text.substr(FindTextNoCase(text, page), page.size())).value_or("");
    skipOptions = has("+skipoptions");
    delayRender = has("+delayrender");
    altScript = has("+altosc");
    uiReset = has("+uireset");
    autoEscape = has("+autoescape");
    if (has("+skipmonitor")) leaveDelay = 0;
    if (has("+testday")) quickStart = QuickStart::testDay;
    if (has("+quickrace")) quickStart = QuickStart::quickRace;
    if (has("+grandprix")) quickStart = QuickStart::grandPrix;
    if (hasExactly("+autotest")) autoTest = plainAutoTest;
    if (hasExactly("+autohdtest")) autoTest = highDetailAutoTest;
    if (hasExactly("+batch")) batch = std::make_unique<BatchRun>();
}

void Options::ApplyQuickStart() const {
    switch (quickStart) {
        case QuickStart::none:
            break;
        case QuickStart::testDay:
            return playerFile->SetupTestDay();
        case QuickStart::quickRace:
            return playerFile->SetupQuickRace();
        case QuickStart::grandPrix:
            return playerFile->SetGameMode(grandPrixMode);
    }
}
