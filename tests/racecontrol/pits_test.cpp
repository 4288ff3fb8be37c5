// The pit menu, stops of the player and of the AI, and the crews.
#include <regex>

#include "../example/tools/kit/packarchive.h"
#include "ai/driver/aidriver.h"
#include "hud/messagecenter.h"
#include "racecontrol/pits/exitworker.h"
#include "racecontrol/pits/pitcrew.h"
#include "racecontrol/pits/pitman.h"
#include "racecontrol/rulesession.h"
#include "render/textures/texturestage.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "tyre/tirebrand.h"
#include "vehicledata/setup/garagesetup.h"
#include "vehicledata/setup/setupselection.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"
#include "world/weather/weatherschedule.h"

namespace {

std::string ReadMenu(VehiclePitState& pit) {
    pit.FormatEntryTexts();
    std::string text;
    for (int n = 0; n < PitEntry::count; ++n)
        if (pit.menu[size_t(n)].shown)
            text += std::string(GetPitMenuEntryName(n, 0)) + " " + pit.menu[size_t(n)].valueText + "|";
    return text;
}

}  // namespace

TEST(PitMenu, OffersWhatTheCarAllowsAndShowsChanges) {
    RuleSession session;
    session.StartRace(0, 9);
    VehiclePitState& pit = session.Pit();
    GarageSetup setup = *session.Car().setup;
    setup.lapsPerFuel = 0.5;
    setup.pitParams = {};
    setup.pitParams.Driver = false;
    setup.pitParams.Pressure[0] = true;
    setup.wheels[0][GarageSetup::Pressure] = {
        .min = 100, .step = 5, .choices = 3, .chosen = 1, .valueText = "", .specials = {}};
    pit.LoadPitMenu(setup, true);
    EXPECT_EQ(ReadMenu(pit),
              "STOP/GO: N/A|FUEL: +24/12|F TIRES: Soft|R TIRES: Soft|FRONT DF: 6|FL PRESS: 105|DAMAGE: N/A|");
    EXPECT_EQ(pit.GetNextPlannedStopLap(), -1) << "lap 12 of 9";

    session.Scoring().GivePenalty({}, stopGoPenalty, 10);
    session.Step();
    pit.RaiseDamageRepair(RepairLevel::all);
    for (int i = 0; i < 2; ++i)
        for (const int entry : {PitEntry::fuel, PitEntry::frontTires, PitEntry::firstPressure})
            pit.IncrementEntry(entry);
    pit.IncrementEntry(PitEntry::frontTires);  // from the rain tyres on to "No Change"
    pit.IncrementEntry(PitEntry::rearTires), pit.DecrementEntry(PitEntry::frontDownforce),
        pit.IncrementEntry(99);
    EXPECT_EQ(ReadMenu(pit),
              "STOP/GO: Yes (3 Laps)|FUEL: +26/13|F TIRES: No Change|R TIRES: Hard|FRONT DF: 5 (-1)|"
              "FL PRESS: 110 (+5)|DAMAGE: Repair Body|");
    EXPECT_EQ(pit.activeCrew, pit.tenSecondCrew.get());
    playerFile->measurementUnits.SetClamped(1);
    EXPECT_THAT(ReadMenu(pit),
                testing::AllOf(testing::HasSubstr("+ 6.9/13"), testing::HasSubstr("16.0 (+0.7)")));

    // The imposed setup leaves only the fuel free.
    setupSelection.ImposedSetupFreeSettings = 8;
    pit.LoadPitMenu(setup, true);
    for (const int entry : {PitEntry::fuel, PitEntry::frontDownforce}) pit.IncrementEntry(entry);
    EXPECT_EQ(pit.menu[PitEntry::fuel].index, 25);
    EXPECT_FALSE(pit.menu[PitEntry::frontDownforce].IsChanged());
    EXPECT_EQ(pit.menu[PitEntry::frontTires].count, 3) << "those it has, the rain tyres, and no change";
    EXPECT_EQ(pit.LegalizeCompound(0, 1), 0);
}

