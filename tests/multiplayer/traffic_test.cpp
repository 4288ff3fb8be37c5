// The throttle, the clock, latencies and remote vehicles.
#include <gmock/gmock.h>

#include "linemodels.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/traffic/latency.h"
#include "multiplayer/traffic/throttle.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Init sets the length to the state's full size before Write fills the payload. No sender is set,
// so a test that needs one puts it in afterwards, as the latency test does.
GameEvent MakeLocation(int slot, Vec3 position, float time, Vec3 velocity = {}) {
    GameEvent event;
    event.Init(Delivery::repeated, EventCategory::location, time, LocationEvent::ZipLocN, LocationState::size,
               slot);
    LocationState state;
    state.position = position, state.velocity = velocity;
    state.Write(event);
    return event;
}

// Time and type are both 0 and the payload is left unfilled. `Batch` shows a type of 0 as an
// object.
GameEvent MakeEvent(Delivery delivery, EventCategory category, int length, int sender,
                    int slot = GameEvent::noSlot) {
    GameEvent event;
    event.Init(delivery, category, 0, 0, length, slot);
    event.sender = sender;
    return event;
}

// One client, which drives slot 0. Each slot's vehicle stands ten metres beyond the one before.
class Throttle : public testing::Test {
  protected:
    static constexpr int client = 1;

    // Has to come before the first `Pass`, as it sets the callback that keeps a copy of each event
    // sent. It does not clear `sent`, so tests that begin more than once do that themselves.
    void Begin(int32_t kbps, int vehicleCount) {
        vehicles = vehicleCount;
        throttle.send = [this](const GameEvent& event, int) { sent.push_back(event); };
        throttle.Reset(kbps);
        for (VehicleSlot& slot : dynMan->slots) slot.inSession = true;
    }
    // One step of the host's throttle. Slots and the active node are registered before the share
    // is computed, and events are queued only after that. The client owns slot 0, node 0 the rest
    // and the safety car. Locations of slot 0 are queued too but do not go back to the client, so
    // no expected batch holds a "0".
    void Pass(const std::vector<GameEvent>& events = {}, std::optional<Vec3> camera = {}) {
        throttle.BeginPass();
        for (int slot = 0; slot < vehicles; ++slot) throttle.RegisterSlot(slot, slot == 0 ? client : 0);
        throttle.RegisterSlot(VehicleSlot::safetyCar, 0);
        throttle.MarkNodeActive();
        throttle.ComputeShare();
        for (const GameEvent& event : events) throttle.Enqueue(event);
        throttle.SendLowPriority(client, 0, 0, camera);
    }
    std::vector<GameEvent> Locations(float time) const {
        std::vector<GameEvent> events;
        for (int slot = 0; slot < vehicles; ++slot)
            events.push_back(MakeLocation(slot, {10.f * float(slot), 0, 0}, time));
        return events;
    }
    // The first batch that is sent. For slot 3 it has "3" for a full location, "3c" for a compact one and
    // "3o" for an object.
    std::vector<std::string> Batch(const std::vector<GameEvent>& events, std::optional<Vec3> camera = {}) {
        sent.clear();
        Pass(events, camera);
        // The events are queued only once. These empty passes let the budget grow until something
        // goes out, so an empty batch means that 101 passes sent nothing.
        for (int passes = 0; passes < 100 && sent.empty(); ++passes) Pass({}, camera);
        std::vector<std::string> batch;
        for (const GameEvent& event : sent)
            batch.push_back(std::to_string(event.slot) + (event.type >= LocationEvent::SimpleLoc ? "c"
                                                          : event.type == 0                      ? "o"
                                                                                                 : ""));
        return batch;
    }

    // Declared before the throttle, so it is built first and destroyed last.
    DataRoot root;
    NetCommThrottle throttle;
    std::vector<GameEvent> sent;
    int vehicles = 0;
};

