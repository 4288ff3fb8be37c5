// The small records of an AI driver, which need no track.
#include <gtest/gtest.h>

#include "ai/driver/driving.h"
#include "support/dataroot.h"

namespace {

// Checks the parts of an AI driver that work on plain values: state history, lateral bounds,
// margin and pedal smoothing, neighbour relations and learned corrections. Several tests feed one
// object step by step, so each expectation depends on the calls before it. The learning tests
// share a fixture that builds a fresh closed lap for each of them.
TEST(DriverState, TheHistoryHoldsTheLastFourChanges) {
    using enum DriverState;
    AIDriver driver;
    for (const DriverState state :
         {racing, readyForPitLane, readyForPitLane, pitLaneDriving, waitingOnPitCrew, retired})
        driver.SetState(state);
    // The 20 is a marker: a retired driver must ignore `StartRacing`, which may neither change the
    // override nor add a state.
    driver.lateral.lateralOverride = 20;
    driver.StartRacing();
    // The newest state comes first. The repeated `readyForPitLane` takes only one place, and
    // `racing` has dropped out.
    EXPECT_EQ(driver.GetStateHistory(),
              (std::array{retired, waitingOnPitCrew, pitLaneDriving, readyForPitLane}));
    EXPECT_EQ(driver.lateral.lateralOverride, 20);
    EXPECT_EQ(GetDriverStateName(lookingForGrid), "looking for grid");
    EXPECT_EQ(GetDriverStateName(DriverState(23)), "unknown state");
}

TEST(LateralControl, BoundsThatCrossMeetNearTheOlderOne) {
    LateralControl lateral{.lateralMin = 1, .lateralMax = 4};
    EXPECT_EQ(lateral.NarrowUpperBound(4), BoundChange::none);
    EXPECT_EQ(lateral.NarrowLowerBound(2), BoundChange::moved);
    // The new upper bound -8 lies below the lower bound 2. Both become -1, three tenths of the way
    // from 2 to -8.
    EXPECT_EQ(lateral.NarrowUpperBound(-8), BoundChange::crossed);
    EXPECT_FLOAT_EQ(lateral.lateralMin, -1);
    EXPECT_FLOAT_EQ(lateral.lateralMax, -1);
}

TEST(MarginFilter, AfterBrakingTheMarginGrowsGraduallyAndDoesNotSwing) {
    MarginFilter filter;
    // Pairs of raw input and expected output. From -1 a raw 3 first gives 0 and then rises by 0.01
    // a call, while the drop from 9 to -1 passes at once.
    const std::pair<float, float> steps[] = {{9, 9},     {-1, -1}, {3, 0},       {3, 0.01f},
                                             {3, 0.02f}, {-2, 0},  {-2, -0.01f}, {-2, -0.16f}};
    for (const auto& [raw, filtered] : steps) EXPECT_FLOAT_EQ(filter.Filter(raw), filtered) << raw;
    // Steps of 0.01 would never get to 30 in these few calls, so the growth has to speed up while
    // the margin stays large.
    for (int i = 0; i < 10; ++i) filter.Filter(30);
    EXPECT_EQ(filter.Filter(30), 30);
}

TEST(PedalHistory, TheBrakeBitesAtOnceAndLetsGoGently) {
    PedalHistory history;
    DriverControls controls{.throttleOut = 1, .brakeOut = 1};
    history.SmoothPedals(controls);
    EXPECT_EQ(controls.brakeOut, 1);
    EXPECT_EQ(controls.throttleOut, 0.5f);
    // Only the brake is set anew; the throttle goes in again as the 0.5 that the first call left.
    controls.brakeOut = 0;
    history.SmoothPedals(controls);
    EXPECT_FLOAT_EQ(controls.brakeOut, 1 / 3.0f);
}

TEST(Neighbours, AreClassifiedByWhereTheirNoseAndTailAre) {
    const struct {
        // In the last two cases the nose has the smaller number, unlike in the others: that car
        // faces the other way. The two cases at -3.8 differ only in the sideways distance.
        float nose, tail, beside;
        Relation relation;
    } cases[] = {
        {9, 5, 0, Relation::behind},
        {2, -2, 2, Relation::nextToSub},
        {-2, -6, 2, Relation::nextToDom},
        {-3.8f, -7.8f, 0.25f, Relation::inFront},
        {-3.8f, -7.8f, 2, Relation::nextToDom},
        {-6, -10, 2, Relation::inFront},
        {-1, 3, 1, Relation::collisionCourse},
        {-6, -2, 2, Relation::nextToSub},
    };
    for (const auto& c : cases) {
        AIDriver driver, other;
        other.traffic.stackRight = 1;
        EXPECT_EQ(driver.ClassifyNeighbour(other, c.nose, c.beside, c.nose, c.tail), c.relation) << c.nose;
        // The neighbour's own stack is 1, so being alongside it must give 2; otherwise the count
        // stays 0.
        EXPECT_EQ(driver.traffic.stackRight, Neighbour{.relation = c.relation}.IsAlongside() ? 2 : 0)
            << c.nose;
    }
}

struct Learning : testing::Test {
    Learning() {
        // Links the waypoints into a closed lap, the last one leading back to the first.
        for (size_t i = 0; i < ring.size(); ++i) {
            ring[i].next = &ring[(i + 1) % ring.size()];
            ring[i].next->prev = &ring[i];
        }
    }
    std::array<Waypoint, 8> ring;
    TrackLearning learning;
};

TEST_F(Learning, ACarThatSlidesWideLearnsToAimInsideAndToSlowDown) {
    learning.Adapt(ring[3], 1, {.frontGrip = 1.5f, .turnSum = -0.1, .now = 0});
    EXPECT_LT(ring[3].learnedOffset, 0);
    EXPECT_LT(ring[3].learnedSpeed, 0);
    EXPECT_FLOAT_EQ(learning.lapError, 0.5f);
}

TEST_F(Learning, CorrectionsStayBounded) {
    // Each of the eight waypoints gets 500 calls, enough to bring the learned speed to its limit
    // of 15.
    for (int pass = 0; pass < 4000; ++pass) learning.Adapt(ring[size_t(pass) % ring.size()], 0, {0, 0, 0});
    EXPECT_FLOAT_EQ(ring[0].learnedSpeed, 15);

    // A waypoint whose learned offset is at its limit hands the correction on to the waypoint before it. When
    // all waypoints of the lap are at the limit, that has to end.
    for (Waypoint& waypoint : ring) waypoint.learnedOffset = -7;
    learning.Adapt(ring[0], 3, {0.9f, 0.1, 0});
    EXPECT_FLOAT_EQ(ring[0].learnedOffset, -7);
}

TEST(LearningFile, BadLinesAreLeftOut) {
    DataRoot root;
    // Only the entry for waypoint 1 counts. The others come before the size, have an index outside
    // 0 to 2, hold a nan or lack a number.
    root.Write("ring.ini",
               "lat=(0,9,9)\nsize=3\nlat=(1,0.5,-2)\nlat=(3,1,1)\nlat=(-1,1,1)\nlat=(2,nan,1)\nlat=(0,1)\n");
    TrackLearning learning;
    learning.Load(root.Path() + "ring.ini");
    EXPECT_EQ(learning.learnedOffsets, (std::vector<float>{0, 0.5f, 0}));
    EXPECT_EQ(learning.learnedSpeeds, (std::vector<float>{0, -2, 0}));

    // An absurd size must leave the list empty, without the three entries of the first load.
    root.Write("ring.ini", "size=2000000000\nlat=(1,0.5,-2)\n");
    learning.Load(root.Path() + "ring.ini");
    EXPECT_TRUE(learning.learnedOffsets.empty());
}

}  // namespace
