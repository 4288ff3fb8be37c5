// Recordings and their files, without a session.
#include <gtest/gtest.h>

#include "camera/replay/checkpoints.h"
#include "camera/replay/recorder.h"
#include "camera/replay/recording.h"
#include "camera/replay/replayman.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/events/locationstate.h"
#include "game/settings/plrfile.h"
#include "racecontrol/vehiclescoring.h"
#include "support/dataroot.h"
#include "vehicle/vehicle.h"

namespace {

using namespace std::string_literals;

// Builds events by hand, records them without a race, and checks the recording, its file, the
// check points and the replay clock. Events go through ReplayRecorder into ReplayRecording, and
// Finish must be called before the groups are read or saved. Load then reads given bytes into a
// second recording and returns the fault as text, empty if there is none. The small file below is
// the reference for the layout: one test compares it byte by byte, others cut or alter it.
GameEvent MakeEvent(float time, int type, Delivery delivery = Delivery::reliable, int length = 0) {
    GameEvent event;
    event.Init(delivery, EventCategory::system, time, type, length, 2);
    return event;
}

GameEvent MakeCheckPoint(float time, float elapsed, int sector, int lap) {
    GameEvent event = MakeEvent(time, SystemEvent::CheckPoint, Delivery::reliable, 10);
    // The sector takes the top two bits and the lap the lower 14: sector 2 in lap 1 gives 0x8001.
    // The crossing time is in the payload as well as in the event itself.
    event.Put(0, elapsed), event.Put(4, time), event.Put(8, uint16_t(sector << 14 | lap));
    return event;
}

// The order of the members counts: the recorder is built on the recording, so the recording must
// be made first and outlive it.
struct ReplayFile : testing::Test {
    DataRoot root;
    ReplayRecording recording{"made.tmp"};
    ReplayRecorder recorder{recording, 2};