TEST_F(Throttle, RatesFollowTheLine) {
    // One kbps is 1024 / 8 = 128 bytes a second, and the rate is a part of that: 65% at 14 and 28,
    // 70% at 64, 75% at 128 and 256, 80% at 9999. The class bound lies five points higher. For 14:
    // 1792 * 0.65 = 1164.8, rounded to 1165, and 1792 * 0.7 = 1254.4, rounded to 1254. The last
    // line shows the cap on both.
    const struct {
        int32_t kbps, rate, bound, connectionClass;
    } lines[] = {{14, 1165, 1254, 0},
                 {28, 2330, 2509, 1},
                 {64, 5734, 6144, 2},
                 {128, 12288, 13107, 3},
                 {256, 24576, 26214, 4},
                 {9999, 1023898, 1087891, 5},
                 {INT32_MAX, 1000000000, 1000000000, 5}};
    for (const auto& line : lines) {
        EXPECT_EQ(NetCommThrottle::RateFromKbps(line.kbps), line.rate);
        EXPECT_EQ(NetCommThrottle::ClassBoundFromKbps(line.kbps), line.bound);
        // The class is found from the bound in bytes, not from the kbps.
        EXPECT_EQ(NetCommThrottle::ConnectionClass(line.bound), line.connectionClass);
    }
}

TEST_F(Throttle, AClientGetsItsBudgetAndNoMore) {
    for (const int32_t kbps : {14, 64, 256, 1000}) {
        Begin(kbps, 40);
        sent.clear();
        constexpr int seconds = 5;
        const int stride = kbps == 256 ? 4 : 1;  // that host is overloaded, and skips steps
        for (int step = 0; step < seconds * Game::stepsPerSecond; step += stride) {
            // The clock follows the step, not the pass, so at a stride of 4 each pass has to earn
            // the budget of four steps.
            game->SetSimTime(step * Game::stepLength);
            // Forty vehicles with newer locations at each pass offer more than these lines can
            // carry, so the budget alone limits what is sent.
            Pass(Locations(float(step) / 400));
        }
        int bytes = 0;
        for (const GameEvent& event : sent) bytes += event.payloadLength + 6;
        const int rate = NetCommThrottle::RateFromKbps(kbps);
        // A message costs its payload and six bytes more. The margin is 4%: for a rate of 1165
        // that is 46 bytes a second either way.
        EXPECT_NEAR(bytes / seconds, rate, rate / 25) << kbps;
        throttle.ForgetNode(client);
    }
}

TEST_F(Throttle, TheNearestComeFirstAndInFullAndEachOnlyOnce) {
    Begin(28, 6);  // some 260 bytes a batch
    // A full location costs 49 + 6 = 55 bytes. The cars 10 and 20 m away go in full, those at 30 m
    // and beyond in the compact form.
    EXPECT_THAT(Batch(Locations(1)), ElementsAre("1", "2", "3c", "4c", "5c"));
    EXPECT_EQ(sent.front().payloadLength, 49);
    EXPECT_EQ(sent.back().payloadLength, simpleLocationSize);
    // Nothing new was queued, and a location that has gone out is not sent again.
    EXPECT_THAT(Batch({}), IsEmpty());
    // A car counts by the nearer of two points, the client's own car at 0 and the camera at 48.
    // Slots 5, 4, 1, 3 and 2 are thus 2, 8, 10, 18 and 20 m away, which is why 1 comes before 3.
    EXPECT_THAT(Batch(Locations(2), Vec3(48, 0, 0)), ElementsAre("5", "4", "1", "3", "2"));
}

