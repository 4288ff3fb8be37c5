#include "multiplayer/messages/messagerules.h"

#include "foundation/bytestream.h"
#include "game/events/effectevents.h"
#include "game/events/eventtypes.h"
#include "game/events/raceevents.h"
#include "multiplayer/messages/sessionmessages.h"
#include "multiplayer/rules/noticetexts.h"

namespace {

using enum Standing;
using L = LocationEvent;
using V = VfxEvent;
using M = MiscEvent;
using S = SystemEvent;
using O = OtherEvent;
using C = ControlMessage;

constexpr auto location = EventCategory::location, vfx = EventCategory::vfx, misc = EventCategory::misc,
               sys = EventCategory::system, other = EventCategory::other;
constexpr int any = GameEvent::longestPayload;
// Clients follow a change of session some seconds late. A lap or a flag of one session must not count in the
// other.
constexpr auto now = MessageRule::ofThisSession;

// The rule of an event whose payload is a type of its own.
template <class Payload>
constexpr MessageRule Carrying(EventCategory category, int type, Standing sender,
                               MessageRule::Sessions sessions = MessageRule::ofAnySession) {
    int longest = Payload::length;
    if constexpr (requires { Payload::longest; }) longest = Payload::longest;
    return {category, type, type, sender, Payload::length, longest, sessions};
}

constexpr MessageRule rules[] = {
    {location, L::Cone, L::Part, driver, 24, 24},
    {location, L::ZipLocR, L::ZipLoc9, driver, 49, 49},
    {location, L::SimpleLoc, L::LastSimpleLoc, host, 15, 15},

    {vfx, V::Backfire, V::Backfire, driver, 0, 0},
    {vfx, V::Terrain, V::Terrain, driver, 6, 16},
    Carrying<WallSkid>(vfx, V::WallSkid, driver),
    {vfx, V::CloudMap, V::CloudMap, host, 5, any},
    Carrying<StormLevel>(vfx, V::Lightning, host),
    Carrying<DentBody>(vfx, V::DentBody, driver),
    {vfx, V::ResetBody, V::ResetBody, driver, 4, 4},
    {vfx, V::FixDents, V::FixDents, driver, 0, 0},
    {vfx, V::RaceLights, V::RaceLights, host, 3, 3},
    Carrying<VehSoundStart>(vfx, V::VehSoundStart, driver),
    Carrying<StormLevel>(vfx, V::Thunder, host),
    {vfx, V::PitHorn, V::PitHorn, driver, 0, 0},
    {vfx, V::StartLightSound, V::StartLightSound, host, 0, 0, now},

    {misc, M::LuckyDog, M::LuckyDog, host, 1, 1, now},
    Carrying<LapAdjustment>(misc, M::AdjFormLaps, host, now),
    Carrying<SetPenaltyMass>(misc, M::SetPenaltyMass, host),
    Carrying<LapAdjustment>(misc, M::ChangeLaps, host, now),
    Carrying<GivenPenalty>(misc, M::Penalty, driver, now),
    Carrying<GivenPenalty>(misc, M::PenaltyLive, host, now),
    {misc, M::ServePenalty, M::ServePenalty, driver, 1, 1, now},
    {misc, M::ServePenaltyLive, M::ServePenaltyLive, host, 1, 1, now},
    {misc, M::Gripline, M::Gripline, host, 0, 384},
    {misc, M::Weather, M::Weather, host, 74, 74},

    {sys, S::SyncNotify, S::SyncNotify, host, 1, 105},
    Carrying<PlayerReady>(sys, S::PlayerReady, anybody),
    Carrying<PlayerVerify>(sys, S::PlayerVerify, host),
    {sys, S::TrackToLoad, S::TrackToLoad, host, 0, 0},
    {sys, S::ChatMsg, S::ChatMsg, anybody, 1, 160},
    {sys, S::ScoreBoard, S::ScoreBoard, host, 10, 114},
    Carrying<CheckPoint>(sys, S::CheckPoint, driver, now),
    {sys, S::SpeedComp, S::SpeedComp, host, 1, 104},
    {sys, S::NewStations, S::NewStations, host, 1, any},
    Carrying<CountDown>(sys, S::CountDown, host, now),
    Carrying<NextPhase>(sys, S::NextPhase, host, now),
    Carrying<SkipFormation>(sys, S::SkipFormation, host, now),
    Carrying<YellowFlag>(sys, S::YellowFlag, host, now),
    Carrying<DNF>(sys, S::DNF, driver, now),
    {sys, S::UndoDNF, S::UndoDNF, host, 0, 0, now},
    {sys, S::Disqualify, S::Disqualify, driver, 0, 0, now},
    Carrying<ClientKick>(sys, S::ClientKick, host),
    Carrying<PitExitLight>(sys, S::PitExitLight, host, now),
    {sys, S::AuthResponse, S::AuthResponse, anybody, 23, 23},
    {sys, S::DrivingView, S::DrivingView, host, 31, 31},
    {sys, S::TrackOrder, S::TrackOrder, host, 0, any},
    {sys, S::SafetyCarOn, S::SafetyCarLaps, host, 0, 0, now},
    {sys, S::NewEngine, S::NewEngine, driver, 0, 0, now},
    Carrying<TrackOrderAdd>(sys, S::TrackOrderAdd, driver, now),
    {sys, S::TrackOrderRemove, S::TrackOrderMoveToBack, driver, 0, 0, now},
    {sys, S::TrackClosed, S::TrackOpened, host, 0, 0},
    {sys, S::DriverChange, S::DriverChange, driver, 121, 395},
    Carrying<DriverChangeNotify>(sys, S::DriverChangeNotify, driver),
    Carrying<RideAlong>(sys, S::RideAlong, anybody),
    {sys, S::NetAIInfo, S::NetAIInfo, host, 17, any},
    {sys, S::NetAIRequest, S::NetAIRequest, anybody, 4, 4},
    Carrying<NetRestart>(sys, S::NetRestart, host),
    {sys, S::Viewer, S::Viewer, anybody, 0, 9},

    {other, O::Fix, O::FixMore, driver, 0, 0},
    Carrying<PitState>(other, O::PitState, driver, now),
    {other, O::BasicScoreClient, O::BasicScoreClient, host, 57, 57},
    {other, O::BasicScoreHotSwap, O::BasicScoreHotSwap, driver, 29, 29},
    {other, O::RaceState, O::RaceState, host, 25, 233, now},
    {other, C::callNextSession, C::voteNo, anybody, 0, 0},
    {other, C::mayNotVote, C::longestLine, host, 0, any},
    {other, O::Setup, O::Setup, driver, 1, 395},
    {other, O::FixedSetup, O::FixedSetup, host, 1, 395},
    {other, O::ParcFerme, O::ParcFerme, driver, 10, 395},
    {other, O::DisableDrive, O::DisableDrive, host, 0, 0},
    {other, O::SimulateInternet, O::SimulateInternet, administrator, 16, 16},
    {other, O::QualCompounds, O::QualCompounds, driver, 1, 1},
    Carrying<AdminStatus>(other, O::AdminStatus, host),
    {other, C::unthrottled, C::unthrottled, host, 0, any},
};

}  // namespace