TEST(PitMenu, RefillsWhatTheGarageSaysAlsoInOtherStepsThanItsOwn) {
    RuleSession session;
    session.StartRace(0, 9);
    GarageSetup setup = *session.Car().setup;
    setup.general[GarageSetup::Pitstop1] = {
        .min = 0, .step = 5, .choices = 13, .chosen = 8, .valueText = "", .specials = {}};
    session.Pit().LoadPitMenu(setup, true);
    EXPECT_EQ(session.Pit().menu[PitEntry::fuel].GetValue(), 40);
}

TEST(PitMenu, GoesOnWithTheStrategyAfterTheStopsThatWereMade) {
    RuleSession session;
    session.StartRace(0, 60);
    VehiclePitState& pit = session.Pit();
    GarageSetup setup = *session.Car().setup;
    setup.lapsPerFuel = 0.5;
    setup.SetValue(2, GarageSetup::NumPitstops);
    setup.SetValue(20, GarageSetup::Pitstop1), setup.SetValue(30, GarageSetup::Pitstop2);
    const struct {
        size_t stopsMade;
        double refill;
        int32_t nextLap;
    } cases[] = {{0, 20, 12}, {1, 30, 22}, {2, 30, -1}, {9, 30, -1}};
    for (const auto& [stopsMade, refill, nextLap] : cases) {
        SCOPED_TRACE(stopsMade);
        pit.LoadStrategy(setup, stopsMade);
        EXPECT_EQ(pit.menu[PitEntry::fuel].GetValue(), refill);
        EXPECT_EQ(pit.GetNextPlannedStopLap(), nextLap);
    }
}

TEST(PitMenu, BeginsWithTheTyresOfEachAxleAlsoWhereEachWheelHasItsEntry) {
    constexpr int soft = 0, hard = 1;
    RuleSession session;
    session.StartRace(0, 9);
    GarageSetup setup = *session.Car().setup;
    setup.pitParams.FrontRearTires = {};
    setup.pitParams.IndividualTires = {true, true, true, true};
    setup.SetValue(hard, GarageSetup::FrontTireCompound), setup.SetValue(soft, GarageSetup::RearTireCompound);
    session.Pit().LoadPitMenu(setup, true);
    EXPECT_THAT(ReadMenu(session.Pit()),
                testing::HasSubstr("FL TIRE: Hard|FR TIRE: Hard|RL TIRE: Soft|RR TIRE: Soft|"));
}

TEST(PitMenu, HoldsADriverToTheTyresThatHeFirstGoesOutOnInQualifying) {
    constexpr int none = VehicleScoring::noCompound, soft = 0;
    RuleSession session;
    session.LoadSession(SessionNumber::qualifying);
    const auto& recorded = session.Scoring().qualifyingCompounds;
    EXPECT_THAT(recorded, testing::Each(soft));
    session.Scoring().qualifyingCompounds.fill(none);
    for (const auto& [sessionBegins, compound] : {std::pair{true, none}, {false, soft}}) {
        session.Slot().Restart(sessionBegins, true);
        EXPECT_THAT(recorded, testing::Each(compound));
    }
}

TEST(PitMenu, OffersRestrictedWetTyresInPracticeOnceItHasRained) {
    constexpr int32_t firstPractice = 1;
    RuleSession session;
    playerFile->Current().weather.SetClamped(WeatherSetting::scripted);
    session.LoadSession(firstPractice);
    for (const int32_t chance : {0, 100}) {
        weatherSchedule.lists.fill({{.RainChange = chance, .Temperature = 15}});
        session.Restart();
        session.Run(0.1);
        VehiclePitState& pit = session.Pit();
        pit.params.CompoundRestrictions = 1;
        const int wet = int(pit.tireBrand->compounds.size()) - 1;
        ASSERT_TRUE(pit.tireBrand->compounds[size_t(wet)].WetWeather);
        EXPECT_EQ(pit.FindCompoundChoice(wet, PitEntry::frontTires) != 0, chance != 0);
    }
}

