// A slot's vehicle from loading to unloading, in its control modes, and what others get to know of it.
#include <gmock/gmock.h>

#include "../example/tools/kit/packarchive.h"
#include "ai/driver/aidriver.h"
#include "ai/path/aidatabase.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/events/locationstate.h"
#include "input/controller.h"
#include "provingground.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "sound/vehiclesound.h"
#include "support/testinput.h"
#include "vehicle/plugintelemetry.h"
#include "vehicledata/setup/setupselection.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

using testing::HasSubstr;
using testing::Not;

TEST(VehicleLife, ACarThatCannotBeLoadedIsNamedWithTheReasonAndReleased) {
    const struct {
        const char *file, *text, *newText, *reason;
    } faults[] = {
        {"wren.hdv", "Mass=610.0", "Mass=0", "Mass must be above 0"},
        {"wren.hdv", "CGRightRange", "CGRight", "CGRightRange must lie between 0 and 1"},
        {"wren.hdv", "CGRearRange=(0.540,0.005", "CGRearRange=(54.0,0.5", "CGRearRange must lie"},
        {"wren.hdv", "SteerLockRange", "SteerLock", "SteerLockRange must be above 0"},
        {"wren.hdv", "FuelRange=(1.0,1.0,60)", "FuelRange=(1.0,-1.0,60)", "FuelRange must not go below 0"},
        {"wren.hdv", "AIRotationThreshold=1.0", "AISpringRate=0", "AISpringRate must not be 0"},
        {"wren.hdv", "ClutchInertia=0.010", "ClutchInertia=0", "be built: ClutchInertia must be above 0"},
        {"wren.hdv", "SpinInertiaAI=0.40", "SpinInertiaAI=1e-60", "out of all range"},
        {"wren.pm", "name=fl_wheel", "name=fl_wheal", "physics model cannot be built"},
        {"wren.gen", "INSTANCE=LRTIRE", "INSTANCE=SPARE", "lack a wheel"},
    };
    for (const auto& [file, text, newText, reason] : faults) {
        // The edit is made in the start folder before loading. If the text to be replaced were
        // left as it is, the load would succeed and the next line would show which edit failed to
        // bite.
        Session session(1, [&](StartFolder& folder) { EditWren(folder, file, text, newText); });
        EXPECT_FALSE(session.Load()) << newText;
        EXPECT_THAT(UpperCase(GetEngineError().text), HasSubstr("WREN.HDV"));
        EXPECT_THAT(session.ReadTrace(), HasSubstr(reason));
        // A failed load must leave neither a physics model nor a body in the scene behind.
        EXPECT_FALSE(session.Car().IsLoaded() || session.Car().graphics->body.instance);
    }
}

TEST(VehicleLife, ACarWithoutATankIsLoadedAndNamed) {
    Session session(1, [](StartFolder& folder) { EditWren(folder, "wren.hdv", "FuelRange", "FuelRanges"); });
    ASSERT_TRUE(session.Load());
    EXPECT_THAT(session.ReadTrace(), HasSubstr("the tank holds nothing (FuelRange)"));
}

TEST(VehicleLife, ACarWhoseFilesAreBrokenDuringTheSessionIsBackOnceTheyAreMended) {
    const std::string good = "bevel=(1,1)", bad = "bevel=(0,1)";
    Session session;
    ASSERT_TRUE(session.Load());
    EditWren(session, "wren_gears.ini", good, bad);
    // The second try starts from a slot whose car is already gone, so a failed restart must not
    // spoil the next one.
    for (int tries = 0; tries < 2; ++tries) {
        session.Slot().Restart(false, true);
        EXPECT_FALSE(session.Car().IsLoaded() || session.Slot().inSession);
    }
    EXPECT_THAT(session.ReadTrace(), HasSubstr("a gear has no ratio"));
    // The game has to go on stepping while the player's slot has no car.
    session.Run(0.1);
    EditWren(session, "wren_gears.ini", bad, good);
    session.Slot().Restart(false, true);
    EXPECT_TRUE(session.Car().IsLoaded() && session.Slot().inSession);
}

