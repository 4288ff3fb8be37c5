// Racing on the example's oval.
#include <gtest/gtest.h>

#include "ai/driver/aidriver.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "support/session.h"
#include "vehicle/vehicle.h"

namespace {

TEST(Rookmoor, AFieldStartsRollingRacesOnTheBankingAndOneStops) {
    constexpr int cars = 8, laps = 6, asTheTrackSays = 3;
    Session session;
    session.SetUpRace(cars - 1, laps);
    playerFile->Current().formationLap.SetClamped(asTheTrackSays);
    session.SelectTrack("Rookmoor");
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    session.HandPlayerToAI();

    ASSERT_TRUE(session.RunUntil([] { return game->GetSessionPhase() == SessionPhase::green; }, 120));
    EXPECT_GT(steward->GetLeader().vehicle->velocity.Length(), 15);
    session.Run(30);
    session.Slot(1).aiDriver->RequestPit();
    ASSERT_TRUE(session.RunUntil([] { return steward->AllVehiclesFinished(); }, 250));

    for (int i = 0; i < cars; ++i) {
        const VehicleSlot& slot = session.Slot(i);
        EXPECT_EQ(slot.scoring->finishStatus, finishedVehicle) << i;
        if (i != 1) {
            EXPECT_NEAR(slot.scoring->bestLap / slot.aiDriver->estimates.predictedLapTime, 1, 0.15) << i;
        }
    }
    EXPECT_EQ(session.Slot(1).scoring->pitStops, 1);
}

// All bends are fast here, but not so fast that every driver takes them alike.
TEST(Rookmoor, TheQuickerDriverGetsPast) {
    Session session;
    session.SetUpRace(1, 6);
    session.SelectTrack("Rookmoor");
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    session.HandPlayerToAI();
    const bool inOrder = session.Slot(0).gridNumber < session.Slot(1).gridNumber;
    VehicleSlot &ahead = session.Slot(inOrder ? 0 : 1), &behind = session.Slot(inOrder ? 1 : 0);
    ahead.aiDriver->talent.speedCeiling = 0.86f;
    behind.aiDriver->talent.speedCeiling = 0.95f;

    ASSERT_TRUE(session.RunUntil([] { return steward->AllVehiclesFinished(); }, 250));
    EXPECT_EQ(behind.scoring->place, 1);
}

}  // namespace
