// Whole sessions on the example track, driven by the AI and judged as a steward would.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <regex>

#include "ai/driver/driving.h"
#include "ai/driver/talent.h"
#include "camera/replay/replayman.h"
#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "racecontrol/racelength.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/trackside/trackobjects.h"
#include "render/textures/texturestage.h"
#include "resultsfile.h"
#include "scene/animation.h"
#include "scene/instance.h"
#include "scene/material.h"
#include "support/session.h"
#include "support/testinput.h"
#include "vehicle/vehicle.h"

namespace {

using testing::ElementsAre;

// Upper bounds in simulated seconds, which serve as time-outs in multiples of a lap. They do not
// state how fast a lap should be.
constexpr double lapAtMost = 100, slowLapAtMost = 150;  // s

// Replaces a rule of the mod.
void SetRule(std::string_view key, std::string_view value) {
    // The block has to exist, as its pointer is used without a test. The old node is removed
    // first, so that the key stands in the block once. The tests call this before they load the
    // session.
    KeyValueNode* rules = contentSettings.root.Find("DefaultScoring");
    if (KeyValueNode* old = rules->Find(key)) contentSettings.RemoveNode(old);
    contentSettings.AddNode(key, value, "test", rules);
}

std::string DescribeField() {
    // The state names are copied into strings to give %s a terminated text, which lives until the
    // call has returned.
    std::string text = FormatText("%.1f s, phase %d, yellow %d, safety car %s at %.0f m\n",
                                  game->GetSimTime(), game->GetSessionPhase(), steward->caution.state,
                                  std::string(dynMan->GetSafetyCar().aiDriver->GetStateName()).c_str(),
                                  safetyCar.GetTrackDistance());
    for (const VehicleSlot& slot : field::Slots()) {
        const VehicleScoring& score = *slot.scoring;
        text += FormatText("%d: grid %d, place %d, %d laps (%d), %.0f m, %.1f m/s, status %d, pit %d, %s\n",
                           slot.index, slot.gridNumber, score.place, score.laps, score.cautionLaps,
                           score.lapDistance, GetVehicleSpeed(*slot.vehicle), score.finishStatus,
                           slot.pitState->inPitLane, std::string(slot.aiDriver->GetStateName()).c_str());
    }
    return text;
}

bool ShowsFrame(std::string_view object, int frame) {
    MeshPart& part = FindTrackObject(object)->meshes.at(0)->parts.at(0);
    TextureStage& stage = part.material->stages.at(0);
    // The frame must have a texture of its own. Without that test a missing frame and a part that
    // shows nothing would count as equal.
    return stage.GetTexture(frame) && part.material->GetStageTexture(&part, stage) == stage.GetTexture(frame);
}

// Taking as many cars as the index of the first one compares each pair once and no car with
// itself.
void ExpectApart() {
    for (VehicleSlot& one : field::Slots())
        for (VehicleSlot& other : field::Slots() | std::views::take(one.index)) {
            EXPECT_GT((one.GetGridLocation().position - other.GetGridLocation().position).Length(), 2);
            EXPECT_GT((one.GetGarageLocation().position - other.GetGarageLocation().position).Length(), 2);
        }
}

// Both bases have a Run, hence the using-declaration that picks the one of Session. Failures are
// switched off in SetUp because a random breakdown would upset the places and laps that the tests
// expect.
struct Weekend : testing::Test, Session {
    using Session::Run;
    void SetUp() override {
        playerFile->Current().failureRate.SetClamped(0);
        SetRule("FormationSpeedKPH", "110");
        stepsPerFrame = 40;
    }