TEST(VehicleLife, TheOthersRaceWithoutAnOpponentThatCannotBeLoaded) {
    Session session;
    session.SetUpRace(3, 1);
    ASSERT_TRUE(session.Load());
    session.Unload();
    // Without this flag the second load would choose the field again, and the missing vehicle file
    // given to slot 2 would be lost. The flag has to be set after the first load has made the
    // field.
    dynMan->keepCurrentField = true;
    session.Slot(2).SetVehicleFile("gone.veh");
    playerFile->Current().flagRules.SetClamped(0);
    ASSERT_TRUE(session.Load());
    EXPECT_FALSE(dynMan->GetSafetyCar().IsInUse()) << "it is not kept with the field";
    // The player and three opponents make four; the one that cannot be loaded is left out. The
    // check on car 3 below shows that a gap in the middle does not stop those behind it.
    EXPECT_EQ(dynMan->GetActiveCount(), 3);
    EXPECT_THAT(session.ReadTrace(), HasSubstr("Cannot load the vehicle gone.veh"));
    EXPECT_TRUE(session.RunUntil([&] { return session.Car(3).GetSpeed() > 30; }, 40));
}

TEST(VehicleLife, ThePlayerAndTheAIHandTheCarToEachOtherAtSpeed) {
    ProvingGround ground;
    ground.Open();
    Vehicle& car = ground.Car();
    ground.Put(0, {0, 0, 0}, 40);
    ground.Run(1);
    // The model's address is kept to show at the end that the changes of driver have used the same
    // model and not built another.
    const AdvancedVehicleModelBase* const model = car.model.get();
    for (const int32_t mode : {aiKinematic, localPhysics, aiKinematic, localPhysics}) {
        for (int step = 0; step < 3; ++step) ground.Step();  // between two ticks
        // The car should roll on as it did. At 40 m/s it gets 8 m further in 0.2 s, and only less
        // than one tick may be missing or too much.
        const Vec3 expected = car.position + car.velocity * 0.2f;
        // Two units of fuel are taken before each change. A driver's model that kept a fuel level
        // of its own would bring the old one back.
        car.SetFuel(car.fuel - 2);
        const float fuel = car.fuel;
        ground.Slot().ToggleAIControl();
        ASSERT_EQ(car.controlMode, mode);
        ground.Run(0.2);
        EXPECT_NEAR(car.position.z, expected.z, 0.85) << "less than a tick";
        EXPECT_NEAR(car.position.y, expected.y, 0.03);
        // Wheels that roll forwards have a negative spin. With a radius of 0.3 m, a speed of 30
        // m/s belongs to a spin of -100.
        EXPECT_NEAR(-car.wheels[2].spinSpeed * 0.3, car.GetSpeed(), 1.5);
        EXPECT_GT(car.gear, 1);
        EXPECT_NEAR(car.fuel, fuel, 0.05);
    }
    EXPECT_EQ(car.model.get(), model);
    EXPECT_EQ(ground.Slot().statusBits & 3, 3u);
    ground.Slot().ToggleAIControl();
    // The AI drives at this moment, yet the setting is looked up in the full model, which has to
    // take it although it is not in use.
    car.SetModelSetting(GarageSetup::Radiator, 3);
    EXPECT_EQ(model->GetDamageScale(), 3) << "the crew has worked for both drivers";

    // A car that was loaded for the AI gets its full model when a person takes it.
    ground.Put(1, {50, 0, 0}, 20);
    ground.Car(1).angularVelocity = {0, 0.3f, 0};
    ground.Car(1).SetControlMode(localPhysics, true);
    // The state is read back out of the new model, so the checks below see what it was given and
    // not the values that were still in the vehicle.
    ground.Car(1).ReadModelState();
    EXPECT_NEAR(ground.Car(1).angularVelocity.y, 0.3, 0.01);
    EXPECT_NEAR(ground.Car(1).GetReferencePosition().x, 50, 0.01);
    EXPECT_NEAR(ground.Car(1).GetSpeed(), 20, 0.01);
}

