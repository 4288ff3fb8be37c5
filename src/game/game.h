// The game: its life-cycle states, the main loop, the two halves of a simulation step, and the values that
// all subsystems share.
//
// Locks, in the order in which they are taken: game lock (`GameLock`), simulation step lock (`StepLock`),
// input lock, plug-in lock, then the components' own. The game lock keeps out the main loop, the step lock
// the simulation step. Outside Run no game code runs on the simulation thread. During Run, code that changes
// what a step reads takes both locks. A step never takes the game lock; it hands work over with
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
    // The functions `Enter` to `Exit` can be called singly, and give 0 for success. The dedicated server runs
    // within `Setup`, and calls `Setup(false)` for each event that it loads.
    [[nodiscard]] int Enter();
    static constexpr int endedByOptions = 2;  // returned by `Setup` when the user wants to end the program
    [[nodiscard]] int Setup(bool menus = true);
    void BeginSetup();   // what `Setup` does before the menus open
    void FinishSetup();  // what `Setup` does after the menus have closed
    [[nodiscard]] int Init();
    [[nodiscard]] int Restart();
    int32_t Run();  // returns the `GameState` that follows
    void Post();
    void Exit();
    // `Run` in three parts: its beginning, one pass of the main loop, and its end.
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
    // Seconds of simulation time. On the thread that runs the steps it grows by whole steps, on other threads
    // continuously.
    double GetSimTime() const;
    // Grows continuously on every thread, so that it can be compared with other clocks.
    double GetContinuousSimTime() const;
    void SetSimTime(double seconds);
    void AdvanceStepCounter(int32_t steps);  // counts steps that were skipped
    // Called by the simulation thread or the dedicated server after each step that its clock has counted,
    // also while the game is paused.
    void OnStepCounted(int64_t number) { stepCountOffset = number - stepCounter; }
    int32_t LastStepBNumber = 0;  // the step counter after the second half of the last step

    void SetPaused(bool on);  // may be called from within a step
    bool IsPaused() const { return paused; }

    // Runs the task under the game lock and the step lock: at once on the main thread, else at the end of the
    // main loop's pass.
    void RunOnMainThread(std::function<void()> task);
    bool IsMainThread() const;
    bool IsStepThread() const;

    // A random number that sets this process's working files apart from those of others.
    int32_t instanceNumber = 0;

    // --- the session ------------------------------------------------------------------------------
    int32_t GetSession() const { return session; }  // a value of `SessionNumber`
    bool IsRaceSession() const { return session >= SessionNumber::race; }
    static std::string_view GetSessionKey(int32_t session);          // for example "Practice1"
    static std::string_view GetSessionDisplayName(int32_t session);  // for example "Practice 1"
    int32_t GetSessionPhase() const { return phase; }
    // While the game runs, every phase before the green flag but `pitsOpen` puts all vehicles at their
    // starting places.
    void SetSessionPhase(int32_t newPhase);
    // Makes the session current and builds its starting grid.
    void SetRaceGridPlaces(int32_t newSession);
    void FinishSession();  // closes the replay, the results and the track statistics of a running session
    bool IsSessionSkipped() const;

    static constexpr int32_t sessionModeAuthority = 3, sessionModeClient = 2;  // authority: offline or host
    void SetSessionMode(int32_t mode) { sessionMode = mode; }
    bool HasAuthority() const { return sessionMode & 1; }

    // The profile's "Settings Type": 0 current race type, 1 grand prix or race weekend, 2 championship,
    // 3 multiplayer, 4 replay.
    int32_t GameMode() const;
    bool IsSinglePlayerMode() const;            // true for a race weekend and a championship
    std::atomic<int32_t> FuelMult{1};           // factor of every vehicle's fuel consumption
    std::atomic<bool> PlayerVehicleFlag{true};  // this process drives a player vehicle
    double raceStartDelay = 0;  // s between the session's start and the race's, in multiplayer

    // True once the simulation time has passed a threshold: plug-ins may take over parts of the display.
    bool ArePluginsReady() const { return pluginsReady; }
    void DelayPluginReadiness(double untilSimTime) { pluginReadyTime = untilSimTime; }

    // Loads a mod by its file name or description. No session may be loaded: its vehicles use the mod's data.
    [[nodiscard]] bool LoadMod(std::string_view mod, std::string_view version = {},
                               std::string_view season = {}, bool full = true);
    void LoadStartMod();  // loads the profile's mod, track and vehicle, or others where these are missing

  private:
    friend struct GameLock;

    GatedLock gameLock;
    std::atomic<int32_t> state{0};
    std::atomic<int32_t> stepCounter{0};
    std::atomic<double> simTime{0};           // s, step counter x step length
    std::atomic<int64_t> stepCountOffset{0};  // how far the clock's step count is ahead of the step counter
    std::atomic<double> pausedTime{0};        // s, the simulation time during a pause
    std::atomic<bool> paused{false};
    bool pausedInStep = false;  // `paused` as it was when the step began

    std::atomic<int32_t> session{0}, phase{0};
    std::atomic<int32_t> sessionMode{3};
    std::atomic<bool> pluginsReady{false};
    std::atomic<double> pluginReadyTime{15};

    std::mutex taskLock;
    std::vector<std::function<void()>> tasks;
    void RunTasks();

    void LoadProfileMod();  // loads the mod that the profile names, else the first one installed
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
