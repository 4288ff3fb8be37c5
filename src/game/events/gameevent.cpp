#include "game/events/gameevent.h"

#include "foundation/text.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "multiplayer/netcomm.h"

namespace {

constexpr float signedSteps = 127;  // a vector's parts from -1 to 1 are sent as signed bytes from -127 to 127

constexpr std::string_view categoryNames[] = {"Location", "VFX", "Misc", "System", "COMM", "Other"};

struct TypeName {
    EventCategory category;
    int type;
    std::string_view name;
};
constexpr TypeName typeNames[] = {
    {EventCategory::location, LocationEvent::Cone, "Cone"},
    {EventCategory::location, LocationEvent::Post, "Post"},
    {EventCategory::location, LocationEvent::Sign, "Sign"},
    {EventCategory::location, LocationEvent::Wheel, "Wheel"},
    {EventCategory::location, LocationEvent::Wing, "Wing"},
    {EventCategory::location, LocationEvent::Part, "Part"},
    {EventCategory::location, LocationEvent::ZipLocR, "ZipLocR"},
    {EventCategory::location, LocationEvent::ZipLocN, "ZipLocN"},
    {EventCategory::location, LocationEvent::ZipLoc1, "ZipLoc1"},
    {EventCategory::location, LocationEvent::ZipLoc2, "ZipLoc2"},
    {EventCategory::location, LocationEvent::ZipLoc3, "ZipLoc3"},
    {EventCategory::location, LocationEvent::ZipLoc4, "ZipLoc4"},
    {EventCategory::location, LocationEvent::ZipLoc5, "ZipLoc5"},
    {EventCategory::location, LocationEvent::ZipLoc6, "ZipLoc6"},
    {EventCategory::location, LocationEvent::ZipLoc7, "ZipLoc7"},
    {EventCategory::location, LocationEvent::ZipLoc8, "ZipLoc8"},
    {EventCategory::location, LocationEvent::ZipLoc9, "ZipLoc9"},
    {EventCategory::location, LocationEvent::SimpleLoc, "SimpleLoc"},
    {EventCategory::vfx, VfxEvent::Backfire, "Backfire"},
    {EventCategory::vfx, VfxEvent::Terrain, "Terrain"},
    {EventCategory::vfx, VfxEvent::WallSkid, "WallSkid"},
    {EventCategory::vfx, VfxEvent::CloudMap, "CloudMap"},
    {EventCategory::vfx, VfxEvent::Lightning, "Lightning"},
    {EventCategory::vfx, VfxEvent::DentBody, "DentBody"},
    {EventCategory::vfx, VfxEvent::ResetBody, "ResetBody"},
    {EventCategory::vfx, VfxEvent::FixDents, "FixDents"},
    {EventCategory::vfx, VfxEvent::RaceLights, "RaceLights"},
    {EventCategory::vfx, VfxEvent::VehSoundStart, "VehSoundStart"},
    {EventCategory::vfx, VfxEvent::Thunder, "Thunder"},
    {EventCategory::vfx, VfxEvent::PitHorn, "PitHorn"},
    {EventCategory::vfx, VfxEvent::AddMessage, "AddMessage"},
    {EventCategory::vfx, VfxEvent::RemoveMessage, "RemoveMessage"},
    {EventCategory::vfx, VfxEvent::ActivateChatInputBox, "ActivateChatInputBox"},
    {EventCategory::vfx, VfxEvent::DeactivateChatInputBox, "DeactivateChatInputBox"},
    {EventCategory::vfx, VfxEvent::AddChatMsg, "AddChatMsg"},
    {EventCategory::vfx, VfxEvent::SetCamera, "SetCamera"},
    {EventCategory::misc, MiscEvent::LuckyDog, "LuckyDog"},
    {EventCategory::misc, MiscEvent::AdjFormLaps, "AdjFormLaps"},
    {EventCategory::misc, MiscEvent::SetPenaltyMass, "SetPenaltyMass"},
    {EventCategory::misc, MiscEvent::ChangeLaps, "ChangeLaps"},
    {EventCategory::misc, MiscEvent::Penalty, "Penalty"},
    {EventCategory::misc, MiscEvent::PenaltyLive, "PenaltyLive"},
    {EventCategory::misc, MiscEvent::ServePenalty, "ServePenalty"},
    {EventCategory::misc, MiscEvent::ServePenaltyLive, "ServePenaltyLive"},
    {EventCategory::misc, MiscEvent::Gripline, "Gripline"},
    {EventCategory::misc, MiscEvent::Weather, "Weather"},
    {EventCategory::system, SystemEvent::SyncNotify, "SyncNotify"},
    {EventCategory::system, SystemEvent::PlayerReady, "PlayerReady"},
    {EventCategory::system, SystemEvent::PlayerVerify, "PlayerVerify"},
    {EventCategory::system, SystemEvent::TrackToLoad, "TrackToLoad"},
    {EventCategory::system, SystemEvent::ChatMsg, "ChatMsg"},
    {EventCategory::system, SystemEvent::ScoreBoard, "ScoreBoard"},
    {EventCategory::system, SystemEvent::CheckPoint, "CheckPoint"},
    {EventCategory::system, SystemEvent::SpeedComp, "SpeedComp"},
    {EventCategory::system, SystemEvent::NewStations, "NewStations"},
    {EventCategory::system, SystemEvent::CountDown, "CountDown"},
    {EventCategory::system, SystemEvent::NextPhase, "NextPhase"},
    {EventCategory::system, SystemEvent::SkipFormation, "SkipFormation"},
    {EventCategory::system, SystemEvent::YellowFlag, "YellowFlag"},
    {EventCategory::system, SystemEvent::VoiceMixed, "VoiceMixed"},
    {EventCategory::system, SystemEvent::VoiceClient, "VoiceClient"},
    {EventCategory::system, SystemEvent::DNF, "DNF"},
    {EventCategory::system, SystemEvent::UndoDNF, "Undo DNF"},
    {EventCategory::system, SystemEvent::Disqualify, "Disqualify"},
    {EventCategory::system, SystemEvent::ClientKick, "ClientKick"},
    {EventCategory::system, SystemEvent::PitExitLight, "PitExitLight"},
    {EventCategory::system, SystemEvent::AuthResponse, "Auth Response"},
    {EventCategory::system, SystemEvent::TrackOrder, "TrackOrder"},
    {EventCategory::system, SystemEvent::SafetyCarOn, "SafetyCarOn"},
    {EventCategory::system, SystemEvent::SafetyCarOff, "SafetyCarOff"},
    {EventCategory::system, SystemEvent::SafetyCarLaps, "SafetyCarLaps"},
    {EventCategory::system, SystemEvent::NewEngine, "NewEngine"},
    {EventCategory::system, SystemEvent::TrackOrderAdd, "TrackOrderAdd"},
    {EventCategory::system, SystemEvent::TrackOrderRemove, "TrackOrderRemove"},
    {EventCategory::system, SystemEvent::TrackOrderMoveToBack, "TrackOrderMoveToBack"},
    {EventCategory::system, SystemEvent::TrackClosed, "TrackClosed"},
    {EventCategory::system, SystemEvent::TrackOpened, "TrackOpened"},
    {EventCategory::system, SystemEvent::EntryData, "EntryData"},
    {EventCategory::system, SystemEvent::EntryDataOK, "EntryDataOK"},
    {EventCategory::system, SystemEvent::EntryDataNotOK, "EntryDataNotOK"},
    {EventCategory::system, SystemEvent::DriverChange, "DriverChange"},
    {EventCategory::system, SystemEvent::DriverChangeNotify, "DriverChangeNotify"},
    {EventCategory::system, SystemEvent::NetAIInfo, "NetAIInfo"},
    {EventCategory::system, SystemEvent::NetAIRequest, "NetAIRequest"},
    {EventCategory::system, SystemEvent::NetRestart, "NetRestart"},
    {EventCategory::system, SystemEvent::ReplayControl, "ReplayControl"},
    {EventCategory::system, SystemEvent::ReplayPosition, "ReplayPosition"},
    {EventCategory::system, SystemEvent::ToggleRTOptions, "ToggleRTOptions"},
    {EventCategory::other, OtherEvent::Fix, "Fix"},
    {EventCategory::other, OtherEvent::FixMore, "FixMore"},
    {EventCategory::other, OtherEvent::PitState, "PitState"},
    {EventCategory::other, OtherEvent::BasicScoreClient, "BasicScoreClient"},
    {EventCategory::other, OtherEvent::BasicScoreHotSwap, "BasicScoreHotSwap"},
    {EventCategory::other, OtherEvent::RaceState, "RaceState"},
    {EventCategory::other, OtherEvent::Setup, "Setup"},
    {EventCategory::other, OtherEvent::FixedSetup, "FixedSetup"},
    {EventCategory::other, OtherEvent::ParcFerme, "ParcFerme"},
    {EventCategory::other, OtherEvent::DisableDrive, "DisableDrive"},
    {EventCategory::other, OtherEvent::SimulateInternet, "SimulateInternet"},
    {EventCategory::other, OtherEvent::QualCompounds, "QualCompounds"},
    {EventCategory::other, OtherEvent::AdminStatus, "AdminStatus"},
};

}  // namespace