TEST(VehicleLife, APackedCarCanBeReadAgainDuringTheSession) {
    Session session(1, [](StartFolder& folder) {
        const std::string wren = "Forgeyard\\Vehicles\\Wren\\";
        std::vector<PackedFile> files;
        for (const char* const name : {"wren.hdv", "wren.pm", "wren_engine.ini", "wren_gears.ini"}) {
            files.push_back({name, folder.Read(wren + name)});
            // The loose file goes once its bytes are in the list, so that the archive is the only
            // place left to read it from.
            ASSERT_TRUE(DeleteFileForced(folder.Path() + wren + name));
        }
        folder.Write(wren + "physics.mas", PackArchive(files, true));
    });
    session.SetUpWeekend(1, 5);
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    GarageSetup setup;
    ASSERT_TRUE(LoadSetupForSlot(nullptr, setupSelection.TempGarageFile, false, nullptr, false, setup));
    EXPECT_GT(setup.GetGearRatio(GarageSetup::Gear1), 0) << "as the garage loads a setup";
    // The AI's car makes its full model only now, long after loading, and has to find the packed
    // files once more.
    session.Car(1).SetControlMode(localPhysics, true);
    EXPECT_EQ(session.Car(1).model->GetSlot(), &session.Slot(1)) << "as a person takes a car of the AI";
}

TEST(VehicleLife, AllFilesOfACarMayLieInAnArchiveOfAFolderAboveItsOwn) {
    Session session(1, [](StartFolder& folder) {
        const std::string wren = "Forgeyard\\Vehicles\\Wren\\";
        std::vector<PackedFile> files{{"Larkfield.ini", "size=1\nlat=(0,0.5,-2)\n"}};
        for (const platform::FolderEntry& file : platform::ListFolder(folder.Path() + wren)) {
            // The vehicle file itself stays where it is, so that the car can still be found; the
            // other files move to the archive one folder up.
            if (file.folder || EndsWithNoCase(file.name, ".veh")) continue;
            files.push_back({file.name, folder.Read(wren + file.name)});
            // The added line gives a value that the test can recognise. If the sound later has
            // 0.25, its file has come out of the archive. The lateral offset of 0.5 in the track's
            // file does the same for the AI.
            if (file.name == "wren.sfx") files.back().bytes += "\nScrubFreq=(0.25,1,1,1)\n";
            ASSERT_TRUE(DeleteFileForced(folder.Path() + wren + file.name));
        }
        folder.Write("Forgeyard\\Vehicles\\shared.mas", PackArchive(files, true));
    });
    session.SetUpRace(1, 1);
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    EXPECT_EQ(session.Slot(1).aiDriver->learning.learnedOffsets, std::vector<float>{0.5f});
    EXPECT_TRUE(session.RunUntil([&] { return session.Car(1).GetSpeed() > 20; }, 60));
    session.Car(1).SetControlMode(localPhysics, true);
    for (const int i : {0, 1}) {
        const Vehicle& car = session.Car(i);
        EXPECT_EQ(car.sound->scrubFrequency[0], 0.25f);
        EXPECT_TRUE(ContainsNoCase(car.graphics->skinName, "wren_"));
        EXPECT_EQ(car.model->GetSlot(), &session.Slot(i));
    }
    EXPECT_THAT(session.ReadTrace(), Not(HasSubstr("Could not find tire file"))) << "on slip curves only";
}

TEST(VehicleLife, ABlownEngineIsNoBetterForTheOtherDriver) {
    ProvingGround ground;
    ground.Open();
    Vehicle& car = ground.Car();
    // A failing engine may be blown at once or show one of three effects first, so any of these
    // signs will do.
    const auto showsFailure = [&] {
        return car.model->IsEngineBlown() || car.model->GetEngineFailureEffect1() != 0 ||
               car.model->GetEngineFailureEffect2() != 0 || car.model->GetEngineFailureEffect3() != 0;
    };
    ground.Put(0, {0, 0, 0}, 40);
    ground.Slot().ToggleAIControl();
    // The timer runs out while the AI drives, and the change back has to bring the failure into
    // the player's model.
    car.failureTimers[Vehicle::engineFailure] = -1;
    ground.Slot().ToggleAIControl();
    ground.Run(0.1);
    EXPECT_TRUE(showsFailure());

    // BlowEngine may only weaken the engine at first, so it is called again before each look until
    // the engine is really gone.
    const auto blow = [&] { return car.model->BlowEngine(), car.model->IsEngineBlown(); };
    ASSERT_TRUE(ground.RunUntil(blow, 1)) << "it may limp on first";
    ground.Slot().ToggleAIControl();
    // Even at full throttle the AI's side must get no drive out of the engine that the player's
    // model has blown.
    EXPECT_LE(car.GetReferenceEngineTorque(600, 1), 0);
    EXPECT_EQ(car.damageState, Vehicle::majorDamage);
}

