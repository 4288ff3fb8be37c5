#include "camera/replay/interpolation.h"

#include <gtest/gtest.h>

#include "ai/path/aidatabase.h"
#include "game/events/locationstate.h"
#include "game/vehicleslot.h"
#include "support/session.h"
#include "vehicle/vehicle.h"

namespace {

GameEvent MakeSample(float time, const Vec3& position, const Vec3& velocity = {}, float yaw = 0,
                     int gear = 2) {
    LocationState state;
    state.position = position, state.velocity = velocity, state.angles.y = yaw;
    state.throttle = float(gear - 2), state.partFlags = uint32_t(gear);
    GameEvent event;
    event.Init(Delivery::repeated, EventCategory::location, time, LocationState::TypeOfGear(gear),
               LocationState::size, 0);
    state.Write(event);
    return event;
}

GameEvent MakeCompact(const GameEvent& full) {
    GameEvent compact;
    compact.Init(Delivery::repeated, EventCategory::location, full.time,
                 SimpleTypeOfSpin(LocationState::Read(full).angularVelocity.y), simpleLocationSize,
                 full.slot);
    std::ranges::copy(PackSimpleLocation(LocationState::Read(full)), compact.payload.begin());
    return compact;
}

Vec3 PositionOf(const GameEvent& event) { return LocationState::Read(event).position; }

TEST(Interpolation, FollowsABendAcrossGapsWhateverTheOrderOfItsSamples) {
    const DataRoot root;
    const auto onCircle = [](float t) {
        const float angle = 3 + t / 2;  // the heading passes from +pi to -pi
        return MakeSample(t, Vec3(std::cos(angle), 0, -std::sin(angle)) * 60,
                          Vec3(-std::sin(angle), 0, -std::cos(angle)) * 30,
                          std::remainder(angle, 6.2831853f));
    };
    for (float time = 0; time < 2; time += 0.01f) {
        InterpolationState state;
        for (const float sampled : {0.1f, 2.f, 0.f, 1.1f, 0.15f}) state.AddSample(onCircle(sampled), time);
        const LocationState found = LocationState::Read(state.Evaluate(time));
        const LocationState real = LocationState::Read(onCircle(time));
        EXPECT_LT((found.position - real.position).Length(), 0.02f) << time;
        EXPECT_NEAR(std::remainder(found.angles.y - real.angles.y, 6.2831853f), 0, 0.005f) << time;
    }
}

TEST(Interpolation, BlendsLevelsButNotSwitchesGapsOrJumps) {
    const DataRoot root;
    const GameEvent start = MakeSample(0, {});
    const GameEvent mostly = InterpolateVehicleState(0.75f, start, MakeSample(1, {1, 0, 0}, {}, 0, 3));
    EXPECT_NEAR(LocationState::Read(mostly).throttle, 0.75f, 0.01f);
    EXPECT_EQ(LocationState::Read(mostly).partFlags, 3u);
    EXPECT_EQ(LocationState::GearOfType(mostly.type), 3);
    EXPECT_EQ(PositionOf(InterpolateVehicleState(5, start, MakeSample(6, {1, 0, 0}))).x, 0);
    EXPECT_EQ(PositionOf(InterpolateVehicleState(0.01f, start, MakeSample(0.1f, {20, 0, 0}))).x, 20);
}

TEST(Interpolation, KeepsTheNewestReceivedState) {
    const DataRoot root;
    InterpolationState state;
    EXPECT_TRUE(StoreReceivedState(MakeSample(10, {1, 0, 0}), state));
    EXPECT_FALSE(StoreReceivedState(MakeSample(8, {2, 0, 0}), state));
    EXPECT_TRUE(StoreReceivedState(MakeSample(4, {3, 0, 0}), state)) << "a restarted clock";

    EXPECT_TRUE(StoreReceivedState(MakeCompact(MakeSample(5, {4, 0, 0})), state));
    EXPECT_EQ(PositionOf(state.later).x, 4);
    EXPECT_EQ(LocationState::GearOfType(state.later.type), 2);
}

// A far car sends mostly short messages, which tell neither its revs nor its wheels. Its last full one may be
// long ago.
TEST(Interpolation, AFarCarHasTheRevsAndWheelsThatGoWithItsSpeed) {
    Session session;
    session.SetUpRace(0, 3);
    ASSERT_TRUE(session.Load());
    const Vehicle& car = session.Car();
    InterpolationState state;
    LocationState braking;
    braking.acceleration = {0, 0, 9}, braking.angularVelocity = {0, 0.5f, 0};
    braking.brake = 1, braking.steering = 0.5f;
    GameEvent full = MakeSample(0.5f, {});
    braking.Write(full);
    ASSERT_TRUE(StoreReceivedState(full, state));
    const auto hear = [&](float time, float speed) {
        ASSERT_TRUE(StoreReceivedState(MakeCompact(MakeSample(time, {}, {0, 0, -speed})), state));
    };
    hear(0.6f, 60);
    const LocationState near = LocationState::Read(state.later);
    EXPECT_EQ(near.brake, 1) << "between full messages it goes on as they told";
    EXPECT_NEAR(near.acceleration.z, 9, 0.5f);
    hear(0.7f, 0);
    EXPECT_EQ(LocationState::Read(state.later).acceleration, Vec3()) << "it would creep";

    hear(1.6f, 60);
    const LocationState fast = LocationState::Read(state.later);
    EXPECT_GT(LocationState::GearOfType(state.later.type), 2);
    EXPECT_GT(fast.engineSpeed, car.revLimit / 2);
    EXPECT_LE(fast.engineSpeed, car.limiter.upper);
    EXPECT_NEAR(fast.wheelSpin[2], -60 / car.wheels[2].rollingRadius, 0.1f);
    EXPECT_EQ(fast.brake, 0) << "its brake lights would glow for minutes";
    EXPECT_NEAR(fast.steering, 0, 0.01f);

    hear(2, 0);
    const LocationState standing = LocationState::Read(state.later);
    EXPECT_EQ(LocationState::GearOfType(state.later.type), 0);
    EXPECT_LE(standing.engineSpeed, car.idleSpeed);
    EXPECT_EQ(standing.wheelSpin[2], 0);
    EXPECT_EQ(standing.acceleration, Vec3());
    EXPECT_EQ(standing.angularVelocity, Vec3());
}

// A short message tells of a spin of 1 rad/s at most, however fast the car turns.
TEST(Interpolation, ANearCarThatSpinsTurnsOnAsItsLastFullMessageTold) {
    Session session;
    ASSERT_TRUE(session.Load());
    const auto makeSpinning = [](float time, float spin) {
        LocationState state;
        state.angularVelocity.y = spin;
        GameEvent event = MakeSample(time, {});
        state.Write(event);
        return event;
    };
    const struct {
        float full, later, after, expected;  // rad/s; `after` in s
    } cases[] = {{3, 3, 0.1f, 3}, {3, 0.5f, 0.1f, 0.5f}, {3, -3, 0.1f, -1}, {0.5f, 3, 0.1f, 1}, {3, 3, 2, 1}};
    for (const auto& [full, later, after, expected] : cases) {
        InterpolationState state;
        ASSERT_TRUE(StoreReceivedState(makeSpinning(1, full), state));
        ASSERT_TRUE(StoreReceivedState(MakeCompact(makeSpinning(1 + after, later)), state));
        EXPECT_NEAR(LocationState::Read(state.later).angularVelocity.y, expected, 0.05f) << full << later;
    }
}

TEST(Extrapolation, FollowsTheTracksBendsAndStaysOnIt) {
    Session session;
    session.SetUpRace(0, 3);
    ASSERT_TRUE(session.Load());
    session.HandPlayerToAI();
    session.Run(15);
    float pathError = 0, straightError = 0;
    for (int second = 0; second < 25; ++second) {
        const GameEvent now = session.Slot().PackState(session.Time());
        const Vec3 guess = PositionOf(ExtrapolateVehicleState(0, now.time + 1, now, 0));
        const Vec3 straight = PositionOf(now) + session.Car().velocity;
        session.Run(1);
        pathError += (guess - session.Car().position).Length();
        straightError += (straight - session.Car().position).Length();
    }
    EXPECT_LT(pathError, straightError / 2);

    const GameEvent now = session.Slot().PackState(session.Time());
    EXPECT_EQ(PositionOf(ExtrapolateVehicleState(0, now.time, now, 1)), PositionOf(now));
    const LocationState far = LocationState::Read(ExtrapolateVehicleState(0, now.time + 5, now, 0));
    EXPECT_LT((far.position - PositionOf(ExtrapolateVehicleState(0, now.time + 3, now, 0))).Length(), 0.01f);
    EXPECT_EQ(far.velocity, Vec3());

    const Waypoint& at = *session.Car().GetNearestWaypoint();
    const auto clamped = [&](const Vec3& offset) {
        GameEvent sample = MakeSample(now.time, at.position + offset);
        ClampToTrackWidth(sample, 0.3f);
        return PositionOf(sample) - at.position;
    };
    EXPECT_NEAR(clamped({0, -0.1f, 0}).y, 0.3f, 0.05f);
    EXPECT_NEAR(clamped({0, 2, 0}).y, 2, 1e-4f);
    session.Car().controlMode = remoteVehicle;
    const Vec3 beyond = at.perpendicular * -(at.wallLeft + 3);
    EXPECT_NEAR(Dot(clamped(beyond), at.perpendicular), -at.wallLeft - 3, 0.3f);
    session.Car().widthClampTime = now.time;
    EXPECT_NEAR(Dot(clamped(beyond), at.perpendicular), -at.wallLeft, 0.3f);
}

}  // namespace