bool GameEvent::SetHeader(EventCategory newCategory, int newSession, Delivery newDelivery, int newSlot,
                          int newType, int newLength) {
    const auto within = [](int value, int limit) { return value >= 0 && value < limit; };
    if (!within(int(newCategory), 8) || !within(newSession, 16) || !within(int(newDelivery), 4) ||
        !within(newSlot, 256) || !within(newType, 64) || !within(newLength, longestPayload + 1))
        return false;
    code = uint32_t(newCategory) << 29 | uint32_t(newDelivery) << 27 | uint32_t(newSession) << 23 |
           uint32_t(newType) << 17 | uint32_t(newLength) << 8 | uint32_t(newSlot);
    return DecodeHeader();
}

bool GameEvent::Init(Delivery newDelivery, EventCategory newCategory, float newTime, int newType,
                     int newLength, int newSlot, bool setSender) {
    const int currentSession = game ? game->GetSession() : 0;
    if (!SetHeader(newCategory, currentSession, newDelivery, newSlot, newType, newLength)) return false;
    time = newTime;
    if (setSender) SetSender();
    return true;
}

void GameEvent::SetSender() { sender = netComm ? netComm->GetLocalNodeId() : noSender; }

bool GameEvent::DecodeHeader() {
    category = EventCategory(code >> 29);
    delivery = Delivery(code >> 27 & 3);
    session = uint8_t(code >> 23 & 15);
    type = uint8_t(code >> 17 & 63);
    slot = uint8_t(code);
    const uint32_t length = code >> 8 & 511;
    payloadLength = uint16_t(length <= longestPayload ? length : 0);
    return length <= longestPayload;
}

