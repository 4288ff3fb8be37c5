// AI drivers race each other on the example track, watched as a steward would.
#include <gtest/gtest.h>

#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "game/slipstream.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/netvehicles.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"
#include "support/session.h"
#include "vehicle/vehicle.h"

namespace {

class Race : public Session {
  public:
    Race(uint32_t seed, int cars, int laps, std::string_view track = "Larkfield") : Session(seed) {
        SelectTrack(track);
        SetUpRace(cars - 1, laps);
        playerFile->Current().flagRules.SetClamped(FlagRules::penalties);
        stepsPerFrame = 80;
        if (!Load()) throw std::runtime_error(ReadTrace());
        HandPlayerToAI();
        for (int i = 0; i < cars; ++i) field.push_back(&Slot(i));
    }

    bool RunUntil(const std::function<bool()>& done, double seconds) {
        beforeStep = [this] {
            if (game->GetStepCounter() % 8 == 0)
                std::ranges::for_each(field, [this](auto* slot) { Watch(*slot); });
        };
        return Session::RunUntil(done, seconds);
    }
    bool RunToFlag() {
        return RunUntil([] { return steward->AllVehiclesFinished(); }, 60 + 80.0 * steward->lapLimit);
    }

    std::vector<VehicleSlot*> field;
    float hardestKnock = 0;      // m/s
    float farthestOffRoad = 0;   // m
    float fastestInPitLane = 0;  // m/s
    int recoveries = 0;          // steps in which somebody was spinning or stuck