TEST(PitBoxes, ShowThePictureThatALiveryHasInAnArchive) {
    RuleSession session;
    session.LoadRace(0, 9);
    const std::string livery(StripExtension(GetPathFileName(session.Car().graphics->skinName)));
    session.Write("Forgeyard\\Vehicles\\Wren\\boards.mas",
                  PackArchive({{livery + "pitbox.tga", session.Read("Forgeyard\\Helmets\\Ember.tga")}}));
    steward->pitBoxes.UpdatePitBoxNumbers();
    Material* board = GetMaterialLibrary().FindMaterial(FormatText("PITBOX%02d", session.Slot().pit + 1));
    ASSERT_TRUE(board);
    EXPECT_THAT(board->GetStage(0)->textureName, testing::EndsWith("pitbox"));
}

TEST(PitStop, ThePlayerGetsWhatTheMenuAskedFor) {
    RuleSession session;
    session.StartRace(0, 9);
    VehiclePitState& pit = session.Pit();
    Vehicle& car = session.Car();
    car.DetachPart(Vehicle::frontWingPart);
    pit.SetFuelChoice(12);
    pit.IncrementEntry(PitEntry::frontTires), pit.DecrementEntry(PitEntry::rearTires);
    pit.IncrementEntry(PitEntry::frontDownforce);
    TapControl(CC_PitRequest);
    session.Run(0.1);
    EXPECT_EQ(pit.state, PitStatus::requested);
    ASSERT_TRUE(session.DriveToStall());
    const float fuel = car.fuel;
    const Instance& crew = *vidMan->trackScene->FindInstance("PITCREWNORMAL00");
    session.Run(2);
    EXPECT_TRUE(crew.IsVisible());
    EXPECT_EQ(crew.children.size(), 8u);
    EXPECT_LT((crew.GetPosition() - car.position).Length(), 1);
    EXPECT_GT(car.wheels[0].jackLift, 0.09f);
    EXPECT_EQ(car.wheels[2].jackLift, 0);

    ASSERT_TRUE(session.RunUntil([&] { return pit.state == PitStatus::leaving; }, 30));
    EXPECT_NEAR(car.fuel, fuel + 12, 0.05);
    EXPECT_EQ(car.wheels[1].compound, 1);
    EXPECT_EQ(car.wheels[3].compound, 0);
    EXPECT_FALSE(car.IsPartOff(Vehicle::frontWingPart));
    EXPECT_FALSE(pit.menu[PitEntry::frontDownforce].IsChanged());
    EXPECT_NEAR(pit.stop.lastDuration, 9, 0.51) << "the repair is the longest job";
    EXPECT_THAT(pit.stop.description, testing::MatchesRegex("DAMAGE: [89] sec"));
    ASSERT_TRUE(session.LeavePits());
    EXPECT_EQ(session.Scoring().pitStops, 1);
    EXPECT_TRUE(session.Scoring().penalties.IsEmpty());
    EXPECT_FALSE(crew.IsVisible());
}

TEST(PitStop, TakesAsLongAsItsJobsSideBySideAndInTurn) {
    RuleSession session;
    session.StartRace(0, 9);
    session.Run(30);
    VehiclePitState& pit = session.Pit();
    const struct {
        const char* what;
        void (*change)(VehiclePitState&);
        float seconds;
    } cases[] = {
        {"tyres beside fuel", [](VehiclePitState&) {}, 1 + 5.5f},
        {"a crew that was told late", [](VehiclePitState& p) { p.requestTime = field::Now() - 5; },
         4.5f + 1 + 5.5f},
        {"fuel first", [](VehiclePitState& p) { p.params.FuelTime[4] = 0; }, 3.5f + 1 + 5.5f},
        {"a wing", [](VehiclePitState& p) { p.IncrementEntry(PitEntry::frontDownforce); }, 8},
        {"fuel that never flows", [](VehiclePitState& p) { p.params.FuelTime[0] = 0; }, 1 + 5.5f},
        {"times that are none", [](VehiclePitState& p) { p.params.TireTime[1] = INFINITY; }, 0},
    };
    for (const auto& c : cases) {
        pit.LoadPitMenu(*session.Car().setup, true);
        pit.params.FuelTime[1] = pit.params.TireTime[2] = 0;  // leaves out their random parts
        pit.SetFuelChoice(24);
        pit.stop.start = field::Now();
        c.change(pit);
        EXPECT_NEAR(pit.ExecutePitStop(), c.seconds, 0.01) << c.what;
    }
}