// A player who turns to a far car must not see it where it was long ago.
TEST_F(Throttle, TheFarthestAreSentNowAndThenButNotAtTheCostOfTheNearest) {
    constexpr float restart = 10;  // s until the next session, whose clock begins at 0
    const struct {
        int32_t kbps;
        float longestPause;  // s
        int nearInFull;      // messages of the nearest two, as many as if nobody were far away
    } lines[] = {{28, 5, 315}, {300, 1.3f, 1000}};
    for (const auto& line : lines) {
        Begin(line.kbps, 40);
        std::array<float, 40> last{}, pauses{};
        int nearInFull = 0;
        for (int step = 0; step < 2 * restart * Game::stepsPerSecond; ++step) {
            const float time = float(step) * Game::stepLength;
            // The clock runs from 1000 to 1010 and then starts again at 0, while `time` runs on to
            // 20. Pauses are measured in `time`, so the restart does not distort them.
            const float clock = time < restart ? 1000 + time : time - restart;
            game->SetSimTime(clock);
            sent.clear();
            // New locations come at every eighth step. The passes between them only spend the
            // budget on what is already queued.
            Pass(step % 8 == 0 ? Locations(clock) : std::vector<GameEvent>());
            for (const GameEvent& event : sent) {
                // The exchange gives the time of the slot's previous message and stores this one.
                // The first pause counts from 0.
                pauses[event.slot] =
                    std::max(pauses[event.slot], time - std::exchange(last[event.slot], time));
                // Slot 0 is never sent to its own driver, so "up to 2" means slots 1 and 2.
                nearInFull += event.slot <= 2 && event.type < LocationEvent::SimpleLoc;
            }
        }
        // The silence from the last message to the end counts as a pause too. A car that was never
        // sent would show 20 s and fail.
        for (size_t i = 1; i < last.size(); ++i)
            EXPECT_LT(std::max(pauses[i], 2 * restart - last[i]), line.longestPause)
                << line.kbps << ", " << i;
        EXPECT_GE(nearInFull, line.nearInFull) << line.kbps;
    }
}

TEST_F(Throttle, OnlyNewerLocationsOrThoseOfARestartedClockCount) {
    Begin(5000, 2);
    // The cases build on each other through the throttle's memory of slot 1. After 10, a time of 9
    // is merely late and 10 is a repeat, so both are dropped. After 10.1, a time of 4 lies so far
    // back that it is taken as a restarted clock. The line is fast, so a missing message is not
    // due to the budget.
    for (const auto& [time, taken] :
         {std::pair{10.f, true}, {9.f, false}, {10.f, false}, {10.1f, true}, {4.f, true}})
        EXPECT_EQ(Batch({MakeLocation(1, {}, time)}).size(), taken) << time;
}

TEST_F(Throttle, UnderCautionTheSafetyCarComesFirstHoweverFar) {
    Begin(5000, 3);
    std::vector<GameEvent> events = Locations(1);
    // At 900 m it is far beyond the others at 10 and 20 m, yet it is expected first and in full.
    events.push_back(MakeLocation(VehicleSlot::safetyCar, {900, 0, 0}, 1));
    steward->caution.state = YellowState::caution;
    EXPECT_THAT(Batch(events), ElementsAre("104", "1", "2"));
}

TEST_F(Throttle, ObjectsGoBetweenTheLocationsInTheirVehiclesOrder) {
    Begin(5000, 3);
    std::vector<GameEvent> events = Locations(1);
    // Queued as 2, 1 and none, the objects come out as none (255), 1 and 2, so the order of
    // queueing does not decide.
    for (const int slot : {2, 1, GameEvent::noSlot})
        events.push_back(MakeEvent(Delivery::repeated, EventCategory::location, 24, 0, slot));
    EXPECT_THAT(Batch(events), ElementsAre("1", "255o", "2", "1o", "2o"));
}

TEST_F(Throttle, ReliableEventsNeverWaitButTheOthersPayForThem) {
    Begin(14, 0);
    // The flood costs 20 * 306 = 6120 bytes, more than five seconds of a line of 1165 bytes a
    // second, and still goes out at once.
    const std::vector flood(20, MakeEvent(Delivery::reliable, EventCategory::system, 300, 0));
    Pass(flood);
    // Neither of these may go out now: the first came from the client itself, and the second has
    // to wait until the debt is paid.
    Pass({MakeEvent(Delivery::reliable, EventCategory::system, 1, client),
          MakeEvent(Delivery::repeated, EventCategory::vfx, 1, 0)});
    EXPECT_EQ(sent.size(), flood.size());
    int passes = 0;
    // The game clock stands still here, so each pass earns one step's budget and the number of
    // passes measures the debt. Unbounded, it would take over five seconds to pay off.
    for (; sent.size() == flood.size(); ++passes) Pass();
    EXPECT_NEAR(passes, Game::stepsPerSecond / 4, 2);  // the debt is at most a quarter of a second's bytes

    sent.clear();
    const std::vector effects(100, MakeEvent(Delivery::repeated, EventCategory::vfx, 1, 0));
    // The debit before each pass keeps the client in debt while 10000 effects are offered. The
    // first batch after that may hold 512 at most.
    for (int i = 0; i < 100; ++i) throttle.DebitNode(client, 10000), Pass(effects);
    EXPECT_LE(Batch({}).size(), 512u);
}

