/*
 * Checks the game's state loop, clock, locks, choice of sessions and loading of mods, mostly
 * through the global game object with a DataRoot in place. The main thread runs the loop and the
 * tasks handed to it, while the physics thread calls the functions given to SetSteps. Where exact
 * step counts matter, the test runs the steps itself; elsewhere it starts the thread and waits for
 * it. The order of the state changes is read from the trace log.
 */
#include "game/game.h"

#include <gmock/gmock.h>

#include <thread>

#include "../example/tools/kit/packarchive.h"
#include "game/framelock.h"
#include "game/physicsthread.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "support/dataroot.h"
#include "support/nullgraphics.h"
#include "ui/options.h"
#include "world/vidman.h"
#include "world/weather/weatherschedule.h"

namespace {

using testing::HasSubstr;

// Has the main loop run the task at the end of its next pass.
void PostTask(const std::function<void()>& task) {
    // The call comes from a thread of its own, so it is a hand-over even when a task on the main
    // thread posts the next one. join ensures that this has happened on return.
    std::thread([&] { game->RunOnMainThread(task); }).join();
}

// Whether the log has the texts in this order.
bool StandInOrder(std::string_view log, std::initializer_list<std::string_view> texts) {
    size_t position = 0;
    for (const std::string_view text : texts) {
        // The search goes on from the start of the last hit, not behind it. Steward::Restart can
        // be asked for twice below because VidMan::Restart stands between; twice in a row, one hit
        // would do for both.
        position = log.find(text, position);
        if (position == std::string_view::npos) {
            ADD_FAILURE() << "not found, or too early: " << text;
            return false;
        }
    }
    return true;
}

TEST(GatedLock, NestsWhileSomebodyWaitsAndLetsThemInBetweenPasses) {
    GatedLock lock;
    std::atomic<int> turns = 0;
    lock.lock();
    std::thread other([&] {
        for (int i = 0; i < 100; ++i) {
            const std::lock_guard turn(lock);
            ++turns;
        }
    });
    // This thread holds the lock all along, so turns can rise only during Yield. Were nested
    // locking to queue behind the waiting thread, the inner loop would hang.
    while (turns < 100) {
        for (int i = 0; i < 100; ++i) const std::lock_guard nested(lock);
        lock.Yield();
    }
    lock.unlock();
    other.join();
}

TEST(Game, RunsItsStatesInOrderUntilTheUserEndsIt) {
    const DataRoot root;
    root.AddExampleContent();
    config->CustomVidRes = {320, 240};
    options->ParseCommandLine("+skipoptions");
    // The first pass asks for a restart; after it the simulation moves on, then the window is closed.
    bool restarted = false;
    int32_t steps = 0;
    // Posts itself again until 20 steps are counted, one check per pass. It refers to itself and
    // to steps, so both must outlive RunStates.
    std::function<void()> waitForSteps = [&] {
        steps = game->GetStepCounter();
        if (steps < 20)
            PostTask(waitForSteps);
        else
            options->endProgram = true;
    };
    PostTask([&] {
        options->requestedSession = 1;
        restarted = true;
        game->SetState(GameState::Restart);
        PostTask(waitForSteps);
    });
    EXPECT_EQ(game->RunStates(), 0);
    EXPECT_TRUE(restarted);
    EXPECT_GE(steps, 20);
    EXPECT_EQ(game->GetState(), GameState::Exit);
    // The second Options::Setup has to follow NetComm::Post: after the session the game goes back
    // to the options before it exits.
    EXPECT_TRUE(StandInOrder(
        root.ReadTrace(),
        {"PlayerFile::Enter", "HWInput::Enter", "VidMan::Enter",    "OnScreen::Enter", "HWInput::Setup",
         "Options::Setup",    "Steward::Setup", "NetComm::Setup",   "VidMan::Init",    "Steward::Init",
         "SpecialFX::Init",   "NetComm::Init",  "Steward::Restart", "VidMan::Restart", "Steward::Restart",
         "Options::Post",     "VidMan::Post",   "NetComm::Post",    "Options::Setup",  "VidMan::Exit",
         "NetComm::Exit"}));
}

TEST(Game, TimeStandsWhilePausedAndGoesOnWithoutAJump) {
    const DataRoot root;
    // Each RunStepNow does one step, so the counts are exact and do not depend on the clock.
    physicsThread->steppedByCaller = true;
    physicsThread->SetSteps([] {},
                            [] {
                                // Steps go on during a pause; it is this function that leaves the
                                // counter alone.
                                if (!game->IsPaused()) game->AdvanceStepCounter(1);
                            });
    const auto runSteps = [](int count) {
        for (; count > 0; --count) physicsThread->RunStepNow();
    };
    game->SetSimTime(100);
    runSteps(10);
    game->SetPaused(true);
    const double paused = game->GetSimTime();
    EXPECT_NEAR(paused, 100 + 10 * Game::stepLength, 1e-9);
    const int32_t counter = game->GetStepCounter();
    runSteps(200);
    EXPECT_EQ(game->GetSimTime(), paused);
    EXPECT_EQ(game->GetStepCounter(), counter);
    game->SetPaused(false);
    EXPECT_NEAR(game->GetSimTime(), paused, 1e-9);
    runSteps(1);
    EXPECT_NEAR(game->GetSimTime(), paused + Game::stepLength, 1e-9);
}

TEST(Game, StepsSeeTheStepTimeAndHandWorkToTheMainThread) {
    const DataRoot root;
    const NullGraphics graphics;
    physicsThread->Start();
    std::atomic<bool> done = false;
    double timeInStep = -1;
    physicsThread->SetSteps([] {},
                            [&] {
                                if (done) return;
                                game->SetSimTime(0.0126);  // not a whole number of steps
                                // Time is kept in whole steps: 0.0126 s is 5.04 steps of 0.0025 s,
                                // so 5 steps, 0.0125 s, come back.
                                timeInStep = game->GetSimTime();
                                // Stores true only if it runs on the main thread, so one flag
                                // shows both that the work was done and where.
                                game->RunOnMainThread([] { options->endProgram = game->IsMainThread(); });
                                done = true;
                            });
    while (!done) std::this_thread::yield();
    // The step function refers to locals of this test, so it is taken out before they go.
    physicsThread->SetSteps(nullptr, nullptr);
    physicsThread->Stop();
    EXPECT_EQ(timeInStep, 0.0125);
    EXPECT_FALSE(options->endProgram);
    game->Run();  // before it ends it does the work that was handed over
    EXPECT_TRUE(options->endProgram);
}

TEST(Game, AFrameHoldsTheStepsUpButNotWhileItWaitsForTheScreen) {
    const DataRoot root;
    const NullGraphics graphics;
    playerFile->activeSleepTime.SetClamped(5);  // two steps
    playerFile->inactiveSleepTime.SetClamped(5);
    int steps = 0;  // guarded by the step lock
    physicsThread->SetSteps([&] { ++steps; }, nullptr);
    physicsThread->Start();
    game->SetState(GameState::Run);  // in other states every thread counts as holding the steps
    EXPECT_FALSE(HoldsSteps());
    {
        const FrameLock frame;
        const FrameLock nested;
        while (steps < 3) vidMan->WaitFrame();  // as the loop of a dialogue does
        EXPECT_TRUE(HoldsSteps());

        const int before = steps;
        // Unlike a frame lock, a StepLock keeps its hold through WaitFrame, so the operation sees
        // no step happen in between.
        const StepLock wholeOperation;
        for (int i = 0; i < 3; ++i) vidMan->WaitFrame();
        EXPECT_EQ(steps, before);
    }
    physicsThread->Stop();
}

TEST(Game, SessionsAreSkippedAsTheRaceSettingsSay) {
    const DataRoot root;
    PlayerFile& profile = *playerFile;
    struct Case {
        bool practice1, practice3, warmup;
        int qualifyings, races;
        std::vector<int> run;
    };
    // In the second case practice 3 is session 3, the two qualifyings are 5 and 6, the warm-up is
    // 9 and the three races are 10 to 12. Session 0 runs in each case.
    const Case cases[] = {
        {true, false, false, 0, 1, {0, 1, 10}},
        {false, true, true, 2, 3, {0, 3, 5, 6, 9, 10, 11, 12}},
        {false, false, false, 0, 1, {0, 9, 10}},  // a race alone begins with the warm-up
    };
    for (const Case& c : cases) {
        profile.runPractice1.current = c.practice1, profile.runPractice3.current = c.practice3;
        profile.runWarmup.current = c.warmup;
        profile.Current().numQualSessions.current = c.qualifyings;
        profile.Current().numRaceSessions.current = c.races;
        std::vector<int> run;
        for (int session = 0; session <= 13; ++session) {
            game->SetRaceGridPlaces(session);
            if (!game->IsSessionSkipped()) run.push_back(session);
        }
        EXPECT_EQ(run, c.run);
    }
    EXPECT_EQ(Game::GetSessionKey(6), "Qualify2");
    EXPECT_EQ(Game::GetSessionDisplayName(10), "Race 1");
    EXPECT_EQ(Game::GetSessionDisplayName(14), "Unknown");
}

TEST(Game, LoadsAModByFileNameOrTitle) {
    const DataRoot root;
    root.Write("Forgeyard/KVN/first.kvn", "Mod Name = First\nMod Version = 1.0\n");
    root.Write("Forgeyard/KVN/cups/club.kvn",
               "Mod Name = Club Cup\nMod Version = 2.1\nVehicle Filter = CLUB\nSeason = Summer\n");
    const std::string club = "cups\\club.kvn";
    // The folder is another one and the letter case differs, yet the file name is enough to find
    // the club mod.
    EXPECT_TRUE(game->LoadMod("elsewhere\\CLUB.KVN"));
    EXPECT_EQ(playerFile->gameDescription.current, club);
    root.Write("Forgeyard/KVN/mods.mas", PackArchive({{"packed.kvn", "Vehicle Filter = PACKED\n"}}, true));
    EXPECT_TRUE(game->LoadMod("packed"));
    EXPECT_EQ(playerFile->vehicleFilter.current, "PACKED");
    // All set beforehand, so that the false below can come only from loading the mod.
    weatherSchedule.random.fill(true);
    EXPECT_TRUE(game->LoadMod("first"));
    EXPECT_FALSE(weatherSchedule.random[WeatherSchedule::race]);
    EXPECT_TRUE(game->LoadMod("Club Cup", "2.1", "Summer"));
    EXPECT_EQ(playerFile->gameDescription.current, club);
    EXPECT_EQ(playerFile->vehicleFilter.current, "CLUB");
    EXPECT_EQ(playerFile->season.current, "Summer");
    // When a mod cannot be found, the one that is loaded stays.
    EXPECT_FALSE(game->LoadMod("Club Cup", "9.9"));
    EXPECT_FALSE(game->LoadMod("nowhere"));
    EXPECT_EQ(playerFile->gameDescription.current, club);
    EXPECT_THAT(root.ReadTrace(), HasSubstr("Cannot find the mod \"nowhere\""));

    root.Write("Forgeyard/KVN/before/first.kvn", "Mod Name = First\nMod Version = 0.9\n");
    // Both files have the title First, so the path has to decide: first.kvn alone must not lead to
    // the one in the folder before.
    for (const auto& [file, version] :
         {std::pair("first.kvn", "1.0"), std::pair("before\\first.kvn", "0.9")}) {
        EXPECT_TRUE(game->LoadMod(file));
        EXPECT_EQ(playerFile->gameVersion.current, version) << "another version of the mod lies beside it";
    }
}

}  // namespace
