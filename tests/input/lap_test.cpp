// On the example track: a newcomer with the keys and the driving aids of a new profile, and a game pad.
#include <gtest/gtest.h>

#include "ai/path/aidatabase.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "input/controller.h"
#include "input/forcefeedback.h"
#include "input/hwinput.h"
#include "support/session.h"
#include "support/testinput.h"
#include "ui/sessionflow.h"
#include "vehicle/vehicle.h"

namespace {

// Aims at the middle of the road, takes bends gently, and moves a finger only ten times a second.
class Newcomer {
  public:
    Newcomer(const Vehicle& vehicle, const Waypoint& start) : car(vehicle), at(&start) {}

    int waypointsPassed = 0;
    float farthestOffRoad = -100;  // m beyond the road's edge; below 0 on the road

    void Step() {
        if (++steps % (Game::stepsPerSecond / 10) != 0) return;
        while (DistanceTo(*at->next) < DistanceTo(*at)) at = at->next, ++waypointsPassed;
        const float right = Dot(car.position - at->position, at->perpendicular);
        farthestOffRoad = std::max({farthestOffRoad, right - at->roadRight, -right - at->roadLeft});

        const float speed = car.velocity.Length(), wanted = GetSafeSpeed();
        HoldKey(ScanCode::a, speed < wanted);
        HoldKey(ScanCode::z, speed > wanted + 2);

        const Waypoint* aim = at;
        while (DistanceTo(*aim) < 10 + 0.7f * speed) aim = aim->next;
        const float bearing = -Dot((aim->position - car.position).Normalized(), car.orientation.Column(0));
        const float turnRate = car.angularVelocity.y;  // to the right
        const float lacking = bearing - 0.35f * turnRate;
        HoldKey(ScanCode::period, lacking > 0.03f);
        HoldKey(ScanCode::comma, lacking < -0.03f);
    }

  private:
    float DistanceTo(const Waypoint& waypoint) const { return (waypoint.position - car.position).Length(); }
    float GetSafeSpeed() const {
        constexpr float sideways = 7, braking = 5;  // m/s2
        float speed = 45;
        for (const Waypoint* ahead = at; DistanceTo(*ahead) < 150 && ahead->next != at; ahead = ahead->next) {
            const float curvature = std::max(std::fabs(ahead->lines[0].turnCurvature), 1e-4f);
            speed = std::min(speed, std::sqrt(sideways / curvature +
                                              2 * braking * std::max(DistanceTo(*ahead) - 20, 0.f)));
        }
        return speed;
    }

    const Vehicle& car;
    const Waypoint* at;
    int steps = 0;
};

const Waypoint& PutOnTrack(Session& session) {
    const Waypoint& start = aiDatabase->waypoints[0];
    session.Car().SetReferencePose(start.lines[0].orientation, start.position, true);
    if (session.Car().IsSpeedLimiterOn()) TapKey(ScanCode::l);
    return start;
}

TEST(Newcomer, GetsRoundALapOnTheKeyboard) {
    Session session;
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    const Waypoint& start = PutOnTrack(session);
    int lap = 1;
    for (const Waypoint* waypoint = start.next; waypoint != &start; waypoint = waypoint->next) ++lap;

    Newcomer newcomer(session.Car(), start);
    session.beforeStep = [&] { newcomer.Step(); };
    EXPECT_TRUE(session.RunUntil(
        [&] { return newcomer.waypointsPassed >= lap || newcomer.farthestOffRoad > 1; }, 200));
    EXPECT_LT(newcomer.farthestOffRoad, 1) << "at waypoint " << newcomer.waypointsPassed << " of " << lap;
    EXPECT_LT(session.Time(), 120);
}

TEST(GamePad, PluggedInItDrivesAndShakesAndPulledOutTheGameGoesOn) {
    Session session;
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    PutOnTrack(session);
    session.Run(0.1);
    ASSERT_TRUE(controller->Load("Gamepad"));

    std::optional<VirtualController> pad(VirtualController::Make{.axes = 6, .rumbles = true});
    constexpr int stick = 0, leftTrigger = 2, rightTrigger = 5;
    pad->SetAxis(leftTrigger, 0), pad->SetAxis(rightTrigger, 1);
    ASSERT_TRUE(session.RunUntil([&] { return session.Car().velocity.Length() > 20; }, 10));
    pad->SetAxis(stick, 0.75);
    session.Run(0.4);
    EXPECT_LT(hwInput->GetForceFeedbackValue(), -0.1);
    EXPECT_EQ(pad->lightMotor + pad->heavyMotor, 0) << "a bend alone does not make it hum";
    forceFeedback->AddExternalForce({1e5, 0, 0}, {});
    session.Step();
    EXPECT_GT(pad->heavyMotor, 0.3);

    pad.reset();
    session.Run(0.5);
    EXPECT_EQ(hwInput->GetUsedJoystickCount(), 0);
    EXPECT_NEAR(session.Car().throttle, 0, 0.01);
}

TEST(GamePad, AssignedInTheGarageItShakesInTheNextDrive) {
    Session session;
    ASSERT_TRUE(session.Load()) << session.ReadTrace();
    playerFile->autopit.SetClamped(0);
    VirtualController pad(VirtualController::Make{.axes = 6, .rumbles = true});
    session.Run(0.2);
    ASSERT_GT(hwInput->GetUsedJoystickCount(), 0);
    ASSERT_TRUE(controller->Load("Gamepad"));
    GoToRealtime();
    playerFile->autopit.SetClamped(1);  // the aid is wished for but not in use, as where a host forbids it
    forceFeedback->AddExternalForce({1e5, 0, 0}, {});
    session.Step();
    EXPECT_GT(pad.heavyMotor, 0.3);
}

}  // namespace