    void Pass(float from, float to) {
        // Steps of 0.0025 s, 400 to a second. They move the recorder's time on even if the queue
        // has nothing in it.
        for (float time = from; time < to; time += 0.0025f) recorder.RecordQueue(eventQueues->stepA, time);
    }
    std::vector<ReplayRecord> Finish() {  // returns the records without their payloads
        recorder.Finish();
        std::vector<ReplayRecord> records;
        for (int32_t i = 0; i < recording.GetGroupCount(); ++i)
            recording.GetGroup(i).ForEachRecord([&](const ReplayRecord& one) { records.push_back(one); });
        return records;
    }
    std::string Load(std::string_view bytes, int32_t* groups = nullptr) {
        root.Write("given.Vcr", bytes);
        SmartFile file;
        EXPECT_TRUE(file.OpenRead("given.Vcr"));
        ReplayRecording loaded("loaded.tmp");
        CheckPointLists checkPoints;
        const std::string fault = loaded.ReadFile(file, checkPoints);
        // Told even when there is a fault, so that a test can see how many groups were kept.
        if (groups) *groups = loaded.GetGroupCount();
        return fault;
    }
};

// The s suffix keeps the zero bytes, at which a plain literal would end. The literals are split
// where a following character would otherwise be read as part of a hex escape or where a field is
// padded to its full width. Session 5 with the bit for private, 0x80, gives the byte 0x85.
const std::string smallHeader = "//[[gT1.002]]\nZPLY\x66\x66\x86\x3F"s +   // version 1.05
                                "\1\0\0\0m\0\0\0\0\2\0\0\0sc\1\0\0\0p"s +  // mod, season, scene, path
                                "\2\x85\xFE\xFF\1\0\0\0"s +  // focus, private qualifying, daytime, one entry
                                "\2\3Ann\0"s + "w.veh" + std::string(27, 0) + "s" + std::string(31, 0) +
                                "\1\2\3\4\5\6\7\x08"s + "\0\0\x80\x3F\xAE\xC5\x9D\xF4"s +  // start, no end
                                "\2\0\0\0\3\0\0\0\0\0\x20\xC1"s +       // 2 groups, 3 records, the marker -10
                                "\0\0\x80\x3F\0\0\0\x40\0\0\x80\x3F"s;  // start, end and duration in s
// A group has its time, the number of its records and then the records. The second record here
// carries one byte of payload, the 7 at the end.
const std::string firstGroup = "\0\0\x80\x3F\2\0"s + "\2\0\x22\x78\0"s + "\2\1\x26\x78\x28\x07"s;
const std::string secondGroup = "\0\0\0\x40\1\0"s + "\2\0\x22\x78\0"s;
const std::string smallFile = smallHeader + firstGroup + secondGroup;

TEST_F(ReplayFile, HoldsToItsLayoutPlainOrCompressed) {
    recording.header = {"m", "", "sc", "p", 2, 5, true, -2, {}};
    recording.header.entries[2] = {{"Ann", "w.veh", "s", {1, 2, 3, 4, 5, 6, 7, 8}, 1}};
    GameEvent light = MakeEvent(1.01f, SystemEvent::PitExitLight, Delivery::reliable, 1);
    light.Put<uint8_t>(0, 7);
    recorder.RecordEvent(MakeEvent(1, SystemEvent::Disqualify), 1);
    recorder.RecordEvent(MakeEvent(2, SystemEvent::Disqualify), 2);
    // Handed over last but dated 1.01 s, so it has to end up in the group of 1 s, before the event
    // of 2 s.
    recorder.RecordEvent(light, 2);
    recorder.Finish();

    ASSERT_EQ(recording.Save("plain.Vcr", 1, 2, false), ReplayRecording::Saved::yes);
    ASSERT_EQ(recording.Save("small.Vcr", 1, 2, true), ReplayRecording::Saved::yes);
    EXPECT_EQ(root.Read("plain.Vcr"), smallFile);
    EXPECT_TRUE(root.Read("small.Vcr").starts_with("\x1F\x8B"));
    // ReadWholeFile unpacks what is compressed, so both ways of saving must give the same bytes.
    EXPECT_EQ(ReadWholeFile("small.Vcr"), ReadWholeFile("plain.Vcr"));
    EXPECT_TRUE(ReplayMan::IsValidReplayFile("small.Vcr"));
    // Nothing was recorded from -3 to 0.5 s, so no file may be left behind.
    EXPECT_EQ(recording.Save("none.Vcr", -3, 0.5f, false), ReplayRecording::Saved::nothingThere);
    EXPECT_FALSE(platform::FileExists("none.Vcr"));

    // The quoted name is also three bytes long, so its length byte and all that follows stay
    // right.
    root.Write("nickname.Vcr", std::string(smallFile).replace(smallFile.find("Ann"), 3, "\"A\""));
    SmartFile file;
    ReplayHeader header;
    ReplayHeader::Body body;
    ASSERT_TRUE(file.OpenRead("nickname.Vcr"));
    EXPECT_EQ(header.ReadHeader(file, body), "");
    EXPECT_EQ(header.entries[2].at(0).driver, "\"A\"");
}

TEST_F(ReplayFile, ASingleLapBeginsWithWhatStillHolds) {
    GameEvent clouds;
    clouds.Init(Delivery::reliable, EventCategory::vfx, 1, VfxEvent::CloudMap, 2);
    clouds.PutText(0, "a");
    recorder.RecordEvent(clouds, 1);
    Pass(59, 60);
    recorder.RecordEvent(MakeEvent(60, SystemEvent::Disqualify), 60);
    recorder.Finish();
    // The clouds were set at 1 s, long before the part from 50 to 70 s, but they still hold there.
    // They have to be put in front as a group of their own, dated 60 s like the first event inside
    // the part.
    ASSERT_EQ(recording.Save("lap.Vcr", 50, 70, false), ReplayRecording::Saved::yes);

    SmartFile file;
    CheckPointLists checkPoints;
    ReplayRecording lap("loaded.tmp");
    ASSERT_TRUE(file.OpenRead("lap.Vcr"));
    EXPECT_EQ(lap.ReadFile(file, checkPoints), "");
    ASSERT_EQ(lap.GetGroupCount(), 2);
    lap.GetGroup(0).ForEachRecord([](const ReplayRecord& record) {
        EXPECT_TRUE(record.Is(EventCategory::vfx, VfxEvent::CloudMap));
        EXPECT_EQ(record.ReadEvent().GetText(), "a");
        EXPECT_EQ(record.time, 60);
    });
}

TEST_F(ReplayFile, OneThatIsCutShortPlaysAsFarAsItGoes) {
    for (size_t length = 0; length <= smallFile.size(); ++length) {
        int32_t groups = 0;
        const std::string fault = Load(smallFile.substr(0, length), &groups);
        // Each comparison adds one: a file cut anywhere inside the second group has one whole
        // group, and only the full length has two. A fault is expected only as long as there is no
        // whole group.
        const int whole = (length >= smallHeader.size() + firstGroup.size()) + (length == smallFile.size());
        EXPECT_EQ(groups, whole) << length;
        EXPECT_EQ(fault.empty(), whole > 0) << length;
    }
}

TEST_F(ReplayFile, WhatNoWriterProducesIsRefusedWithTheReason) {
    const size_t body = smallHeader.size(), focus = smallFile.find("\2\x85");
    // Each case overwrites a few bytes without changing the file's length. From the focus, one
    // byte leads to the session, four to the number of entries, eight to the first slot and nine
    // to the length of the driver's name. The start time of the entry is 32 bytes before the first
    // group, and seven bytes into that group is the payload length of its first record.
    const struct {
        size_t at;
        std::string bytes, reason;
    } cases[] = {{18, "\x14\xAE\x87", "version"},
                 {22, "\0\1"s, "too long"},
                 {focus + 1, "\x0E", "session"},
                 {focus + 4, "\xFF\xFF\xFF\xFF", "too many"},
                 {focus + 8, "\x69", "slot"},
                 {focus + 9, "\x20", "too long"},
                 {body - 32, "\0\0\xC0\x7F"s, "no number"},
                 {body, "\0\0\xC0\x7F"s, "no recording"},
                 {body + 7, "\xFF\x23", "no recording"}};
    for (const auto& [at, bytes, reason] : cases) {
        const std::string fault = Load(std::string(smallFile).replace(at, bytes.size(), bytes));
        EXPECT_NE(fault.find(reason), std::string::npos) << at << ": " << fault;
    }
}

TEST_F(ReplayFile, LateEventsFindTheirPlaceOrAreDropped) {
    Pass(10, 14);
    recorder.RecordEvent(MakeEvent(13.5f, SystemEvent::DNF), 14);
    recorder.RecordEvent(MakeEvent(11, SystemEvent::Disqualify), 14);
    recorder.RecordEvent(MakeEvent(8, SystemEvent::NewEngine), 14);
    recorder.RecordEvent(MakeEvent(8, SystemEvent::SafetyCarOn, Delivery::local), 14);
    // Recording began at 10 s. The events of 11 and 13.5 s go in by their time, although they came
    // in the other order. Of the two from 8 s, the reliable one is dropped and the local one is
    // kept with the time 10.
    const std::vector<ReplayRecord> records = Finish();
    ASSERT_EQ(records.size(), 3u);
    EXPECT_EQ(records[0].GetType(), SystemEvent::SafetyCarOn);
    EXPECT_EQ(records[0].time, 10);
    EXPECT_EQ(records[1].time, 11);
    EXPECT_EQ(records[2].time, 13.5f);
}

TEST_F(ReplayFile, SteadyMotionIsThinnedOutButNeverThePlayers) {
    const ControlMode modes[] = {aiKinematic, aiKinematic, localPhysics};
    for (size_t i = 0; i < std::size(modes); ++i) dynMan->slots[i].vehicle->controlMode = modes[i];
    // The slots were given their control modes by hand, so the map has to follow before GetSlot is
    // used.
    dynMan->BuildSlotMap();
    for (int step = 0; step < 4000; ++step) {
        const double time = step * 0.0025;
        for (int i = 0; const VehicleSlot* slot = dynMan->GetSlot(i); ++i) {
            // Car 1 swings 0.2 to each side while its stated velocity stays straight ahead, so
            // carrying its position on by velocity goes wrong. Car 0 moves just as its velocity
            // says.
            const double shaking = i == 1 ? 0.2 * std::sin(time * 70) : 0;
            slot->vehicle->position = Vec3(Vec3d(30 * time, shaking, 0));
            slot->vehicle->velocity = {30, 0, 0};
            slot->vehicle->lastStepTime = time;
        }
        recorder.SampleVehicles(time);
        recorder.RecordQueue(eventQueues->stepB, float(time));
    }
    int samples[3] = {};
    for (const ReplayRecord& record : Finish()) ++samples[record.GetSlot()];
    // 250 samples in 10 s are 25 a second for the player, however steady the motion. The shaking
    // car needs nearly as many, the steady one fewer than 100 of them.
    EXPECT_NEAR(samples[2], 250, 30);
    EXPECT_GT(samples[1], samples[2] * 0.9);
    EXPECT_LT(samples[0], samples[2] * 0.4);
}

TEST(CheckPoints, TellSectorAndLapAtAnyTime) {
    const DataRoot root;
    CheckPointLists lists;
    // The crossing at 99 s is void, since an earlier one follows it.
    for (const GameEvent& event : {MakeCheckPoint(30, 20, 1, 0), MakeCheckPoint(99, 1, 2, 0),
                                   MakeCheckPoint(55, 45, 2, 0), MakeCheckPoint(70, 60, 0, 0)})
        lists.Add(event);
    // At 40 s the car is between the crossings at 30 and 55 s: 10 s into a sector of 25 s. The
    // crossing at 30 s came 20 s into the lap, so the lap began at 10 s and is now 30 s old. It
    // ends at 70 s with a time of 60.
    const CheckPointInfo info = lists.GetInfo(2, 40);
    EXPECT_EQ(std::tie(info.sector, info.lap), std::tuple(2, 1));
    EXPECT_EQ(std::tie(info.timeIntoSegment, info.segmentDuration), std::tuple(10, 25));
    EXPECT_EQ(std::tie(info.timeIntoLap, info.lapTime), std::tuple(30, 60));
    // One time is before the lap began at 10 s, the other after the last crossing, so neither lies
    // in a known lap.
    for (const float unknown : {5.f, 71.f}) EXPECT_EQ(lists.GetInfo(2, unknown).lap, -1);
}

TEST(CheckPoints, GiveAVehicleTheLapsAndTimesOfAnyMoment) {
    const DataRoot root;
    CheckPointLists lists;
    const float untimed = -1;
    for (const GameEvent& event :
         {MakeCheckPoint(5, untimed, 0, 0), MakeCheckPoint(25, untimed, 1, 0),
          MakeCheckPoint(45, untimed, 2, 0), MakeCheckPoint(100, untimed, 0, 0),
          MakeCheckPoint(130, 30, 1, 0), MakeCheckPoint(155, 55, 2, 0), MakeCheckPoint(180, 80, 0, 0),
          MakeCheckPoint(208, 28, 1, 1), MakeCheckPoint(232, 52, 2, 1), MakeCheckPoint(255, 75, 0, 1)})
        lists.Add(event);
    VehicleScoring& score = *dynMan->slots[2].scoring;
    // The lap that ends at 100 s is untimed; those that end at 180 and 255 s take 80 and 75 s. So
    // at 210 s the best lap is 80, at 260 s it is 75, and at 140 s, with the first timed lap still
    // running, there is none yet, which is -1.
    const struct {
        float time;
        int laps, sector;
        LapTiming timing;
        float bestLap, lapStart;
    } cases[] = {{260, 2, 0, lapTimed, 75, 255}, {210, 1, 1, lapTimed, 80, 180},
                 {140, 0, 1, lapTimed, -1, 100}, {50, 0, 2, lapNotTimed, -1, 0},
                 {3, 0, 2, lapNotTimed, -1, 0},  {190, 1, 0, lapTimed, 80, 180}};
    for (const auto& c : cases) {
        // The times jump about on one and the same score, so going back from 260 to 210 s must
        // also take away the lap finished in between.
        lists.ShowScore(score, c.time);
        EXPECT_EQ(std::tuple(score.laps, score.sector, score.lapTiming, score.bestLap),
                  std::tuple(c.laps, c.sector, c.timing, c.bestLap))
            << c.time;
        // The start of a lap is compared only where the lap is timed; elsewhere the 0 in the table
        // stands for nothing.
        EXPECT_TRUE(score.lapTiming != lapTimed || score.lapStart == c.lapStart) << c.time;
    }
    EXPECT_EQ(score.GetLapTime(0), 80);
}

TEST(ReplayClock, MovesByModeOrKeysAndStopsAtTheEnds) {
    // All cases start at 50 s between the ends 10 and 110. Slow motion covers an eighth of a
    // second in one second, reverse scan four. Up halts a playing clock, down slows the left key
    // to an eighth, and control speeds it up to four. At either end a held key cannot push
    // further.
    const struct {
        int32_t mode;
        ReplayClock::Keys keys;
        double after;  // s, the clock's time one second later
    } cases[] = {{PlaybackMode::play, {}, 51},
                 {PlaybackMode::slowMotion, {}, 50.125},
                 {PlaybackMode::reverseScan, {}, 46},
                 {PlaybackMode::begin, {.left = true}, 10},
                 {PlaybackMode::end, {.right = true}, 110},
                 {PlaybackMode::dropBookmark, {}, 50},
                 {PlaybackMode::play, {.up = true}, 50},
                 {PlaybackMode::stop, {.down = true, .left = true}, 49.875},
                 {PlaybackMode::stop, {.left = true, .control = true}, 46}};
    ReplayClock clock;
    clock.start = 10, clock.end = 110;
    for (const auto& [mode, keys, after] : cases) {
        // The clock is put back and made to stand each time, so no mode carries over from the case
        // before.
        clock.Reset(50, ReplayClock::stand);
        clock.SetPlaybackMode(mode);
        for (int step = 0; step < 400; ++step) clock.Step(keys, false);
        EXPECT_NEAR(clock.time, after, 1e-6) << mode;
    }

    // Choosing the scan a second time makes it fast.
    clock.SetPlaybackMode(PlaybackMode::forwardScan), clock.SetPlaybackMode(PlaybackMode::forwardScan);
    EXPECT_EQ(PlaybackMode::GetModeName(clock.mode), "Forward Scan (Fast)");
    clock.SetPosition(0.5f);
    // Halfway between 10 and 110 is 60. The fast scan is still on, yet for these 49 steps, about
    // 0.12 s, the clock must not move.
    for (int step = 0; step < 49; ++step) clock.Step({}, false);
    EXPECT_EQ(clock.time, 60) << "held for a slider";
}

}  // namespace
