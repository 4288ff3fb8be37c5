#include "multiplayer/messages/messagehandlers.h"

#include "foundation/text.h"
#include "game/dynman.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "multiplayer/messages/sessionmessages.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/rules/consistency.h"
#include "multiplayer/rules/driverchange.h"
#include "multiplayer/rules/kicks.h"
#include "multiplayer/rules/sharedsetups.h"
#include "multiplayer/session/admission.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/session/sessionchanges.h"
#include "multiplayer/session/spectators.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "screens/menustate.h"
#include "ui/options.h"

namespace {

using Event = const GameEvent&;

void HandleClientKick(Event event) {
    const auto [node, sentReason] = ClientKick::Read(event);
    std::string reason;
    AssignPeerText(reason, sentReason, NetChat::longestTypedLine);
    reason = TranslateText(reason);
    if (node != netComm->GetLocalNodeId())
        return NetChat::ShowMessage(DescribeBoot(netComm->players->GetNodeName(node), reason));
    netComm->AbandonSession(reason.empty() ? TranslateText("You have been booted")
                                           : TranslateText("You have been booted:") + " " + reason);
}

void HandleDisableDrive(Event) {
    netComm->drivingDisabled = true;
    game->RunOnMainThread([] {
        // A player without menus stays where he is: there is nowhere else to wait.
        if (!options->monitorMode && !options->skipOptions)
            options->RealtimeExitRequest = RealtimeExit::leaveNow;
    });
}

void HandleQualCompounds(Event event) {
    if (event.slot < VehicleSlot::fieldCount)
        dynMan->slots[event.slot].pitState->ApplyQualCompoundsEvent(event);
}

void HandleAdminStatus(Event event) {
    constexpr const char* names[] = {"None", "Regular", "Super", "Unknown"};
    constexpr int regular = 1, super = 2;
    const auto level = std::min<uint8_t>(AdminStatus::Read(event).level, std::size(names) - 1);
    if (std::optional<NetPlayerInfo> own = netComm->GetMyPlayerInfo()) {
        own->adminLevel = level;
        netComm->SetMyPlayerInfo(*own);
    }
    game->RunOnMainThread([level] { menuState.isAdmin = level == regular || level == super; });
    NetChat::ShowMessage(TranslateText("Your new admin status is:") + " " + TranslateText(names[level]));
}

enum Receiver { authority, client, both };

struct Handler {
    int type;
    Receiver receiver;
    void (*handle)(Event);
};

constexpr Handler systemHandlers[] = {
    {SystemEvent::SyncNotify, client, [](Event event) { netComm->changes->HandleSyncNotify(event); }},
    {SystemEvent::PlayerReady, authority, [](Event event) { netComm->admission->HandlePlayerReady(event); }},
    {SystemEvent::PlayerVerify, client, [](Event event) { netComm->admission->HandlePlayerVerify(event); }},
    {SystemEvent::TrackToLoad, client, [](Event) { netComm->changes->HandleTrackToLoad(); }},
    {SystemEvent::ChatMsg, both, [](Event event) { netComm->chat->HandleChat(event); }},
    {SystemEvent::ClientKick, client, HandleClientKick},
    {SystemEvent::AuthResponse, authority,
     [](Event event) { netComm->consistency->HandleAuthResponse(event); }},
    {SystemEvent::DrivingView, client, ConsistencyRecord::HandleDrivingView},
    {SystemEvent::TrackClosed, client, [](Event) { SessionChanges::SetTrackOpen(false); }},
    {SystemEvent::TrackOpened, client, [](Event) { netComm->changes->HandleTrackOpened(); }},
    {SystemEvent::DriverChange, both, [](Event event) { netComm->driverChanges->HandleDriverChange(event); }},
    {SystemEvent::DriverChangeNotify, both,
     [](Event event) { netComm->driverChanges->HandleDriverChangeNotify(event); }},
    {SystemEvent::RideAlong, both, Spectators::HandleRideAlong},
    {SystemEvent::NetAIInfo, client, [](Event event) { netComm->opponents->HandleAIInfo(event); }},
    {SystemEvent::NetAIRequest, authority, [](Event event) { netComm->opponents->HandleAIRequest(event); }},
    {SystemEvent::NetRestart, client,
     [](Event event) { netComm->changes->ChangeSession(NetRestart::Read(event).session); }},
    {SystemEvent::Viewer, authority, [](Event event) { netComm->spectators->HandleViewer(event); }},
};

constexpr Handler otherHandlers[] = {
    {OtherEvent::Setup, both, SharedSetups::ReceiveSetup},
    {OtherEvent::FixedSetup, client, [](Event event) { netComm->setups->ReceiveFixedSetup(event); }},
    {OtherEvent::ParcFerme, both, [](Event event) { netComm->setups->ReceiveParcFerme(event); }},
    {OtherEvent::DisableDrive, client, HandleDisableDrive},
    {OtherEvent::QualCompounds, both, HandleQualCompounds},
    {OtherEvent::AdminStatus, client, HandleAdminStatus},
};

bool Handle(std::span<const Handler> handlers, Event event) {
    const auto found = std::ranges::find(handlers, event.type, &Handler::type);
    if (found == handlers.end()) return false;
    if (found->receiver != (netComm->IsHosting() ? client : authority)) found->handle(event);
    return true;
}

}  // namespace

bool HandleSessionMessage(const GameEvent& event) {
    if (event.category == EventCategory::system) return Handle(systemHandlers, event);
    return event.category == EventCategory::other &&
           (Handle(otherHandlers, event) || netComm->chat->HandleVote(event));
}