  private:
    void Watch(const VehicleSlot& slot) {
        const AIDriver& driver = *slot.aiDriver;
        hardestKnock = std::max(hardestKnock, slot.vehicle->lastImpact.impulse.Length() / slot.vehicle->mass);
        if (driver.GetState() == DriverState::racing)
            farthestOffRoad = std::max(farthestOffRoad,
                                       DistanceOffRoad(*driver.route.Behind(), driver.place.lateralPosition));
        if (driver.GetState() == DriverState::pitLaneDriving)
            fastestInPitLane = std::max(fastestInPitLane, driver.place.currentSpeed);
        recoveries += driver.recovery.recoveryMode != RecoveryMode::driving;
    }
};

struct FullField : testing::TestWithParam<uint32_t> {};

TEST_P(FullField, GetsThroughTheFirstLapWithoutAPileUp) {
    Race race(GetParam(), 20, 1);
    ASSERT_TRUE(race.RunToFlag());
    for (const VehicleSlot* slot : race.field) {
        EXPECT_EQ(slot->scoring->finishStatus, finishedVehicle) << slot->index;
        EXPECT_LT(slot->scoring->finishTime, 1.5 * slot->aiDriver->estimates.predictedLapTime) << slot->index;
        EXPECT_EQ(slot->vehicle->damageState, Vehicle::undamaged) << slot->index;
    }
    EXPECT_LT(race.hardestKnock, 3);
    EXPECT_LT(race.farthestOffRoad, 3);
}
INSTANTIATE_TEST_SUITE_P(Seeds, FullField, testing::Values(1, 2, 3));

TEST(Racing, FasterDriversComeForwardFromAReversedGrid) {
    Race race(1, 6, 4);
    playerFile->aiLimiter.SetClamped(0);
    for (int place = 0; VehicleSlot * slot : race.field) {
        AIDriver& driver = *slot->aiDriver;
        driver.pace.speedScale = driver.talent.speedCeiling = place < 3 ? 0.9f : 1;
        if (place < 3) slot->vehicle->ScalePerformance(0.85f);  // between equal cars a pass needs luck
        slot->gridNumber = ++place;
        slot->ResetToStart();
    }
    ASSERT_TRUE(race.RunToFlag());
    int gained = 0;
    for (const VehicleSlot* slot : std::span(race.field).last(3))
        gained += slot->gridNumber - slot->scoring->place;
    EXPECT_GE(gained, 5) << "places";

    for (const VehicleSlot* slot : race.field) EXPECT_EQ(slot->scoring->finishStatus, finishedVehicle);
}

TEST(Racing, OnAnOvalTheFieldUsesBothLanes) {
    Race race(1, 12, 4, "Rookmoor");
    const auto isOn = [&](int line) {
        return std::ranges::any_of(
            race.field, [line](const VehicleSlot* slot) { return slot->aiDriver->line.currentLine == line; });
    };
    EXPECT_TRUE(race.RunUntil(
        [&] { return race.Slot().scoring->laps == 1 && isOn(LineId::left) && isOn(LineId::right); }, 70));
    ASSERT_TRUE(race.RunToFlag());
    for (const VehicleSlot* slot : race.field) {
        EXPECT_EQ(slot->scoring->finishStatus, finishedVehicle) << slot->index;
        EXPECT_LT(slot->scoring->bestLap, 1.2 * slot->aiDriver->estimates.predictedLapTime) << slot->index;
    }
}

TEST(Racing, ACarThatStandsOnTheGridIsDrivenRound) {
    Race race(2, 4, 2);
    VehicleSlot& stalled = **std::ranges::min_element(race.field, {}, &VehicleSlot::gridNumber);
    stalled.vehicle->StopEngine();
    const auto isAway = [&](const VehicleSlot* slot) {
        return slot == &stalled || slot->scoring->sector == 1;
    };
    EXPECT_TRUE(race.RunUntil([&] { return std::ranges::all_of(race.field, isAway); }, 70));
    EXPECT_EQ(stalled.vehicle->damageState, Vehicle::undamaged);
}

TEST(Racing, OnAnOvalTheFieldFindsItsWayRoundAWreckEachTimeItComesBy) {
    Race race(1, 12, 9, "Rookmoor");
    race.Run(40);
    Vehicle& wreck =
        *(*std::ranges::find(race.field, 6, [](auto* slot) { return slot->scoring->place; }))->vehicle;
    const Vehicle::Pose pose = wreck.GetReferencePose();
    wreck.StopEngine();
    wreck.StopMotion();
    wreck.SetReferencePose(pose.angles + Vec3(0, 1.2f, 0), pose.position, true);
    race.Run(4);  // those right behind could not avoid the wreck
    for (const VehicleSlot* slot : race.field) slot->vehicle->lastImpact = {};

    const int32_t laps = steward->GetLeaderLaps();
    ASSERT_TRUE(race.RunUntil([&] { return steward->GetLeaderLaps() == laps + 3; }, 150));
    EXPECT_LT(race.hardestKnock, 5);  // a touch, no crash
}

TEST(Racing, TheSafetyCarAndItsQueueDriveRoundAPersonWhoHasParkedOnTheLine) {
    Session session;
    session.SelectTrack("Rookmoor");
    session.SetUpRace(9, 9);
    session.stepsPerFrame = 80;
    ASSERT_TRUE(session.Load());
    session.Run(15);
    steward->ThrowYellow(2);
    session.Run(10);  // the others are past the place where it will park
    Vehicle& parked = session.Car();
    const Waypoint& at = *std::ranges::find_if(aiDatabase->waypoints, [](const Waypoint& waypoint) {
        return waypoint.inUse && waypoint.branchId == Waypoint::mainPath && waypoint.lapDistance > 400;
    });
    parked.SetReferencePose(at.lines[0].orientation, at.lines[0].point, true);

    float hardestKnock = 0;  // m/s
    bool seen = false;
    session.beforeStep = [&] {
        parked.StopMotion();
        hardestKnock = std::max(hardestKnock, parked.lastImpact.impulse.Length() / parked.mass);
        if (const VehicleSlot* first = trackOrder.SlotAtIndex(0))
            seen |= std::ranges::count(first->aiDriver->traffic.neighbours, &dynMan->GetSafetyCar(),
                                       &Neighbour::neighbourCar) > 0;
    };
    ASSERT_TRUE(session.RunUntil([] { return steward->caution.state == YellowState::none; }, 250));
    EXPECT_LT(hardestKnock, 4);  // a touch at walking pace
    EXPECT_TRUE(seen) << "who catches up would run into the safety car";
}

TEST(Racing, CarsStopInTheirStallsKeepThePitLimitAndRejoin) {
    Race race(1, 6, 2);
    race.Run(20);
    for (VehicleSlot* slot : race.field) slot->aiDriver->RequestPit();
    std::vector<VehicleSlot*> pitting = race.field;
    std::erase_if(pitting, [](const VehicleSlot* slot) { return !slot->pitState->WantsStop(); });
    ASSERT_GE(pitting.size(), 3u) << "one of each team";

    ASSERT_TRUE(race.RunToFlag());
    for (const VehicleSlot* slot : pitting) {
        EXPECT_EQ(slot->scoring->finishStatus, finishedVehicle);
        EXPECT_TRUE(slot->pitState->stop.lastDuration > 0) << slot->index;
    }
    EXPECT_LT(race.fastestInPitLane, steward->rules.pitSpeedLimit + 2);
    EXPECT_LT(race.hardestKnock, 3);
    EXPECT_EQ(race.recoveries, 0);
}

TEST(Racing, WhoIsPushedPastThePitEntryStaysOnTheRoadAndComesInNextTime) {
    Race race(1, 2, 5, "Rookmoor");
    race.Run(15);
    const AIDriver& driver = *race.Slot(1).aiDriver;
    Vehicle& car = race.Car(1);
    race.Slot(1).aiDriver->RequestPit();
    const VehiclePitState& pit = *race.Slot(1).pitState;
    ASSERT_TRUE(race.RunUntil([&] { return driver.route.IsOffMainPath(); }, 90));
    ASSERT_FALSE(pit.inPitLane);

    const Waypoint* road = aiDatabase->ScanNearestWaypoint(car.GetReferencePosition(), Waypoint::mainPath);
    for (int i = 0; i < 10; ++i) road = road->next;
    car.SetReferencePose(road->lines[0].orientation, road->position, true);
    car.SetForwardSpeed(20);
    race.Run(0.1);
    EXPECT_FALSE(driver.route.IsOffMainPath());
    EXPECT_TRUE(race.RunUntil([&] { return pit.state == PitStatus::stopped; }, 90));
}

TEST(Racing, WhoIsKnockedIntoThePitLaneDrivesOutAlongIt) {
    Race race(1, 2, 5, "Rookmoor");
    race.Run(15);
    Vehicle& car = race.Car(1);
    const Waypoint* lane =
        &*std::ranges::find(aiDatabase->waypoints, Waypoint::firstPitLane, &Waypoint::branchId);
    for (int i = 0; i < 18; ++i) lane = lane->next;  // just beyond the end of the wall
    car.SetReferencePose(lane->lines[0].orientation + Vec3(0, 0.8f, 0), lane->position, true);
    car.SetForwardSpeed(8);
    const AIDriver& driver = *race.Slot(1).aiDriver;
    race.Run(1);
    EXPECT_TRUE(driver.route.IsOffMainPath());
    EXPECT_TRUE(race.RunUntil([&] { return !driver.route.IsOffMainPath(); }, 40));
    EXPECT_FALSE(race.Slot(1).pitState->inPitLane);
    EXPECT_EQ(driver.GetState(), DriverState::racing);
}

TEST(Racing, WhoIsToFollowACarThatIsBehindDoesNotHoldUpTheFieldOnHisWayToThePits) {
    Race race(1, 3, 9, "Rookmoor");
    race.Run(30);
    playerFile->Current().flagRules.SetClamped(FlagRules::fullCourseYellows);
    steward->ThrowYellow(2);
    ASSERT_TRUE(race.RunUntil([] { return steward->caution.state == YellowState::pitsOpen; }, 200));
    VehicleSlot& slot = *trackOrder.SlotAtIndex(1);
    const VehicleSlot& followed = *trackOrder.GetFollowedSlot(slot);
    const Waypoint* road = slot.aiDriver->route.Behind();
    for (int i = 0; i < 10; ++i) road = road->prev;
    followed.vehicle->SetReferencePose(road->lines[0].orientation, road->position, true);
    slot.aiDriver->RequestPit();
    race.Run(0.4);
    ASSERT_EQ(slot.aiDriver->GetState(), DriverState::yellowReadyForPitLane);
    ASSERT_LT(slot.scoring->GetFollowDistance(), 0);
    EXPECT_GT(slot.aiDriver->caps.softSpeedCap, 0.7f * steward->rules.formationSpeed);
}

TEST(Racing, TheSafetyCarDoesNotRunIntoWhoStandsInThePitLaneAndGetsPastAllTheSame) {
    Session session;
    session.SelectTrack("Rookmoor");
    session.SetUpRace(2, 9);
    session.stepsPerFrame = 80;
    ASSERT_TRUE(session.Load());
    session.Run(30);
    steward->ThrowYellow(1);
    const AIDriver& driver = *dynMan->GetSafetyCar().aiDriver;
    ASSERT_TRUE(session.RunUntil(
        [&] { return steward->caution.state == YellowState::lastLap && driver.route.IsOffMainPath(); }, 200));

    const Waypoint& at = *std::ranges::find_if(aiDatabase->waypoints, [](const Waypoint& waypoint) {
        return waypoint.inUse && waypoint.branchId == DriverRoute::pitLane && waypoint.lapDistance > 1090;
    });
    float hardestKnock = 0;  // m/s
    for (const int i : {0, 1}) session.Car(i).lastImpact = {};
    session.beforeStep = [&] {
        for (const int i : {0, 1}) {  // side by side: there is no way round them
            Vehicle& parked = session.Car(i);
            hardestKnock = std::max(hardestKnock, parked.lastImpact.impulse.Length() / parked.mass);
            parked.StopMotion();
            parked.SetReferencePose(at.lines[0].orientation,
                                    at.position + at.perpendicular * (2.4f * i - 1.2f), true);
        }
    };
    // The safety car has to reach its place in the pits all the same: the next caution needs it there.
    EXPECT_TRUE(session.RunUntil([&] { return driver.GetState() == DriverState::waitingOnPitCrew; }, 60));
    EXPECT_LT(hardestKnock, 4);  // a touch at walking pace
}

TEST(Racing, ADriverStopsBehindTheTeamMateWhoStandsInTheirStall) {
    Race race(1, 3, 3);
    race.Run(20);
    VehicleSlot &slot = race.Slot(1), &mate = race.Slot(2);
    AIDriver& driver = *slot.aiDriver;
    mate.pit = slot.pit;
    driver.RequestPit();
    const VehicleSlot::Place stall = slot.GetPitLocation();
    const auto isNear = [&] {
        return (slot.vehicle->GetReferencePosition() - stall.position).Length() < 100;
    };
    ASSERT_TRUE(
        race.RunUntil([&] { return driver.GetState() == DriverState::pitLaneDriving && isNear(); }, 120));

    mate.aiDriver->SetState(DriverState::stopped);  // marshals take it away after 30 s
    mate.vehicle->StopMotion();
    mate.vehicle->SetReferencePose(stall.angles, stall.position, true);
    ASSERT_TRUE(race.RunUntil([&] { return slot.vehicle->GetSpeed() < 0.1f; }, 60));
    EXPECT_GT((slot.vehicle->GetReferencePosition() - stall.position).Length(), driver.ownLength + 0.5f);

    const VehicleSlot::Place garage = mate.GetGarageLocation();
    mate.vehicle->SetReferencePose(garage.angles, garage.position, true);
    EXPECT_TRUE(race.RunUntil([&] { return slot.pitState->state == PitStatus::stopped; }, 30));
}

TEST(Racing, ACarThatAPersonTakesOverDuringItsStopIsSeenByTheOthersAgain) {
    Race race(1, 2, 3);
    race.Run(20);
    VehicleSlot& slot = race.Slot();
    AIDriver& driver = *slot.aiDriver;
    driver.RequestPit();
    ASSERT_TRUE(race.RunUntil([&] { return driver.GetState() == DriverState::waitingOnPitCrew; }, 90));
    slot.ToggleAIControl();
    race.Run(0.1);
    EXPECT_GE(driver.route.occupiedIndex, 0);
}

TEST(Racing, ACarThatIsWedgedInThePitLaneIsPushedOutAndPitsThatCloseDoNotTurnItAway) {
    Race race(1, 2, 3, "Rookmoor");
    race.Run(15);
    AIDriver& driver = *race.Slot(1).aiDriver;
    Vehicle& car = race.Car(1);
    const VehiclePitState& pit = *race.Slot(1).pitState;
    driver.RequestPit();
    ASSERT_TRUE(race.RunUntil([&] { return driver.route.Ahead()->branchId == driver.route.pitPathId; }, 90));
    driver.CancelPitRequest();
    ASSERT_TRUE(race.RunUntil([&] { return pit.state == PitStatus::stopped; }, 10));

    // On its way out of the pits the car is held at one spot, as if it could neither go on nor back out.
    ASSERT_TRUE(race.RunUntil([&] { return pit.state == PitStatus::leaving && car.GetSpeed() > 8; }, 60));
    const Vehicle::Pose wedged = car.GetReferencePose();
    race.beforeStep = [&] { car.StopMotion(); };
    EXPECT_TRUE(race.Session::RunUntil(
        [&] { return (car.GetReferencePosition() - wedged.position).Length() > 0.5f; }, 25));
    EXPECT_TRUE(race.RunUntil([&] { return !pit.inPitLane; }, 30));
}

TEST(Racing, WhoLeadsAsTheOrderIsFrozenHeadsItAndKeepsHisPaceBesideARival) {
    Session session;
    session.SelectTrack("Rookmoor");
    session.SetUpRace(3, 12);
    session.stepsPerFrame = 80;
    ASSERT_TRUE(session.Load());
    session.HandPlayerToAI();
    session.Run(45);
    VehicleSlot &rival = steward->GetLeader(), &leader = session.Slot(steward->GetSlotInPlace(1));
    const Waypoint& at = *rival.aiDriver->route.Ahead();
    const auto put = [&](const VehicleSlot& slot, float right, float ahead) {
        slot.vehicle->SetReferencePose(
            at.lines[0].orientation, at.position + at.perpendicular * right + DirectionAt(at) * ahead, true);
        slot.vehicle->SetForwardSpeed(40);
    };
    put(rival, -1.5f, 0);
    put(leader, 1.5f, 0.5f);
    session.Run(0.025);  // too short for the standings, which still have the rival in front
    steward->ThrowYellow(1);
    EXPECT_EQ(steward->caution.frozenOrder.entries[0].slot, leader.index);
    // The caution begins when the leader crosses the line, 800 m further on.
    EXPECT_TRUE(session.RunUntil([] { return steward->caution.state == YellowState::caution; }, 25));
}

TEST(Racing, ACautionInTheMomentOfTheGreenLightLeavesNobodyOnTheGrid) {
    Race race(1, 6, 9, "Rookmoor");
    playerFile->Current().flagRules.SetClamped(FlagRules::fullCourseYellows);
    ASSERT_TRUE(race.RunUntil(IsSessionUnderway, 60));
    steward->ThrowYellow(2);
    race.Run(10);
    for (const VehicleSlot* slot : race.field) EXPECT_GT(slot->vehicle->GetSpeed(), 10) << slot->index;
}

TEST(Racing, ACautionEndsAlthoughTheSafetyCarHasRunIntoAWall) {
    Session session;
    session.SelectTrack("Rookmoor");
    session.SetUpRace(1, 20);
    session.stepsPerFrame = 80;
    ASSERT_TRUE(session.Load());
    session.HandPlayerToAI();
    session.Run(15);
    steward->ThrowYellow(2);
    const AIDriver& driver = *dynMan->GetSafetyCar().aiDriver;
    ASSERT_TRUE(session.RunUntil([&] { return driver.place.currentSpeed > 10; }, 60));

    const Waypoint& at = *driver.route.Ahead();
    const Vec3 wall = at.perpendicular * (at.wallRight - 0.1f);
    driver.GetVehicle().StopMotion();
    driver.GetVehicle().SetReferencePose({0, std::atan2(-wall.x, -wall.z), 0}, at.position + wall, true);
    EXPECT_TRUE(session.RunUntil([] { return steward->caution.state == YellowState::none; }, 200));
}

TEST(Racing, ACautionEndsAlthoughTheSafetyCarHasComeInBesideThePitRoad) {
    Session session;
    session.SelectTrack("Rookmoor");
    session.SetUpRace(2, 12);
    session.stepsPerFrame = 80;
    ASSERT_TRUE(session.Load());
    session.HandPlayerToAI();
    session.Run(30);
    steward->ThrowYellow(1);
    VehicleSlot& car = dynMan->GetSafetyCar();
    ASSERT_TRUE(session.RunUntil(
        [&] { return car.aiDriver->route.IsOffMainPath() && steward->caution.state == YellowState::lastLap; },
        200));

    const Waypoint& beyondLine = *std::ranges::find_if(aiDatabase->waypoints, [](const Waypoint& waypoint) {
        return waypoint.inUse && waypoint.branchId == DriverRoute::pitLane && waypoint.lapDistance > 1000;
    });
    car.vehicle->SetReferencePose(beyondLine.lines[0].orientation, beyondLine.position, true);
    EXPECT_TRUE(session.RunUntil([] { return steward->caution.state == YellowState::none; }, 90));
}

class OvalCaution : public Race {
  public:
    // Starts a race and a caution, and runs until all cars are in the queue and it has closed up.
    OvalCaution() : Race(1, 4, 12, "Rookmoor") {
        Run(30);
        playerFile->Current().flagRules.SetClamped(FlagRules::fullCourseYellows);
        steward->ThrowYellow(4);
        if (!RunUntil([] { return trackOrder.first.Count() == 4; }, 100))
            throw std::runtime_error("no queue");
        Run(20);
    }

