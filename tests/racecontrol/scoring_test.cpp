// Laps, bests, the end of a race, and the score as it is sent.
#include "content/career/career.h"
#include "racecontrol/rulesession.h"
#include "ui/options.h"

TEST(Scoring, CountsLapsFromTheFirstCrossingAndKeepsTheBests) {
    RuleSession session;
    session.StartRace(0, 20);
    VehicleScoring& scoring = session.Scoring();
    EXPECT_EQ(scoring.lapRecords.size(), 25u);
    scoring.CrossTimingLine(9, sector1Point);  // out of order
    scoring.CrossTimingLine(10, finishLinePoint);
    EXPECT_EQ(scoring.laps, 0);

    const auto lap = [&](float first, float second, float end) {
        scoring.CrossTimingLine(first, sector1Point);
        scoring.CrossTimingLine(first + 1, finishLinePoint);  // does not count without sector 2
        scoring.CrossTimingLine(second, sector2Point);
        scoring.CrossTimingLine(end, finishLinePoint);
    };
    lap(28, 52, 72), lap(92, 112, 132);
    scoring.lapTiming = lapInvalid;
    lap(140, 150, 160);
    EXPECT_EQ(scoring.laps, 3);
    EXPECT_EQ((std::array{scoring.GetLapTime(0), scoring.GetLapTime(1), scoring.GetLapTime(2),
                          scoring.GetLapTime(3)}),
              (std::array{62.f, 60.f, -1.f, -1.f}));
    EXPECT_EQ(scoring.bestLap, 60);
    EXPECT_EQ(scoring.bestLapStart, 72);
    EXPECT_EQ(scoring.bestSector1, 18);
    EXPECT_EQ(scoring.fastest.sector1, 20);
    EXPECT_EQ(scoring.driverNames, std::vector{session.Slot().GetDriverName()});
    EXPECT_NEAR(scoring.lapRecords[1].fuel / 255.0, session.Car().fuel / session.Car().fuelCapacity, 0.005);
}

TEST(Scoring, TimesLapsToTheThousandthAlsoAfterADay) {
    RuleSession session;
    session.StartRace(0, 20);
    VehicleScoring& scoring = session.Scoring();
    constexpr double start = 86400.123, lap = 83.457;  // s
    scoring.CrossTimingLine(start, finishLinePoint);
    scoring.CrossTimingLine(start + 20, sector1Point);
    scoring.CrossTimingLine(start + 50, sector2Point);
    scoring.CrossTimingLine(start + lap, finishLinePoint);
    EXPECT_NEAR(scoring.bestLap, lap, 0.0001);
}

TEST(Scoring, WhoStartsFromAGarageBeyondTheFinishLineLosesNoLap) {
    RuleSession session;
    session.StartRace(0, 5);
    session.Put(50, 0);
    session.Run(0.1);  // the pit exit opens
    session.Pit().SetInGarage();
    session.Pit().LeavePitLane(true);
    session.Lap();
    EXPECT_EQ(session.Scoring().laps, 1);
}

TEST(Scoring, WhoLeavesThePitsForTheGridHasMadeNoPitStop) {
    RuleSession session;
    session.StartRace(0, 5);
    for (const auto& [phase, stops] : {std::pair{SessionPhase::pitsOpen, 0}, {SessionPhase::green, 1}}) {
        game->SetSessionPhase(phase);
        session.Pit().SetInGarage();
        session.Pit().LeavePitLane(true);
        EXPECT_EQ(session.Scoring().pitStops, stops);
    }
}

TEST(Scoring, ATimedRaceEndsWithTheLeaderOrAfterAnotherCarsSecondCrossing) {
    for (const bool leaderComes : {true, false}) {
        RuleSession session;
        session.StartRace(1, 50);
        steward->times.phaseEnd = 200;
        for (const float time : {20.f, 80.f, 120.f, 160.f, 199.f}) session.CrossLines(time, 1);
        for (const float time : {20.f, 110.f, 201.f}) session.CrossLines(time);
        EXPECT_TRUE(session.Scoring().IsRunning());
        if (leaderComes) session.CrossLines(240, 1);
        EXPECT_EQ(game->GetSessionPhase() == SessionPhase::over, leaderComes);
        session.CrossLines(290);
        EXPECT_EQ(session.Scoring().finishStatus, finishedVehicle);
        EXPECT_EQ(session.Scoring().laps, 3);
        session.CrossLines(380);
        EXPECT_EQ(session.Scoring().laps, 3) << "the lap back to the pits";
    }
}

