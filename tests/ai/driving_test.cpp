// One AI driver with the example track to itself.
#include <gtest/gtest.h>

#include "../example/tools/kit/packarchive.h"
#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "hud/messagecenter.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "support/session.h"
#include "support/testinput.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"

namespace {

// The references are bound when the fixture is constructed, before Load has run. The tests
// therefore depend on the slot keeping the same driver, car and scoring objects through loading
// and restarting. The session must stay declared first, because members are initialised in the
// order of their declaration.
struct Driving : testing::Test {
    void Load() {
        session.SetUpRace(0, 5);
        playerFile->Current().flagRules.SetClamped(FlagRules::none);
        // The strength has to be chosen before the session loads. The path takes it over at a
        // session's start, and a later change has no effect until the next one.
        playerFile->Current().aiDriverStrength.SetClamped(100);
        ASSERT_TRUE(session.Load()) << session.ReadTrace();
        driver.talent.speed = driver.talent.speedCeiling = 1;
    }
    // Leaves the car under AI control and already moving faster than 20 m/s, so tests that need a
    // car at rest on its grid place call Load instead.
    void Start() {
        Load();
        session.HandPlayerToAI();
        ASSERT_TRUE(session.RunUntil([&] { return driver.place.currentSpeed > 20; }, 30));
    }
    // Waits for two completed laps because the first contains the standing start. The best lap is
    // then the quicker of the two, so the slow getaway does not spoil the comparison with the
    // plan.
    float RunFlyingLap() {
        EXPECT_TRUE(session.RunUntil([&] { return scoring.laps == 2; }, 160));
        return scoring.bestLap;
    }

