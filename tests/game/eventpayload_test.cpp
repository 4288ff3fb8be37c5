// What an earlier version has recorded and sent is understood, and written in the same bytes.
#include "game/events/eventpayload.h"

#include <gtest/gtest.h>

#include "camera/replay/checkpoints.h"
#include "camera/replay/recording.h"
#include "game/events/effectevents.h"
#include "game/events/eventtypes.h"
#include "game/events/locationstate.h"
#include "game/events/raceevents.h"
#include "multiplayer/messages/sessionmessages.h"
#include "multiplayer/messages/wiremessage.h"
#include "support/dataroot.h"
#include "support/paths.h"
#include "world/vehiclegraphics/sentsmokeandbrakeglow.h"

namespace {

template <class Payload>
void Rewrite(const GameEvent& from, GameEvent& to) {
    FillEvent(to, from.delivery, from.category, from.time, from.type, Payload::Read(from), from.slot);
}

void RewriteGraphics(const GameEvent& from, GameEvent& to) {
    VehicleGraphics received, sent;
    VehicleEffects effects;
    ASSERT_TRUE(ReadGraphicsState(from, received.packedState));
    UnpackGraphicsState(received.packedState, effects);
    std::ranges::copy(sent.PackState(effects), to.payload.begin());
}

constexpr struct {
    EventCategory category;
    int type;
    void (*rewrite)(const GameEvent& from, GameEvent& to);
} kinds[] = {
    {EventCategory::location, LocationEvent::Cone, Rewrite<ObjectLocation>},
    {EventCategory::vfx, VfxEvent::Terrain, RewriteGraphics},
    {EventCategory::vfx, VfxEvent::WallSkid, Rewrite<WallSkid>},
    {EventCategory::vfx, VfxEvent::Lightning, Rewrite<StormLevel>},
    {EventCategory::vfx, VfxEvent::DentBody, Rewrite<DentBody>},
    {EventCategory::vfx, VfxEvent::VehSoundStart, Rewrite<VehSoundStart>},
    {EventCategory::vfx, VfxEvent::Thunder, Rewrite<StormLevel>},
    {EventCategory::misc, MiscEvent::AdjFormLaps, Rewrite<LapAdjustment>},
    {EventCategory::misc, MiscEvent::SetPenaltyMass, Rewrite<SetPenaltyMass>},
    {EventCategory::misc, MiscEvent::ChangeLaps, Rewrite<LapAdjustment>},
    {EventCategory::misc, MiscEvent::Penalty, Rewrite<GivenPenalty>},
    {EventCategory::system, SystemEvent::PlayerReady, Rewrite<PlayerReady>},
    {EventCategory::system, SystemEvent::PlayerVerify, Rewrite<PlayerVerify>},
    {EventCategory::system, SystemEvent::CheckPoint, Rewrite<CheckPoint>},
    {EventCategory::system, SystemEvent::SpeedComp, Rewrite<SpeedComp>},
    {EventCategory::system, SystemEvent::NewStations, Rewrite<NewStations>},
    {EventCategory::system, SystemEvent::CountDown, Rewrite<CountDown>},
    {EventCategory::system, SystemEvent::NextPhase, Rewrite<NextPhase>},
    {EventCategory::system, SystemEvent::SkipFormation, Rewrite<SkipFormation>},
    {EventCategory::system, SystemEvent::YellowFlag, Rewrite<YellowFlag>},
    {EventCategory::system, SystemEvent::DNF, Rewrite<DNF>},
    {EventCategory::system, SystemEvent::ClientKick, Rewrite<ClientKick>},
    {EventCategory::system, SystemEvent::PitExitLight, Rewrite<PitExitLight>},
    {EventCategory::system, SystemEvent::TrackOrderAdd, Rewrite<TrackOrderAdd>},
    {EventCategory::system, SystemEvent::DriverChangeNotify, Rewrite<DriverChangeNotify>},
    {EventCategory::system, SystemEvent::RideAlong, Rewrite<RideAlong>},
    {EventCategory::system, SystemEvent::NetRestart, Rewrite<NetRestart>},
    {EventCategory::other, OtherEvent::PitState, Rewrite<PitState>},
    {EventCategory::other, OtherEvent::AdminStatus, Rewrite<AdminStatus>},
};

struct EarlierVersion : testing::Test {
    DataRoot root;
    const std::string folder = SourceFolder() + "/tests/game/earlier/";

