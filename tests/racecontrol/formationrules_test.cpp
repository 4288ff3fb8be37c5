// The player behind the safety car, in the formation lap and under a caution.
#include "ai/driver/driving.h"
#include "foundation/keyvalue.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/rules/chequeredflag.h"
#include "racecontrol/rulesession.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/trackorder.h"
#include "vehicle/advancedvehiclemodelbase.h"

namespace {

void LoadRollingStart(RuleSession& session, int opponents) {
    session.startType = StartType::rolling;
    session.LoadRace(opponents, 9);
    ASSERT_TRUE(session.RunUntil([] { return game->GetSessionPhase() == SessionPhase::formationLap; }, 60));
}

// The player keeps some car lengths behind the car that he has to follow.
bool FollowUntil(RuleSession& session, const std::function<bool()>& done, double seconds) {
    return session.RunUntil(
        [&] {
            const float gap = session.Scoring().GetFollowDistance();
            session.orders.speed = gap == 0 ? 20 : std::clamp((gap - 8) * 0.8f, 0.f, 34.f);
            return done();
        },
        seconds);
}

void PutIntoGarage(RuleSession& session, int slot = 0) {
    const VehicleSlot::Place garage = session.Slot(slot).GetGarageLocation();
    session.Car(slot).SetReferencePose(garage.angles, garage.position, true);
    session.Pit(slot).SetInGarage();
    session.Slot(slot).aiDriver->Reset();
}

}  // namespace

TEST(FormationRules, WhoKeepsHisPlaceGetsThroughStartAndCautionUnpunished) {
    RuleSession session;
    playerFile->Current().flagRules.SetClamped(FlagRules::fullCourseYellows);
    playerFile->Current().safetyCarThreshold.SetClamped(10);
    ASSERT_NO_FATAL_FAILURE(LoadRollingStart(session, 2));
    VehicleScoring& scoring = session.Scoring();
    ASSERT_TRUE(FollowUntil(
        session, [&] { return scoring.lapTiming == lapTimed; }, 250));
    EXPECT_EQ(scoring.phase, RacePhase::racing);
    EXPECT_EQ(scoring.laps, 0);

    steward->ThrowYellow(2);
    ASSERT_TRUE(FollowUntil(
        session, [&] { return scoring.IsFollowingSafetyCar(); }, 250));
    EXPECT_TRUE(trackOrder.Contains(session.Slot()));
    ASSERT_TRUE(FollowUntil(
        session, [&] { return !scoring.IsFollowingSafetyCar(); }, 600));
    EXPECT_TRUE(scoring.IsRunning());
    EXPECT_TRUE(scoring.penalties.IsEmpty());
}

// At a formation speed of 110 km/h the cars are still accelerating when they come to the line.
TEST(FormationRules, TheCarBesideThePlayerWaitsForTheFlagWithHim) {
    RuleSession session(Rules{{"FormationSpeedKPH", "110"}});
    playerFile->startingPos.SetClamped(1);
    ASSERT_NO_FATAL_FAILURE(LoadRollingStart(session, 7));
    const float pace = steward->rules.formationSpeed;
    ASSERT_TRUE(session.RunUntil(
        [&] {
            const Waypoint& road = *session.Car().GetNearestWaypoint();
            session.orders.offset = AIDriver::GetLineOffset(road, GetGridColumnLine(session.Slot()));
            const float gap = session.Scoring().GetFollowDistance();
            session.orders.speed = safetyCar.deployed ? std::clamp((gap - 8) * 0.8f, 0.f, pace) : pace;
            return game->GetSessionPhase() == SessionPhase::green;
        },
        150));
    auto slots = field::Slots();
    const VehicleSlot& beside = *std::ranges::find(slots, 2, &VehicleSlot::gridNumber);
    EXPECT_NEAR(beside.vehicle->GetTrackDistance(), session.Car().GetTrackDistance(), 12);
    EXPECT_NEAR(GetVehicleSpeed(*beside.vehicle), GetVehicleSpeed(session.Car()), 4);
}

TEST(FormationRules, WhoDropsBackGoesToTheEndOfTheLine) {
    RuleSession session;
    playerFile->startingPos.SetClamped(1);
    ASSERT_NO_FATAL_FAILURE(LoadRollingStart(session, 3));
    EXPECT_FALSE(trackOrder.IsLast(session.Slot()));
    EXPECT_TRUE(session.RunUntil([&] { return trackOrder.IsLast(session.Slot()); }, 60));
    EXPECT_TRUE(session.Scoring().penalties.IsEmpty());
}

