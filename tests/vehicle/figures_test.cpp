// What the example car can do, as a stopwatch shows it: a light single-seater of 610 kg and 140 kW on slicks.
#include <gtest/gtest.h>

#include <numbers>

#include "../collision/terrain.h"
#include "foundation/units.h"
#include "support/dataroot.h"
#include "support/testcar.h"

namespace {

// Like the other measures, it gets a car that Start has made ready and returns one number for the
// table of figures. The second in which the car settles is not counted. After 20 s it gives up
// with a result outside the accepted range, so a car that does not drive fails the test instead of
// hanging it.
double TimeTo100(TestCar& car) {
    car.Run(1);
    car.controls.throttle = 1;
    const double start = car.time;
    while (car.Speed() < 100 / 3.6 && car.time < start + 20) car.Step();
    return car.time - start;
}

double TopSpeed(TestCar& car) {
    // 65 m/s is 234 km/h, already within the accepted range, so 15 s are enough to settle where
    // drive and drag balance.
    car.model.SetVelocity({0, 0, -65});
    car.controls.throttle = 1;
    car.Run(15);
    return car.Speed() * 3.6;
}

// The way from 100 km/h to a stop, with a driver who eases off when a wheel locks.
double BrakingDistance(TestCar& car) {
    car.model.SetVelocity({0, 0, -105 / 3.6});
    car.Run(0.3);
    Vec3d start;
    for (bool measuring = false; car.Speed() > 0.2;) {
        if (!measuring && car.Speed() <= 100 / 3.6) {
            start = car.Origin();
            measuring = true;
        }
        // A wheel counts as locking when its rim, at a radius of 0.3 m, runs below 88 percent of
        // the car's speed: at 20 m/s, below 58.7 rad/s.
        bool locking = false;
        for (int wheel = 0; wheel < 4; ++wheel)
            locking |= std::fabs(car.model.GetWheelSpin(wheel)) * 0.3 < 0.88 * car.Speed();
        car.controls.brake = std::clamp(car.controls.brake + (locking ? -0.02f : 0.005f), 0.f, 1.f);
        car.Step();
        // NAN fails both comparisons with the accepted range, whatever its limits are.
        if (car.time > 20) return NAN;
    }
    return (car.Origin() - start).Length();
}

double SlipAngle(const TestCar& car) {  // degrees; above 0 when the tail slides out of a right-hand bend
    // Column 0 is the car's own x axis, to its left. With 20 m/s ahead and 2 m/s to the left the
    // angle is 5.7 degrees.
    const double sideways = Dot(car.model.GetVelocity(), car.model.GetOrientation().Column(0));
    return std::atan2(sideways, car.Speed()) * 180 / std::numbers::pi;
}

// Steers round a circle to the right and keeps a speed.
class CircleDriver {
  public:
    // turn is the part of full lock that the bend needs by geometry alone, about 0.16 for 50 m. It
    // is computed from radius, which therefore has to be declared before it.
    CircleDriver(TestCar& driven, double circleRadius)
        : car(driven), radius(circleRadius), turn(std::atan(2.55 / radius) / fullLock) {}

    // To be called once for every step, as drift is the change of off since the last call divided
    // by one time step. The circle's centre is to the right of the origin, where the car starts,
    // so off begins at 0.
    void Steer() {
        off = (car.Origin() - Vec3d(-radius, 0, 0)).Length() - radius;
        const double drift = (off - last) / car.model.GetTimeStep();
        last = off;
        // Slip up to 3 degrees is left alone; at 12 degrees he takes back half of full lock.
        const double slide = std::max(0.0, SlipAngle(car) - 3) / 18;  // he steers against the slide
        car.controls.steering = float(std::clamp(turn + 0.12 * off + 0.10 * drift - slide, -1.0, 1.0));
    }
    void Hold(double speed) {
        const double missing = speed - car.model.GetVelocity().Length();
        // The stored part grows slowly and finds the throttle that the speed needs, while 0.3 per
        // missing m/s acts at once. Its own clamp keeps it from piling up beyond what the pedal
        // can give. When too fast he only lifts and does not brake.
        throttle = std::clamp(throttle + missing * 0.002, 0.0, 1.0);
        car.controls.throttle = float(std::clamp(throttle + 0.3 * missing, 0.0, 1.0));
    }
    double off = 0;  // m outside the circle

