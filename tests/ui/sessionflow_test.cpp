/*
 * Runs whole weekends through a Session to check which sessions take place, who drives in them,
 * and that a start without menus puts the player in his car. The settings are made first, then the
 * weekend is set up and loaded, and Advance leads from one session to the next.
 */
#include <gmock/gmock.h>

#include "game/game.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "support/session.h"
#include "ui/options.h"

namespace {

TEST(SessionFlow, AWeekendGoesThroughItsEnabledSessionsInOrder) {
    Session session;
    playerFile->runPractice1.SetClamped(false);
    playerFile->runPractice2.SetClamped(true);
    playerFile->runWarmup.SetClamped(false);
    playerFile->Current().numQualSessions.SetClamped(2);
    playerFile->Current().numRaceSessions.SetClamped(1);
    session.SetUpWeekend(0, 1);
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    std::vector<int> sessions;
    do {
        sessions.push_back(game->GetSession());
        // The player drives the first session himself; HandPlayerToAI at the end of a pass has to
        // last into the later sessions.
        EXPECT_EQ(session.Slot().GetControlMode(), sessions.size() > 1 ? aiKinematic : localPhysics)
            << "the AI drives on when it was asked to";
        session.HandPlayerToAI();
    } while (session.Advance());
    EXPECT_THAT(sessions, testing::ElementsAre(2, 5, 6, 10));
    EXPECT_THAT(session.ReadTrace(), testing::HasSubstr("Driving begins: Race 1"));
}

TEST(SessionFlow, WithoutMenusThePlayerIsInHisCarBeforeTheClockRuns) {
    Session session;
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    game->EndRun();
    ASSERT_EQ(game->Restart(), 0);
    ASSERT_TRUE(options->drivingRequested);
    const auto endAfterFirstFrame = [] { game->RunOnMainThread([] { options->endProgram = true; }); };
    // The thread is joined before Run starts, so the call can't wait for its job to be done.
    std::thread(endAfterFirstFrame).join();
    game->Run();
    EXPECT_FALSE(options->drivingRequested) << "no step has run";
}

}  // namespace