// The others get past a player who dawdles, also where each line of the grid has a driving line of its own.
TEST(FormationRules, WhoDawdlesHoldsUpNobodyOnceHeIsAtTheEndOfTheLine) {
    for (const char* track : {"Larkfield", "Rookmoor"}) {
        SCOPED_TRACE(track);
        RuleSession session;
        session.SelectTrack(track);
        playerFile->startingPos.SetClamped(4);
        ASSERT_NO_FATAL_FAILURE(LoadRollingStart(session, 7));
        session.orders.speed = 0.6f * steward->rules.formationSpeed;
        session.beforeStep = [&session, drive = session.beforeStep] {
            const Waypoint& road = *session.Car().GetNearestWaypoint();
            session.orders.offset = AIDriver::GetLineOffset(road, GetGridColumnLine(session.Slot()));
            drive();
        };
        ASSERT_TRUE(session.RunUntil([] { return game->GetSessionPhase() == SessionPhase::green; }, 150));
        for (const VehicleSlot& other : field::Slots() | std::views::drop(1))
            EXPECT_GT(field::ShorterWay(other.vehicle->GetTrackDistance() - session.Car().GetTrackDistance()),
                      0)
                << other.gridNumber;
        EXPECT_TRUE(session.Scoring().penalties.IsEmpty());
    }
}

TEST(FormationRules, ALapBegunBeforeTheFlagCountsForTheHeadOfTheFieldAndNotForWhoIsALapBehind) {
    RuleSession session;
    session.SelectTrack("Rookmoor");
    ASSERT_NO_FATAL_FAILURE(LoadRollingStart(session, 3));
    ASSERT_TRUE(session.RunUntil([] { return steward->times.phaseEnd < neverTime; }, 150));
    steward->times.phaseEnd += 4;  // so that the cars cross the line before the flag
    session.Put(200, 25);
    const auto hasCrossedLine = [](const VehicleSlot& slot) { return slot.scoring->lapTiming == lapTimed; };
    ASSERT_TRUE(session.RunUntil([&] { return std::ranges::all_of(field::Slots(), hasCrossedLine); }, 100));
    for (const VehicleSlot& slot : field::Slots())
        EXPECT_EQ(slot.scoring->laps, slot.IsPlayer() ? 0 : 1) << slot.gridNumber;
}

TEST(FormationRules, WhoDroppedBackHasHisGridPlaceAgainWhenTheLapIsCutShort) {
    RuleSession session;
    playerFile->startingPos.SetClamped(1);
    ASSERT_NO_FATAL_FAILURE(LoadRollingStart(session, 3));
    ASSERT_TRUE(session.RunUntil([&] { return trackOrder.IsLast(session.Slot()); }, 60));
    float& followSpeed = session.Slot(1).aiDriver->caps.followSpeed;
    followSpeed = 0;  // as if car 1 had had to stop behind the player
    steward->SkipFormationWithRunningStart();
    EXPECT_GT(followSpeed, steward->rules.formationSpeed / 2);
    EXPECT_FALSE(trackOrder.IsLast(session.Slot()));
    session.Run(0.1);
    EXPECT_FALSE(trackOrder.IsLast(session.Slot()));
}

TEST(FormationRules, WhoIsPutBesideThePitEntryWhenTheLapIsCutShortStaysOnTheRoad) {
    RuleSession session;
    session.SelectTrack("Rookmoor");
    ASSERT_NO_FATAL_FAILURE(LoadRollingStart(session, 25));
    steward->SkipFormationWithRunningStart();
    session.Run(8);
    for (const VehicleSlot& slot : field::Slots() | std::views::drop(1))
        EXPECT_FALSE(slot.pitState->inPitLane) << slot.gridNumber;
}