std::span<const MessageRule> GetMessageRules() { return rules; }

const MessageRule* FindMessageRule(const GameEvent& event) {
    if (event.delivery != Delivery::repeated && event.delivery != Delivery::reliable) return nullptr;
    for (const MessageRule& rule : rules)
        if (rule.category == event.category && event.type >= rule.firstType && event.type <= rule.lastType)
            return &rule;
    return nullptr;
}

double GetMessageCost(std::span<const uint8_t> message) {
    // A car's location is sent up to 400 times a second. A pile-up with all parts coming off brings some 40
    // events at once, a race one in two seconds. There may be a line of chat a second. A client that says it
    // is ready, which the host answers at length, says so again after three seconds.
    constexpr double perLocation = 1.0 / 4000, perLine = 1.0 / 10, perReady = 1.0 / 3, perPart = 1.0 / 50;
    constexpr size_t partSize = 50;  // bytes; a long event takes more room from the others' locations
    const double perEvent = perPart * double(1 + message.size() / partSize);
    GameEvent event;
    ByteReader in(message);
    in.Skip(sizeof(uint16_t));  // the time stamp
    in.Get(event.code);
    if (in.Failed() || !event.DecodeHeader()) return perEvent;
    if (event.category == EventCategory::location && event.type >= L::ZipLocR) return perLocation;
    if (event.Is(sys, S::PlayerReady)) return perReady;
    return event.Is(sys, S::ChatMsg) ? perLine : perEvent;
}