TEST(Scoring, ASessionCountsOnceHalfOfItsLapsOrOfItsTimeIsOver) {
    RuleSession session;
    session.StartRace(0, 4);
    for (const int32_t lapLimit : {4, noLapLimit}) {
        steward->halfDistance = false;
        steward->lapLimit = lapLimit;
        session.Scoring().laps = 0;
        session.Lap();
        EXPECT_FALSE(steward->halfDistance) << lapLimit;
        session.Lap(), session.Lap();
        EXPECT_EQ(steward->halfDistance, lapLimit == 4);
    }
    steward->times.phaseEnd = 2 * field::Now() - steward->times.phaseStart;
    session.Step();
    EXPECT_TRUE(steward->halfDistance);
}

TEST(Scoring, ATimedRaceDoesNotWaitForALeaderWhoIsDisqualified) {
    RuleSession session;
    session.StartRace(1, 50);
    steward->times.phaseEnd = 200;
    for (const float time : {20.f, 80.f, 120.f, 160.f, 199.f}) session.CrossLines(time, 1);
    session.Scoring(1).ApplyDisqualifyEvent();
    for (const float time : {20.f, 110.f, 201.f}) session.CrossLines(time);
    EXPECT_EQ(session.Scoring().finishStatus, finishedVehicle);
}

TEST(Scoring, AFlagThatIsHeardOfLateIsAlsoForThoseWhoHaveCrossedTheLineSince) {
    RuleSession session;
    session.StartRace(2, 3);
    for (const float time : {20.f, 70.f, 120.f}) session.CrossLines(time, 1);
    for (const float time : {20.f, 100.f, 169.f}) session.CrossLines(time, 2);
    for (const float time : {20.f, 100.f, 171.f}) session.CrossLines(time);
    session.CrossLines(170, 1);
    EXPECT_TRUE(session.Scoring(2).IsRunning());
    EXPECT_EQ(session.Scoring().finishStatus, finishedVehicle);
    EXPECT_EQ(session.Scoring().laps, 2);
    EXPECT_FLOAT_EQ(session.Scoring().finishTime, 171 - steward->times.phaseStart);
}

TEST(Scoring, TheLeadersLapsUnderCautionMayLengthenTheRace) {
    const struct {
        Rules rules;
        int32_t lapLimit;
    } cases[] = {{{}, 3},
                 {{{"FinishUnderCaution", "1"}}, 4},
                 {{{"FinishUnderCaution", "2"}}, 5},
                 {{{"FinishUnderCaution", "-7"}}, 3},
                 {{{"CountCautionLaps", "0"}}, 4}};
    for (const auto& c : cases) {
        RuleSession session(c.rules);
        session.StartRace(0, 3);
        session.Lap(), session.Lap();
        steward->ApplyYellowFlag(YellowState::pending, false);
        session.Lap();
        EXPECT_TRUE(session.Scoring().IsFollowingSafetyCar());
        EXPECT_EQ(steward->lapLimit, c.lapLimit);
        EXPECT_GE(int(session.Scoring().lapRecords.size()), c.lapLimit + 5);
    }
}

TEST(Scoring, QualifyingEndsWithTheLapAllowanceAndALapThroughThePitsHasNoTime) {
    RuleSession session;
    session.LoadSession(SessionNumber::qualifying);
    ASSERT_TRUE(session.RunUntil(IsSessionUnderway, 60));
    VehicleScoring& scoring = session.Scoring();
    steward->lapLimit = 3;
    session.Put(300, 0);
    session.Lap(50), session.Lap(61);
    session.Pit().EnterPitLane(true);
    session.Lap(55);
    EXPECT_EQ(scoring.weekend.qualifyingBests[0], 61);
    EXPECT_EQ(scoring.finishStatus, finishedVehicle);
}