void GameEvent::CopyTo(GameEvent& other) const {
    if (&other == this) return;
    other.time = time, other.code = code;
    other.category = category, other.delivery = delivery;
    other.session = session, other.type = type, other.slot = slot;
    other.payloadLength = payloadLength, other.sender = sender;
    std::memcpy(other.payload.data(), payload.data(), payloadLength);
}

std::string_view GameEvent::GetText(int offset) const {
    if (offset < 0 || offset >= payloadLength) return {};
    const std::string_view rest(reinterpret_cast<const char*>(payload.data()) + offset,
                                size_t(payloadLength - offset));
    return rest.substr(0, rest.find('\0'));
}

void GameEvent::PutText(int offset, std::string_view text) {
    if (offset < 0 || offset >= payloadLength) return;
    const size_t room = size_t(payloadLength - offset), count = std::min(room, text.size());
    text.copy(reinterpret_cast<char*>(payload.data()) + offset, count);
    std::memset(payload.data() + offset + count, 0, room - count);
}

Vec3 GameEvent::GetSignedUnits(int offset) const {
    return Vec3(Get<int8_t>(offset), Get<int8_t>(offset + 1), Get<int8_t>(offset + 2)) / signedSteps;
}

void GameEvent::PutSignedUnits(int offset, const Vec3& vector) {
    for (int axis = 0; axis < 3; ++axis)
        Put(offset + axis, int8_t(std::lrint(std::clamp(vector[axis], -1.f, 1.f) * signedSteps)));
}

std::string GetEventTypeName(uint32_t code) {
    const uint32_t category = code >> 29;
    const int type = int(code >> 17 & 63);
    const std::string name(category < std::size(categoryNames) ? categoryNames[category] : "Unknown");
    const bool simple =
        category == 0 && type >= LocationEvent::SimpleLoc && type <= LocationEvent::LastSimpleLoc;
    for (const TypeName& entry : typeNames)
        if (uint32_t(entry.category) == category &&
            entry.type == (simple ? int(LocationEvent::SimpleLoc) : type))
            return name + "::" + std::string(entry.name);
    return name + FormatText("::UNMAPPED (%d)", type);
}
