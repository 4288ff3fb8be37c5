/*
 * Runs the game under the control of a test, one physics step at a time. The constructor prepares
 * content and settings and enters the game; `Load` then sets up a session and lets `Begin` start
 * its run, and `Unload` ends it. All driving goes through `Step`, which also runs a pass of the
 * game after every `stepsPerFrame` steps. `steps` counts from the start of the run and decides
 * when that pass is due.
 */
#include "support/session.h"

#include <stdexcept>
#include <utility>

#include "content/catalogue/trackcatalogue.h"
#include "devtools/editormenu.h"
#include "foundation/random.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "ui/options.h"
#include "world/vidman.h"

Session::Session(uint32_t seed, const std::function<void(StartFolder&)>& prepare, Screen screen) {
    AddExampleContent();
    config->CustomVidRes = {320, 240};
    // Runs after the defaults, so it can change them, and before `Enter`, so its files are there
    // when the game starts.
    if (prepare) prepare(*this);
    SeedRandomTables(seed);
    vidMan->withoutScreen = screen == withoutScreen;
    physicsThread->steppedByCaller = true;
    options->ParseCommandLine("+skipoptions");
    if (game->Enter() != 0) throw std::runtime_error("the game does not start:\n" + ReadTrace());
    SetOpponents(0);
    playerFile->compressReplay.SetClamped(false);  // nobody keeps the tests' replays
}

Session::~Session() {
    Unload();
    game->Exit();
}

void Session::SetOpponents(int count) {
    playerFile->mode[grandPrixMode].opponents.SetClamped(count);
    playerFile->Current().opponents.SetClamped(count);
}

void Session::SetUpRace(int opponents, int laps) {
    playerFile->SetupQuickRace();
    SetUpWeekend(opponents, laps);
}

void Session::SetUpWeekend(int opponents, int laps) {
    constexpr int32_t byLaps = 1, standingStart = 0, firstPractice = 1;
    SetOpponents(opponents);
    playerFile->oldTireModel.SetClamped(true);
    GameModeSettings& settings = playerFile->Current();
    settings.raceFinishCriteria.SetClamped(byLaps);
    settings.raceLaps.SetClamped(laps);
    settings.formationLap.SetClamped(standingStart);
    game->SetRaceGridPlaces(firstPractice);
}

void Session::SelectTrack(std::string_view name) { SelectTrackByName(name); }

bool Session::Load(const std::function<void()>& choose) {
    options->endProgram = false;
    if (game->Setup() != 0) return false;
    if (choose) choose();
    // Set before `Init`, so that `Unload` also clears up after an `Init` that failed.
    loaded = true;
    if (game->Init() != 0) return false;
    Begin();
    return true;
}

void Session::Begin() {
    if (game->Restart() != 0) throw std::runtime_error("the session does not begin:\n" + ReadTrace());
    game->BeginRun();
    puppetMaster->OpenMainMenu();
    platform::DefineToolBar("db_bar visible=false");  // pictures are to show the scene alone
    // Driving begins by an event, which a step hands to the next frame.
    for (steps = 0; steps < stepsPerFrame;) Step();
}

bool Session::Advance() {
    // On true there is no new run: `EndRun` and `Begin` are passed over and the caller gets false.
    if (AdvanceSession(false)) return false;
    game->EndRun();
    Begin();
    return true;
}

void Session::Restart() {
    options->requestedSession = game->GetSession();
    game->RunPass();
    game->EndRun();
    Begin();
}

void Session::Unload() {
    // Clears the flag at once, so the destructor does nothing more here after a test that has
    // unloaded by itself.
    if (!std::exchange(loaded, false)) return;
    game->EndRun();
    game->Post();
}

void Session::Step() {
    if (beforeStep) beforeStep();
    physicsThread->RunStepNow();
    if (++steps % stepsPerFrame != 0) return;
    // Set anew before each pass, so that it cannot run down over a long test.
    options->leaveTimer = std::numeric_limits<float>::max();
    game->RunPass();
}

void Session::Run(double seconds) {
    for (int64_t left = std::llround(seconds * Game::stepsPerSecond); left > 0; --left) Step();
}

bool Session::RunUntil(const std::function<bool()>& done, double seconds) {
    const int64_t end = steps + std::llround(seconds * Game::stepsPerSecond);
    while (!done()) {
        if (steps >= end) return false;
        // Goes on to the end of the frame, so `done` is asked before the first step and then only
        // after a pass. The time limit may be overrun by less than a frame.
        do Step();
        while (steps % stepsPerFrame != 0);
    }
    return true;
}

double Session::Time() const { return game->GetStepCounter() * Game::stepLength; }
VehicleSlot& Session::Slot(int i) const { return dynMan->slots.at(size_t(i)); }
Vehicle& Session::Car(int i) const { return *Slot(i).vehicle; }

void Session::HandPlayerToAI() {
    // Toggles only from `localPhysics`, so that a second call does not give the car back.
    if (Slot().GetControlMode() == localPhysics) Slot().ToggleAIControl();
}