TEST(FormationRules, InTheFormationLapTheLinesAreNamedByTheirSideOfTheGrid) {
    RuleSession session;
    playerFile->startingPos.SetClamped(1);
    ASSERT_NO_FATAL_FAILURE(LoadRollingStart(session, 3));
    steward->rules.roadCourse = true;
    for (const auto& [poleOnLeft, name] : {std::pair{true, "(In Left Line)"}, {false, "(In Right Line)"}}) {
        aiDatabase->poleSide = poleOnLeft;
        eventQueues->stepB.Clear();
        session.Scoring().ShowStayBehind(1, true);
        eventQueues->stepB.MergePending();
        std::string shown;
        for (int position = 0; const GameEvent* event = eventQueues->stepB.ReadNext(position);)
            if (event->Is(EventCategory::vfx, VfxEvent::AddMessage)) shown = event->GetText();
        EXPECT_THAT(shown, testing::HasSubstr(name));
    }
}

TEST(FormationRules, WhoeverWaitsInHisGarageOnAnotherMachineIsNotTakenToBeOnTheGrid) {
    RuleSession session;
    session.startType = StartType::rolling;
    ASSERT_NO_FATAL_FAILURE(session.LoadRace(1, 9));
    session.Run(0.1);
    VehicleSlot& other = session.Slot(1);
    const GameEvent onGrid = other.PackState(session.Time());
    const VehicleSlot::Place garage = other.GetGarageLocation();
    other.vehicle->SetReferencePose(garage.angles, garage.position, true);
    const GameEvent inGarage = other.PackState(session.Time());
    other.vehicle->controlMode = remoteVehicle;
    EXPECT_FALSE(other.pitState->inPitLane);
    for (const bool waits : {true, false}) {
        GameEvent heard = waits ? inGarage : onGrid;
        heard.time = float(session.Time());
        netComm->StoreRemoteLocation(other.index, heard);
        session.Run(0.1);
        EXPECT_EQ(other.pitState->inPitLane, waits);
    }
}

TEST(FormationRules, WhoTakesTheWheelBackOnTheGridIsHeldByHisBrakes) {
    RuleSession session;
    playerFile->holdBrakes.SetClamped(true);
    ASSERT_NO_FATAL_FAILURE(session.LoadRace(0, 9));
    ASSERT_TRUE(session.RunUntil([] { return game->GetSessionPhase() == SessionPhase::countdown; }, 10));
    session.Slot().ToggleAIControl();
    session.Run(0.5);
    session.Slot().ToggleAIControl();
    EXPECT_EQ(session.Car().model->GetHoldState(), AdvancedVehicleModelBase::heldByBrakes);
}

TEST(FormationRules, TheAIBringsLatecomersOutOfThePitsOnceTheFieldHasPassed) {
    const struct {
        int32_t start;
        bool hasLight;
    } cases[] = {{StartType::rolling, true}, {StartType::formationLap, true}, {StartType::rolling, false}};
    for (const auto& [type, hasLight] : cases) {
        RuleSession session;
        session.startType = type;
        if (!hasLight) {
            const std::string folder = "Forgeyard\\Locations\\Larkfield\\";
            std::string scene = session.Read(folder + "Larkfield.scn");
            scene.replace(scene.find("PITLIGHTOUT"), 3, "OLD");
            session.Write(folder + "Larkfield.scn", scene);
            session.Write(folder + "OFFICIALS.INC", "");
        }
        ASSERT_NO_FATAL_FAILURE(session.LoadRace(2, 9));
        ASSERT_TRUE(
            session.RunUntil([] { return game->GetSessionPhase() == SessionPhase::formationLap; }, 60));
        for (const int slot : {0, 1}) PutIntoGarage(session, slot);  // the second car waits behind the first
        session.HandPlayerToAI();
        ASSERT_TRUE(
            session.RunUntil([&] { return !session.Pit().inPitLane && !session.Pit(1).inPitLane; }, 300));
        EXPECT_FALSE(steward->GetClosedPitExit());
        EXPECT_TRUE(IsSessionUnderway() && session.Scoring().IsRunning() && session.Scoring(1).IsRunning());
    }
}

