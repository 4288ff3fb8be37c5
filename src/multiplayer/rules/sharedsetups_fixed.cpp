// Fixed setups: the host's own, which all have to use.
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/rules/setupevent.h"
#include "multiplayer/rules/sharedsetups.h"
#include "multiplayer/session/playertable.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "vehicle/advancedvehiclemodelbase.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/garagesetup.h"
#include "world/weather/weather.h"

void SharedSetups::SendFixedSetup(const VehicleSlot& slot, const GarageSetup& setup, int node) {
    Expect(HoldsSteps());
    if (!netComm->IsHosting() || !playerFile->fixedSetups || node == netComm->GetLocalNodeId()) return;
    const std::optional<GameEvent> event = PackSetup(setup, OtherEvent::FixedSetup, 0);
    if (event && node != noNode) return netComm->SendEvent(*event, SendKind::urgent, node);
    const std::string line =
        FormatText("%s %s (ret=%d)", TranslateText("Failed to send fixed setup to").c_str(),
                   slot.GetDriverName().c_str(), event ? event->payloadLength : -1);
    NetChat::ShowMessage(line);
    TRACE(1, "%s", line.c_str());
}

void SharedSetups::ReceiveFixedSetup(const GameEvent& event) {
    Expect(HoldsSteps());
    if (netComm->IsHosting()) return;
    fixedSetup = event;
    ReselectPlayerSetup();
}

void NetComm::SendFixedSetup(int32_t index, const GarageSetup& setup) {
    if (const VehicleSlot* slot = field::Find(index); slot && slot->GetControlMode() == remoteVehicle)
        SharedSetups::SendFixedSetup(*slot, setup, players->GetSlotOwner(index));
}

std::optional<std::vector<uint8_t>> NetComm::GetReceivedFixedSetup() const {
    if (!IsNetworkGame() || !setups->fixedSetup) return {};
    const std::span<const uint8_t> packed = GetPayload(*setups->fixedSetup);
    return std::vector(packed.begin(), packed.end());
}
