#include <gmock/gmock.h>

#include "ai/driver/aidriver.h"
#include "ai/path/aidatabase.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/keyvalue.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "support/session.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/garagesetup.h"
#include "world/weather/weatherschedule.h"

using testing::ElementsAre;

namespace {

// An opponent on the grid, with a tank of 100 l that lasts 20 laps.
struct PitPlanning : testing::Test {
    void SetUp() override {
        session.SetUpRace(2, 10);
        ASSERT_TRUE(session.Load());
        car.fuelCapacity = 100;
        car.setup->lapsPerFuel = 1;  // laps per litre of a player's car; this opponent uses more
        driver.estimates.fuelUsePerLap = 5 / (car.fuelConsumption * car.fuelEstimate);
        mate.pit = slot.pit;
    }
    std::vector<int32_t> Plan(int32_t laps) {
        steward->lapLimit = laps;
        driver.PlanPitStops();
        std::vector<int32_t> stops;
        for (const PlannedStop& stop : driver.plan.stops) stops.push_back(stop.lap);
        return stops;
    }
    static void Flood(double water) {
        for (Waypoint& waypoint : aiDatabase->waypoints) waypoint.road.water = water;
    }
    // Puts the opponent and its team-mate on lap 11 of 30, racing.
    void Drive(float fuel) {
        Flood(0);
        car.controlMode = aiKinematic;
        Plan(30);
        steward->times.phaseEnd = neverTime;
        slot.scoring->laps = 10;
        slot.pitState->SetDriving();
        mate.pitState->SetDriving();
        mate.aiDriver->SetState(DriverState::racing);
        car.fuel = fuel;
        driver.plan.lapMeasured = true;
        driver.SetState(DriverState::racing);
        driver.SetRouteId(DriverRoute::mainPath);
    }

