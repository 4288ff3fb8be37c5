// The pieces of the living road that need no track: overlaps, the block code, queues, shade and weathering.
#include <gtest/gtest.h>

#include <random>

#include "collision/mesh/collisionmesh.h"
#include "support/tempfolder.h"
#include "world/road/griplinequeue.h"
#include "world/road/roadsurface.h"
#include "world/road/roadvalues.h"
#include "world/road/roadweathering.h"
#include "world/road/triangleoverlap.h"

namespace {

// Checks the parts of the road on small made-up data, without loading a session. For events,
// changes go into RoadValues, BuildPayload packs them into a GameEvent, GriplinePayload reads the
// blocks back, and GriplineQueue holds events until they are due and blends them into plain cells.
// For weather, RoadShade works out from casters and a sun path what each point sees of sky and
// sun, and RoadWeathering uses that to wet and dry the values. Cells hold bytes, whereas
// RoadValues keeps a finer scale on which slow changes can add up.
constexpr size_t groove = RoadChannel::groove, water = RoadChannel::water;

TEST(TriangleOverlap, GivesTheSharedAreaAndItsCorners) {
    constexpr PlaneTriangle first = {{{0, 0}, {6, 0}, {3, 6}}};
    const struct {
        const char* what;
        PlaneTriangle second;
        // Areas are twice the usual measure: the first triangle is 6 wide and 6 high and counts as
        // 36. The star loses three tips of 4 each, which leaves 24.
        float area;
    } cases[] = {{"inside", {{{2, 1}, {4, 1}, {3, 3}}}, 4},
                 {"around, turned the other way", {{{-9, -1}, {3, 20}, {15, -1}}}, 36},
                 {"a star", {{{0, 4}, {6, 4}, {3, -2}}}, 24},
                 {"one corner", {{{1, 3}, {30, 3}, {1, 30}}}, 9},
                 {"with a corner on its edge", {{{3, 3}, {9, 3}, {3, 9}}}, 4.5f},
                 {"along an edge", {{{0, 0}, {6, 0}, {3, -6}}}, 0},
                 {"at a corner", {{{6, 0}, {9, 0}, {9, 3}}}, 0},
                 {"a line", {{{0, 1}, {3, 1}, {6, 1}}}, 0}};
    for (const auto& c : cases) {
        TriangleOverlap overlap;
        EXPECT_EQ(TriangleOverlapWeights(first, c.second, overlap), c.area > 0) << c.what;
        // Holds for the cases without an overlap too, so firstArea must be filled in even when the
        // function returns false.
        EXPECT_EQ(overlap.firstArea, 36);
        EXPECT_NEAR(overlap.area, c.area, 1e-4) << c.what;
        const auto& weights = overlap.weights;
        // The comparison turns into 1 or 0: weights add up to 1 where there is an overlap and to 0
        // where there is none.
        EXPECT_NEAR(weights[0] + weights[1] + weights[2], c.area > 0, 1e-5) << c.what;
    }
    TriangleOverlap tip;
    ASSERT_TRUE(TriangleOverlapWeights(first, cases[3].second, tip));
    // The shared part has the corners (1.5, 3), (4.5, 3) and (3, 6). Its centre is at height 4 of
    // 6, so the top corner weighs 2/3 and the two lower ones share the rest.
    EXPECT_THAT(tip.weights, testing::Pointwise(testing::FloatNear(1e-5f), {1 / 6.0f, 1 / 6.0f, 2 / 3.0f}));
}

TEST(GriplineCode, HoldsToTheBit) {
    GriplineBlock block{.start = 0x12345};
    block.values.fill(0xA7);
    std::vector<uint8_t> bytes(10);
    BitWriter bits(bytes);
    EncodeGriplineBlock(block, bits);
    // In bits: the start, the width of the values, a flag for a run, the run's length as ten times 15 and a
    // 9, and the value.
    EXPECT_EQ(bits.GetPosition(), 21u + 1 + 1 + 44 + 8);
    // Bits fill each byte from the lowest up. The third byte, 0xE1, holds the last five bits of
    // the start, both flags and the first bit of the length. 0x3C holds the last three bits of the
    // 9 and five bits of 0xA7, whose other three make 0x05. The 75 bits need ten bytes, with zeros
    // left over.
    EXPECT_EQ(bytes, (std::vector<uint8_t>{0x45, 0x23, 0xE1, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0x3C, 0x05}));
}

TEST(GriplineCode, GivesBackAnyBlock) {
    std::minstd_rand random(1);
    for (uint32_t round = 0; round < 600; ++round) {
        // The largest start is 599 * 3001 = 1797599, which still fits the 21 bits it is given.
        GriplineBlock block{.start = round * 3001, .coarse = round % 2 == 1}, read;
        uint8_t value = 0;
        for (uint8_t& one : block.values) {
            // A new value comes with a chance of 1 in 1 to 25, depending on the round, so blocks
            // range from no runs to long ones. Coarse blocks get multiples of 17 only, as others
            // would not survive the coarse code.
            if (random() % (1 + round % 25) == 0)
                value = uint8_t(block.coarse ? random() % 16 * 17 : random());
            one = value;
        }
        std::array<uint8_t, 170> bytes{};
        BitWriter out(bytes);
        EncodeGriplineBlock(block, out);
        BitReader in({bytes.data(), out.GetByteCount()});
        // The reader is given just the bytes that were written. AtEnd then shows that decoding
        // used up what encoding made, so blocks can follow each other in a payload.
        ASSERT_TRUE(DecodeGriplineBlock(in, read) && in.AtEnd()) << round;
        ASSERT_EQ(read.values, block.values) << round;
        ASSERT_EQ(read.start, block.start);
    }
}

struct RoadEvents : testing::Test {
    // Stands for the receiving side: Set changes values and not these cells, so whatever appears
    // here came through an event. It must be declared before values, which is initialised from it.
    std::vector<RoadCell> cells = std::vector(1000, cleanRoadCell);
    RoadValues values{cells};