TEST(Scoring, ALapThatBeginsAfterTheEndOfQualifyingIsTooLateForATime) {
    RuleSession session;
    session.LoadSession(SessionNumber::qualifying);
    ASSERT_TRUE(session.RunUntil(IsSessionUnderway, 60));
    session.Put(300, 0);
    session.Lap();
    steward->times.phaseEnd = session.lapClock + 30;
    session.Lap(61), session.Lap(55);
    EXPECT_EQ(session.Scoring().laps, 3);
    EXPECT_EQ(session.Scoring().bestLap, 61);
    EXPECT_EQ(session.Scoring().weekend.qualifyingBests[0], 61);
}

TEST(Scoring, TheLastTimedLapOfQualifyingEndsDrivingUnlessThePlayerBringsTheCarHome) {
    for (const bool noAIControl : {false, true}) {
        RuleSession session;
        playerFile->noAIControl.current = noAIControl;
        session.LoadSession(SessionNumber::qualifying);
        ASSERT_TRUE(session.RunUntil(IsSessionUnderway, 60));
        steward->lapLimit = 3;
        session.Put(300, 0);
        session.stepsPerFrame = 1000000;  // the session's own frames would set the timer
        for (const bool last : {false, true}) {
            options->leaveTimer.reset();
            session.Lap();
            game->RunPass();
            EXPECT_EQ(options->leaveTimer.has_value(), last && !noAIControl);
        }
        EXPECT_TRUE(session.Scoring().IsRunning());
    }
}

TEST(Scoring, TheAITakesOverAtTheFlagUnlessThePlayerForbidsIt) {
    for (const bool noAIControl : {false, true}) {
        RuleSession session;
        playerFile->noAIControl.current = noAIControl;
        session.StartRace(0, 1);
        session.Lap(2), session.Lap();
        session.Run(0.1);
        EXPECT_EQ(session.Scoring().finishStatus, finishedVehicle);
        EXPECT_EQ(session.Slot().GetControlMode(), noAIControl ? localPhysics : aiKinematic);

        session.Put(200, 30);
        session.Run(1);
        EXPECT_EQ(career.session.otherTime, 0) << "it would cost him a part of his prize";
    }
}

TEST(Scoring, TravelsInItsRecordsAndRefusesOthers) {
    RuleSession session;
    session.StartRace(1, 20);
    session.Lap(2), session.Lap(65.536f), session.Lap(60.25f);
    VehicleScoring &sent = session.Scoring(), &received = session.Scoring(1);
    sent.qualifyingCompounds = {1, 1, -1, -1};
    session.Slot().penaltyMass = 300;

    const VehicleScoring::Score score = sent.PackScore();
    EXPECT_EQ(std::vector(score.begin(), score.begin() + 12),
              (std::vector<uint8_t>{10 << 2, 2, 0, 0, 2, 0, 3, 0, 255, 0x1F, 0, 0}));
    EXPECT_EQ(std::vector(score.begin() + 46, score.end()),  // lap times: none, 65536 ms, 60250 ms
              (std::vector<uint8_t>{0xFF, 0xFC, 0x18, 1, 0, 0, 0, 0xEB, 0x5A, 0, 0}));
    EXPECT_FALSE(received.UnpackScore(std::span(score).first(56)));
    const float mass = session.Car(1).mass;
    ASSERT_TRUE(received.UnpackScore(score));
    EXPECT_NEAR(session.Car(1).mass, mass + 255, 0.1);
    EXPECT_EQ(received.PackScore()[4], 2);
    EXPECT_FLOAT_EQ(received.GetLapTime(1), 60.25f);
    EXPECT_EQ(received.bestLap, sent.bestLap);
    EXPECT_EQ(received.qualifyingCompounds, sent.qualifyingCompounds);

    VehicleScoring::ScoreWithSession hostile = sent.PackScoreWithSession();
    ASSERT_TRUE(received.UnpackScoreWithSession(hostile, false));
    EXPECT_EQ(received.lapStart, sent.lapStart);
    std::fill(hostile.begin() + 1, hostile.end(), 0xFF);
    hostile[0] |= 3;
    ASSERT_TRUE(received.UnpackScoreWithSession(hostile, true));
    EXPECT_EQ(received.sector, 2);
    EXPECT_EQ(received.lapStart, sent.lapStart);
    EXPECT_EQ(game->GetSessionPhase(), SessionPhase::green);
}
