// Racing on the example's oval.
#include <gtest/gtest.h>

#include <array>
#include <utility>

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

// The cars run two and three abreast, but there is only a left and a right line. So a driver between two
// others has to keep his place without a line of his own.
TEST(Rookmoor, AFullFieldRacesSideBySideWithoutKnocks) {
    constexpr int cars = 20;
    Session session;
    session.SetUpRace(cars - 1, 4);
    session.SelectTrack("Rookmoor");
    session.stepsPerFrame = 80;
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    session.HandPlayerToAI();
    int knocks = 0;
    std::array<double, cars> last{};
    session.beforeStep = [&] {
        for (size_t i = 0; i < last.size(); ++i) {
            const auto& impact = session.Car(int(i)).lastImpact;
            const bool isNew = impact.time > std::exchange(last[i], impact.time) + 0.5;
            constexpr float push = 0.5f;  // m/s
            knocks += isNew && impact.impulse.Length() > push * session.Car(int(i)).mass;
        }
    };
    ASSERT_TRUE(session.RunUntil([] { return steward->AllVehiclesFinished(); }, 250));
    EXPECT_LT(knocks, 10);  // a driver who drifts into his neighbours makes twenty
}

}  // namespace
