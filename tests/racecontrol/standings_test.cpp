// The standings, the running order and the grid.
#include "multiplayer/departeddriver.h"
#include "paperfield.h"

namespace {

using testing::ElementsAre;

// Reads one field of each entry through a pointer to member, the slot unless another is named, and
// widens it to int so that a whole line can be compared at once.
std::vector<int> Of(const OrderLine& line, int16_t OrderLine::Entry::*value = &OrderLine::Entry::slot) {
    std::vector<int> values;
    for (const OrderLine::Entry& entry : line.entries) values.push_back(entry.*value);
    return values;
}

// --- standings ------------------------------------------------------------------------------------
using StandingsTest = PaperField;

// Places() lists the place of each slot, in the order of the slots. Cars 4 and 3 go by their laps
// of 61 and 62 s, and car 2 follows without a time. The faster laps of the disqualified car 0 and
// the absent car 1 do not help them. The chain of neighbours ends at car 0, although car 1 still
// gets place 5.
TEST_F(StandingsTest, PracticeGoesByTheBestLap) {
    Enter(5, SessionNumber::practice);
    Score(0).bestLap = 50, Score(0).finishStatus = disqualifiedVehicle;
    Score(1).bestLap = 40, Slot(1).inSession = false;
    Score(3).bestLap = 62, Score(4).bestLap = 61;
    // This is asked before any step has run, so it cannot rest on places that a step has stored.
    EXPECT_EQ(steward->GetPlaceOf(Slot(4)), 1);
    Run(0.01);
    EXPECT_THAT(Places(), ElementsAre(4, 5, 3, 2, 1));
    EXPECT_EQ(Score(3).ahead, &Slot(4));
    EXPECT_EQ(Score(0).behind, nullptr);
}

// Equal laps are split by the finishing time among those who have finished, so 600 s beats 605 s.
// The others go by laps and distance, which keeps the retired car at 800 m ahead of the running
// one at 400 m. Car 0 stands at 990 m but has not crossed the line for the first time, so it ranks
// behind the car at 5 m. Disqualification puts even 11 laps last.
TEST_F(StandingsTest, ARaceGoesByDistanceAndTheChequeredFlag) {
    const struct {
        int32_t laps, status, sector;
        float distance, finishTime;
        int32_t timing = lapTimed;
    } cars[] = {{0, runningVehicle, 2, 990, 0, lapNotTimed},  // still on the grid
                {0, runningVehicle, 0, 5, 0},
                {9, finishedVehicle, 0, 300, 601},  // lapped
                {9, runningVehicle, 1, 400, 0},
                {9, retiredVehicle, 2, 800, 0},
                {10, finishedVehicle, 0, 90, 605},
                {10, finishedVehicle, 0, 10, 600},
                {11, disqualifiedVehicle, 0, 0, 0}};
    Enter(8);
    game->SetSessionPhase(SessionPhase::over);
    for (int i = 0; const auto& car : cars) {
        VehicleScoring& score = Score(i++);
        score.laps = car.laps, score.finishStatus = car.status, score.sector = car.sector;
        score.lapDistance = car.distance, score.finishTime = car.finishTime, score.lapTiming = car.timing;
    }
    Run(0.01);
    EXPECT_THAT(Places(), ElementsAre(7, 6, 5, 4, 3, 2, 1, 8));
    // Nine laps and 400 m of a lap of 1000 m.
    EXPECT_FLOAT_EQ(Score(3).lapProgress, 9.4f);
    // The winner's vehicle is gone, and once the slot map is rebuilt the next car answers for the
    // first place. GetSlotInPlace counts places from 0.
    Slot(6).vehicle->controlMode = unloadedVehicle;
    dynMan->BuildSlotMap();
    EXPECT_EQ(steward->GetSlotInPlace(0), 5);
}

// Car 0 keeps standing at 950 m, beyond the pit exit at 100 m, as a car on the grid does. As soon
// as car 1 has a lap to its name the opening gets its time, without car 0 having moved.
TEST_F(StandingsTest, ThePitExitDoesNotWaitForSomebodyWhoNeverLeavesTheGrid) {
    Enter(2);
    game->SetSessionPhase(SessionPhase::green);
    steward->lights.pitExitDistance = 100;
    for (VehicleSlot& slot : field::Slots()) slot.scoring->lapDistance = 950;
    Score(1).lapTiming = lapTimed;
    for (const int laps : {0, 1}) {
        Score(1).laps = laps;
        Run(1);
        EXPECT_EQ(steward->times.pitExitOpening == neverTime, laps == 0);
    }
}

TEST_F(StandingsTest, AClientTakesPlacesAndTheLeadersTimesFromTheScoreBoard) {
    Enter(3, SessionNumber::practice);
    Score(2).bestLap = 83.5f, Slot(0).inSession = false;
    steward->UpdateStep();
    GameEvent board = Posted(EventCategory::system, SystemEvent::ScoreBoard).at(0);
    EXPECT_THAT(Bytes(board), ElementsAre(2, 0xFF, 0xFC, 0x18, 0xFF, 0xFC, 0x18, 0x01, 0x46, 0x2C, 2, 1, 0));

    // The server's values are spoilt on purpose, so that the checks can be met by the board alone.
    // Bytes from 10 on name the slots in the order of their places; the impossible one in second
    // place is passed over, and the rest of the board still counts.
    game->SetSessionMode(Game::sessionModeClient);
    Score(2).bestLap = -1, Slot(0).inSession = true;
    board.Put<uint8_t>(11, 200);  // no such slot
    DispatchEvent(board);
    EXPECT_EQ(Score(2).place, 1);
    EXPECT_EQ(Score(2).bestLap, 83.5f);
    EXPECT_FALSE(Slot(0).inSession);

    Score(2).bestLap = -1;
    board.Put<uint8_t>(10, 50);  // a leader whose vehicle is yet to be loaded
    DispatchEvent(board);
    for (int slot = 0; slot < 3; ++slot) EXPECT_EQ(Score(slot).bestLap, -1) << slot;
}

TEST_F(StandingsTest, WhoRetiresElsewhereTellsWhatHasStoppedHim) {
    Enter(2);
    const struct {
        int32_t mode, reason;
        float sent, distance;
    } cases[] = {{remoteVehicle, RetirementReason::fuel, 250, 250},
                 {aiKinematic, RetirementReason::accident, 3e38f, lap}};
    // For a remote vehicle the reason comes from the event. One driven here keeps the reason it
    // already had, which is why each round sets it to accident first. The status is reset as well,
    // because both rounds use the same slot. A distance of 3e38 is cut to the lap length.
    for (const auto& [mode, reason, sent, distance] : cases) {
        Slot(1).vehicle->controlMode = mode;
        Score(1).finishStatus = runningVehicle;
        Score(1).retirementReason = RetirementReason::accident;
        GameEvent event;
        event.Init(Delivery::reliable, EventCategory::system, 0, SystemEvent::DNF, 5, 1);
        event.Put(0, uint8_t(RetirementReason::fuel));
        event.Put(1, sent);
        DispatchEvent(event);
        // The distance is checked after this update, so that it has to survive the usual
        // measuring.
        steward->UpdateLapProgress(Slot(1));
        EXPECT_EQ(Score(1).finishStatus, retiredVehicle);
        EXPECT_EQ(Score(1).retirementReason, reason) << mode;
        EXPECT_EQ(Score(1).lapDistance, distance) << mode;
    }
}

// The leader is a quarter of a lap ahead of the player and gets a level of 153 / 255 = 0.6. The
// player himself stays at one half: 0.5 * 255 = 127.5 is rounded to 128.
TEST_F(StandingsTest, SpeedCompensationHoldsTheLeaderBackAroundThePlayer) {
    playerFile->Current().speedCompensation.SetClamped(2);
    playerFile->speedCompensationRange.current = 0.5f;
    Enter(2);
    dynMan->SetPlayerSlot(&Slot(1));
    game->SetSessionPhase(SessionPhase::green);
    Score(0).laps = Score(1).laps = 1, Score(0).lapDistance = lap / 4;
    Run(1.3);
    EXPECT_THAT(OfEach([](VehicleSlot& slot) { return std::lround(slot.vehicle->assistLevel * 255); }),
                ElementsAre(153, 128));
}

// --- running order --------------------------------------------------------------------------------
struct RunningOrder : PaperField {
    // The cars join in the order of their slots with crossings 10 s apart. That is far more than
    // the second within which a later request can be put before an earlier one, so the distances
    // do not change the line.
    void LineUp(std::initializer_list<float> distances) {
        Enter(int(distances.size()));
        trackOrder.Clear();
        for (int i = 0; const float distance : distances) Score(i++).lapDistance = distance;
        for (VehicleSlot& slot : field::Slots()) trackOrder.Add(slot, float(10 * slot.index));
    }
};

TEST_F(RunningOrder, RequestsThatOvertakeEachOtherEndInTheOrderOfCrossing) {
    Enter(3);
    trackOrder.Add(Slot(0), 10.4f);
    trackOrder.Add(Slot(1), 10);
    // A car is put before another one that has crossed the line less than a second later. This one has
    // crossed it two seconds earlier, and joins at the end.
    trackOrder.Add(Slot(2), 8);
    // Car 1 is in the line already, and asking again with a later time does not move it.
    trackOrder.Add(Slot(1), 12);
    EXPECT_THAT(Of(trackOrder.first), ElementsAre(1, 0, 2));
    trackOrder.MoveToBack(Slot(1));
    EXPECT_TRUE(trackOrder.IsLast(Slot(1)));
}

// In the first field car 1 lies 400 m behind car 0, so car 2 at 450 m follows car 0 instead of the
// car before it in the line. In the second, car 1 has run 100 m ahead of car 0, and car 2 again
// looks past it.
TEST_F(RunningOrder, NobodyFollowsAVehicleThatHasDroppedBackOrRunAway) {
    LineUp({500, 100, 450, 430});
    EXPECT_THAT(Of(trackOrder.first, &OrderLine::Entry::followed), ElementsAre(OrderLine::none, 0, 0, 2));
    LineUp({500, 600, 480});
    EXPECT_EQ(trackOrder.GetFollowedSlot(Slot(2)), &Slot(0));
}

// Five laps of eight leave three to go, so a split that asks for four is refused and one that asks
// for three is made. Cars 1 and 4 have no lap and go to the second line. The penalty then sends
// car 1 to the end of the first, which leaves car 4 heading the second, beside car 0.
TEST_F(RunningOrder, ARestartSplitsOffTheLappedAndSendsThePenalisedToTheLongestLine) {
    LineUp({500, 490, 480, 470, 460});
    for (const int i : {0, 2, 3}) Score(i).laps = 5;
    steward->lapLimit = 8;
    EXPECT_FALSE(trackOrder.SplitLapped(4));
    EXPECT_TRUE(trackOrder.SplitLapped(3));
    Score(1).penalties.Add({.kind = longestLinePenalty}, false);
    trackOrder.RebuildForRestart();
    EXPECT_THAT(Of(trackOrder.first), ElementsAre(0, 2, 3, 1));
    EXPECT_EQ(trackOrder.GetAlongside(Slot(4)), &Slot(0));

    trackOrder.Broadcast();
    GameEvent order = Posted(EventCategory::system, SystemEvent::TrackOrder).at(0);
    EXPECT_THAT(Bytes(order), ElementsAre(4, 0, 2, 0, 3, 2, 1, 3, 4));
    trackOrder.Clear();
    trackOrder.ApplyBroadcast(order);
    order.Put<uint8_t>(0, 100);  // more cars than the event names
    // This event claims more than it holds and must leave the order of the first one in place, as
    // the checks below show.
    trackOrder.ApplyBroadcast(order);
    EXPECT_EQ(trackOrder.GetFollowedSlot(Slot(1)), &Slot(3));
    EXPECT_THAT(Of(trackOrder.second), ElementsAre(4));
}

TEST_F(RunningOrder, AFrozenOrderUndoesPassesAndLapsButNotACrash) {
    Enter(3);
    FrozenOrder& frozen = steward->caution.frozenOrder;
    for (const FrozenOrder::Entry entry : {FrozenOrder::Entry{0, 5600}, {1, 5500}, {2, 5400}})
        frozen.entries.push_back(entry);
    Score(0).laps = 6, Score(1).laps = Score(2).laps = 5;
    Score(1).lapDistance = 520, Score(2).lapDistance = 700;
    // Dropping car 1 back puts it behind car 2 and also lowers its frozen distance below the 5400
    // m of that car, so that the entries stay sorted by distance.
    frozen.DropBack(Slot(1));
    EXPECT_EQ(frozen.Find(1), 2);
    EXPECT_LT(frozen.entries[2].distance, 5400);

    Score(2).laps = 6;  // car 2 has lapped car 1, which stands
    // The cars cross the line as 1, 2, 0, ten seconds apart, and still end up in the frozen order
    // 0, 2, 1. Car 1 keeps the loss of its lap, hence cautionLaps of -1.
    for (const int i : {1, 2, 0}) trackOrder.Add(Slot(i), float(10 * trackOrder.first.Count()));
    eventQueues->Process(eventQueues->stepB);
    EXPECT_THAT(Of(trackOrder.first), ElementsAre(0, 2, 1));
    EXPECT_EQ(Score(1).cautionLaps, -1);
}

// Car 0 was frozen in front but does not cross the line again, so car 1 has to serve as the
// measure. At the freeze car 2 was 5500 - 4400 = 1100 m behind it, one full lap, and 6 laps
// against 5 are still one lap. Neither car is therefore owed a correction.
TEST_F(RunningOrder, AFrozenOrderIsNotMeasuredByALeaderWhoHasCrashed) {
    Enter(3);
    FrozenOrder& frozen = steward->caution.frozenOrder;
    for (const FrozenOrder::Entry entry : {FrozenOrder::Entry{0, 5600}, {1, 5500}, {2, 4400}})
        frozen.entries.push_back(entry);
    Score(0).laps = 5, Score(1).laps = 6, Score(2).laps = 5;
    for (const int i : {1, 2}) trackOrder.Add(Slot(i), float(10 * i));
    EXPECT_THAT(Of(trackOrder.first), ElementsAre(1, 2));
    EXPECT_EQ(Score(1).cautionLaps, 0);
    EXPECT_EQ(Score(2).cautionLaps, 0);
}

// --- the grid -------------------------------------------------------------------------------------
struct Grid : PaperField {
    // The map sorts by grid number and holds one car for each. Two cars with the same number would
    // shorten the list, which is what the checks of its size detect.
    static std::vector<int> Starters() {  // in the order of the grid
        std::map<int, int> places;
        for (const VehicleSlot& slot : field::Slots())
            if (slot.inSession) places[slot.gridNumber] = slot.index;
        const auto slots = std::views::values(places);
        return {slots.begin(), slots.end()};
    }
};

// Practice ranks the cars 4, 3, 2, 1, 0, and every second one goes to the first group: 4, 2, 0,
// then 3 and 1. Each call for a new session takes over the laps of the one before, so they have to
// be written in between. Cars 2 and 4 end without a valid time, and 66 s in practice beat 68 s.
TEST_F(Grid, QualifyingRunsInGroupsAndMissingTimesStartLast) {
    playerFile->Current().numQualSessions.SetClamped(2);
    Enter(5, SessionNumber::practice);
    for (int i = 0; i < 5; ++i) Score(i).bestLap = 70 - float(i);
    game->SetRaceGridPlaces(SessionNumber::qualifying);
    EXPECT_THAT(Starters(), ElementsAre(0, 2, 4));
    Score(0).bestLap = 61, Score(2).bestLap = -1, Score(4).finishStatus = disqualifiedVehicle;
    game->SetRaceGridPlaces(SessionNumber::qualifying + 1);
    EXPECT_THAT(Starters(), ElementsAre(1, 3));
    Score(1).bestLap = 62, Score(3).bestLap = 60;
    game->SetRaceGridPlaces(SessionNumber::warmup);
    EXPECT_THAT(Starters(), ElementsAre(3, 0, 1, 4, 2));  // practice decides about the last two
    steward->DropToBackOfGrid(0);
    EXPECT_THAT(Starters(), ElementsAre(3, 1, 4, 2, 0));
}

TEST_F(Grid, ARestartedWeekendOwesNothingToTheFirstAttempt) {
    playerFile->Current().numQualSessions.SetClamped(2);
    Enter(4, SessionNumber::practice);
    for (int i = 0; i < 4; ++i) Score(i).bestLap = 60 + float(i);
    game->SetRaceGridPlaces(SessionNumber::qualifying);
    EXPECT_THAT(Starters(), ElementsAre(0, 2));
    Score(0).qualifyingCompounds.fill(1);
    game->SetRaceGridPlaces(SessionNumber::practice);
    EXPECT_EQ(Score(0).qualifyingCompounds[0], VehicleScoring::noCompound);
    // Now the ranking is 1, 0, 2, 3, whose first group is 1 and 2. Had the laps of the first
    // attempt counted, it would again be 0 and 2.
    for (const int i : {0, 1}) Score(i).bestLap = 71 - float(i);
    for (const int i : {2, 3}) Score(i).bestLap = 80 + float(i);
    game->SetRaceGridPlaces(SessionNumber::qualifying);
    EXPECT_THAT(Starters(), ElementsAre(1, 2));
}

TEST_F(Grid, WithoutQualifyingThePlayerStartsFromTheChosenPlace) {
    Enter(12, SessionNumber::warmup);
    dynMan->SetPlayerSlot(&Slot(0));
    for (const int place : {1, 2, 7, 12, 50}) {
        playerFile->startingPos.SetClamped(place);
        steward->BuildStartingGrid();
        // A place beyond the field, such as 50, becomes the last of the 12.
        EXPECT_EQ(Slot(0).gridNumber, std::min(place, 12));
        EXPECT_EQ(Starters().size(), 12u);
    }
}

// The chosen first place has no effect here. Twenty draws among twelve cars give about ten
// different places on average, so asking for more than five leaves ample room for chance. The pole
// sitters are counted too, since moving the player alone would not be a draw.
TEST_F(Grid, ASeasonWithoutQualifyingDrawsEachRacesGrid) {
    playerFile->SetGameMode(championshipMode);
    playerFile->startingPos.SetClamped(1);
    Enter(12, SessionNumber::warmup);
    dynMan->SetPlayerSlot(&Slot(0));
    std::set<int> playersPlaces, poleSitters;
    for (int race = 0; race < 20; ++race) {
        steward->BuildStartingGrid();
        playersPlaces.insert(Slot(0).gridNumber), poleSitters.insert(Starters().front());
    }
    EXPECT_GT(playersPlaces.size(), 5u);
    EXPECT_GT(poleSitters.size(), 5u);
}

TEST_F(Grid, ASeasonWithoutQualifyingGoesByThePractice) {
    playerFile->SetGameMode(championshipMode);
    Enter(4, SessionNumber::practice);
    for (const int i : {1, 2, 3}) Score(i).bestLap = 70 - float(i);
    game->SetRaceGridPlaces(SessionNumber::warmup);
    steward->BuildStartingGrid();
    EXPECT_THAT(Starters(), ElementsAre(3, 2, 1, 0));
}

TEST_F(Grid, WithoutQualifyingTheChosenPlaceAlsoCountsInTheFirstOfTwoRaces) {
    playerFile->Current().numRaceSessions.SetClamped(2);
    playerFile->startingPos.SetClamped(7);
    Enter(12, SessionNumber::practice);
    dynMan->SetPlayerSlot(&Slot(0));
    // This early call must not use up the player's choice, which still has to hold after the
    // warm-up.
    steward->BuildStartingGrid(Steward::byQualifyingTimes);  // as the game does when it loads the field
    game->SetRaceGridPlaces(SessionNumber::warmup);
    game->SetRaceGridPlaces(SessionNumber::race);
    EXPECT_EQ(Slot(0).gridNumber, 7);
}

TEST_F(Grid, IsTheOrderOfARaceThatStillWaitsForThePlayer) {
    Enter(3);
    for (int i = 0; i < 3; ++i) Score(i).place = 3 - i;  // as the laps of the warm-up have ranked them
    steward->Restart();
    EXPECT_THAT(Places(), ElementsAre(1, 2, 3));
}

// The times rank the departed driver, at 67.5 s, between cars 7 and 8. Dealing alternately gives
// the first heat 0, 2, 4, 6 and him, and the second 1, 3, 5, 7, 8. Half of each heat goes on,
// rounded up: 6 and 4, then 8, 7 and 5. The final lines them up by place, with the faster second
// heat first: 8, 6, 7, 4, 5.
TEST_F(Grid, HeatsAreDealtOutAndTheirBestMeetInTheFinal) {
    playerFile->Current().numRaceSessions.SetClamped(3);
    SetRules("FinalRaceSingle = 0.5\n");
    Enter(9, SessionNumber::warmup);
    for (int i = 0; i < 9; ++i) Score(i).weekend.qualifyingBests[0] = 60 + float(i);
    // A driver who has left still takes up his place in the first heat.
    departedDrivers.emplace_back().weekend.qualifyingBests[0] = 67.5f;
    const auto race = [](float winningTime) {  // finishes in the reverse order of the grid
        const std::vector<int> starters = Starters();
        for (int place = 0; const int i : std::views::reverse(starters))
            Score(i).place = ++place, Score(i).finishTime = winningTime + float(place);
        return starters;
    };
    Score(0).weekend.racePlaces[1] = 1;  // left over from a weekend that was restarted
    game->SetRaceGridPlaces(SessionNumber::race);
    EXPECT_THAT(race(600), ElementsAre(0, 2, 4, 6));
    game->SetRaceGridPlaces(SessionNumber::race + 1);
    EXPECT_THAT(race(590), ElementsAre(1, 3, 5, 7, 8));
    game->SetRaceGridPlaces(SessionNumber::race + 2);
    EXPECT_THAT(Starters(), ElementsAre(8, 6, 7, 4, 5));
    // The list is global and would otherwise reach the tests that follow.
    departedDrivers.clear();
}

TEST_F(Grid, NobodyOfAFullFieldIsLostBetweenHeatsAndFinal) {
    playerFile->Current().numRaceSessions.SetClamped(4);
    // With a share of 1 everybody goes on. The slowest heat comes last among equal places, so a
    // final that is counted too small would lose its last car.
    SetRules("FinalRaceSingle = 1\n");
    Enter(VehicleSlot::fieldCount, SessionNumber::warmup);
    for (const int heat : {0, 1, 2}) {
        game->SetRaceGridPlaces(SessionNumber::race + heat);
        for (int place = 0; const int i : Starters())  // the first and largest heat is the slowest
            Score(i).place = ++place, Score(i).finishTime = float(600 - 10 * heat + place);
    }
    game->SetRaceGridPlaces(SessionNumber::race + 3);
    EXPECT_EQ(Starters().size(), size_t(VehicleSlot::fieldCount));
}

}  // namespace