    Session session;
    VehicleSlot &slot = session.Slot(1), &mate = session.Slot(2);
    Vehicle& car = *slot.vehicle;
    AIDriver& driver = *slot.aiDriver;
};

TEST_F(PitPlanning, FuelsForTheFirstStint) {
    EXPECT_THAT(Plan(10), ElementsAre(11));
    EXPECT_NEAR(car.fuel, 55, 0.01);

    const std::vector<int32_t> stops = Plan(74);
    ASSERT_EQ(stops.size(), 4u);
    EXPECT_NEAR(stops[1], 36, 2);
    EXPECT_NEAR(car.fuel, stops[0] * 5, 0.01);

    for (int i = 0; i < 300; ++i) ASSERT_GE(Plan(22)[0], 3) << "it must not run dry on its first lap";

    for (const int32_t laps : {85, noLapLimit}) {
        EXPECT_THAT(Plan(laps), ElementsAre());
        EXPECT_EQ(car.fuel, 100);
        EXPECT_EQ(driver.GetPlannedPitLap(), laps);
    }

    // The fuel multiplier is a part of the car's consumption already, so it must not count once more.
    playerFile->Current().fuelConsumptionMultiplier.current = 3;
    EXPECT_THAT(Plan(10), ElementsAre(11));
    playerFile->Current().fuelConsumptionMultiplier.current = 0;
    Plan(10);
    EXPECT_EQ(driver.plan.startFuel, 1);
    EXPECT_EQ(driver.LapsOfFuelLeft(), 100);
}

TEST_F(PitPlanning, FuelsForTheLapsThatFitIntoATimedRace) {
    const float lapTime = driver.estimates.predictedLapTime;
    steward->times.raceTimeLimit = 9.5f * lapTime;
    EXPECT_THAT(Plan(noLapLimit), ElementsAre(11));
    EXPECT_NEAR(car.fuel, 55, 0.01);
    EXPECT_THAT(Plan(4), ElementsAre(5)) << "the laps are over first";

    game->SetSessionPhase(SessionPhase::green);
    for (const auto& [laps, stops] : {std::pair(0.5f, false), {5.f, true}}) {
        Drive(8);
        steward->lapLimit = noLapLimit;
        slot.scoring->lapDistance = 0;
        steward->times.phaseEnd = float(game->GetSimTime()) + laps * lapTime;
        driver.CheckPitStrategy();
        EXPECT_EQ(slot.pitState->WantsStop(), stops) << laps;
    }
}

TEST_F(PitPlanning, QualifiesInRunsThatEndInTheGarage) {
    game->SetRaceGridPlaces(SessionNumber::qualifying);
    EXPECT_THAT(Plan(12), ElementsAre(3, 7, 11));
    EXPECT_NEAR(car.fuel, 25, 0.01);
    EXPECT_TRUE(driver.IsSessionDone());
    driver.DelayPlannedStops(1);
    EXPECT_EQ(driver.GetPlannedPitLap(), 4);
}

TEST_F(PitPlanning, AsksForAStopWhenThereIsAReason) {
    const auto rain = [&] {
        Flood(1);
        driver.plan.plannedCompound = driver.plan.compoundSlots[2];
    };
    const struct {
        const char* what;
        float fuel;
        int32_t yellow;
        std::function<void()> prepare;
        bool stops;
    } cases[] = {
        {"all is well", 50, YellowState::none, [] {}, false},
        {"last lap of fuel", 8, YellowState::none, [] {}, true},
        {"but the flag is as near", 8, YellowState::none, [&] { slot.scoring->laps = 29; }, false},
        {"the crew is taken", 8, YellowState::none, [&] { mate.pitState->state = PitStatus::approaching; },
         false},
        {"for one whose request has lapsed on the way", 8, YellowState::none,
         [&] { mate.aiDriver->SetState(DriverState::readyForPitLane); }, false},
        {"but not for another player who went from his stall to the garage", 8, YellowState::none,
         [&] {
             const VehicleSlot::Place garage = mate.GetGarageLocation();
             mate.vehicle->SetReferencePose(garage.angles, garage.position, true);
             mate.vehicle->controlMode = remoteVehicle;
             mate.pitState->state = PitStatus::stopped;
         },
         true},
        {"the pits are closed", 8, YellowState::caution, [] {}, false},
        {"another instance drives it", 8, YellowState::none, [&] { car.controlMode = remoteVehicle; }, false},
        {"rain", 50, YellowState::none, rain, true},
        {"too late to win back the stop", 50, YellowState::none, [&] { rain(), slot.scoring->laps = 26; },
         false},
        {"or too little time", 50, YellowState::none,
         [&] { rain(), steward->times.phaseEnd = float(game->GetSimTime()) + 120; }, false},
        {"the window ends", 50, YellowState::none, [&] { driver.plan.pitWindow = 11; }, true},
        {"a tank now reaches the end", 50, YellowState::pitsOpen, [&] { slot.scoring->laps = 12; }, true},
        {"it would not save a stop", 75, YellowState::pitsOpen, [&] { slot.scoring->laps = 2; }, false},
        {"a worn tyre", 50, YellowState::none, [&] { car.wheels[2].treadGrip = 0.5f; }, true},
        {"by its maker's measure", 50, YellowState::none,
         [&] { car.wheels[2].treadGrip = 0.94f, driver.plan.pitThresholds[2] = 0.95; }, true},
        {"which lasts to the flag", 50, YellowState::none,
         [&] { car.wheels[2].treadGrip = 0.8f, slot.scoring->laps = 26; }, false},
        {"a lost wing", 50, YellowState::none, [&] { car.DetachPart(Vehicle::frontWingPart); }, true},
        {"which nobody may replace", 50, YellowState::none,
         [&] { slot.pitState->RaiseDamageRepair(RepairLevel::none); }, false},
        {"last lap of fuel in a series without stops", 8, YellowState::none,
         [&] { slot.pitState->menu[PitEntry::pitStops].shown = true; }, false},
    };
    for (const auto& [what, fuel, yellow, prepare, stops] : cases) {
        SCOPED_TRACE(what);
        Drive(fuel);
        steward->caution.state = yellow;
        prepare();
        driver.CheckPitStrategy();
        EXPECT_EQ(driver.GetState(), stops ? DriverState::readyForPitLane : DriverState::racing);
        EXPECT_EQ(slot.pitState->WantsStop(), stops);
        driver.CancelPitRequest();
        EXPECT_EQ(driver.GetState(), DriverState::racing);
        EXPECT_FALSE(slot.pitState->WantsStop());
    }
}

TEST_F(PitPlanning, TakesFuelToTheFlagOrGivesUp) {
    Drive(2);
    slot.scoring->laps = 24;
    for (const bool relative : {true, false}) {
        playerFile->relativeFuelStrategy.current = relative;
        slot.pitState->LoadPitMenu(*car.setup, true);
        for (const float inTank : {2.f, 20.f}) {
            car.fuel = inTank;
            EXPECT_TRUE(driver.PrepareStopAtPit());
            EXPECT_NEAR(slot.pitState->GetFuelAfterStop(), 7.5 * 5, 1) << relative << inTank;
        }
    }
    slot.scoring->laps = 9;  // the rest takes more than one tank: this stop and one more must do
    const float need = (30 - 9 + 1.5f) * 5;
    ASSERT_GT(need, car.fuelCapacity);
    for (int i = 0; i < 20; ++i) {
        EXPECT_TRUE(driver.PrepareStopAtPit());
        EXPECT_GE(slot.pitState->GetFuelAfterStop(), need - car.fuelCapacity - 1);
    }
    slot.scoring->laps = 24;
    driver.plan.pitThresholds = {};
    driver.FinishPitStop();
    EXPECT_EQ(driver.plan.lastPitLap, 24);
    EXPECT_GT(driver.plan.pitThresholds[2], 0);  // set anew for the new tyres
    EXPECT_EQ(driver.GetPlannedPitLap(), 30);

    Drive(0);
    driver.CheckCondition();
    EXPECT_EQ(driver.GetState(), DriverState::gimpped);
    car.damageState = Vehicle::majorDamage;
    driver.PrepareStopAtPit();
    EXPECT_EQ(driver.GetState(), DriverState::retired);
}

TEST_F(PitPlanning, WhoRunsDryComesInBeforeATeamMateWhoCanWait) {
    AIDriver& other = *mate.aiDriver;
    for (const auto& [fuelOfMate, goesFirst] : {std::pair(50.f, true), {4.f, false}}) {
        Drive(8);
        mate.vehicle->controlMode = aiKinematic;
        mate.vehicle->fuel = fuelOfMate;
        other.plan.fuelPerLap = driver.plan.fuelPerLap;
        other.plan.lapMeasured = true;
        other.SetRouteId(DriverRoute::mainPath);
        other.RequestPit();
        ASSERT_TRUE(mate.pitState->WantsStop());
        driver.CheckPitStrategy();
        EXPECT_EQ(slot.pitState->WantsStop(), goesFirst) << fuelOfMate;
        EXPECT_EQ(mate.pitState->WantsStop(), !goesFirst) << fuelOfMate;
        slot.pitState->SetDriving();
    }
}

TEST_F(PitPlanning, TakesTyresThatLastTheNextStint) {
    constexpr int32_t soft = 0, hard = 1;
    playerFile->Current().tireWearMultiplier.current = 4;
    Drive(2);
    for (const auto& [lapsDone, compound] : {std::pair(12, hard), {26, soft}, {12, hard}}) {
        slot.scoring->laps = lapsDone;
        driver.PrepareStopAtPit();
        driver.FinishPitStop();
        EXPECT_EQ(car.compound, compound) << lapsDone;
    }
    const int32_t wet = driver.plan.plannedCompound = driver.plan.compoundSlots[2];
    driver.PrepareStopAtPit();
    EXPECT_EQ(driver.plan.plannedCompound, wet) << "it rains";
}

TEST_F(PitPlanning, LeavesFuelToWaitForTheCrewInPractice) {
    game->SetRaceGridPlaces(SessionNumber::practice);
    for (const auto& [fuelOfMate, stops] : {std::pair(50.f, false), {8.f, true}}) {
        Drive(8);  // l, enough for one more lap
        mate.vehicle->fuel = fuelOfMate;
        mate.aiDriver->plan.fuelPerLap = driver.plan.fuelPerLap;
        mate.aiDriver->plan.lapMeasured = true;
        driver.CheckPitStrategy();
        EXPECT_EQ(slot.pitState->WantsStop(), stops) << fuelOfMate;
    }
}

TEST_F(PitPlanning, GoesOutOnTyresForTheWeatherThatIsPlanned) {
    constexpr int32_t dry = 0, monsoon = 3;
    weatherSchedule.lists[WeatherSchedule::practice].assign(1, {});
    weatherSchedule.lists[WeatherSchedule::race].assign(1, {.RainChange = 100, .RainDensity = 2});
    driver.plan.compoundSlots = {dry, 1, 2, monsoon};
    for (const auto& [number, compound] : {std::pair(+SessionNumber::practice, dry),
                                           {+SessionNumber::warmup, monsoon},  // with the race's weather
                                           {+SessionNumber::race, monsoon}}) {
        game->SetRaceGridPlaces(number);
        EXPECT_EQ(driver.ChooseStartCompound(), compound) << number;
    }
    contentSettings.ReadText("LimitWeather = 0", "test", const_cast<KeyValueNode*>(GetSeasonRacesNode()));
    EXPECT_EQ(driver.ChooseStartCompound(), dry) << "where the track has no rain";
}

TEST_F(PitPlanning, SoDoesThePlayerWhoHasNotChosenAnyHimself) {
    VehicleSlot& player = session.Slot();
    const auto start = [&](int32_t rain) {
        weatherSchedule.lists[WeatherSchedule::race].assign(1, {.RainChange = rain, .RainDensity = 2});
        player.Restart(true, true);
        const int32_t fitted = player.vehicle->compound;
        EXPECT_EQ(PlayerGarageSetup.general[GarageSetup::FrontTireCompound].chosen, fitted);
        return fitted;
    };
    const int32_t own = start(0), wet = start(100);
    EXPECT_TRUE(player.vehicle->tireBrand->compounds[size_t(wet)].WetWeather);
    PlayerGarageSetup.SetValue(3, GarageSetup::Fuel);
    EXPECT_EQ(start(0), own);
    game->SetSessionMode(Game::sessionModeClient);
    EXPECT_EQ(start(100), own) << "the weather is the host's";
    game->SetSessionMode(Game::sessionModeAuthority);
    EXPECT_EQ(start(100), wet);
    for (const int tyres : {GarageSetup::FrontTireCompound, GarageSetup::RearTireCompound})
        PlayerGarageSetup.SetValue(own, tyres);
    EXPECT_EQ(start(100), own);
}

TEST(PitStrategy, ARaceLongerThanATankIsFinishedWithOneStop) {
    Session session;
    session.SetUpRace(1, 4);
    ASSERT_TRUE(session.Load());
    session.HandPlayerToAI();
    const VehicleScoring& scoring = *session.Slot(1).scoring;
    session.Car(1).SetFuel(2.7f);
    ASSERT_TRUE(session.RunUntil([&] { return !scoring.IsRunning(); }, 400));
    EXPECT_EQ(scoring.finishStatus, finishedVehicle);
    EXPECT_EQ(scoring.pitStops, 1);
}

TEST(PitStrategy, OnlyRacingLapsTellWhatALapTakes) {
    PitPlan plan;
    const struct {
        float fuel;
        bool racing;
        float perLap;
    } crossings[] = {{50, false, 9}, {47, true, 9},  {44, true, 3}, {43, false, 3},
                     {42, true, 3},  {60, false, 3}, {59, true, 3}, {55, true, 4}};
    plan.fuelPerLap = 9;  // the estimate before any lap
    for (const auto& [fuel, racing, perLap] : crossings) {
        plan.MeasureLap(fuel, racing);
        EXPECT_EQ(plan.fuelPerLap, perLap) << fuel;
    }
}

TEST(PitStrategy, TyresAreChosenAfterALapAndNotByTheFirstMetres) {
    constexpr int32_t chosen = 77;  // stands for every compound that a driver would choose by the road
    Session session;
    session.SetUpRace(1, 4);
    ASSERT_TRUE(session.Load());
    session.HandPlayerToAI();
    const VehicleScoring& scoring = *session.Slot(1).scoring;
    PitPlan& plan = session.Slot(1).aiDriver->plan;
    plan.compoundSlots.fill(chosen);
    ASSERT_TRUE(session.RunUntil([&] { return scoring.lapTiming == lapTimed; }, 60));
    session.Run(3);
    EXPECT_NE(plan.plannedCompound, chosen);
    ASSERT_TRUE(session.RunUntil([&] { return scoring.laps == 1; }, 160));
    session.Run(3);
    EXPECT_EQ(plan.plannedCompound, chosen);
}

TEST(PitStrategy, WhoRelievesAPersonAtAStopKeepsTheTyresThatHeHasOrdered) {
    Session session;
    session.SetUpRace(0, 4);
    ASSERT_TRUE(session.Load());
    Vehicle& car = session.Car();
    const int32_t ordered = car.compound + 1;
    car.SetTyreCompounds(ordered, ordered, true, true);
    ASSERT_EQ(car.compound, ordered);
    session.HandPlayerToAI();
    session.Slot().aiDriver->FinishPitStop();
    EXPECT_EQ(car.compound, ordered);
}

TEST_F(PitPlanning, ThePlayersCarKeepsItsFuelAndTyresWhenHeLetsTheAIDrive) {
    constexpr int32_t chosen = 1;
    Vehicle& own = session.Car();
    session.HandPlayerToAI();
    own.SetFuel(17);
    own.SetTyreCompounds(chosen, chosen, true, true);
    session.Slot().ResetToStart();  // as for a formation lap
    EXPECT_EQ(std::pair(own.fuel, own.compound), std::pair(17.f, chosen));
}

TEST_F(PitPlanning, ChoosesTyresByNameHardnessAndWetness) {
    TireBrand brand;
    const TireBrand* const own = std::exchange(car.tireBrand, &brand);
    const auto add = [&](const char* name, double softness, bool wet) {
        TireCompound& compound = brand.compounds.emplace_back();
        compound.Name = name;
        compound.wheels[0].Softness = softness;
        compound.wheels[0].WearRate = 1;  // so high that no compound lasts for more than a few metres
        compound.WetWeather = wet;
        driver.ChooseCompoundSlots();
        return driver.plan.compoundSlots;
    };
    EXPECT_THAT(add("Soft Rain", 0.8, false), ElementsAre(0, 0, 0, 0)) << "the only one";
    brand.compounds.clear();
    add("Red", 0.8, false);
    EXPECT_THAT(add("White", 0.2, false), ElementsAre(1, 1, 1, 1));
    brand.compounds[0].wheels[0].WearRate = 0;
    driver.ChooseCompoundSlots();
    EXPECT_EQ(driver.plan.compoundSlots[0], 0) << "the softest, where it lasts";
    brand.compounds[0].wheels[0].WearRate = 1;
    EXPECT_THAT(add("Full Wet", 0.1, true), ElementsAre(1, 1, 2, 2));
    add("Green", 0.5, true);
    EXPECT_THAT(add("Blue", 0.5, true), ElementsAre(1, 3, 3, 4));

    driver.plan.compoundSlots = {0, 1, 2, 3};
    for (const auto& [bands, compound] : {std::pair(std::array{0, 0, 0, 0}, 0),
                                          {{6, 0, 0, 4}, 0},
                                          {{1, 9, 0, 0}, 1},
                                          {{0, 5, 5, 0}, 2},
                                          {{0, 0, 5, 5}, 3}}) {
        driver.plan.wetness.bands = bands;
        EXPECT_EQ(driver.ChooseCompoundFromWetness(), compound);
    }
    car.tireBrand = own;
}

}  // namespace