    static std::string ReadFixture(const std::string& path) {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    static void ExpectSameBytesAgain(const GameEvent& event) {
        const auto kind =
            std::ranges::find_if(kinds, [&](const auto& one) { return event.Is(one.category, one.type); });
        ASSERT_NE(kind, std::end(kinds)) << GetEventTypeName(event.code);
        GameEvent again;
        event.CopyTo(again);
        again.payload.fill(0xEE);
        kind->rewrite(event, again);
        const auto bytes = [&](const GameEvent& of) {
            return std::vector(of.payload.begin(), of.payload.begin() + of.payloadLength);
        };
        EXPECT_EQ(bytes(again), bytes(event)) << GetEventTypeName(event.code);
    }
};

TEST_F(EarlierVersion, ItsReplayIsUnderstood) {
    root.Write("earlier.Vcr", ReadFixture(folder + "recorded.Vcr"));
    SmartFile file;
    ASSERT_TRUE(file.OpenRead("earlier.Vcr"));
    ReplayRecording recording("loaded.tmp");
    CheckPointLists checkPoints;
    ASSERT_EQ(recording.ReadFile(file, checkPoints), "");
    size_t count = 0;
    for (int32_t i = 0; i < recording.GetGroupCount(); ++i)
        recording.GetGroup(i).ForEachRecord([&](const ReplayRecord& record) {
            ExpectSameBytesAgain(record.ReadEvent());
            ++count;
        });
    EXPECT_EQ(count, 25);
}

TEST_F(EarlierVersion, ItsMessagesAreUnderstood) {
    const std::string stream = ReadFixture(folder + "sent.bin");  // messages, each after its length
    std::map<std::string, GameEvent> events;                      // the last message of each type
    for (size_t at = 0; at < stream.size();) {
        const auto length = size_t(uint8_t(stream[at]));
        const std::vector<uint8_t> message(&stream[at + 1], &stream[at + 1] + length);
        GameEvent event;
        ASSERT_TRUE(WireMessage::Read(message, 1, event));
        ExpectSameBytesAgain(event);
        const WireMessage again(event);
        EXPECT_TRUE(std::ranges::equal(again.GetBytes(), message));
        events[GetEventTypeName(event.code)] = event;
        at += 1 + length;
    }

    const CheckPoint line = CheckPoint::Read(events["System::CheckPoint"]);
    EXPECT_EQ(std::tuple(line.elapsed, line.time, line.point, line.laps, line.fuel, line.controlAndAids),
              std::tuple(92.5f, 200.25f, 0, 7, 128, 0x030102));
    const NextPhase phase = NextPhase::Read(events["System::NextPhase"]);
    EXPECT_EQ(phase.phase, 3);
    EXPECT_GT(phase.endTime, 100);
    const CountDown countDown = CountDown::Read(events["System::CountDown"]);
    EXPECT_GT(countDown.green, countDown.start);
    const YellowFlag yellow = YellowFlag::Read(events["System::YellowFlag"]);
    EXPECT_EQ(std::pair(yellow.state, yellow.doubleFile), std::pair(uint8_t(1), uint8_t(255)));
    const TrackOrderAdd joining = TrackOrderAdd::Read(events["System::TrackOrderAdd"]);
    EXPECT_EQ(std::pair(joining.cautionLaps, joining.key), std::pair(int16_t(-1), 12.5f));
    EXPECT_TRUE(PitExitLight::Read(events["System::PitExitLight"]).open);
    const PitState pits = PitState::Read(events["Other::PitState"]);
    EXPECT_EQ(std::pair(pits.state, pits.lapTiming), std::pair(1, 2));
    const GivenPenalty penalty = GivenPenalty::Read(events["Misc::Penalty"]);
    EXPECT_EQ(std::tuple(penalty.kind, penalty.seconds, penalty.lapsToDeduct), std::tuple(0, 10, 2));
    const LapAdjustment laps = LapAdjustment::Read(events["Misc::ChangeLaps"]);
    EXPECT_EQ(std::pair(laps.slot, laps.change), std::pair(uint8_t(1), int8_t(-5)));
    const DentBody dent = DentBody::Read(events["VFX::DentBody"]);  // a dent on the rear right
    EXPECT_LT(dent.point.x, 0);
    EXPECT_LT(dent.point.z, -1);
    EXPECT_EQ(ObjectLocation::Read(events["Location::Cone"]).index, 11);

    const PlayerReady ready = PlayerReady::Read(events["System::PlayerReady"]);
    EXPECT_EQ(std::tuple(ready.kind, ready.uniqueId, ready.name), std::tuple(3, 100, "Ann Whitcombe"));
    const PlayerVerify answer = PlayerVerify::Read(events["System::PlayerVerify"]);
    EXPECT_TRUE(answer.first);
    EXPECT_EQ(answer.seeds, (std::array<uint8_t, 2>{5, 42}));
    EXPECT_EQ(answer.slot, 3);
    EXPECT_EQ(answer.vehicles[2] >> PlayerVerify::slotShift, 2);
    const ClientKick kick = ClientKick::Read(events["System::ClientKick"]);
    EXPECT_EQ(std::pair(kick.node, kick.reason), std::pair(2, std::string_view("Too quick")));
}

}  // namespace