    // A failed ASSERT leaves just this function and not the test that called it. Callers therefore
    // wrap it in ASSERT_NO_FATAL_FAILURE, or they would go on without a session.
    void Begin() {
        ASSERT_TRUE(Load()) << ReadTrace();
        HandPlayerToAI();
    }
    void BeginRace(int opponents, int laps, int32_t formation = StartType::standing) {
        SetUpRace(opponents, laps);
        playerFile->Current().formationLap.SetClamped(formation);
        playerFile->Current().flagRules.SetClamped(FlagRules::fullCourseYellows);
        Begin();
    }
    // The field is described at the moment the time ran out, before anything else moves it.
    testing::AssertionResult Reaches(const std::function<bool()>& done, double seconds) {
        return RunUntil(done, seconds) ? testing::AssertionSuccess()
                                       : testing::AssertionFailure() << DescribeField();
    }
    testing::AssertionResult ReachesPhase(int32_t phase, double seconds) {
        return Reaches([=] { return game->GetSessionPhase() == phase; }, seconds);
    }
    testing::AssertionResult Finishes(double seconds) {
        const auto result = Reaches([] { return steward->AllVehiclesFinished(); }, seconds);
        Run(0.3);  // until the standings show the result
        return result;
    }
    // Places count from 1 here and from 0 in GetSlotInPlace. The reference stays with the car that
    // held the place at the time of the call, so a test that keeps it follows that car through
    // later changes of place.
    VehicleSlot& InPlace(int place) const { return Slot(steward->GetSlotInPlace(place - 1)); }
    static void ExpectNoPenalties() {
        for (const VehicleSlot& slot : field::Slots())
            EXPECT_EQ(slot.scoring->penalties.Count(), 0) << slot.index;
    }
    static void ExpectOnGrid() {
        for (const VehicleSlot& slot : field::Slots())
            EXPECT_LT((slot.vehicle->GetReferencePosition() - slot.GetGridLocation().position).Length(), 1)
                << slot.index;
    }
    // Keeps the vehicle where it is until `beforeStep` is replaced.
    void Pin(VehicleSlot& slot) {
        // There is one such hook, so pinning a second car would let the first one go. Replacing
        // the hook with an empty one releases the car.
        beforeStep = [&slot] { slot.vehicle->StopMotion(); };
    }
};

TEST_F(Weekend, QualifyingSetsTheGridAndTheResultsAddUp) {
    SetUpWeekend(2, 2);
    playerFile->Current().numQualSessions.SetClamped(1);
    playerFile->practiceLength.SetClamped(1);
    playerFile->qualifyingLength.SetClamped(12);
    playerFile->multiSessionResults.current = true;
    ASSERT_NO_FATAL_FAILURE(Begin());
    Run(6);
    ASSERT_TRUE(Advance());
    ASSERT_TRUE(IsQualifyingSession());
    HandPlayerToAI();
    // Twelve minutes of qualifying are 720 s, and the 30 s before the green light still fit into
    // 800.
    ASSERT_TRUE(ReachesPhase(SessionPhase::over, 800));
    Run(0.3);
    std::vector<int> qualified;
    for (int place = 1; place <= 3; ++place) {
        qualified.push_back(InPlace(place).index);
        // Each best lap must be slower than the one a place ahead. For the first place the bound
        // is 0, which rules out a car without a time.
        EXPECT_GT(InPlace(place).scoring->bestLap, place > 1 ? InPlace(place - 1).scoring->bestLap : 0)
            << DescribeField();
    }

    ASSERT_TRUE(Advance());
    ASSERT_TRUE(game->IsRaceSession());
    for (int place = 0; const int slot : qualified) EXPECT_EQ(Slot(slot).gridNumber, ++place);
    Run(6);  // a shorter race would leave no results
    // The places are turned round against the grid: with three cars the first on the grid is made
    // third. This abandoned race is the first one in the results, where grid position and place
    // therefore add up to 4 for each driver.
    for (VehicleSlot& slot : field::Slots()) slot.scoring->SetPlace(4 - slot.gridNumber);
    Restart();  // the next attempt starts from the same grid, whatever the places were
    for (int place = 0; const int slot : qualified) EXPECT_EQ(Slot(slot).gridNumber, ++place);
    HandPlayerToAI();
    ExpectOnGrid();
    Slot().teamName = "Box 6";  // as for a car whose pit group is not its team
    ASSERT_TRUE(Finishes(4 * lapAtMost));
    Unload();

    EXPECT_EQ(AskNumber("count(//TeamName[. = 'Box 6'])"), 0);
    // Three drivers each in practice, qualifying and the second race, joined into one text.
    EXPECT_EQ(
        AskResults("concat(count(//Practice1/Driver), count(//Qualify/Driver), count(//Race[2]/Driver))"),
        "333");
    EXPECT_EQ(AskNumber("count(//Race[1]/Driver[GridPos + Position = 4])"), 3);
    double before = 0;
    for (int place = 1; place <= 3; ++place) {
        const std::string driver = FormatText("//Race[2]/Driver[Position=%d]", place);
        const double total = AskNumber(driver + "/FinishTime");
        // The exchange hands back the total of the place before and keeps this one for the next
        // round. It starts at 0, so the winner's time has to be above that.
        EXPECT_GT(total, std::exchange(before, total));
        EXPECT_EQ(AskNumber("count(" + driver + "/Lap)"), 2);
        const std::string lap = driver + "/Lap[1]";
        // The three sectors must add up to the lap, and the start of the first lap plus its
        // duration must give the start of the second. The tolerance allows for the rounding of the
        // written figures.
        EXPECT_NEAR(AskNumber(lap + "/@s1+" + lap + "/@s2+" + lap + "/@s3"), AskNumber(lap), 2e-3);
        EXPECT_NEAR(AskNumber(lap + "/@et+" + lap), AskNumber(driver + "/Lap[2]/@et"), 2e-3);
        // The finishing time counts from the green light, the first lap from when the car crosses the line.
        EXPECT_NEAR(AskNumber("sum(" + driver + "/Lap)") + AskNumber(driver + "/Lap[1]/@et"),
                    total + steward->times.phaseStart, 1e-2);
    }
}

TEST_F(Weekend, AFormationLapEndsOnTheGrid) {
    // The path file keeps only the first two places of the grid. The game adds the others behind them.
    const std::string file = "Forgeyard\\Locations\\Larkfield\\Larkfield.aiw";
    std::string text = Read(file);
    // GridIndex counts from 0, so index 2 is the third place. Everything from there to the pits is
    // cut out, and three of the five cars depend on places that the game works out itself.
    const size_t third = text.find("GridIndex=2\n");
    Write(file, text.erase(third, text.find("[PITS]") - third));
    ASSERT_NO_FATAL_FAILURE(BeginRace(4, 1, StartType::formationLap));
    ASSERT_TRUE(ReachesPhase(SessionPhase::formationLap, 6));
    Run(30);
    for (const VehicleSlot& slot : field::Slots())
        EXPECT_GT(GetVehicleSpeed(*slot.vehicle), 5) << DescribeField();
    ASSERT_TRUE(ReachesPhase(SessionPhase::countdown, slowLapAtMost));
    ExpectOnGrid();
    // The countdown takes up to about ten seconds, so 11 are enough.
    ASSERT_TRUE(ReachesPhase(SessionPhase::green, 11));
    EXPECT_TRUE(steward->GetClosedPitExit());
    EXPECT_TRUE(ShowsFrame("STARTGLOW", 5));
    EXPECT_TRUE(ShowsFrame("PITGLOWOUT", PitLight::closed));
    Run(25);
    EXPECT_FALSE(steward->GetClosedPitExit());
    ExpectNoPenalties();
    ASSERT_TRUE(Finishes(2 * lapAtMost));
    EXPECT_EQ(steward->GetLeaderLaps(), 1);
    EXPECT_GT(steward->GetLeader().scoring->finishTime, steward->GetLeader().scoring->bestLap);
}

TEST_F(Weekend, TheStartDoesNotWaitForAPoleSitterWhoHasRetiredInTheFormationLap) {
    ASSERT_NO_FATAL_FAILURE(BeginRace(1, 1, StartType::formationLap));
    ASSERT_TRUE(ReachesPhase(SessionPhase::formationLap, 6));
    Run(5);
    // The first car on the grid will not come back to its place. Waiting for it would keep the
    // countdown from beginning.
    InPlace(1).scoring->PostDNF();
    EXPECT_TRUE(ReachesPhase(SessionPhase::countdown, slowLapAtMost));
}

TEST_F(Weekend, WhoIsCalledBackFromTheFormationLapLosesNoLap) {
    ASSERT_NO_FATAL_FAILURE(BeginRace(4, 1, StartType::formationLap));
    // The leader has to be past the first timing point while the last car is still before it.
    // Called back in that state, the cars carry different sectors, and each must nevertheless
    // complete and time the one lap of the race.
    ASSERT_TRUE(Reaches([&] { return InPlace(1).scoring->sector == sector1Point; }, lapAtMost));
    EXPECT_EQ(InPlace(5).scoring->sector, 0);
    TapKey(ScanCode::space);
    ASSERT_TRUE(ReachesPhase(SessionPhase::countdown, 5));
    ASSERT_TRUE(Finishes(2 * lapAtMost));
    for (const VehicleSlot& slot : field::Slots()) {
        EXPECT_EQ(slot.scoring->laps, 1) << DescribeField();
        EXPECT_GT(slot.scoring->GetLapTime(0), 0) << slot.index;
    }
}

TEST_F(Weekend, TheSafetyCarLeadsTheFieldToARollingStart) {
    SetRule("FormationSpeedKPH", "80");
    ASSERT_NO_FATAL_FAILURE(BeginRace(4, 1, StartType::rolling));
    Run(60);
    ASSERT_TRUE(safetyCar.deployed);
    // Between 0 and 80 m ahead: the safety car may be neither overtaken nor out of reach.
    EXPECT_NEAR(safetyCar.GetLapDistance() - InPlace(1).scoring->lapDistance, 40, 40) << DescribeField();
    // As soon as phaseEnd has a real value the moment of the green light is fixed. From then on
    // nobody may be put on the grid, and the green has to follow within two seconds.
    ASSERT_TRUE(Reaches([] { return steward->times.phaseEnd < neverTime; }, slowLapAtMost));
    EXPECT_FALSE(StartsOnGrid(Slot())) << "who gets into his car now would stand in the field's way";
    ASSERT_TRUE(ReachesPhase(SessionPhase::green, 2));
    EXPECT_FALSE(safetyCar.deployed);
    // Green comes in the last quarter of the lap, before the line. The leader therefore crosses
    // the line after it, and the formation lap is not counted among his laps.
    EXPECT_GT(InPlace(1).scoring->lapDistance, 0.75 * field::LapLength());
    EXPECT_LE(InPlace(1).gridNumber, 2);
    ASSERT_TRUE(Finishes(3 * lapAtMost));
    EXPECT_EQ(steward->GetLeaderLaps(), 1);
    EXPECT_GT(steward->GetLeader().scoring->finishTime, steward->GetLeader().scoring->bestLap);
    EXPECT_TRUE(dynMan->GetSafetyCar().vehicle->IsInGarage()) << DescribeField();
}

TEST_F(Weekend, ASafetyCarThatIsFasterThanTheFieldWaitsForIt) {
    SetRule("FormationSpeedKPH", "140");
    ASSERT_NO_FATAL_FAILURE(BeginRace(4, 1, StartType::rolling));
    // The drivers are held well below the 140 km/h of the safety car, which would leave them
    // behind if it kept to its own speed.
    for (const VehicleSlot& slot : field::Slots()) slot.aiDriver->talent.speedCeiling = 0.75f;
    Run(50);
    EXPECT_LT(safetyCar.GetLapDistance() - InPlace(1).scoring->lapDistance, 100) << DescribeField();
    ASSERT_TRUE(ReachesPhase(SessionPhase::green, 2 * lapAtMost)) << DescribeField();
    EXPECT_NEAR(InPlace(1).scoring->lapDistance, InPlace(2).scoring->lapDistance, 12) << DescribeField();
}

TEST_F(Weekend, TheSpaceBarSkipsOnePhaseAtATime) {
    SetUpRace(3, 1);
    playerFile->Current().formationLap.SetClamped(StartType::rolling);
    playerFile->Current().reconnaissance.SetClamped(1);
    playerFile->Current().gridWalkthrough.SetClamped(1);
    Write("Forgeyard\\Locations\\Larkfield\\Larkfield.cin", "");  // no presentation to wait for
    ASSERT_NO_FATAL_FAILURE(Begin());
    ASSERT_TRUE(ReachesPhase(SessionPhase::pitsOpen, 31));
    EXPECT_FALSE(steward->GetClosedPitExit());
    // One key press ends the open pits and no more: the grid walk must show up before the
    // formation lap. A press that also skipped the next phase would miss it.
    TapKey(ScanCode::space);
    ASSERT_TRUE(ReachesPhase(SessionPhase::gridWalk, 0.3));
    ASSERT_TRUE(ReachesPhase(SessionPhase::formationLap, 5));
    ExpectOnGrid();
    Run(5);
    TapKey(ScanCode::space);
    Run(3.1);
    // Some eight seconds after the start nobody could have driven so far, so the skip must have
    // moved the field towards the end of the lap. The speed of car 2 shows that it was put there
    // rolling and not standing.
    EXPECT_GT(InPlace(1).scoring->lapDistance, 0.7 * field::LapLength());
    EXPECT_GT(GetVehicleSpeed(Car(2)), 10);
    ASSERT_TRUE(ReachesPhase(SessionPhase::green, 30));
    ASSERT_TRUE(Finishes(2 * lapAtMost));
    EXPECT_GT(steward->GetLeader().scoring->finishTime, 40);
}

TEST_F(Weekend, AFastRollingStartBeginsBeforeTheLine) {
    // The value of the setting that stands for a rolling start with the formation lap skipped.
    // That is why green is due within 30 s, without a whole lap before it.
    constexpr int32_t fastRolling = 4;
    ASSERT_NO_FATAL_FAILURE(BeginRace(3, 1, fastRolling));
    ASSERT_TRUE(ReachesPhase(SessionPhase::green, 30));
    ASSERT_TRUE(Finishes(2 * lapAtMost));
}

TEST_F(Weekend, ATimedRaceEndsWithTheLeadersLapAlsoForTheLapped) {
    SetUpRace(1, 1);
    playerFile->Current().raceFinishCriteria.SetClamped(RaceFinish::time);
    playerFile->Current().raceTime.SetClamped(4);
    playerFile->Current().flagRules.SetClamped(FlagRules::penalties);
    ASSERT_NO_FATAL_FAILURE(Begin());
    Run(20);
    // The second place is read after 20 s, when the start has settled who holds it.
    VehicleSlot& straggler = InPlace(2);
    beforeStep = [&] {
        // Above 24 m/s the car loses half a percent of its speed in each step, which makes it slow
        // enough to be lapped without stopping it.
        if (GetVehicleSpeed(*straggler.vehicle) > 24) straggler.vehicle->velocity *= 0.995f;
    };
    ASSERT_TRUE(ReachesPhase(SessionPhase::over, 240 + lapAtMost));
    const VehicleScoring& winner = *steward->GetLeader().scoring;
    // The race runs to the end of the lap in which the 240 s expire. The winner therefore finishes
    // after them, but must have begun his last lap before them.
    EXPECT_GE(winner.finishTime, 240);
    EXPECT_LT(winner.finishTime - winner.current.lap, 240);
    EXPECT_EQ(steward->workers.GetWorkerFlagAfter(field::LapLength() - 20), TrackFlag::chequered);
    ASSERT_TRUE(Finishes(lapAtMost));
    EXPECT_EQ(straggler.scoring->finishStatus, finishedVehicle);
    EXPECT_EQ(straggler.scoring->place, 2);
    // One lap down, he is flagged off at his next crossing of the line and does not have to make
    // up the missing lap.
    EXPECT_EQ(straggler.scoring->laps, winner.laps - 1);
}

TEST_F(Weekend, MarshalsFlagAStoppedCarAndPitsShowWhoUsesThem) {
    SetUpRace(1, 3);
    playerFile->Current().flagRules.SetClamped(FlagRules::penalties);
    ASSERT_NO_FATAL_FAILURE(Begin());
    // A stall in use has its door hidden and its box shown, and an unused one such as 40 has its
    // door closed. The doors are numbered from 0 like the pits, the boxes from 1.
    EXPECT_FALSE(FindTrackObject(FormatText("PDOOR%02d", Slot().pit))->IsVisible());
    EXPECT_TRUE(FindTrackObject(FormatText("PITBOX%02d", Slot().pit + 1))->IsVisible());
    EXPECT_TRUE(FindTrackObject("PDOOR40")->IsVisible());
    EXPECT_FALSE(FindTrackObject("PTENT40")->IsVisible());

    const std::vector<TrackWorker>& posts = steward->workers.workers;
    Run(20);
    // The car is to stop just beyond post 6. Posts 5 and 6 then warn those who approach it, while
    // post 7, which lies ahead of the car, has no reason to show a flag.
    ASSERT_TRUE(Reaches([&] { return Car().GetTrackDistance() > posts[6].lapDistance + 8; }, lapAtMost));
    Pin(Slot());
    Run(2);
    const auto shows = [&](size_t post) {
        return std::pair<int, int>(posts[post].shown.flag, posts[post].shown.pose);
    };
    EXPECT_EQ(shows(5), std::pair(1, 2))
        << DescribeField() << posts[5].lapDistance << " " << posts[6].lapDistance;
    EXPECT_EQ(shows(6), std::pair(1, 2));
    EXPECT_EQ(shows(7), std::pair(0, 2));
    EXPECT_TRUE(posts[6].animations[WorkerState::waved]->IsPlaying());
    EXPECT_EQ(steward->workers.GetSectorFlag(posts[6].sector), TrackFlag::yellow);
    // The flag rules of this race are limited to penalties, so a local yellow must not grow into a
    // full caution.
    EXPECT_EQ(steward->caution.state, YellowState::none);

    const float place = Car().GetTrackDistance();
    EXPECT_EQ(steward->workers.GetWorkerFlagBefore(place), TrackFlag::yellow);
    // The recorded states are emptied and a replay is switched on. The same place then reads green
    // although the car still stands there, because the flags come from the replay. The view is
    // switched off again before the live flags are checked.
    for (TrackWorker& worker : steward->workers.workers) worker.replay = {-1, {}};
    replayMan->viewActive = true;
    steward->workers.AnimateWorkers();
    EXPECT_EQ(steward->workers.GetWorkerFlagBefore(place), TrackFlag::green) << "a replay has its own flags";
    replayMan->viewActive = false;

    beforeStep = {};
    Run(10);
    EXPECT_EQ(steward->workers.GetSectorFlag(posts[6].sector), TrackFlag::none);
}

TEST_F(Weekend, AStoppedCarBringsTheSafetyCarClosedPitsALuckyDogAndARestart) {
    // No random laps on top of the minimum make the caution exactly four laps long, which the
    // count of the leader's laps relies on further down.
    SetRule("SafetyCarRoadMult", "0.25");
    SetRule("ClosePits", "1");
    SetRule("MinimumYellowLaps", "4");
    SetRule("RandomYellowLaps", "0");
    SetRule("LuckyDog", "2");
    SetRule("LuckyDogLapsLeft", "2");
    ASSERT_NO_FATAL_FAILURE(BeginRace(3, 7));
    ASSERT_TRUE(Reaches([] { return steward->GetLeaderProgress() > 1.5f; }, 3 * lapAtMost));
    VehicleSlot &lapped = InPlace(3), &stopped = InPlace(4);
    // Taking away a lap makes this car a lapped one without having to wait for it to be overtaken.
    // It is the candidate for the free pass.
    --lapped.scoring->laps;
    Pin(stopped);
    const auto reachesYellow = [&](int32_t state, double seconds) {
        return Reaches([=] { return steward->caution.state == state; }, seconds);
    };
    ASSERT_TRUE(reachesYellow(YellowState::pending, 1));
    Run(5);
    // The car may drive on after five seconds. The caution has begun by then and must run its
    // course all the same.
    beforeStep = {};
    EXPECT_TRUE(ShowsFrame("CAUTIONGLOWA", 1));
    EXPECT_EQ(steward->workers.GetWorkerFlagBefore(100), TrackFlag::yellow);

    ASSERT_TRUE(reachesYellow(YellowState::caution, lapAtMost));
    EXPECT_TRUE(safetyCar.deployed);
    EXPECT_FALSE(InPlace(1).pitState->CanPitNow());
    ASSERT_TRUE(reachesYellow(YellowState::pitsOpenToLeadLap, 2 * slowLapAtMost));
    EXPECT_TRUE(InPlace(1).pitState->CanPitNow());
    // The two distances may lie on either side of the line, so their difference is taken the
    // shorter way round.
    EXPECT_NEAR(field::ShorterWay(safetyCar.GetTrackDistance() - InPlace(1).vehicle->GetTrackDistance()), 40,
                40)
        << DescribeField();
    EXPECT_TRUE(trackOrder.IsLast(lapped)) << DescribeField();
    VehicleSlot& pitting = InPlace(2);
    pitting.aiDriver->RequestPit();
    ASSERT_TRUE(reachesYellow(YellowState::pitsOpen, slowLapAtMost));
    EXPECT_GT(field::ShorterWay(lapped.vehicle->GetTrackDistance() - safetyCar.GetTrackDistance()), 200)
        << "the lucky dog is on its way round\n"
        << DescribeField();
    ASSERT_TRUE(reachesYellow(YellowState::lastLap, 2 * slowLapAtMost));
    EXPECT_GT(pitting.scoring->place, 2) << DescribeField();
    ASSERT_TRUE(ReachesPhase(SessionPhase::green, slowLapAtMost));
    EXPECT_FALSE(safetyCar.deployed);
    EXPECT_GT(InPlace(1).scoring->lapDistance, 0.75 * field::LapLength());
    ASSERT_TRUE(reachesYellow(YellowState::none, 30));
    // The yellow came in the second lap, at a progress of about 1.5. That lap is completed first,
    // and the four laps of the caution follow.
    EXPECT_EQ(steward->GetLeaderLaps(), 2 + 4);
    ExpectNoPenalties();

    ASSERT_TRUE(Finishes(4 * lapAtMost));
    // The lucky dog may lose its lap again by a pit stop, and finish with one lap less.
    for (const VehicleSlot& slot : field::Slots())
        EXPECT_GE(slot.scoring->laps, &slot == &lapped ? 6 : 7) << DescribeField();
    // The name is copied, because it is needed after the session has been unloaded.
    const std::string name = lapped.GetDriverName();
    Unload();
    EXPECT_EQ(AskResults("//Score[starts-with(., 'Lucky')]/text()"),
              "Lucky dog \"" + name + "\" has free pass to lap the field");
}

TEST_F(Weekend, OnTheOvalTheExamplesOwnRulesAnswerAStoppedCar) {
    // This value leaves the kind of start to the rules of the track's example season.
    constexpr int32_t byRule = 3;
    constexpr double ovalLapAtMost = 60;  // s
    SelectTrack("Rookmoor");
    ASSERT_NO_FATAL_FAILURE(BeginRace(5, 13, byRule));
    ASSERT_TRUE(Reaches([] { return steward->GetLeaderProgress() > 1.3f; }, 4 * ovalLapAtMost));
    ASSERT_EQ(steward->caution.state, YellowState::none);
    VehicleSlot &dog = InPlace(4), &lapped = InPlace(5), &stopped = InPlace(6);
    // Both cars lose a lap so that they can be told apart later. The first of them gets the free
    // pass and returns to the first line, while the other stays lapped and heads the second.
    --dog.scoring->laps, --lapped.scoring->laps;
    Pin(stopped);
    const auto reachesYellow = [&](int32_t state, int laps) {
        return Reaches([=] { return steward->caution.state == state; }, laps * ovalLapAtMost);
    };
    ASSERT_TRUE(reachesYellow(YellowState::pending, 1));
    Run(3);
    beforeStep = {};
    ASSERT_TRUE(reachesYellow(YellowState::caution, 1));
    EXPECT_TRUE(safetyCar.deployed);
    EXPECT_FALSE(InPlace(1).pitState->CanPitNow());

    ASSERT_TRUE(reachesYellow(YellowState::lastLap, 4));
    EXPECT_TRUE(trackOrder.IsInFirstLine(dog)) << DescribeField();
    EXPECT_EQ(trackOrder.second.SlotAt(0), lapped.index) << DescribeField();
    ASSERT_TRUE(reachesYellow(YellowState::none, 2));
    ASSERT_TRUE(Finishes(8 * ovalLapAtMost));
    for (const VehicleSlot& slot : field::Slots())  // the lapped car may win its lap back
        EXPECT_GE(slot.scoring->laps, &slot == &lapped ? 12 : 13) << DescribeField();
    ExpectNoPenalties();
}

TEST_F(Weekend, AFieldThatHasNotSettledGoesRoundOnceMore) {
    SelectTrack("Rookmoor");
    ASSERT_NO_FATAL_FAILURE(BeginRace(3, 1, StartType::rolling));
    // Setting the last change to the present in every step makes the order look as if it had just
    // been altered, which holds the green back. Once the hold is over the field must go round
    // again, so ten seconds later it is still the formation lap. The extra round is not counted as
    // a lap of the race.
    beforeStep = [] { trackOrder.lastChange = field::Now(); };
    ASSERT_TRUE(Reaches([] { return steward->caution.holdGreen; }, slowLapAtMost));
    ASSERT_TRUE(Reaches([] { return !steward->caution.holdGreen; }, 20));
    beforeStep = {};
    Run(10);
    EXPECT_EQ(game->GetSessionPhase(), SessionPhase::formationLap);
    ASSERT_TRUE(ReachesPhase(SessionPhase::green, lapAtMost));
    ASSERT_TRUE(Finishes(lapAtMost));
    for (const VehicleSlot& slot : field::Slots()) EXPECT_EQ(slot.scoring->laps, 1) << DescribeField();
}

TEST_F(Weekend, ACautionEndsThoughEverybodyPitsAtTheRestart) {
    ASSERT_NO_FATAL_FAILURE(BeginRace(0, 9));
    Run(20);
    // An empty order stands for a field that has gone to the pits as a whole. The pending green
    // has no first car to wait for and must end the caution by itself.
    trackOrder.Clear();
    steward->ApplyYellowFlag(YellowState::greenPending, false);
    Run(0.2);
    EXPECT_EQ(steward->caution.state, YellowState::none);
}

struct Cautions : Weekend, testing::WithParamInterface<bool> {};

TEST_P(Cautions, AnAdministratorsYellowLastsItsLapsEachTimeWithOrWithoutASafetyCar) {
    // This key belongs to the root of the settings and not to the block of scoring rules, so
    // SetRule would put it in the wrong place.
    contentSettings.AddNode("SafetyCarAvailable", GetParam() ? "1" : "0", "test");
    SetRule("FreezeOrder", "1");
    ASSERT_NO_FATAL_FAILURE(BeginRace(1, 20));
    ASSERT_EQ(dynMan->IsSafetyCarInUse(), GetParam());
    // Before the green light the request must have no effect: neither the phase nor the stored
    // laps change.
    steward->ThrowYellow(9);
    EXPECT_EQ(game->GetSessionPhase(), SessionPhase::countdown);
    EXPECT_EQ(steward->caution.forcedLaps, 0) << "nor does it lengthen a later one";
    Run(40);
    // Two different lengths show that the second caution does not inherit the laps of the first.
    for (const int laps : {3, 2}) {
        const int32_t before = steward->GetLeaderLaps();
        steward->ThrowYellow(laps);
        ASSERT_TRUE(
            Reaches([] { return steward->caution.state == YellowState::none; }, (laps + 1) * slowLapAtMost));
        // The lap in which the yellow is thrown is completed before the count begins. Thrown after
        // one full lap and asked to last three, the caution ends with the leader on 1 + 1 + 3 = 5
        // laps.
        EXPECT_EQ(steward->GetLeaderLaps(), before + 1 + laps);
        Run(30);
    }
}
INSTANTIATE_TEST_SUITE_P(Weekend, Cautions, testing::Bool());

TEST_F(Weekend, TheSafetyCarLeadsAlsoACautionThatBeginsWhileItComesInFromAnother) {
    SelectTrack("Rookmoor");
    ASSERT_NO_FATAL_FAILURE(BeginRace(5, 20));
    Run(30);
    steward->ThrowYellow(2);
    ASSERT_TRUE(Reaches([] { return steward->caution.state == YellowState::none; }, 3 * slowLapAtMost));
    // Thrown the moment the first caution is over, while the safety car is still on its way in. It
    // has to turn to the leader again, and ten seconds after it has met him the first car must be
    // within 40 m.
    steward->ThrowYellow(2);
    ASSERT_TRUE(Reaches([] { return safetyCar.deployed && !safetyCar.waitingForLeader; }, lapAtMost));
    Run(10);
    EXPECT_NEAR(trackOrder.SlotAtIndex(0)->scoring->GetFollowDistance(), 20, 20) << DescribeField();
}

TEST_F(Weekend, ASafetyCarThatComesOutForTheLastLapOfACautionComesInAfterIt) {
    SelectTrack("Rookmoor");
    ASSERT_NO_FATAL_FAILURE(BeginRace(2, 20));
    Run(30);
    // So late in the lap the leader is past the pits, and the safety car cannot get in front of
    // him until the next time round. With a caution of two laps that leaves it the last one, after
    // which it still has to come in.
    const auto hasPassedPits = [] {
        return steward->GetLeader().scoring->lapDistance > 0.96f * field::LapLength();
    };
    ASSERT_TRUE(Reaches(hasPassedPits, lapAtMost));
    steward->ThrowYellow(2);
    EXPECT_TRUE(Reaches([] { return steward->caution.state == YellowState::none; }, slowLapAtMost))
        << DescribeField();
}

TEST_F(Weekend, ARaceMayEndUnderCaution) {
    ASSERT_NO_FATAL_FAILURE(BeginRace(1, 2));
    Run(40);
    steward->ThrowYellow(2);
    ASSERT_TRUE(Finishes(3 * slowLapAtMost));
    // Another slow lap goes by after the finish, in which the end of the caution must not turn the
    // light back to green.
    Run(slowLapAtMost);
    EXPECT_EQ(game->GetSessionPhase(), SessionPhase::over);
}

TEST_F(Weekend, PitsAreHandedOutAnewByTheGridWhereTheSeasonSaysSo) {
    contentSettings.AddNode("PitOrderByQualifying", "yes", "test");
    ASSERT_NO_FATAL_FAILURE(BeginRace(7, 1));
    ExpectApart();
    ExpectOnGrid();
    for (const VehicleSlot& slot : field::Slots())
        EXPECT_FALSE(FindTrackObject(FormatText("PDOOR%02d", slot.pit))->IsVisible());
}

TEST_F(Weekend, AbsurdRulesAndTalentsStillMakeASessionThatEndsInOrder) {
    // The number lies outside the range of 32 bits and is negative as well, so it tries both the
    // reading and the limits of each rule.
    for (const char* key :
         {"FormationSpeedKPH", "RacePitKPH", "RaceTime", "MinimumYellowLaps", "RandomYellowLaps",
          "PitsClosedLaps", "BlueFlags", "ParcFerme", "GarageDepth", "LuckyDogLapsLeft"})
        SetRule(key, "-99999999999");
    std::string talents = "WREN\n{\ndefault\n{\n";
    // The values alternate between 5000 and -5000, beginning with 5000. Composure is the fourth
    // key and thus negative, which the trace has to report.
    for (int i = 0;
         const char* key : {"Speed", "Aggression", "StartSkill", "Composure", "Reputation", "Crash",
                            "CorneringCaution", "WetSpeed", "MinRacingSkill", "StepDistance"})
        talents += FormatText("%s = %d\n", key, i++ % 2 ? -5000 : 5000);
    talentTree.Clear();
    talentTree.ReadText(talents + "}\n}\n", "absurd.rcd");
    ASSERT_NO_FATAL_FAILURE(BeginRace(3, 2));
    EXPECT_THAT(ReadTrace(), testing::HasSubstr("Composure of \"default\" is below 0"));
    Run(30);
    steward->ThrowYellow(0);
    ASSERT_TRUE(Finishes(4 * slowLapAtMost));
    Unload();
    // Four cars must have the places 1 to 4, whose sum is 10. A missing or doubled place would
    // change it.
    EXPECT_EQ(AskNumber("sum(//Race/Driver/Position)"), 4 * 5 / 2);
}

TEST_F(Weekend, TheRestartKeyAsksForTheRaceAnewOnceItRuns) {
    ASSERT_NO_FATAL_FAILURE(BeginRace(1, 1));
    for (const int32_t phase : {SessionPhase::countdown, SessionPhase::green}) {
        // During the countdown the key is to be ignored, so RunUntil runs into its time-out and
        // returns false. After the green light the request for a restart must come within half a
        // second. Green is the last round, because the race is then due to start over.
        ASSERT_TRUE(ReachesPhase(phase, 20));
        TapControl(CC_RestartRace);
        EXPECT_EQ(RunUntil([] { return game->GetState() == GameState::Restart; }, 0.5), IsSessionUnderway());
    }
}

TEST_F(Weekend, AFullFieldFindsRoomInThePits) {
    ASSERT_NO_FATAL_FAILURE(BeginRace(103, 1));
    ExpectApart();
    for (const VehicleSlot& slot : field::Slots()) EXPECT_GE(slot.garageSpot, 0);
}

// --- tracks that lack something -------------------------------------------------------------------
TEST_F(Weekend, WhoFindsNoGarageStillHasAStallThatIsThere) {
    ASSERT_NO_FATAL_FAILURE(BeginRace(24, 1));
    constexpr size_t stalls = 5;
    std::fill(aiDatabase->pits.begin() + stalls, aiDatabase->pits.end(), LocationEntry());
    // The garages lie in rows of pitspots entries, so the remainder is the stall to which a garage
    // belongs. Clearing the same stalls in both lists leaves 25 cars to share five, and
    // ReassignPits has to hand them out again after the change.
    for (size_t i = 0; i < aiDatabase->garages.size(); ++i)
        if (i % size_t(aiDatabase->pitspots) >= stalls) aiDatabase->garages[i] = {};
    steward->pitBoxes.ReassignPits();
    // The cast turns a negative pit into a huge number, so a car without any stall fails here as
    // well.
    for (const VehicleSlot& slot : field::Slots()) EXPECT_LT(size_t(slot.pit), stalls) << slot.index;
}

TEST_F(Weekend, AGridWithTooFewPlacesGoesOnRoundTheBend) {
    SelectTrack("Rookmoor");
    ASSERT_TRUE(Load()) << ReadTrace();
    constexpr size_t given = 20;
    // The full grid is kept as the measure. The single car is then given each of the missing
    // places in turn, and the position worked out for it must lie within 2 m of the one removed,
    // also where the track bends.
    const std::vector<LocationEntry> whole = aiDatabase->grid;
    std::fill(aiDatabase->grid.begin() + given, aiDatabase->grid.end(), LocationEntry());
    for (size_t place = given; place < whole.size(); ++place) {
        Slot().gridNumber = int(place) + 1;
        EXPECT_LT((Slot().GetGridLocation().position - whole[place].position).Length(), 2) << place;
    }
}

// One way to damage a file of the track by replacing a pattern. racesOn tells whether a car can
// still complete the race, and with that how long the test waits and what it asks of the leader.
struct Lack {
    const char* name;
    const char* file;
    const char *pattern, *replacement;
    bool racesOn;
};
// The printed name also becomes part of the name of the test, so it may hold only letters, digits
// and underscores.
void PrintTo(const Lack& lack, std::ostream* out) { *out << lack.name; }

struct Lacking : testing::TestWithParam<Lack> {};

TEST_P(Lacking, TheSessionStillRunsAndEndsInOrder) {
    const Lack& lack = GetParam();
    // The session is built inside the test and not inherited, because the track file has to be
    // changed before the game reads it.
    Session session(1, [&](StartFolder&) {
        const std::string path = MakePath(Folder::locations, std::string("Larkfield\\") + lack.file);
        const std::string text = *ReadTextFile(path),
                          changed = std::regex_replace(text, std::regex(lack.pattern), lack.replacement);
        // A pattern that no longer matches would leave the track whole and the test without a
        // point. As sizes are compared, a replacement has to change the length of the text.
        ASSERT_NE(changed.size(), text.size());
        ASSERT_TRUE(WriteBinaryFile(path, changed));
    });
    session.SetUpRace(7, 1);
    playerFile->Current().flagRules.SetClamped(FlagRules::fullCourseYellows);
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    session.HandPlayerToAI();
    ExpectApart();
    for (VehicleSlot& slot : field::Slots()) {
        const Vec3 garage = slot.GetGarageLocation().position;
        const Waypoint* const at = aiDatabase->ScanNearestWaypoint(garage, Waypoint::mainPath);
        // Without a path there is no nearest waypoint and nothing to measure. Otherwise the garage
        // has to lie beyond the edge of the road.
        EXPECT_TRUE(!at || DistanceOffRoad(*at, LateralPositionAt(*at, garage)) > 0) << slot.index;
    }
    session.RunUntil([] { return game->GetSessionPhase() == SessionPhase::over; },
                     lack.racesOn ? lapAtMost : 20);
    // The phases are compared by their numbers, so a race that is already over passes too. Where
    // racesOn is false, this and the sum of the places are the only demands on how the session
    // went.
    EXPECT_GE(game->GetSessionPhase(), SessionPhase::green);
    if (lack.racesOn) {
        EXPECT_EQ(steward->GetLeaderLaps(), 1) << DescribeField();
    }
    session.Unload();
    EXPECT_EQ(AskNumber("sum(//Race/Driver/Position)"), 8 * 9 / 2);
}

// A replacement with $1 keeps the captured beginning of the match. In the first row the names of
// the fittings are changed so that they are no longer found, and the lines that include other
// files lose their meaning. The row for the stalls strips the indices 2 to 59 of their positions
// but keeps 0 and 1. In the last row .+ empties each line, since the dot does not match a line
// break.
const Lack lacks[] = {
    {"Fittings", "Larkfield.scn", "INCLUDEFILE.*|(INSTANCE=)(START|PITLIGHT|PITGLOW|XPIT)", "$1OLD", true},
    {"TimingLines", "Larkfield.scn", "INSTANCE=X", "INSTANCE=OLD", false},
    {"Pits", "Larkfield.aiw", "(PitPos|PitOri|GarPos|GarOri)=.*", "", true},
    {"Stalls", "Larkfield.aiw", "(TeamIndex=([2-9]|[1-5][0-9]))(\r?\n(Pit|Gar)(Pos|Ori)=.*)+", "$1", true},
    {"Grid", "Larkfield.aiw", "\n(Pos|Ori)=.*", "", true},
    {"ClosedPath", "Larkfield.aiw", "trackstate=.*", "trackstate=0", false},
    {"Path", "Larkfield.aiw", ".+", "", false},
};
INSTANTIATE_TEST_SUITE_P(Weekend, Lacking, testing::ValuesIn(lacks), testing::PrintToStringParamName());

}  // namespace