  private:
    static constexpr double fullLock = 18 * std::numbers::pi / 180;
    TestCar& car;
    double radius, turn, last = 0, throttle = 0.2;
};

// The highest lateral acceleration in g, on a circle that is driven faster and faster until the car no longer
// holds it.
template <int radius>
double Cornering(TestCar& car) {
    CircleDriver driver(car, radius);
    // Starts at 1.1 g, which is 23.2 m/s on 50 m. The loop then adds 0.4 m/s in each second.
    double target = std::sqrt(1.1 * gravity * radius), best = 0;
    car.model.SetVelocity({0, 0, -target});
    for (; car.time < 90 && driver.off < 2; target += 0.4 * car.model.GetTimeStep()) {
        driver.Steer();
        driver.Hold(target);
        car.Step();
        const double speed = car.model.GetVelocity().Length();
        // The first 3 s do not count, as the car is put on the circle at speed and has to settle.
        // The radius is the one really driven: further out, the same speed means less g.
        if (car.time > 3) best = std::max(best, speed * speed / (radius + driver.off) / gravity);
    }
    return best;
}

// The time from the press of the button until the next gear drives the car.
double GearChange(TestCar& car) {
    car.model.SetVelocity({0, 0, -25});
    car.controls.throttle = 1;
    car.Run(1);
    const int gear = car.model.GetGear();
    const double start = car.time;
    car.controls.shiftUp = true;
    car.Step();
    car.controls.shiftUp = false;
    // The new gear alone is not enough: the clutch must have closed again too, as only then does
    // the engine drive the car.
    while ((car.model.GetGear() != gear + 1 || car.model.GetClutch() > 0.05) && car.time < start + 2)
        car.Step();
    return car.time - start;
}

// Each test runs on slip curves (true) and on rigid-ring tyres (false).
class ExampleCarTest : public testing::TestWithParam<bool> {
  protected:
    ExampleCarTest() {
        TriangleMeshBuilder builder;
        AddQuad(builder, {-6000, 0, -6000}, 12000, 12000);
        TrackCollisionMesh.Clear();
        MakeGround(TrackCollisionMesh, builder);
        LayAsphalt();
        playerFile->autoClutch.SetClamped(1);
    }
    // Settings in playerFile have to be made before this call, in which ApplyDriverAids puts them
    // to use.
    static void Start(TestCar& car) {
        ASSERT_TRUE(car.built);
        car.model.ApplyDriverAids();
        car.Place({0, 0, 0});
        car.model.StartEngine(true);
    }
    DataRoot root;
};
INSTANTIATE_TEST_SUITE_P(, ExampleCarTest, testing::Bool(),
                         [](const auto& tyres) { return tyres.param ? "OnSlipCurves" : "OnRigidRings"; });

TEST_P(ExampleCarTest, DoesWhatALightRacingCarDoes) {
    struct Figure {
        const char* name;
        // A plain function pointer has room for the car alone, which is why Cornering takes its
        // radius as a template argument.
        double (*measure)(TestCar&);
        double lowest, highest;
    };
    constexpr Figure figures[] = {
        {"s to 100 km/h", TimeTo100, 3.5, 4.5},
        {"km/h at the most", TopSpeed, 215, 245},
        {"m to stop from 100 km/h", BrakingDistance, 21, 28},
        {"g on a radius of 20 m", Cornering<20>, 1.5, 1.9},
        {"g on a radius of 50 m", Cornering<50>, 1.5, 1.9},
        {"g on a radius of 100 m", Cornering<100>, 1.6, 2.0},
        {"s to change up", GearChange, 0.03, 0.15},
    };
    for (const Figure& figure : figures) {
        // GearChange presses the button itself; the other measures never do, so the car has to
        // shift for them.
        playerFile->shiftMode.SetClamped(figure.measure == GearChange ? 0 : 3);
        TestCar car(GetParam());
        Start(car);
        const double value = figure.measure(car);
        EXPECT_TRUE(value >= figure.lowest && value <= figure.highest) << value << ' ' << figure.name;
    }
}

TEST_P(ExampleCarTest, StaysParkedOnASlope) {
    TriangleMeshBuilder builder;
    AddTerrain(builder, 4, 10, [](double x, double z) { return 0.1 * x + 0.15 * z; });
    TrackCollisionMesh.Clear();
    MakeGround(TrackCollisionMesh, builder);
    TestCar car(GetParam());
    car.PlaceOrigin({0, 0.01, 0}, {-std::atan(0.15), 0, std::atan(0.1)});
    car.controls.brake = 1;
    car.Run(3);
    const Vec3d parked = car.Origin();
    car.Run(5);
    EXPECT_LT((car.Origin() - parked).Length(), 0.002);
}

TEST_P(ExampleCarTest, RunsStraightWithoutHands) {
    playerFile->shiftMode.SetClamped(3);
    TestCar car(GetParam());
    Start(car);
    car.model.SetVelocity({0, 0, -20});
    car.controls.throttle = 1;
    car.Run(4);
    EXPECT_GT(car.Speed(), 35);
    EXPECT_LT(std::fabs(car.Origin().x), 0.3);
}

TEST_P(ExampleCarTest, BrakesIntoABendWithoutSpinning) {
    playerFile->shiftMode.SetClamped(3);
    struct Case {
        double radius, lateral;  // m, g
        float brake;
    };
    for (const Case& c : {Case{60, 1.2, 0.3f}, {60, 1.5, 0.3f}, {150, 1.5, 0.5f}}) {
        SCOPED_TRACE(c.radius);
        TestCar car(GetParam());
        Start(car);
        CircleDriver driver(car, c.radius);
        const double speed = std::sqrt(c.lateral * gravity * c.radius);
        car.model.SetVelocity({0, 0, -speed});
        double slip = 0, off = 0;
        while (car.time < 5 && car.Speed() > 7) {
            driver.Steer();
            // Three seconds on the circle let the car settle in the bend; slip and distance are
            // recorded only once it brakes.
            if (car.time < 3) {
                driver.Hold(speed);
            } else {
                car.controls.throttle = 0, car.controls.brake = c.brake;
                slip = std::max(slip, std::fabs(SlipAngle(car)));
                off = std::max(off, std::fabs(driver.off));
            }
            car.Step();
        }
        EXPECT_LT(slip, 8);
        EXPECT_LT(off, 1.5);
    }
}

// Too much throttle brings the tail out, and a driver who sees it a tenth of a second later catches it.
TEST_P(ExampleCarTest, SlidesCanBeCaught) {
    playerFile->shiftMode.SetClamped(3), playerFile->throttleControl.SetClamped(0);
    // The run without catching shows that this throttle really spins the car; otherwise the other
    // run would prove nothing.
    for (const bool catches : {true, false}) {
        TestCar car(GetParam());
        Start(car);
        car.model.SetVelocity({0, 0, -14});
        car.controls.throttle = 0.3f;
        car.Run(0.3);
        car.controls.steering = 0.5f;
        car.Run(1);
        car.controls.throttle = 0.7f;
        std::vector<double> slips;
        constexpr size_t delay = 40, span = 16;  // steps
        bool seen = false;
        double most = 0;
        for (const double end = car.time + 5; car.time < end;) {
            slips.push_back(SlipAngle(car));
            most = std::max(most, std::fabs(slips.back()));
            const size_t now = slips.size();
            if (catches && now > delay + span) {
                const double slip = slips[now - delay];
                const double rate = (slip - slips[now - delay - span]) / (span * car.model.GetTimeStep());
                seen = seen || slip > 8;
                if (seen) {
                    // He steers against the slip expected in 0.1 s: 9 degrees growing by 30 a
                    // second make -(9 + 3) / 18, or -0.67 of full lock.
                    const double wanted = std::clamp(-(slip + 0.1 * rate) / 18, -1.0, 1.0);
                    car.controls.steering +=
                        float(std::clamp(wanted - double(car.controls.steering), -0.01, 0.01));
                    car.controls.throttle = 0.15f;
                }
            }
            car.Step();
        }
        if (catches) {
            EXPECT_TRUE(seen);
            EXPECT_LT(most, 35);
            EXPECT_GT(car.Speed(), 5);
        } else {
            EXPECT_GT(most, 50);
        }
    }
}

}  // namespace
