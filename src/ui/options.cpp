#include "ui/options.h"

#include "ai/editor/waypointeditor.h"
#include "content/catalogue/trackcatalogue.h"
#include "devtools/testharness.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/automode.h"
#include "game/commandline.h"
#include "game/game.h"
#include "game/osman.h"
#include "game/pluginmanager.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "input/scancodes.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/sessiontypes.h"
#include "world/vidman.h"

void Options::ParseCommandLine(std::string_view text) {
    const auto has = [&](std::string_view option) {
        return FindTextNoCase(text, option) != std::string_view::npos;
    };
    skipOptions |= has("+skipoptions");
    delayRender = has("+delayrender");
    if (has("+testday")) quickStart = QuickStart::testDay;
    if (has("+quickrace")) quickStart = QuickStart::quickRace;
    if (has("+grandprix")) quickStart = QuickStart::grandPrix;
}

int Options::Setup() {
    TRACE(2, "Entered Options::Setup()");
    if (const std::optional<TestHarness> harness = FindTestHarness(GetCommandLineText())) {
        if (!RunTestHarness(*harness)) ShowMessage(GetEngineError().text, "Error");
        return 1;
    }
    if (endProgram) return 1;
    if (networkSessionEnded) return 0;
    ApplyQuickStart();
    if (std::exchange(firstStart, false) && !netComm->AutoHost()) netComm->AutoJoin();
    // Without menus there is nobody to wait for.
    if (skipOptions && quickStart == QuickStart::none && config->Mode != Config::Off) autoMode->Start();
    return 0;
}

// What the menus' start button would do.
void Options::ApplyQuickStart() const {
    SetCurrentTrackFiles(*playerFile);
    switch (quickStart) {
        case QuickStart::none:
            return;
        case QuickStart::testDay:
            playerFile->SetupTestDay();
            break;
        case QuickStart::quickRace:
            playerFile->SetupQuickRace();
            break;
        case QuickStart::grandPrix:
            playerFile->SetGameMode(grandPrixMode);
            break;
    }
    game->SetRaceGridPlaces(SessionNumber::practice);
}

void Options::Init() { TRACE(2, "Entered Options::Init()"); }

void Options::Restart() {
    TRACE(2, "Entered Options::Restart()");
    RealtimeExitRequest = RealtimeExit::driving;
    networkSessionEnded = false;
    leaveTimer.reset();
}

int32_t Options::NextState() {
    if (endSessionRequested.exchange(false) || networkSessionEnded) return GameState::Post;
    if (skipOptions && monitorMode) RealtimeExitRequest = RealtimeExit::leaveNow;
    RunLeaveTimer();
    if (autoMode->IsActive()) autoMode->Update();
    if (!monitorMode && (IsKeyTriggeredInFrame(ScanCode::escape) || IsFrameControlActive(CC_AlternateEsc)))
        OnExitKey();
    CheckRaceEnd();

    if (RealtimeExitRequest == RealtimeExit::leaveNow && !waypointEditor->ConfirmSaveBeforeLeaving())
        RealtimeExitRequest = RealtimeExit::leaveNextFrame;
    if (RealtimeExitRequest == RealtimeExit::leaveNow) endProgram = true;
    if (RealtimeExitRequest == RealtimeExit::leaveNextFrame) RealtimeExitRequest = RealtimeExit::leaveNow;
    if (endProgram) return GameState::Post;
    return requestedSession >= 0 ? int32_t(GameState::Restart) : game->GetState();
}

void Options::RunLeaveTimer() {
    if (!leaveTimer || (*leaveTimer -= float(vidMan->frameTime)) > 0) return;
    leaveTimer.reset();
    RealtimeExitRequest = RealtimeExit::leaveNow;
}

void Options::Post() {
    TRACE(2, "Entered Options::Post()");
    inputReinitRequested = false;
    if (std::exchange(startSession, false) && skipOptions) endProgram = true;
    if (skipOptions) pluginManager->NotifyLeaveDriving();
}

void NotifyNetworkSessionEnded() { options->networkSessionEnded = true; }

void Options::Exit() { TRACE(2, "Entered Options::Exit()"); }