TEST(VehicleLife, TheAIStartsTheEngineThatThePlayerHasStalled) {
    ProvingGround ground;
    ground.Open();
    // Automatic shifting and the automatic clutch are switched off, as either could keep the
    // engine alive. Standing in second gear with the brake full on then stalls it.
    playerFile->shiftMode.SetClamped(0), playerFile->autoClutch.SetClamped(0);
    ground.Full().ApplyDriverAids();
    ground.Put(0, {0, 0, 0});
    ground.Full().RequestGear(2, GearReason::direct);
    ground.Drive(0, 0, 0, 1);
    ground.Run(1.5);
    const Vehicle& car = ground.Car();
    EXPECT_NEAR(car.engineSpeed, 0, 0.1);
    ground.Slot().ToggleAIControl();
    EXPECT_TRUE(ground.RunUntil([&] { return car.engineSpeed >= car.idleSpeed; }, 5));
}

TEST(VehicleLife, ThePlayersButtonsReachTheCar) {
    Session session;
    ASSERT_TRUE(session.Load());
    const Vehicle& car = session.Car();
    // The tap is followed by 0.3 s of game time, because a control acts only when the steps read
    // it.
    const auto press = [&](Control control) { TapControl(control), session.Run(0.3); };
    EXPECT_TRUE(car.IsInGarage() && car.IsSpeedLimiterOn());
    press(CC_ToggleAIControl), press(CC_ToggleAIControl);
    EXPECT_TRUE(car.IsInGarage() && car.IsSpeedLimiterOn()) << "the AI has not moved off yet";
    session.Run(3);
    press(CC_AutoPit), press(CC_AutoPit);
    EXPECT_TRUE(car.IsSpeedLimiterOn()) << "who takes over in the pit lane may not speed there";
    press(CC_SpeedLimiter);
    EXPECT_FALSE(car.IsSpeedLimiterOn());
    const int bias = car.model->GetBrakeBiasSetting();
    press(CC_BiasRearward);
    EXPECT_EQ(car.model->GetBrakeBiasSetting(), bias + 1);
    playerFile->throttleControl.SetClamped(2);
    // One tap raises the level by one and starts over after the highest: from the 2 set above it
    // goes to 3, then to 0.
    for (const int level : {3, 0}) {
        press(CC_TractionControl);
        EXPECT_EQ(car.model->GetDriverAid(aidThrottleControl), level);
    }
    // The level has its own two bits above the lowest two. They still show 3 although the level is
    // back at 0.
    EXPECT_EQ(session.Slot().statusBits >> 2 & 3, 3u) << "the lap remembers the highest";
    press(CC_Headlights);
    EXPECT_TRUE(car.frameState.headlightsOn);
    HoldControl(CC_AdjustSeatAft, true);
    session.Run(4);
    EXPECT_FLOAT_EQ(playerFile->seatAdjustmentAft, session.Slot().seatLimits.aftMaximum);
    press(CC_Ignition);
    EXPECT_FALSE(car.model->IsEngineRunning());
    press(CC_ToggleAIControl);
    EXPECT_EQ(car.controlMode, aiKinematic);
}

TEST(VehicleLife, TheWindKeyDoesNotPushWhoHasItsThrottleThere) {
    ProvingGround ground;
    ground.Open();
    Vehicle& car = ground.Car();
    ground.Put(0, {0, 0, 0}, 40);
    for (const bool isThrottle : {false, true}) {
        // In the second round the same key is also the throttle, and the tap must then leave the
        // wind as it is. The first round shows that it does act otherwise.
        if (isThrottle) controller->assignments[CC_Throttle].current = {0, ScanCode::w};
        car.windFront = {};
        TapKey(ScanCode::w);
        ground.Run(0.02);
        EXPECT_EQ(car.windFront == Vec3(), isThrottle);
    }
}

