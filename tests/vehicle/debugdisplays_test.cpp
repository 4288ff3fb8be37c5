// What the development displays of the player's car show, as lines.
#include "vehicle/highdetail/debugdisplays.h"

#include <gtest/gtest.h>

namespace {

TEST(DebugDisplays, ControlsRunFromTheRightEdgeBackInTime) {
    InputHistory history;
    for (size_t i = 0; i < InputHistory::length + 3; ++i) {
        InputHistory::Record record;
        record.controls.throttle = i + 2 > InputHistory::length ? 1.f : 0.f;
        history.Add(record);
    }
    std::vector<float> throttle;
    for (const InputHistory::Record& record : history.Read()) throttle.push_back(record.controls.throttle);
    ASSERT_EQ(throttle.size(), InputHistory::length);
    EXPECT_EQ(std::count(throttle.begin(), throttle.end(), 1.f), 4);
    EXPECT_EQ(throttle[3], 1);

    constexpr int throttleTrace = 3, width = 1280;
    const std::vector<ScreenLine> lines = MakeTraceLines(throttle, throttleTrace, width, width - 1);
    ASSERT_EQ(lines.size(), size_t(width) - 1);
    EXPECT_EQ(lines[0].from, Vec3(width, 53, 0));  // one unit is 20 pixels above the middle at 73
    EXPECT_EQ(lines[4].from, Vec3(width - 4, 53, 0));
    EXPECT_EQ(lines[4].to, Vec3(width - 5, 73, 0));
    EXPECT_EQ(MakeTraceLines(throttle, 2, width, 1)[0].from.y, 11);  // the first three traces share a band

    EXPECT_EQ(FormatRawSteering(9.96f), "RawSteering= 10.0Nm");
    EXPECT_EQ(FormatRawSteering(-10.4f), "RawSteering=-10 Nm");
}

TEST(DebugDisplays, TyreNodesAreJoinedAlongTheirRows) {
    HighDetailWheel::ContactDisplay display;
    display.position = {5, 1, 5};
    const auto add = [&](int row, int element, double x, double z, uint32_t color) {
        display.entries[size_t(display.count++)] = {display.position + Vec3d(x, 0, z), color, int16_t(row),
                                                    uint16_t(element)};
    };
    add(2, 7, 0, 0.1, 0xFF);
    add(1, 5, 0.1, 0, 0xFF0000);
    add(1, 4, 0, 0, 0xFF00);
    std::vector<ScreenLine> lines;
    AddContactLines(display, 3, lines);  // rear right
    ASSERT_EQ(lines.size(), 6u);         // three lines, each two pixels thick
    EXPECT_EQ(lines[0].from, Vec3(99, 149.5f, 0));
    EXPECT_EQ(lines[0].to, Vec3(91, 149.5f, 0));
    EXPECT_EQ(lines[1].from, Vec3(99, 150.5f, 0));
    EXPECT_EQ(lines[0].fromColor, 0xFF00u);
    EXPECT_EQ(lines[0].toColor, 0xFF0000u);
    // The last node of a row has none to be joined to, and is drawn as a dash.
    EXPECT_EQ(lines[2].to - lines[2].from, Vec3(2, 0, 0));
    EXPECT_EQ(lines[4].from, Vec3(99, 159.5f, 0));
    EXPECT_EQ(lines[4].toColor, 0xFFu);
}

}  // namespace
