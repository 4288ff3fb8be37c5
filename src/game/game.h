// The game: its life-cycle states, the main loop, the two halves of a simulation step, and the values that
// all subsystems share.
//
// Locks, in the order in which they are taken: game lock (`GameLock`), simulation step lock (`StepLock`),
// input lock, plug-in lock, then the components' own. The game lock keeps out the main loop, the step lock
// the simulation step: outside Run no game code runs on the simulation thread, during Run whoever changes
// what a step reads takes both. A step never takes the game lock; it hands work over with
// `Game::RunOnMainThread`.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <limits>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/engineerror.h"
#include "game/gatedlock.h"
#include "racecontrol/sessiontypes.h"

struct GameState {
    enum : int32_t { Enter = 1, Setup, Init, Restart, Run, Post, Exit };
};

struct SessionPhase {
    enum : int32_t {
        before = 0,
        pitsOpen = 1,
        gridWalk = 2,
        formationLap = 3,
        countdown = 4,
        green = 5,
        fullCourseYellow = 6,
        over = 8,
    };
};

// What `Options::RealtimeExitRequest` holds.
struct RealtimeExit {
    enum : int32_t { driving = 0, menuOpen = 1, leaveNextFrame = 2, leaveNow = 3 };
};

class Game : public GameComponent {
  public:
    static constexpr double stepLength = 0.0025;  // s
    static constexpr int stepsPerSecond = 400;

    Game();

    // --- states -----------------------------------------------------------------------------------
    // Runs from Enter to the program's end; returns the exit code.
    [[nodiscard]] int RunStates();
    // Each can be called on its own and gives 0 for success. Without menus `Options::Setup` is left out, as
    // the dedicated server needs it, which loads its events from within that very call.
    [[nodiscard]] int Enter();
    static constexpr int endedByOptions = 2;  // of Setup: the user wants to end the program
    [[nodiscard]] int Setup(bool menus = true);
    void BeginSetup();   // what it does before the menus,
    void FinishSetup();  // and after them
    [[nodiscard]] int Init();
    [[nodiscard]] int Restart();
    int32_t Run();  // returns the state that follows
    void Post();
    void Exit();
    // What Run is made of; the passes of the main loop lie between its beginning and its end.
    void BeginRun();
    void RunPass();
    void EndRun();

    int32_t GetState() const { return state; }
    bool IsRunning() const { return state == GameState::Run; }
    void SetState(int32_t newState);

    // --- the simulation step ----------------------------------------------------------------------
    // On the simulation thread, or on a dedicated server's main thread, under the step lock.
    void StepA();
    void StepB();
    int32_t GetStepCounter() const { return stepCounter; }
    // Seconds of simulation time. Within the steps' thread it moves with the steps alone, elsewhere it is
    // continuous.
    double GetSimTime() const;
    double GetContinuousSimTime() const;  // for those who compare clocks within a step
    void SetSimTime(double seconds);
    void AdvanceStepCounter(int32_t steps);  // steps that were skipped
    // From the owner of the clock, after each step that it has counted, whether or not the game has moved.
    void OnStepCounted(int64_t number) { stepCountOffset = number - stepCounter; }
    int32_t LastStepBNumber = 0;  // of the last step whose second half has run

    void SetPaused(bool on);  // also from within a step
    bool IsPaused() const { return paused; }

    // Runs the task under the game lock and the step lock: at once on the main thread, else at the end of the
    // main loop's pass.
    void RunOnMainThread(std::function<void()> task);
    bool IsMainThread() const;
    bool IsStepThread() const;

    int32_t instanceNumber = 0;  // of this process, by chance: for the names of working files

    // --- the session ------------------------------------------------------------------------------
    int32_t GetSession() const { return session; }  // `SessionNumber`
    bool IsRaceSession() const { return session >= SessionNumber::race; }
    static std::string_view GetSessionKey(int32_t session);          // "Practice1"
    static std::string_view GetSessionDisplayName(int32_t session);  // "Practice 1"
    int32_t GetSessionPhase() const { return phase; }
    // While the game runs, phases before the green flag put every vehicle at its starting place.
    void SetSessionPhase(int32_t newPhase);
    // Makes the session current and builds its starting grid.
    void SetRaceGridPlaces(int32_t newSession);
    void FinishSession();  // closes replay, results and season records of a running one
    bool IsSessionSkipped() const;

    static constexpr int32_t sessionModeAuthority = 3, sessionModeClient = 2;  // authority: offline or host
    void SetSessionMode(int32_t mode) { sessionMode = mode; }
    bool HasAuthority() const { return sessionMode & 1; }

    // The profile's "Settings Type": 0 current race type, 1 grand prix or race weekend, 2 championship,
    // 3 multiplayer, 4 replay.
    int32_t GameMode() const;
    bool IsSinglePlayerMode() const;            // a weekend or a championship
    std::atomic<int32_t> FuelMult{1};           // factor of every vehicle's fuel consumption
    std::atomic<bool> PlayerVehicleFlag{true};  // this process drives a player vehicle
    double raceStartDelay = 0;                  // s after the session start, in multiplayer

    // True once the simulation time has passed a threshold: plug-ins may take over parts of the display.
    bool ArePluginsReady() const { return pluginsReady; }
    void DelayPluginReadiness(double untilSimTime) { pluginReadyTime = untilSimTime; }

    // Loads a mod by its file name or description. No session may be loaded: its vehicles use the mod's data.
    [[nodiscard]] bool LoadMod(std::string_view mod, std::string_view version = {},
                               std::string_view season = {}, bool full = true);
    void LoadStartMod();  // the profile's, with its track and vehicle, or others in their place

  private:
    friend struct GameLock;

    GatedLock gameLock;
    std::atomic<int32_t> state{0};
    std::atomic<int32_t> stepCounter{0};
    std::atomic<double> simTime{0};           // s, step counter x step length
    std::atomic<int64_t> stepCountOffset{0};  // what the clock's step count is ahead of the step counter
    std::atomic<double> pausedTime{0};        // s, the time that stands while paused
    std::atomic<bool> paused{false};
    bool pausedInStep = false;  // as it was when the step began

    std::atomic<int32_t> session{0}, phase{0};
    std::atomic<int32_t> sessionMode{3};
    std::atomic<bool> pluginsReady{false};
    std::atomic<double> pluginReadyTime{15};

    std::mutex taskLock;
    std::vector<std::function<void()>> tasks;
    void RunTasks();

    void LoadProfileMod();  // the profile's, else the first there is
    void UnloadTalent();
    void StepForceFeedback();
    void HandleStepKeys();
    double untilForceFeedbackReset = 0;  // s

    uint64_t mainThread;
};

inline Game* game = nullptr;

// Holds the game lock while it lives.
struct GameLock {
    GameLock() : held(game->gameLock) {}

  private:
    std::lock_guard<GatedLock> held;
};
