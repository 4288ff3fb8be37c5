// Offences on the track, the penalty for each, how it is served, and what happens to those who ignore it.
#include "ai/driver/aidriver.h"
#include "hud/messagecenter.h"
#include "racecontrol/rulesession.h"
#include "racecontrol/trackorder.h"

namespace {

constexpr int32_t disqualified = 3;

// What the player's car has got: a kind of penalty, `disqualified` or `noPenalty`.
int32_t GetVerdict(RuleSession& session) {
    session.Run(0.05);
    const VehicleScoring& scoring = session.Scoring();
    EXPECT_LE(scoring.penalties.Count(), 1);
    return scoring.finishStatus == disqualifiedVehicle ? disqualified : scoring.penalties.First().kind;
}

auto StartAhead(float metres) {
    return [metres](RuleSession& s) {
        s.LoadRace(0, 9);
        ASSERT_TRUE(s.RunUntil([] { return field::Now() > steward->times.countdownStart; }, 60));
        const VehicleSlot::Place grid = s.Slot().GetGridLocation();
        s.Car().SetReferencePose(grid.angles,
                                 grid.position + AxesFromOrientation(grid.angles).forward * metres, true);
        ASSERT_TRUE(s.RunUntil(IsSessionUnderway, 60));
        steward->times.pitExitOpening = field::Now();
    };
}

auto SpeedInPitLane(float excess) {
    return [excess](RuleSession& s) {
        s.StartRace(0, 9);
        ASSERT_TRUE(s.DriveThroughPits(false, steward->rules.pitSpeedLimit + excess));
    };
}

void LeaveUnderRed(RuleSession& s) {
    s.LoadRace(0, 9);
    ASSERT_TRUE(s.RunUntil(IsSessionUnderway, 60));
    s.Pit().SetInGarage();
    steward->lights.RequestLightState(TrackLights::pitOutSignal, PitLight::closed);
    s.Pit().LeavePitLane(true);
}

// The player leaves the road and comes back onto it that many metres further on.
auto CutAcross(float metres, int times) {
    return [=](RuleSession& s) {
        s.StartRace(0, 9);
        for (int i = 0; i < times; ++i) {
            s.Put(300, 15);
            s.orders.offset = -s.Car().GetNearestWaypoint()->cutEdgeLeft - 3.5f;
            s.Put(300, 15);
            s.Run(0.2);
            s.orders.offset = 0;
            s.Put(300 + metres, 15);
            s.Run(0.2);
        }
    };
}

void LetTheAIBringTheCarBack(RuleSession& s) {
    s.StartRace(0, 9);
    s.Put(300, 15);
    s.orders.offset = -s.Car().GetNearestWaypoint()->cutEdgeLeft - 3.5f;
    s.Put(300, 15);
    s.Run(0.2);
    ASSERT_TRUE(s.Scoring().cut.cutting);
    s.Slot().ToggleAIControl();
    s.Run(12);
    s.Slot().ToggleAIControl();
    s.orders.offset = 0;
}

void DriveTheWrongWay(RuleSession& s) {
    s.StartRace(0, 9);
    s.Put(-100, -15);
    s.Run(5);
    EXPECT_EQ(GetVerdict(s), noPenalty);
    s.Run(2.5);
}

auto DriveInTheDark(bool withLights) {
    return [withLights](RuleSession& s) {
        playerFile->Current().raceStartingTime.SetClamped(23 * 60);
        s.StartRace(0, 9);
        s.Put(200, 15);
        s.Car().headlightsOn = withLights;
        s.Run(15);
    };
}

void HoldUpTheLeader(RuleSession& s) {
    s.StartRace(1, 9);
    s.Scoring(1).laps = 1;
    const auto keepBehind = [&] {
        Vehicle &own = s.Car(), &leader = s.Car(1);
        leader.SetReferencePose(own.angles, own.GetReferencePosition() - own.velocity.Normalized() * 9, true);
        leader.SetForwardSpeed(15);
        return !s.Scoring().penalties.IsEmpty();
    };
    s.Put(200, 15);
    s.Scoring().sector = s.Scoring(1).sector = 0;
    EXPECT_FALSE(s.RunUntil(keepBehind, 29));
    EXPECT_TRUE(s.Scoring().blueFlag.shown);
    s.RunUntil(keepBehind, 3);
    s.Slot(1).Restart(false, false);
}

auto RamTheOther(bool letTheAIDriveOn) {
    return [=](RuleSession& s) {
        playerFile->Current().unsportsmanlikeSensitivity.SetClamped(0.1f);
        playerFile->Current().damageMultiplier.SetClamped(0);
        s.StartRace(1, 9);
        s.Put(120, 0, 1);
        s.Put(105, 20);
        s.RunUntil([&] { return s.Scoring().conduct.suspect != ConductWatch::nobody; }, 3);
        if (letTheAIDriveOn) s.Slot().ToggleAIControl();
        s.Run(2);
        if (letTheAIDriveOn) s.Slot().ToggleAIControl();
    };
}

// The player passes the other car under a caution, and is still ahead at the green flag.
void PassUnderCaution(RuleSession& s) {
    s.StartRace(1, 9);
    s.Put(200, 15, 1), s.Put(230, 15);
    for (const int slot : {1, 0}) s.Scoring(slot).sector = 0, s.Scoring(slot).SetFollowing(true);
    steward->caution.state = YellowState::lastLap;
    game->SetSessionPhase(SessionPhase::fullCourseYellow);
    trackOrder.Clear();
    trackOrder.Add(s.Slot(1), 1), trackOrder.Add(s.Slot(0), 5);
    trackOrder.first.entries[1].followed = 1;
    s.Scoring().CheckFormationRules(0, FormationCheck::atGreenFlag);
    EXPECT_LT(s.Scoring().GetFollowDistance(), -20);
    steward->ApplyYellowFlag(YellowState::none, false);
}

struct Offence {
    const char* name;
    std::function<void(RuleSession&)> commit;
    int32_t verdict;
    int seconds = 10;
    Rules rules = {};

