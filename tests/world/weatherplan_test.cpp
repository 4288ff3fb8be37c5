// The weather without a game: plans and their files, timelines, samples on the wire, a track's climate.
#include <gtest/gtest.h>

#include <cstring>

#include "foundation/keyvalue.h"
#include "foundation/random.h"
#include "foundation/smartfile.h"
#include "support/dataroot.h"
#include "world/weather/climate.h"
#include "world/weather/weatherschedule.h"
#include "world/weather/weathertimeline.h"

namespace {

using Plan = WeatherSchedule;
using Clouds = WeatherSample::Clouds;

Plan DefaultPlan() {
    Plan plan;
    plan.SetDefaults();
    return plan;
}

// --- plans ----------------------------------------------------------------------------------------
TEST(WeatherPlan, TakesValuesInTheirRangeAndKeepsItsNodesInLine) {
    Plan plan = DefaultPlan();
    plan.SetNodeValue(Plan::race, 1, Plan::duration, 60);
    // Both values lie outside what a duration accepts and must change nothing: if node 2 took
    // either, the starts of nodes 3 and 4 below would move.
    for (const int refused : {14, 1441}) plan.SetNodeValue(Plan::race, 2, Plan::duration, refused);
    // A new duration pushes the later nodes along: node 1 starts at 570 and now lasts 60, so node
    // 2 starts at 630. Node 5 does not exist and reads as -1. Mind the argument order: the getter
    // takes the node first, the setter the list.
    for (int node = 0; const int start : {540, 570, 630, 660, 690, -1})
        EXPECT_EQ(plan.GetNodeValue(node++, Plan::race, Plan::startTime), start);
    EXPECT_EQ(plan.lists[Plan::practice], DefaultPlan().lists[Plan::practice]);
    EXPECT_EQ(plan.GetNodeValue(0, -1, Plan::sky), -1);
    EXPECT_EQ(plan.GetNodeValue(0, Plan::race, Plan::fieldCount), -1);

    // Choosing a sky also sets the node's rain density, so the 2 that comes with sky 9 must be
    // gone again under sky 8.
    plan.SetNodeValue(Plan::race, 0, Plan::sky, 9);
    EXPECT_EQ(plan.lists[Plan::race][0].RainDensity, 2);
    plan.SetNodeValue(Plan::race, 0, Plan::sky, 8);
    EXPECT_EQ(plan.lists[Plan::race][0].RainDensity, 0);

    plan.ApplyPreset(WeatherSetting::rain);
    // The start of 630 comes from the longer node 1 above: a preset changes the weather and keeps
    // the times.
    EXPECT_EQ(plan.lists[Plan::race][2], (WeatherNode{630, 30, 7, 75, 1, 26, 60, 4, 2}));
    // Three nodes are added to the usual five, and the preset must take the rain out of them too.
    plan.lists[Plan::race].resize(8, {.Sky = 9, .RainChange = 100});
    plan.ApplyPreset(WeatherSetting::sun);
    for (const WeatherNode& node : plan.lists[Plan::race]) EXPECT_EQ(node.RainChange, 0);
    plan.lists[Plan::race].resize(1);
    plan.ApplyPreset(WeatherSetting::rain);
    // A list cut to one node is filled up to five again. The test has to stop here on failure,
    // since the next line indexes node 4, which starts at 540 + 4 * 30 = 660.
    ASSERT_EQ(plan.lists[Plan::race].size(), 5u) << "or it would rain from start to end, or never";
    EXPECT_EQ(plan.lists[Plan::race][4].StartTime, 660);
}

TEST(WeatherPlan, IsWrittenToTheByteAndReadBack) {
    DataRoot root;
    const Plan plan{true, {{{}, {{1500, 20, 9, 80, 2, -3, 90, 12, 7}}, {}}}};
    ASSERT_TRUE(plan.Write("New\\Folder\\plan.wet"));
    EXPECT_EQ(ReadTextFile("New\\Folder\\plan.wet"),
              "[Weather Info]\nabstractnodes=1\n\n[Practice Info]\n\n[Qualifying Info]\nStartTime=(1500)\n"
              "Duration=(20)\nSky=(9)\nRainChange=(80)\nRainDensity=(2)\nTemperature=(-3)\nHumidity=(90)\n"
              "WindSpeed=(12)\nWindDirection=(7)\n\n[Race Info]\n\n");
    // Reading into a default plan shows that the heading of an empty section clears the nodes
    // already in that list.
    Plan read = DefaultPlan();
    ASSERT_TRUE(read.Read("New\\Folder\\plan.wet"));
    EXPECT_EQ(read, plan);
    // An absent file leaves the plan as it was, whereas a damaged one resets it to the defaults.
    EXPECT_FALSE(read.Read("absent.wet"));
    EXPECT_EQ(read, plan);
}

TEST(WeatherPlan, AFileChangesOnlyWhatItNames) {
    DataRoot root;
    // The first line makes no node, so Sky=3 has nothing to change. StartTime=700 then adds a node
    // to practice, the list in use before any heading. The race heading empties the race list, but
    // without a StartTime there Sky=(4) still goes to the latest node, the one at 700. Values
    // count with or without parentheses.
    ASSERT_TRUE(WriteBinaryFile("plan.wet", "StartTime=1\nSky=3\nStartTime=700\n[Race Info]\nSky=(4)\n"));
    Plan plan = DefaultPlan(), expected = plan;
    ASSERT_TRUE(plan.Read("plan.wet"));
    expected.lists[Plan::practice].push_back({.StartTime = 700, .Sky = 4});
    expected.lists[Plan::race].clear();
    EXPECT_EQ(plan, expected);

    ASSERT_TRUE(WriteBinaryFile("plan.wet",
                                "\n[Race Info]\nStartTime=(1)\nSky=(blue)\nHumidity = (50)\nWindSpeed=7\n"));
    ASSERT_TRUE(plan.Read("plan.wet"));
    // The bad sky and the humidity key with a space before its equals sign keep their defaults,
    // while the lines around them still count. Practice keeps its node from the first file, as
    // this one does not name it.
    expected.lists[Plan::race] = {{.StartTime = 1, .WindSpeed = 7}};
    EXPECT_EQ(plan, expected);
    for (const char* mistake : {"SKY needs", "\"HUMIDITY \" is ignored"})
        EXPECT_NE(root.ReadTrace().find(mistake), std::string::npos) << mistake;
}

TEST(WeatherPlan, ADamagedFileIsRefusedByName) {
    DataRoot root;
    std::string endless = "\n";
    // The <= gives one StartTime more than a list may hold.
    for (size_t i = 0; i <= Plan::mostNodes; ++i) endless += "StartTime=1\n";
    for (int n = 0; const std::string& text : {std::string("\n\x01\xFF?\n"), std::string(), endless}) {
        const std::string name = "bad" + std::to_string(n++) + ".wet";
        ASSERT_TRUE(WriteBinaryFile(name, text));
        Plan plan;
        EXPECT_FALSE(plan.Read(name));
        EXPECT_EQ(plan, DefaultPlan());
        EXPECT_NE(root.ReadTrace().find(name + "\" is damaged"), std::string::npos) << name;
    }
}

// --- timelines ------------------------------------------------------------------------------------
constexpr WeatherNode fair{.Sky = 1, .Temperature = 20, .WindSpeed = 5, .WindDirection = 7};
constexpr WeatherNode pouring{
    .Sky = 8, .RainChange = 100, .RainDensity = 2, .Temperature = 10, .WindSpeed = 15};

// The cursor only says where the search begins; it is a copy, so calls do not influence each
// other.
WeatherSample At(const WeatherTimeline& timeline, double time, uint32_t cursor = 0) {
    WeatherSample sample;
    timeline.Sample(sample, cursor, time);
    return sample;
}

TEST(WeatherTimeline, PassesThroughItsNodesWithADarkCloudOverEveryRain) {
    SeedRandomTables(1);
    WeatherTimeline timeline;
    // The three nodes share the 3000 evenly, which puts the pouring one at 1000. With a limit of 1
    // nothing is cut, hence false.
    EXPECT_FALSE(timeline.BuildTimeline(std::array{fair, pouring, fair}, 3000, 1));
    ASSERT_EQ(timeline.samples.size(), 1531u);
    EXPECT_EQ(At(timeline, 0).GetRainDensity(), 0);
    EXPECT_NEAR(At(timeline, 1000).GetWetness(), 1, 1e-6);
    EXPECT_NEAR(At(timeline, 1000).airTemperature, 283.15, 1e-6);
    // Halfway from 20 to 10 degrees is 288.15 K. The tolerance of 5 only asks that the value stay
    // between the two nodes, not that the change be linear.
    EXPECT_NEAR(At(timeline, 500).airTemperature, 288.15, 5);
    EXPECT_EQ(At(timeline, 2500).GetMaxDampness(), 0);

    int shifts = 0;
    for (size_t i = 1; i < timeline.samples.size(); ++i) {
        const Clouds &now = timeline.samples[i].clouds, &before = timeline.samples[i - 1].clouds;
        // The signs of the grid offsets pick the cell that is overhead, and a value of 1 or less
        // counts as dark.
        if (timeline.samples[i].GetRainDensity() > 0) {
            EXPECT_LE(now.Cell(now.gridOffsetU > 0 ? 1 : 2, now.gridOffsetV > 0 ? 1 : 2), 1) << i;
        }
        // Counted so that the comparison below cannot pass merely because the clouds stand still.
        // Row and column 0 are left out there, as new clouds enter through them.
        shifts += now.rowShift;
        // No cloud changes while it is in the grid.
        for (int row = 1; row < Clouds::side; ++row)
            for (int column = 1; column < Clouds::side; ++column)
                ASSERT_EQ(now.Cell(row, column), before.Cell(row - now.rowShift, column - now.columnShift));
        ASSERT_EQ(now.cirrus[2], before.cirrus[now.cirrusShift ? 1 : 2]);
    }
    EXPECT_GE(shifts, 7);
}

TEST(WeatherTimeline, OneNodeGivesSteadyWeatherAndATrackMayLimitTheRain) {
    WeatherTimeline timeline;
    timeline.BuildTimeline(std::array{fair}, 0, 1);
    ASSERT_EQ(timeline.samples.size(), 181u);
    for (const WeatherSample& sample : timeline.samples)
        ASSERT_EQ(sample.cloudDarkness, timeline.samples[0].cloudDarkness);

    // The same timeline is built again each time, so the old samples must be replaced. The return
    // value tells that the limit cut the rain.
    for (const double limit : {0.0, 0.5}) {
        EXPECT_TRUE(timeline.BuildTimeline(std::array{pouring}, 100, limit));
        EXPECT_NEAR(At(timeline, 50).GetRainDensity(), limit, 1e-9);
    }
}

TEST(WeatherTimeline, AfterTheLastNodeShowersStillComeAndGo) {
    SeedRandomTables(1);
    WeatherTimeline timeline;
    timeline.BuildTimeline(std::array{fair, WeatherNode{.RainChange = 50, .Temperature = 20}}, 40, 1);
    int rainy = 0;
    // These 30 moments lie past the length of 40. A rain chance of 50 suggests about 15 wet ones;
    // the tolerance accepts 5 to 25 but neither endless rain nor none.
    for (int time = 40; time < 640; time += 20) rainy += At(timeline, time).GetRainDensity() > 0;
    EXPECT_NEAR(rainy, 15, 10) << "of 30";
}

TEST(WeatherTimeline, AbsurdNodesGiveWeatherThatCanBeSent) {
    constexpr int32_t most = INT32_MAX, least = INT32_MIN;
    WeatherTimeline timeline;
    timeline.BuildTimeline(std::array{WeatherNode{0, 0, most, most, most, most, most, most, most},
                                      WeatherNode{0, 0, least, least, least, least, least, least, least}},
                           300, 1);
    for (const WeatherSample& sample : timeline.samples) {
        WeatherSample::Session session;
        ASSERT_TRUE(WeatherSample().Unpack(sample.Pack({}), session));
        ASSERT_LE(sample.GetRainDensity(), 1 + 1e-9);
    }
}

TEST(WeatherTimeline, TheFixedShowerDriesQuicklyAndStaysDamp) {
    WeatherTimeline timeline;
    timeline.BuildFixedTimeline(300, true);
    // From 330 the rain fades by 0.05 per unit of time: 0.75 - 10 * 0.05 = 0.25 at 340, and
    // nothing at 345.
    for (const auto& [time, rain] : {std::pair{300, 0.0}, {305, 0.375}, {330, 0.75}, {340, 0.25}, {345, 0.0}})
        EXPECT_NEAR(At(timeline, time).GetRainDensity(), rain, 1e-9) << time;
    EXPECT_NEAR(At(timeline, 330).GetSurfaceWater(), 0.75, 0.05);
    // Surface water goes at 0.01 per unit of time, so some 0.75 is gone well before 500, while the
    // dampness stays.
    EXPECT_NEAR(At(timeline, 350).GetSurfaceWater() - At(timeline, 360).GetSurfaceWater(), 0.1, 1e-9);
    EXPECT_EQ(At(timeline, 500).GetSurfaceWater(), 0);
    EXPECT_GT(At(timeline, 500).GetDampness(), 0.7);
}

TEST(WeatherTimeline, TakesSamplesInAnyOrderAndBlendsThemTheShortWay) {
    WeatherTimeline timeline;
    // An empty timeline leaves the sample untouched.
    EXPECT_EQ(At(timeline, 5).time, WeatherSample().time);
    // The times come out of order and 20 comes twice; the first sample for a time is kept.
    for (const auto& [time, drift] : {std::pair{30, -7000}, {10, 7990}, {20, -7990}, {20, 0}}) {
        WeatherSample sample;
        // Wind speed equals time, so a blended wind shows which moment was sampled.
        sample.time = sample.windSpeed = time;
        sample.clouds.cirrusDrift = drift;
        timeline.Insert(sample);
    }
    ASSERT_EQ(timeline.samples.size(), 3u);
    // No cursor may change the result, not even 99, which is past the end. Times outside the
    // samples take the nearest one: 0 gives 10 and 99 gives 30.
    for (const uint32_t cursor : {0, 1, 2, 99})
        for (const auto& [time, wind] : {std::pair{0, 10}, {12, 12}, {20, 20}, {29, 29}, {99, 30}})
            EXPECT_DOUBLE_EQ(At(timeline, time, cursor).windSpeed, wind);
    // Drift runs in a ring of 16000: -7990 is also 8010, and halfway from 7990 is 8000. A plain
    // average would give 0, and the later duplicate at 20 would give 3995.
    EXPECT_DOUBLE_EQ(At(timeline, 15).clouds.cirrusDrift, 8000);
}

// --- on the wire ----------------------------------------------------------------------------------
TEST(WeatherSample, TravelsIn74Bytes) {
    WeatherSample sample;
    sample.time = 2;
    sample.clouds.gridOffsetV = -1;
    sample.clouds.cells[0] = 1, sample.clouds.cells[15] = 7, sample.clouds.cirrus[1] = 9;
    sample.windDirection = std::numbers::pi / 2, sample.windSpeed = 100, sample.hazeLevel = 0.2;
    sample.cloudDarkness = 1, sample.humidity = 32, sample.airTemperature = 375;
    sample.zones.fill({0, 0, 0, 200});
    sample.zones[8] = {1, 0.2, 0.4, 279};
    const WeatherSample::Packed packed = sample.Pack({14 * 3600, true, 2.5f});

    std::array<uint32_t, 18> words;
    std::memcpy(words.data(), packed.data(), sizeof words);
    // Times and offsets travel as floats: 0x40000000 is 2 and 0xBF800000 is -1. Cells take four
    // bits each, lowest first, so the 1 of cell 0 ends its word and the 7 of cell 15 begins the
    // next. The last word is zone 8: 63 for full rain, then 0.2 * 255 = 51 and 0.4 * 255 = 102.
    EXPECT_EQ(words, (std::array<uint32_t, 18>{0x40000000, 0, 0, 0xBF800000, 0xCCCCCCC1, 0x7CCCCCCC,
                                               0x30000C9C, 0x4000FF33, 511u << 23 | 1024 << 10 | 1023, 0, 0,
                                               0, 0, 0, 0, 0, 0, 63u << 26 | 51 << 18 | 102 << 10 | 256}));
    // The top bit is the session's flag and the rest its time in quarter hours: 14 * 4 = 56. The
    // next byte holds 2.5 in quarters, 10.
    EXPECT_EQ(packed[72], 0x80 | 56);
    EXPECT_EQ(packed[73], 10);

    WeatherSample received;
    WeatherSample::Session session;
    ASSERT_TRUE(received.Unpack(packed, session));
    // Packing rounds, so the test compares bytes packed a second time instead of the values
    // themselves.
    EXPECT_EQ(received.Pack(session), packed);
    // The speed of 100 does not fit its byte of quarter steps and stops at 255 / 4.
    EXPECT_EQ(received.windSpeed, 63.75);
    EXPECT_EQ(received.zones[8].rainDensity, 1);

    WeatherSample::Packed noNumbers;
    // All bits set make every float a NaN, which Unpack must refuse.
    noNumbers.fill(0xFF);
    EXPECT_FALSE(received.Unpack(noNumbers, session));
}

// --- climate --------------------------------------------------------------------------------------
Climate ReadClimate(std::string_view text) {
    KeyValueTree tree;
    tree.ReadText(text, "test");
    return Climate::Read(&tree.root);
}

TEST(Climate, FindsTheSessionsDate) {
    // A summer time range may run over the new year: 300 to 90 includes 30 December but not 31
    // March, day 90, as the end is exclusive. The first range whose years fit decides alone: 2
    // May, day 122, is outside 200 to 300 in 2011, although the second range would include it. In
    // 2013 only the second fits.
    const struct {
        const char* keys;
        int daysBefore;
        std::array<int, 3> date;
        bool summerTime;
    } cases[] = {
        {"", 0, {2007, 7, 5}, false},
        {"RaceDate = Mar 1, 2012", 1, {2012, 2, 29}, false},
        {"RaceDate = march 1, 2011", 1, {2011, 2, 28}, false},
        {"RaceDate = Jan 2, 2010\nDSTRange = (300, 90)", 3, {2009, 12, 30}, true},
        {"RaceDate = March 31\nDSTRange = (300, 90)", 0, {2007, 3, 31}, false},
        {"RaceDate = May", 0, {2007, 7, 1}, false},
        {"RaceDate = May 2, 2011\nDSTRange = (200,300,2010,2012)\nDSTRange = (1,365,2000,2100)",
         0,
         {2011, 5, 2},
         false},
        {"RaceDate = May 2, 2013\nDSTRange = (200,300,2010,2012)\nDSTRange = (1,365,2000,2100)",
         0,
         {2013, 5, 2},
         true},
    };
    for (const auto& c : cases) {
        // 49530.5 seconds are 13 * 3600 + 45 * 60 + 30.5. Summer time sets only the flag and does
        // not move this clock.
        const platform::LocalTime time = ReadClimate(c.keys).GetLocalTime(c.daysBefore, 49530.5f);
        EXPECT_EQ((std::array{time.year, time.month, time.day}), c.date) << c.keys;
        EXPECT_EQ(time.daylightSaving, c.summerTime) << c.keys;
        EXPECT_EQ(std::tuple(time.hour, time.minute, time.seconds), std::tuple(13, 45, 30.5));
    }
}

TEST(Climate, LeavesOutWhatLiesOffTheGlobe) {
    // Without a time zone of its own the track gets one from its longitude, 15 degrees to the
    // hour: 97.5 / 15 = 6.5. The key's case does not matter.
    EXPECT_EQ(ReadClimate("longitude = 97.5").timeZone, 6.5);
    const Climate climate =
        ReadClimate("Longitude = 200\nLatitude = -33\nTurbidityBase = nan\nSunApeture = 0.5");
    // The longitude of 200 is dropped alone: the latitude stays, and the time zone falls back to 0
    // with the longitude.
    EXPECT_EQ(climate.location, (platform::Location{-33, 0, 0}));
    EXPECT_EQ(climate.timeZone, 0);
    EXPECT_EQ(climate.haze.TurbidityBase, 2.4f);
    // The key is spelled SunApeture in the text, and the reader must go on accepting that
    // spelling.
    EXPECT_EQ(climate.sunAperture, 0.5f);
}

}  // namespace