// --- the clock ------------------------------------------------------------------------------------

TEST(ServerClock, JumpsOnlyWhenItIsFarOffAndNeverBackInARunningSession) {
    // At 10 s an error of 0.4 s is worked off, while one of 0.6 s makes the clock jump, even
    // backwards. At 50 s the session counts as running: 0.6 s back no longer jumps, but 30 s
    // forward does.
    const struct {
        double local, server;
        bool jumps;
    } cases[] = {{10, 10.4, false}, {10, 10.6, true}, {10, 9.4, true}, {50, 49.4, false}, {50, 80, true}};
    Session session;
    for (const auto& [local, server, jumps] : cases) {
        game->SetSimTime(local);
        // The round trip is 0.1 s. For 10 against 10.4, about 0.35 s is therefore left to work
        // off.
        ServerClock().ApplyEstimate(server, 0.1f);
        EXPECT_NEAR(game->GetStepCounter() * Game::stepLength, jumps ? server : local, 0.002) << server;
        // The clock works off a small error little by little, except for half the round trip, which may be
        // the line's fault.
        EXPECT_NEAR(std::fabs(physicsThread->GetClockAdjustment()),
                    jumps ? 0 : std::fabs(server - local) - 0.052, 0.003);
    }
    // Estimates that are not finite or absurdly large have to be ignored. The counter still shows
    // the 80 s of the last case above, so that case must stay last.
    for (const double absurd : {double(NAN), 1e300}) ServerClock().ApplyEstimate(absurd, 0);
    EXPECT_EQ(game->GetStepCounter(), 80 * Game::stepsPerSecond);
}

TEST(ServerClock, StaysWithTheServersOverGoodAndPoorLines) {
    EXPECT_LT(MeasureClockError(loopbackLine), 0.005);
    EXPECT_LT(MeasureClockError(internetLine), 0.020);
}

TEST(ServerClock, ItsPaceEndsWithTheNetworkSession) {
    const Session session;
    // How far the thread's clock is ahead of the steps it has done.
    const auto getLead = [] {
        const PhysicsThreadManager::Time time = physicsThread->GetTime();
        return time.seconds - double(time.stepCount) * Game::stepLength;
    };
    // Builds up a correction of the pace, which leaving the session has to drop. If any were left,
    // the lead would drift over the second of steps below.
    for (int i = 0; i < 100; ++i) physicsThread->AdjustNetworkClock(0.01, 1);
    netComm->LeaveSession();
    const double before = getLead();
    for (int i = 0; i < Game::stepsPerSecond; ++i) physicsThread->RunStepNow();
    EXPECT_NEAR(getLead(), before, 1e-9);
}

// --- latency --------------------------------------------------------------------------------------