    friend void PrintTo(const Offence& offence, std::ostream* out) { *out << offence.name; }
};

const Offence offences[] = {
    {"StartInPlace", StartAhead(1), noPenalty},
    {"StartTwoMetresAhead", StartAhead(2), driveThruPenalty},
    {"StartEightMetresAhead", StartAhead(8), stopGoPenalty},
    {"StartFarAhead", StartAhead(31), disqualified},
    {"KeepThePitLimit", SpeedInPitLane(0), noPenalty},
    {"SpeedALittle", SpeedInPitLane(1), driveThruPenalty},
    {"SpeedALot",
     SpeedInPitLane(5),
     stopGoPenalty,
     15,
     {{"PitSpeedingRaceGreenMajorPenalty", "1"}, {"PitSpeedingRaceGreenMajorPenaltyValue", "16"}}},
    {"LeavePitsUnderRed", LeaveUnderRed, disqualified},
    {"LeaveTheRoadWithoutGain", CutAcross(5, 3), noPenalty},
    {"CutFar", CutAcross(200, 1), stopGoPenalty},
    {"LetTheAIBringTheCarBack", LetTheAIBringTheCarBack, noPenalty},
    {"WrongWay", DriveTheWrongWay, disqualified},
    {"DriveInTheDark", DriveInTheDark(false), disqualified},
    {"DriveInTheDarkWithLights", DriveInTheDark(true), noPenalty},
    {"IgnoreBlueFlags", HoldUpTheLeader, driveThruPenalty},
    {"Ram", RamTheOther(false), stopGoPenalty},
    {"RamAndLetTheAIDrive", RamTheOther(true), stopGoPenalty},
    {"PassUnderYellow", PassUnderCaution, driveThruPenalty, 10, {{"PassingUnderYellowPenalty", "1"}}},
};

class OffenceTest : public testing::TestWithParam<Offence> {};

}  // namespace

