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

    GameEvent compact;
    compact.Init(Delivery::repeated, EventCategory::location, 5, LocationEvent::SimpleLoc, simpleLocationSize,
                 0);
    std::ranges::copy(PackSimpleLocation(LocationState::Read(MakeSample(5, {4, 0, 0}))),
                      compact.payload.begin());
    EXPECT_TRUE(StoreReceivedState(compact, state));
    EXPECT_EQ(PositionOf(state.later).x, 4);
    EXPECT_EQ(LocationState::GearOfType(state.later.type), 2);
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