TEST(PitStop, AnAIDriverWhoRelievesAnotherWaitsForTheCrew) {
    RuleSession session;
    session.StartRace(0, 9);
    ASSERT_TRUE(session.DriveToStall());
    session.HandPlayerToAI();
    VehicleSlot& slot = session.Slot();
    const VehicleSlot::Place stall = slot.GetPitLocation();
    session.Car().SetReferencePose(stall.angles, stall.position, true);
    slot.SetDriverName("Relief", 1);
    playerFile->aiControlsDriver.SetClamped(3);
    session.Pit().menu[PitEntry::driver].index = 1;
    session.Pit().ExecutePitStop();
    EXPECT_EQ(slot.GetDriverName(), "Relief");
    session.Run(1);
    EXPECT_EQ(slot.aiDriver->GetState(), DriverState::waitingOnPitCrew);
    EXPECT_EQ(session.Pit().state, PitStatus::stopped);
}

TEST(PitStop, AnAIDriverWhoIsGivenTheCarDuringTheStopWaitsForTheCrew) {
    RuleSession session;
    session.StartRace(0, 9);
    ASSERT_TRUE(session.DriveToStall());
    session.HandPlayerToAI();
    session.Run(1);
    EXPECT_EQ(session.Slot().aiDriver->GetState(), DriverState::waitingOnPitCrew);
}

TEST(PitStop, AnAIDriverDoesNotWaitForAStopThatWasAskedForInTheStall) {
    RuleSession session;
    session.StartRace(0, 9);
    ASSERT_TRUE(session.DriveToStall());
    session.orders = {.pitLane = true};
    ASSERT_TRUE(session.RunUntil([&] { return session.Pit().state == PitStatus::leaving; }, 60));
    session.Pit().TogglePitRequest();
    session.HandPlayerToAI();
    EXPECT_TRUE(session.RunUntil([&] { return !session.Pit().inPitLane; }, 60));
}

TEST(PitStop, AnAIDriverWhoIsGivenTheCarInThePitLaneStopsForTheCrew) {
    RuleSession session;
    session.StartRace(0, 9);
    session.orders = {.pitLane = true};
    session.Put(-540, 16);
    ASSERT_TRUE(session.RunUntil([&] { return session.Pit().inPitLane; }, 60));
    session.HandPlayerToAI();
    EXPECT_TRUE(session.RunUntil([&] { return session.Pit().state == PitStatus::stopped; }, 60));
    EXPECT_TRUE(session.Scoring().penalties.IsEmpty());
}

TEST(PitStop, ARequestLapsesAndAPlannedStopRequestsItself) {
    RuleSession session;
    session.StartRace(0, 9);
    VehiclePitState& pit = session.Pit();
    pit.params.Preparation[0] = 5;
    pit.plan.count = 1, pit.plan.stops[0].lap = 2;
    session.Lap(), session.Lap();
    EXPECT_EQ(pit.state, PitStatus::none);
    session.Lap();
    session.Run(4.9);
    EXPECT_EQ(pit.state, PitStatus::requested);
    session.Run(0.2);
    EXPECT_EQ(pit.state, PitStatus::none);
    const auto isShown = [](std::string_view text) {
        return std::ranges::any_of(messageCenter.messages.GetLines(),
                                   [&](const MessageLine& line) { return line.text == text; });
    };
    EXPECT_TRUE(isShown("Pitstop Unrequested"));
    EXPECT_FALSE(isShown("Pitstop Requested"));
}

