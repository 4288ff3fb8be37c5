#include "multiplayer/session/spectators.h"

#include "camera/cameramanager.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/settings/mpfile.h"
#include "multiplayer/messages/sessionmessages.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/session/admission.h"
#include "multiplayer/session/playertable.h"
#include "scene/view.h"

namespace {

constexpr int viewWithCamera = 9;  // bytes

GameEvent MakeViewer(const NodeView& view, int ownSlot) {
    const int length = view.camera ? viewWithCamera : view.followedSlot != ownSlot;
    GameEvent event = MakeNetEvent(EventCategory::system, SystemEvent::Viewer, length);
    event.Put(0, uint8_t(view.followedSlot));
    const PackedPosition position = PackPosition(view.camera.value_or(Vec3()));
    event.Put(1, position[0]);
    event.Put(5, position[1]);
    return event;
}

bool SaysTheSame(const GameEvent& a, const GameEvent& b) {
    return std::ranges::equal(std::span(a.payload).first(a.payloadLength),
                              std::span(b.payload).first(b.payloadLength));
}

// Tells the drivers of both vehicles who rides along or no longer does. One of them may be on this node.
void TellDrivers(const GameEvent& event, std::string_view rider) {
    const RideAlong change = RideAlong::Read(event);
    const std::pair<int, const char*> notices[] = {{change.left, "is no longer riding with you."},
                                                   {change.ridden, "is now riding with you."}};
    for (const auto& [slot, text] : notices) {
        const NetPlayer* driver = netComm->players->FindDriver(slot);
        if (driver && driver->node == netComm->GetLocalNodeId())
            NetChat::ShowMessage(std::string(rider) + " " + TranslateText(text));
        else if (driver && netComm->IsHosting())
            netComm->SendEvent(event, SendKind::urgent, driver->node);
    }
}

}  // namespace

// --- what each looks at ---------------------------------------------------------------------------
void Spectators::HandleViewer(const GameEvent& event) {
    NodeView& view = views[size_t(event.sender)];
    view.followedSlot = event.payloadLength == 0 ? event.slot : event.Get<uint8_t>(0);
    view.camera.reset();
    if (event.payloadLength == viewWithCamera)
        view.camera = UnpackPosition({event.Get<uint32_t>(1), event.Get<uint32_t>(5)});
}

void Spectators::NoteCamera() {
    const VehicleSlot* viewed = dynMan->GetViewedSlot();
    const View* view = cameraManager->IsTracksideCurrent() ? cameraManager->GetActiveView() : nullptr;
    const std::lock_guard held(cameraLock);
    ownView = {viewed ? viewed->index : GameEvent::noSlot,
               view ? std::optional(view->eyePoint) : std::nullopt};
}

void Spectators::SendView(float step) {
    constexpr float interval = 0.25f;  // s
    if ((untilView -= step) > 0) return;
    untilView = interval;
    const int ownSlot = netComm->players->GetMySlot();
    std::unique_lock held(cameraLock);
    const GameEvent event = MakeViewer(ownView, ownSlot);
    held.unlock();
    if (lastView && SaysTheSame(*lastView, event)) return;
    lastView = event;
    netComm->SendEvent(event, SendKind::urgent);
}

// --- riding along ---------------------------------------------------------------------------------
void Spectators::ToggleRideAlong() {
    std::optional<NetPlayerInfo> own = netComm->GetMyPlayerInfo();
    if (!own || !mpFile->received.allowPassengers || (own->IsDriver() && own->HasSlot())) return;
    const VehicleSlot* viewed = dynMan->GetViewedSlot();
    const NetPlayer* driver = viewed ? netComm->players->FindDriver(viewed->index) : nullptr;
    const int left = own->HasSlot() ? own->vehicle.slot : -1;
    const int ridden = driver && viewed->index != left ? viewed->index : -1;
    if (ridden == left) return;

    own->kind = ridden < 0 ? PlayerKind::spectator : PlayerKind::passenger;
    own->vehicle = ridden < 0 ? NetPlayerInfo::VehiclePart() : driver->info.vehicle;
    netComm->SetMyPlayerInfo(*own);
    dynMan->SetPlayerSlot(ridden < 0 ? nullptr : &dynMan->slots[size_t(ridden)]);

    const GameEvent event =
        MakeNetEvent(EventCategory::system, SystemEvent::RideAlong,
                     RideAlong{int16_t(netComm->players->GetMyEntryIndex()), int16_t(ridden), int16_t(left)});
    netComm->IsHosting() ? TellDrivers(event, own->name) : netComm->SendEvent(event, SendKind::urgent);
}

void Spectators::HandleRideAlong(const GameEvent& event) {
    const auto rider = netComm->players->GetPlayerInfo(RideAlong::Read(event).rider);
    const bool forAnother = rider && netComm->IsHosting() && rider->node != event.sender;
    if (rider && !forAnother && mpFile->received.allowPassengers) TellDrivers(event, rider->info.name);
}