TEST_P(OffenceTest, BringsItsPenaltyWhichThePitLaneServes) {
    const Offence& offence = GetParam();
    RuleSession session(offence.rules);
    ASSERT_NO_FATAL_FAILURE(offence.commit(session));
    ASSERT_EQ(GetVerdict(session), offence.verdict);
    if (offence.verdict == noPenalty || offence.verdict == disqualified) return;
    EXPECT_EQ(session.Scoring().penalties.First().seconds, offence.seconds);

    const bool stopGo = offence.verdict == stopGoPenalty;
    const float fuel = session.Car().fuel;
    ASSERT_TRUE(session.DriveThroughPits(stopGo));
    EXPECT_EQ(GetVerdict(session), noPenalty);
    EXPECT_NEAR(session.Pit().stop.lastDuration, stopGo ? offence.seconds : 0, 0.01);
    EXPECT_LT(session.Car().fuel, fuel) << "nothing else is done meanwhile";
}

INSTANTIATE_TEST_SUITE_P(, OffenceTest, testing::ValuesIn(offences));

TEST(Penalties, TheWrongKindOfVisitServesNothing) {
    RuleSession session(Rules{{"LapsToServePenalty", "9"}});
    session.StartRace(0, 9);
    session.Scoring().GivePenalty({}, stopGoPenalty, 5);
    ASSERT_TRUE(session.DriveThroughPits(false));
    EXPECT_EQ(GetVerdict(session), stopGoPenalty);

    session.Scoring().RequestServePenalty(stopGoPenalty, true);
    session.Scoring().GivePenalty({}, driveThruPenalty);
    ASSERT_TRUE(session.DriveThroughPits(true));
    EXPECT_EQ(GetVerdict(session), driveThruPenalty);
}

TEST(Penalties, OneForSpeedingIsNotServedByTheSameVisitWhereTheLaneJoinsTheTrackBeforeItsExitLine) {
    RuleSession session;
    session.StartRace(0, 9);
    session.Run(0.1);  // the pit exit opens
    session.Pit().EnterPitLane(true);
    session.Pit().LeavePitLane(false);
    session.Scoring().PenalizePitSpeeding(false);
    session.Step();
    session.Pit().LeavePitLane(true);
    EXPECT_EQ(GetVerdict(session), driveThruPenalty);
}

TEST(Penalties, TheAutomaticPitLaneServesADriveThrough) {
    RuleSession session;
    session.StartRace(0, 9);
    playerFile->autopit.SetClamped(1);
    session.Car().model->ApplyDriverAids();
    session.Scoring().GivePenalty({}, driveThruPenalty);
    session.Step();
    ASSERT_TRUE(session.DriveThroughPits(false));
    EXPECT_EQ(GetVerdict(session), noPenalty);
}

TEST(Penalties, IgnoringOneDisqualifiesWhereTheProfileAllowsIt) {
    RuleSession session;
    session.StartRace(0, 9);
    for (const int32_t triggers : {1, 0}) {
        for (const int32_t kind : {stopGoPenalty, driveThruPenalty}) {
            playerFile->disableDisqualificationTriggers.SetClamped(triggers);
            VehicleScoring& scoring = session.Scoring();
            scoring.StartSession();
            session.Lap();
            // The longest line is served at a restart, so the second penalty does not wait for it.
            scoring.GivePenalty("Test", longestLinePenalty);
            scoring.GivePenalty("Test", kind, 10);
            session.Step();
            session.Lap(), session.Lap();
            EXPECT_TRUE(scoring.IsRunning());
            EXPECT_EQ(scoring.penalties.GetNextInPits().lapsToServe, 1);
            session.Lap();
            EXPECT_EQ(scoring.finishStatus, triggers ? disqualifiedVehicle : runningVehicle);
            EXPECT_EQ(scoring.laps, 3);
        }
    }
}