TEST(VehicleLife, WhoBrakesOnTheGridOrAtAClosedPitExitStartsForwards) {
    // The controls are declared before the session and so outlive the car's model, which is handed
    // their address.
    VehicleControls controls;
    controls.brake = 1;
    Session session;
    session.SetUpRace(1, 3);
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    controller->autoReverse.SetClamped(1);
    static_cast<HighDetailVehicle&>(*session.Car().model).SetControls(&controls);
    session.Run(2);
    ASSERT_LT(game->GetSessionPhase(), SessionPhase::green);
    // With automatic reverse, a held brake at a standstill would engage reverse. Before the start
    // the gear has to stay in neutral.
    EXPECT_EQ(session.Car().gear, 0);

    ASSERT_TRUE(session.RunUntil([] { return game->GetSessionPhase() == SessionPhase::green; }, 60));
    for (const bool atExit : {true, false}) {
        const Waypoint* lane =
            aiDatabase->ScanNearestWaypoint(steward->lights.pitExitPosition.value(), Waypoint::firstPitLane);
        // One waypoint back the car waits at the closed exit and stays in neutral. Ten back it
        // merely stands in the lane, and there the held brake does give reverse.
        for (int i = 0; i < (atExit ? 1 : 10); ++i) lane = lane->prev;
        session.Slot().pitState->SetInGarage();
        session.Car().SetReferencePose(lane->lines[0].orientation, lane->position, true);
        // The exit must be closed at this moment, or the two places would not differ.
        ASSERT_TRUE(steward->GetClosedPitExit());
        session.Run(2);
        EXPECT_EQ(session.Car().gear, atExit ? 0 : -1);
    }
}

TEST(VehicleLife, WhoIsPutBackToTheStartFromAPitStopIsHeldByHisBrakes) {
    Session session;
    playerFile->holdBrakes.SetClamped(true);
    ASSERT_TRUE(session.Load());
    VehicleSlot& slot = session.Slot();
    // The stop is set by hand, without driving to the pit. The hold that belongs to it must not
    // survive the way back to the start, where the player's own setting for the brakes counts.
    slot.pitState->state = PitStatus::stopped;
    slot.vehicle->SetHold(true);
    slot.ResetToStart();
    EXPECT_EQ(slot.vehicle->model->GetHoldState(), AdvancedVehicleModelBase::heldByBrakes);
}

TEST(VehicleLife, TakenBackFromTheAIAtSpeedItsWheelsRollOn) {
    Session session;
    ASSERT_TRUE(session.Load());
    const Vehicle& car = session.Car();
    for (int turn = 0; turn < 4; ++turn) {  // each time at another angle of the wheels
        session.HandPlayerToAI();
        session.Run(0.5);
        ASSERT_TRUE(session.RunUntil([&] { return car.GetSpeed() > 20; }, 60));
        session.Slot().ToggleAIControl();
        // The spin is taken right after the change and before any step, and serves as the measure
        // for the four wheels. A wheel that has stopped gives a quotient of 0, one that turns
        // backwards a negative one.
        const double spin = car.model->GetWheelSpin(0);
        session.Step();
        for (int wheel = 0; wheel < 4; ++wheel) EXPECT_NEAR(car.model->GetWheelSpin(wheel) / spin, 1, 0.2);
    }
}

TEST(VehicleLife, AnOpponentQualifiesWithTheSetupThatItsMakerGivesForThat) {
    constexpr int wing = 9, qualifyingWing = 2;
    Session session(1, [](StartFolder& folder) {
        folder.Write("Forgeyard\\Vehicles\\Wren\\Larkfield.qual.svm", "[REARWING]\nRWSetting=2\n");
    });
    playerFile->Current().numQualSessions.SetClamped(1);
    session.SetUpWeekend(1, 1);
    ASSERT_TRUE(session.Load());
    std::vector<int> wings;
    // The wing is noted once before the first advance, so three sessions give three entries. The
    // special setup must go again after qualifying.
    do wings.push_back(session.Car(1).setup->general[GarageSetup::RW].chosen);
    while (session.Advance());
    EXPECT_THAT(wings, testing::ElementsAre(wing, qualifyingWing, wing));
}

TEST(VehicleLife, APrivatePracticeHidesTheOpponentsUntilTheRace) {
    Session session;
    session.SetUpWeekend(1, 1);
    playerFile->Current().privatePractice.SetClamped(1);
    ASSERT_TRUE(session.Load());
    EXPECT_TRUE(session.Slot(0).shown && !session.Slot(1).shown);
    while (session.Advance()) continue;
    EXPECT_TRUE(session.Slot(0).shown && session.Slot(1).shown);
}