TEST(StandingStart, WhoLeavesHisGarageWaitsAtThePitExitForTheField) {
    enum Driver { aiFromTheStart, aiLater, automaticPitLane };
    for (const Driver driver : {aiFromTheStart, aiLater, automaticPitLane}) {
        RuleSession session;
        playerFile->autopit.SetClamped(1);
        ASSERT_NO_FATAL_FAILURE(session.LoadRace(9, 9));
        PutIntoGarage(session);
        if (driver == aiFromTheStart) session.HandPlayerToAI();
        ASSERT_TRUE(session.RunUntil(IsSessionUnderway, 60));
        session.Car().model->ApplyDriverAids();
        session.orders = {.speed = 30, .pitLane = true};
        if (driver == aiLater) session.HandPlayerToAI();
        ASSERT_TRUE(session.RunUntil([&] { return !session.Pit().inPitLane; }, 60));
        EXPECT_TRUE(session.Scoring().IsRunning()) << driver;
    }
}

TEST(FormationRules, TheLeaderMustNotRushAheadOfTheGreenFlag) {
    RuleSession session;
    session.StartRace(0, 9);
    VehicleScoring& scoring = session.Scoring();
    steward->caution.state = YellowState::lastLap;
    game->SetSessionPhase(SessionPhase::fullCourseYellow);
    for (const auto& [pace, seconds] : {std::pair{2.6f, 1.5f}, {2.2f, 5.f}}) {
        scoring.formation = {};
        session.Car().velocity = {0, 0, pace * steward->rules.formationSpeed};
        scoring.CheckFormationRules(seconds - 0.1f, FormationCheck::periodic);
        EXPECT_GT(scoring.formation.paceTimer, 0);
        scoring.CheckFormationRules(0.2f, FormationCheck::periodic);
    }
    session.Car().StopMotion();
    session.Step();
    EXPECT_EQ(scoring.CountDriveThruPenalties(), 2);
}

TEST(FormationRules, TheGreenFlagFallsWhereverALappedCarIsBesideTheLeader) {
    RuleSession session;
    session.SelectTrack("Rookmoor");
    session.StartRace(1, 9);
    trackOrder.Clear();
    trackOrder.first.Insert(0, 0, true), trackOrder.second.Insert(0, 1, true);
    trackOrder.lastChange = 0;
    steward->caution.restartMargin = 100;
    constexpr float speed = 48, step = speed * 0.07f;  // m/s, m between two decisions
    for (const int slot : {0, 1}) session.Car(slot).velocity = {0, 0, speed};
    for (const float ahead : {-20, 0, 40, 90}) {
        bool falls = false;
        for (float way = 0.8f * field::LapLength(); way < field::LapLength(); way += step) {
            session.Scoring(0).lapDistance = way;
            session.Scoring(1).lapDistance = std::fmod(way + ahead, field::LapLength());
            falls |= steward->CanGoGreen(false);
        }
        EXPECT_TRUE(falls) << ahead;
    }
}

TEST(FormationRules, TheLeadersCautionLapsAreGainedOnlyOnASafetyCar) {
    for (const bool safetyCar : {true, false}) {
        RuleSession session;
        contentSettings.AddNode("SafetyCarAvailable", safetyCar ? "1" : "0", "test");
        session.StartRace(0, 9);
        session.Put(300, 15);
        session.Scoring().laps = 5;
        session.Scoring().cautionLaps = 2;
        session.Scoring().CheckFormationRules(0, FormationCheck::atGreenFlag);
        session.Step();
        EXPECT_EQ(session.Scoring().CountStopGoPenalties(), safetyCar);
        EXPECT_EQ(session.Scoring().laps, safetyCar ? 3 : 5);
    }
}

TEST(FormationRules, ARaceThatEndsUnderCautionIsWonOnceTheSafetyCarHasComeIn) {
    for (const bool deployed : {true, false}) {
        RuleSession session;
        contentSettings.AddNode("SafetyCarAvailable", "1", "test");
        session.StartRace(0, 9);
        session.Put(300, 15);
        safetyCar.SetDeployedQuiet(deployed);
        session.Scoring().laps = 5;
        session.Scoring().cautionLaps = 1;
        session.Scoring().CheckFormationRules(0, FormationCheck::beforeFinish);
        session.Step();
        EXPECT_EQ(session.Scoring().laps, deployed ? 4 : 5);
    }
}