// With a beginner's aids the car steers and brakes by itself, while its driver holds the throttle.
TEST(PitStop, ABeginnerWhoNeedsThePitsGetsInAndOut) {
    const struct {
        const char* driver;
        bool asks;
        int32_t penalty;
        double steering;
        bool comesIn;
    } cases[] = {
        {"asks for a new front wing", true, noPenalty, 0, true},
        {"has a penalty and steers to the pits", false, driveThruPenalty, 1, true},
        {"has a penalty, and time to serve it", false, driveThruPenalty, 0, false},
        {"steers through the bend before the pits", false, noPenalty, 1, false},
    };
    for (const auto& [driver, asks, penalty, steering, comesIn] : cases) {
        SCOPED_TRACE(driver);
        RuleSession session;
        playerFile->steeringHelp.SetClamped(3), playerFile->brakeHelp.SetClamped(2);
        playerFile->autopit.SetClamped(1);
        session.StartRace(0, 9);
        VehiclePitState& pit = session.Pit();
        if (penalty != noPenalty) session.Scoring().GivePenalty({}, penalty);
        session.Put(-700, 40);
        if (asks) session.Car().DetachPart(Vehicle::frontWingPart), pit.RequestPitStop();
        TestWheel wheel;
        session.beforeStep = [&] { wheel.Drive(pit.inPitLane ? 0 : steering, 1, 0); };
        const auto isBeyondEntry = [&] { return pit.inPitLane || session.Car().GetLapDistance() < 100; };
        ASSERT_TRUE(session.RunUntil(isBeyondEntry, 40));
        EXPECT_EQ(pit.inPitLane, comesIn);
        if (comesIn) {
            EXPECT_TRUE(session.RunUntil([&] { return !pit.inPitLane; }, 90));
            session.Run(1);
            EXPECT_EQ(pit.stopMade, asks);
            EXPECT_TRUE(session.Scoring().penalties.IsEmpty());
            EXPECT_EQ(session.Car().lastImpact.time, 0) << "it has touched nothing";
        }
        session.beforeStep = {};
    }
}

TEST(PitStop, ABeginnerStaysOutWhoTakesHisRequestBackOrFindsThePitsClosed) {
    constexpr float besideEntry = -480;  // m
    RuleSession session(Rules{{"ClosePits", "1"}});
    playerFile->steeringHelp.SetClamped(3), playerFile->brakeHelp.SetClamped(2);
    session.StartRace(0, 9);
    VehiclePitState& pit = session.Pit();
    const auto isPast = [&](float place) {
        return field::ShorterWay(session.Car().GetLapDistance() - place) > 0;
    };
    for (const bool closed : {false, true}) {
        SCOPED_TRACE(closed);
        if (closed) steward->ApplyYellowFlag(YellowState::pending, false);
        session.Put(-700, 40);
        pit.RequestPitStop();
        TestWheel wheel;
        session.beforeStep = [&] { wheel.Drive(0, 1, 0); };
        ASSERT_TRUE(session.RunUntil([&] { return isPast(besideEntry); }, 40));
        if (!closed) pit.CancelRequest();
        EXPECT_TRUE(session.RunUntil([&] { return isPast(100); }, 40));
        EXPECT_EQ(pit.state, closed ? PitStatus::requested : PitStatus::none);
        EXPECT_EQ(session.Car().lastImpact.time, 0) << "it has touched nothing";
        session.beforeStep = {};
    }
}

TEST(PitStop, FullSteeringHelpFindsTheStallForADriverWhoBrakesForIt) {
    RuleSession session;
    playerFile->steeringHelp.SetClamped(3), playerFile->autopit.SetClamped(0);
    session.StartRace(0, 9);
    session.orders = {.stopInStall = true};
    session.Put(-540, 16);
    session.Pit().RequestPitStop();
    EXPECT_TRUE(session.RunUntil([&] { return session.Pit().stopMade; }, 60));
    EXPECT_TRUE(session.LeavePits());
    EXPECT_EQ(session.Car().lastImpact.time, 0) << "it has touched nothing";
}