TEST(VehicleLife, KnowsWhereItIsAndFindsItsWayBackToTheGarage) {
    Session session;
    session.SetUpWeekend(1, 5);
    ASSERT_TRUE(session.Load());
    const Vehicle& car = session.Car(1);
    const VehicleScoring& scoring = *session.Slot(1).scoring;
    ASSERT_TRUE(session.RunUntil([&] { return !car.IsInGarage() && car.IsOnPitLane(); }, 600));
    ASSERT_TRUE(session.RunUntil([&] { return scoring.sector == 1; }, 120));
    float distance = car.GetTrackDistance(), time = car.GetLapTimeAtPosition();
    session.Run(0.2);
    // In 0.2 s at 30 m/s the distance should grow by 6 m. The check uses the speed at the end,
    // hence the tolerance of 1 m.
    EXPECT_NEAR(car.GetTrackDistance() - distance, 0.2 * car.GetSpeed(), 1);
    EXPECT_NEAR(car.GetLapTimeAtPosition() - time, 0.2, 0.08);
    // A cosine above 0.98 means that the car points within about 11 degrees of the road's
    // direction.
    EXPECT_GT(car.GetHeadingCosine(), 0.98);
    EXPECT_FALSE(car.IsOffPath() || car.IsOnPitLane());

    session.Slot(1).Restart(false, true);
    EXPECT_TRUE(car.IsInGarage());
    EXPECT_TRUE(session.Slot(1).pitState->inPitLane);
    session.Run(0.1);
    EXPECT_NE(scoring.sector, 1) << "race control saw it pass the lines";
    EXPECT_LE(scoring.bestLap, 0) << "and gave it no time for that";
    EXPECT_FALSE(aiDatabase->ignoreHint);

    // A car that is beyond the pit entry goes back over the finish line on the track. That gives it no lap
    // time.
    const Waypoint* beforeLine = aiDatabase->GetWaypoint(0);
    while (beforeLine->sectorId != 2) beforeLine = beforeLine->prev;
    session.Car(1).SetReferencePose({}, beforeLine->prev->prev->position, true);
    session.Slot(1).pitState->inPitLane = false;
    // The scoring is set as if the car were on the last sector of a timed lap. Restarting takes it
    // over the line, which must count the lap but give no time for it.
    session.Slot(1).scoring->sector = 2, session.Slot(1).scoring->lapTiming = lapTimed;
    const int laps = scoring.laps;
    session.Slot(1).Restart(false, true);
    EXPECT_EQ(scoring.laps, laps + 1) << "just the lap that it was on";
    EXPECT_LE(scoring.bestLap, 0);
}

TEST(VehicleState, MovesARemoteVehicleAndPosesAReplayedOne) {
    ProvingGround ground;
    ground.Open();
    Vehicle &sender = ground.Car(0), &receiver = ground.Car(2);
    ground.Put(0, {0, 0, 0}, 30);
    ground.Drive(0, 0.02, 0.5, 0);
    ground.Run(1);
    sender.DetachPart(Vehicle::rearWingPart);
    GameEvent state = ground.Slot(0).PackState(ground.Time());

    const Vec3 parked = receiver.position;
    receiver.SetControlMode(replayPlayback);
    ground.Slot(2).ApplyState(state, ground.Time());
    receiver.FillFrameState();
    // A replayed vehicle changes only what is shown: its frame state takes the sender's place,
    // while the vehicle itself stays parked.
    EXPECT_EQ(receiver.position, parked);
    EXPECT_LT((receiver.frameState.position - sender.position).Length(), 0.1);
    EXPECT_EQ(receiver.frameState.partStates, sender.partStates);
    EXPECT_NEAR(receiver.frameState.wheels[3].pose.position.y, sender.frameState.wheels[3].pose.position.y,
                0.005);

    receiver.SetControlMode(remoteVehicle);
    ground.Slot(2).ApplyState(state, ground.Time());
    // In remote mode the same state moves the vehicle itself.
    EXPECT_LT((receiver.position - sender.position).Length(), 0.1);
    // The jump is many times longer than the car. If the collision shape still reached back to the
    // old place, its radius would be far above 5 m.
    EXPECT_LT(receiver.UpdateCollisionGeometry().radius, 5) << "it does not sweep through its jump";
    EXPECT_EQ(receiver.gear, sender.gear);
    EXPECT_NEAR(receiver.engineSpeed, sender.engineSpeed, 0.2);
    // The receiver gets half a tank and not the sender's fuel level.
    EXPECT_EQ(receiver.fuel, receiver.fuelCapacity / 2);
    EXPECT_TRUE(receiver.IsPartOff(Vehicle::rearWingPart));

    LocationState broken = LocationState::Read(state);
    // A state with a position that is not a number must not get into the vehicle, so the last good
    // position has to stay.
    broken.position.x = NAN;
    broken.Write(state);
    ground.Slot(2).ApplyState(state, ground.Time());
    EXPECT_TRUE(receiver.position.IsFinite());
}