    void Set(size_t channel, size_t vertex, int byte) {
        RoadValue& value = values.At(channel, vertex);
        // Add takes a difference, so the present value is subtracted first. Even 255 * 0x010101 =
        // 16777215 is exact in a float.
        value.Add(float(byte * 0x010101 - value.Get()));
    }
    GameEvent Send(float time = 0) {
        // Set writes straight to the value and notes nothing, so every vertex is reported as
        // changed before the payload is built.
        for (size_t vertex = 0; vertex < cells.size(); ++vertex) values.NoteChange(vertex);
        GameEvent event{};
        event.time = time;
        event.payloadLength = uint16_t(values.BuildPayload(std::span(event.payload).first<384>()));
        return event;
    }
    std::vector<GriplineBlock> Read(const GameEvent& event) const {
        std::vector<GriplineBlock> blocks;
        GriplinePayload payload({event.payload.data(), event.payloadLength}, cells.size());
        while (const GriplineBlock* block = payload.Next()) blocks.push_back(*block);
        EXPECT_TRUE(payload.IsSound());
        return blocks;
    }
};

TEST_F(RoadEvents, TellTheLargestChangesFirstAndCoarsely) {
    // Groove is set first, yet water must come first in the event because 11 is the larger change.
    // The coarse block brings it as 17, the nearest multiple, while the 10 of the groove arrives
    // exactly.
    Set(groove, 500, 10), Set(water, 810, 11);
    const auto blocks = Read(Send());
    ASSERT_GT(blocks.size(), 5u);
    const auto describe = [](const GriplineBlock& b) { return std::tuple(b.kind, int(b.start), b.coarse); };
    EXPECT_EQ(describe(blocks[0]), std::tuple(2, 800, true));
    EXPECT_EQ(describe(blocks[1]), std::tuple(4, 0, false));
    EXPECT_EQ(describe(blocks[2]), std::tuple(0, 480, false));
    EXPECT_EQ(describe(blocks[3]), std::tuple(4, 40, false));
    EXPECT_EQ(describe(blocks[5]), std::tuple(4, 120, false));
    EXPECT_EQ(blocks[0].values[10], 17);
    EXPECT_EQ(blocks[2].values[20], 10);
}

TEST_F(RoadEvents, BringTheWholeRoadOver) {
    std::minstd_rand random(2);
    // Begins as a copy of the cells, because events carry three channels and the fourth byte has
    // to compare equal as well.
    std::vector<RoadCell> source = cells;
    for (size_t vertex = 0; vertex < cells.size(); ++vertex)
        for (size_t channel = 0; channel < 3; ++channel)
            Set(channel, vertex, source[vertex][channel] = uint8_t(random()));
    GriplineQueue queue;
    for (int quarter = 0; quarter < 400; ++quarter) {
        queue.Add(Send(float(quarter) / 4));
        queue.ApplyGriplineQueue(quarter / 4.0, cells);
    }
    EXPECT_EQ(cells, source);
    // An event starts half a unit after its time, which is two rounds later, and then needs 16
    // applications. About 17 are therefore under way at once, and a growing queue would mean that
    // finished ones are not removed.
    EXPECT_LT(queue.Count(), 20u);
}

TEST_F(RoadEvents, AreBlendedInWhenTheyAreDue) {
    Set(water, 990, 255);
    GriplineQueue queue;
    queue.Add(Send(10));
    queue.ApplyGriplineQueue(10.4, cells);
    EXPECT_EQ(cells[990][water], 0);
    // The clock stands still at 10.5, so the blend advances with each application and not with
    // time. After the fourth the byte is near 63, after the sixteenth it is exactly 255 and the
    // event leaves the queue.
    for (int application = 1; application <= 16; ++application) {
        queue.ApplyGriplineQueue(10.5, cells);
        EXPECT_NEAR(cells[990][water], 255 * application / 16, 1);
    }
    EXPECT_EQ(cells[990][water], 255);
    EXPECT_EQ(queue.Count(), 0u);

    // These events are due so late that none is ever used up; the queue must stop growing at its
    // capacity.
    for (int flood = 0; flood < 300; ++flood) queue.Add(Send(1e9f));
    EXPECT_EQ(queue.Count(), GriplineQueue::capacity);
}

TEST_F(RoadEvents, OfAReplayCountOnceAndWhenLeftBehind) {
    GriplineQueue queue;
    Set(water, 3, 255);
    const GameEvent near = Send(112);
    Set(water, 900, 255);
    const GameEvent far = Send(120);
    // A replay can hand over the same event again, so three additions must leave two in the queue.
    for (const GameEvent& event : {near, far, near}) queue.AddReplayed(event, 115, cells);
    EXPECT_EQ(queue.Count(), 2u);
    // The replay jumps back from 115 to 100. Water of the event at 112, whose time had passed, is
    // in the cells without any call to ApplyGriplineQueue, while that of the event at 120 is not.
    queue.AddReplayed(Send(100), 100, cells);
    EXPECT_EQ(queue.Count(), 1u);
    EXPECT_EQ(cells[3][water], 255);
    EXPECT_EQ(cells[900][water], 0);
}

TEST_F(RoadEvents, ThatAreDamagedAreRecognised) {
    const GameEvent event = Send();
    const std::vector<uint8_t> sound(event.payload.begin(), event.payload.begin() + event.payloadLength);
    EXPECT_TRUE(GriplinePayload(sound, 1000).IsSound());
    // The same bytes are refused for a road of 100 points, because their blocks reach beyond its
    // end.
    EXPECT_FALSE(GriplinePayload(sound, 100).IsSound());
    EXPECT_FALSE(GriplinePayload(std::span(sound).first(sound.size() - 1), 1000).IsSound());
    std::vector<uint8_t> otherKind = sound;
    otherKind[0] |= 1;
    EXPECT_FALSE(GriplinePayload(otherKind, 1000).IsSound());
    std::vector<uint8_t> endlessRun(100, 0xFF);
    // With ones in all the bits that follow, the run's length is 15 after 15 and no smaller number
    // ever closes it.
    endlessRun[0] = 4, endlessRun[1] = endlessRun[2] = 0;
    EXPECT_FALSE(GriplinePayload(endlessRun, 1000).IsSound());
}

TEST(RoadColor, ShowsWaterInBlueThenInAlpha) {
    EXPECT_EQ(GetRoadColor(cleanRoadCell), 0xFFFFFFFF);
    // Groove lowers red and marbles lower green, one for one. Water counts double: 127 takes 254
    // from blue and leaves 1, while 128 uses up blue and takes the first step from alpha.
    EXPECT_EQ(GetRoadColor({0x10, 0x20, 127, 0}), 0xFFEFDF01);
    EXPECT_EQ(GetRoadColor({0, 0, 128, 0}), 0xFEFFFF00);
    EXPECT_EQ(GetRoadColor({255, 255, 255, 0}), 0u);
}

// Four points of a road: in the open, under a roof, under a tree, and west of a wall. The sun rises in the
// east at sample 8.
struct RoadUnderThings : testing::Test {
    // The order is that of the points handed to Compute and of the expected results, as these
    // names serve as indices.
    enum { open, roofed, underTree, byWall };
    static constexpr size_t morning = 9, noon = 15, evening = 21;
    RoadShade shade;