TEST(PitStop, InClosedPitsIsPenalized) {
    for (const auto& [rule, kind] : {std::pair{"0", stopGoPenalty}, {"3", noPenalty}}) {
        RuleSession session(
            Rules{{"ClosePits", "1"}, {"ClosedPitPenalty", rule}, {"PitEnterClosedRacePenalty", "0"}});
        session.StartRace(0, 9);
        steward->ApplyYellowFlag(YellowState::pending, false);
        EXPECT_FALSE(session.Pit().CanPitNow());
        ASSERT_TRUE(session.DriveToStall());
        session.Run(20);
        EXPECT_EQ(session.Scoring().penalties.First().kind, kind);
    }
}

TEST(PitStop, ASeriesWithoutStopsServesOnlyPenalties) {
    RuleSession session(Rules{{"PitstopsAvailable", "Off"}});
    session.StartRace(0, 9);
    EXPECT_EQ(ReadMenu(session.Pit()), "PITSTOPS: N/A|");
    session.Scoring().GivePenalty({}, stopGoPenalty, 4);
    const float fuel = session.Car().fuel;
    ASSERT_TRUE(session.DriveThroughPits(true));
    EXPECT_NEAR(session.Pit().stop.lastDuration, 4, 0.01);
    EXPECT_TRUE(session.Scoring().penalties.IsEmpty());
    EXPECT_LT(session.Car().fuel, fuel);
}

TEST(PitStop, WithoutABoundaryOnlyWhoAskedIsInThePitLane) {
    RuleSession session(Rules{{"PitlaneBoundary", "No"}});
    session.StartRace(0, 9);
    session.Pit().EnterPitLane(true);
    EXPECT_FALSE(session.Pit().inPitLane);
    session.Pit().TogglePitRequest();
    EXPECT_EQ(session.Pit().state, PitStatus::approaching);
}

TEST(PitStop, EveryCarOfARaceIsServedWithWhatItAskedForAndFinishes) {
    constexpr int cars = 6, laps = 4;
    RuleSession session;
    constexpr std::string_view carFile = "Forgeyard\\Vehicles\\Wren\\wren.hdv";
    session.Write(carFile, std::regex_replace(session.Read(carFile), std::regex("FuelRange=\\S+"),
                                              "FuelRange=(1,1,18)"));  // the tank holds enough for three laps
    playerFile->Current().fuelConsumptionMultiplier.SetClamped(7);
    playerFile->Current().damageMultiplier.SetClamped(0);
    session.LoadRace(cars - 1, laps);
    session.HandPlayerToAI();

    struct Watch {
        int served = 0, visits = 0;
        float entered = 0, longestVisit = 0;  // s
        bool inLane = false, inStall = false;
    };
    std::array<Watch, cars> watches;
    const auto observe = [&] {
        for (int i = 0; i < cars; ++i) {
            Watch& watch = watches[size_t(i)];
            const VehiclePitState& pit = session.Pit(i);
            if (!session.Scoring(i).IsRunning()) continue;
            if (!std::exchange(watch.inLane, pit.inPitLane) && pit.inPitLane)
                ++watch.visits, watch.entered = field::Now();
            if (pit.inPitLane)
                watch.longestVisit = std::max(watch.longestVisit, field::Now() - watch.entered);
            const bool inStall = pit.state == PitStatus::stopped;
            if (!std::exchange(watch.inStall, inStall) || inStall) continue;
            ++watch.served;
            EXPECT_GT(pit.stop.fuelTarget, pit.stop.fuelAtStart) << i;
            EXPECT_NEAR(session.Car(i).fuel, pit.stop.fuelTarget, 0.05) << i;
            for (const VehicleWheelState& wheel : session.Car(i).wheels) EXPECT_GT(wheel.tread, 0.999f) << i;
        }
        return steward->AllVehiclesFinished();
    };
    EXPECT_TRUE(session.RunUntil(observe, 600));
    for (int i = 0; i < cars; ++i) {
        SCOPED_TRACE(i);
        const Watch& watch = watches[size_t(i)];
        const VehicleScoring& scoring = session.Scoring(i);
        EXPECT_EQ(scoring.finishStatus, finishedVehicle) << scoring.retirementReason;
        EXPECT_GE(watch.served, 1);
        EXPECT_LE(watch.served, 2);
        EXPECT_EQ(watch.visits, watch.served) << "it has missed its stall";
        EXPECT_LT(watch.longestVisit, 50);
        EXPECT_TRUE(scoring.penalties.IsEmpty());
    }
}