TEST(Penalties, ALongestLineCostsNothingInARaceWithoutARestart) {
    RuleSession session;
    session.StartRace(0, 6);
    VehicleScoring& scoring = session.Scoring();
    session.Lap();
    scoring.GivePenalty("Test", longestLinePenalty);
    for (int lap = 0; lap < 6; ++lap) session.Step(), session.Lap();
    EXPECT_EQ(scoring.finishStatus, finishedVehicle);
    EXPECT_FLOAT_EQ(scoring.finishTime, session.lapClock - steward->times.phaseStart);
}

TEST(Penalties, TheLastLapToServeOneMayEndInThePitLane) {
    RuleSession session;
    session.StartRace(0, 9);
    session.Lap();
    session.Scoring().GivePenalty({}, stopGoPenalty, 10);
    session.Step();
    session.Lap(), session.Lap();
    session.Pit().EnterPitLane(true);
    session.Lap();
    EXPECT_TRUE(session.Scoring().IsRunning());
    session.Lap();
    EXPECT_EQ(session.Scoring().finishStatus, disqualifiedVehicle);
}

TEST(Penalties, ThoseThatAreOpenAtTheFlagCostTheirTimeAndThatOfThePitLane) {
    RuleSession session;
    session.StartRace(0, 2);
    session.Lap(2), session.Lap();
    for (const int32_t kind : {stopGoPenalty, driveThruPenalty, driveThruPenalty})
        session.Scoring().GivePenalty({}, kind, kind == stopGoPenalty ? 10 : 0);
    session.Step();
    session.Lap();
    EXPECT_EQ(session.Scoring().finishStatus, finishedVehicle);
    EXPECT_NEAR(session.Scoring().finishTime, 122 + 35 + 25 + 25, 0.1);
    session.Run(0.1);
    std::vector<std::string> told;
    for (const MessageLine& line : messageCenter.messages.GetLines())
        if (line.text.starts_with("Penalty Not Served")) told.push_back(line.text);
    EXPECT_THAT(told, testing::ElementsAre("Penalty Not Served: 85 Seconds Added"));
    session.Scoring().RequestServePenalty(stopGoPenalty, true);
    session.Step();
    EXPECT_NEAR(session.Scoring().finishTime, 122 + 25 + 25, 0.1) << "the steward has taken it back";
}

TEST(Penalties, OneForSpeedingThroughThePitsToTheFlagCostsTheSame) {
    RuleSession session;
    session.StartRace(0, 1);
    session.Lap(2);
    session.Scoring().pitSpeed.total = 5;
    session.Lap();
    EXPECT_EQ(session.Scoring().finishStatus, finishedVehicle);
    EXPECT_NEAR(session.Scoring().finishTime, 62 + 35, 0.1);
}

TEST(Penalties, FurtherOnesQueueOrMerge) {
    const struct {
        bool additive;
        std::vector<Penalty> given;
        int count;
        int32_t firstKind;
        int firstSeconds;
    } cases[] = {
        {false, {{driveThruPenalty, 3, 10}, {stopGoPenalty, 3, 5}}, 2, driveThruPenalty, 10},
        {true, {{driveThruPenalty, 3, 10}, {driveThruPenalty, 3, 0}}, 1, driveThruPenalty, 20},
        {true, {{driveThruPenalty, 3, 10}, {stopGoPenalty, 3, 5}}, 1, stopGoPenalty, 5},
        {true, {{stopGoPenalty, 3, 30}, {longestLinePenalty, 3, 0}}, 1, longestLinePenalty, 10},
        {false, std::vector<Penalty>(7, {stopGoPenalty, 3, 12}), 6, stopGoPenalty, 24},
    };
    for (const auto& c : cases) {
        PenaltyList list;
        for (const Penalty& penalty : c.given) list.Add(penalty, c.additive);
        EXPECT_EQ(list.Count(), c.count);
        EXPECT_EQ(list.First().kind, c.firstKind);
        EXPECT_EQ(list.First().seconds, c.firstSeconds);
    }
}