TEST(NetStats, LatencyIsThatOfTheMiddleSamples) {
    const DataRoot root;
    NetStats stats;
    // Lets `pause` seconds go by, then receives a message sent `age` seconds before 100. It
    // returns the event's time because CountReceived may change it.
    const auto receive = [&](float age, float pause = 0.6f) {
        stats.Advance(pause);
        GameEvent event = MakeLocation(250, {}, 100 - age);
        event.sender = 3;
        stats.CountReceived(event, 100);
        return event.time;
    };
    EXPECT_EQ(stats.GetSampledLatency(3, false).seconds, NetStats::unknownLatency);
    // The middle one of these ages is 0.05, whereas their mean would be 0.32.
    for (const float age : {0.9f, 0.01f, 0.05f}) receive(age);
    receive(0.3f, 0.1f);  // too soon for a sample
    EXPECT_NEAR(stats.GetSampledLatency(3, false).seconds, 0.05, 0.0015);
    // With `true` the latency stays unknown after so few samples.
    EXPECT_EQ(stats.GetSampledLatency(3, true).seconds, NetStats::unknownLatency);
    // Sixteen ages from 0.01 to 0.16 s, whose lower middle one is 0.08.
    for (int i = 1; i <= 16; ++i) receive(0.01f * float(i));
    EXPECT_NEAR(stats.GetSampledLatency(3, true).seconds, 0.08, 0.0015);
    // 3 + 1 + 16: the message that came too soon for a sample is still counted.
    EXPECT_EQ(stats.nodes[3].messages, 20u);

    EXPECT_EQ(receive(7), 97);  // sent at 93, but no vehicle is extrapolated over more than 3 s
    // Stamped 107, seven seconds ahead of the clock, it is brought back to one second ahead.
    EXPECT_EQ(receive(-7), 101);
}

// --- remote vehicles ------------------------------------------------------------------------------

TEST(RemoteVehicles, FollowARacingCarOverGoodAndPoorLines) {
    EXPECT_LT(MeasureFollowError(loopbackLine, 1), 0.5);
    EXPECT_LT(MeasureFollowError(internetLine, 4), 1.5);
}

TEST(RemoteVehicles, SnapFromAfarThenFadeAndVanishInSilence) {
    Session session;
    ASSERT_TRUE(session.Load());
    mpFile->received.collisionFadeThreshold = 0.7f;
    RemoteVehicles remotes;
    remotes.Reset();
    Vec3 home = session.Car().position;
    float time = 10;
    GameEvent state;
    // Stores a location `x` metres from `home`, one step later than the last, and gives the offset
    // at which the vehicle is then placed. `home` and `time` are captured by reference, so the
    // change of `home` below takes effect here.
    const auto moveTo = [&](float x) {
        time += RemoteFollowState::stepLength;
        remotes.StoreRemoteLocation(0, MakeLocation(0, home + Vec3(x, 0, 0), time));
        EXPECT_TRUE(remotes.UpdateRemoteVehicle(0, time, state));
        return LocationState::Read(state).position.x - home.x;
    };
    // Without a stored location there is nothing to place.
    EXPECT_FALSE(remotes.UpdateRemoteVehicle(0, time, state));
    EXPECT_NEAR(moveTo(20), 20, 0.01);
    // A gap of 15 m is jumped at once, while the 9 m to 44 below are closed gradually, with less
    // than 1 m in the first step.
    EXPECT_NEAR(moveTo(35), 35, 0.01);
    EXPECT_LT(moveTo(44), 36);
    for (int i = 0; i < 150; ++i) ASSERT_LT(moveTo(44), 44.1) << "it overshoots";
    EXPECT_NEAR(moveTo(44), 44, 0.05);
    const float spring = mpFile->positionSpring;
    // With no spring the vehicle is put straight at the received position.
    mpFile->positionSpring.SetClamped(0);
    EXPECT_NEAR(moveTo(47), 47, 0.001);

    mpFile->positionSpring.SetClamped(spring);
    remotes.Reset();
    home = {};
    // The 5 m are less than the 9 m that were smoothed above, so a slide from a zeroed position
    // would show here.
    EXPECT_NEAR(moveTo(5), 5, 0.01) << "it does not come from the origin";

    // No location is stored any more, so `age` is the length of the silence. With the threshold at
    // 0.7, the car still collides at 0.5 s, no longer does at 1.5 s and is hidden at 2.5 s. The
    // update succeeds even then.
    for (const auto& [age, collides, shown] :
         {std::tuple{0.5f, true, true}, {1.5f, false, true}, {2.5f, false, false}}) {
        ASSERT_TRUE(remotes.UpdateRemoteVehicle(0, time + age, state));
        EXPECT_EQ(session.Car().remoteCollides, collides) << age;
        EXPECT_EQ(session.Slot().shown, shown) << age;
    }
}

}  // namespace
