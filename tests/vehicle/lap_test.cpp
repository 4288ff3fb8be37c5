// The player's car on the example track, from a person's inputs to the rules of the pit lane.
#include <gmock/gmock.h>

#include <climits>
#include <cstring>
#include <thread>

#include "../tyre/smalltire.h"
#include "foundation/text.h"
#include "provingground.h"
#include "racecontrol/vehiclescoring.h"
#include "support/testdriver.h"
#include "support/testinput.h"
#include "tyre/quasistatic/quasistatictiremodel.h"
#include "tyre/rigidring/rigidringtire.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

namespace {

using testing::HasSubstr;

// The callers run this once their session exists and before they load it, so that the car is
// loaded with these settings at 0 and takes the test driver's steering and braking as they come.
void DriveOnOwn() {
    for (PFLong* aid : {&playerFile->steeringHelp, &playerFile->brakeHelp, &playerFile->autopit,
                        &playerFile->invulnerability})
        aid->SetClamped(0);
}

// Passes the driver's inputs on, and sees to it that the speed limiter is on in the pit lane, and only there.
void Operate(TestWheel& wheel, const Session& session, const TestDriver::Inputs& inputs) {
    wheel.Drive(inputs.steering, inputs.throttle, inputs.brake);
    // A tap flips the limiter, so it is given only when the car and the rule disagree. Looking at
    // one step in 100 leaves time for a tap to take effect; a look at the very next step might
    // still find the old state and tap it back.
    const bool looks = game->GetStepCounter() % 100 == 0;
    if (looks && session.Car().IsSpeedLimiterOn() != session.Slot().pitState->inPitLane)
        TapControl(CC_SpeedLimiter);
}

// Gives the tread that is gone from the driven wheels after the first 200 m out of the garage.
double PullAway(Session& session) {
    DriveOnOwn();
    // ASSERT_TRUE needs a function that returns void, so a failed load leaves this one by an
    // exception that carries the trace.
    if (!session.Load()) throw std::runtime_error(session.ReadTrace());
    const Vehicle& car = session.Car();
    TestWheel wheel;
    TestDriver driver(car);
    session.beforeStep = [&] { Operate(wheel, session, driver.Drive()); };
    EXPECT_TRUE(session.RunUntil([&] { return car.odometer > 200; }, 30)) << car.odometer;
    EXPECT_LT(driver.GetStray(), 1.5);
    // The hook refers to the wheel and the driver of this function, while the session belongs to
    // the caller. It has to be emptied before those two are gone.
    session.beforeStep = {};
    // The model gives the share of tread that is left, 1 for a new tyre. With 0.9999 and 0.9998
    // left the result is 0.0003; two new tyres give 0.
    return 2 - car.model->GetTireWear(2) - car.model->GetTireWear(3);
}

TEST(Lap, RingTyresWearAsTheRulesSay) {
    std::vector<double> worn;
    for (const int multiplier : {0, 1, 7}) {
        Session session;
        playerFile->Current().tireWearMultiplier.SetClamped(multiplier);
        worn.push_back(PullAway(session));
    }
    EXPECT_NEAR(worn[0], 0, 1e-12);
    EXPECT_GT(worn[1], 1e-9);
    // A quotient from 6 to 8 passes: if the drive at multiplier 1 takes 1e-6, the one at 7 may
    // take 6e-6 to 8e-6.
    EXPECT_NEAR(worn[2] / worn[1], 7, 1);
}

TEST(Lap, IsBegunOnTyresWhoseTablesHaveJustBeenMade) {
    Session session(1, [](StartFolder& folder) {
        folder.Write("small.tgm", SmallTireText());
        QuasiStaticTireModel model(false);
        model.analyse = true;
        ASSERT_TRUE(model.ReadFile("small.tgm"));
        // Each job is called until it returns true, as one call may do only a part of it. A job
        // that is still not done after 501 calls fails the test instead of looping for ever.
        for (uint32_t job = 0; job < 6; ++job)
            for (int calls = 0; !model.GenerateLookupJob(job); ++calls) ASSERT_LT(calls, 500);
        for (const std::string axle : {"front", "rear"})
            ASSERT_TRUE(model.WriteFile("Forgeyard\\Vehicles\\Wren\\wren_" + axle + ".tgm", false));
    });
    // The rear file is first read by itself. A car whose tyre file is no good would still drive,
    // and the run below would then say nothing about the new tables.
    RigidRingTire tire;
    tire.LoadFromFile(nullptr, "Forgeyard\\Vehicles\\Wren\\wren_rear.tgm", 0.3, 1, 1, 150000, 298);
    ASSERT_TRUE(tire.IsLoaded()) << "else the car would go on slip curves";
    PullAway(session);
}

// A front tyre that slides grows hot, and slides the more for it.
TEST(Lap, ABeginnerWhoHoldsTheThrottleDoesNotOverheatHisTyres) {
    constexpr double tooHot = 110;  // °C
    Session session;
    session.SelectTrack("Rookmoor");
    session.SetUpRace(0, 9);  // on slip curves
    playerFile->steeringHelp.SetClamped(3), playerFile->brakeHelp.SetClamped(2);
    session.stepsPerFrame = 80;
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    TestWheel wheel;
    session.beforeStep = [&] { wheel.Drive(0, 1, 0); };
    // Five laps within 200 s mean 40 s a lap on average at the most, so a car that merely crawls
    // round on cool tyres does not pass.
    ASSERT_TRUE(session.RunUntil([&] { return session.Slot().scoring->laps == 5; }, 200));
    for (int i = 0; i < 4; ++i) EXPECT_LT(session.Car().model->GetTireTemperatureMean(i), tooHot) << i;
    session.beforeStep = {};
}

TEST(Lap, GoesOverTheKerbsAndThroughThePitLane) {
    Session session;
    DriveOnOwn();
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    const Vehicle& car = session.Car();
    const float fuel = car.fuel;
    TestWheel wheel;
    TestDriver driver(car);
    double onKerbs = 0, onGrass = 0, inPitLane = 0;  // s
    float topSpeed = 0;
    session.beforeStep = [&] {
        Operate(wheel, session, driver.Drive());
        // A wheel counts only while it carries load and has a surface; the order of the tests also
        // keeps a null surface from being read. Two wheels on the kerb in one step still add a
        // single step length.
        const auto isOn = [&](std::string_view material) {
            return std::ranges::any_of(car.wheels, [&](const VehicleWheelState& each) {
                return each.load > 0 && each.surface && each.surface->materialNames == material;
            });
        };
        onKerbs += isOn("KERB") * Game::stepLength, onGrass += isOn("GRASS") * Game::stepLength;
        // The car starts in the pit lane. The first 1000 m are left out, so that only its return
        // at the end of the lap is timed.
        if (car.odometer > 1000) inPitLane += session.Slot().pitState->inPitLane * Game::stepLength;
        topSpeed = std::max(topSpeed, car.GetSpeed());
    };
    ASSERT_TRUE(session.RunUntil([&] { return driver.HasArrived(); }, 150))
        << car.odometer << " m, " << driver.GetStray() << " m beside the route";

    EXPECT_GT(onKerbs, 3);
    EXPECT_LT(onGrass, onKerbs);
    EXPECT_GT(inPitLane, 15);
    EXPECT_FALSE(session.Slot().pitState->inPitLane) << "it has left it again";
    EXPECT_GT(topSpeed, 35);
    EXPECT_EQ(session.Slot().scoring->laps, 1);
    // This allows from one lap length up to 200 m more, which leaves room for the way out of the
    // garage and through the pit lane.
    EXPECT_NEAR(car.odometer, aiDatabase->lap_length + 100, 100);
    EXPECT_LT(car.fuel, fuel);
    EXPECT_EQ(car.lastImpact.time, 0) << "it has touched nothing";
}

// The player drives with a beginner's aids and only holds the throttle.
TEST(Lap, TheAidsLeaveTheStraightsFastAndDriveThePitStop) {
    Session session;
    session.SetUpRace(1, 5);
    playerFile->steeringHelp.SetClamped(3), playerFile->brakeHelp.SetClamped(2);
    playerFile->autopit.SetClamped(1);
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    ASSERT_TRUE(session.RunUntil([] { return game->GetSessionPhase() == SessionPhase::green; }, 60));
    Vehicle& car = session.Car();
    const auto place = [&](const Waypoint& waypoint, float left, float speed) {
        car.SetReferencePose(waypoint.lines[0].orientation, waypoint.position - waypoint.perpendicular * left,
                             true);
        car.SetForwardSpeed(speed);
    };
    HoldKey(ScanCode::a, true);
    place(aiDatabase->waypoints[0], 0, 35);
    float topSpeed = 0;
    // The highest speed is kept over the steps, because the car may be braking for a corner when
    // the 15 s are over. It starts at 35 m/s, so more than 40 shows that it has gained speed by
    // itself.
    session.beforeStep = [&] { topSpeed = std::max(topSpeed, car.GetSpeed()); };
    session.Run(15);
    EXPECT_GT(topSpeed, 40);

    // The player has come to the left edge of the pit lane, where that runs beside the road.
    const Waypoint* lane =
        &*std::ranges::find(aiDatabase->waypoints, Waypoint::firstPitLane, &Waypoint::branchId);
    // Measures from the current lane waypoint to the nearest one of the main path. The loop below
    // follows the lane until that gap reaches 16.5 m, so the car is not put down where the lane
    // still branches off.
    const auto distanceFromRoad = [&] {
        const Waypoint* road = aiDatabase->ScanNearestWaypoint(lane->position, Waypoint::mainPath);
        return (lane->position - road->position).Length();
    };
    while (distanceFromRoad() < 16.5f) lane = lane->next;
    VehiclePitState& pit = *session.Slot().pitState;
    pit.RequestPitStop();
    // The model of a loaded car takes a changed aid only through ApplyDriverAids. With the
    // steering help gone, the autopit has to bring the car from the edge of the lane to its stop.
    playerFile->steeringHelp.SetClamped(0);
    car.model->ApplyDriverAids();
    place(*lane, 3, 15);
    EXPECT_TRUE(session.RunUntil([&] { return pit.state == PitStatus::stopped && pit.stop.accepted; }, 60))
        << "in state " << pit.state;
    EXPECT_EQ(car.lastImpact.time, 0) << "it has touched nothing";
}

TEST(Lap, SteeringHelpLetsACarTurnRoundOnTheRoad) {
    Session session;
    playerFile->steeringHelp.SetClamped(2), playerFile->spinRecovery.SetClamped(0);
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    Vehicle& car = session.Car();
    const Waypoint& place = aiDatabase->waypoints[60];
    const Vec3 ahead = (place.next->position - place.position).Normalized();
    for (const float side : {1.0f, -1.0f}) {
        Vec3 backwards = place.lines[0].orientation;
        backwards.y += pi;
        // The car faces against the traffic and stands 3 m from the middle, on the side whose sign
        // it also steers by. Its turn thus leads across the road and not off it.
        car.SetReferencePose(backwards, place.position + place.perpendicular * (side * 3), true);
        session.Run(0.5);
        TestWheel wheel;
        // Half throttle below 4 m/s and none above it keep the car at a walking pace to turn in.
        // The wheel lives for one round only, so the hook is emptied at the end of the round.
        session.beforeStep = [&] { wheel.Drive(side, car.GetSpeed() < 4 ? 0.5 : 0, 0); };
        // Forward is the negative third column of the orientation. A cosine above 0.95 means that
        // the car points within about 18 degrees of the road's direction.
        const auto isRound = [&] { return Dot(-car.orientation.Column(2), ahead) > 0.95f; };
        EXPECT_TRUE(session.RunUntil(isRound, 10)) << "to side " << side;
        session.beforeStep = {};
        EXPECT_EQ(car.lastImpact.time, 0) << "it has touched nothing";
    }
}

using State = std::array<float, 17>;

// Gives the state of every car after every step.
std::vector<State> Record(Session& session, int seconds, int stepsPerFrame,
                          const std::function<TestDriver::Inputs(size_t step)>& drive) {
    TestWheel wheel;
    // The session is kept from running frames by itself, so that the loop alone decides after
    // which steps a frame comes.
    session.stepsPerFrame = INT_MAX;
    std::vector<State> states;
    for (int step = 0; step < seconds * Game::stepsPerSecond; ++step) {
        Operate(wheel, session, drive(size_t(step)));
        session.Step();
        // As in the program, the frames draw their random numbers on another thread than the steps.
        if (step % stepsPerFrame == 0) std::thread([] { game->RunPass(); }).join();
        // The rows of a step follow one another by car. With four active cars, row 10 is car 2
        // after step 2, counted from 0.
        for (int i = 0; i < dynMan->GetActiveCount(); ++i) {
            const Vehicle& car = session.Car(i);
            const Vec3 &p = car.position, &a = car.angles, &v = car.velocity, &w = car.angularVelocity;
            states.push_back({p.x, p.y, p.z, a.x, a.y, a.z, v.x, v.y, v.z, w.x, w.y, w.z, car.engineSpeed,
                              car.fuel, car.wheels[0].load, car.wheels[2].spinSpeed, car.wheels[3].tread});
        }
    }
    return states;
}

void ExpectSameBits(const std::vector<State>& first, const std::vector<State>& second) {
    const auto same = [](const State& a, const State& b) { return std::memcmp(&a, &b, sizeof a) == 0; };
    // A failure shows the index of the first row that differs, which leads to the step and the
    // car. Comparing bytes is stricter than comparing floats: 0 and -0 count as different, and a
    // NaN equals its own copy.
    EXPECT_EQ(std::ranges::mismatch(first, second, same).in1 - first.begin(), std::ssize(first));
}

TEST(Lap, TheSameInputsGiveTheSameStatesAtAnyFrameRate) {
    std::vector<TestDriver::Inputs> inputs;
    const auto drive = [&](int stepsPerFrame) {
        Session session;
        DriveOnOwn();
        EXPECT_TRUE(session.Load());
        TestDriver driver(session.Car());
        const std::vector<State> states = Record(session, 40, stepsPerFrame, [&](size_t step) {
            if (step == inputs.size()) inputs.push_back(driver.Drive());  // the second run plays them back
            return inputs[step];
        });
        EXPECT_GT(session.Car().odometer, 600);
        return states;
    };
    // This run must be finished before the next begins, because it fills the inputs that the other
    // plays back. Frames every 8 and every 21 steps coincide only once in 168 steps, so the two
    // runs draw at quite different moments.
    const std::vector<State> first = drive(8);
    ExpectSameBits(first, drive(21));
}

TEST(Lap, SoDoTheyInARaceWithAccidents) {
    const auto drive = [&](int stepsPerFrame) {
        Session session;
        DriveOnOwn();
        session.SetUpRace(3, 2);
        playerFile->oldTireModel.SetClamped(false);
        EXPECT_TRUE(session.Load());
        session.RunUntil([] { return game->GetSessionPhase() == SessionPhase::green; }, 60);
        const std::vector<State> states = Record(session, 15, stepsPerFrame, [](size_t step) {
            return TestDriver::Inputs{0.4f * std::sin(float(step) / 300), 1, 0};
        });
        EXPECT_GT(session.Car().lastImpact.time, 0);
        EXPECT_GT(session.Car(1).odometer + session.Car(2).odometer, 200);
        return states;
    };
    // Here the order of the two runs does not matter: the inputs depend on the step number alone,
    // and each run has a session of its own.
    ExpectSameBits(drive(8), drive(21));
}

// Full steering help keeps the car on its line, where another car may stand.
TEST(Lap, ABeginnerGetsPastWhoStandsInHisWay) {
    ProvingGround ground;
    ground.Open();
    playerFile->steeringHelp.SetClamped(3), playerFile->brakeHelp.SetClamped(2);
    ground.Full().ApplyDriverAids();
    const auto place = [&](int car, size_t index) {
        const Waypoint& at = aiDatabase->waypoints[index];
        ground.Put(car, {at.lines[0].point.x, 0, at.lines[0].point.z}, 0, at.lines[0].orientation.y);
    };
    const Vehicle &beginner = ground.Car(ground.full), &other = ground.Car(ground.simplified);
    constexpr size_t middle = 120;  // there the line lies in the middle of the road
    for (const double side : {1.0, -1.0}) {
        place(ground.full, middle), place(ground.simplified, middle + 4);
        const double start = ground.Time();
        EXPECT_TRUE(ground.DriveUntil(12, [&] {
            const bool steers = ground.Time() < start + 2;
            ground.Drive(ground.full, steers * side, 0.3, 0);
            // The beginner's place is taken in the frame of the standing car, where forward is
            // negative z. He is past it once he is more than 6 m in front.
            return other.orientation.TransposeTimes(beginner.position - other.position).z < -6;
        })) << (beginner.position - other.position).Length();
        // The time of an impact stays in the car from round to round, so it is compared with the
        // start of this round.
        EXPECT_LT(beginner.lastImpact.time, start);
    }
}

// A newcomer who drives straight ahead out of the garage hits the pit wall.
TEST(Lap, ANewcomersCarSurvivesTheWalls) {
    Session session;
    playerFile->Current().damageMultiplier.SetClamped(100);
    ASSERT_TRUE(session.Load());
    Vehicle& car = session.Car();
    const auto expectWhole = [&] {
        // Taking the time out and leaving 0 makes the next call demand a new impact; an old one
        // cannot pass for it.
        EXPECT_GT(std::exchange(car.lastImpact.time, 0), 0) << "it has hit something";
        EXPECT_THAT(car.partStates, testing::Not(testing::Contains(Vehicle::partOff)));
        EXPECT_FALSE(car.graphics->AnyPartDetached());
        EXPECT_EQ(car.GetAeroDamage() + car.HasMechanicalDamage(), 0);
        for (int i = 0; i < 4; ++i) {
            const Vec3 shown(car.frameState.wheels[size_t(i)].pose.position);
            EXPECT_LT((shown - car.wheels[size_t(i)].GetMountPoint()).Length(), 0.15) << "wheel " << i;
        }
    };
    HoldKey(ScanCode::a, true);
    session.Run(8);
    expectWhole();

    const Waypoint& straight = aiDatabase->waypoints[0];
    // The angles are in radians: about 17 degrees, nearly square at 86, and 46 to the other side.
    // Each time the car leaves the same spot at 45 m/s.
    for (const float turn : {0.3f, 1.5f, -0.8f}) {
        SCOPED_TRACE(turn);
        car.SetReferencePose(straight.lines[0].orientation + Vec3(0, turn, 0), straight.position, true);
        car.SetForwardSpeed(45);
        session.Run(4);
        expectWhole();
    }
}

TEST(Track, OneThatCannotBeLoadedIsNamedAndTheOthersStillCanBe) {
    const struct {
        const char *scene, *reason;
    } faults[] = {
        {"", "no objects"},
        {"no scene at all\n\x01\x02{{{", "no objects"},
        {"Instance=ROAD\n{\n  MeshFile=gone.gmt CollTarget=True HATTarget=True\n}\n", "gone.gmt"},
    };
    for (const auto& [scene, reason] : faults) {
        SCOPED_TRACE(scene);
        Session session(1, [&](StartFolder& folder) {
            ASSERT_TRUE(WriteBinaryFile(folder.Path() + "Forgeyard\\Locations\\Ruin.scn", scene));
        });
        session.SelectTrack("Ruin");
        testing::internal::CaptureStderr();
        EXPECT_FALSE(session.Load());
        // Both sides are put in capitals, so the test does not depend on how the message spells
        // the file's name.
        const std::string message = UpperCase(testing::internal::GetCapturedStderr());
        EXPECT_THAT(message, HasSubstr("RUIN.SCN"));
        EXPECT_THAT(message, HasSubstr(UpperCase(reason)));
        EXPECT_FALSE(vidMan->trackScene);

        session.Unload();
        session.SelectTrack("Larkfield");
        ASSERT_TRUE(session.Load());
        session.Run(1);
        // The car of 610 kg puts about 1500 N on a wheel at rest. More than 500 N shows that it
        // stands on the new track and is not falling through it.
        EXPECT_GT(session.Car().wheels[0].load, 500);
    }
}

}  // namespace