TEST(PitMan, LetsTheFieldOutForQualifyingOneByOne) {
    constexpr int opponents = 5;
    RuleSession session;
    playerFile->qualifyingLength.SetClamped(12);
    session.LoadSession(SessionNumber::qualifying, opponents);
    std::array<float, opponents> departures{};
    const auto allHaveTimes = [&] {
        bool all = true;
        for (int i = 0; i < opponents; ++i) {
            if (departures[size_t(i)] == 0 && !session.Pit(i + 1).inPitLane)
                departures[size_t(i)] = field::Now();
            all &= session.Scoring(i + 1).bestLap > 0;
        }
        return all;
    };
    EXPECT_TRUE(session.RunUntil(allHaveTimes, 13 * 60));
    EXPECT_GT(std::ranges::max(departures) - std::ranges::min(departures), 30);
    for (int i = 1; i <= opponents; ++i) EXPECT_TRUE(session.Scoring(i).penalties.IsEmpty());
}

TEST(PitMan, WhoHasNoPartInAQualifyingGroupTakesNobodysTurn) {
    RuleSession session;
    session.LoadSession(SessionNumber::qualifying, 2);
    session.Slot(1).inSession = false;
    ASSERT_TRUE(session.RunUntil(IsSessionUnderway, 31));
    session.Run(1);
    EXPECT_EQ(session.Slot(1).aiDriver->GetState(), DriverState::stopped);
    EXPECT_NE(session.Slot(2).aiDriver->GetState(), DriverState::stopped);
}

TEST(PitMan, NobodyGoesOutOnceTheSessionIsOver) {
    RuleSession session;
    session.LoadSession(SessionNumber::practice, 1);
    AIDriver& driver = *session.Slot(1).aiDriver;
    driver.pitWaitUntil = 40;
    ASSERT_TRUE(session.RunUntil(IsSessionUnderway, 31));
    steward->times.phaseEnd = field::Now();
    session.Run(15);
    EXPECT_EQ(driver.GetState(), DriverState::stopped);
}

TEST(PitMan, NobodyLeavesItsStallInFrontOfACarThatComesDownTheLane) {
    RuleSession session;
    session.StartRace(1, 9);
    const VehicleSlot::Place stall = session.Slot(1).GetPitLocation();
    session.Car(1).SetReferencePose(stall.angles, stall.position, true);
    session.Pit().SetInGarage();  // in the pit lane, with no stop to make
    const auto mayLeaveWithPlayerAt = [&](const Waypoint& waypoint) {
        session.Car().SetReferencePose(waypoint.lines[0].orientation, waypoint.position, true);
        session.Car().SetForwardSpeed(16);
        return pitMan->MayEnterPits(session.Slot(1));
    };
    const Waypoint& beside = *aiDatabase->ScanNearestWaypoint(stall.position, Waypoint::firstPitLane);
    const Waypoint& before = *beside.prev->prev->prev->prev;
    EXPECT_FALSE(mayLeaveWithPlayerAt(before));
    EXPECT_TRUE(mayLeaveWithPlayerAt(*beside.next->next->next->next));

    session.Pit().state = PitStatus::approaching;
    for (const int step : {-1, 1}) {  // the stalls are numbered from the exit back
        session.Slot().pit = session.Slot(1).pit + step;
        EXPECT_EQ(mayLeaveWithPlayerAt(before), step > 0) << "he turns off before, or comes by";
    }
}

