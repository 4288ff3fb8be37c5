// The simplified model beside the full one, and what it tells the AI drivers of itself.
#include "foundation/units.h"
#include "provingground.h"
#include "racecontrol/vehiclescoring.h"
#include "sound/vehiclesound.h"

namespace {

constexpr double wheelbase = 2.55;

// 0 for a wheel that rolls freely, -1 for a locked one and above 0 for one that spins. The spin is
// negative when rolling forwards, hence the sign. At 20 m/s a tread speed of 17 m/s gives -0.15.
// Below 5 m/s the divisor stays at 5, which avoids a division by zero at rest.
double Slip(const Vehicle& car, size_t wheel) {
    return -car.wheels[wheel].spinSpeed * car.wheels[wheel].tyreRadius /
               std::max(car.GetForwardSpeed(), 5.f) -
           1;
}

// Seconds at full throttle between the two speeds. The car starts near the ground's +z end and
// drives along -z, so it has more than 5 km before the wall. If it never gets there, the result is
// about the 60 s limit.
template <int from, int to>  // km/h
double Accelerate(ProvingGround& ground, int i) {
    ground.Put(i, {0, 0, 2900}, from / 3.6f);
    const double start = ground.Time();
    ground.DriveUntil(60, [&] {
        ground.Drive(i, 0, 1, 0);
        return ground.Car(i).GetSpeed() >= to / 3.6;
    });
    return ground.Time() - start;
}

double TopSpeed(ProvingGround& ground, int i) {
    // Starts at 234 km/h so that 20 s are enough to settle at the top speed. The driver always
    // returns false, so the whole time is used.
    ground.Put(i, {0, 0, 2900}, 65);
    ground.DriveUntil(20, [&] { return ground.Drive(i, 0, 1, 0), false; });
    return ground.Car(i).GetSpeed() * 3.6;
}

// The way from 200 to 20 km/h. The driver eases off when a wheel begins to lock.
double BrakingDistance(ProvingGround& ground, int i) {
    const Vehicle& car = ground.Car(i);
    // The run begins at 210 km/h, which gives the brake time to build up before the distance
    // counts.
    ground.Put(i, {0, 0, 2900}, 210 / 3.6f);
    double brake = 0.5, start = 0;
    ground.DriveUntil(20, [&] {
        // Overwritten until the speed falls to 200 km/h, so it keeps the last place above it. The
        // car moves towards -z, so the way is `start` minus the final z.
        if (car.GetSpeed() > 200 / 3.6) start = car.position.z;
        // The wheel that is nearest to locking decides for all four.
        const bool locking = std::min({Slip(car, 0), Slip(car, 1), Slip(car, 2), Slip(car, 3)}) < -0.12;
        // The brake is released twice as fast as it is applied, so it hovers just below the point
        // of locking.
        brake = std::clamp(brake + (locking ? -0.06 : 0.03), 0.0, 1.0);
        ground.Drive(i, 0, 0, brake);
        return car.GetSpeed() < 20 / 3.6;
    });
    return start - car.position.z;
}

// The highest lateral acceleration in g, on a circle to the right that is driven faster and faster until the
// car no longer holds it.
template <int radius>
double Cornering(ProvingGround& ground, int i) {
    const Vehicle& car = ground.Car(i);
    // Begins at the speed for 1.2 g, which is 21.7 m/s on a radius of 40 m.
    double target = std::sqrt(1.2 * gravity * radius), best = 0, last = 0, throttle = 0.2;
    // `Put` places the nose, so with z = -2 the car's middle is about level with the centre of the
    // circle, which lies at x = -radius.
    ground.Put(i, {0, 0, -2}, float(target));
    const double start = ground.Time();
    ground.DriveUntil(90, [&] {
        // Metres outside the circle, negative inside. `drift` is its rate of change in m/s, and
        // `last` is replaced in the same expression.
        const double off = (car.position - Vec3(-radius, 0, 0)).Length() - radius;
        const double drift = (off - std::exchange(last, off)) / Vehicle::tickLength;
        // The angle by which the car slides beyond 0.05 rad. It is taken off the steering, so that
        // the driver catches a tail that steps out.
        const double slide = std::max(0.0, std::atan2(car.localVelocity.x, car.GetForwardSpeed()) - 0.05);
        // The wanted speed rises by 0.4 m/s each second, slowly enough for the car to be near its
        // steady state all the time.
        const double missing = (target += 0.4 * Vehicle::tickLength) - car.GetSpeed();
        // This part adds up and finds the throttle that holds the speed. The 0.3 * `missing` below
        // answers at once but isn't kept.
        throttle = std::clamp(throttle + missing * 0.016, 0.0, 1.0);
        // `wheelbase / radius` is the angle without any slip, 0.064 rad on 40 m. Half a metre
        // outside and drifting out at 0.2 m/s, it becomes 0.064 + 0.019 + 0.006 = 0.089 rad.
        ground.Drive(i, wheelbase / radius + 0.038 * off + 0.03 * drift - slide,
                     std::clamp(throttle + 0.3 * missing, 0.0, 1.0), 0);
        // The first 3 s are left out, because the car is still finding its line. After that v² / r
        // uses the radius that is really driven.
        if (ground.Time() > start + 3)
            best = std::max(best, car.velocity.LengthSquared() / (radius + off) / gravity);
        // More than 2 m outside, the car no longer holds the circle.
        return off > 2;
    });
    return best;
}

TEST(SimplifiedModel, ComesNearTheFullOne) {
    // The tolerances are shares of the full model's figure, not absolute values.
    const struct {
        const char* name;
        double (*measure)(ProvingGround&, int);
        double tolerance;
    } figures[] = {
        {"0 to 100 km/h, s", Accelerate<0, 100>, 0.15},
        {"100 to 200 km/h, s", Accelerate<100, 200>, 0.08},
        {"top speed, km/h", TopSpeed, 0.02},
        {"200 to 20 km/h, m", BrakingDistance, 0.16},
        {"circle of 40 m, g", Cornering<40>, 0.08},
        {"circle of 120 m, g", Cornering<120>, 0.08},
    };
    for (const auto& [name, measure, tolerance] : figures) {
        // A new session for each figure, so that fuel, wear and heat from one don't change the
        // next.
        ProvingGround ground;
        ground.Open();
        const double full = measure(ground, ProvingGround::full);
        // Out of the way, since the other car drives the same road at x = 0.
        ground.Put(ProvingGround::full, {1000, 0, 0});
        const double simplified = measure(ground, ProvingGround::simplified);
        std::printf("%-20s full %7.2f  simplified %7.2f\n", name, full, simplified);
        EXPECT_NEAR(simplified, full, tolerance * full) << name;
    }
}

TEST(SimplifiedModel, DoesWhatItsTablesPromise) {
    ProvingGround ground;
    ground.Open();
    constexpr int i = ProvingGround::simplified;
    const Vehicle& car = ground.Car(i);
    const Vec3 level(0, -gravity, 0);
    // Sums `rate` over the speeds in steps of 0.1 m/s, each taken at its middle. With 1 / a this
    // gives a time and with v / a a distance: at a steady 5 m/s², 100 to 200 km/h would take 27.8
    // / 5 = 5.6 s.
    const auto integrate = [](float from, float to, auto rate) {
        double sum = 0;
        for (float speed = from / 3.6f + 0.05f; speed < to / 3.6f; speed += 0.1f) sum += 0.1 * rate(speed);
        return sum;
    };
    // The estimates are made before the drives, while the car is still as `Open` left it.
    const double time =
        integrate(100, 200, [&](float v) { return 1 / car.EstimateAcceleration(v, 0, 0, level, 1); });
    const double way =
        integrate(20, 200, [&](float v) { return v / car.EstimateDeceleration(v, 0, 0, level, 1); });
    // The corner speed is turned into g, the unit that `Cornering` returns.
    const double corner = std::pow(car.EstimateCornerSpeed(level, 0, 1 / 40.f, 1), 2) / 40 / gravity;
    EXPECT_NEAR((Accelerate<100, 200>(ground, i)), time, 0.15 * time);
    EXPECT_NEAR(BrakingDistance(ground, i), way, 0.15 * way);
    EXPECT_NEAR(Cornering<40>(ground, i), corner, 0.08 * corner);

    // Gravity as the estimates take it: a part along +z has to help the car forwards, and one
    // along +x has to help in corners of positive curvature and hinder in those of negative.
    const Vec3 downhill(0, -9.7f, 1.5f), banked(3, -9.3f, 0);
    EXPECT_GT(car.EstimateAcceleration(30, 0, 0, downhill, 1), car.EstimateAcceleration(30, 0, 0, level, 1));
    EXPECT_LT(car.EstimateDeceleration(30, 0, 0, downhill, 1),
              car.EstimateDeceleration(30, 0, 0, level, 1) - 1);
    EXPECT_GT(car.EstimateCornerSpeed(banked, 0, 0.02f, 1), car.EstimateCornerSpeed(level, 0, 0.02f, 1));
    EXPECT_LT(car.EstimateCornerSpeed(banked, 0, -0.02f, 1), car.EstimateCornerSpeed(level, 0, -0.02f, 1));
    EXPECT_LT(car.EstimateCornerSpeed(level, 0.005f, 0.02f, 1), car.EstimateCornerSpeed(level, 0, 0.02f, 1));
    // Without curvature there is no limit from grip, so the estimate ends at its upper bound.
    EXPECT_EQ(car.EstimateCornerSpeed(level, 0, 0, 1), 128);
    // 60 m/s at a curvature of 0.05 would need 180 m/s² sideways, some 18 g, so nothing remains
    // for driving and the car only slows down.
    EXPECT_LT(car.EstimateAcceleration(60, 0, 0.05f, level, 1), 0) << "no grip is left";
}

TEST(SimplifiedModel, SoftGroundSlowsItAndItsDriverKnowsWhatTheLevelTakes) {
    ProvingGround ground;
    ground.Open();
    Vehicle& car = ground.Car(ProvingGround::simplified);
    // The car coasts for 3 s from 40 m/s, as `Put` leaves the throttle and the brake at 0.
    const auto rollOn = [&](float resistance) {
        specialFX->materials[0].resistance = resistance;
        ground.Put(ProvingGround::simplified, {0, 0, 2000}, 40);
        ground.Run(3);
        return car.GetSpeed();
    };
    EXPECT_LT(rollOn(20000), rollOn(0) - 5);

    const auto cornerSpeed = [&] {
        // A changed level isn't seen by the estimate at once, so the game runs a little before
        // each question.
        ground.Run(0.1);
        return car.EstimateCornerSpeed({0, -9.81f, 0}, 0, 0.005f, 1);
    };
    const float free = cornerSpeed();
    car.assistLevel = 1;
    // Level 1 has to make the driver reckon with nine tenths of the speed, and going back to 0 has
    // to restore it in full.
    EXPECT_NEAR(cornerSpeed(), 0.9f * free, 0.01f * free);
    car.assistLevel = 0;
    EXPECT_NEAR(cornerSpeed(), free, 0.01f * free);
}

TEST(SimplifiedModel, RestsOnItsWheelsSleepsAndIsStartedAgain) {
    ProvingGround ground;
    ground.Open();
    constexpr int i = ProvingGround::simplified;
    Vehicle& car = ground.Car(i);
    car.StopEngine();
    ground.Run(6);
    // At rest each wheel carries its static share of the weight, here within 40 N.
    for (const VehicleWheelState& wheel : car.wheels)
        EXPECT_NEAR(wheel.load, wheel.staticWeight * car.mass * gravity, 40);
    EXPECT_NEAR(car.GetReferencePosition().y, 0, 0.01);
    const Vec3 place = car.position;
    ground.Run(2);
    // Compared exactly, because a sleeping car isn't moved at all. A model that merely settled
    // would still creep in the last digits.
    EXPECT_EQ(car.position, place) << "not a bit has changed";

    // With false the engine goes through its starter and takes time. With true, as in `Put`, it
    // runs at once.
    car.StartEngine(false);
    ground.Run(0.2);
    EXPECT_EQ(car.engineSpeed, 0);
    EXPECT_EQ(car.frameState.cues.size(), 1u) << "the starter";
    // Makes the sound of catching as long as what is left of the starting time, so the starter's
    // own cue has to end now.
    car.sound->engineStartLength = car.starterTimer;
    ground.Run(0.1);
    EXPECT_TRUE(car.frameState.cues.empty()) << "the engine's catching takes the rest of the time";
    ground.Run(4);
    EXPECT_EQ(car.engineSpeed, car.idleSpeed);
    car.StopEngine();
    car.StartEngine(false);
    // The immediate start comes while the starter is still turning and has to cut it short.
    car.StartEngine(true);
    ground.Run(0.1);
    EXPECT_EQ(car.starterTimer, 0) << "it is heard no longer";

    car.SetJackLift({0.1f, 0.1f, 0.1f, 0.1f});
    ground.Run(2);
    EXPECT_NEAR(car.position.y, place.y + 0.1, 0.005);
}

TEST(SimplifiedModel, ShiftsLimitsAndBacksUp) {
    ProvingGround ground;
    ground.Open();
    Vehicle& car = ground.Car(ProvingGround::simplified);
    car.ShiftToGear(1);
    // This request has to be dropped, not kept for later, so the car is still in first gear below.
    car.ShiftToGear(3);  // during the first shift
    // Sets the throttle directly, since `Drive` would shift up and the engine would never stay at
    // its limiter.
    ground.DriveUntil(8, [&] { return car.SetThrottle(1), false; });
    EXPECT_EQ(car.gear, 1);
    // The limiter lets the engine swing between its two bounds, so the speed is only known to
    // within their distance.
    EXPECT_NEAR(car.engineSpeed, car.revLimit, car.limiter.upper - car.limiter.lower);
    car.gearboxStuck = true;
    car.ShiftToGear(0);
    EXPECT_EQ(car.gear, 1);
    car.gearboxStuck = false;

    // Setting a speed also chooses the gear: the lowest that keeps the engine under three quarters
    // of its limit. In the gear below, it would reach that mark.
    car.SetForwardSpeed(30);
    EXPECT_LT(car.engineSpeed, 0.75 * car.revLimit);
    EXPECT_GE(car.GetGearEngineSpeed(car.gear - 1), 0.75 * car.revLimit);
    car.SetForwardSpeed(0);
    EXPECT_EQ(car.gear, 0);
    EXPECT_EQ(car.engineSpeed, car.idleSpeed);

    car.ShiftToGear(-1);
    ground.DriveUntil(2, [&] { return car.SetThrottle(0.6f), false; });
    EXPECT_LT(car.GetForwardSpeed(), -1);
    // The brake has to stop the car when it rolls backwards too, and must not push it on beyond
    // standstill.
    ground.DriveUntil(2, [&] { return car.SetThrottle(0), car.SetBrake(1), false; });
    EXPECT_LT(car.GetSpeed(), 0.01);
}

TEST(SimplifiedModel, EveryLayoutDrivesItsOwnWheels) {
    for (const auto& [layout, front, rear] : {std::tuple{"FRONT", true, false}, {"FOUR", true, true}}) {
        ProvingGround ground([&](StartFolder& folder) {
            // The split is written just before the layout, so that it lands in the same section.
            EditWren(folder, "wren.hdv", "WheelDrive=REAR",
                     std::string("RearSplitRange=(0.5,0,1)\nWheelDrive=") + layout);
        });
        ground.Open();
        // This drive has to come first: it ends with the throttle still open, so the forces read
        // below are those of a car under power. A driven wheel shows a force along -z.
        EXPECT_LT((Accelerate<0, 100>(ground, ProvingGround::simplified)), 7) << layout;
        EXPECT_EQ(ground.Car(1).wheels[0].force.z < -200, front) << layout;
        EXPECT_EQ(ground.Car(1).wheels[2].force.z < -200, rear) << layout;
    }
}

TEST(SimplifiedModel, ALockedAxleAddsNoPower) {
    std::array<double, 2> times;
    // The first text leaves the file as it is, the second makes the preload 500 times as high.
    for (const char* preload : {"(10.0", "(5000.0"}) {
        ProvingGround ground([&](StartFolder& folder) {
            EditWren(folder, "wren.hdv", "DiffPreloadRange=(10.0",
                     std::string("DiffPreloadRange=") + preload);
        });
        ground.Open();
        // Index 1 is the run with the high preload, told apart by the digit after the bracket.
        times[preload[1] == '5'] = Accelerate<160, 190>(ground, ProvingGround::simplified);
    }
    EXPECT_NEAR(times[1], times[0], 0.03 * times[0]);
}

TEST(SimplifiedModel, ColdTyresKeepHalfOfTheirGrip) {
    TireParameters tyre;
    tyre.ReferenceTemp = 20, tyre.OptimumTemp = 95;
    // The steeper the curve, the more a cold tyre loses, but half of the grip is expected to
    // remain.
    for (const auto& [steepness, grip] : {std::pair(2.0, 0.917), {7.0, 0.5}}) {
        tyre.GripTempPress[0] = steepness;
        VehicleWheelState wheel;
        wheel.FitTyre({}, tyre, 1, 1);
        EXPECT_NEAR(wheel.coldGrip, grip, 0.001);
    }
}

TEST(SimplifiedModel, AWheelLosesGripWhenItLeansToItsSideNotWhereTheRoadRises) {
    const TireParameters tyre;
    VehicleWheelState wheel;
    wheel.FitTyre({}, tyre, 1, 1);
    // The wheel belongs to no car here, so the test fills in what the force depends on.
    wheel.load = 2000, wheel.groundGrip = wheel.surfaceGrip = wheel.steerCos = 1;
    const auto measureGrip = [&](const Vec3& normal) {
        wheel.groundNormal = normal;
        wheel.ComputeTyreForce(1, {}, Matrix33());
        return wheel.peakForce;
    };
    const float level = measureGrip({0, 1, 0});
    EXPECT_GT(level, 0);
    // Both tilted normals have length 1 and lean by about 37 degrees. Along z, as on a rising
    // road, this costs nothing. Along x, to the wheel's side, it leaves three tenths of the peak
    // force.
    EXPECT_FLOAT_EQ(measureGrip({0, 0.8f, 0.6f}), level);
    EXPECT_FLOAT_EQ(measureGrip({0.6f, 0.8f, 0}), level * 0.3f);
}

// The engine's file has the torque curve alone, or also the weather that it was measured in.
TEST(SimplifiedModel, AnEngineWithReferenceConditionsObeysTheThrottle) {
    // By whether the file has conditions, then by `2 * i + half`: 0 and 1 are the full model
    // without and with half throttle, 2 and 3 the simplified one.
    std::array<std::array<float, 4>, 2> speeds;
    for (const bool hasConditions : {false, true}) {
        ProvingGround ground([&](StartFolder& folder) {
            if (hasConditions)
                EditWren(folder, "wren_engine.ini", "LifetimeVar",
                         "ReferenceConditions=(101325,1.225,293.15)\nLifetimeVar");
        });
        ground.Open();
        for (const int i : {ProvingGround::full, ProvingGround::simplified})
            for (const int half : {0, 1}) {
                // The cars run 1000 m apart, so neither gets in the other's way.
                ground.Put(i, {1000.f * float(i), 0, 2000}, 30);
                ground.DriveUntil(3, [&] { return ground.Drive(i, 0, 0.5 * half, 0), false; });
                speeds[hasConditions][size_t(2 * i + half)] = ground.Car(i).GetSpeed();
            }
    }
    for (size_t i = 0; i < speeds[0].size(); ++i) EXPECT_NEAR(speeds[1][i], speeds[0][i], 0.5) << i;
    // Without throttle the full car has to lose speed from its 30 m/s. Two equal results alone
    // wouldn't show that the throttle does anything.
    EXPECT_LT(speeds[1][0], 29);
}

TEST(SimplifiedModel, UsesUpFuelAndTyresAndHeatsItsBrakes) {
    ProvingGround ground;
    ground.Open();
    std::array<double, 2> used;
    for (const int i : {ProvingGround::full, ProvingGround::simplified}) {
        TopSpeed(ground, i);
        // `Open` filled in 25, so the rest is what 20 s at full throttle have used.
        used[size_t(i)] = 25 - ground.Car(i).fuel;
        // Parks the car beside the road before the next one drives there.
        ground.Put(i, {500, 0, 100.f * float(i)});
    }
    EXPECT_NEAR(used[1], used[0], 0.1 * used[0]);
    Vehicle& car = ground.Car(ProvingGround::simplified);
    const float cold = car.wheels[0].brakeTemperature;
    BrakingDistance(ground, ProvingGround::simplified);
    EXPECT_GT(car.wheels[0].brakeTemperature, cold + 50);
    EXPECT_LT(car.wheels[0].tread, 1);
    // With -1 the front tyres stay on, worn as they are, while the rear gets new ones.
    car.SetTyreCompounds(-1, 1, true, true);
    EXPECT_LT(car.wheels[0].tread, 1);
    EXPECT_EQ(car.wheels[3].tread, 1);
    // A negative rate would add tread, so this checks that it stops at 1.
    car.wheels[3].wearRate = -1;
    BrakingDistance(ground, ProvingGround::simplified);
    EXPECT_EQ(car.wheels[3].tread, 1) << "no tyre is better than new";

    car.SetFuel(0.01f);
    ground.DriveUntil(10, [&] { return ground.Drive(ProvingGround::simplified, 0, 1, 0), false; });
    EXPECT_EQ(car.engineSpeed, 0);
    // Running dry counts as a retirement even in practice, unlike the failures of parts in the
    // next test.
    EXPECT_EQ(ground.Slot(1).scoring->retirementReason, RetirementReason::fuel);
}

TEST(SimplifiedModel, PartsThatAreDueFailUnderStrainAndOnlyInEarnest) {
    // Each part is paired with the reason that scoring should give and with the trace that its
    // failure leaves in the car.
    const struct {
        Vehicle::Failure part;
        int32_t reason;
        bool (*hasFailed)(const Vehicle&);
    } cases[] = {
        {Vehicle::engineFailure, RetirementReason::engine,
         [](const Vehicle& c) { return c.GetReferenceEngineTorque(600, 1) <= 0; }},
        {Vehicle::brakeFailure, RetirementReason::brakes,
         [](const Vehicle& c) { return c.HasMechanicalDamage() > 0; }},
        {Vehicle::gearboxFailure, RetirementReason::gearbox, [](const Vehicle& c) { return c.gearboxStuck; }},
        {Vehicle::suspensionFailure, RetirementReason::suspension,
         [](const Vehicle& c) { return c.damageState == Vehicle::majorDamage; }},
    };
    for (const bool race : {false, true}) {
        ProvingGround ground;
        ground.Open(race);
        Vehicle& car = ground.Car(1);
        for (const auto& [part, reason, hasFailed] : cases) {
            // Loading anew makes the car whole again. Otherwise the damage of the previous case
            // would still be there when the next begins.
            ASSERT_TRUE(car.Load(true));
            ground.Slot(1).scoring->retirementReason = 0;
            ground.Put(1, {0, 0, 0});
            car.failureTimers[part] = 0.1f;
            // The timer would run out within these 2 s, but a standing car puts no strain on its
            // parts, so none may fail.
            ground.Run(2);
            EXPECT_FALSE(hasFailed(car)) << part << " at rest";
            ground.Put(1, {0, 0, 0}, 50);
            ground.DriveUntil(2, [&] {
                // The next failure is due at once.
                if (car.failureTimers[part] > 0) car.failureTimers[part] = 0.1f;
                // Full throttle with a little brake at 50 m/s strains all four parts in one drive,
                // so the cases can share it.
                return ground.Drive(1, 0, 1, 0.05), false;
            });
            // The same strain breaks the part in a race and leaves it whole in practice, where the
            // reason has to stay 0 too.
            EXPECT_EQ(hasFailed(car), race) << part;
            EXPECT_EQ(ground.Slot(1).scoring->retirementReason, race ? reason : 0);
        }
    }
}

}  // namespace