    Session session;
    AIDriver& driver = *session.Slot().aiDriver;
    Vehicle& car = session.Car();
    const VehicleScoring& scoring = *session.Slot().scoring;
};

TEST_F(Driving, LapsNearThePlannedTimeAndKeepsToTheRoad) {
    Start();
    // Distances within the road's edges are negative. The maximum begins well below zero, so that
    // it ends as the worst excursion and not as a zero that was never measured.
    float offRoad = -10;
    // The callback holds a reference to a local variable, so the session must not be stepped with
    // it once the test body has ended.
    session.beforeStep = [&] {
        offRoad = std::max(offRoad, DistanceOffRoad(*driver.route.Behind(), driver.place.lateralPosition));
    };
    const float lap = RunFlyingLap();
    // The ratio makes the tolerance relative. With a plan of 60 s, a lap between 57 s and 63 s
    // passes.
    EXPECT_NEAR(lap / driver.estimates.predictedLapTime, 1, 0.05);
    EXPECT_LT(offRoad, 0.5);
}

// The AI driver works the steering wheel and the pedals of the player's own car, which has the full model.
TEST_F(Driving, TheFullModelCanDriveWhatThePlanAsks) {
    // The car is not handed to the AI here. The test calls the driver's own methods instead and
    // passes their results on to a simulated wheel, so the car stays under a person's control.
    Load();
    TestWheel wheel;
    ASSERT_TRUE(session.RunUntil([] { return game->GetSessionPhase() == SessionPhase::green; }, 30));
    driver.StartRacing();
    driver.talent.speedCeiling = 0.85f;  // the full model's tyres forgive less than the simplified ones
    session.beforeStep = [&] {
        // Lets the driver act in one step out of eight. With steps of 0.0025 s that is every 0.02
        // s, and the wheel keeps its last position in between.
        if (game->GetStepCounter() % 8 != 1) return;
        // The order matters: the steering and the pedals are worked out for the lateral target
        // just chosen, and the wheel gets the outputs only after both are up to date.
        driver.UpdateLateralTarget();
        driver.ComputeSteering();
        driver.ComputePedals();
        wheel.Drive(driver.controls.steerOut, driver.controls.throttleOut, driver.controls.brakeOut);
    };
    const float lap = RunFlyingLap();
    // The margin is wider than for the simplified model, since the lowered ceiling costs time
    // against the plan. A plan of 60 s allows up to 70.2 s.
    EXPECT_NEAR(lap / driver.estimates.predictedLapTime, 1, 0.17);
}

TEST_F(Driving, ThePlannedSpeedsCanBeReachedAndSmoothingRaisesTheSlowest) {
    Load();
    float time = 0;
    for (const Waypoint& at : aiDatabase->waypoints) {
        // Spurs and the pit lane have speeds of their own and would distort the sum of the lap
        // time.
        if (!at.inUse || at.branchId != Waypoint::mainPath) continue;
        // Follows from v² = u² + 2as. Going from 20 to 21 m/s within 5 m takes (441 - 400) / 10 =
        // 4.1 m/s².
        const float acceleration =
            (at.next->speed * at.next->speed - at.speed * at.speed) / (2 * at.segmentLength);
        EXPECT_TRUE(acceleration < 10 && acceleration > -30) << at.index;
        // Speed squared times curvature is the sideways acceleration. On a radius of 25 m the
        // curvature is 0.04, so the limit of 25 m/s² is reached at 25 m/s.
        EXPECT_LE(at.speed * at.speed * std::abs(at.lines[0].turnCurvature), 25) << at.index;
        time += at.segmentLength / at.speed;
    }
    // A copy and not a reference, because the speeds are computed again at the end of the test and
    // the new estimates are held against these.
    const PathEstimates plain = driver.estimates;
    EXPECT_NEAR(plain.predictedLapTime, time, 0.3);

    // The lines are measured once, at the session's start, for the whole field. Doing it again must change
    // nothing.
    const std::vector<Waypoint> measured = aiDatabase->waypoints;
    aiDatabase->ComputeLineGeometry();
    for (const Waypoint& at : aiDatabase->InUse()) {
        // The comparisons are exact on purpose: a second measurement that builds on results of the
        // first would drift, even if only by a little.
        const Waypoint& before = measured[size_t(at.index)];
        EXPECT_EQ(at.grip, before.grip) << at.index;
        for (size_t k = 0; k < at.lines.size(); ++k) {
            EXPECT_EQ(at.lines[k].gravity, before.lines[k].gravity) << at.index;
            EXPECT_EQ(at.lines[k].turnCurvature, before.lines[k].turnCurvature) << at.index;
            EXPECT_EQ(at.lines[k].crestCurvature, before.lines[k].crestCurvature) << at.index;
        }
    }

    playerFile->autoLineSmooth.SetClamped(1);
    // The smoothing setting does nothing by itself. The speeds must be planned again before the
    // slowest corner shows its effect.
    car.ComputeAIPathSpeeds();
    EXPECT_GT(driver.estimates.minCornerSpeed, plain.minCornerSpeed);
}

TEST_F(Driving, WaitsForTheGreenLightAsLongAsItsSkillSays) {
    Load();
    session.HandPlayerToAI();
    // Must be set before the light turns green, since the wait that follows from it is what the
    // test measures.
    driver.talent.startSkill = 1;
    ASSERT_TRUE(session.RunUntil([&] { return driver.GetState() == DriverState::racing; }, 30));
    // At this skill the driver reacts three quarters of a second after green. The next check shows
    // that the car has not crept forward in the meantime.
    EXPECT_NEAR(session.Time() - steward->times.green, 0.75, 0.05);
    EXPECT_LT(driver.place.currentSpeed, 0.1);
    const float onGrid = driver.place.lateralPosition;
    session.Run(1.5);
    EXPECT_NEAR(driver.place.lateralPosition, onGrid, 0.7) << "and leaves straight";
}

TEST_F(Driving, StandsWhileTheMenusShowOrThePathIsIncomplete) {
    Start();
    options->monitorMode = true;
    EXPECT_TRUE(session.RunUntil([&] { return car.GetSpeed() < 0.1f; }, 5));
    options->monitorMode = false;
    EXPECT_TRUE(session.RunUntil([&] { return car.GetSpeed() > 10; }, 15));
    // Clears all flags of the track at once, including the ones that vouch for a complete path. A
    // driver already at speed has to brake to a stop and not follow what is left.
    aiDatabase->trackState = 0;
    EXPECT_TRUE(session.RunUntil([&] { return car.GetSpeed() < 0.1f; }, 5));
}

TEST_F(Driving, ChangesLineWithoutAJumpAlsoHalfWayThroughAnotherChange) {
    Start();
    Vec3d lastAim = driver.aim.aimPoint;
    double jump = 0;
    session.beforeStep = [&] {
        // The exchange stores the new aim point and returns the old one, so the difference is the
        // movement since the step before.
        const Vec3d moved = driver.aim.aimPoint - std::exchange(lastAim, driver.aim.aimPoint);
        // Only the part across the road counts. The aim point runs forward all the time, and that
        // movement would hide a sideways jump.
        jump = std::max(jump, std::abs(Dot(moved, Vec3d(driver.route.Ahead()->perpendicular))));
    };
    // The change to the left gets one second only, so the last change to the right begins while it
    // is still under way. The other two have 2.5 s each.
    for (const int line : {LineId::right, LineId::left, LineId::right}) {
        EXPECT_TRUE(driver.ChangeDrivingLine(line, 0.005f, true, 60));
        session.Run(line == LineId::left ? 1 : 2.5);
    }
    EXPECT_LT(jump, 0.4);
    session.Run(2);
    EXPECT_NEAR(driver.place.lateralPosition, AIDriver::GetLineOffset(*driver.route.Behind(), LineId::right),
                1.5);
}

TEST_F(Driving, GetsGoingAgainFromWhereverItIsPut) {
    Start();
    const struct {
        const char* name;
        float beside, turned, spin;  // m, rad, rad/s
    } mishaps[] = {{"a spin", 0, 0, 5},
                   {"facing backwards", 0, 3.1f, 0},
                   {"across the road", -2, 1.6f, 0},
                   {"nose to the rail", 9.5f, 1.6f, 0}};
    for (const auto& mishap : mishaps) {
        const Waypoint& at = aiDatabase->waypoints[125];
        // The car is stopped before it is placed, so nothing of the previous drive carries over.
        // Speed and spin are given afterwards, as stopping later would take them away again.
        car.StopMotion();
        car.SetReferencePose(at.lines[0].orientation + Vec3(0, mishap.turned, 0),
                             at.position + at.perpendicular * mishap.beside, true);
        if (mishap.spin != 0) car.SetForwardSpeed(25);
        car.angularVelocity.y = mishap.spin;
        session.Run(1);
        const auto isAway = [&] {
            // Compares plain lap distances, which start again at the finish line. The chosen
            // waypoint therefore has to lie more than 150 m before that line.
            return driver.route.Ahead()->lapDistance > at.lapDistance + 150 && driver.place.onTrack;
        };
        EXPECT_TRUE(session.RunUntil(isAway, 28)) << mishap.name;
    }
}

TEST_F(Driving, OneThatShuntsToAndFroWithoutGettingAwayGivesUp) {
    Start();
    // The car is put back each second. So it gets nowhere, but never stands long enough for the marshals to
    // take it away.
    const Vehicle::Pose pen = car.GetReferencePose();
    session.beforeStep = [&] {
        // With 400 steps to the second, this acts once a second. It ends as soon as the driver
        // gives up, so that the car is then left alone and can be taken out of the race.
        if (driver.GetState() != DriverState::gimpped && game->GetStepCounter() % 400 == 0) {
            car.SetReferencePose(pen.angles, pen.position, true);
            car.StopMotion();
            car.stuckTimer = 0;
        }
    };
    // Must use up its whole 45 s: a driver that gives up too early fails here, and one that never
    // does fails in the next line.
    EXPECT_FALSE(session.RunUntil([&] { return !scoring.IsRunning(); }, 45));
    EXPECT_TRUE(session.RunUntil([&] { return !scoring.IsRunning(); }, 200));
}

TEST_F(Driving, DrivesOnAfterReversingAlsoWhenAnotherCarPushesItAlong) {
    Start();
    driver.recovery.recoveryMode = RecoveryMode::reversingOut;
    session.beforeStep = [&] {
        // Set anew before each step, this keeps the car rolling backwards against the path as if
        // pushed. The driver must get out of the stopping mode although the car never comes to
        // rest.
        if (driver.recovery.recoveryMode == RecoveryMode::stopping)
            car.velocity = DirectionAt(*driver.route.Ahead()) * -1;
    };
    ASSERT_TRUE(session.RunUntil([&] { return driver.recovery.recoveryMode == RecoveryMode::stopping; }, 5));
    EXPECT_TRUE(session.RunUntil([&] { return driver.recovery.recoveryMode == RecoveryMode::driving; }, 8));
}

TEST_F(Driving, RacesOnOnceAPersonHasFreedTheCarThatItHadGivenUp) {
    Start();
    // The state is forced, since only the way out of it matters here. Control then goes to the
    // person and back, with a short run after each change so that the driver is updated.
    driver.SetState(DriverState::gimpped);
    session.Slot().ToggleAIControl();
    session.Run(0.1);
    session.HandPlayerToAI();
    session.Run(0.5);
    EXPECT_EQ(driver.GetState(), DriverState::racing);
}

TEST_F(Driving, HoldingBackTheThrottleInASlideIsHeardAsTractionControl) {
    Start();
    // Adds to the rate of turn the car already has, which brings it into a slide at speed.
    car.angularVelocity.y += 2;
    EXPECT_TRUE(session.RunUntil([&] { return car.frameState.throttleCut > 0; }, 5));
}

TEST_F(Driving, OutOfFuelItParksBesideTheRoad) {
    Start();
    car.SetFuel(0);
    ASSERT_TRUE(session.RunUntil([&] { return car.GetSpeed() < 0.1f; }, 30));
    EXPECT_EQ(driver.GetState(), DriverState::gimpped);
    // The centre of the car may be at most a quarter of a metre inside the road's edge. The last
    // check makes sure that it did not reach its place by hitting something.
    EXPECT_GT(DistanceOffRoad(*driver.route.Behind(), driver.place.lateralPosition), -0.25);
    EXPECT_EQ(car.damageState, Vehicle::undamaged);
}

TEST_F(Driving, SentToItsGarageAfterTheFlagItStaysThere) {
    Start();
    session.Slot().scoring->SetFinished();
    driver.OnRaceEvent(RaceEvent::pitStopDone);
    session.Run(3);
    EXPECT_EQ(driver.GetState(), DriverState::stopped);
}

TEST_F(Driving, TheOthersNoLongerSeeItWhereItWasWhenItWasTakenToItsGarage) {
    Start();
    // The waypoint is fetched before the restart, because the driver's occupied index need not
    // lead to it afterwards.
    const Waypoint* left = aiDatabase->GetWaypoint(driver.route.occupiedIndex);
    ASSERT_TRUE(left && left->GetOccupant(0));
    session.Slot().Restart(false, false);
    EXPECT_FALSE(left->GetOccupant(0));
}

TEST_F(Driving, AChangeOfStrengthCountsFromTheNextSessionOn) {
    Load();
    const float before = aiDatabase->aiSpeedFactor;
    playerFile->Current().aiDriverStrength.SetClamped(70);
    session.Restart();
    EXPECT_LT(aiDatabase->aiSpeedFactor, before);
}

TEST_F(Driving, MistakesAreTimedFromTheStartOfEachSession) {
    playerFile->aiMistakes.SetClamped(10);
    Start();
    session.Run(40);
    session.Restart();
    // The session before had run for at least 40 s. A mistake time still counted from its clock
    // would lie beyond this bound.
    EXPECT_LT(driver.mistakes.nextMistakeTime, 34);
}

TEST(TrackLearning, EndsWithAFileThatTheNextSessionUses) {
    Session session;
    // Learning is done by the opponent in slot 1, so this test needs a second car and does not use
    // the fixture above.
    session.SetOpponents(1);
    playerFile->autocalibrateAIMode.current = true;
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    AIDriver& driver = *session.Slot(1).aiDriver;
    session.Run(40);
    ASSERT_TRUE(IsTrackLearningMode());
    driver.OnLearningChat("Finish, please");
    ASSERT_TRUE(session.RunUntil([] { return !IsTrackLearningMode(); }, 80));
    // Gives the message centre a few steps to take up the message that the end of learning sends.
    session.Run(0.1);
    const auto tellsOfSuccess = [](const MessageLine& line) {
        return ContainsNoCase(line.key, ": Track Learning successful");
    };
    EXPECT_TRUE(std::ranges::any_of(messageCenter.messages.GetLines(), tellsOfSuccess));

    const Waypoint& most = *std::ranges::max_element(aiDatabase->waypoints, {}, &Waypoint::learnedSpeed);
    // Kept by value, because the restart below loads the path's learned values anew. Learning is
    // also switched off first, so the driver has to get the speed from the file.
    const float learned = most.learnedSpeed;
    ASSERT_GT(learned, 0);
    playerFile->autocalibrateAIMode.current = false;
    session.Restart();
    EXPECT_NEAR(driver.GetLearnedSpeed(most), learned, 0.001);
}

TEST(TrackLearning, TheFileMayLieInTheVehiclesArchive) {
    Session session;
    // The size of 1 yields a single offset, and of the three numbers in the brackets it is the
    // middle one, 0.5, that is expected.
    session.Write("Forgeyard\\Vehicles\\Wren\\learned.mas",
                  PackArchive({{"Larkfield.ini", "size=1\nlat=(0,0.5,-2)\n"}}, true));
    session.SetOpponents(1);
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    EXPECT_EQ(session.Slot(1).aiDriver->learning.learnedOffsets, std::vector<float>{0.5f});
}

TEST(TrackLearning, IsNotLeftOnForASessionWithoutTheLearningCar) {
    Session session;
    session.SetOpponents(1);
    playerFile->autocalibrateAIMode.current = true;
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    ASSERT_TRUE(session.RunUntil([] { return IsTrackLearningMode(); }, 40));
    // The learning mode is global and outlives the session unless unloading clears it. Otherwise
    // the next session would start with it still on.
    session.Unload();
    EXPECT_FALSE(IsTrackLearningMode());
}

}  // namespace