TEST(VehicleState, IsSeenHeardAndReportedInBothModels) {
    // The record is laid out at fixed byte offsets, so a member that is added or moved in front of
    // these is caught when the test is compiled.
    static_assert(offsetof(PluginTelemetry, gear) == 352 && offsetof(PluginTelemetry, fuel) == 524 &&
                  offsetof(PluginTelemetry, sector) == 600 && offsetof(PluginTelemetry, wheels) == 848);
    ProvingGround ground;
    ground.Open();
    for (const int i : {ProvingGround::full, ProvingGround::simplified}) {
        SCOPED_TRACE(i);
        const Vehicle& car = ground.Car(i);
        // The set holds each kind once and in rising order, which is why the list of two kinds
        // further down can be compared as it stands.
        const auto kinds = [&] {
            std::set<int> found;
            for (const SoundCue& cue : car.frameState.cues) found.insert(cue.kind);
            return found;
        };
        dynMan->SetViewedSlot(&ground.Slot(i));
        ground.Run(1);
        EXPECT_THAT(kinds(), testing::IsEmpty());
        ground.Put(i, {50.f * float(i), 0, 0}, 25);
        ground.Run(0.5);
        EXPECT_THAT(kinds(), testing::ElementsAre(18, 21)) << "wind and road";
        EXPECT_GT(car.frameState.effects.wheels[0].slideSpeed, 15) << "it raises dust";
        const FrameWheelRecord& wheel = car.frameState.wheels[0];
        // The wheel's pose is relative to the car, so it is turned and shifted into the world
        // before its height is compared.
        const Vec3 centre = car.orientation * Vec3(wheel.pose.position) + car.position;
        EXPECT_NEAR(centre.y, 0.29, 0.012) << "it is drawn on the ground";
        EXPECT_NEAR(car.graphics->body.position.y, 0, 0.02);
        EXPECT_EQ(wheel.samples.size(), 504u);

        ground.Drive(i, 0.3, 0, 1);
        ground.Run(0.4);
        EXPECT_THAT(kinds(), testing::Contains(41)) << "skidding";
        EXPECT_GT(car.frameState.effects.wheels[0].skid, 0);
        EXPECT_GT(wheel.pose.upright.GetEuler().y, 0.15) << "steered to the right";
        EXPECT_EQ(wheel.springSpeed != 0, i == ProvingGround::full);
        // The material is shared by both cars, so its road sound is set back after the two trials.
        // The short run lets the skid be worked out anew for the changed ground.
        const auto smokesOn = [&](int32_t roadSound) {
            specialFX->materials.at(0).roadSound = roadSound;
            ground.Run(0.02);
            return car.frameState.effects.wheels[0].skid > 0;
        };
        // On wet ground the full model leaves no skid and the simplified one still does, so the
        // result must differ from the question whether this is the full car.
        EXPECT_NE(smokesOn(TerrainMaterial::wet), i == ProvingGround::full);
        EXPECT_TRUE(smokesOn(TerrainMaterial::rumble)) << "kerbs take rubber like the road";
        specialFX->materials.at(0).roadSound = TerrainMaterial::dry;

        PluginTelemetry record;
        car.FillPluginTelemetry(record);
        EXPECT_STREQ(record.trackName, "Larkfield Ring");
        EXPECT_FLOAT_EQ(float(record.localVelocity[2]), car.localVelocity.z);
        EXPECT_EQ(double(record.requested.brake), 1);
        EXPECT_NEAR(double(record.wheels[1].tireLoad), car.wheels[1].load, 1);
        // Only the full model has an oil temperature to report; for the simplified one it stays at
        // 0 or below.
        EXPECT_EQ(record.oilTemperature > 0, i == ProvingGround::full);
    }
}

}  // namespace