TEST(PitCrew, CuesFollowTheJobs) {
    const CrewCues cues = CrewCues::ForStop({.wait = 2,
                                             .wheelChanged = {false, false, true, true},
                                             .wheelTimes = {0, 0, 0.5f, 1},
                                             .workingTime = 7});
    EXPECT_EQ(cues.times[CrewCues::frontJackUp], 0);
    EXPECT_EQ(cues.times[CrewCues::frontJackDown], 8);
    EXPECT_EQ(cues.times[CrewCues::firstWheel], CrewCues::never);
    EXPECT_EQ(cues.times[CrewCues::fuelOn], CrewCues::never);
    EXPECT_EQ(cues.times[CrewCues::afterLastWheel], 5);
    EXPECT_FLOAT_EQ(cues.times[CrewCues::release], 9 - 3.6f);
}

TEST(PitCrew, TheExitWorkerHoldsThePlayerWhileAnotherComesDownTheLane) {
    RuleSession session;
    session.LoadSession(SessionNumber::practice, 1);
    ExitWorker& worker = *session.Pit().exitWorker;
    Vehicle &own = session.Car(), &other = session.Car(1);
    own.StartEngine(true);
    session.Run(0.02);
    const Waypoint& waypoint = *own.GetNearestWaypoint();
    other.velocity = (waypoint.next->position - waypoint.position).Normalized() * 10;
    for (const auto& [seconds, state] :
         {std::pair{5.f, ExitWorker::State::holding}, {6.f, ExitWorker::State::releasing}}) {
        session.Pit().PostExitWorker();
        other.position = own.position - other.velocity * seconds;
        worker.Update(session.Slot());
        EXPECT_EQ(worker.GetState(), state);
    }
    worker.Advance(0.1f);
    EXPECT_NE(vidMan->trackScene->FindInstance("PITDIRLEFT000")->IsVisible(),
              vidMan->trackScene->FindInstance("PITDIRRIGHT000")->IsVisible());
}

TEST(PitCrew, DoesNotAwaitTheStopOfTheLastSession) {
    RuleSession session;
    session.StartRace(0, 9);
    session.Pit().RequestPitStop();
    ASSERT_TRUE(session.Pit().activeCrew->IsVisible());
    session.Restart();
    EXPECT_FALSE(session.Pit().activeCrew->IsVisible());
}

TEST(PitCrew, ItsEditorMovesAFigureAndWritesWhereAllStand) {
    RuleSession session;
    session.StartRace(0, 9);
    session.Pit().SetFuelChoice(12);
    TapControl(CC_PitRequest);
    session.Run(0.1);
    ASSERT_TRUE(session.DriveToStall());
    const auto tap = [&](int key) {
        return TapKey(key), session.Run(0.1), session.Read("pitcrewposition.txt");
    };
    EXPECT_EQ(tap(ScanCode::comma), "") << "it is off";

    HoldKey(ScanCode::leftCtrl, true);
    session.Run(0.1);
    tap(ScanCode::a);
    HoldKey(ScanCode::leftCtrl, false);
    session.Run(0.1);
    const std::string raised = tap(ScanCode::comma), lowered = tap(ScanCode::period);
    EXPECT_THAT(raised, testing::ContainsRegex("(  Position .*){8}"));
    EXPECT_NE(lowered, raised);
    EXPECT_EQ(tap(ScanCode::comma), raised);
}

TEST(PitCrew, StopsGoOnWithoutItsFiles) {
    RuleSession session;
    std::filesystem::remove(session.folder / "Forgeyard/PitCrew/STARTBOX.gmt");
    std::filesystem::remove(session.folder / "Forgeyard/PitCrew/HOLDLEFT.ANM");
    session.StartRace(0, 9);
    EXPECT_THAT(session.ReadTrace(),
                testing::AllOf(testing::HasSubstr("could not create pitcrew"),
                               testing::HasSubstr("error loading animation file HOLDLEFT")));
    EXPECT_TRUE(session.DriveThroughPits(true));
    EXPECT_GT(session.Pit().stop.lastDuration, 5);
}