    RoadUnderThings() {
        for (size_t k = 0; k < RoadShade::sampleCount; ++k) {
            // Samples are 12 degrees apart: sample 8 stands at 6 degrees, 9 at 18, 15 straight
            // overhead and 21 at 162. The sun has no z part and the points are 100 apart along z,
            // so each caster can hide the sun from its own point only.
            const float angle = (float(k) - 7.5f) * 6.2831853f / 30;
            shade.sunPath[k] = {std::cos(angle), std::sin(angle), 0};
        }
        const Vec3 points[] = {{0, 0, 0}, {0, 0, 100}, {0, 0, 200}, {0, 0, 300}};
        const RoadShade::Caster casters[] = {{{{{-9, 5, 95}, {9, 5, 95}, {0, 5, 110}}}},
                                             {{{{-9, 5, 195}, {9, 5, 195}, {0, 5, 210}}}, true},
                                             {{{{3, 0, 290}, {3, 0, 310}, {3, 5, 300}}}},
                                             {{{{-9, -1, -5}, {9, -1, -5}, {0, -1, 10}}}}};
        // The sun path must be filled in before this call. The last caster lies 1 below the open
        // point and may take no light from it.
        shade.Compute(points, casters);
    }
};

// The roof hides the sun at noon but not in the morning: at 18 degrees the ray is about 15 to the
// side when it reaches the roof's height of 5, well past the edge. The wall stands at x = 3
// towards the sunrise and takes the morning alone.
TEST_F(RoadUnderThings, SeesItsShareOfSkyAndSun) {
    const struct {
        uint32_t openness;
        bool sun[3];
    } expected[] = {{3, {1, 1, 1}}, {0, {1, 0, 1}}, {1, {1, 0, 1}}, {3, {0, 1, 1}}};
    for (size_t point = 0; point < 4; ++point) {
        const uint32_t word = shade.words[point];
        EXPECT_EQ(RoadShade::GetOpenness(word), expected[point].openness) << point;
        EXPECT_EQ(RoadShade::IsSunlit(word, morning), expected[point].sun[0]) << point;
        EXPECT_EQ(RoadShade::IsSunlit(word, noon), expected[point].sun[1]) << point;
        EXPECT_EQ(RoadShade::IsSunlit(word, evening), expected[point].sun[2]) << point;
        EXPECT_FALSE(RoadShade::IsSunlit(word, 0));
    }
}

TEST_F(RoadUnderThings, KeepsThatInAFileForTheSameTrackAndDay) {
    TempFolder folder;
    const RoadShade::Key key{.vertexCount = 4, .date = {}, .location = {50, 8, 100}, .trackDetail = 2};
    ASSERT_TRUE(shade.Write("a.rrshd", key));
    const std::string file = folder.Read("a.rrshd");
    ASSERT_EQ(file.size(), 417u + 4 * 4);
    EXPECT_EQ(file.substr(0, 8), std::string("\xD3\0\0\0\4\0\0\0", 8));
    EXPECT_EQ(file[53], 2);

    const auto accepts = [&](auto change) {
        RoadShade::Key other = key;
        change(other);
        RoadShade read;
        return read.Read("a.rrshd", other) && read.words == shade.words && read.sunPath == shade.sunPath;
    };
    EXPECT_TRUE(accepts([](auto&) {}));
    // Shade made for detail 2 also serves detail 1, but not the higher detail 3.
    EXPECT_TRUE(accepts([](auto& k) { k.trackDetail = 1; }));
    EXPECT_FALSE(accepts([](auto& k) { k.trackDetail = 3; }));
    EXPECT_FALSE(accepts([](auto& k) { k.vertexCount = 3; }));
    EXPECT_FALSE(accepts([](auto& k) { ++k.date.day; }));
    EXPECT_FALSE(accepts([](auto& k) { k.location.latitude = 51; }));
    // The second copy keeps its length, so a check of the size alone would not find the damage.
    for (const std::string& damaged :
         {file.substr(0, file.size() - 1), std::string(file).replace(57, 4, 4, '\xFF')}) {
        folder.Write("a.rrshd", damaged);
        EXPECT_FALSE(RoadShade().Read("a.rrshd", key));
    }
}

TEST_F(RoadUnderThings, GetsWetAndDries) {
    const RoadWeathering weathering(shade, CollisionMesh());
    RoadValues values(std::vector<RoadCell>(4, {255, 0, 0, 99}));
    const auto second = [&](float rain, float timeOfDay) {
        // A second is made of 50 phases, and the numbers below hold only after all of them have
        // run.
        for (int phase = 0; phase < 50; ++phase) weathering.Step(values, phase, rain, timeOfDay);
    };
    constexpr float night = 0, midday = 4050 + 2700 * noon, full = RoadValue::full;
    const auto get = [&](size_t channel, size_t point) { return float(values.At(channel, point).Get()); };
    second(1, night);
    // Rain brings a twentieth of the full value in a second and drying takes 5000. Under the tree
    // openness is 1 of 3, so a third of the rain arrives; under the roof none does, and drying
    // stops at 0.
    EXPECT_NEAR(get(water, open), full * 0.05 - 5000, 1);
    EXPECT_NEAR(get(water, underTree), full * 0.05 / 3 - 5000, 1);
    EXPECT_EQ(get(water, roofed), 0);
    // Rain also washes rubber away, a 45th in this second, but not where the roof keeps it off.
    EXPECT_NEAR(get(groove, open), full * 44 / 45, 2);
    EXPECT_EQ(get(groove, roofed), full);

    const float inSun = get(water, open), inShade = get(water, underTree);
    second(0, midday);
    // Sunlight raises the drying from 5000 to 12000 a second. The point under the tree has no sun
    // at noon and keeps the slower rate.
    EXPECT_NEAR(inSun - get(water, open), 12000, 5);
    EXPECT_EQ(inShade - get(water, underTree), 5000);
    // About 822000 is left, gone after some 69 seconds of sun; the remaining ones show that water
    // does not fall below 0.
    for (int i = 0; i < 100; ++i) second(0, midday);
    EXPECT_EQ(get(water, open), 0);
}

}  // namespace