TEST(FormationRules, WhoPassesJustBeforeTheFinishHasNotLappedTheField) {
    for (const bool lapped : {true, false}) {
        RuleSession session;
        session.StartRace(1, 9);
        session.Put(5, 15);
        session.Put(lapped ? 35 : field::LapLength() - 5, 15, 1);
        session.Scoring().sector = finishLinePoint;
        session.Slot(1).scoring->sector = lapped ? finishLinePoint : sector2Point;
        session.Scoring().laps = 5;
        session.Scoring().cautionLaps = 1;
        trackOrder.Clear();
        trackOrder.Add(session.Slot(1), 1);
        trackOrder.Add(session.Slot(), 2);
        ASSERT_EQ(trackOrder.GetFollowedSlot(session.Slot()), &session.Slot(1));
        session.Scoring().CheckFormationRules(0, FormationCheck::beforeFinish);
        session.Step();
        EXPECT_EQ(session.Scoring().laps, lapped ? 4 : 5);
        EXPECT_FALSE(lapped && session.Scoring().penalties.IsEmpty());
    }
}

TEST(FormationRules, WhoLapsTheFieldUnderCautionDoesNotEndTheRaceForIt) {
    for (const bool lapped : {true, false}) {
        RuleSession session;
        session.StartRace(1, 6);
        session.Put(5, 15), session.Put(35, 15, 1);
        VehicleScoring& scoring = session.Scoring();
        scoring.phase = RacePhase::followingSafetyCar;
        scoring.laps = 6;
        scoring.cautionLaps = lapped;
        trackOrder.Clear();
        trackOrder.Add(session.Slot(1), 1), trackOrder.Add(session.Slot(), 2);
        JudgeRaceLap(scoring, field::Now());
        EXPECT_EQ(game->GetSessionPhase() == SessionPhase::over, !lapped);
    }
}

TEST(FormationRules, OnlyWhoLeadsBehindTheSafetyCarMakesTheRaceLonger) {
    RuleSession session;
    contentSettings.AddNode("CountCautionLaps", "0", "test");
    session.StartRace(1, 9);
    session.Put(5, 15), session.Put(35, 15, 1);
    for (const int slot : {0, 1}) session.Scoring(slot).phase = RacePhase::followingSafetyCar;
    session.Scoring().laps = 4, session.Scoring(1).laps = 3;
    session.Scoring().cautionLaps = 1;  // the player is a lap ahead, but second in the queue
    trackOrder.Clear();
    trackOrder.Add(session.Slot(1), 1), trackOrder.Add(session.Slot(), 2);
    JudgeRaceLap(session.Scoring(), field::Now());
    EXPECT_EQ(steward->lapLimit, 9);
    JudgeRaceLap(session.Scoring(1), field::Now());
    EXPECT_EQ(steward->lapLimit, 10);
}

TEST(FormationRules, WhoWasInThePitsWhenTheYellowCameOutJoinsTheQueueOnItsLap) {
    RuleSession session;
    contentSettings.AddNode("SafetyCarAvailable", "0", "test");
    session.StartRace(0, 9);
    session.Run(0.1);  // the pit exit opens
    steward->caution.state = YellowState::caution;
    game->SetSessionPhase(SessionPhase::fullCourseYellow);
    session.Pit().inPitLane = session.Pit().exitLineAhead = true;
    session.Pit().LeavePitLane(true);
    EXPECT_TRUE(trackOrder.Contains(session.Slot()));
    EXPECT_TRUE(session.Scoring().IsFollowingSafetyCar());
    session.Lap();
    EXPECT_EQ(session.Scoring().cautionLaps, 1);
}

TEST(FormationRules, WhoStandsThroughACautionDoesNotBringOutTheNext) {
    RuleSession session;
    session.SelectTrack("Rookmoor");
    playerFile->Current().flagRules.SetClamped(FlagRules::fullCourseYellows);
    session.StartRace(0, 9);
    session.Run(20);  // for so long a slow car counts as still getting away
    session.Put(400, 0);
    const auto isYellow = [] { return steward->caution.state != YellowState::none; };
    // The lap began long before the green flag, as for a car that has not reached the line after a rolling
    // start.
    session.Scoring().lapStart = field::Now() - 120;
    ASSERT_TRUE(session.RunUntil(isYellow, 2));
    session.Scoring().laps = 3;  // as if the field had done laps behind the safety car
    steward->ApplyYellowFlag(YellowState::none, false);
    EXPECT_FALSE(session.RunUntil(isYellow, 2));
    session.Scoring().lapStart = field::Now();  // the car has come round since, and stands again
    EXPECT_TRUE(session.RunUntil(isYellow, 2));
}