TEST(Penalties, RuleValuesChooseTheKindAndThoseOutOfRangeGiveNone) {
    const auto speeding = [](VehicleScoring& s) { s.PenalizePitSpeeding(true); };
    const auto entering = [](VehicleScoring& s) { s.PenalizePitEntryClosed(); };
    const auto lapping = [](VehicleScoring& s) { s.PenalizeLappingUnderYellow(1); };
    const std::string major = "PitSpeedingRaceGreenMajorPenalty";
    const struct {
        Rules rules;
        void (*offend)(VehicleScoring&);
        int32_t verdict;
        int seconds = 0;
    } cases[] = {
        {{}, speeding, stopGoPenalty, 10},
        {{{major + "Value", "5000"}}, speeding, stopGoPenalty, 63},  // 63 s is the most that an event carries
        {{{major + "Value", "1"}}, speeding, noPenalty},
        {{{major, "3"}}, speeding, longestLinePenalty, 10},
        {{{major, "4"}}, speeding, disqualified},
        {{{major, "5"}}, speeding, noPenalty},
        {{{major, "-99999999999"}}, speeding, noPenalty},
        {{{major, "severe"}}, speeding, noPenalty},
        {{}, entering, disqualified},
        {{{"PitEnterClosedRacePenalty", "2"}, {"LapsToServePenalty", "-4"}}, entering, driveThruPenalty, 10},
        {{}, lapping, stopGoPenalty, 10},
        {{{"LappingUnderYellowPenalty", "3"}}, lapping, noPenalty},
    };
    RuleSession session;
    session.StartRace(0, 9);
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        session.Scoring().StartSession();
        session.SetRules(c.rules);
        c.offend(session.Scoring());
        EXPECT_EQ(GetVerdict(session), c.verdict);
        EXPECT_EQ(session.Scoring().penalties.First().seconds, c.seconds);
        EXPECT_EQ(session.Scoring().laps, c.offend == +lapping && c.verdict != noPenalty ? -1 : 0);
    }
}

TEST(Penalties, QualifyingCountsItsSpeedingRulesFromZero) {
    RuleSession session(Rules{{"PitSpeedingQualifyGreenMajorPenalty", "1"}});
    session.LoadSession(SessionNumber::qualifying);
    session.Scoring().PenalizePitSpeeding(true);
    EXPECT_EQ(GetVerdict(session), driveThruPenalty);
}

TEST(Penalties, SmallCutsAndWallRidingAreWarnedOfFirst) {
    RuleSession session;
    session.StartRace(0, 9);
    VehicleScoring& scoring = session.Scoring();
    const auto cutWithTwoPlacesGained = [&] {
        session.Put(300, 15);
        session.Run(0.1);
        scoring.cut = {.cutting = true, .count = scoring.cut.count, .place = scoring.place + 2, .branch = 1};
        return GetVerdict(session);
    };
    EXPECT_EQ(cutWithTwoPlacesGained(), noPenalty);
    EXPECT_EQ(cutWithTwoPlacesGained(), noPenalty);
    EXPECT_EQ(cutWithTwoPlacesGained(), stopGoPenalty);

    scoring.StartSession();
    const auto bend = std::ranges::max_element(aiDatabase->waypoints, {}, [](const Waypoint& w) {
        return w.inUse && w.branchId == Waypoint::mainPath ? std::abs(w.lines.front().turnCurvature) : 0;
    });
    const auto rideWall = [&] {
        session.Put(bend->lapDistance, 20);
        session.Step();
        for (int pass = 0; pass < 50; ++pass) scoring.wallRiding.push = 4.f, scoring.CheckTrackLimits();
        return GetVerdict(session);
    };
    EXPECT_EQ(rideWall(), noPenalty);
    EXPECT_TRUE(scoring.wallRiding.warned);
    EXPECT_EQ(rideWall(), stopGoPenalty);
}
