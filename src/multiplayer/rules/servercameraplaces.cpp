// With a forced view a host sends its own camera places: nobody gets round the view by moving the camera in
// his files.
#include "camera/sentcameraoffsets.h"
#include "game/settings/mpfile.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/consistency.h"
#include "racecontrol/field.h"

void ConsistencyRecord::HandleAuthResponse(const GameEvent& event) {
    if (!netComm->IsHosting() || mpFile->forcedDrivingView == 0 || event.slot >= slots.size()) return;
    if (dynMan->slots[event.slot].IsInUse())
        SendDrivingView(event.slot, event.sender);
    else
        slots[event.slot].awaitingView = event.sender;  // a quick client has his vehicle before the host
}

void ConsistencyRecord::SendDrivingView(int slot, int node) {
    if (node == noNode || std::exchange(slots[size_t(slot)].drivingViewNode, node) == node) return;
    const PackedCameraOffsets points = PackViewedCameraOffsets(dynMan->slots[size_t(slot)]);
    GameEvent answer = MakeNetEvent(EventCategory::system, SystemEvent::DrivingView, int(points.size()));
    std::ranges::copy(points, answer.payload.begin());
    netComm->SendEvent(answer, SendKind::normal, node);
}

void ConsistencyRecord::HandleDrivingView(const GameEvent& event) {
    PackedCameraOffsets points;
    if (event.payloadLength < points.size()) return;
    std::copy_n(event.payload.begin(), points.size(), points.begin());
    game->RunOnMainThread([points] { UnpackViewedCameraOffsets(points); });
}