    void PutBehindQueue(const VehicleSlot& car, float gap = 12) {
        const int last = trackOrder.first.Count() - 1;
        const Waypoint* road = trackOrder.SlotAtIndex(last)->aiDriver->route.Behind();
        for (float way = 0; way < gap; road = road->prev) way += road->prev->segmentLength;
        const WaypointLine& line = LineOf(*road, LineId::right);
        car.vehicle->SetReferencePose(line.orientation, line.point, true);
        car.vehicle->SetForwardSpeed(steward->rules.formationSpeed);
    }
};

TEST(Racing, UnderACautionTheLeaderGetsPastThoseWhoHaveComeByHim) {
    OvalCaution race;
    const VehicleSlot& leader = *trackOrder.SlotAtIndex(0);
    race.PutBehindQueue(leader);
    const auto isAhead = [&](const VehicleSlot* other) {
        return other != &leader && leader.scoring->GetDistanceTo(*other) > 0;
    };
    EXPECT_TRUE(race.RunUntil([&] { return std::ranges::none_of(race.field, isAhead); }, 40));
    EXPECT_LT(race.hardestKnock, 2);
}

TEST(Racing, UnderACautionTheQueueKeepsItsPaceWhileACarReturnsToItsPlace) {
    OvalCaution race;
    const VehicleSlot &second = *trackOrder.SlotAtIndex(1), &third = *trackOrder.SlotAtIndex(2);
    race.PutBehindQueue(second);
    race.Run(4);
    EXPECT_GT(third.vehicle->GetSpeed(), 0.9f * steward->rules.formationSpeed);
    EXPECT_TRUE(race.RunUntil([&] { return third.scoring->GetDistanceTo(second) > 0; }, 40));
}

TEST(Racing, OnAnOvalTheSafetyCarSlowsDownUntilEverybodyHasCaughtUp) {
    OvalCaution race;
    // A driver leaves, so that the slots in use have a gap.
    const int gone = 1;
    race.field.erase(race.field.begin() + gone);
    netComm->vehicles->UnloadSlot(gone, false);
    const VehicleSlot &leader = *trackOrder.SlotAtIndex(0), &last = *trackOrder.SlotAtIndex(2);
    const auto pace = [] {
        return dynMan->GetSafetyCar().vehicle->GetSpeed() / steward->rules.formationSpeed;
    };
    ASSERT_TRUE(race.RunUntil([&] { return last.scoring->lapDistance > 500; }, 40));
    EXPECT_GT(pace(), 0.95f);
    race.PutBehindQueue(last, 250);
    race.Run(1);
    // The leader is close behind it, but is not to come by.
    EXPECT_EQ(dynMan->GetSafetyCar().aiDriver->line.currentLine, LineId::fastestCopy);
    race.Run(3);
    EXPECT_LT(pace(), 0.8f);
    ASSERT_TRUE(race.RunUntil([&] { return last.scoring->GetDistanceTo(leader) < 80; }, 30));
    race.Run(4);
    EXPECT_GT(pace(), 0.95f);
}

// Else he would not fall back far enough to let the leader by.
TEST(Racing, TheDriverOfAClientsCarKnowsThatTheSafetyCarHasSlowedDown) {
    OvalCaution race;
    game->SetSessionMode(Game::sessionModeClient);
    race.PutBehindQueue(*trackOrder.SlotAtIndex(3), 250);
    race.Run(1);
    game->SetSessionMode(Game::sessionModeAuthority);
    EXPECT_LT(FormationSpeed(), 0.8f * steward->rules.formationSpeed);
}

TEST(Racing, InTheTwoLinesOfARestartNobodyWaitsForACarThatIsALapBehind) {
    OvalCaution race;
    const VehicleSlot &leader = *trackOrder.SlotAtIndex(0), &other = *trackOrder.SlotAtIndex(1);
    trackOrder.twoLines = true;
    trackOrder.first.Remove(other.index);
    trackOrder.second.Insert(0, other.index, true);
    --other.scoring->cautionLaps;
    race.Run(4);
    EXPECT_GT(leader.vehicle->GetSpeed(), 0.9f * steward->rules.formationSpeed);
    EXPECT_GT(other.vehicle->GetSpeed(), 1.1f * steward->rules.formationSpeed);
}

TEST(Racing, WhoComesOutOfThePitsUnderACautionDoesNotCrossTheQueue) {
    OvalCaution race;
    ASSERT_TRUE(race.RunUntil([] { return steward->caution.state == YellowState::pitsOpen; }, 100));
    const VehicleSlot& slot = *trackOrder.SlotAtIndex(1);
    slot.aiDriver->RequestPit();
    ASSERT_TRUE(race.RunUntil([&] { return slot.pitState->inPitLane; }, 60));
    ASSERT_TRUE(race.RunUntil([&] { return !slot.pitState->inPitLane; }, 90));
    ASSERT_TRUE(steward->caution.IsYellowShown());
    EXPECT_EQ(slot.aiDriver->line.currentLine, LineId::right);
}

TEST(Racing, OnAnOvalAHeapOfCarsSortsItselfOut) {
    Race race(1, 6, 5, "Rookmoor");
    race.Run(15);
    const Waypoint& at = *race.Slot(1).aiDriver->route.Ahead();
    for (int i = 0; i < 6; ++i) {  // three abreast, wheel to wheel
        const Vec3 place = at.position + at.perpendicular * float(i % 3 - 1) * 2 -
                           DirectionAt(at) * (float(i / 3) * 5 + float(i % 3));
        race.Car(i).StopMotion();
        race.Car(i).SetReferencePose(at.lines[0].orientation, place, true);
    }
    const auto isAway = [](const VehicleSlot* slot) { return slot->vehicle->GetSpeed() > 20; };
    EXPECT_TRUE(race.RunUntil([&] { return std::ranges::all_of(race.field, isAway); }, 15));
}

TEST(Racing, ACarInTheSlipstreamHasLessDrag) {
    Race race(1, 2, 1);
    race.Run(18);
    Vehicle &first = race.Car(0), &second = race.Car(1);
    const auto dragSavedAt = [&](const Vec3& offset) {
        second.SetReferencePose(first.angles, first.GetReferencePosition() + first.orientation * offset,
                                false);
        second.SetVelocity(first.velocity);
        UpdateWakes();
        return second.GetWindDrag();
    };
    EXPECT_GT(dragSavedAt({0, 0, 7}), 1.3 * dragSavedAt({0, 0, 20}));
    EXPECT_GT(dragSavedAt({0, 0, 20}), 0);
    EXPECT_LT(dragSavedAt({2.8f, 0, 0}), 0);
    EXPECT_EQ(dragSavedAt({6, 0, 7}), 0);
}

}  // namespace
